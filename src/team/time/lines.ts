import { dayAfter, instantOf, type Place, workDate, workTime } from '../../business/calendar'
import { fmtHrs, hoursSoFar, type LunchRule } from '../../business/hours'
import { isAccepted } from '../../business/pay'
import type { Cell } from '../../core/lists/csv'
import type { Shift, Team } from '../team'

/** A shift with what it comes to. */
export interface Line {
  shift: Shift
  hours: number
  /** What of them counts: nothing yet where the worker added the shift afterwards and nobody has approved it. */
  counted: number
  /** Of the hours that count, without overtime. */
  cost: number
}

/** The first moment of a range of the business's days and the first one after it. A missing day leaves its side open. */
export interface Range {
  from?: Date
  until?: Date
}

export function daysBetween(from: string, to: string, place?: Place): Range {
  return {
    ...(from && { from: instantOf(from, place) }),
    ...(to && { until: instantOf(dayAfter(to), place) }),
  }
}

export function linesOf({ allTes, rateOf }: Team, { from, until }: Range, rules?: LunchRule, now = new Date()): Line[] {
  return allTes
    .filter(({ clock_in }) => {
      const start = Date.parse(clock_in)
      return !(start < Number(from ?? -Infinity) || start >= Number(until ?? Infinity))
    })
    .map((shift) => {
      const hours = hoursSoFar(shift, rules, now)
      const counted = isAccepted(shift) ? hours : 0
      return { shift, hours, counted, cost: counted * (rateOf.get(shift.worker) ?? 0) }
    })
}

export interface Sum {
  shifts: number
  hours: number
  cost: number
  /** Still on the clock. */
  open: number
  /** Wait for a look. */
  flagged: number
}

export function sumOf(lines: Line[]): Sum {
  const sum: Sum = { shifts: 0, hours: 0, cost: 0, open: 0, flagged: 0 }
  for (const line of lines) add(sum, line)
  return sum
}

/** What each person comes to: first who is on the clock, then who has something to review, then by name. */
export function _teAgg(lines: Line[], nameOf: Team['nameOf']): { worker: string; name: string; sum: Sum }[] {
  const sums = new Map<string, Sum>()
  for (const line of lines) {
    const { worker } = line.shift
    if (!sums.has(worker)) sums.set(worker, sumOf([]))
    add(sums.get(worker)!, line)
  }
  const urgency = ({ open, flagged }: Sum) => (open ? 2 : 0) + (flagged ? 1 : 0)
  return [...sums]
    .map(([worker, sum]) => ({ worker, name: nameOf.get(worker) ?? 'Worker', sum }))
    .sort((one, other) => urgency(other.sum) - urgency(one.sum) || one.name.localeCompare(other.name))
}

function add(sum: Sum, { shift, counted, cost }: Line): void {
  sum.shifts++
  sum.hours += counted
  sum.cost += cost
  if (!shift.clock_out) sum.open++
  if (shift.flagged_review) sum.flagged++
}

/** The shifts as the export and the printed timesheet show them. Hours that don't count yet stay empty. */
export function timesheet(lines: Line[], { nameOf, rateOf, jobById }: Team, place?: Place): Cell[][] {
  return [
    ['Worker', 'Date', 'Clock in', 'Clock out', 'Hours', 'Rate', 'Cost', 'Job', 'Lat', 'Lng'],
    ...lines.map(({ shift, hours, cost }) => {
      const counts = isAccepted(shift)
      const rate = rateOf.get(shift.worker)
      return [
        nameOf.get(shift.worker) ?? 'Worker',
        workDate(shift.clock_in, place),
        workTime(shift.clock_in, place),
        shift.clock_out ? workTime(shift.clock_out, place) : '',
        counts ? fmtHrs(hours) : '',
        rate || '',
        counts && rate ? cost.toFixed(2) : '',
        jobById.get(shift.job_id ?? '')?.name ?? '',
        shift.in_lat || '',
        shift.in_lng || '',
      ]
    }),
  ]
}
