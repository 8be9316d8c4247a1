import type { Rates } from '../../../business/sales-tax'
import { cents } from '../../../core/money'
import { type PricedLine, type Profit, profitOf } from '../../tax'

export interface OptionTerms {
  /** In percent, without limits: below zero it is a surcharge. */
  discount: number
  rates: Rates
  shipping: number
  adjustment: number
}

export interface OptionTotals {
  sub: number
  gst: number
  pst: number
  disc: number
  ship: number
  adj: number
  total: number
  cost: number
  earned: Profit | null
}

/** The money of one option. Each part is rounded by itself and the total is the sum of the rounded parts. */
export function optionTotals(
  lines: PricedLine[],
  { discount, rates, shipping, adjustment }: OptionTerms,
): OptionTotals {
  const sub = sum(lines)
  const disc = (sub * discount) / 100
  const left = sub > 0 ? Math.max(0, 1 - disc / sub) : 1
  const cost = cents(lines.reduce((costs, line) => costs + line.qty * (line.cost ?? 0), 0))
  const parts = {
    sub: cents(sub),
    gst: cents((sum(lines.filter((line) => line.gst)) * left * rates.gst) / 100),
    pst: cents((sum(lines.filter((line) => line.pst)) * left * rates.pst) / 100),
    disc: cents(disc),
    ship: cents(shipping),
    adj: cents(adjustment),
  }
  return {
    ...parts,
    total: cents(parts.sub + parts.gst + parts.pst - parts.disc + parts.ship + parts.adj),
    cost,
    earned: profitOf({ sub, disc, cost }),
  }
}

function sum(lines: PricedLine[]): number {
  return lines.reduce((amounts, { qty, rate }) => amounts + qty * rate, 0)
}
