import { html, type Markup } from '../core/html'
import { money2 } from '../core/money'
import type { StoredLine } from './lines'
import { type Place, taxName } from './tax-name'

/** One of the priced alternatives that an estimate offers. */
export interface EstimateOption {
  label?: string | null
  line_items?: StoredLine[] | null
  sub_total?: number | null
  gst_pct?: number | null
  gst_amount?: number | null
  tax_name?: string | null
  tax_2_pct?: number | null
  tax_2_amount?: number | null
  tax_2_name?: string | null
  discount_pct?: number | null
  discount_amount?: number | null
  shipping?: number | null
  adjustment?: number | null
  amount?: number | null
}

/** What an option is called: "Better", or by its place "Option B". */
export function optionLabel(option: { label?: string | null } | null | undefined, place: number): string {
  return option?.label || `Option ${String.fromCharCode(65 + place)}`
}

/** The same for a page: a name that the office gave it stays in every language. */
export function optionName(option: Parameters<typeof optionLabel>[0], place: number): string | Markup {
  const label = optionLabel(option, place)
  return /^(Quote|Option [A-Z])$/.test(label) ? label : html`<span data-no-tr>${label}</span>`
}

/** The options of an estimate. Older ones offer one thing only, written on the record itself. */
export function optionsOf(estimate: EstimateOption & { options?: EstimateOption[] | null }): EstimateOption[] {
  const { options } = estimate
  return Array.isArray(options) && options.length > 0 ? options : [{ ...estimate, label: 'Quote' }]
}

/** The parts that an option's total is made of, as people add them up: those that are nothing are left out. */
export function partsOf(option: EstimateOption, place: Place): [name: string, amount: number][] {
  const parts: [string, unknown][] = [
    ['Discount', -Number(option.discount_amount ?? 0)],
    [taxName(option.tax_name || 'GST', place), option.gst_amount],
    [taxName(option.tax_2_name || 'PST', place), option.tax_2_amount],
    ['Shipping', option.shipping],
    ['Adjustment', option.adjustment],
  ]
  const some = parts.map(([name, amount]): [string, number] => [name, Number(amount) || 0])
  return [['Sub total', Number(option.sub_total) || 0], ...some.filter(([, amount]) => Math.abs(amount) > 0.005)]
}

type Sums = Pick<EstimateOption, 'amount' | 'gst_amount' | 'tax_2_amount'> & { tax_total?: number | null }

export interface Priced extends Sums {
  options?: Sums[] | null
  chosen_option?: number | null
  working_option?: number | null
}

/**
 * The sums that an estimate comes to: those of the option that the customer chose, else of the one that the office goes on
 * with, else its own, which repeat the first. The database answers alike (`wf.agreed_option`).
 */
function agreedSums(estimate: Priced): Sums {
  const { options, chosen_option, working_option } = estimate
  const at = chosen_option ?? working_option
  return (at == null ? null : options?.[at]) ?? estimate
}

export function agreedPrice(estimate: Priced): number {
  return money2(agreedSums(estimate).amount)
}

/** The same before taxes, which the invoice of the work adds itself; nothing for an estimate without a price. */
export function agreedNet(estimate: Priced): number | null {
  const { amount, gst_amount, tax_2_amount } = agreedSums(estimate)
  return amount == null ? null : money2(money2(amount) - Number(gst_amount ?? 0) - Number(tax_2_amount ?? 0))
}

/** What is asked for before the work begins: a percentage of what the estimate, or one of its options, comes to. */
export function depositOf(priced: Priced & { deposit_pct?: number | null }): number {
  return money2((agreedPrice(priced) * (Number(priced.deposit_pct) || 0)) / 100)
}

/** Whether each option asks for a deposit of its own: until one is chosen, nobody knows which it will be. */
export function asksByOption({ options, chosen_option }: Priced): boolean {
  return (options?.length ?? 0) > 1 && chosen_option == null
}
