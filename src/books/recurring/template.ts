import { dayAfter } from '../../business/calendar'
import type { StoredLine } from '../../business/lines'
import { taxColumns } from '../../business/sales-tax'
import type { SettingsRow } from '../../business/settings'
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

/** The invoice of one period, without the customer's record. */
export function invoiceFor(template: Template, number: string, issued_on: string, settings: Partial<SettingsRow>) {
  const charge = chargeOf(template)
  const { net, gstRate, pstRate, total } = charge
  const lines = template.line_items?.length
    ? template.line_items
    : [lineFor(template.subject, net, gstRate > 0, pstRate > 0)]
  return {
    owner: template.owner,
    number,
    customer_name: template.customer_name || null,
    issued_on,
    due_on: dayAfter(issued_on, 30),
    subject: template.subject || 'Recurring invoice',
    line_items: lines,
    sub_total: net,
    ...taxColumns(charge, settings),
    discount_pct: 0,
    discount_amount: 0,
    shipping: 0,
    adjustment: 0,
    amount: total,
    amount_paid: 0,
    status: 'unpaid',
    customer_notes: 'Thanks for your business.',
  }
}

/** "REC-20250301-3f9a": the day of the invoice, and the template by the start of its id. */
export function numberFor({ id }: Pick<Template, 'id'>, day: string): string {
  return `REC-${day.replaceAll('-', '')}-${id.slice(0, 4)}`
}
