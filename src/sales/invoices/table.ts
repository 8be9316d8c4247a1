/*
 * Sets up the invoice list by giving the general listing its row drawing, search text and status
 * filters. The functions that come back share one state, so the records last drawn and the chosen
 * filter hold for them all.
 */
import { effStatus } from '../../business/owed'
import { html } from '../../core/html'
import { listingOf } from '../listing'
import type { Invoice } from './invoice'
import { INV_CAP, invoiceRow, textOf } from './rows'

const FILTERS = [
  ['all', '', 'All'],
  ['open', '🟠 ', 'Open'],
  ['overdue', '⚠️ ', 'Overdue'],
  ['paid', '✓ ', 'Paid'],
  ['draft', '', 'Draft'],
] as const

declare global {
  interface Window {
    /** Narrows the invoice list: all, open, overdue, paid or draft. */
    __invSetFilter?: (filter: string) => void
  }
}

export const { drawTable, clearTable, drawOne, setFilter, mountTools } = listingOf<Invoice>({
  listId: 'invoices-body',
  // Must match the number of cells in a row, because the note rows span this many.
  columns: () => 7,
  cap: INV_CAP,
  row: invoiceRow,
  text: textOf,
  search: { placeholder: 'Search invoices — number, customer, subject…', exportName: 'invoices' },
  filters: {
    id: 'inv-filterbar',
    choices: () => FILTERS,
    // Open is no status of its own: an overdue invoice passes under both Open and Overdue. The
    // listing lets everything through for 'all' before it asks here.
    passes: (chosen, status) =>
      status === chosen || (chosen === 'open' && (status === 'unpaid' || status === 'overdue')),
    statusOf: effStatus,
    none: 'No invoices in this filter.',
  },
  beside: 'inv-remind-all',
  empty: 'No invoices yet. Create one above.',
  capNote: (count) =>
    html`Showing the ${INV_CAP} most recent of ${count} invoices — the tiles &amp; aging above still cover <b>all</b> of them. Type a number, customer, or subject in the search box above to find an older one.`,
})
