import { iconFor } from './icon-for'
import { drawing } from './icons'

/** The side menu as it stands in the page: which views it offers this person at this moment, and under which names. */
export function sideMenu(): HTMLElement | null {
  return document.querySelector('.side-menu')
}

export function viewLinks(): HTMLAnchorElement[] {
  return [...document.querySelectorAll<HTMLAnchorElement>('.side-menu a[data-view]')]
}

/** The first link of a view that this person may see; none when that first link is hidden. */
export function offeredLink(view: string): HTMLAnchorElement | null {
  const link = document.querySelector<HTMLAnchorElement>(`.side-menu a[data-view="${CSS.escape(view)}"]`)
  return link && isOffered(link) ? link : null
}

/** Entries are hidden by their list item, alone or with the whole group. A collapsed group still offers its views. */
export function isOffered(link: Element): boolean {
  const items = [link.closest('li'), link.closest('.nav-group')]
  return items.every((item) => !item || getComputedStyle(item).display !== 'none')
}

/** The words of an entry, without its icon and count. */
export function labelOf(entry: Element | null | undefined): string {
  if (!entry) return ''
  const copy = entry.cloneNode(true) as Element
  for (const extra of copy.querySelectorAll('.ic, .badge, .pic, i[data-ic]')) extra.remove()
  return copy.textContent?.replace(/\s+/g, ' ').trim() ?? ''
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
