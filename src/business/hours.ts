import { fixed, fmtTime, isEnglish } from '../core/format'
import { html, type Markup } from '../core/html'
import { distanceText } from '../core/point'
import { dayAround, type Instant, type Place, timeOf } from './calendar'
import { heldAt } from './terms'

const HOUR = 3_600_000

/** Hours after which a shift usually lacks its clock-out, so that somebody has to look at it. */
export const LONG_SHIFT = 16

/** Hours after which a shift that nobody ends ends by itself. */
export const FORGOTTEN = 12

export interface Break {
  start_time?: string | null
  end_time?: string | null
}

export interface Shift {
  clock_in?: Instant | null
  clock_out?: Instant | null
  breaks?: { start_time?: Instant | null; end_time?: Instant | null }[] | null
  /** When the break began that runs. One that still runs after the shift takes no time off. */
  active_break_start?: Instant | null
}

/** The settings that say how many hours of a shift are paid, and to which days they belong. */
export interface LunchRule extends Place {
  auto_lunch?: boolean | null
  auto_lunch_threshold_min?: number | null
  auto_lunch_deduct_min?: number | null
  /** Rules that held before, as `heldAt` reads them. */
  earlier_rules?: unknown
}

/** Hours from one instant to another: never below 0, and none where an instant can't be read. */
export function hrs(from: Instant | null | undefined, to: Instant | null | undefined): number {
  return from && to ? Math.max(0, (timeOf(to) - timeOf(from)) / HOUR) || 0 : 0
}

export function fmtHrs(hours: number): string {
  return fixed(Math.round(hours * 100) / 100, 2)
}

/** Takes the unpaid lunch off a shift that is longer than the threshold. */
export function applyLunch(hours: number, rule?: LunchRule | null): number {
  if (!rule?.auto_lunch || hours * 60 <= (rule.auto_lunch_threshold_min || 300)) return hours
  return Math.max(0, hours - (rule.auto_lunch_deduct_min || 30) / 60)
}

/** Minutes of the breaks that have ended, as far as they lie within the shift: its times may have been corrected since. */
export function breakMin(shift: Shift | null | undefined): number {
  const { clock_in, clock_out, breaks } = shift ?? {}
  const began = clock_in ? timeOf(clock_in) : -Infinity
  const ended = clock_out ? timeOf(clock_out) : Infinity
  return (breaks ?? []).reduce((sum, { start_time, end_time }) => {
    if (!start_time || !end_time) return sum
    return sum + hrs(Math.max(timeOf(start_time), began), Math.min(timeOf(end_time), ended)) * 60
  }, 0)
}

/**
 * Paid hours of a shift. Punched breaks win over the automatic lunch, so a break is never taken off twice. The database
 * adds up tens of thousands of shifts alike in `wf.worked`.
 */
export function netHoursOf(shift: Shift, rule?: LunchRule | null): number {
  return paidOf(hrs(shift.clock_in, shift.clock_out), shift, rule)
}

/** The same, or the hours so far while somebody is still on the clock. */
export function hoursSoFar(shift: Shift, rule?: LunchRule | null, now = new Date()): number {
  return shift.clock_out ? netHoursOf(shift, rule) : hrs(shift.clock_in, now.getTime())
}

/** Whether a shift ended because nobody had ended it: only its worker knows when that should have been. */
export function endedItself({ clock_in, clock_out }: Shift): boolean {
  return Math.abs(hrs(clock_in, clock_out) - FORGOTTEN) < 1 / 3600
}

/** The break that nobody ended while the shift ran: it lasted until the clock-out, or has no end at all. */
export function unendedBreak({ clock_out, breaks, active_break_start }: Shift) {
  if (active_break_start) return { start_time: active_break_start, end_time: null }
  const end = timeOf(clock_out)
  return breaks?.find(
    ({ start_time, end_time }) => timeOf(start_time) < end && (!end_time || timeOf(end_time) > end - 1000),
  )
}

/** Whether somebody may have forgotten to end a break and worked on: it lasted for more than an hour until the clock-out. */
export function restedToTheEnd(shift: Shift): boolean {
  const { start_time, end_time } = unendedBreak(shift) ?? {}
  return Boolean(end_time) && timeOf(start_time) < timeOf(shift.clock_out) - HOUR
}

/** Whether there was a break. One that began after the end, as the times were corrected, is none. */
function hasRested({ clock_out, breaks }: Shift): boolean {
  return Boolean(breaks?.some(({ start_time }) => !start_time || !clock_out || timeOf(start_time) < timeOf(clock_out)))
}

function paidOf(gross: number, shift: Shift, rule?: LunchRule | null): number {
  if (hasRested(shift)) return Math.max(0, gross - breakMin(shift) / 60)
  return applyLunch(gross, rule && heldAt(rule, rule.earlier_rules, shift.clock_in, rule))
}

/**
 * Paid hours of a closed shift by day, split at the business's midnight; breaks are spread over the pieces in proportion.
 * The keys only tell days apart: they are no dates to read.
 */
export function netHoursByDay(shift: Shift | null | undefined, rule?: LunchRule | null): Record<string, number> {
  const days: Record<string, number> = {}
  if (!shift?.clock_in || !shift.clock_out) return days
  let start = timeOf(shift.clock_in)
  const end = timeOf(shift.clock_out)
  const gross = (end - start) / HOUR
  if (!(gross > 0)) return days
  const factor = paidOf(gross, shift, rule) / gross
  while (start < end) {
    const { day, end: midnight } = dayAround(start, rule)
    const stop = Math.min(end, midnight)
    days[`${day.slice(0, 4)}-${Number(day.slice(5, 7)) - 1}-${Number(day.slice(8))}`] = ((stop - start) / HOUR) * factor
    start = stop
  }
  return days
}

/** "13:30:00" as "1:30p", where people count hours like that. */
export function fmtClock(text: string | null | undefined): string {
  const [, hour, minutes] = /^(\d{1,2}):(\d\d)/.exec(text ?? '') ?? []
  if (!hour) return ''
  if (!isEnglish()) return fmtTime(`2001-01-10T${hour.padStart(2, '0')}:${minutes}`)
  return `${Number(hour) % 12 || 12}:${minutes}${Number(hour) < 12 ? 'a' : 'p'}`
}

interface CrewEntry {
  clock_out?: string | null
  approved?: boolean | null
  flagged_review?: boolean | null
  correction_notes?: string | null
}

/** What waits for a foreman today. */
export function crewToday(entries?: CrewEntry[] | null, requests?: unknown[] | null) {
  return {
    toApprove: (entries ?? []).filter((entry) => entry.clock_out && !entry.approved).length,
    fixRequests: (entries ?? []).filter((entry) => entry.flagged_review && entry.correction_notes).length,
    urgent: (requests ?? []).length,
  }
}

/** The warning on a shift that was punched away from its job. */
export function geoBadge(entry: { geo_flag?: boolean | null; geo_distance?: number | null }): Markup {
  if (!entry.geo_flag) return html``
  const metres = entry.geo_distance
  const distance = metres == null ? 'out' : distanceText(metres)
  const title = metres == null ? 'out of bounds' : `${Math.round(metres)} m from jobsite`
  return html` <span class="pill overdue" title="${title}"><span class="pic">⚠ </span>${distance}</span>`
}
