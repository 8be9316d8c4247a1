import { dayAfter, instantOf, type Place, workDate, workTime } from '../../business/calendar'
import { hourlyCost } from '../../business/earned'
import { fmtHrs, hoursSoFar, hrs, type LunchRule } from '../../business/hours'
import { isAccepted } from '../../business/pay'
import type { Cell } from '../../core/lists/csv'
import type { Range, Shift, Team } from '../team'

/** A shift with what it comes to. */
export interface Line {
  shift: Shift
  hours: number
  /** What of them counts: nothing yet where the worker added the shift afterwards and nobody has approved it. */
  counted: number
  /** What an hour of it costs, and the hours that count, without overtime. */
  rate: number
  cost: number
}

/** A range of the business's days. A missing one leaves its side open. */
export function daysBetween(from: string, to: string, place?: Place): Range {
  return {
    ...(from && { from: instantOf(from, place) }),
    ...(to && { until: instantOf(dayAfter(to), place) }),
  }
}

export function linesOf(shifts: Shift[], { byId }: Team, rules?: LunchRule & Place, now = new Date()): Line[] {
  return shifts.map((shift) => {
    const hours = hoursSoFar(shift, rules, now)
    const counted = isAccepted(shift) ? hours : 0
    const rate = hourlyCost(byId.get(shift.worker), shift, rules)
    return { shift, hours, counted, rate, cost: counted * rate }
  })
}

export function isInRange({ clock_in }: Shift, { from, until }: Range): boolean {
  const start = Date.parse(clock_in)
  return !(start < Number(from ?? -Infinity) || start >= Number(until ?? Infinity))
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
  return total(
    lines.map(({ shift, counted, cost }) => ({
      shifts: 1,
      hours: counted,
      cost,
      open: Number(!shift.clock_out),
      flagged: Number(Boolean(shift.flagged_review)),
    })),
  )
}

export function total(sums: Sum[]): Sum {
  const all: Sum = { shifts: 0, hours: 0, cost: 0, open: 0, flagged: 0 }
  for (const sum of sums) for (const part of Object.keys(all) as (keyof Sum)[]) all[part] += sum[part]
  return all
}

/** What the database answers of each person's shifts in a range. */
export interface CrewTime {
  worker: string
  count: number
  open: number
  flagged: number
  /** Of the shifts that ended. */
  hours: number
  cost: number
  /** When those began that still run. */
  running: string[]
}

/** What somebody's time comes to. */
export interface Member {
  worker: string
  name: string
  sum: Sum
}

/** What each person comes to: first who is on the clock, then who has something to review, then by name. */
export function _teAgg(
  crew: CrewTime[],
  { nameOf, byId }: Team,
  rules?: LunchRule & Place,
  now = new Date(),
): Member[] {
  const urgency = ({ open, flagged }: Sum) => (open ? 2 : 0) + (flagged ? 1 : 0)
  return crew
    .map(({ worker, count, open, flagged, hours: closed, cost: paid, running }) => {
      const sum = { shifts: count, hours: closed, cost: paid, open, flagged }
      for (const clock_in of running) {
        const soFar = hrs(clock_in, now.getTime())
        sum.hours += soFar
        sum.cost += soFar * hourlyCost(byId.get(worker), { clock_in }, rules)
      }
      return { worker, name: nameOf.get(worker) ?? 'Worker', sum }
    })
    .sort((one, other) => urgency(other.sum) - urgency(one.sum) || one.name.localeCompare(other.name))
}

/** The shifts as the export and the printed timesheet show them. Hours that don't count yet stay empty. */
export function timesheet(lines: Line[], { nameOf, jobById }: Team, place?: Place): Cell[][] {
  return [
    ['Worker', 'Date', 'Clock in', 'Clock out', 'Hours', 'Rate', 'Cost', 'Job', 'Lat', 'Lng'],
    ...lines.map(({ shift, hours, rate, cost }) => {
      const counts = isAccepted(shift)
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
