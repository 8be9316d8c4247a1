import type { Database } from '../../core/tables'

export type WholeInvoice = Database['public']['Tables']['invoices']['Row']

export const LISTED = [
  'id',
  'owner',
  'number',
  'subject',
  'description',
  'customer_id',
  'customer_name',
  'customer_email',
  'customer_phone',
  'issued_on',
  'due_on',
  'paid_on',
  'amount',
  'amount_paid',
  'payment_method',
  'pay_url',
  'status',
  'sent_at',
  'share_token',
] as const

/** What the list, its figures and most actions need of an invoice. Its lines and texts are read when it is opened. */
export type Invoice = Pick<WholeInvoice, (typeof LISTED)[number]>

/** What is still owed; below zero when more came in than was asked for. */
export function balanceOf({ amount, amount_paid }: { amount?: unknown; amount_paid?: unknown }): number {
  return (Number(amount) || 0) - (Number(amount_paid) || 0)
}
