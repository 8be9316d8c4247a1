/*
 * Sorts shifts for approval by a crew lead: pending means ended and not approved, and clean means
 * pending without anything that asks for a second look.
 */
import { fmtHrs, hoursSoFar, LONG_SHIFT, type LunchRule } from '../../business/hours'
import { hoursToApprove } from '../../business/hours-approval'
import type { Shift } from '../shift'

/** Whether a shift can be approved without a second look. */
export function isClean(shift: Shift, rules: LunchRule): boolean {
  const hours = hoursSoFar(shift, rules)
  // Just an explicit false counts as doubt; null, which is no answer, doesn't.
  const questioned = shift.flagged_review || shift.injured || shift.hours_accurate === false
  // A shift of 0 hours isn't clean, and one of exactly `LONG_SHIFT` still is.
  return isPending(shift) && hours > 0 && hours <= LONG_SHIFT && !questioned
}

export function isPending({ clock_out, approved }: Shift): boolean {
  return Boolean(clock_out) && !approved
}

export interface Summary {
  pending: number
  /** Hours of the pending shifts. */
  total: string
  review: number
  open: number
}

export function summaryOf(shifts: Shift[], rules: LunchRule): Summary {
  const pending = shifts.filter(isPending)
  return {
    pending: pending.length,
    total: fmtHrs(hoursToApprove(pending, rules)),
    review: pending.filter((shift) => !isClean(shift, rules)).length,
    open: shifts.filter(({ clock_out, approved }) => !clock_out && !approved).length,
  }
}
