/*
 * Corrects or reverses the money recorded for one invoice. The dialog starts from the invoice as
 * the list holds it, checks the amount, and sends the correction to the database together with the
 * amount it started from. After a save, an audit entry is written and the invoices are reloaded if
 * their list is there. The answer is true after a refused save as well, since the caller's row may
 * then be out of date.
 */
import { logAudit } from '../../business/audit'
import { METHODS, methodsWith } from '../../business/payment-method'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { currencySign, money, today10 } from '../../core/format'
import { cents, doubtIn } from '../../core/money'
import type { PaidInvoice } from './list'

/** Less than anybody means by an amount. */
const SLACK = 0.005

/** Sets right what came in for an invoice, or takes it back. Answers whether the list may be older than the invoice now. */
export async function correctPayment(invoice: PaidInvoice): Promise<boolean> {
  const { id, number, customer_name, amount: total, amount_paid: before, payment_method: known } = invoice
  const whose = [number, customer_name].filter(Boolean).join(' · ')
  let refused = false
  const entered = await openDialog({
    title: '✏️ Edit / undo payment received',
    note: `${whose} — invoice total ${money(total)}. Set the amount to 0 to reverse the payment (e.g. a cheque that bounced or a wrong entry) — the invoice goes back to unpaid and a reason is kept on the record.`,
    fields: [
      { name: 'amount', label: `Amount received (${currencySign().trim()})`, type: 'number', value: before.toFixed(2) },
      {
        name: 'method',
        label: 'Method',
        type: 'select',
        value: known ?? METHODS[0],
        options: methodsWith(known),
      },
      { name: 'date', label: 'Date received', type: 'date', value: invoice.paid_on || today10() },
      {
        name: 'reason',
        label: "Reason (only if you're undoing or reducing — e.g. cheque bounced, entered twice)",
        placeholder: 'Kept on the record',
      },
    ],
    validate({ amount }) {
      // The blank is tested first because Number('') is 0, which would reverse the payment.
      // Written as !(… >= 0), the test also catches NaN, for which every comparison is false.
      if (!amount.trim() || !(Number(amount) >= 0)) return 'Enter 0 or a positive amount.'
      // With a total of 100, an amount of 100.004 passes and 100.01 is refused.
      if (Number(amount) > total + SLACK) return `Amount received can't exceed the invoice total (${money(total)}).`
      return doubtIn(amount)
    },
    async save({ amount, method, date }) {
      // Somebody else may have corrected how and when it came since the list was read.
      const how = changesTo<object>(
        { p_method: known, p_paid_on: invoice.paid_on },
        { p_method: method, p_paid_on: date || today10() },
      )
      const correction = { p_invoice: id, p_before: before, p_amount: cents(Number(amount)), ...how }
      const { error } = await supa.rpc('correct_received', correction)
      // Stays true once a save has failed, even if the dialog is then cancelled.
      refused ||= Boolean(error)
      return error && `Couldn't update the payment: ${explain(error.message)}`
    },
  })
  if (entered) {
    record(invoice, cents(Number(entered.amount)), entered.reason.trim())
    window.__reloadInvoices?.()
  }
  // Somebody else's payment may have kept it from being saved.
  return Boolean(entered) || refused
}

/**
 * An amount of 0 is logged as a reversal, anything else as an edit. The reason is no part of the
 * database call and goes into this entry only, and only if the amount fell: from 80 to 50 keeps
 * it, 80 left at 80 drops it.
 */
function record({ id, number, amount_paid: before }: PaidInvoice, received: number, reason: string): void {
  const why = reason && received < before - SLACK ? ` — ${reason}` : ''
  const label = () =>
    received
      ? `Payment received on ${number ?? ''} set to ${money(received)}${why}`
      : `Payment on ${number ?? ''} reversed — was ${money(before)}${why}`
  logAudit('invoice', received ? 'payment_edited' : 'payment_reversed', id, label)
}
