export interface TaxLabels {
  /** Label of the first rate. */
  one: string
  /** Label of the second; missing where there is only one rate. */
  two: string | null
  /** What is paid of them on a purchase is a cost: no business gets it back. */
  isCost?: true
  help: string
}

const TAX_GST_ONLY = ['australia', 'new zealand', 'india', 'singapore', 'malaysia', 'hong kong']

/** Names that arrive from address services and older sign-ups, in small letters. */
const COUNTRY_ALIASES: Record<string, string> = {
  'czech republic': 'Czechia',
  "cote d'ivoire": 'Ivory Coast',
  "côte d'ivoire": 'Ivory Coast',
  usa: 'United States',
  'u.s.': 'United States',
  'u.s.a.': 'United States',
  'united states of america': 'United States',
  america: 'United States',
  uk: 'United Kingdom',
  'u.k.': 'United Kingdom',
  'great britain': 'United Kingdom',
  uae: 'United Arab Emirates',
  holland: 'Netherlands',
  'south korea': 'South Korea',
}

/** A country's name where it was written in short; any other comes back as it is. */
export function fullName(country: string): string {
  const short = country.toLowerCase()
  return Object.hasOwn(COUNTRY_ALIASES, short) ? COUNTRY_ALIASES[short]! : country
}

/** What the two sales tax rates of a business are called in its country. */
export function taxLabels(name: unknown): TaxLabels {
  const country = fullName(String(name ?? '').trim()).toLowerCase() || 'canada'
  if (country === 'canada') {
    return { one: 'GST / HST', two: 'PST / QST', help: 'Set by your province if you leave these blank.' }
  }
  if (country === 'united states') {
    return {
      one: 'State sales tax',
      two: 'City / county tax',
      isCost: true,
      help: 'US rates are state plus local — enter the combined rate you charge.',
    }
  }
  return { one: TAX_GST_ONLY.includes(country) ? 'GST' : 'VAT', two: null, help: 'One rate for this country.' }
}
