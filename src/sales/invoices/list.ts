import { replaceRecord } from '../../core/lists/rows'
import { $ } from '../../core/page'
import { type Declared, view } from '../../core/view'
import { tellSums } from '../net'
import { showFigures, showNoFigures } from './figures'
import type { Invoice } from './invoice'
import { invoiceNow, readInvoices } from './reading'
import { type Tally, tally } from './receivables'
import { showReminders } from './reminders'
import { clearTable, drawOne, drawTable } from './table'

declare global {
  interface Window {
    /** Fills the list of payments received. */
    __reloadPayments?: () => unknown
  }
}

/** What the buttons in the list and over a single invoice do: those who do it say so. */
export const actions: NonNullable<Declared<Invoice[]>['respond']> = {}

/** The invoices of the business that the page shows, and what they add up to here and on the overview. */
export const invoices = view<Invoice[]>({
  id: 'view-invoices',
  unread: 'Your invoices could not be loaded.',
  async read(business) {
    const all = await readInvoices(business)
    readAt = Date.now()
    return all
  },
  draw(all) {
    drawTable(all)
    drawSums(all)
  },
  blank() {
    clearTable()
    showNoFigures()
    tellSums({ collected: Number.NaN })
  },
  respond: actions,
  async renew(id, all) {
    const now = await invoiceNow(id)
    replaceRecord(all, id, now)
    if (now) drawOne(now)
    else drawTable(all)
    drawSums(all)
  },
})

const PAUSE = 30_000
let readAt = 0

/** Whoever comes back to the page sees what customers have paid meanwhile. */
export function followReturns(): void {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible' && Date.now() - readAt > PAUSE) invoices.load()
  })
}

function drawSums(all: Invoice[]): void {
  const sums = tally(all)
  tellSums({ collected: sums.collected })
  tellToday(sums)
  showFigures(all, sums)
  showReminders(all)
  window.__reloadPayments?.()
}

/** The Today panel reads the table, which doesn't draw every invoice. */
function tellToday({ unpaid, overdue }: Tally): void {
  const body = $('invoices-body')
  if (body) body.dataset.owed = JSON.stringify({ unpaid, overdue })
}
