/** Provinces where one harmonised tax takes the place of both, and its percentage. */
const HARMONISED: [provinces: RegExp, rate: number][] = [
  [/^(on|ontario)$/, 13],
  [/^(ns|nova scotia)$/, 14],
  [/^(nb|new brunswick|nl|newfoundland( (and|&) labrador)?|pei?|prince edward island)$/, 15],
]

/** Where a business is, as its settings say it. */
export interface Place {
  province?: string | null
  country?: string | null
}

/** The Canadian province in small letters; empty for a business elsewhere, whose taxes follow from none. */
export function provinceOf({ province, country }: Place): string {
  return isInCanada({ country }) ? (province ?? '').trim().toLowerCase() : ''
}

function isInCanada({ country }: Place): boolean {
  return /^(canada)?$/i.test((country ?? '').trim())
}

/** The percentage of the harmonised tax, where a province has one. */
export function harmonisedRate(place: Place): number | undefined {
  const province = provinceOf(place)
  return HARMONISED.find(([provinces]) => provinces.test(province))?.[1]
}

/**
 * What people call the first tax. Code and older documents say GST, also for the harmonised tax, which is HST. The rate
 * tells them apart, given or written out as in "GST (13%)": a business in Ontario charges GST elsewhere. Without one the
 * province does.
 */
export function taxName(known: string, place: Place, rate = rateIn(known)): string {
  const isHarmonised = rate
    ? isInCanada(place) && HARMONISED.some(([, harmonised]) => harmonised === rate)
    : harmonisedRate(place) !== undefined
  return isHarmonised ? known.replace('GST', 'HST') : known
}

function rateIn(name: string): number {
  return Number(/([\d.]+)%/.exec(name)?.[1] ?? 0)
}

/** Whether a new line starts with the first tax: a business that isn't registered for it charges none. */
export function startsTaxed({ gst_number, gst_rate }: { gst_number?: string | null; gst_rate?: unknown }): boolean {
  return Boolean(gst_number?.trim()) || Number(gst_rate) > 0
}
