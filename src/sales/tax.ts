import type { Rates } from '../business/sales-tax'
import { cents } from '../core/money'

export interface PricedLine {
  qty: number
  rate: number
  gst: boolean
  pst: boolean
  /** What one unit costs the business. */
  cost?: number
}

export interface Terms {
  discount: number
  discountType: 'pct' | 'amt'
  /**
   * An invoice takes off between nothing and all that its lines come to; an estimate has no limits, and below zero its discount is a
   * surcharge. That goes on to count on the invoice that the estimate becomes.
   */
  limits?: 'none' | 'surcharged'
  rates: Rates
  shipping: number
  adjustment: number
}

export interface Totals {
  sub: number
  gstBase: number
  pstBase: number
  gst: number
  pst: number
  gstRate: number
  pstRate: number
  disc: number
  /** The discount as a percentage, where it was given as one. */
  dpct: number
  ship: number
  adj: number
  total: number
  cost: number
}

/**
 * The money of a document. Each tax is charged on the lines ticked for it, which the discount lowers alike.
 * Each part is rounded by itself and the total is the sum of the rounded parts, as people add up what they see.
 */
export function totalsOf(lines: PricedLine[], terms: Terms): Totals {
  const { rates } = terms
  const sub = sum(lines)
  const gstBase = sum(lines.filter((line) => line.gst))
  const pstBase = sum(lines.filter((line) => line.pst))
  const asked = terms.discountType === 'amt' ? terms.discount : (sub * terms.discount) / 100
  const discount =
    terms.limits === 'none' ? asked : Math.max(terms.limits ? Math.min(asked, 0) : 0, Math.min(asked, sub))
  const left = Math.max(0, 1 - (sub > 0 ? discount / sub : 0))
  const parts = {
    sub: cents(sub),
    gst: cents((gstBase * left * rates.gst) / 100),
    pst: cents((pstBase * left * rates.pst) / 100),
    disc: cents(discount),
    ship: cents(terms.shipping),
    adj: cents(terms.adjustment),
  }
  return {
    ...parts,
    gstBase: cents(gstBase),
    pstBase: cents(pstBase),
    gstRate: rates.gst,
    pstRate: rates.pst,
    dpct: terms.discountType === 'pct' ? terms.discount : 0,
    total: cents(parts.sub + parts.gst + parts.pst - parts.disc + parts.ship + parts.adj),
    cost: cents(lines.reduce((costs, { qty, cost = 0 }) => costs + qty * cost, 0)),
  }
}

export interface Profit {
  profit: number
  percent: number
}

/** What the business earns on a document whose costs are known, before taxes. */
export function profitOf({ sub, disc, cost }: Pick<Totals, 'sub' | 'disc' | 'cost'>): Profit | null {
  if (cost <= 0.005) return null
  const net = cents(sub - disc)
  const profit = cents(net - cost)
  return { profit, percent: net > 0 ? Math.round((profit / net) * 100) : 0 }
}

export function sum(lines: PricedLine[]): number {
  return lines.reduce((amounts, { qty, rate }) => amounts + qty * rate, 0)
}
