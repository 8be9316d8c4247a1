import { dateFormat } from '../core/format'
import { draw, html, type Markup } from '../core/html'
import { WF } from '../core/namespace'
import { $, showView } from '../core/page'
import { delayed } from '../core/pause'
import { throughout } from '../core/whole-page'
import { FIRST_VIEWS } from './areas'
import { firstName, greeting } from './greeting'
import { drawing, type IconName } from './icons'
import { followLink, labelOf, markCurrent, offeredLink, offeredViews, sideMenu, viewLinks } from './side-menu'

/** What the page's own views show already; the panel asks the backend nothing. */
const days = dateFormat({ weekday: 'long', month: 'long', day: 'numeric' })
const SOURCES = ['invoices-body', 'recent-invoices', 'wh-shift-card', 'clock-status', 'week-hours', 'tasks-list']

/** What waits in a view of the console, beside invoices, clock and tasks. */
export interface Waiting {
  /** How many, or how much. Zero isn't shown. */
  count: number | string
  what: string | Markup
  address: string
  late?: boolean
}

const told = new Map<string, Waiting[]>()
let follow = () => {}

/** Puts what a view has read on the panel, too. */
export function tellToday(view: string, waiting: Waiting[]): void {
  told.set(view, waiting)
  follow()
}

/** The landing view of whoever has no other: what needs me today? */
export function setUpToday(): void {
  const menu = sideMenu()
  const main = document.querySelector('.main')
  if (!menu || !main || $('view-today')) return
  const section = addSection(main)
  const link = addLink(menu)
  const cards = section.appendChild(document.createElement('div'))
  const show = () => render(cards)
  // While nobody sees it, it waits until the console has come to rest.
  const showLater = delayed(show, 500)
  follow = () => (section.classList.contains('active') ? show() : showLater())
  // The frame knows only the links it found at set-up.
  const turn = () => {
    markCurrent(link, section.classList.contains('active'))
    follow()
  }
  new MutationObserver(turn).observe(section, { attributeFilter: ['class'] })
  const watch = new MutationObserver(follow)
  throughout(() => {
    for (const source of [menu, ...SOURCES.map((id) => $(id))]) {
      if (source)
        watch.observe(source, { childList: true, subtree: true, characterData: true, attributeFilter: ['data-owed'] })
    }
  })
  // Names and rights that the console's start-up fills in without touching a source.
  setTimeout(follow, 700)
  land()
}

function addSection(main: Element): HTMLElement {
  const section = document.createElement('section')
  section.className = 'view'
  section.id = 'view-today'
  section.addEventListener('click', (event) => {
    const { go, create } = (event.target as Element).closest('button')?.dataset ?? {}
    if (go) followLink(go)
    if (create) window.__openCreate?.(create)
  })
  const banner = main.querySelector<HTMLElement>(':scope > #managed-banner')
  if (banner && !banner.hidden) banner.after(section)
  else main.prepend(section)
  return section
}

function addLink(menu: Element): HTMLElement {
  const item = document.createElement('li')
  draw(item, html`<a href="#view-today" data-view="view-today"><span class="ic">${drawing('calendar')}</span>Today</a>`)
  const link = item.firstElementChild as HTMLElement
  link.dataset.wired = '1'
  link.addEventListener('click', (event) => {
    event.preventDefault()
    showView('view-today')
  })
  const first = viewLinks()[0]?.closest('li')
  if (first) first.before(item)
  else menu.append(item)
  return link
}

/** Consoles with a home of their own open there, the others here; an address that names another view is left alone. */
function land(): void {
  if (!['', ...FIRST_VIEWS].includes(window.location.hash.slice(1))) return
  const own = document.querySelector<HTMLElement>('.app-shell')?.dataset.landing
  showView(own && $(own) ? own : 'view-today')
}

function render(place: HTMLElement): void {
  const now = new Date()
  const name = firstName({
    crew: textOf('worker-name'),
    // The line may name the firm.
    who: $('who-name')?.dataset.person ?? textOf('who-name'),
    actor: window.__auditActorName,
  })
  const day = days.format(now)
  const cards = [moneyCard(), waitingCard(), clockCard(), tasksCard(), quickCard()].filter((card) => card !== null)
  const pressed = [...place.querySelectorAll<HTMLElement>('a, button')].indexOf(document.activeElement as HTMLElement)
  draw(
    place,
    html`<header class="hello"><div><h1>${greeting(now.getHours())}${name && `, ${name}`}</h1><p>${day}</p></div></header>
      <div class="today">${cards.length ? cards : nothing()}</div>
      <div class="today">${jumpCard()}</div>`,
  )
  // One filled button a screen: what the first card is about.
  place.querySelector('.today .btn')?.classList.remove('quiet')
  if (pressed >= 0) place.querySelectorAll<HTMLElement>('a, button')[pressed]?.focus({ preventScroll: true })
}

function card(title: string | Markup, content: Markup): Markup {
  return html`<section class="panel"><h2>${title}</h2>${content}</section>`
}

function goTo(view: string, label: string): Markup {
  return html`<button type="button" class="btn quiet" data-go="${view}">${label}</button>`
}

