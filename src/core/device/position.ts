import { html, type Markup } from '../html'
import { haversine, type Point, pointOf } from '../point'

declare module '../client' {
  interface Configuration {
    /** A public map's search address; the coordinates are put behind it. */
    MAP_URL?: string
    /** The map service that shows people the way. */
    DIRECTIONS_URL?: string
    /** The street map that a page shows in itself. */
    STREET_MAP_URL?: string
  }
}

/** The browser's own time-out stands still while it asks for permission, and somebody may never answer. */
const LONGEST_QUESTION = 30_000

const EXACTLY: PositionOptions = { enableHighAccuracy: true, timeout: 8000, maximumAge: 60_000 }

/** Where the device is, or null: people are never kept from working by a position. */
export function getLoc(options = EXACTLY): Promise<Point | null> {
  if (!navigator.geolocation) return Promise.resolve(null)
  return new Promise((resolve) => {
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => resolve({ lat: sixDecimals(coords.latitude), lng: sixDecimals(coords.longitude) }),
      () => resolve(null),
      options,
    )
    setTimeout(resolve, LONGEST_QUESTION, null)
  })
}

export function mapLink(lat?: number | string | null, lng?: number | string | null, label = 'Map'): Markup {
  if (!pointOf({ lat, lng })) return html`—`
  return html`<a href="${mapAddress(`${lat},${lng}`)}" target="_blank" rel="noopener"><i data-ic="location"></i> ${label}</a>`
}

/** Where the public map shows what it finds for coordinates or an address. */
export function mapAddress(wanted: string): string {
  const map = window.WRENFOLD_CONFIG?.MAP_URL || 'https://www.openstreetmap.org/search?query='
  return map + encodeURIComponent(wanted)
}

/** The way to an address or to coordinates, or by several of them to the last. */
export function directionsTo(...stops: string[]): string {
  const [last = '', ...before] = stops.map(encodeURIComponent).reverse()
  const by = before.length ? `&waypoints=${before.reverse().join('|')}` : ''
  return mapService(`dir/?api=1&destination=${last}${by}`)
}

/** What the map service that shows the way finds for a name or an address. */
export function searchOnMap(wanted: string): string {
  return mapService(`search/?api=1&query=${encodeURIComponent(wanted)}`)
}

function mapService(question: string): string {
  const service = window.WRENFOLD_CONFIG?.DIRECTIONS_URL || 'https://www.google.com'
  return `${service.replace(/\/+$/, '')}/maps/${question}`
}

/** Whole metres between two points, or null when one of them isn't known. */
export function geoDistM(lat1: unknown, lng1: unknown, lat2: unknown, lng2: unknown): number | null {
  const [from, to] = [pointOf({ lat: lat1, lng: lng1 }), pointOf({ lat: lat2, lng: lng2 })]
  return from && to ? Math.round(haversine(from, to) * 1000) : null
}

function sixDecimals(degrees: number): number {
  return Number(degrees.toFixed(6))
}
