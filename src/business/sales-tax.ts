/** Provinces where one harmonised tax takes the place of both, and its percentage. */
export const HARMONISED: [provinces: RegExp, rate: number][] = [
  [/^(on|ontario)$/, 13],
  [/^(ns|nova scotia)$/, 14],
  [/^(nb|new brunswick|nl|newfoundland( (and|&) labrador)?|pei?|prince edward island)$/, 15],
]

/** What customers know the first tax of a business as. */
export function firstTax(province: string | null | undefined): 'GST' | 'HST' {
  const place = (province ?? '').trim().toLowerCase()
  return HARMONISED.some(([provinces]) => provinces.test(place)) ? 'HST' : 'GST'
}

/** Whether a new line starts with the first tax: a business that isn't registered for it charges none. */
export function startsTaxed({ gst_number, gst_rate }: { gst_number?: string | null; gst_rate?: unknown }): boolean {
  return Boolean(gst_number?.trim()) || Number(gst_rate) > 0
}
