import { hourlyCost } from '../../business/earned'
import { hrs } from '../../business/hours'
import {
  byWorker,
  crewHours,
  type PaidHours,
  type PayableShift,
  type PayRules,
  sumHours,
  totalHours,
} from '../../business/pay'
import { isWithin, thisWeek } from '../../business/pay-period'
import type { Paid } from '../../business/terms'
import { today10 } from '../../core/format'
import { money2 } from '../../core/money'
import { byMonth, monthsUpTo } from './months'

type When = string | null

/** What the business holds, as far as the cockpit reads it. */
export interface Books {
  /** As the reports have it: what came in by month, and what customers are asked for now. */
  cash: { months: Record<string, number>; outstanding: number; overdue: { total: number; count: number } }
  /** Without receipts from the field that nobody has approved yet. */
  expenses: { amount: number; spent_on: When }[]
  estimates: { amount: number | null; status: string | null }[]
  /** Those that still run, and those of this week. */
  shifts: Shift[]
  jobs: { id: string; name: string }[]
  /** What each job brought and cost so far, as the reports say it, the best first. */
  profits: { name: string; invoiced: number; labour: number; materials: number }[]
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
  job_id: string | null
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
  const { cash, expenses, estimates, shifts, jobs, people, rules } = books
  const month = today10(now).slice(0, 7)
  const before = monthsUpTo(now, 2)[0]!
  const byId = new Map(people.map((person) => [person.id, person]))
  const nameOf = (worker: string | null) => {
    const { full_name, business } = byId.get(worker ?? '') ?? {}
    return full_name || business || 'Worker'
  }
  const signsIn = (worker: string | null) => byId.has(worker ?? '') && !byId.get(worker!)!.managed

  const costs = byMonth(expenses, ({ spent_on }) => spent_on)
  const period = (key: string) => {
    const [collected, spent] = [cash.months[key] ?? 0, costs.get(key) ?? 0]
    return { collected, spent, net: collected - spent }
  }
  const current = period(month)

  const quotes = estimates.filter(({ status }) => status === 'sent')
  const worked = [...crewHours(shifts, rules, byId)].map(
    ([shift, hours]): Work => ({ shift, hours, rate: hourlyCost(byId.get(shift.worker ?? ''), shift, rules) }),
  )
  const week = thisWeek(rules, now)
  const lately = worked.filter(({ shift }) => isWithin(week, shift))
  return {
    current,
    previous: period(before),
    margin: current.collected > 0 ? Math.round((current.net / current.collected) * 100) : 0,
    outstanding: cash.outstanding,
    overdue: cash.overdue,
    pipeline: { total: sum(quotes, amountOf), count: quotes.length },
    week: { hours: sum(lately, hoursOf), cost: sum(lately, costOf) },
    trend: monthsUpTo(now, 6).map((key) => ({ month: key, collected: cash.months[key] ?? 0 })),
    margins: marginsOf(books),
    working: shifts
      .filter(({ clock_out }) => !clock_out)
      .map(({ worker, job_id, clock_in, geo_flag }) => ({
        worker,
        name: nameOf(worker),
        signsIn: signsIn(worker),
        job: jobs.find(({ id }) => id === job_id)?.name,
        hours: hrs(clock_in, now.toISOString()),
        offSite: Boolean(geo_flag),
      }))
      .sort((one, other) => other.hours - one.hours),
    overtime: overtimeOf(lately).map(({ worker, ...rest }) => ({ name: nameOf(worker), ...rest })),
  }
}

/** Profit of each job that has any money in it, the best first. */
function marginsOf({ profits }: Books) {
  return profits
    .map(({ name, invoiced, labour, materials }) => ({ name, invoiced, margin: money2(invoiced - labour - materials) }))
    .filter(({ invoiced, margin }) => invoiced > 0 || margin !== 0)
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

/** The jobs to show: the four best, and the one that loses most money if it isn't among them. */
export function bestAndWorst(margins: Figures['margins']): {
  best: Figures['margins']
  losing?: Figures['margins'][0]
} {
  const worst = margins.slice(4).at(-1)
  return { best: margins.slice(0, 4), losing: worst && worst.margin < 0 ? worst : undefined }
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
const amountOf = ({ amount }: { amount: number | null }) => Number(amount) || 0

function sum<Row>(rows: Row[], value: (row: Row) => number): number {
  return rows.reduce((total, row) => total + value(row), 0)
}
