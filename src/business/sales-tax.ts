import { amountIn, cents } from '../core/money'
import { harmonisedRate, isInCanada, isInQuebec, type Place, provinceOf, QUEBEC, taxName } from './tax-name'

export type { Place }
export { harmonisedRate, isInCanada, provinceOf, taxName }

const PROVINCIAL: [provinces: RegExp, rate: number][] = [
  [/^(bc|british columbia|mb|manitoba)$/, 7],
  [/^(sk|saskatchewan)$/, 6],
]

interface OwnTax {
  name: string
  pct: number
}

/** What the taxes of a document follow from. A rate that isn't set follows from the province. */
export interface TaxSettings extends Place {
  gst_rate?: number | string | null
  pst_rate?: number | string | null
  gst_number?: string | null
}

/** Percentages of the first (federal) and the second (provincial) tax. */
export interface Rates {
  gst: number
  pst: number
}

/** Both taxes of a document: the amounts, and the rates that led to them. */
export interface Taxes {
  gst: number
  pst: number
  gstRate: number
  pstRate: number
}

/**
 * Which taxes a business charges a customer, in percent, and whether its lines start with the first one, or with both:
 * Quebec taxes the same things as the country does, other provinces don't. Rates that nobody has set follow from the
 * province; where that isn't known yet, or in another country, nothing is charged until somebody says what. The database
 * answers alike (`wf.taxes`).
 */
export function salesTax(
  settings: TaxSettings,
  customer?: { tax_exempt?: boolean | null } | null,
): Rates & { charged: boolean; doubled: boolean } {
  if (customer?.tax_exempt) return { gst: 0, pst: 0, charged: false, doubled: false }
  const province = provinceOf(settings)
  const set = numberIn(settings.gst_rate)
  const gst = set ?? harmonisedRate(settings) ?? (isInCanada(settings) ? 5 : 0)
  const provincial = isInQuebec(settings) ? QUEBEC : PROVINCIAL.find(([provinces]) => provinces.test(province))?.[1]
  const pst = numberIn(settings.pst_rate) ?? provincial ?? 0
  const charged = gst > 0 && Boolean(set !== null || province || settings.gst_number?.trim())
  return { gst, pst, charged, doubled: charged && pst > 0 && isInQuebec(settings) }
}

/** Whether the second tax is 0 only because nobody said where the business is. */
export function lacksProvince({ province, pst_rate, country }: TaxSettings): boolean {
  return isInCanada({ country }) && !province?.trim() && numberIn(pst_rate) === null
}

/** The number in a field or a setting; none in a blank or unreadable one, where a default may stand in. */
export function numberIn(value: unknown, most?: number): number | null {
  return amountIn(String(value ?? ''), most)
}

export function ownTaxes({ custom_taxes }: Place): OwnTax[] {
  return Array.isArray(custom_taxes) ? custom_taxes : []
}

/** What Canada's taxes are called in either language. */
const CANADIAN = /\b([GHPQR]ST|TPS|TV[HPQ])\b/i

/**
 * What a business calls a tax of this rate, where it has one of its own: "Tourism levy". One that happens to have the rate of
 * the GST doesn't rename that.
 */
export function ownTaxName(place: TaxSettings, rate: number, second = false): string | undefined {
  const usual = salesTax(place)[second ? 'pst' : 'gst']
  const hasName = isInCanada(place) && rate === usual
  return ownTaxes(place).find(({ name, pct }) => Number(pct) === rate && (!hasName || CANADIAN.test(name)))?.name
}

/** What a document calls a tax that it charges, with its rate. The database names it alike (`wf.tax_name`). */
function nameOnDocument(known: string, rate: number, place: TaxSettings): string {
  return taxName(`${ownTaxName(place, rate, known === 'PST') ?? known} (${rate}%)`, place)
}

/** What a stored document, or an option of one, calls its taxes. */
export interface TaxNames {
  gst_pct?: number | null
  tax_name?: string | null
  tax_2_pct?: number | null
  tax_2_name?: string | null
}

/**
 * The columns in which invoices and estimates keep both taxes. One that isn't charged has no name, and one whose rate is that of
 * `stored` keeps its own: the business may have taken it off its list since.
 */
export function taxColumns({ gst, pst, gstRate, pstRate }: Taxes, place: TaxSettings, stored: TaxNames[] = []) {
  const first = stored.find(({ gst_pct, tax_name }) => tax_name && Number(gst_pct) === gstRate)
  const second = stored.find(({ tax_2_pct, tax_2_name }) => tax_2_name && Number(tax_2_pct) === pstRate)
  return {
    tax_total: cents(gst + pst),
    gst_pct: gstRate,
    gst_amount: gst,
    tax_name: gst > 0 ? (first?.tax_name ?? nameOnDocument('GST', gstRate, place)) : null,
    tax_2_pct: pstRate,
    tax_2_amount: pst,
    tax_2_name: pst > 0 ? (second?.tax_2_name ?? nameOnDocument('PST', pstRate, place)) : null,
  }
}

/** What the catalogue calls the taxes of an item. */
export function taxMode(gst: boolean, pst: boolean): string {
  if (gst) return pst ? 'standard' : 'gst_only'
  return pst ? 'pst_only' : 'exempt'
}
