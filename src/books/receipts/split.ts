import { type Rates, taxMode } from '../../business/sales-tax'
import { cents } from '../../core/money'
import { taxesOf } from '../treatment'

/**
 * The taxes that lie in an amount received. A cent that rounding gains or loses belongs to the part before tax, never to a tax.
 */
export function splitOf(amount: number, treatment: string, rates: Rates) {
  const { gst, pst } = taxesOf(treatment)
  const gst_pct = gst ? rates.gst : 0
  const pst_pct = pst ? rates.pst : 0
  const net = cents(amount / (1 + (gst_pct + pst_pct) / 100))
  const gst_amount = cents((net * gst_pct) / 100)
  const tax_2_amount = cents((net * pst_pct) / 100)
  const sub_total = cents(amount - gst_amount - tax_2_amount)
  return { sub_total, gst_pct, gst_amount, pst_pct, tax_2_amount, tax_mode: taxMode(gst, pst) }
}
