import { invMoney, money } from '../core/format'
import { money2 } from '../core/money'
import { timeOf } from './calendar'
import { hoursSoFar, type LunchRule, netHoursByDay, type Shift } from './hours'
import { isWithin, type Period } from './pay-period'
import { heldAt, type PayTerms, type Worked } from './terms'

export type Cadence = 'weekly' | 'biweekly' | 'semimonthly' | 'monthly'

const PERIODS_A_YEAR: Record<Cadence, number> = { weekly: 52, biweekly: 26, semimonthly: 24, monthly: 12 }
const HOURS_A_YEAR = 2080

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

/** The employer's settings that decide which hours count and for how much. */
export interface PayRules extends LunchRule {
  ot_enabled?: boolean | null
  ot_daily_reg?: number | null
  ot_daily_double?: number | null
}

export interface PayableShift extends Shift, Pick<Worked, 'worker' | 'worked_as'> {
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

const NO_HOURS: PaidHours = { regular: 0, overtime: 0, double: 0 }
const KINDS = ['regular', 'overtime', 'double'] as const

/** A shift that somebody added for themselves counts once the office has approved it. */
export function isAccepted({ worker_added, approved }: Pick<PayableShift, 'worker_added' | 'approved'>): boolean {
  return !worker_added || Boolean(approved)
}

/**
 * The paid hours of one person's closed shifts, or of those that began in a period. Overtime is a matter of the whole
 * day, however many shifts it had, so all shifts are given for a period too: the sums of its parts are that of the whole.
 */
export function paidHours(shifts: PayableShift[], rules?: PayRules | null, period?: Pick<Period, 'from' | 'to'>) {
  const paid = [...paidByShift(shifts, rules)]
  return sumHours(paid.flatMap(([shift, hours]) => (!period || isWithin(period, shift) ? hours : [])))
}

/**
 * What each shift is paid as, by the shift. Overtime falls on the hours that came last in somebody's day.
 * Open shifts and those that nobody has accepted are worth nothing yet. Of several records that the office keeps of somebody each has
 * its own days, as it pays them.
 */
export function paidByShift<Kind extends PayableShift>(shifts: Kind[], rules?: PayRules | null): Map<Kind, PaidHours> {
  const before: Record<string, number> = {}
  const inOrder = shifts
    .map((shift) => ({ shift, began: timeOf(shift.clock_in) }))
    .sort((one, other) => one.began - other.began)
  return new Map(
    inOrder.map(({ shift }) => {
      const paid = { ...NO_HOURS }
      const overtime = overtimeRule(shift, rules)
      const days = isAccepted(shift) ? netHoursByDay(shift, rules) : {}
      for (const day of Object.keys(days)) {
        const own = `${shift.worker} ${day}`
        const worked = before[own] ?? 0
        before[own] = worked + days[day]!
        const [sum, earlier] = [splitDay(before[own], overtime), splitDay(worked, overtime)]
        for (const kind of KINDS) paid[kind] += sum[kind] - earlier[kind]
      }
      return [shift, paid]
    }),
  )
}

/** The rules of overtime that held on the day of a shift. They are the same for everybody. */
export function overtimeRule({ clock_in }: Worked, rules?: PayRules | null): PayRules | null | undefined {
  return rules && heldAt(rules, rules.earlier_rules, clock_in, rules)
}

/** Shifts or payments by whose they are. */
export function byWorker<Row extends Pick<Worked, 'worker'>>(rows: Row[]): Map<string, Row[]> {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const group = groups.get(row.worker ?? '')
    if (group) group.push(row)
    else groups.set(row.worker ?? '', [row])
  }
  return groups
}

/**
 * What shifts add up to: paid hours, and those of a running shift so far. A shift that somebody added for themselves
 * adds nothing before it is approved. Every sum of hours that isn't split for overtime is made here.
 */
export function hoursOf(shifts: PayableShift[], rules?: PayRules | null, now = new Date()): number {
  return shifts.filter(isAccepted).reduce((sum, shift) => sum + hoursSoFar(shift, rules, now), 0)
}

/** The same for the shifts that began in a period. */
export function hoursIn(
  period: Pick<Period, 'from' | 'to'>,
  shifts: PayableShift[],
  rules?: PayRules | null,
  now = new Date(),
): number {
  return hoursOf(
    shifts.filter((shift) => isWithin(period, shift)),
    rules,
    now,
  )
}

export function sumHours(parts: PaidHours[]): PaidHours {
  const sum = { ...NO_HOURS }
  for (const part of parts) for (const kind of KINDS) sum[kind] += part[kind]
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

/** Hours of the past may contain overtime though the business doesn't work it out any more. */
export function hasOvertime({ overtime, double }: PaidHours): boolean {
  return overtime + double > 0
}

export function totalHours({ regular, overtime, double }: PaidHours): number {
  return regular + overtime + double
}

/** What the hours earn. It is rounded once, with all that somebody gets. */
export function grossPay({ regular, overtime, double }: PaidHours, rate: number | string | null | undefined): number {
  return (regular + overtime * 1.5 + double * 2) * (Number(rate) || 0)
}

/** When somebody first worked, in whatever order the shifts come. */
export function firstClockIn(shifts: PayableShift[]): number | undefined {
  const times = shifts.flatMap(({ clock_in }) => timeOf(clock_in) || [])
  return times.length ? times.reduce((first, time) => Math.min(first, time)) : undefined
}

interface Payment {
  amount: number
  /** What was taken off what the person had earned, and counts as settled; below 0 what was added. */
  deducted?: number | null
  voided?: boolean | null
  return_confirmed_at?: string | null
}

/** Why a payment counts nothing, though it stays on record. */
export function whyVoid({ voided, return_confirmed_at }: Omit<Payment, 'amount'>): 'voided' | 'returned' | undefined {
  return voided ? 'voided' : return_confirmed_at ? 'returned' : undefined
}

/** What somebody was paid, and what was taken off before. */
export function paidToDate(payments: Payment[]): { paid: number; deducted: number } {
  const kept = payments.filter((payment) => !whyVoid(payment))
  const total = (part: 'amount' | 'deducted') =>
    money2(kept.reduce((sum, payment) => sum + Number(payment[part] ?? 0), 0))
  return { paid: total('amount'), deducted: total('deducted') }
}

/** "Deducted", "$240.00" as papers and lists say it. */
export function deduction(deducted: number): [label: string, amount: string] {
  return [deducted < 0 ? 'Added' : 'Deducted', money(Math.abs(deducted))]
}

/** "$32.50/hr", of a salary "$4,000.00/month"; empty where nothing is agreed. */
export function rateOf(person: PayTerms): string {
  const { pay_rate, salary_amount, salary_basis } = person
  if (isSalary(person)) return `${money(salary_amount)}/${salary_basis?.toLowerCase() === 'annual' ? 'year' : 'month'}`
  return Number(pay_rate) > 0 ? `${invMoney(pay_rate)}/hr` : ''
}

/** A payment's number on its papers: always the same, and stored nowhere. */
export function payRef(payment: string | null | undefined): string {
  return `PAY-${(payment ?? '').replaceAll('-', '').slice(0, 8).toUpperCase()}`
}
