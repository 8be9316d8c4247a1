import { readDate } from '../core/format'
import { money2 } from '../core/money'
import { type LunchRule, netHoursByDay, type Shift } from './hours'

export type Cadence = 'weekly' | 'biweekly' | 'semimonthly' | 'monthly'

/** What a person's profile says about pay; any of it may be missing. */
export interface PayTerms {
  pay_cadence?: string | null
  pay_type?: string | null
  salary_amount?: number | string | null
  salary_basis?: string | null
  pay_rate?: number | string | null
}

const PERIODS_A_YEAR: Record<Cadence, number> = { weekly: 52, biweekly: 26, semimonthly: 24, monthly: 12 }
const HOURS_A_YEAR = 2080
const DAY = 86_400_000
/** A Monday that a biweekly period begins on. */
const ANCHOR = Date.UTC(2024, 0, 1)

export function cadenceOf(person?: PayTerms | null): Cadence {
  const named = String(person?.pay_cadence ?? '').toLowerCase()
  return Object.hasOwn(PERIODS_A_YEAR, named) ? (named as Cadence) : 'weekly'
}

export function isSalary(person?: PayTerms | null): boolean {
  return String(person?.pay_type ?? '').toLowerCase() === 'salary' && Number(person?.salary_amount) > 0
}

export function annualPay(person?: PayTerms | null): number {
  const amount = Number(person?.salary_amount)
  if (!(amount > 0)) return 0
  return String(person?.salary_basis ?? '').toLowerCase() === 'annual' ? amount : amount * 12
}

export function perPeriodPay(person?: PayTerms | null): number {
  return money2(annualPay(person) / PERIODS_A_YEAR[cadenceOf(person)])
}

/** What an hour of this person costs: a salary is spread over a full-time year. */
export function effHourly(person?: PayTerms | null): number {
  return isSalary(person) ? money2(annualPay(person) / HOURS_A_YEAR) : Number(person?.pay_rate) || 0
}

/** How many pay periods have begun since somebody started, the current one included. */
export function periodsAccrued(start: string | null | undefined, cadence: string, now = new Date()): number {
  const from = readDate(start)
  if (!from) return 1
  const months = (now.getFullYear() - from.getFullYear()) * 12 + now.getMonth() - from.getMonth()
  if (cadence === 'monthly') return Math.max(1, months + 1)
  if (cadence === 'semimonthly') return Math.max(1, 2 * months + half(now) - half(from) + 1)
  const days = Math.floor((now.getTime() - from.getTime()) / DAY)
  return Math.max(1, Math.floor(days / (cadence === 'biweekly' ? 14 : 7)) + 1)
}

/** The current or the previous pay period, from the first moment of its first day to the last of its last. */
export function payPeriodRange(cadence: string, which?: string, now = new Date()): { from: Date; to: Date } {
  const offset = which === 'last' ? -1 : 0
  const next = periodStart(cadence, offset + 1, now)
  return { from: periodStart(cadence, offset, now), to: new Date(next.getTime() - 1) }
}

/** Monday at midnight. */
export function weekStart(now = new Date()): Date {
  return periodStart('weekly', 0, now)
}

/** The first day of the period that lies so many periods from the current one. */
function periodStart(cadence: string, offset: number, now: Date): Date {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()]
  if (cadence === 'monthly') return new Date(year, month + offset, 1)
  if (cadence === 'semimonthly') {
    const halves = month * 2 + half(now) + offset
    return new Date(year, Math.floor(halves / 2), halves % 2 ? 16 : 1)
  }
  const monday = day - ((now.getDay() + 6) % 7)
  if (cadence !== 'biweekly') return new Date(year, month, monday + 7 * offset)
  // Counted in days of the calendar, which daylight saving doesn't shorten.
  const weeks = (Date.UTC(year, month, monday) - ANCHOR) / (7 * DAY)
  return new Date(year, month, monday - (weeks % 2 ? 7 : 0) + 14 * offset)
}

