import { money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { throughout } from '../../core/whole-page'
import { setCurrency, symbolFor } from './currency-sign'
import { CCY, COUNTRIES, type Currency, DED, LOCALE_GROUPS, OTHER_DED, UNLISTED } from './tables'
import { fullName, taxLabels } from './tax-labels'

export { setCurrency, symbolFor, taxLabels }

/** The listed form of a country's name; what isn't listed comes back trimmed. */
export function normalizeCountry(value: unknown): string {
  const text = String(value ?? '').trim()
  const small = text.toLowerCase()
  const listed = COUNTRIES.find(({ country }) => country.toLowerCase() === small)
  return listed?.country ?? fullName(text)
}

export const isListed = (country: string) => COUNTRIES.some((entry) => entry.country === country)

/** Whether a country has a single sales tax. One that nobody knows by that spelling may be a slip of the pen. */
export const hasOneTax = (country: unknown) => isListed(normalizeCountry(country)) && taxLabels(country).two === null

const SINGLE = [...COUNTRIES, ...UNLISTED].filter(({ code }) => code)

/** Every country that a business can be in, from A to Z. */
export const singleCountries = (): string[] => SINGLE.map(({ country }) => country).sort()

/** Its letters by ISO 3166, for services outside. None for "Eurozone (EUR)", "Other" and what nobody knows. */
export function countryCode(name: unknown): string | undefined {
  const country = normalizeCountry(name)
  return SINGLE.find((entry) => entry.country === country)?.code
}

export function ccyForCountry(name: unknown): string {
  const country = normalizeCountry(name)
  return COUNTRIES.find((entry) => entry.country === country)?.ccy ?? 'USD'
}

/** What a business bills in, on every list and paper and by card. It says so itself, or its country does. */
export function currencyOf({ currency, country }: { currency?: string | null; country?: string | null }): string {
  return currency || ccyForCountry(country || 'Canada')
}

export function ccyMeta(code?: string | null): Currency {
  return entry(CCY, code) ?? { s: '$', name: code ?? '' }
}

export function dedPresets(country?: string | null): string[] {
  return entry(DED, country) ?? OTHER_DED
}

export function countryOptions(selected?: string | null): Markup {
  return html`${LOCALE_GROUPS.map(
    ({ region, countries }) =>
      html`<optgroup label="${region}">${countries.map(
        ({ country, ccy }) =>
          html`<option value="${country}"${country === selected && html` selected`}>${country} — ${ccy} ${symbolFor(ccy).trim()}</option>`,
      )}</optgroup>`,
  )}`
}

/**
 * Shows amounts and taxes as a business has them. Markup that speaks of "GST/HST" marks it with `data-tax`, and what holds
 * only where a business gets back what it paid of that with `data-tax-back`.
 */
export function localise(business: Parameters<typeof currencyOf>[0]): void {
  setCurrency(currencyOf(business))
  const country = normalizeCountry(business.country) || 'Canada'
  const { one, isCost = false } = taxLabels(country)
  throughout(() => {
    for (const name of document.querySelectorAll<HTMLElement>('[data-tax]')) {
      name.dataset.tax ||= name.textContent
      name.textContent = country === 'Canada' ? name.dataset.tax : one
    }
    for (const text of document.querySelectorAll<HTMLElement>('[data-tax-back]')) text.hidden = isCost
  })
}

/** Draws a document in the currency of its business, whichever the page shows. */
export function inCurrencyOf<Drawn>(business: Parameters<typeof currencyOf>[0], draw: () => Drawn): Drawn {
  const shown = window.__ccy
  window.__ccy = symbolFor(currencyOf(business))
  try {
    return draw()
  } finally {
    window.__ccy = shown
  }
}

/** An amount of one business among those of others. */
export function moneyIn(currency: string, amount: number | null): string {
  return inCurrencyOf({ currency }, () => money(amount))
}

function entry<Value>(table: Record<string, Value>, key?: string | null): Value | undefined {
  return key && Object.hasOwn(table, key) ? table[key] : undefined
}
