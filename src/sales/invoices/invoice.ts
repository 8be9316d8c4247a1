import type { Database } from '../../core/tables'

export type WholeInvoice = Database['public']['Tables']['invoices']['Row']

/** What the list needs of an invoice. Whatever is done to one reads it whole. */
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
  | 'not_owed'
  | 'status'
  | 'pay_url'
  | 'sent_at'
  | 'reminded_at'
>
