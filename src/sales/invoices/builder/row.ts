import { type TaxNames, taxColumns } from '../../../business/sales-tax'
import type { SettingsRow } from '../../../business/settings'
import type { DraftLine } from '../../form/line'
import type { Fault } from '../../form/messages'
import type { Totals } from '../../tax'
import type { Draft } from './draft'

/** What keeps an invoice from being saved, and the field to mend it in. Null when nothing does. */
export function faultIn(draft: Draft, business: string): Fault | null {
  if (!business) return { text: 'Choose an account.', field: 'ib-client' }
  if (!draft.number.trim()) return { text: 'Invoice number is required.', field: 'ib-number' }
  if (!draft.customer.trim()) return { text: "Enter the customer name you're billing.", field: 'ib-customer' }
  if (!draft.date) return { text: 'Date is required.', field: 'ib-date' }
  if (soldLines(draft.items).some(({ desc }) => desc)) return null
  const text = 'Add at least one line item with a description before you save this invoice.'
  return { text, field: 'ib-items' }
}

export interface SoldLine {
  desc: string
  description: string
  qty: number
  rate: number
  gst: boolean
  pst: boolean
  amount: number
  bills?: string
}

/** The lines that say or charge something, as an invoice keeps them. */
export function soldLines(lines: DraftLine[]): SoldLine[] {
  return lines
    .map(({ desc, description, gst, pst, bills, ...line }) => {
      const [qty, rate] = [Number(line.qty) || 0, Number(line.rate) || 0]
      const sold = { desc: desc.trim(), description: description.trim(), qty, rate, gst, pst, amount: qty * rate }
      return bills ? { ...sold, bills } : sold
    })
    .filter(({ desc, amount }) => desc || amount)
}

/** What the catalogue learns of the lines. Where lines start without a tax, one without says nothing of what it is. */
export function linesToLearn(lines: SoldLine[], startTaxed: boolean) {
  return lines.map((line) => (startTaxed || line.gst || line.pst ? line : { ...line, gst: null, pst: null }))
}

/** The columns of an invoice that follow from the form and the business's settings alone, but for the names of its `stored` taxes. */
export function rowOf(draft: Draft, totals: Totals, settings: Partial<SettingsRow>, stored?: TaxNames | null) {
  return {
    number: draft.number.trim(),
    customer_name: draft.customer.trim(),
    customer_email: draft.custEmail.trim() || null,
    order_number: draft.order.trim() || null,
    issued_on: draft.date,
    due_on: draft.due || null,
    terms: draft.terms.trim() || null,
    salesperson: draft.salesperson.trim() || null,
    subject: draft.subject.trim() || null,
    customer_notes: draft.notes.trim() || null,
    terms_conditions: draft.tc.trim() || null,
    pay_url: draft.payurl.trim() || null,
    job_id: draft.job || null,
    line_items: soldLines(draft.items),
    sub_total: totals.sub,
    discount_pct: totals.dpct,
    discount_amount: totals.disc,
    ...taxColumns(totals, settings, stored ? [stored] : []),
    shipping: totals.ship,
    adjustment: totals.adj,
    amount: totals.total,
  }
}
