import { uuid } from '../../core/device/ids'
import { crew } from '../context'
import type { Shift } from '../shift'

/** What the office reads under the hours of such a phone. */
export const TIMED_WRONG = "⏰ The phone's clock was wrong: check these hours"

/** A shift as every punch writes it: whole, so that each write alone leaves a sound row. */
export function _fullRow(shift: Shift, more: Partial<Shift> = {}): Shift {
  return {
    id: shift.id,
    worker: shift.worker ?? crew.user.id,
    employer: shift.employer ?? crew.profile.employer ?? null,
    job_id: shift.job_id ?? null,
    cost_category: shift.cost_category ?? null,
    clock_in: shift.clock_in,
    in_lat: shift.in_lat ?? null,
    in_lng: shift.in_lng ?? null,
    geo_distance: shift.geo_distance ?? null,
    geo_flag: Boolean(shift.geo_flag),
    ...(crew._breaksCol && { breaks: shift.breaks ?? [], active_break_start: shift.active_break_start ?? null }),
    ...more,
  }
}

/** The running break as a completed one; nothing while nobody is on a break. */
export function breakEnded({ breaks, active_break_start }: Shift, end_time: string): Partial<Shift> {
  if (!active_break_start || !crew._breaksCol) return {}
  return {
    breaks: [...(breaks ?? []), { id: uuid(), start_time: active_break_start, end_time }],
    active_break_start: null,
  }
}
