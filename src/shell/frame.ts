import { keep, recall } from '../core/memory'
import { WF } from '../core/namespace'
import { $, hasView } from '../core/page'
import { FIRST_VIEWS, fetchLaterAreas } from './areas'
import { attempt } from './attempt'
import { setUpBottomNavigation } from './bottom-nav'
import { setUpNewMenu } from './new-menu'
import { showNotice } from './notice'
import { setUpPalette } from './palette'
import { drawMenuIcons, hideDeadLinks, markCurrent, toggleDrawer, viewLinks } from './side-menu'
import { setUpToday } from './today'

declare global {
  interface Window {
    /** Wires the side menu and shows the first view. Each console calls it once, when its page is built. */
    __setupMenu?: typeof setUpMenu
  }
}

/** The links as they stood at set-up: only what these name can be reached through the address. */
let links: HTMLAnchorElement[] = []

export function setUpMenu(): void {
  hideDeadLinks()
  drawMenuIcons()
  const found = viewLinks()
  if (!found[0] || found[0].dataset.wired) return
  links = found
  for (const link of links) {
    link.dataset.wired = '1'
    link.addEventListener('click', (event) => {
      event.preventDefault()
      showView(link.dataset.view)
    })
  }
  window.__showView = showView
  showView(viewFromAddress() ?? links[0]?.dataset.view, true)
  window.addEventListener('hashchange', () => {
    const view = viewFromAddress()
    if (view) showView(view, true)
  })
  // After the first view, whose group would otherwise open again.
  for (const head of document.querySelectorAll<HTMLElement>('.side-menu .nav-head')) wireGroup(head)
  wireDrawer()
  for (const setUp of [setUpPalette, setUpNewMenu, setUpBottomNavigation, setUpToday, showNotice]) attempt(setUp)
}

function showView(view?: string, fromHash = false): void {
  const id = view && hasView(view) ? view : (links[0]?.dataset.view as string)
  for (const section of document.querySelectorAll('.view')) section.classList.toggle('active', section.id === id)
  for (const link of links) markCurrent(link, link.dataset.view === id)
  attempt(() => WF._runViewLoaders?.(id))
  if (!FIRST_VIEWS.includes(id)) void fetchLaterAreas()
  const current = links.find((link) => link.dataset.view === id)
  const group = current?.closest('.nav-group')
  if (group) collapse(group, false)
  // The menu can be longer than the window.
  if (!FIRST_VIEWS.includes(id)) current?.scrollIntoView({ block: 'nearest' })
  toggleDrawer(false)
  window.scrollTo(0, 0)
  if (!fromHash) nameInAddress(id)
  takeKeyboardTo($(id))
}

/**
 * Whoever came by the menu or a button of another view goes on in this one, and a screen reader says its title.
 * A dialog that lies above keeps the keyboard.
 */
function takeKeyboardTo(view: HTMLElement | null): void {
  const held = document.activeElement
  if (!view || !held || held === document.body || view.contains(held) || held.closest('[aria-modal="true"]')) return
  const title = view.querySelector<HTMLElement>('h1') ?? view
  title.tabIndex = -1
  title.focus({ preventScroll: true })
}

/** The view that the address asks for. What follows a "/" is a record that the view itself looks up. */
function viewFromAddress(): string | undefined {
  const view = window.location.hash.slice(1).split('/')[0]
  return view && hasView(view) && links.some((link) => link.dataset.view === view) ? view : undefined
}

function nameInAddress(view: string): void {
  try {
    // Replaced, not assigned: that would be a step back in the history and an event that shows the view again.
    window.history.replaceState(null, '', `#${view}`)
    // For views that show a record while the address names it.
    window.dispatchEvent(new Event('wrenfold:address'))
  } catch {
    window.location.hash = view
  }
}

function wireGroup(head: HTMLElement): void {
  const group = head.closest('.nav-group')
  if (!group || head.dataset.wired) return
  head.dataset.wired = '1'
  const key = `navgrp:${head.textContent?.trim()}`
  const left = recall(key)
  collapse(group, left ? left === 'closed' : group.classList.contains('collapsed'))
  head.addEventListener('click', () => {
    const closed = !group.classList.contains('collapsed')
    collapse(group, closed)
    keep(key, closed ? 'closed' : 'open')
  })
}

function collapse(group: Element, closed: boolean): void {
  group.classList.toggle('collapsed', closed)
  group.querySelector('.nav-head')?.setAttribute('aria-expanded', String(!closed))
}

function wireDrawer(): void {
  const frame = document.querySelector('.app-shell')
  const toggle = $('menu-toggle')
  if (!frame || !toggle) return
  toggle.addEventListener('click', () => toggleDrawer())
  const tell = () => {
    for (const button of document.querySelectorAll('#menu-toggle, .botnav [data-menu]'))
      button.setAttribute('aria-expanded', String(frame.classList.contains('nav-open')))
  }
  // Other modules close the drawer by its class, too.
  new MutationObserver(tell).observe(frame, { attributeFilter: ['class'] })
  tell()
}
