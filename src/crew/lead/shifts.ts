import { fmtHrs, hrs, type LunchRule, netHoursOf } from '../../core/hours'
import type { Shift } from '../shift'

/** Longer shifts usually lack a clock-out. */
export const LONG = 16

/** The hours that payroll will count, or those so far. */
export function hoursOf(shift: Shift, rules: LunchRule, now = new Date()): number {
  return shift.clock_out ? netHoursOf(shift, rules) : hrs(shift.clock_in, now.toISOString())
}

/** Whether a shift can be approved without a second look. */
export function isClean(shift: Shift, rules: LunchRule): boolean {
  const hours = hoursOf(shift, rules)
  const questioned = shift.flagged_review || shift.injured || shift.hours_accurate === false
  return isPending(shift) && hours > 0 && hours <= LONG && !questioned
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
    total: fmtHrs(pending.reduce((sum, shift) => sum + hoursOf(shift, rules), 0)),
    review: pending.filter((shift) => !isClean(shift, rules)).length,
    open: shifts.filter(({ clock_out, approved }) => !clock_out && !approved).length,
  }
}
