import { fixed } from './format'

const EARTH_RADIUS_KM = 6371

export interface Point {
  lat: number
  lng: number
}

/** Where a record, a field or a stop lies, or null while either number is missing. */
export function pointOf(place?: { lat?: unknown; lng?: unknown } | null): Point | null {
  const [lat, lng] = [place?.lat, place?.lng].map((part) => (part == null || part === '' ? Number.NaN : Number(part)))
  return Number.isFinite(lat) && Number.isFinite(lng) ? { lat: lat!, lng: lng! } : null
}

/** Kilometres between two points as the crow flies. */
export function haversine(from: Point, to: Point): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180
  const across = Math.sin(radians(to.lat - from.lat) / 2) ** 2
  const along = Math.sin(radians(to.lng - from.lng) / 2) ** 2
  const share = across + Math.cos(radians(from.lat)) * Math.cos(radians(to.lat)) * along
  return 2 * EARTH_RADIUS_KM * Math.asin(Math.min(1, Math.sqrt(share)))
}

/** 240 metres as "240 m", 1240 as "1.2 km". */
export function distanceText(metres: number): string {
  return metres < 1000 ? `${Math.round(metres)} m` : `${fixed(metres / 1000, 1)} km`
}
