import { type Point, pointOf } from '../point'

declare module '../client' {
  interface Configuration {
    /** The service that finds addresses and routes. Without a key the fields are plain text. */
    ADDRESS_URL?: string
    ADDRESS_KEY?: string
  }
}

declare global {
  interface Window {
    __GEOAPIFY_KEY?: string
  }
}

export interface Suggestion {
  formatted: string
  /** House number and street. */
  line1: string
  city: string
  state: string
  zip: string
  country: string
  countryName: string
  lat?: number
  lng?: number
}

type End = Point | string | HTMLInputElement | HTMLTextAreaElement

const { ADDRESS_URL = '', ADDRESS_KEY = '' } = window.WRENFOLD_CONFIG ?? {}
const key = window.__GEOAPIFY_KEY || ADDRESS_KEY

/** Canada and the United States, Canadian addresses first. */
const WHERE = { format: 'json', filter: 'countrycode:ca,us', bias: 'countrycode:ca' }

export function addrReady(): boolean {
  return Boolean(key)
}

export async function suggest(text: string): Promise<Suggestion[]> {
  const answer = await ask('/v1/geocode/autocomplete', { text, limit: '6', ...WHERE })
  return (answer?.results ?? []).map(suggestionOf)
}

function suggestionOf(result: Record<string, any>): Suggestion {
  return {
    formatted: result.formatted ?? '',
    line1: [result.housenumber, result.street].filter(Boolean).join(' ') || (result.address_line1 ?? ''),
    city: result.city || result.town || result.village || '',
    state: result.state_code || result.state || '',
    zip: result.postcode ?? '',
    country: result.country_code ?? '',
    countryName: result.country ?? '',
    lat: result.lat,
    lng: result.lon,
  }
}

/** The best match for a typed address, or null. */
export async function geocodeAddr(text?: string | null): Promise<(Point & { formatted: string }) | null> {
  if (!text?.trim()) return null
  const answer = await ask('/v1/geocode/search', { text, limit: '1', ...WHERE })
  const best = answer?.results?.[0]
  return best ? { lat: best.lat, lng: best.lon, formatted: best.formatted } : null
}

/** Kilometres and minutes by road, or null where there is no way to tell. */
export async function driveRoute(from: End, to: End): Promise<{ km: number; min: number | null } | null> {
  if (!key) return null
  const [start, end] = await Promise.all([pointAt(from), pointAt(to)])
  if (!start || !end) return null
  const waypoints = [start, end].map(({ lat, lng }) => `${lat},${lng}`).join('|')
  const answer = await ask('/v1/routing', { waypoints, mode: 'drive' })
  const { distance, time } = answer?.features?.[0]?.properties ?? {}
  if (!(distance > 0)) return null
  return { km: distance / 1000, min: time > 0 ? Math.round(time / 60) : null }
}

/** Kilometres between two address fields: from the points that were picked, else from what was typed. */
export async function driveKm(from: HTMLInputElement, to: HTMLInputElement): Promise<number | null> {
  const route = await driveRoute(pointOf(from?.dataset) ?? from, pointOf(to?.dataset) ?? to)
  return route?.km ?? null
}

async function pointAt(end: End): Promise<Point | null> {
  if (typeof end === 'string') return geocodeAddr(end)
  return pointOf(end as Point) ?? geocodeAddr((end as HTMLInputElement)?.value)
}

/** What the service answers, or null: people can always type. */
async function ask(path: string, parameters: Record<string, string>): Promise<any> {
  if (!key) return null
  try {
    const query = new URLSearchParams({ ...parameters, apiKey: key })
    const answer = await fetch(`${ADDRESS_URL.replace(/\/+$/, '')}${path}?${query}`)
    return answer.ok ? await answer.json() : null
  } catch {
    return null
  }
}
