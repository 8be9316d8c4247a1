import { effStatus } from '../../core/format'
import { html } from '../../core/html'
import { openSheet } from '../../core/sheet'
import { invRowAction } from './actions'
import type { Invoice } from './invoice'
import { editInvoice, showPreview } from './preview'

type Offer = [action: string, label: string]

/** What can be done with an invoice in its state, in groups; the last one takes it away. */
export function offersFor(invoice: Pick<Invoice, 'status' | 'due_on'>): Offer[][] {
  const status = effStatus(invoice)
  const draft = status === 'draft'
  const payable = !draft && status !== 'paid'
  const waiting = status === 'unpaid' || status === 'overdue'
  const groups: (Offer | false)[][] = [
    [
      ['view', '👁️ View'],
      ['copy', '⧉ Copy as new draft'],
      ['edit', '✏️ Edit'],
      draft ? ['send', '📤 Mark sent'] : ['share', '🔗 Share link'],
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
      status === 'paid' && ['unpay', '↩︎ Mark unpaid'],
    ],
    [['del', '🗑️ Delete']],
  ]
  return groups.map((group) => group.filter((offer) => offer !== false)).filter((group) => group.length > 0)
}

export function openInvoiceSheet(invoice: Invoice): void {
  const status = effStatus(invoice)
  openSheet(
    html`Invoice ${invoice.number} · <span class="pill ${status}">${status}</span>`,
    offersFor(invoice).flatMap((group, place) =>
      group.map(([action, label], first) => ({
        label,
        apart: place > 0 && first === 0,
        danger: action === 'del',
        run: () => run(action, invoice),
      })),
    ),
  )
}

function run(action: string, invoice: Invoice): unknown {
  if (action === 'view') return showPreview(invoice.id)
  if (action !== 'edit') return invRowAction(action, invoice)
  const warning = 'Editing changes your copy — its status and recorded payments are kept. Continue?'
  return editInvoice(invoice.id, warning)
}
