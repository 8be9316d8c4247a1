import { type PricedLine, type Profit, profitOf, sum, type Terms, type Totals, totalsOf } from '../../tax'

export interface OptionTotals extends Totals {
  earned: Profit | null
}

/** The money of one option, whose discount is in percent. What it earns follows from the parts as they are before rounding. */
export function optionTotals(lines: PricedLine[], terms: Omit<Terms, 'discountType' | 'limits'>): OptionTotals {
  const totals = totalsOf(lines, { ...terms, discountType: 'pct', limits: 'none' })
  const sub = sum(lines)
  return { ...totals, earned: profitOf({ sub, disc: (sub * terms.discount) / 100, cost: totals.cost }) }
}
