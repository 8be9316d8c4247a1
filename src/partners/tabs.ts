import { runViewLoaders } from '../core/views'
import { offerHere, showView } from './menu'
import { fillShown } from './panels'

const menu = document.querySelector<HTMLElement>('.pages')!

/**
 * Lets entries of the menu show their views on this page, instead of leading to a page of their own. The address names the one
 * that is shown, for whoever comes back from a client's books.
 */
export function showHere(links: Iterable<HTMLAnchorElement>): void {
  for (const link of links) offerHere(link)
  menu.addEventListener('click', follow)
  const asked = linksHere().find(({ hash }) => hash === window.location.hash)
  if (asked) open(asked)
}

const linksHere = () => [...menu.querySelectorAll<HTMLAnchorElement>('[href^="#"]')]

function follow(event: Event): void {
  const link = linksHere().find((one) => one.contains(event.target as Element))
  if (!link) return
  event.preventDefault()
  window.history.replaceState(null, '', link.hash)
  open(link)
}

function open(link: HTMLAnchorElement): void {
  const { dataset } = link
  showView(dataset.view!)
  link.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  runViewLoaders(`view-${dataset.view}`)
  window.scrollTo(0, 0)
  void fillShown()
}
