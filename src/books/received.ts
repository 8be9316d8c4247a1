import { supa } from '../core/client'
import { money } from '../core/format'
import { $ } from '../core/page'

/** Writes what came in for invoices, or on the spot, altogether: a list shows the latest of it. */
export async function tellReceived(place: string, business: string, kind: 'payments' | 'receipts'): Promise<void> {
  const { data } = await supa.rpc('received_sums', { p_owner: business })
  $(place)!.textContent = data ? money(data[kind]) : '—'
}
