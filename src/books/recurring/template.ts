import { dayAfter } from '../../business/calendar'
import { dueDate, termsOf } from '../../business/due-date'
import type { StoredLine } from '../../business/lines'
import { taxColumns } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { cents } from '../../core/money'
import type { Database } from '../../core/tables'

/** An invoice that repeats. */
export type Template = Database['public']['Tables']['recurring_invoices']['Row']

const MONTHS = new Map([
  ['quarterly', 3],
  ['yearly', 12],
])

/**
 * The date one period later, whatever the time zone. A day that the month lacks runs on into the next one:
 * a month after 31 January comes 3 March.
 */
export function periodAfter(day: string, frequency: string | null): string {
  if (frequency === 'weekly') return dayAfter(day, 7)
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  return new Date(Date.UTC(year, month - 1 + (MONTHS.get(frequency ?? '') ?? 1), date)).toISOString().slice(0, 10)
}

/** What a customer is charged each period. */
export function chargeOf({ amount, gst_pct, pst_pct }: Pick<Template, 'amount' | 'gst_pct' | 'pst_pct'>) {
  const [net, gstRate, pstRate] = [Number(amount) || 0, Number(gst_pct) || 0, Number(pst_pct) || 0]
  const gst = cents((net * gstRate) / 100)
  const pst = cents((net * pstRate) / 100)
  return { net, gstRate, pstRate, gst, pst, total: cents(net + gst + pst) }
}

export function lineFor(subject: string | null, amount: number, gst: boolean, pst: boolean): StoredLine {
  return { desc: subject || 'Recurring charge', qty: 1, rate: amount, gst, pst, amount }
}

/** What the invoice of one period says. The database adds taxes, sums and the customer's record. */
export function draftFor(template: Template, number: string, issued_on: string) {
  const { owner, customer_name, subject, line_items, amount, gst_pct, pst_pct } = template
  return {
    owner,
    number,
    customer_name: customer_name || null,
    issued_on,
    terms: settingsOf(owner).default_terms || 'Net 30',
    subject: subject || 'Recurring invoice',
    // A single line is worth what the template says by now.
    line_items:
      line_items && line_items.length > 1
        ? line_items
        : [lineFor(subject, Number(amount) || 0, Number(gst_pct) > 0, Number(pst_pct) > 0)],
    gst_pct: Number(gst_pct) || 0,
    tax_2_pct: Number(pst_pct) || 0,
    status: 'unpaid',
    customer_notes: 'Thanks for your business.',
  }
}

/** The same with what it will come to, for whoever looks at it beforehand. */
export function invoiceFor(template: Template, number: string, issued_on: string) {
  const settings = settingsOf(template.owner)
  const draft = draftFor(template, number, issued_on)
  const charge = chargeOf(template)
  return {
    ...draft,
    due_on: dueDate(draft.terms, issued_on, termsOf(template.owner)) || null,
    sub_total: charge.net,
    ...taxColumns(charge, settings),
    amount: charge.total,
    amount_paid: 0,
  }
}

/** "REC-20250301-3f9a": the day of the invoice, and the template by the start of its id. */
export function numberFor({ id }: Pick<Template, 'id'>, day: string): string {
  return `REC-${day.replaceAll('-', '')}-${id.slice(0, 4)}`
}
