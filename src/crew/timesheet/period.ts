import { instantOf, type Place } from '../../business/calendar'
import { fmtHrs, hrs, type LunchRule, netHoursOf } from '../../business/hours'
import type { PaidHours } from '../../business/pay'
import { type Shift, WAREHOUSE } from '../shift'

export type Status = 'flagged' | 'approved' | 'pending'

/** Hours in the warehouse have none: what counts of them is settled elsewhere. */
export function statusOf({ flagged_review, approved, job_id }: Shift): Status | '' {
  if (job_id === WAREHOUSE) return ''
  return flagged_review ? 'flagged' : approved ? 'approved' : 'pending'
}

/** What of a period is signed, may be signed, and waits for the office first. */
export function attestationOf(shifts: Shift[]) {
  const waiting = shifts.filter(({ clock_out, approved }) => clock_out && !approved)
  const flagged = waiting.filter(({ flagged_review }) => flagged_review).length
  const unsigned = unsignedIn(shifts).length
  return { signed: waiting.length - flagged - unsigned, unsigned, flagged }
}

export function unsignedIn(shifts: Shift[]): Shift[] {
  return shifts.filter(
    ({ clock_out, approved, flagged_review, attested_at }) => clock_out && !approved && !flagged_review && !attested_at,
  )
}

/** "38.00 / 2.50 / 0.00". */
export function splitText({ regular, overtime, double }: PaidHours): string {
  return [regular, overtime, double].map(fmtHrs).join(' / ')
}

/** "8.50 − 0.50 lunch" where less is paid than was worked. */
export function lunchNote(shift: Shift, rules: LunchRule): string {
  const worked = hrs(shift.clock_in, shift.clock_out)
  const off = worked - netHoursOf(shift, rules)
  return off > 0.01 ? `${fmtHrs(worked)} − ${fmtHrs(off)} lunch` : ''
}

/** Only a closed shift that nobody has settled or signed can be disputed, once. Of one that ended by itself nobody else knows the end. */
export function mayDispute({ clock_out, approved, attested_at, flagged_review, correction_notes }: Shift): boolean {
  const isAsked = flagged_review && correction_notes
  return Boolean(clock_out) && !approved && !attested_at && !isAsked
}

/** A missed shift as it was typed, in the time of the place where it was worked, or what is wrong with it. */
export function missedShift(
  { date, start, finish, reason }: Record<'date' | 'start' | 'finish' | 'reason', string>,
  place: Place,
) {
  if (!date || !start || !finish) return { fault: 'Date, start and finish are required.' }
  const [from, to] = [instantOf(`${date}T${start}`, place), instantOf(`${date}T${finish}`, place)]
  if (Number.isNaN(from.getTime()) || Number.isNaN(to.getTime())) return { fault: 'Check the date and times.' }
  if (to <= from) return { fault: 'Finish time must be after start time.' }
  if (!reason.trim()) return { fault: 'Add a quick reason so the office can approve it.' }
  return { from: from.toISOString(), to: to.toISOString() }
}