/** A title whose pictograph is drawn as a line icon. */
function signed(icon: IconName, pictograph: string, title: string): Markup {
  return html`${drawing(icon)}<span class="pic">${pictograph} </span>${title}`
}

const CAUGHT_UP = signed('check', '✅', 'You’re all caught up.')

function nothing(): Markup {
  if (!told.size) return card('Welcome back.', html`<p>Use the menu to get started.</p>`)
  return card(CAUGHT_UP, html`<p>Nothing waits for you right now.</p>`)
}

function waitingCard(): Markup | null {
  const lines = [...told.values()].flat().filter(({ count }) => count)
  if (!lines.length) return null
  return card(
    'Waits for you',
    html`<ul class="rows">${lines.map(
      ({ count, what, address, late }) =>
        html`<li><div><b class="${late && 'late'}">${count}</b><small>${what}</small></div><a class="mini" href="${address}">Open</a></li>`,
    )}</ul>`,
  )
}

function moneyCard(): Markup | null {
  const list = $('invoices-body') ?? $('recent-invoices')
  // A list without an invoice may also be one that isn't loaded yet, or couldn't be. One without amounts draws only a part of them.
  if (!list?.dataset.owed && !list?.querySelector('[data-amount] .pill')) return null
  const overdue = invoices(list, 'overdue')
  const unpaid = invoices(list, 'unpaid')
  if (!overdue.count && !unpaid.count) return card(CAUGHT_UP, html`<p>No overdue or unpaid invoices right now.</p>`)
  return card(
    'Money to chase',
    html`${overdue.count > 0 && html`<p class="sum late"><b>${overdue.total}</b> ${overdue.count} ${overdue.count > 1 ? 'overdue invoices' : 'overdue invoice'}</p>`}
      ${unpaid.count > 0 && html`<p class="sum"><b>${unpaid.total}</b> ${unpaid.count} awaiting payment</p>`}
      ${goTo('view-invoices', 'Open invoices →')}`,
  )
}

/**
 * Each row of an invoice list carries what is owed as a plain number in `data-amount` and its state as the class of its
 * pill. A list that doesn't draw every invoice tells the sums of all in `data-owed`, as texts where there are several currencies.
 */
function invoices(list: HTMLElement, state: 'overdue' | 'unpaid'): { count: number; total: string } {
  if (list.dataset.owed) {
    const { count, total } = JSON.parse(list.dataset.owed)[state]
    return { count, total: typeof total === 'number' ? WF.money(total) : total }
  }
  const rows = [...list.querySelectorAll<HTMLElement>(`tr:has(.pill.${state})`)]
  const total = rows.reduce((sum, row) => sum + Number.parseFloat(row.dataset.amount ?? ''), 0)
  return { count: rows.length, total: Number.isNaN(total) ? '—' : WF.money(total) }
}

function clockCard(): Markup | null {
  const line = $('clock-status')
  if (!line) return null
  // The status line may be in any language, and "Couldn't clock in." is no work.
  const onJob = $('clock-actions')?.hidden === false
  const inWarehouse = $('wh-on-shift')
  const working = onJob || inWarehouse
  const status = (onJob ? line : (inWarehouse ?? line)).textContent?.trim() ?? ''
  const hours = textOf('week-hours')
  const pay = hours && textOf('week-earn')
  return card(
    signed('clock', '⏱️', working ? 'On the clock' : 'Time clock'),
    html`${status ? html`<p data-no-tr>${status}</p>` : html`<p>Ready when you are.</p>`}
      ${hours && html`<p class="sum"><b>${hours}</b> hours this week</p>`}
      ${pay && html`<p class="sum"><b>${pay}</b> est. pay this week</p>`}
      ${goTo('view-clock', working ? 'Go to clock →' : 'Clock in →')}`,
  )
}

function tasksCard(): Markup | null {
  const open = document.querySelectorAll('#tasks-list [data-id]:not(.done)').length
  if (!open) return null
  return card(
    signed('check', '✅', 'Your tasks'),
    html`<p class="sum"><b>${open}</b> ${open > 1 ? 'open tasks' : 'open task'}</p>${goTo('view-tasks', 'Open tasks →')}`,
  )
}

function quickCard(): Markup | null {
  const offered = offeredViews('newPlace').filter(({ dataset }) => dataset.newIcon)
  if (!window.__openCreate || !offered.length) return null
  return card(
    'Quick create',
    html`<div class="acts">${offered.map(
      ({ id, dataset }) =>
        html`<button type="button" class="mini" data-create="${id}">${drawing(dataset.newIcon as IconName)}New ${dataset.new!.toLowerCase()}</button>`,
    )}</div>`,
  )
}

function jumpCard(): Markup | null {
  const chips = offeredViews('place')
    .filter(({ dataset }) => dataset.jump !== undefined)
    .map(({ id }) => ({ view: id, label: labelOf(offeredLink(id)) }))
    .filter(({ label }) => label)
    .slice(0, 6)
  if (!chips.length) return null
  return card(
    'Jump to',
    html`<div class="acts">${chips.map(
      ({ view, label }) => html`<button type="button" class="mini" data-go="${view}" data-no-tr>${label}</button>`,
    )}</div>`,
  )
}

function textOf(id: string): string {
  return $(id)?.textContent?.trim() ?? ''
}
