import { hrs } from '../../business/hours'
import { balanceOf, isOpen } from '../../business/owed'
import { splitDay, weekStart } from '../../business/pay'
import { today10 } from '../../core/format'
import { ageOf } from './days'
import { byMonth, monthsUpTo } from './months'

type When = string | null

/** What the business holds, as far as the cockpit reads it. */
export interface Books {
  invoices: {
    status: string
    amount: number
    amount_paid: number
    due_on: When
    paid_on: When
    job_id: string | null
  }[]
  payments: { amount: number; paid_on: When; created_at: When }[]
  /** Without receipts from the field that nobody has approved yet. */
  expenses: { amount: number; spent_on: When; job_id: string | null }[]
  estimates: { amount: number | null; status: string | null }[]
  shifts: Shift[]
  jobs: { id: string; name: string }[]
  people: { id: string; pay_rate: number | null; full_name: string | null; business: string | null }[]
}

interface Shift {
  worker: string | null
  job_id: string | null
  clock_in: string
  clock_out: When
  geo_flag: boolean | null
}

export type Figures = ReturnType<typeof cockpitFigures>

export function cockpitFigures(books: Books, now = new Date()) {
  const { invoices, expenses, estimates, shifts, jobs, people } = books
  const month = today10(now).slice(0, 7)
  const before = monthsUpTo(now, 2)[0]!
  const rates = new Map(people.map(({ id, pay_rate }) => [id, Number(pay_rate) || 0]))
  const names = new Map(people.map(({ id, full_name, business }) => [id, full_name || business || 'Worker']))
  const nameOf = (worker: string | null) => names.get(worker ?? '') ?? 'Worker'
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
  const monday = weekStart(now)
  const thisWeek = shifts.filter(({ clock_in, clock_out }) => clock_out && new Date(clock_in) >= monday)
  return {
    current,
    previous: period(before),
    margin: current.collected > 0 ? Math.round((current.net / current.collected) * 100) : 0,
    outstanding: sum(owed, balanceOf),
    overdue: { total: sum(late, balanceOf), count: late.length },
    pipeline: { total: sum(quotes, amountOf), count: quotes.length },
    week: { hours: sum(thisWeek, hoursOf), cost: sum(thisWeek, (shift) => hoursOf(shift) * rateOf(shift.worker)) },
    trend: monthsUpTo(now, 6).map((key) => ({ month: key, collected: cash.get(key) ?? 0 })),
    margins: marginsOf(books, rateOf),
    working: shifts
      .filter(({ clock_out }) => !clock_out)
      .map(({ worker, job_id, clock_in, geo_flag }) => ({
        worker,
        name: nameOf(worker),
        job: jobs.find(({ id }) => id === job_id)?.name,
        hours: hrs(clock_in, now.toISOString()),
        offSite: Boolean(geo_flag),
      }))
      .sort((one, other) => other.hours - one.hours),
    overtime: overtimeOf(thisWeek, rateOf).map(({ worker, ...rest }) => ({ name: nameOf(worker), ...rest })),
  }
}

/** What came in, from the ledger of payments. Only a business without a single one is known by its invoices alone. */
function collectedByMonth({ payments, invoices }: Books): Map<string, number> {
  if (payments.length) return byMonth(payments, ({ paid_on, created_at }) => paid_on || created_at)
  const paid = invoices.map(({ amount_paid, paid_on }) => ({ amount: amount_paid, paid_on }))
  return byMonth(paid, ({ paid_on }) => paid_on)
}

/** Profit of each job that has any money in it, the best first. */
function marginsOf({ jobs, shifts, expenses, invoices }: Books, rateOf: (worker: string | null) => number) {
  const margins = new Map(jobs.map(({ id, name }) => [id, { name, invoiced: 0, margin: 0 }]))
  const book = (job: string | null, amount: number, invoiced = 0) => {
    const entry = margins.get(job ?? '')
    if (!entry) return
    entry.margin += amount
    entry.invoiced += invoiced
  }
  for (const shift of shifts) if (shift.clock_out) book(shift.job_id, -hoursOf(shift) * rateOf(shift.worker))
  for (const { job_id, amount } of expenses) book(job_id, -(Number(amount) || 0))
  for (const { job_id, amount } of invoices) book(job_id, Number(amount) || 0, Number(amount) || 0)
  return [...margins.values()]
    .filter(({ invoiced, margin }) => invoiced > 0 || margin !== 0)
    .sort((one, other) => other.margin - one.margin)
}

/** Hours above 8 and 12 a day by worker, with what they cost above the plain rate: an early warning ahead of payroll. */
function overtimeOf(shifts: Shift[], rateOf: (worker: string | null) => number) {
  const days = new Map<string, { worker: string; hours: number }>()
  for (const shift of shifts) {
    if (!shift.worker) continue
    const key = `${shift.worker} ${today10(new Date(shift.clock_in))}`
    const day = days.get(key) ?? { worker: shift.worker, hours: 0 }
    days.set(key, { ...day, hours: day.hours + hoursOf(shift) })
  }
  const workers = new Map<string, { worker: string; over: number; premium: number }>()
  for (const { worker, hours } of days.values()) {
    const { overtime, double } = splitDay(hours, { ot_enabled: true })
    const so = workers.get(worker) ?? { worker, over: 0, premium: 0 }
    const premium = (overtime * 0.5 + double) * rateOf(worker)
    workers.set(worker, { worker, over: so.over + overtime + double, premium: so.premium + premium })
  }
  return [...workers.values()].filter(({ over }) => over > 0.05).sort((one, other) => other.premium - one.premium)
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

const hoursOf = ({ clock_in, clock_out }: Shift) => hrs(clock_in, clock_out)
const amountOf = ({ amount }: { amount: number | null }) => Number(amount) || 0

function sum<Row>(rows: Row[], value: (row: Row) => number): number {
  return rows.reduce((total, row) => total + value(row), 0)
}
