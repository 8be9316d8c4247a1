import { type Place, taxName } from '../../business/tax-name'
import { invMoney } from '../../core/format'

export interface ItemFacts {
  sku?: string | null
  category?: string | null
  rate?: number | null
  unit?: string | null
  tax_pct?: number | null
  is_gst_eligible?: boolean | null
  is_pst_eligible?: boolean | null
}

/** How an item is taxed, by what a form offers. */
export const TREATMENTS = {
  both: { label: 'Taxable — GST + PST', gst: true, pst: true },
  gst: { label: 'GST only (PST-exempt, e.g. labor in some provinces)', gst: true, pst: false },
  pst: { label: 'PST only', gst: false, pst: true },
  exempt: { label: 'Tax exempt / zero-rated', gst: false, pst: false },
}

/** What tells an item from others of a similar name in a business's catalogue. */
export function itemFacts(item: ItemFacts, place: Place = {}): (string | null | undefined)[] {
  return [
    item.sku && `#${item.sku}`,
    item.category,
    item.rate == null ? null : invMoney(item.rate),
    item.unit,
    taxName(taxClass(item), place),
  ]
}

function taxClass({ is_gst_eligible: gst, is_pst_eligible: pst, tax_pct }: ItemFacts): string {
  if (gst == null && pst == null) return Number(tax_pct) ? `${Number(tax_pct)}% tax` : ''
  return [gst && 'GST', pst && 'PST'].filter(Boolean).join('+') || 'tax-exempt'
}
