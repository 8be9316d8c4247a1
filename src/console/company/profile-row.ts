/** The texts of the company profile, by their columns in the settings. */
export const TEXTS = [
  'business_name',
  'tagline',
  'address',
  'city',
  'province',
  'postal_code',
  'country',
  'gst_number',
  'contact_email',
  'contact_phone',
] as const

const INITIALS = /^(?:[a-z]\. ?)+[a-z]?$/i

/** "B.C." is BC: the second tax and the time zone follow from it. */
export const provinceIn = (typed: string) =>
  typed.trim().replace(INITIALS, (initials) => initials.replace(/[. ]/g, '')) || null

type Entered = Record<string, FormDataEntryValue | undefined>

/**
 * What the form's fields say to the settings. A tax rate left empty follows the business's province, and 0 charges none:
 * a country with one rate gets 0 for the second, so that no province's is ever added.
 */
export function profileOf(entered: Entered, { hasSecondRate }: { hasSecondRate: boolean }) {
  const { gst_rate, pst_rate, mileage_rate, report_show_travel: travel } = entered
  const texts = Object.fromEntries(TEXTS.map((column) => [column, String(entered[column] ?? '').trim() || null]))
  return {
    ...(texts as Record<(typeof TEXTS)[number], string | null>),
    province: provinceIn(String(entered.province ?? '')),
    gst_rate: percentage(gst_rate),
    pst_rate: hasSecondRate ? percentage(pst_rate) : 0,
    worker_can_invoice: Boolean(entered.worker_can_invoice),
    report_show_travel: travel ? travel === '1' : null,
    mileage_rate: Number(mileage_rate) > 0 ? Number(mileage_rate) : null,
  }
}

function percentage(typed: Entered[string]): number | null {
  const text = String(typed ?? '').trim()
  const rate = Number(text)
  return text && Number.isFinite(rate) ? Math.min(100, Math.max(0, rate)) : null
}
