import { hourlyCost } from '../../business/earned'
import { hrs } from '../../business/hours'
import {
  byWorker,
  type PaidHours,
  type PayableShift,
  type PayRules,
  paidByShift,
  sumHours,
  totalHours,
} from '../../business/pay'
import { isWithin, thisWeek } from '../../business/pay-period'
import type { Paid } from '../../business/terms'
import { today10 } from '../../core/format'
import { monthsUpTo } from './months'

type When = string | null

/** What `command_center` answers about a business. */
export interface Books {
  /** What came in by month, on the days that the reports go by, and what was spent. */
  collected: Record<string, number>
  spent: Record<string, number>
  /** What customers are asked for now, and how much of it is late. */
  owed: { total: number; late: number; late_count: number }
  quotes: { total: number; count: number }
  /** The four that brought most, after labour and materials, and then the one that lost most. */
  jobs: { name: string; margin: number }[]
  /** Those that still run, and those of this week. */
  shifts: Shift[]
  /** Whose shifts they are. */
  people: Person[]
  /** Those of pay: the cockpit shows the hours that payroll will. */
  rules?: PayRules
}

interface Person extends Paid {
  id: string
  full_name: string | null
  business: string | null
  /** Kept by the office, without a sign-in. */
  managed?: boolean | null
}

interface Shift extends PayableShift {
  worker: string | null
  /** What its job is called. */
  job: string | null
  clock_in: string
  clock_out: When
  geo_flag: boolean | null
}

/** A shift with what it is paid as. */
interface Work {
  shift: Shift
  hours: PaidHours
  rate: number
}

export type Figures = ReturnType<typeof cockpitFigures>

export function cockpitFigures(books: Books, now = new Date()) {
  const { collected, spent, owed, quotes, jobs, shifts, people, rules } = books
  const month = today10(now).slice(0, 7)
  const before = monthsUpTo(now, 2)[0]!
  const byId = new Map(people.map((person) => [person.id, person]))
  const nameOf = (worker: string | null) => {
    const { full_name, business } = byId.get(worker ?? '') ?? {}
    return full_name || business || 'Worker'
  }
  const signsIn = (worker: string | null) => byId.has(worker ?? '') && !byId.get(worker!)!.managed

  const period = (key: string) => {
    const [came, went] = [collected[key] ?? 0, spent[key] ?? 0]
    return { collected: came, spent: went, net: came - went }
  }
  const current = period(month)

  const worked = [...paidByShift(shifts, rules)].map(
    ([shift, hours]): Work => ({ shift, hours, rate: hourlyCost(byId.get(shift.worker ?? ''), shift, rules) }),
  )
  const week = thisWeek(rules, now)
  const lately = worked.filter(({ shift }) => isWithin(week, shift))
  return {
    current,
    previous: period(before),
    margin: current.collected > 0 ? Math.round((current.net / current.collected) * 100) : 0,
    owed,
    quotes,
    jobs,
    week: { hours: sum(lately, hoursOf), cost: sum(lately, costOf) },
    trend: monthsUpTo(now, 6).map((key) => ({ month: key, collected: collected[key] ?? 0 })),
    working: shifts
      .filter(({ clock_out }) => !clock_out)
      .map(({ worker, job, clock_in, geo_flag }) => ({
        worker,
        name: nameOf(worker),
        signsIn: signsIn(worker),
        job,
        hours: hrs(clock_in, now.toISOString()),
        offSite: Boolean(geo_flag),
      }))
      .sort((one, other) => other.hours - one.hours),
    overtime: overtimeOf(lately).map(({ worker, ...rest }) => ({ name: nameOf(worker), ...rest })),
  }
}

/** Overtime by worker, with what it costs above the plain rate: an early warning ahead of payroll. */
function overtimeOf(worked: Work[]) {
  return [...byWorker(worked.map((work) => ({ ...work, worker: work.shift.worker })))]
    .map(([worker, works]) => {
      const { overtime, double } = sumHours(works.map(({ hours }) => hours))
      return { worker, over: overtime + double, premium: (overtime * 0.5 + double) * works[0]!.rate }
    })
    .filter(({ worker, over }) => worker && over > 0.05)
    .sort((one, other) => other.premium - one.premium)
}

export interface Change {
  text: string
  tone: 'ok' | 'bad' | 'muted'
}

/** How a figure of this month stands against the last one. */
export function delta(current: number, previous: number, upIsGood: boolean): Change {
  const percent = previous ? Math.round(((current - previous) / Math.abs(previous)) * 100) : current > 0 ? 100 : 0
  if (!percent) return { text: '— flat vs last month', tone: 'muted' }
  return {
    text: `${percent > 0 ? '▲' : '▼'} ${Math.abs(percent)}% vs last month`,
    tone: percent > 0 === upIsGood ? 'ok' : 'bad',
  }
}

const hoursOf = ({ hours }: Work) => totalHours(hours)
/** At the plain rate: what overtime costs above it stands by itself. */
const costOf = (work: Work) => hoursOf(work) * work.rate

function sum<Row>(rows: Row[], value: (row: Row) => number): number {
  return rows.reduce((total, row) => total + value(row), 0)
}
