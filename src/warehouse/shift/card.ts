import { crewView } from '../../business/crew-views'
import { supa } from '../../core/client'
import { getLoc } from '../../core/device/position'
import { explain } from '../../core/failure'
import { fmtSince } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { keepRead, lastRead } from '../../core/sync/reads'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { fetchLaterAreas } from '../../shell/areas'
import { scanAndMove } from './move'

interface Me {
  on_shift: boolean
  open_location: string | null
  open_since: string | null
  home_location_id: string | null
}

export interface Location {
  id: string
  name: string
  /** Whether clock-ins there can be compared with its position. */
  has_geo: boolean
}

interface Shift {
  /** Nothing for whoever isn't on the warehouse's crew. */
  me: Me | null
  locations: Location[]
}

/** The shift of somebody who works in the warehouse, over the clock for jobs. */
const card: View<Shift> = view<Shift>({
  id: 'wh-shift-card',
  unread: 'Your warehouse shift could not be loaded.',
  async read(person) {
    const known = `warehouse_crew_${person}`
    const shift = await crewView<Shift>('warehouse').catch((error) => {
      if (lastRead(known)) throw error
    })
    if (shift) keepRead(known, Boolean(shift.me))
    // Most of the crew has no such shift, and misses nothing.
    return shift ?? { me: null, locations: [] }
  },
  draw: ({ me, locations }, element) => draw(element, me ? cardOf(me, locations) : html``),
  respond: {
    in: clockIn,
    out: clockOut,
    scan: (_id, { me, locations }) => scanAndMove(locations, me!.home_location_id),
  },
})

// Read ahead, or the clock would move away under somebody's thumb; with what the other areas ask.
const person = personOnDevice()
if (person) void fetchLaterAreas().then(() => void (card.business || card.open(person.id)))

/** Reads the shift again, unless it is being begun or ended: the office may have done so. */
export function refreshShift(): void {
  if (card.data?.me && !$('wh-shift-card')!.querySelector('[aria-busy="true"]')) void card.load()
}

function cardOf({ on_shift, open_location, open_since, home_location_id }: Me, locations: Location[]): Markup {
  const chosen = $<HTMLSelectElement>('wh-shift-loc')?.value || home_location_id
  const choices = locations.map(
    ({ id, name, has_geo }) =>
      html`<option value="${id}"${id === chosen && html` selected`}>${name}${!has_geo && ' (no GPS pin)'}</option>`,
  )
  const where = html`<div class="field"><label for="wh-shift-loc">Location</label><select id="wh-shift-loc">
    ${choices.length ? choices : html`<option value="">No locations set up</option>`}</select></div>`
  const state = on_shift
    ? html`🟢 On shift${open_location && html` at <b data-no-tr>${open_location}</b>`}${open_since && ` · since ${fmtSince(open_since)}`}`
    : html`⚪ Not clocked in`
  return html`<section class="panel">
    <header><h2><span class="pic">🏭 </span>Warehouse shift</h2><p${on_shift && html` id="wh-on-shift"`}>${state}</p></header>
    <div class="grid clock">
      ${!on_shift && where}
      <p class="msg" id="wh-shift-msg" role="status"></p>
      ${
        on_shift
          ? html`<button type="button" class="btn danger sure" data-do="out">Clock out</button>`
          : html`<button type="button" class="btn quiet" data-do="in">Clock in</button>`
      }
      ${locations.length > 0 && html`<button type="button" class="btn quiet full" data-do="scan"><i data-ic=camera></i>Scan to move stock</button>`}
    </div>
  </section>`
}

async function clockIn(): Promise<void> {
  const location = $<HTMLSelectElement>('wh-shift-loc')!.value
  if (!location) return say('wh-shift-msg', 'Pick a location.', 'err')
  say('wh-shift-msg', 'Getting your location…')
  const position = await getLoc()
  say('wh-shift-msg', 'Clocking in…')
  const { error } = await supa.rpc('wh_clock_in', {
    p_location: location,
    p_lat: position?.lat ?? null,
    p_lng: position?.lng ?? null,
  })
  await settle(true, error)
}

async function clockOut(): Promise<void> {
  say('wh-shift-msg', 'Clocking out…')
  const position = await getLoc()
  const { error } = await supa.rpc('wh_clock_out', { p_lat: position?.lat ?? null, p_lng: position?.lng ?? null })
  await settle(false, error)
}

/** Shows the shift as it stands now: the office may have been faster, or an earlier answer got lost. */
async function settle(onShift: boolean, error: { message: string } | null): Promise<void> {
  await card.load()
  const { me } = card.data!
  if (me?.on_shift === onShift) return
  if (!error) return say('wh-shift-msg', onShift ? 'Clocked in ✓' : 'Clocked out ✓', 'ok')
  if (me) say('wh-shift-msg', explain(error.message), 'err')
  else toast(explain(error.message))
}
