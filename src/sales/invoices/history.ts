import { isOwed } from '../../business/owed'
import { namesOf } from '../../business/people/names'
import { supa } from '../../core/client'
import { fmtDate, invMoney } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { publish, WF } from '../../core/namespace'
import { view } from '../../core/view'
import type { WholeInvoice } from './invoice'
import { deletePayment, editPayment, letGo, type Payment } from './payments'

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
  /** The last day whose books are locked. */
  locked: string | null
  /** How the invoice stands by now; nothing once it is deleted. */
  stands: Standing | null
}

type Standing = Pick<WholeInvoice, 'status' | 'amount' | 'amount_paid' | 'not_owed' | 'seen_to'>

/** The invoice that is shown, and what follows when one of its payments was corrected. */
let invoice: WholeInvoice
let followUp: () => unknown

/** What was received for an invoice, each payment with its receipt and its corrections. */
const history = view<Received>({
  id: 'inv-payments',
  ofRecord: true,
  unread: 'The payments of this invoice could not be loaded.',
  async read(id) {
    const [{ data, error }, settings, stands] = await Promise.all([
      supa.from('invoice_payments').select('*').eq('invoice_id', id).order('created_at'),
      supa.from('client_settings').select('lock_date').eq('client_id', invoice.owner).maybeSingle(),
      supa.from('invoices').select('status, amount, amount_paid, not_owed, seen_to').eq('id', id).maybeSingle(),
    ])
    const failure = error ?? settings.error ?? stands.error
    if (!data || failure) throw new Error(failure?.message)
    const names = await namesOf(data.map(({ recorded_by }) => recorded_by))
    return { payments: data, names, locked: settings.data?.lock_date ?? null, stands: stands.data }
  },
  draw(all, element) {
    const { payments, stands } = all
    // Money came in or went back since the paper above was drawn.
    if (stands && hasChanged(stands)) return void followUp()
    element.className = payments.length ? 'panel no-print' : ''
    const lines = html`<ul class="rows">${payments.map((payment) => line(payment, all))}${notOwed(all)}</ul>`
    draw(element, html`${payments.length > 0 && html`<header><h2>Payment history</h2></header>${lines}`}`)
  },
  respond: {
    correct: async (id, all) => (await editPayment(invoice, named(id, all))) && followUp(),
    print(id, all) {
      const payment = named(id, all)
      return WF._printPaymentReceiptDoc?.(payment, invoice, all.names.get(payment.recorded_by ?? ''))
    },
    async remove(id, all) {
      const payment = named(id, all)
      return (await deletePayment(invoice, payment, goneBackOf(id, all), isLocked(payment.paid_on, all))) && followUp()
    },
    letGo: async () => (await letGo(invoice)) && followUp(),
  },
})

const hasChanged = (stands: Standing) =>
  Object.entries(stands).some(([part, value]) => invoice[part as keyof Standing] !== value)

const isLocked = (day: string | null, { locked }: Received) => Boolean(day && locked && day <= locked)

/** The card provider told of it, and not the office. */
const isReturned = ({ returned_of, recorded_by }: Payment) => Boolean(returned_of && !recorded_by)

/**
 * Of an invoice in locked books, whose figures stay, the office says so here when nobody owes what went back. More may go back after that.
 */
function notOwed(all: Received): Markup {
  const { payments } = all
  const { not_owed: released, seen_to, issued_on } = invoice
  const days = [issued_on, ...payments.map(({ paid_on }) => paid_on)]
  const gone = -payments.filter(isReturned).reduce((sum, { amount }) => sum + amount, 0)
  const isAsked = gone > released + seen_to + 0.005 && isOwed(invoice) && days.some((day) => isLocked(day, all))
  return html`${released > 0 && html`<li><div>Not owed any more</div><b class="num">−${invMoney(released)}</b></li>`}
    ${isAsked && html`<li><div>Doesn’t the customer owe what went back?</div><span class="acts"><button type="button" class="mini" data-do="letGo">Not owed</button></span></li>`}`
}

/** What the customer got back of a payment. */
const goneBackOf = (id: string, { payments }: Received) =>
  -payments.filter(({ returned_of }) => returned_of === id).reduce((sum, { amount }) => sum + amount, 0)

const named = (id: string, { payments }: Received) => payments.find((payment) => payment.id === id)!

export function showPayments(shown: WholeInvoice, onChange: () => unknown): Promise<void> {
  invoice = shown
  followUp = onChange
  return history.open(shown.id)
}

function line(payment: Payment, all: Received): Markup {
  const { id, amount, method, paid_on, created_at, recorded_by, note, connection_fee: fee, returned_of } = payment
  const removal = html`<button type="button" class="mini danger" data-do="remove" title="Remove this payment" aria-label="Remove this payment"><i data-ic=trash></i></button>`
  // What went back to the customer is the card provider's to correct, and stays as long as its payment does.
  if (amount < 0 || returned_of) {
    return html`<li data-id="${id}"><div>${fmtDate(paid_on || created_at)}${note && ` · ${note}`}</div>
      <b class="num">${amount < 0 && '−'}${invMoney(Math.abs(amount))}</b>${!isReturned(payment) && html`<span class="acts">${removal}</span>`}</li>`
  }
  const recorder = all.names.get(recorded_by ?? '')
  // It stays where its books are locked, and nothing is left to take back.
  const isOver = isLocked(paid_on, all) && goneBackOf(id, all) >= amount
  return html`<li data-id="${id}"><div>${fmtDate(paid_on || created_at)}${method && ` · ${method}`}
      ${recorder && html`<small>${pictured(`🧾 ${recorder}`)}</small>`}${!!fee && html`<small>Connection fee ${invMoney(fee)}</small>`}</div>
    <b class="num">${invMoney(amount)}</b>
    <span class="acts">
      ${!isOver && html`<button type="button" class="mini" data-do="correct" title="Correct this payment"><i data-ic=edit></i>Edit</button>`}
      <button type="button" class="mini" data-do="print" title="Printable receipt"><i data-ic=doc></i>Receipt</button>
      ${!isOver && removal}
    </span></li>`
}
