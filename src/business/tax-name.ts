import { type TaxLabels, taxLabels } from './locale/tax-labels'

/** Provinces where one harmonised tax takes the place of both, and its percentage. */
const HARMONISED: [provinces: RegExp, rate: number][] = [
  [/^(on|ontario)$/, 13],
  [/^(ns|nova scotia)$/, 14],
  [/^(nb|new brunswick|nl|newfoundland( (and|&) labrador)?|pei?|prince edward island)$/, 15],
]

/** The percentage of Quebec's own tax. */
export const QUEBEC = 9.975

/** Where a business is, as its settings say it. */
export interface Place {
  province?: string | null
  country?: string | null
  /** Those that it has set up under names of its own. */
  custom_taxes?: unknown
}

/** The Canadian province in small letters; empty for a business elsewhere, whose taxes follow from none. */
export function provinceOf({ province, country }: Place): string {
  return isInCanada({ country }) ? (province ?? '').trim().toLowerCase() : ''
}

export function isInCanada({ country }: Place): boolean {
  return /^(canada)?$/i.test((country ?? '').trim())
}

export function isInQuebec(place: Place): boolean {
  return /^(qc|qu[eé]bec)$/.test(provinceOf(place))
}

/** The percentage of the harmonised tax, where a province has one. */
export function harmonisedRate(place: Place): number | undefined {
  const province = provinceOf(place)
  return HARMONISED.find(([provinces]) => provinces.test(province))?.[1]
}

/**
 * What people call the taxes. Code and older documents say GST and PST, also where a country charges VAT. The harmonised tax
 * is HST and Quebec's own one QST: the rate tells them apart, given or written out as in "GST (13%)", as a business in Ontario
 * charges GST elsewhere. Without one the province does.
 */
export function taxName(known: string, place: Place, rate = rateIn(known)): string {
  if (!isInCanada(place)) return nameAbroad(known, taxLabels(place.country))
  const isHarmonised = rate
    ? HARMONISED.some(([, harmonised]) => harmonised === rate)
    : harmonisedRate(place) !== undefined
  const named = isHarmonised ? known.replace(/GST(?!\/HST)/, 'HST') : known
  return (rate ? rate === QUEBEC : isInQuebec(place)) ? named.replace('PST', 'QST') : named
}

/** Whether a form's choice leaves one of two taxes out. Where a country has a single one, nobody is offered that. */
export function isHalfTaxed(choice: string, { country }: Place): boolean {
  return ['gst', 'pst'].includes(choice) && taxLabels(country).two === null
}

function nameAbroad(known: string, { one, two }: TaxLabels): string {
  const named = known.replace(/GST(\/HST)?/, one)
  return two ? named.replace('PST', two) : named.replace(/ ?\+ ?PST/, '')
}

function rateIn(name: string): number {
  return Number(/([\d.]+)%/.exec(name)?.[1] ?? 0)
}
