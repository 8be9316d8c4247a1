import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { offerAnew } from '../../core/controls'
import { getLoc } from '../../core/device/position'
import { explain } from '../../core/failure'
import { money } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { clearOnHand, drawOnHand, narrow, onHandAnswers } from './on-hand'
import { wireTabs } from './tabs'

/** How much of a material lies at a place, and from where on that is too little there. */
export interface Line {
  material_id: string
  material: string
  category: string | null
  on_hand: number
  reorder_level: number | null
  low: boolean
}

export interface Place {
  location_id: string
  name: string
  kind: string
  lines: Line[]
}

interface Shelves {
  places: Place[]
  /** The place that people work at; only its lines are known. */
  here: Place | undefined
  value: number
}

const KINDS: Record<string, string> = { jobsite: ' (site)', vehicle: ' (vehicle)' }

/** Where people work, or will once it is read. */
let wanted = ''

/** The stock of one place at a time. */
export const shelves = view<Shelves>({
  id: 'view-warehouse',
  unread: 'Your stock could not be loaded.',
  async read() {
    const chosen = wanted || 'first'
    const [places, valuation] = await Promise.all([readPlaces(chosen), supa.rpc('inventory_valuation')])
    const here = places.find(({ location_id }) => location_id === chosen) ?? places[0]
    return { places, here, value: Number((valuation.data as { total_value?: number } | null)?.total_value) || 0 }
  },
  draw({ places, here, value }) {
    wanted = here?.location_id ?? ''
    const choices = placeOptions(places)
    draw($('wh-loc'), choices)
    $<HTMLSelectElement>('wh-loc')!.value = wanted
    // Somebody may be filling the transfer in.
    for (const id of ['wh-from', 'wh-to']) offer(id, choices)
    const [from, to] = [$<HTMLSelectElement>('wh-from')!, $<HTMLSelectElement>('wh-to')!]
    if (from.value === to.value && places[1]) to.value = places[1].location_id
    offer('wh-home', html`<option value="">—</option>${choices}`)
    draw($('wh-at'), here ? html`at <span data-no-tr>${here.name}</span>` : html``)
    $('wh-value')!.textContent = value > 0 ? `· value ${money(value)}` : ''
    drawOnHand(here?.lines ?? [])
  },
  blank: clearOnHand,
  respond: {
    add(_id, _data, button) {
      const form = $('wh-add-form')!
      form.hidden = !form.hidden
      button.ariaExpanded = String(!form.hidden)
      if (!form.hidden) $('wh-add-name')!.focus()
    },
    pin: (_id, { here }, button) => pin(here, button),
    ...onHandAnswers,
  },
  wire() {
    wireTabs()
    $('wh-loc')!.addEventListener('change', go)
    $('wh-search')!.addEventListener('input', narrow)
    const form = $<HTMLFormElement>('wh-add-form')!
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      void busy(form.querySelector('.btn'), addPlace)
    })
  },
})

/** Shows the stock of the place that was chosen. Of several choices the last one counts, while the first is still loading, too. */
async function go(): Promise<void> {
  const before = shelves.data
  const chosen = $<HTMLSelectElement>('wh-loc')!.value
  wanted = chosen
  await shelves.load()
  if (shelves.data !== before || wanted !== chosen) return
  // It couldn't be read: what is shown is still the stock of the place before.
  wanted = before?.here?.location_id ?? ''
  shelves.redraw()
}

/** Read again whenever stock has moved. */
const followers: View<any>[] = []

export function followStock(panel: View<any>): void {
  followers.push(panel)
}

/** Shows the stock as it is now. Whoever waits for it waits for the shelves alone. */
export async function refresh(): Promise<void> {
  await shelves.load()
  for (const panel of followers) void panel.load()
}

/** What keeps stock from moving: nobody knows the places, or yet what lies at the chosen one. */
export function unready(): string | false {
  if (!shelves.data) return "Your locations aren't here yet. Wait a moment and try again: nothing you typed is lost."
  const { here } = shelves.data
  return (here?.location_id ?? '') !== wanted && 'This location is still loading. Try again in a moment.'
}

/** How much of a material lies where people work, as far as the page knows. */
export const onHandHere = (material: string) => onHand(material, shelves.data?.here)

/** Says what was done, and when more has left here by now than ever came in: it was mistyped, or a receipt or a count is missing. */
export function sayMoved(done: string, material: string): void {
  const left = onHandHere(material)
  if (left < 0) say('wh-msg', `${done} By the books ${left} are left here now: count what is there.`, 'warn')
  else say('wh-msg', done, 'ok')
}

/** The same as it is stored, at the place that is chosen when this is asked. */
export async function onHandNow(material: string): Promise<number> {
  const asked = wanted
  const places = await readPlaces(asked)
  return onHand(
    material,
    places.find(({ location_id }) => location_id === asked),
  )
}

function onHand(material: string, place: Place | undefined): number {
  return Number(place?.lines.find(({ material_id }) => material_id === material)?.on_hand) || 0
}

export const offer = (id: string, options: Markup) => offerAnew($<HTMLSelectElement>(id)!, options)

export function placeOptions(places: Place[]): Markup {
  return html`${places.map(({ location_id, name, kind }) => html`<option value="${location_id}">${name}${KINDS[kind]}</option>`)}`
}

/** Every place, with the lines that `only` asks for. A business that has none yet gets its first warehouse. */
export async function readPlaces(only?: string): Promise<Place[]> {
  const read = async () => {
    const { data, error } = await supa.rpc('stock_by_location', only ? { p_only: only } : {})
    if (error) throw new Error(error.message)
    return data
  }
  const places = await read()
  if (places.length) return places
  const { error } = await supa.rpc('create_stock_location', { p_name: 'Main warehouse', p_kind: 'warehouse' })
  return error ? [] : read()
}

async function addPlace(): Promise<void> {
  const value = (name: string) => $<HTMLInputElement>(`wh-add-${name}`)!.value.trim()
  if (!value('name')) return
  const { data, error } = await supa.rpc('create_stock_location', {
    p_name: value('name'),
    p_kind: value('kind'),
    p_job: value('kind') === 'jobsite' ? value('job') || null : null,
  })
  if (error || !data) return toast("Couldn't create the location.")
  wanted = data
  $<HTMLFormElement>('wh-add-form')!.reset()
  $('wh-bar')!.querySelector<HTMLElement>('[data-do="add"]')!.click()
  await refresh()
}

async function pin(here: Place | undefined, button: HTMLElement): Promise<void> {
  const fault = unready()
  if (fault) return toast(fault)
  if (!here) return toast('Pick a location first.')
  button.removeAttribute('aria-busy')
  const position = await busy(button, () => getLoc(), '📍 Locating…')
  if (!position)
    return toast("Couldn't get your location. Allow location access and pin while standing at the warehouse.")
  const answer = await supa.from('stock_locations').update(position).eq('id', here.location_id).select('id')
  if (answer.error) return toast(`Couldn't pin: ${explain(answer.error.message)}`)
  if (await hasChanged(answer)) {
    toast('📍 Location pinned ✓ — warehouse crew clock-ins beyond the geofence from here will be flagged in payroll.')
  }
}
