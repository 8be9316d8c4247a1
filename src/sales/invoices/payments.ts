/*
 * Records, corrects and deletes the payments of an invoice, and gives up what went back to a card.
 * Each function opens a dialog whose `save` calls a database procedure and answers null when it
 * worked, or the message to show. Recording and editing share the form in `askPayment`. All but
 * `letGo` answer true as soon as a save was tried, even one that failed, because the caller must
 * then read the invoice again. The audit log is written only after a save that succeeded.
 */
import { logAudit } from '../../business/audit'
import { rememberMethod, usualMethod } from '../../business/customers/customers'
import { balanceOf } from '../../business/owed'
import { METHODS, methodsWith } from '../../business/payment-method'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { type Field, openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { currencySign, invMoney, today10 } from '../../core/format'
import { answered } from '../../core/has-arrived'
import { doubtIn } from '../../core/money'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import type { Invoice, WholeInvoice } from './invoice'
import { called, lineFor } from './naming'

export type Payment = Database['public']['Tables']['invoice_payments']['Row']

/** Each of these asks first, and answers whether the invoice may have changed. */
export async function recordPayment(invoice: WholeInvoice): Promise<boolean> {
  // Refused before any dialog opens; false tells the caller that nothing has changed.
  if (invoice.status === 'draft') {
    toast('Send the invoice before recording a payment.')
    return false
  }
  const balance = balanceOf(invoice)
  // However often it is sent, it is one payment.
  const payment = { p_invoice: invoice.id, p_payment: uuid(), p_before: invoice.amount_paid }
  const { saved, isTried } = await askPayment({
    title: '💵 Record payment',
    note: `${lineFor(invoice)}\nBalance due ${invMoney(balance)}`,
    okText: 'Save payment',
    amount: balance,
    method: await usualMethod(invoice),
    // `payment` was made before the dialog opened, so pressing Save again sends the same
    // `p_payment` and `p_before`, while the entered values may differ. An id made in here would
    // turn each retry into a payment of its own.
    async save(entered) {
      const { error } = await answered(() => supa.rpc('record_invoice_payment', { ...payment, ...entered }))
      // After a lost connection nobody knows whether the payment got through, so the message asks
      // for another press instead of calling it a failure.
      return error && (isConnectionLost(error.message) ? LOST : `Couldn't record the payment: ${error.message}`)
    },
  })
  // The method is remembered only from a confirmed save. If the answer got lost and the dialog was
  // then closed, `saved` is empty but `isTried` still true.
  if (saved) rememberMethod(invoice.owner, invoice.customer_name, saved.p_method, invoice.customer_id)
  return isTried
}

/**
 * May stand below its use, because it is read only when a save fails, long after the module has
 * run.
 */
const LOST =
  'The connection dropped, so the payment may not have been recorded. Press Save payment again: it counts only once.'

export async function editPayment(invoice: Invoice, payment: Payment): Promise<boolean> {
  const { saved, isTried } = await askPayment({
    title: '✏️ Edit payment',
    note: `Correct a recorded payment on ${called(invoice)}. The invoice balance updates to match.`,
    okText: 'Save changes',
    amount: payment.amount,
    method: payment.method,
    paid_on: payment.paid_on,
    async save(entered) {
      // A colleague may have corrected the rest since the list was read.
      const known = { p_amount: payment.amount, p_method: payment.method, p_paid_on: payment.paid_on }
      // Measured against what the dialog was opened with, not against the row as the database has
      // it now. Sending all three fields would write old values over somebody else's correction.
      const change = changesTo<object>(known, entered)
      const { error } = await supa.rpc('correct_invoice_payment', { p_payment: payment.id, ...change })
      return error && `Couldn't update the payment: ${explain(error.message)}`
    },
  })
  // When only the method or date was changed the log says "corrected"; an amount changed to 120
  // reads "set to $120.00".
  const change = () => (saved?.p_amount === payment.amount ? 'corrected' : `set to ${invMoney(saved?.p_amount)}`)
  if (saved) logAudit('invoice', 'payment_edited', invoice.id, () => `Payment on ${invoice.number ?? ''} ${change()}`)
  return isTried
}

/** `goneBack` is what the customer got back of it, which goes with it. On a locked day the payment stays, and is taken back today. */
export async function deletePayment(
  invoice: Invoice,
  payment: Payment,
  goneBack: number,
  isLocked: boolean,
): Promise<boolean> {
  const title = `Delete the ${invMoney(payment.amount)} payment on ${called(invoice)}?`
  // Of a payment of 100 with 30 gone back, 70 still counts. On a locked day 70 is taken off today;
  // otherwise the payment and its 30 go together and the balance rises by 70. A negative payment
  // skips the first case even on a locked day, and deleting it lowers the balance.
  const note =
    isLocked && payment.amount > 0
      ? `The books of its day are locked, so it stays there, and ${invMoney(payment.amount - goneBack)} is taken off today.`
      : goneBack
        ? `The ${invMoney(goneBack)} that went back to the card goes with it, and the invoice balance goes back up by ${invMoney(payment.amount - goneBack)}.`
        : `The invoice balance goes ${payment.amount < 0 ? 'down' : 'back up'} by that amount.`
  let isTried = false
  const isDeleted = await openDialog({
    title,
    note,
    okText: 'Delete payment',
    danger: true,
    async save() {
      // Set before the call, so that a deletion whose answer never came still counts as a possible
      // change.
      isTried = true
      const { error } = await supa.rpc('remove_invoice_payment', { p_payment: payment.id })
      return error && `Couldn't delete the payment: ${explain(error.message)}`
    },
  })
  if (isDeleted) {
    const label = () => `Removed ${invMoney(payment.amount)} payment on ${invoice.number ?? ''}`
    logAudit('invoice', 'payment_deleted', invoice.id, label)
  }
  return isTried
}

/** What went back to the customer's card isn't asked for any more. "Mark unpaid" takes that back. */
export async function letGo(invoice: Invoice): Promise<boolean> {
  const isDone = await openDialog({
    title: `Ask nobody for what went back on ${called(invoice)}?`,
    note: 'The invoice keeps its figures, because its books are locked. The refund has taken its taxes off your reports already.',
    okText: 'Not owed',
    async save() {
      const { error } = await supa.rpc('mark_not_owed', { p_invoice: invoice.id })
      return error && `Couldn't save that: ${explain(error.message)}`
    },
  })
  if (isDone) logAudit('invoice', 'not_owed', invoice.id, `What went back on ${invoice.number ?? ''} isn't owed`)
  // Only null means that nothing was done. There is no `isTried` here, so a failed save followed
  // by closing the dialog counts as no change.
  return isDone !== null
}

/** A payment as the database's procedures take it. */
interface Entered {
  p_amount: number
  p_method: string
  p_paid_on: string
}

interface Question {
  title: string
  note: string
  okText: string
  amount: number
  method?: string | null
  paid_on?: string | null
  /**
   * Null closes the matter; a string is what the dialog shows as the reason it didn't work.
   */
  save(entered: Entered): Promise<string | null>
}

/** What was saved, if anything was. A try whose answer got lost may have come through all the same. */
async function askPayment({ amount, method, paid_on, save, ...texts }: Question) {
  const fields: Field[] = [
    {
      name: 'amount',
      label: `Amount (${currencySign().trim()})`,
      type: 'number',
      value: Number(amount).toFixed(2),
      required: true,
    },
    { name: 'method', label: 'Method', type: 'select', options: methodsWith(method), value: method ?? METHODS[0] },
    { name: 'date', label: 'Date received', type: 'date', value: paid_on || today10() },
  ]
  let isTried = false
  // The dialog hands over strings. The amount has passed `validate` by then, and a date that was
  // cleared becomes today.
  const enteredIn = ({ amount, method, date }: Record<string, string>): Entered => ({
    p_amount: Number.parseFloat(amount!),
    p_method: method!,
    p_paid_on: date || today10(),
  })
  const values = await openDialog({
    ...texts,
    fields,
    // Text that is no number gives NaN, which is not greater than 0 either, so it is turned down
    // along with 0 and -5. What passes can still be questioned by `doubtIn`.
    validate: ({ amount }) => (Number.parseFloat(amount) > 0 ? doubtIn(amount) : 'Enter an amount greater than 0.'),
    save(values) {
      isTried = true
      return save(enteredIn(values))
    },
  })
  // `values` is null when nothing was saved, and `saved` is then null as well.
  return { saved: values && enteredIn(values), isTried }
}
