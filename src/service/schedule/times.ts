import { dayAfter } from '../../business/calendar'
import { grouped } from '../../core/lists/grouped'

interface Timed {
  scheduled_start_time?: string | null
  scheduled_end_time?: string | null
}

interface Booked extends Timed {
  id: string
  lead_worker?: string | null
  scheduled_date?: string | null
  work_done_at?: string | null
  job_id?: string
}

const HOUR = 60
const DAY = 24 * HOUR

/** Minutes from midnight, or nothing where no hour can be read. */
export function minutesOf(time: string | null | undefined): number | null {
  const [hour = '', minute = ''] = (time ?? '').split(':')
  const hours = Number.parseInt(hour, 10)
  return Number.isNaN(hours) ? null : hours * HOUR + (Number.parseInt(minute, 10) || 0)
}

/** The time as a field takes it: "8:00" and "08:00:00" are "08:00". */
export function timeField(time: string | null | undefined): string | null {
  const minutes = minutesOf(time)
  if (minutes === null) return null
  return [Math.floor(minutes / HOUR), minutes % HOUR].map((part) => String(part).padStart(2, '0')).join(':')
}

/** Puts stops in the order of their times, those without one last. */
export function byStart(one: string | null | undefined, other: string | null | undefined): number {
  return (minutesOf(one) ?? DAY) - (minutesOf(other) ?? DAY)
}

/**
 * The visits whose person has another one at the same time: one without a time may fall on any of that day. `job_id`: somebody is there already,
 * and the job itself is planned otherwise.
 */
export function doubleBooked(visits: Booked[]): Set<string> {
  const byPerson = grouped(
    visits.filter(({ lead_worker, work_done_at, job_id }) => lead_worker && !work_done_at && !job_id),
    ({ lead_worker, scheduled_date }) => `${lead_worker} ${scheduled_date}`,
  )
  const clashing = new Set<string>()
  for (const day of byPerson.values()) {
    const spans = day.map((visit) => ({ id: visit.id, span: spanOf(visit) }))
    for (const [at, one] of spans.entries()) {
      for (const other of spans.slice(at + 1)) {
        if (one.span && other.span && !(one.span.start < other.span.end && other.span.start < one.span.end)) continue
        clashing.add(one.id).add(other.id)
      }
    }
  }
  return clashing
}

/** A visit without an end takes an hour; one that ends before it begins runs past midnight. */
function spanOf({ scheduled_start_time, scheduled_end_time }: Timed): { start: number; end: number } | null {
  const start = minutesOf(scheduled_start_time)
  if (start === null) return null
  const end = minutesOf(scheduled_end_time) ?? start + HOUR
  return { start, end: end > start ? end : end + DAY }
}

/** Minutes between the end of one stop and the start of the next; below 0 they overlap. */
export function gapBetween(one: Timed, next: Timed): number {
  const end = minutesOf(one.scheduled_end_time) ?? minutesOf(one.scheduled_start_time)! + HOUR
  return minutesOf(next.scheduled_start_time)! - end
}

/**
 * The same for a visit that is being moved, and whether the other one comes before it. An end at midnight is one that nobody
 * has set.
 */
export function gapAround(moved: Timed, other: Timed): { before: boolean; gap: number } {
  const [start, otherStart] = [minutesOf(moved.scheduled_start_time)!, minutesOf(other.scheduled_start_time)!]
  const before = otherStart < start
  return before
    ? { before, gap: start - (minutesOf(other.scheduled_end_time) || otherStart + HOUR) }
    : { before, gap: otherStart - (minutesOf(moved.scheduled_end_time) || start + HOUR) }
}

/** The days of a month that lies so many months from a day's. */
export function monthFrom(today: string, offset: number): string[] {
  const [year, month] = today.split('-').map(Number) as [number, number]
  const first = new Date(Date.UTC(year, month - 1 + offset)).toISOString().slice(0, 10)
  const days: string[] = []
  for (let day = first; day.slice(0, 7) === first.slice(0, 7); day = dayAfter(day)) days.push(day)
  return days
}
