import { namesOf } from '../../business/names'
import { supa } from '../../core/client'
import { fmtDate, invMoney } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { WF } from '../../core/namespace'
import type { Invoice } from './invoice'
import { deletePayment, editPayment, type Payment } from './payments'

/** What was received for an invoice, each payment with its receipt and its corrections. Null when nothing was. */
export async function paymentHistory(invoice: Invoice, onChange: () => unknown): Promise<HTMLElement | null> {
  const { data } = await supa.from('invoice_payments').select('*').eq('invoice_id', invoice.id).order('created_at')
  if (!data?.length) return null
  const names = await namesOf(data.map(({ recorded_by }) => recorded_by))
  const panel = document.createElement('section')
  panel.className = 'panel no-print'
  draw(
    panel,
    html`<header><h2>Payment history</h2></header><ul class="rows">${data.map((row) => line(row, names))}</ul>`,
  )
  const actions: Record<string, (payment: Payment) => unknown> = {
    edit: async (payment) => (await editPayment(invoice, payment)) && onChange(),
    receipt: (payment) => WF._printPaymentReceiptDoc?.(payment, invoice, names.get(payment.recorded_by ?? '')),
    remove: async (payment) => (await deletePayment(invoice, payment)) && onChange(),
  }
  panel.addEventListener('click', (event) => {
    const button = (event.target as Element).closest<HTMLElement>('[data-act]')
    const payment = data.find(({ id }) => id === button?.dataset.payment)
    if (payment) actions[button!.dataset.act!]?.(payment)
  })
  return panel
}

function line(payment: Payment, names: Map<string, string>): Markup {
  const { id, amount, method, paid_on, created_at, recorded_by, note } = payment
  // What went back to the customer is the card provider's to correct.
  if (amount < 0) {
    return html`<li><div>${fmtDate(paid_on || created_at)}${note && ` · ${note}`}</div><b class="num">−${invMoney(-amount)}</b></li>`
  }
  const recorder = names.get(recorded_by ?? '')
  return html`<li><div>${fmtDate(paid_on || created_at)}${method && ` · ${method}`}
      ${recorder && html`<small>${pictured(`🧾 ${recorder}`)}</small>`}</div>
    <b class="num">${invMoney(amount)}</b>
    <span class="acts">
      <button type="button" class="mini" data-act="edit" data-payment="${id}" title="Correct this payment"><i data-ic=edit></i>Edit</button>
      <button type="button" class="mini" data-act="receipt" data-payment="${id}" title="Printable receipt"><i data-ic=doc></i>Receipt</button>
      <button type="button" class="mini danger" data-act="remove" data-payment="${id}" title="Remove this payment" aria-label="Remove this payment"><i data-ic=trash></i></button>
    </span></li>`
}
