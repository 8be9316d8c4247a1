import { $ } from '../../core/page'
import { hydrateContactEmail } from '../contact-email'
import { tellSums } from '../net'
import { showFigures, showNoFigures } from './figures'
import type { Invoice } from './invoice'
import { readInvoices } from './reading'
import { type Tally, tally } from './receivables'
import { showReminders } from './reminders'
import { drawTable, drawTableNote } from './table'

declare global {
  interface Window {
    /** Fills the list of payments received. */
    __reloadPayments?: () => unknown
  }
}

/** The invoices of the business that the page shows. */
export const list = {
  owner: '',
  invoices: [] as Invoice[],
  /** What came in for them; not a number until they have been read. */
  collected: Number.NaN,
}

const PAUSE = 30_000

let begun = 0
let shown = 0
let readAt = 0

/** Whoever comes back to the page sees what customers have paid meanwhile. Without a connection the list stays. */
export function followReturns(): void {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible' && Date.now() - readAt > PAUSE) render({ keep: true })
  })
}

/** Reads and draws all of it again. Of several at once the one that began last stays. */
export async function render({ keep = false } = {}): Promise<void> {
  const turn = ++begun
  const invoices = await readInvoices(list.owner).catch(() => null)
  if (!invoices && keep) return
  if (invoices) await hydrateContactEmail(invoices.filter(({ status }) => status !== 'paid'))
  if (turn < shown) return
  shown = turn
  if (!invoices) {
    showNoFigures()
    tellSums({ collected: Number.NaN })
    drawTableNote(
      'Your invoices could not be loaded, so none are shown and the totals above are blank. Reload to try again.',
    )
    return
  }
  readAt = Date.now()
  const sums = tally(invoices)
  list.invoices = invoices
  list.collected = sums.collected
  tellSums({ collected: sums.collected })
  tellToday(sums)
  drawTable(invoices)
  showFigures(invoices, sums)
  showReminders(invoices)
  window.__reloadPayments?.()
}

/** The Today panel reads the table, which doesn't draw every invoice. */
function tellToday({ unpaid, overdue }: Tally): void {
  const body = $('invoices-body')
  if (body) body.dataset.owed = JSON.stringify({ unpaid, overdue })
}
