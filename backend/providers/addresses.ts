import { haversine } from '../../src/core/point'
import type { Service } from '../context'
import { json } from '../http'
import { STREETS, type Street } from './addresses-data'

interface Address extends Street {
  number: number
}

const NUMBERS = [12, 48, 117, 260]
const SHORT = new Map([
  ['street', 'st'],
  ['avenue', 'ave'],
  ['road', 'rd'],
  ['drive', 'dr'],
  ['boulevard', 'blvd'],
  ['crescent', 'cres'],
  ['trail', 'tr'],
  ['lane', 'ln'],
])
/** Roads wind, and vans wait at lights. */
const DETOUR = 1.3
const METRES_A_SECOND = 12

/**
 * Stands in for the address, route and street services. It knows a few streets of Canadian towns, where any
 * house number exists, and says nothing to every other address, so nobody is sent to a made-up place.
 */
export const addresses: Service = async (_request, { path, url }) => {
  const ask = url.searchParams
  const limit = Math.min(Number(ask.get('limit')) || 5, 20)
  const text = (ask.get('text') ?? ask.get('q') ?? '').slice(0, 200)
  if (path === '/v1/geocode/autocomplete' || path === '/v1/geocode/search') {
    return json({ results: findAddresses(text, limit).map(asResult) })
  }
  if (path === '/api/') return json({ type: 'FeatureCollection', features: findAddresses(text, limit).map(asFeature) })
  if (path !== '/v1/routing') return json({ message: 'There is no such service.' }, 404)
  const points = (ask.get('waypoints') ?? '').split('|').map((point) => point.split(',').map(Number))
  const [from, to] = points.map(([lat = Number.NaN, lng = Number.NaN]) => ({ lat, lng }))
  const distance = from && to ? Math.round(haversine(from, to) * 1000 * DETOUR) : Number.NaN
  if (Number.isNaN(distance))
    return json({ message: 'Two waypoints are needed, each a latitude and a longitude.' }, 400)
  const properties = { mode: 'drive', distance, time: Math.round(distance / METRES_A_SECOND) }
  return json({ type: 'FeatureCollection', features: [{ type: 'Feature', properties, geometry: null }] })
}

/** Every word that was typed must begin a word of the address, and every number be one. */
export function findAddresses(text: string, limit: number): Address[] {
  const words = wordsOf(text)
  const typed = isNumber(words[0] ?? '') ? Number(words[0]) : null
  const fits = (rest: string[]) =>
    STREETS.filter((street) => {
      const known = wordsOf(`${street.name} ${street.city} ${street.province} ${street.code} ${street.postcode} Canada`)
      return rest.every((word) => known.some((one) => (isNumber(word) ? one === word : one.startsWith(word))))
    })
  if (words.length === 0) return []
  // "17 Avenue" is a street, "17 Alder" a house.
  const found = [
    ...(typed && words.length > 1 ? fits(words.slice(1)).map((street) => ({ ...street, number: typed })) : []),
    ...NUMBERS.flatMap((number) => fits(words).map((street) => ({ ...street, number }))),
  ]
  return found.slice(0, limit).map((address) => ({ ...address, lng: address.lng + address.number * 0.00002 }))
}

function isNumber(word: string): boolean {
  return /^\d+$/.test(word)
}

function wordsOf(text: string): string[] {
  const plain = text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
  return (plain.match(/[a-z0-9]+/g) ?? []).map((word) => SHORT.get(word) ?? word)
}

function asResult({ number, name, city, province, code, postcode, lat, lng }: Address) {
  const line = `${number} ${name}`
  return {
    formatted: `${line}, ${city}, ${code} ${postcode}, Canada`,
    address_line1: line,
    housenumber: String(number),
    street: name,
    city,
    state: province,
    state_code: code,
    postcode,
    country: 'Canada',
    country_code: 'ca',
    lat: round(lat),
    lon: round(lng),
  }
}

function asFeature(address: Address) {
  const { formatted: _line, address_line1: _first, country_code, lat, lon, ...properties } = asResult(address)
  return {
    type: 'Feature',
    properties: { ...properties, countrycode: country_code.toUpperCase() },
    geometry: { type: 'Point', coordinates: [lon, lat] },
  }
}

function round(degrees: number): number {
  return Number(degrees.toFixed(6))
}
