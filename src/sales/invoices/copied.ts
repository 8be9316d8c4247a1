import type { StoredLine } from '../../business/lines'
import { today10 } from '../../core/format'
import { cents } from '../../core/money'
import { copiedSums } from '../copied'
import { type PricedLine, totalsOf } from '../tax'
import type { WholeInvoice } from './invoice'

const LESS = 'Less deposit/progress already billed: '
const BEFORE = 'Billed before'

/** The copy asks for everything: what was billed before the first one was taken off that. */
export function copied(invoice: WholeInvoice) {
  const sums = copiedSums(invoice)
  const less = Math.min(Number(invoice.less_billed) || 0, Math.max(0, -sums.adjustment))
  const notes = (invoice.customer_notes ?? '').split('\n').filter((line) => !less || !line.startsWith(LESS))
  return {
    owner: invoice.owner,
    customer_name: invoice.customer_name || null,
    customer_id: invoice.customer_id || null,
    customer_email: invoice.customer_email || null,
    issued_on: today10(),
    // Without any it goes by the usual ones, or it would never fall overdue.
    terms: invoice.terms || undefined,
    subject: invoice.subject || null,
    customer_notes: notes.join('\n') || null,
    terms_conditions: invoice.terms_conditions || null,
    ...withoutBefore({ ...sums, adjustment: cents(sums.adjustment + less), amount: cents(sums.amount + less) }),
    pay_url: invoice.pay_url || null,
  }
}

/**
 * Whether an invoice is one step of billing some work, with something before it or after it. Its copy is none: nobody can know whether that
 * corrects the invoice or sells the same once more.
 */
export function isOneOfSeveral({ less_billed, line_items }: WholeInvoice): boolean {
  const lines = (line_items ?? []) as StoredLine[]
  return Number(less_billed) > 0 || lines.some(({ bills, desc }) => bills || desc === BEFORE)
}

/** The same without the lines that took off what a season, a visit or another order had asked for. */
function withoutBefore(sums: ReturnType<typeof copiedSums>) {
  const lines = sums.line_items as (PricedLine & StoredLine)[]
  const line_items = lines.filter(({ desc }) => desc !== BEFORE)
  if (line_items.length === lines.length) return sums
  const { sub, disc, gst, pst, total } = totalsOf(line_items, {
    discount: sums.discount_pct || sums.discount_amount,
    discountType: sums.discount_pct ? 'pct' : 'amt',
    limits: 'surcharged',
    rates: { gst: sums.gst_pct, pst: sums.tax_2_pct },
    shipping: sums.shipping,
    adjustment: sums.adjustment,
  })
  const taxes = { gst_amount: gst, tax_2_amount: pst, tax_total: cents(gst + pst) }
  return { ...sums, line_items, sub_total: sub, discount_amount: disc, ...taxes, amount: total }
}
