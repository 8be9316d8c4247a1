import { dayAfter } from '../../business/calendar'
import { dueDate, termsOf } from '../../business/due-date'
import type { StoredLine } from '../../business/lines'
import { taxColumns } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { cents } from '../../core/money'
import type { Database } from '../../core/tables'

/** An invoice that repeats. */
export type Template = Database['public']['Tables']['recurring_invoices']['Row'] & {
  /** The payment terms of its customer's own. */
  customer_terms?: string | null
}

const MONTHS = new Map([
  ['quarterly', 3],
  ['yearly', 12],
])

/** How often a template runs, and on which day of a month. */
export interface Rhythm {
  frequency: string | null
  run_day: number
}

/** The last day of a month may stand for a later one that the month lacks. */
export function rhythmOf(template: Pick<Template, keyof Rhythm | 'next_run'>): Rhythm {
  const { frequency, run_day, next_run } = template
  const day = dayOfMonth(next_run ?? '')
  const isLast = Boolean(next_run) && dayOfMonth(dayAfter(next_run!)) === 1
  return { frequency, run_day: isLast ? Math.max(day, run_day ?? 0) : day }
}

export const dayOfMonth = (day: string) => Number(day.slice(8, 10)) || 1

/**
 * The date one period later, whatever the time zone. A month that lacks the day runs on its last one, and the next month
 * on the day again: after 31 January come 28 February and 31 March.
 */
export function periodAfter(day: string, { frequency, run_day }: Rhythm): string {
  if (frequency === 'weekly') return dayAfter(day, 7)
  const [year, month] = day.split('-').map(Number) as [number, number]
  const next = month + (MONTHS.get(frequency ?? '') ?? 1)
  const last = new Date(Date.UTC(year, next, 0)).getUTCDate()
  return new Date(Date.UTC(year, next - 1, Math.min(run_day, last))).toISOString().slice(0, 10)
}

/** The next period of a template that was paused: nobody is billed for those that have passed. */
export function periodFrom(today: string, template: Template): string {
  let next = template.next_run ?? today
  while (next < today) next = periodAfter(next, rhythmOf(template))
  return next
}

/** Which taxes it is billed with. Their rates are those that the business charges on the day. */
export function taxesIn({ line_items, gst_pct, pst_pct }: Template) {
  const [line] = line_items ?? []
  return { gst: line?.gst ?? Number(gst_pct) > 0, pst: line?.pst ?? Number(pst_pct) > 0 }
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

/** What the invoice of one period says. The database adds taxes, sums, terms and the customer's record. */
export function draftFor(template: Template, number: string, issued_on: string) {
  const { owner, customer_id, customer_name, subject, line_items, amount } = template
  const { gst, pst } = taxesIn(template)
  return {
    owner,
    number,
    customer_id,
    customer_name: customer_name || null,
    issued_on,
    subject: subject || 'Recurring invoice',
    // A single line is worth what the template says by now.
    line_items: line_items && line_items.length > 1 ? line_items : [lineFor(subject, Number(amount) || 0, gst, pst)],
    status: 'unpaid',
    customer_notes: settingsOf(owner).default_notes ?? 'Thanks for your business.',
  }
}

/** The same with what it will come to, for whoever looks at it beforehand. */
export function invoiceFor(template: Template, number: string, issued_on: string) {
  const settings = settingsOf(template.owner)
  const draft = draftFor(template, number, issued_on)
  const charge = chargeOf(template)
  const terms = template.customer_terms || settings.default_terms || 'Net 30'
  return {
    ...draft,
    terms,
    due_on: dueDate(terms, issued_on, termsOf(template.owner)) || null,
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
