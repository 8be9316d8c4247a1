import { logAudit } from '../../business/audit'
import { balanceOf } from '../../business/owed'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { type Field, openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { invMoney, today10 } from '../../core/format'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import type { Invoice } from './invoice'
import { called, lineFor } from './naming'

export type Payment = Database['public']['Tables']['invoice_payments']['Row']

const METHODS = ['E-transfer', 'Cash', 'Cheque', 'Direct deposit', 'Credit card', 'Other']

/** Payments that got no answer, by what was entered. They may be in the books: entered again they go by the same id. */
const unanswered = new Map<string, string>()

/** Each of these asks first, and answers whether the invoice has changed. */
export async function recordPayment(invoice: Invoice): Promise<boolean> {
  if (invoice.status === 'draft') {
    toast('Send the invoice before recording a payment.')
    return false
  }
  const balance = balanceOf(invoice)
  const entered = await askPayment({
    title: '💵 Record payment',
    note: `${lineFor(invoice)}\nBalance due ${invMoney(balance)}`,
    okText: 'Save payment',
    amount: balance,
  })
  if (!entered) return false
  const asked = JSON.stringify([invoice.id, entered])
  const earlier = unanswered.get(asked)
  if (earlier && (await isRecorded(earlier))) {
    unanswered.delete(asked)
    toast('This payment had been recorded before the connection dropped. If it is another one, enter it once more.')
    return true
  }
  const p_payment = earlier ?? uuid()
  unanswered.set(asked, p_payment)
  const { error } = await supa.rpc('record_invoice_payment', { p_invoice: invoice.id, p_payment, ...entered })
  if (!error) unanswered.delete(asked)
  else if (isConnectionLost(error.message)) {
    toast('The connection dropped, so the payment may not have been recorded. Enter it again: it counts only once.')
  } else toast(`Couldn't record the payment: ${error.message}`)
  return !error
}

async function isRecorded(payment: string): Promise<boolean> {
  const { data } = await supa.from('invoice_payments').select('id').eq('id', payment).maybeSingle()
  return Boolean(data)
}

export async function editPayment(invoice: Invoice, payment: Payment): Promise<boolean> {
  const entered = await askPayment({
    title: '✏️ Edit payment',
    note: `Correct a recorded payment on ${called(invoice)}. The invoice balance updates to match.`,
    okText: 'Save changes',
    amount: payment.amount,
    method: payment.method,
    paid_on: payment.paid_on,
  })
  if (!entered) return false
  const { error } = await supa.rpc('correct_invoice_payment', { p_payment: payment.id, ...entered })
  if (error) {
    toast(`Couldn't update the payment: ${explain(error.message)}`)
    return false
  }
  const label = `Payment on ${invoice.number ?? ''} set to ${invMoney(entered.p_amount)}`
  logAudit('invoice', 'payment_edited', invoice.id, label)
  return true
}

export async function deletePayment(invoice: Invoice, payment: Payment): Promise<boolean> {
  const amount = invMoney(payment.amount)
  const title = `Delete the ${amount} payment on ${called(invoice)}?`
  const note = 'The invoice balance goes back up by that amount.'
  if (!(await openDialog({ title, note, okText: 'Delete payment', danger: true }))) return false
  const { error } = await supa.rpc('remove_invoice_payment', { p_payment: payment.id })
  if (error) {
    toast(`Couldn't delete the payment: ${explain(error.message)}`)
    return false
  }
  logAudit('invoice', 'payment_deleted', invoice.id, `Removed ${amount} payment on ${invoice.number ?? ''}`)
  return true
}

interface Question {
  title: string
  note: string
  okText: string
  amount: number
  method?: string | null
  paid_on?: string | null
}

/** The payment as the database's procedures take it, or null when the person cancels. */
async function askPayment({ amount, method, paid_on, ...texts }: Question) {
  const fields: Field[] = [
    {
      name: 'amount',
      label: 'Amount ($)',
      type: 'number',
      step: '0.01',
      value: Number(amount).toFixed(2),
      required: true,
    },
    { name: 'method', label: 'Method', type: 'select', options: METHODS, value: method ?? METHODS[0] },
    { name: 'date', label: 'Date received', type: 'date', value: paid_on || today10() },
  ]
  const validate = (values: Record<string, string>) =>
    Number.parseFloat(values.amount!) > 0 ? null : 'Enter an amount greater than 0.'
  const values = await openDialog({ ...texts, fields, validate })
  return (
    values && {
      p_amount: Number.parseFloat(values.amount),
      p_method: values.method as string,
      p_paid_on: (values.date || today10()) as string,
    }
  )
}
