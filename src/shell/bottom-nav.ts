import { draw, html, safe } from '../core/html'
import { T } from '../core/page'
import { iconFor } from './icon-for'
import { drawing } from './icons'
import {
  followLink,
  labelOf,
  markCurrent,
  offeredLink,
  offeredViews,
  sideMenu,
  toggleDrawer,
  viewLinks,
} from './side-menu'

const TABS = 4

/** On phones: the four most used views and the menu, in reach of the thumb. */
export function setUpBottomNavigation(): void {
  const menu = sideMenu()
  if (!menu || document.querySelector('.botnav')) return
  const views = chooseViews()
  if (!views.length) return
  const bar = document.createElement('nav')
  bar.className = 'botnav'
  bar.setAttribute('aria-label', 'Primary')
  draw(
    bar,
    html`${views.map((view) => tab(view))}
      <button type="button" data-menu aria-expanded="false">${drawing('menu')}<span><span class="pic">☰ </span><span data-i18n="nav.menu">${T('nav.menu', 'Menu')}</span></span></button>`,
  )
  bar.addEventListener('click', (event) => {
    const button = (event.target as Element).closest('button')
    if (button?.dataset.menu !== undefined) openFromBelow()
    else if (button) followLink(button.dataset.view!)
  })
  document.body.append(bar)

  const tabs = [...bar.querySelectorAll<HTMLElement>('[data-view]')]
  const mark = () => {
    const current = menu.querySelector<HTMLElement>('a[data-view].active')?.dataset.view
    for (const button of tabs) markCurrent(button, button.dataset.view === current)
  }
  const name = () => {
    for (const button of tabs) {
      const label = labelOf(offeredLink(button.dataset.view as string))
      if (label) button.lastElementChild!.textContent = label
    }
  }
  // The marks in the menu tell what is shown; a view that is opened changes the address without an event.
  new MutationObserver(mark).observe(menu, { subtree: true, attributeFilter: ['class'] })
  // Its words follow the language and the trade.
  new MutationObserver(name).observe(menu, { subtree: true, childList: true, characterData: true })
  mark()
}

/** The drawer stands before the page's content and this bar after it: the keyboard is taken along. */
function openFromBelow(): void {
  if (toggleDrawer()) document.querySelector<HTMLElement>('.sidebar :is(a, button)')?.focus({ preventScroll: true })
}

/** What people open most, over all roles, comes first. */
function chooseViews(): string[] {
  const inMenu = viewLinks()
    .map((link) => link.dataset.view!)
    .filter(offeredLink)
  return [...new Set([...offeredViews('place').map(({ id }) => id), ...inMenu])].slice(0, TABS)
}

function tab(view: string) {
  const link = offeredLink(view) as HTMLElement
  const label = labelOf(link)
  return html`<button type="button" data-view="${view}">${tabIcon(link, label)}<span data-no-tr>${label}</span></button>`
}

function tabIcon(link: Element, label: string) {
  const own = link.querySelector('svg')
  return own ? safe(own.outerHTML) : html`${drawing(iconFor(label))}<span class="pic">•</span>`
}
