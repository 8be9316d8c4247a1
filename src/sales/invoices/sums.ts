import { supa } from '../../core/client'
import { today10 } from '../../core/format'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { tellSums } from '../net'
import { showFigures, showNoFigures } from './figures'
import { showReminders } from './reminders'

declare global {
  interface Window {
    /** Fills the list of payments received. */
    __reloadPayments?: () => unknown
  }
}

export interface Sum {
  count: number
  total: number
}

/** What all invoices of a business add up to: drafts count nowhere. */
export interface Sums {
  count: number
  collected: number
  /** On the spot, without an invoice. */
  sold: number
  unpaid: Sum
  overdue: Sum
  /** Settled since the month began. */
  paid_this_month: Sum
  /** Overdue ones whose customer can be written to. */
  reachable: number
  /** Not due yet, 1 to 15, 16 to 30, 31 to 45 and more days late. */
  ageing: [number, number, number, number, number]
}

/** What stands over the list of invoices, and of it on the overview. */
export const sums = view<Sums>({
  id: 'inv-sums',
  ofRecord: true,
  unread: 'What your invoices add up to could not be loaded.',
  async read(business) {
    const { data, error } = await supa.rpc('invoice_sums', { p_owner: business, p_today: today10() })
    if (error) throw new Error(error.message)
    return data
  },
  draw(all) {
    tellSums({ collected: all.collected + all.sold })
    tellToday(all)
    showFigures(all)
    showReminders(all)
    window.__reloadPayments?.()
  },
  blank() {
    showNoFigures()
    tellSums({ collected: Number.NaN })
  },
})

/** The Today panel asks the database nothing. */
function tellToday({ unpaid, overdue }: Sums): void {
  const body = $('invoices-body')
  if (body) body.dataset.owed = JSON.stringify({ unpaid, overdue })
}
