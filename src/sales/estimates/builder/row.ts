import { type EstimateOption, optionLabel } from '../../../business/estimate-options'
import { numberIn, type Place, type Rates, type TaxNames, taxColumns } from '../../../business/sales-tax'
import type { DraftLine } from '../../form/line'
import type { Fault } from '../../form/messages'
import type { PricedLine } from '../../tax'
import type { Draft, DraftOption } from './draft'
import { type OptionTotals, optionTotals } from './totals'

/** What keeps an estimate from being saved, and the field to mend it in. Null when nothing does. */
export function faultIn(draft: Draft, business: string): Fault | null {
  if (!business) return { text: 'Pick an account (client) first.', field: 'eb-client' }
  if (!draft.number.trim()) return { text: 'Estimate number is required.', field: 'eb-number' }
  if (!draft.date) return { text: 'Date is required.', field: 'eb-date' }
  const deposit = numberIn(draft.deposit) ?? 0
  if (deposit < 0 || deposit > 100) return { text: 'A deposit is between 0 and 100 percent.', field: 'eb-deposit' }
  const lines = draft.options.flatMap(({ items }) => quotedLines(items))
  if (lines.some(({ item, desc }) => item || desc)) return null
  return { text: 'Add at least one catalog item before you save this estimate.', field: 'eb-options' }
}

/** The names that the lines go by, each once. */
export function namesIn({ options }: Draft): string[] {
  return [...new Set(options.flatMap(({ items }) => items.map(({ desc }) => desc.trim())).filter(Boolean))]
}

/** The lines that say or charge something, as an estimate keeps them. */
function quotedLines(lines: DraftLine[]) {
  return lines
    .map(({ desc, description, gst, pst, ...line }) => {
      const [item, detail, qty, rate] = [desc.trim(), description.trim(), Number(line.qty) || 0, Number(line.rate) || 0]
      return { item, desc: detail || item, qty, rate, gst, pst, amount: qty * rate }
    })
    .filter(({ item, amount }) => item || amount)
}

/** A blank rate is that of the business; 0 is a rate. */
export function ratesOf({ gstRate, pstRate }: Pick<DraftOption, 'gstRate' | 'pstRate'>, rates: Rates): Rates {
  return { gst: numberIn(gstRate, 100) ?? rates.gst, pst: numberIn(pstRate, 100) ?? rates.pst }
}

export function totalsOfOption(option: DraftOption, lines: PricedLine[], rates: Rates): OptionTotals {
  return optionTotals(lines, {
    discount: numberIn(option.disc) ?? 0,
    rates: ratesOf(option, rates),
    shipping: numberIn(option.ship) ?? 0,
    adjustment: numberIn(option.adj) ?? 0,
  })
}

/** An option as the estimate keeps it. */
export function optionOf(option: DraftOption, place: number, business: Place & { rates: Rates }, stored?: TaxNames[]) {
  const rates = ratesOf(option, business.rates)
  const line_items = quotedLines(option.items)
  const { sub, gst, pst, disc, ship, adj, total } = totalsOfOption(option, line_items, business.rates)
  return {
    label: optionLabel({ label: option.label.trim() }, place),
    line_items,
    sub_total: sub,
    ...taxColumns({ gst, pst, gstRate: rates.gst, pstRate: rates.pst }, business, stored),
    discount_pct: numberIn(option.disc) ?? 0,
    discount_amount: disc,
    shipping: ship,
    adjustment: adj,
    amount: total,
  } satisfies EstimateOption & { tax_total: number }
}

/** The columns of an estimate that follow from the form and the business's settings alone, but for the names of its `stored` taxes. */
export function rowOf(draft: Draft, business: Place & { rates: Rates }, stored?: TaxNames[]) {
  const options = draft.options.map((option, place) => optionOf(option, place, business, stored))
  // The row repeats the first option, for readers that know only one.
  const { label, discount_pct, discount_amount, shipping, adjustment, ...first } = options[0]!
  return {
    number: draft.number.trim(),
    customer_name: draft.customer.trim() || null,
    customer_email: draft.custEmail.trim() || null,
    issued_on: draft.date,
    valid_until: draft.valid || null,
    subject: draft.subject.trim() || null,
    customer_notes: draft.notes.trim() || null,
    terms_conditions: draft.tc.trim() || null,
    job_id: draft.job || null,
    deposit_pct: numberIn(draft.deposit),
    photos: draft.photos,
    options,
    ...first,
  }
}
