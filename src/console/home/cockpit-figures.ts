import { hrs } from '../../business/hours'
import { balanceOf, isOpen, netOf } from '../../business/owed'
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
import { today10 } from '../../core/format'
import { ageOf } from './days'
import { byMonth, monthsUpTo } from './months'
import type { JobWork } from './reading'

type When = string | null

/** What the business holds, as far as the cockpit reads it. */
export interface Books {
  invoices: {
    status: string
    amount: number
    gst_amount?: number | null
    tax_2_amount?: number | null
    amount_paid: number
    due_on: When
    paid_on: When
    job_id: string | null
  }[]
  payments: { amount: number; paid_on: When; created_at: When }[]
  /** Without receipts from the field that nobody has approved yet. */
  expenses: { amount: number; spent_on: When; job_id: string | null }[]
  estimates: { amount: number | null; status: string | null }[]
  /** Those that still run, and those of this week. */
  shifts: Shift[]
  /** What each person ever did for each job. */
  work: JobWork[]
  jobs: { id: string; name: string }[]
  people: Person[]
  /** Those of pay: the cockpit shows the hours that payroll will. */
  rules?: PayRules
}

interface Person {
  id: string
  pay_rate: number | null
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
  const { invoices, expenses, estimates, shifts, jobs, people, rules } = books
  const month = today10(now).slice(0, 7)
  const before = monthsUpTo(now, 2)[0]!
  const rates = new Map(people.map(({ id, pay_rate }) => [id, Number(pay_rate) || 0]))
  const names = new Map(people.map(({ id, full_name, business }) => [id, full_name || business || 'Worker']))
  const nameOf = (worker: string | null) => names.get(worker ?? '') ?? 'Worker'
  const signsIn = (worker: string | null) => people.some(({ id, managed }) => id === worker && !managed)
  const rateOf = (worker: string | null) => rates.get(worker ?? '') ?? 0

  const cash = collectedByMonth(books)
  const costs = byMonth(expenses, ({ spent_on }) => spent_on)
  const period = (key: string) => {
    const [collected, spent] = [cash.get(key) ?? 0, costs.get(key) ?? 0]
    return { collected, spent, net: collected - spent }
  }
  const current = period(month)

  const owed = invoices.filter((invoice) => isOpen(invoice) && balanceOf(invoice) > 0)
  const late = owed.filter(({ due_on }) => ageOf(due_on, now) >= 1)
  const quotes = estimates.filter(({ status }) => status === 'sent')
  const worked = [...crewHours(shifts, rules)].map(
    ([shift, hours]): Work => ({ shift, hours, rate: rateOf(shift.worker) }),
  )
  const week = thisWeek(rules, now)
  const lately = worked.filter(({ shift }) => isWithin(week, shift))
  return {
    current,
    previous: period(before),
    margin: current.collected > 0 ? Math.round((current.net / current.collected) * 100) : 0,
    outstanding: sum(owed, balanceOf),
    overdue: { total: sum(late, balanceOf), count: late.length },
    pipeline: { total: sum(quotes, amountOf), count: quotes.length },
    week: { hours: sum(lately, hoursOf), cost: sum(lately, costOf) },
    trend: monthsUpTo(now, 6).map((key) => ({ month: key, collected: cash.get(key) ?? 0 })),
    margins: marginsOf(books, rateOf),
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

/** What came in, from the ledger of payments. Only a business without a single one is known by its invoices alone. */
function collectedByMonth({ payments, invoices }: Books): Map<string, number> {
  if (payments.length) return byMonth(payments, ({ paid_on, created_at }) => paid_on || created_at)
  const paid = invoices.map(({ amount_paid, paid_on }) => ({ amount: amount_paid, paid_on }))
  return byMonth(paid, ({ paid_on }) => paid_on)
}

/** Profit of each job that has any money in it, the best first. */
function marginsOf({ jobs, expenses, invoices, work }: Books, rateOf: (worker: string) => number) {
  const margins = new Map(jobs.map(({ id, name }) => [id, { name, invoiced: 0, margin: 0 }]))
  const book = (job: string | null, amount: number, invoiced = 0) => {
    const entry = margins.get(job ?? '')
    if (!entry) return
    entry.margin += amount
    entry.invoiced += invoiced
  }
  for (const { job_id, worker, hours } of work) book(job_id, -hours * rateOf(worker))
  for (const { job_id, amount } of expenses) book(job_id, -(Number(amount) || 0))
  for (const invoice of invoices) book(invoice.job_id, netOf(invoice), netOf(invoice))
  return [...margins.values()]
    .filter(({ invoiced, margin }) => invoiced > 0 || margin !== 0)
    .sort((one, other) => other.margin - one.margin)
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
