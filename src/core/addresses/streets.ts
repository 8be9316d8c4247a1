/*
 * Offers street suggestions to pages that reach it through `window.WrenfoldGeo`, using a search
 * that needs no key. `attach` ties a street field to the shared suggestion list: typed text goes
 * to `findStreets`, `labelOf` words each result, and `fill` spreads the chosen one over the
 * fields. Both a picked address and the browser's language set the country through
 * `chooseCountry`. A missing field or a failed search is passed over quietly, so people can go on
 * typing.
 */
import { $ } from '../page'
import { suggest } from '../suggestions'
import { COUNTRY_NAMES } from './countries'

/** Ids of the fields of one address. */
export interface AddressFields {
  street: string
  city?: string
  state?: string
  postal?: string
  country?: string
  /** Gets the whole result, to keep its point. */
  onPick?: (result: StreetResult) => void
}

export interface StreetResult {
  properties: Partial<
    Record<
      | 'housenumber'
      | 'street'
      | 'name'
      | 'city'
      | 'town'
      | 'village'
      | 'county'
      | 'state'
      | 'region'
      | 'postcode'
      | 'country'
      | 'countrycode',
      string
    >
  >
  /** Longitude, then latitude. */
  geometry: { coordinates: [number, number] }
}

declare module '../client' {
  interface Configuration {
    /** The street search that needs no key. */
    STREETS_URL?: string
  }
}

declare global {
  interface Window {
    WrenfoldGeo?: { attach: typeof attach; detectCountry: typeof detectCountry }
  }
}

const FEWEST_LETTERS = 4

window.WrenfoldGeo = { attach, detectCountry }

/** Suggests addresses for a street field and fills the fields beside it. */
function attach(fields: AddressFields): void {
  const street = inputOf(fields.street)
  if (!street) return
  suggest<StreetResult>(street, {
    label: 'Addresses',
    pause: 300,
    find: async (text) => (text.length < FEWEST_LETTERS ? null : findStreets(text)),
    option: labelOf,
    choose: (found) => fill(fields, found),
  })
}

/** Chooses the country that the browser's language names. */
function detectCountry(id: string): void {
  const language = navigator.language || navigator.languages?.[0] || ''
  // "en-CA" gives CA. A plain "en" names no country and leaves the list alone.
  chooseCountry(id, /[-_]([a-z]{2})$/i.exec(language)?.[1])
}

async function findStreets(text: string): Promise<StreetResult[]> {
  const service = window.WRENFOLD_CONFIG?.STREETS_URL?.replace(/\/+$/, '')
  if (!service) return []
  try {
    const answer = await fetch(`${service}/api/?${new URLSearchParams({ limit: '5', q: text })}`)
    // An answer that isn't JSON ends in the catch below, like a lost connection: no suggestions.
    return (await answer.json()).features ?? []
  } catch {
    return []
  }
}

function labelOf({ properties: { city, town, village, state, country, ...rest } }: StreetResult): string {
  return [streetLine(rest), city || town || village, state, country].filter(Boolean).join(', ')
}

function streetLine({ housenumber, street, name }: StreetResult['properties']): string {
  return [housenumber, street || name].filter(Boolean).join(' ')
}

function fill({ street, city, state, postal, country, onPick }: AddressFields, result: StreetResult): void {
  const { properties: found } = result
  // A part that the result lacks leaves its field as it was.
  const write = (id: string | undefined, value: string | undefined) => {
    const field = inputOf(id)
    if (field && value) field.value = value
  }
  write(street, streetLine(found))
  // Places outside a city may have only a town, a village or a county, so the closest one known is
  // taken.
  write(city, found.city || found.town || found.village || found.county)
  write(state, found.state || found.region)
  write(postal, found.postcode)
  chooseCountry(country, found.countrycode)
  try {
    onPick?.(result)
  } catch {
    // The address is filled in all the same.
  }
}

function chooseCountry(id: string | undefined, code: string | undefined): void {
  const list = inputOf<HTMLSelectElement>(id)
  const name = COUNTRY_NAMES.get(code?.toUpperCase() ?? '')
  // A select loses its choice when it is given a value it doesn't list, so the name is looked up
  // among the options first.
  if (!list || !name || ![...list.options].some((option) => option.value === name)) return
  list.value = name
  // Setting a value from code sends no event, so listeners are told here.
  list.dispatchEvent(new Event('change', { bubbles: true }))
}

function inputOf<Kind extends HTMLElement = HTMLInputElement>(id: string | undefined): Kind | null {
  return id ? $<Kind>(id) : null
}
