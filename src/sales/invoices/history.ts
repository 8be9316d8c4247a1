import { namesOf } from '../../business/people/names'
import { supa } from '../../core/client'
import { fmtDate, invMoney } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { publish, WF } from '../../core/namespace'
import { view } from '../../core/view'
import type { Invoice } from './invoice'
import { deletePayment, editPayment, type Payment } from './payments'

declare module '../../core/namespace' {
  interface Namespace {
    /** Lists the payments of an invoice in the place for them, `inv-payments`. */
    invoicePayments?: typeof showPayments
  }
}
publish({ invoicePayments: showPayments })

interface Received {
  payments: Payment[]
  /** Who recorded them. */
  names: Map<string, string>
}

/** The invoice that is shown, and what follows when one of its payments was corrected. */
let invoice: Invoice
let followUp: () => unknown

/** What was received for an invoice, each payment with its receipt and its corrections. */
const history = view<Received>({
  id: 'inv-payments',
  ofRecord: true,
  unread: 'The payments of this invoice could not be loaded.',
  async read(id) {
    const { data, error } = await supa.from('invoice_payments').select('*').eq('invoice_id', id).order('created_at')
    if (error) throw new Error(error.message)
    return { payments: data, names: await namesOf(data.map(({ recorded_by }) => recorded_by)) }
  },
  draw({ payments, names }, element) {
    element.className = payments.length ? 'panel no-print' : ''
    const lines = html`<ul class="rows">${payments.map((payment) => line(payment, names))}</ul>`
    draw(element, html`${payments.length > 0 && html`<header><h2>Payment history</h2></header>${lines}`}`)
  },
  respond: {
    correct: async (id, all) => (await editPayment(invoice, named(id, all))) && followUp(),
    print(id, all) {
      const payment = named(id, all)
      return WF._printPaymentReceiptDoc?.(payment, invoice, all.names.get(payment.recorded_by ?? ''))
    },
    remove: async (id, all) => (await deletePayment(invoice, named(id, all), goneBackOf(id, all))) && followUp(),
  },
})

/** What the customer got back of a payment. */
const goneBackOf = (id: string, { payments }: Received) =>
  -payments.filter(({ returned_of }) => returned_of === id).reduce((sum, { amount }) => sum + amount, 0)

const named = (id: string, { payments }: Received) => payments.find((payment) => payment.id === id)!

export function showPayments(shown: Invoice, onChange: () => unknown): Promise<void> {
  invoice = shown
  followUp = onChange
  return history.open(shown.id)
}

function line(payment: Payment, names: Map<string, string>): Markup {
  const { id, amount, method, paid_on, created_at, recorded_by, note, connection_fee: fee, returned_of } = payment
  const removal = html`<button type="button" class="mini danger" data-do="remove" title="Remove this payment" aria-label="Remove this payment"><i data-ic=trash></i></button>`
  // What went back to the customer is the card provider's to correct, and stays as long as its payment does.
  if (amount < 0 || returned_of) {
    return html`<li data-id="${id}"><div>${fmtDate(paid_on || created_at)}${note && ` · ${note}`}</div>
      <b class="num">${amount < 0 && '−'}${invMoney(Math.abs(amount))}</b>${!returned_of && html`<span class="acts">${removal}</span>`}</li>`
  }
  const recorder = names.get(recorded_by ?? '')
  return html`<li data-id="${id}"><div>${fmtDate(paid_on || created_at)}${method && ` · ${method}`}
      ${recorder && html`<small>${pictured(`🧾 ${recorder}`)}</small>`}${fee && html`<small>Connection fee ${invMoney(fee)}</small>`}</div>
    <b class="num">${invMoney(amount)}</b>
    <span class="acts">
      <button type="button" class="mini" data-do="correct" title="Correct this payment"><i data-ic=edit></i>Edit</button>
      <button type="button" class="mini" data-do="print" title="Printable receipt"><i data-ic=doc></i>Receipt</button>
      ${removal}
    </span></li>`
}
