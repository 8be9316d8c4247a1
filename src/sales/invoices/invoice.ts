import type { Database } from '../../core/tables'

export type WholeInvoice = Database['public']['Tables']['invoices']['Row']

/** What the list and its figures need of an invoice. Whatever is done to one reads it whole. */
export type Invoice = Pick<
  WholeInvoice,
  | 'id'
  | 'number'
  | 'subject'
  | 'description'
  | 'customer_id'
  | 'customer_name'
  | 'customer_email'
  | 'issued_on'
  | 'due_on'
  | 'paid_on'
  | 'amount'
  | 'amount_paid'
  | 'status'
  | 'pay_url'
  | 'sent_at'
>

/** Less than this is left over from rounding, and nobody is asked for it. */
const HALF_CENT = 0.005

export function isOwed(invoice: Pick<Invoice, 'amount' | 'amount_paid'>): boolean {
  return balanceOf(invoice) > HALF_CENT
}

/** What is still owed; below zero when more came in than was asked for. */
export function balanceOf({ amount, amount_paid }: { amount?: unknown; amount_paid?: unknown }): number {
  return (Number(amount) || 0) - (Number(amount_paid) || 0)
}
