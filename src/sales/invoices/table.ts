import { effStatus } from '../../business/owed'
import { today10 } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { showPortion } from '../../core/lists/portion'
import { type ListHandle, mark, mountOnList, recordRows, redrawRow } from '../../core/lists/rows'
import { mountListSearch } from '../../core/lists/search'
import { $ } from '../../core/page'
import { addOlder } from '../older'
import type { Invoice } from './invoice'
import { INV_CAP, invoiceRow, textOf } from './rows'

const FILTERS = [
  ['all', '', 'All'],
  ['open', '🟠 ', 'Open'],
  ['overdue', '⚠️ ', 'Overdue'],
  ['paid', '✓ ', 'Paid'],
  ['draft', '', 'Draft'],
] as const
const STATES = ['overdue', 'paid', 'unpaid', 'draft']
const COLUMNS = 7

declare global {
  interface Window {
    /** Narrows the invoice list: all, open, overdue, paid or draft. */
    __invSetFilter?: (filter: string) => void
  }
}

let invoices: Invoice[] = []
let filter = 'all'
let filterBar: ListHandle | undefined

/** Draws the latest invoices. The filter and the searches stay in force. */
export function drawTable(loaded: Invoice[]): void {
  invoices = loaded
  draw(
    $('invoices-body'),
    html`${invoices.slice(0, INV_CAP).map((invoice) => invoiceRow(invoice))}
      ${note(html`No invoices in this filter.`, 'none')}
      ${invoices.length === 0 && note(html`No invoices yet. Create one above.`)}
      ${invoices.length > INV_CAP && capNote(invoices.length)}`,
  )
  mountTools()
  findOlder()
  filterBar?.apply()
}

/** Leaves the list empty while nobody can tell whether there are any. */
export function clearTable(): void {
  invoices = []
  $('invoices-body')?.replaceChildren()
}

/** Draws one of them again. A row that is there only while it is asked for comes anew with the others. */
export function drawInvoice(invoice: Invoice): void {
  const isLatest = invoices.indexOf(invoice) < INV_CAP
  if (!isLatest || !redrawRow($('invoices-body'), invoice.id, invoiceRow(invoice))) drawTable(invoices)
}

export function setFilter(chosen: string): void {
  filter = chosen || 'all'
  mountTools()
  findOlder()
  filterBar?.apply()
  const body = $('invoices-body')
  if (body) showPortion(body, true)
}

/** Search, export and status filter over the table, once. */
export function mountTools(): void {
  const panel = $('invoices-body')?.closest('.panel')
  if (!panel || filterBar) return
  mountListSearch({
    listId: 'invoices-body',
    placeholder: 'Search invoices — number, customer, subject…',
    exportName: 'invoices',
  })
  $('invoices-body')!.addEventListener('searched', findOlder)
  filterBar = mountOnList('status', 'invoices-body', (body, bar) => {
    bar.className = 'cat-toolbar no-print'
    draw(
      bar,
      html`<div class="chips" id="inv-filterbar" role="group" aria-label="Filter">${FILTERS.map(
        ([name, sign, label]) =>
          html`<button type="button" data-invf="${name}">${sign && html`<span class="pic">${sign}</span>`}${label}</button>`,
      )}</div>
      <div class="end" id="inv-remind-all"></div>`,
    )
    bar.addEventListener('click', (event) => {
      const chosen = (event.target as Element).closest<HTMLElement>('[data-invf]')?.dataset.invf
      if (chosen) setFilter(chosen)
    })
    return () => applyFilter(body, bar)
  })
}

function applyFilter(body: HTMLElement, bar: HTMLElement): void {
  let passed = 0
  for (const row of recordRows(body)) {
    const pill = row.querySelector('.pill')
    const passes = isIn(
      filter,
      STATES.find((state) => pill?.classList.contains(state)),
    )
    mark(row, 'data-chiphide', !passes)
    if (passes) passed++
  }
  const none = body.querySelector<HTMLElement>('[data-nohit="none"]')
  if (none) none.hidden = filter === 'all' || passed > 0
  for (const button of bar.querySelectorAll<HTMLElement>('[data-invf]')) {
    const active = button.dataset.invf === filter
    button.classList.toggle('active', active)
    button.setAttribute('aria-pressed', String(active))
  }
}

function isIn(chosen: string, status: string | undefined): boolean {
  return chosen === 'all' || status === chosen || (chosen === 'open' && (status === 'unpaid' || status === 'overdue'))
}

function findOlder(): void {
  const today = today10()
  addOlder<Invoice>({
    listId: 'invoices-body',
    records: invoices,
    cap: INV_CAP,
    row: (invoice) => invoiceRow(invoice, true),
    text: textOf,
    ...(filter !== 'all' && { passes: (invoice) => isIn(filter, effStatus(invoice, today)) }),
  })
}

function note(text: Markup, name = ''): Markup {
  return html`<tr data-nohit="${name}"${name && html` hidden`}><td colspan="${COLUMNS}">${text}</td></tr>`
}

function capNote(count: number): Markup {
  const size = `Showing the ${INV_CAP} most recent of ${count.toLocaleString()} invoices`
  const advice = 'Type a number, customer, or subject in the search box above to find an older one.'
  return note(html`${size} — the tiles &amp; aging above still cover <b>all</b> of them. ${advice}`)
}
