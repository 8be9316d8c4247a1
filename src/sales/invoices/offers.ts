import { effStatus } from '../../business/owed'
import type { Invoice } from './invoice'

type Offer = [action: string, label: string]

/** What can be done with an invoice in its state, in groups; the last one takes it away. */
export function offersFor(invoice: Pick<Invoice, 'status' | 'due_on' | 'amount'>): Offer[][] {
  const status = effStatus(invoice)
  const draft = status === 'draft'
  const payable = !draft && status !== 'paid'
  const waiting = status === 'unpaid' || status === 'overdue'
  const groups: (Offer | false)[][] = [
    [
      ['view', '👁️ View'],
      ['copy', '⧉ Copy as new draft'],
      ['edit', '✏️ Edit'],
      ['share', draft ? '✉️ Send to customer' : '🔗 Share link'],
      draft && ['send', '📤 Mark sent'],
    ],
    [
      payable && ['charge', '💳 Charge / Pay link'],
      payable && ['recpay', '💵 Record payment'],
      waiting && ['remind', '📧 Email reminder'],
      payable && ['markpaid', '✅ Mark paid'],
    ],
    [
      !draft && ['textinv', '📱 Text invoice'],
      waiting && ['textremind', '📱 Text reminder'],
      // One that asks for nothing stays paid.
      status === 'paid' && invoice.amount !== 0 && ['unpay', '↩︎ Mark unpaid'],
    ],
    [['del', '🗑️ Delete']],
  ]
  return groups.map((group) => group.filter((offer) => offer !== false)).filter((group) => group.length > 0)
}
