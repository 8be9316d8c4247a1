/*
 * Picks the lines, taxes, discounts and totals out of a sold document, giving each field a
 * fallback and recalculating nothing.
 */
import type { Database } from '../core/tables'

type Tables = Database['public']['Tables']
type Sold = Tables['invoices']['Row'] | Tables['estimates']['Row']

/** What a copy of an invoice or estimate takes over of the lines and their money. */
export function copiedSums(document: Sold) {
  // With `||` an empty tax name becomes null as well. The array of lines is passed on as it is,
  // not cloned.
  return {
    line_items: document.line_items ?? [],
    sub_total: document.sub_total || 0,
    tax_total: document.tax_total || 0,
    gst_pct: document.gst_pct || 0,
    gst_amount: document.gst_amount || 0,
    tax_name: document.tax_name || null,
    tax_2_pct: document.tax_2_pct || 0,
    tax_2_amount: document.tax_2_amount || 0,
    tax_2_name: document.tax_2_name || null,
    discount_pct: document.discount_pct || 0,
    discount_amount: document.discount_amount || 0,
    shipping: document.shipping || 0,
    adjustment: document.adjustment || 0,
    amount: document.amount || 0,
  }
}