/** The employer's settings that decide which hours count and for how much. */
export interface PayRules extends LunchRule {
  ot_enabled?: boolean | null
  ot_daily_reg?: number | null
  ot_daily_double?: number | null
}

export interface PayableShift extends Shift {
  approved?: boolean | null
  /** Added by the crew member afterwards, not punched. */
  worker_added?: boolean | null
}

/** Hours by what they are paid: once, one and a half times, twice. */
export interface PaidHours {
  regular: number
  overtime: number
  double: number
}

/** A shift that somebody added for themselves counts once the office has approved it. */
export function isAccepted({ worker_added, approved }: Pick<PayableShift, 'worker_added' | 'approved'>): boolean {
  return !worker_added || Boolean(approved)
}

/** The paid hours of one person's closed shifts. Overtime is a matter of the whole day, however many shifts it had. */
export function paidHours(shifts: PayableShift[], rules?: PayRules | null): PaidHours {
  const days: Record<string, number> = {}
  for (const shift of shifts.filter(isAccepted)) {
    for (const [day, hours] of Object.entries(netHoursByDay(shift, rules))) days[day] = (days[day] ?? 0) + hours
  }
  const sum: PaidHours = { regular: 0, overtime: 0, double: 0 }
  for (const hours of Object.values(days)) {
    const day = splitDay(hours, rules)
    for (const kind of ['regular', 'overtime', 'double'] as const) sum[kind] += day[kind]
  }
  return sum
}

export function splitDay(hours: number, rules?: PayRules | null): PaidHours {
  if (!rules?.ot_enabled) return { regular: hours, overtime: 0, double: 0 }
  const limit = limitOr(8, rules.ot_daily_reg)
  const doubleFrom = Math.max(limit, limitOr(12, rules.ot_daily_double))
  return {
    regular: Math.min(hours, limit),
    overtime: Math.max(0, Math.min(hours, doubleFrom) - limit),
    double: Math.max(0, hours - doubleFrom),
  }
}

/** Nobody means that a day begins with overtime by leaving a limit at 0. */
function limitOr(usual: number, limit?: number | null): number {
  return Number(limit) > 0 ? Number(limit) : usual
}

export function totalHours({ regular, overtime, double }: PaidHours): number {
  return regular + overtime + double
}

/** What the hours earn, rounded once. */
export function grossPay({ regular, overtime, double }: PaidHours, rate: number | string | null | undefined): number {
  return money2((regular + overtime * 1.5 + double * 2) * (Number(rate) || 0))
}

/** What somebody gets for the hours of one pay period. A salary is the same whatever they are. */
export function periodPay(person: PayTerms, hours: PaidHours): number {
  return isSalary(person) ? perPeriodPay(person) : grossPay(hours, person.pay_rate)
}

/** What somebody has earned since they came. A salary accrues whatever the hours, from the day of hire or the first shift. */
export function earnedToDate(
  person: PayTerms & { hire_date?: string | null },
  hours: PaidHours,
  firstShift?: string | null,
): number {
  if (!isSalary(person)) return grossPay(hours, person.pay_rate)
  return money2(perPeriodPay(person) * periodsAccrued(person.hire_date ?? firstShift, cadenceOf(person)))
}

/** What somebody was paid. A voided payment stays on record and counts nothing. */
export function paidToDate(payments: { amount: number; voided: boolean }[]): number {
  return money2(payments.reduce((sum, { amount, voided }) => sum + (voided ? 0 : Number(amount)), 0))
}

function half(date: Date): number {
  return date.getDate() >= 16 ? 1 : 0
}

/** "$32.50/hr"; empty where no rate is known. */
export function hourly(rate: number | string | null | undefined): string {
  return Number(rate) > 0 ? `$${Number(rate).toFixed(2)}/hr` : ''
}

/** A payment's number on its papers: always the same, and stored nowhere. */
export function payRef(payment: string | null | undefined): string {
  return `PAY-${(payment ?? '').replaceAll('-', '').slice(0, 8).toUpperCase()}`
}
