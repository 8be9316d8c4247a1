import { fmtDate, fmtTime } from '../core/format'

/** What says where a business works: its settings. */
export interface Place {
  /** As "America/Edmonton". Where none is known yet, the device's own time counts. */
  time_zone?: string | null
}

type When = string | number | Date

/** As the backend writes it, or in milliseconds since 1970, which take less time where there are tens of thousands. */
export type Instant = string | number

/** In milliseconds since 1970; not a number where there is none. */
export function timeOf(at: Instant | null | undefined): number {
  return typeof at === 'number' ? at : Date.parse(at ?? '')
}

const HOUR = 3_600_000
const DAY = 24 * HOUR

/**
 * The day of an instant where the business works, as "2026-03-05". Every sum by days, weeks or pay periods cuts them
 * here, so that hours are worth the same on every device. The database does it alike in `wf.day_of`.
 */
export function dayOf(at: When, place: Place | null | undefined): string {
  return localTime(at, place).slice(0, 10)
}

/** Date and time of an instant where the business works, as date-time fields take them: "2026-03-05T08:30". */
export function localTime(at: When, place: Place | null | undefined): string {
  const instant = new Date(at).getTime()
  return new Date(instant + offsetAt(instant, place)).toISOString().slice(0, 16)
}

/** The instant of a day's beginning, or of a date and time, where the business works. */
export function instantOf(local: string, place: Place | null | undefined): Date {
  // Read as if it were in Greenwich, and moved from there.
  const read = Date.parse(local.length === 10 ? `${local}T00:00Z` : `${local}Z`)
  const [before, after] = [read - DAY, read + DAY].map((near) => read - offsetAt(near, place)) as [number, number]
  const isSo = (instant: number) => instant + offsetAt(instant, place) === read
  // An hour that the clocks skip begins after it, one that they repeat the first time.
  return new Date(isSo(before) || !isSo(after) ? before : after)
}

/** A day where the business works, and the moment at which it ends. */
export interface Day {
  day: string
  end: number
}

/** The day around an instant. Tens of thousands of shifts fall on the same few hundred days, so each is worked out once. */
export function dayAround(instant: number, place: Place | null | undefined): Day {
  const known = (place?.time_zone && clockOf(place.time_zone)?.known) || new Map<number, Day>()
  const count = Math.floor((instant + offsetAt(instant, place)) / DAY)
  const found = known.get(count)
  if (found) return found
  const day = dayOf(instant, place)
  const around = { day, end: instantOf(dayAfter(day), place).getTime() }
  known.set(count, around)
  return around
}

/** The day that lies so many days from another. */
export function dayAfter(day: string, days = 1): string {
  return new Date(Date.parse(`${day}T00:00Z`) + days * DAY).toISOString().slice(0, 10)
}

/** The date and the time of a shift as people read them: those of the place where it was worked. */
export function workDate(at: When | null | undefined, place: Place | null | undefined): string {
  return at ? fmtDate(dayOf(at, place)) : '—'
}
export function workTime(at: When | null | undefined, place: Place | null | undefined): string {
  // On a day when the clocks of no device change.
  return at ? fmtTime(`2001-01-10T${localTime(at, place).slice(11)}`) : '—'
}

/** What tells people elsewhere whose time they see; nothing where it is their own. */
export function timeNote(place: Place | null | undefined, now = Date.now()): string {
  if (!place?.time_zone || offsetAt(now, place) === offsetAt(now, null)) return ''
  const city = place.time_zone.split('/').at(-1)!.replaceAll('_', ' ')
  return `Days and times are those of ${city}, where the business works.`
}

export function deviceZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone
}

/** How far local time is ahead of Greenwich. */
function offsetAt(instant: number, place: Place | null | undefined): number {
  const clock = place?.time_zone && clockOf(place.time_zone)
  if (!clock || Number.isNaN(instant)) return -new Date(instant).getTimezoneOffset() * 60_000
  // Asking a clock takes long, and there are thousands of shifts: on most days one answer does.
  const day = Math.floor(instant / DAY)
  const offset = clock.onDay(day)
  return offset === clock.onDay(day + 1) ? offset : clock.ask(instant)
}

interface Clock {
  ask(instant: number): number
  /** As that day of Greenwich begins. */
  onDay(day: number): number
  /** Days that were asked for, by their number since 1970. */
  known: Map<number, Day>
}

const clocks = new Map<string, Clock | null>()

/** Nothing for a zone that this browser has never heard of. */
function clockOf(zone: string): Clock | null {
  const known = clocks.get(zone)
  if (known !== undefined) return known
  const clock = makeClock(zone)
  clocks.set(zone, clock)
  return clock
}

function makeClock(timeZone: string): Clock | null {
  try {
    const fields = { year: 'numeric', month: 'numeric', day: 'numeric', hour: 'numeric', minute: 'numeric' } as const
    const format = new Intl.DateTimeFormat('en-US', { timeZone, hourCycle: 'h23', ...fields })
    const ask = (instant: number) => {
      const [month, day, year, hour, minute] = format.format(instant).match(/\d+/g)!.map(Number) as number[]
      return Date.UTC(year!, month! - 1, day, hour, minute) - Math.floor(instant / 60_000) * 60_000
    }
    const days = new Map<number, number>()
    const onDay = (day: number) => {
      const offset = days.get(day) ?? ask(day * DAY)
      days.set(day, offset)
      return offset
    }
    return { ask, onDay, known: new Map() }
  } catch {
    return null
  }
}
