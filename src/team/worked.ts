import { applyLunch, type Break } from '../business/hours'
import { hoursOf, type PayRules } from '../business/pay'

/** Shifts as the database sums them up, for there are tens of thousands. */
export interface Worked {
  /** How long each one without breaks took. */
  seconds: number[]
  /** Those with breaks, and those that still run. */
  shifts: { clock_in: string; clock_out: string | null; breaks: Break[] | null }[]
}

export function hoursWorked({ seconds, shifts }: Worked, rules?: PayRules, now = new Date()): number {
  return seconds.reduce((sum, length) => sum + applyLunch(length / 3600, rules), hoursOf(shifts, rules, now))
}
