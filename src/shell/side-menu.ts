import { firstText } from '../core/first-text'
import { onlyLooks } from '../core/looking'
import { hasView, showView } from '../core/page'
import { iconFor } from './icon-for'
import { drawing } from './icons'

/** The side menu as it stands in the page: which views it offers this person at this moment, and under which names. */
export function sideMenu(): HTMLElement | null {
  return document.querySelector('.side-menu')
}

export function viewLinks(): HTMLAnchorElement[] {
  return [...document.querySelectorAll<HTMLAnchorElement>('.side-menu a[data-view]')]
}

/** Hides the links of views that this page doesn't have for this person, and groups that are left without any. */
export function hideDeadLinks(): void {
  for (const link of viewLinks()) if (!hasView(link.dataset.view!)) (link.closest('li') ?? link).hidden = true
  for (const group of document.querySelectorAll<HTMLElement>('.side-menu .nav-group')) {
    if (!group.querySelector('li:not([hidden]) > [data-view]')) group.hidden = true
  }
}

/** The views that this person is offered, those with a place of this kind in its order. */
export function offeredViews(place: 'place' | 'newPlace'): HTMLElement[] {
  if (place === 'newPlace' && onlyLooks()) return []
  const views = [...document.querySelectorAll<HTMLElement>('.view')]
  return views
    .filter(({ id, dataset }) => dataset[place] && offeredLink(id))
    .sort((one, other) => Number(one.dataset[place]) - Number(other.dataset[place]))
}

/** The first link of a view that this person may see; none when that first link is hidden. */
export function offeredLink(view: string): HTMLAnchorElement | null {
  const link = document.querySelector<HTMLAnchorElement>(`.side-menu a[data-view="${CSS.escape(view)}"]`)
  return link && isOffered(link) ? link : null
}

/**
 * Does what the view's entry in the menu does: whatever wears the entry's words must. "New project" begins one, where the
 * view alone shows them all.
 */
export function followLink(view: string): void {
  const link = offeredLink(view)
  if (link) link.click()
  else showView(view)
}

/** Entries are hidden by their list item, alone or with the whole group. A collapsed group still offers its views. */
export function isOffered(link: Element): boolean {
  const items = [link.closest('li'), link.closest<HTMLElement>('.nav-group')]
  return items.every((item) => !item || !(item.hidden || item.style.display === 'none'))
}

/** The words of an entry, without its icon and count. */
export function labelOf(entry: Element | null | undefined): string {
  if (!entry) return ''
  const copy = entry.cloneNode(true) as Element
  for (const extra of copy.querySelectorAll('.ic, .badge, .pic, i[data-ic]')) extra.remove()
  return copy.textContent?.replace(/\s+/g, ' ').trim() ?? ''
}

/** The same as it stood there before a language or a trade's wording was laid over it. */
export function firstWordsOf(entry: Element): string {
  return [...entry.childNodes].map((node) => (node instanceof Text ? firstText(node).trim() : '')).join(' ')
}

/** Gives every entry that has room for an icon the one that its words call for, unless the page insists on its own. */
export function drawMenuIcons(): void {
  const menu = sideMenu()
  if (!menu || menu.dataset.icons) return
  menu.dataset.icons = '1'
  for (const place of menu.querySelectorAll(':is(a, .nav-head) > .ic:not([data-own])')) {
    const entry = place.parentElement as HTMLElement
    place.innerHTML = drawing(iconFor(`${entry.dataset.view ?? ''} ${entry.textContent}`)).text
  }
}

export function markCurrent(entry: Element, current: boolean): void {
  entry.classList.toggle('active', current)
  if (current) entry.setAttribute('aria-current', 'page')
  else entry.removeAttribute('aria-current')
}

/** On small screens the menu is a drawer. Tells whether it is open now. */
export function toggleDrawer(open?: boolean): boolean {
  return document.querySelector('.app-shell')?.classList.toggle('nav-open', open) ?? false
}
