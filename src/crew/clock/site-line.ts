/*
 * Tells how far the phone is from a job's site, in one line of the page before clock-in and one in
 * the switch dialog. Both entry points read their select, then hand their wording and a check
 * named `wanted` to one shared routine, which draws a waiting text, asks for the position and
 * draws the outcome. Nothing is returned or stored: the texts announce a block or a question but
 * don't enforce it.
 */
import { getLoc } from '../../core/device/position'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { distanceText } from '../../core/point'
import { crew } from '../context'
import { checkSite } from './geofence'

const grey = (text: string) => html`<span class="pill draft line">${text}</span>`
const red = (text: string) => html`<span class="pill overdue line">${text}</span>`

/** Before the clock-in: how far the chosen job is. */
export async function updateGeoPre(): Promise<void> {
  const job = $<HTMLSelectElement>('job-select')!.value
  const wanted = () => !crew.openEntry && $<HTMLSelectElement>('job-select')!.value === job
  const texts = {
    noPin: 'No site pin for this job — geofence off',
    checking: '📡 Checking your distance…',
    noPosition: "Location off — can't check (clock-in still works)",
    away: (distance: string) => `${distance} away — you'll be asked for a reason`,
  }
  // A value without a job name becomes null, which empties the line instead of reporting a missing
  // pin.
  await showDistance('geo-pre', crew.jobName[job] === undefined ? null : job, texts, wanted)
}

/** In the switch dialog, where a job out of reach can't be chosen. */
export async function _swGeoCheck(): Promise<void> {
  const job = $<HTMLSelectElement>('sw-job')!.value
  const texts = {
    noPin: 'No site pin — geofence off for this job',
    checking: '📡 Checking…',
    noPosition: "Location off — can't check",
    away: (distance: string) => `${distance} away — blocked here`,
  }
  await showDistance('sw-geo', job, texts, () => $<HTMLSelectElement>('sw-job')!.value === job)
}

interface Texts {
  noPin: string
  checking: string
  noPosition: string
  away(distance: string): string
}

/**
 * A call that is outdated after the wait leaves the line alone, because the newer choice draws
 * there itself; only an open shift empties it.
 */
async function showDistance(line: string, job: string | null, texts: Texts, wanted: () => boolean): Promise<void> {
  const show = (text: Markup) => draw($(line), text)
  if (job === null || !wanted()) return show(html``)
  const site = crew.jobCoord[job]
  // The loose comparison covers a missing site as well as a null latitude, while latitude 0 still
  // counts as a pin.
  if (site?.lat == null) return show(grey(texts.noPin))
  show(html`<span class="muted">${texts.checking}</span>`)
  const position = await getLoc()
  // Meanwhile another job may have been chosen, or the shift may have begun.
  if (!wanted()) return crew.openEntry ? show(html``) : undefined
  // Browsers give positions to secure contexts only, so over http the location setting isn't
  // blamed.
  if (!position) return show(grey(window.isSecureContext ? texts.noPosition : "No location over http — can't check"))
  const { distance, offSite } = checkSite(site, position, crew.geoRadius)
  if (distance === null) return show(html``)
  const text = distanceText(distance)
  show(
    offSite
      ? red(texts.away(text))
      : html`<span class="pill paid line"><span class="pic">✓ </span>On site (${text})</span>`,
  )
}
