/*
 * Draws where a run goes. mapCard shows an embedded map with a directions link when the
 * coordinates give a point, and otherwise a name with a link that searches for it. streetMap
 * builds the address of the frame, and wayOut the link under either.
 */
import { directionsTo, searchOnMap } from '../../core/device/position'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { type Point, pointOf } from '../../core/point'
import type { Delivery } from '../deliveries/delivery'

/** How far the map reaches from its middle, in degrees. */
const REACH = 0.008

/** Where a run goes: a map and the way there, as far as the place is known. */
export function mapCard({ dest_lat, dest_lng, address, job, customer }: Delivery): Markup | false {
  const point = pointOf({ lat: dest_lat, lng: dest_lng })
  if (point) {
    return html`<section class="panel">
      <iframe src="${streetMap(point)}" title="Map of the destination" loading="lazy"></iframe>
      ${wayOut(directionsTo(`${point.lat},${point.lng}`), '🧭 Directions to site')}
    </section>`
  }
  // The first that isn't empty is searched for. With all three empty the result is false instead
  // of a panel.
  const name = address || job || customer
  return (
    Boolean(name) &&
    html`<section class="panel"><p><i data-ic=location></i> ${name}</p>${wayOut(searchOnMap(name!), '🧭 Open in Maps')}</section>`
  )
}

const wayOut = (address: string, label: string) =>
  html`<a class="btn quiet full" href="${address}" target="_blank" rel="noopener">${pictured(label)}</a>`

function streetMap({ lat, lng }: Point): string {
  // West, south, east, north: 51.05 and -114.09 give -114.098000,51.042000,-114.082000,51.058000.
  const box = [lng - REACH, lat - REACH, lng + REACH, lat + REACH].map((degrees) => degrees.toFixed(6))
  const query = new URLSearchParams({ bbox: box.join(), layer: 'mapnik', marker: `${lat},${lng}` })
  return `${window.WRENFOLD_CONFIG?.STREET_MAP_URL?.replace(/\/+$/, '')}/export/embed.html?${query}`
}
