import type { Rates } from '../../../business/sales-tax'
import { type DraftLine, draftLine, filled } from '../../form/line'
import type { WholeInvoice } from '../invoice'

/** What the form says, as it was typed. Copies of it lie on people's devices. */
export interface Draft {
  customer: string
  /** The customer's record, where one was picked. */
  custId: string
  custEmail: string
  number: string
  order: string
  date: string
  terms: string
  due: string
  salesperson: string
  job: string
  subject: string
  notes: string
  tc: string
  payurl: string
  discPct: string
  discType: string
  gstRate: string
  pstRate: string
  shipping: string
  adjust: string
  items: DraftLine[]
}

/** What of it somebody has typed. The rest is as the business has it by the time that somebody goes on. */
export type Typed = Partial<Omit<Draft, 'items'>> & { items?: Partial<DraftLine>[] }

/** Whether there is anything in it that would be a pity to lose. */
export function isMeaningful({ customer, items }: Typed): boolean {
  return Boolean(customer?.trim()) || (items ?? []).some(({ desc, rate }) => desc?.trim() || Number(rate))
}

/** A stored invoice as the form shows it. Rates that it lacks are those of the business. */
export function draftOf(invoice: WholeInvoice, rates: Rates): Draft {
  const { discount_pct, discount_amount, line_items } = invoice
  const inMoney = !(Number(discount_pct) > 0) && Number(discount_amount) > 0
  return {
    customer: invoice.customer_name ?? '',
    custId: invoice.customer_id ?? '',
    custEmail: invoice.customer_email ?? '',
    number: invoice.number ?? '',
    order: invoice.order_number ?? '',
    date: invoice.issued_on ?? '',
    terms: invoice.terms ?? '',
    due: invoice.due_on ?? '',
    salesperson: invoice.salesperson ?? '',
    job: invoice.job_id ?? '',
    subject: invoice.subject ?? '',
    notes: invoice.customer_notes ?? '',
    tc: invoice.terms_conditions ?? '',
    payurl: invoice.pay_url ?? '',
    discPct: filled(inMoney ? discount_amount : discount_pct),
    discType: inMoney ? 'amt' : 'pct',
    gstRate: String(invoice.gst_pct ?? rates.gst),
    pstRate: String(invoice.tax_2_pct ?? rates.pst),
    shipping: filled(invoice.shipping),
    adjust: filled(invoice.adjustment),
    items: Array.isArray(line_items) ? line_items.map((line) => draftLine(line, invoice)) : [],
  }
}
