import { money2 } from '../core/money'
import { dayAfter, dayOf, instantOf, type Place } from './calendar'
import {
  cadenceOf,
  effHourly,
  firstClockIn,
  grossPay,
  isSalary,
  type PaidHours,
  type PayableShift,
  type PayRules,
  paidByShift,
  perPeriodPay,
  sumHours,
  totalHours,
} from './pay'
import { isWithin, type Period, periodFrom, periodsAccrued, shareOfFirst } from './pay-period'
import { type Paid, type PayTerms, recordOf, recordsOf, termsOf, type Worked } from './terms'

/** Terms of pay and the days that they hold for: from the first one on, until the day on which the next ones begin. */
interface Stretch {
  terms: PayTerms
  from?: string
  until?: string
}

type Hours = [PayableShift, PaidHours][]

/**
 * What somebody has earned since they came, each hour and each pay period by the terms of its time. A salary accrues whatever
 * the hours, from the day of hire or the first shift until the person left. `cost` is what the hours cost the business, as
 * `hourlyCost` says.
 */
export function earnedToDate(person: Paid, shifts: PayableShift[], rules?: PayRules | null, now = new Date()) {
  const paid = [...paidByShift(shifts, rules)]
  const today = dayOf(now, rules)
  const earned = recordsOf(person).map((record) => {
    const own = under(record, person, paid)
    const began = beginningOf(record, own, rules)
    // Who begins next month is owed the first period.
    const last = record.left_on ?? (began && began > today ? began : today)
    const stretches = stretchesOf(record, began)
    return wagesIn(stretches, own, rules) + salaryUntil(last, stretches, began, rules)
  })
  return {
    hours: sumHours(paid.map(([, hours]) => hours)),
    earned: money2(earned.reduce((sum, amount) => sum + amount, 0)),
    cost: paid.reduce((sum, [shift, hours]) => sum + totalHours(hours) * hourlyCost(person, shift, rules), 0),
  }
}

/**
 * What an hour of a shift cost the business: by the terms of its day, a salary spread over a full-time year. The database says
 * the same of whole jobs (`wf.hourly_costs`).
 */
export function hourlyCost(person: Paid | undefined, shift: Worked, place?: Place | null): number {
  return person ? effHourly(termsOf(person, shift, place)) : 0
}

/** What somebody gets for one pay period, and whether that is a salary, which is the same whatever the hours. */
export function earnedIn(
  period: Period,
  person: Paid,
  shifts: PayableShift[],
  rules?: PayRules | null,
): { amount: number; terms: PayTerms } {
  const paid = [...paidByShift(shifts, rules)].filter(([shift]) => isWithin(period, shift))
  const amounts = recordsOf(person).map((record) => {
    // Without a day of hire a salary has always been paid.
    const began = record.hire_date ?? LONG_AGO
    const stretches = stretchesOf(record, began)
    const until = (day: string) =>
      salaryUntil(record.left_on && record.left_on < day ? record.left_on : day, stretches, began, rules)
    const salary = until(period.lastDay) - until(dayAfter(period.firstDay, -1))
    return wagesIn(stretches, under(record, person, paid), rules) + salary
  })
  const { terms } = stretchesOf(person, person.hire_date ?? LONG_AGO).findLast(
    ({ from }) => !from || from <= period.firstDay,
  )!
  return { amount: money2(amounts.reduce((sum, amount) => sum + amount, 0)), terms }
}

/** A Monday that pay periods of two weeks begin on. */
const LONG_AGO = '2010-01-04'

/** The hours that were worked under one of a person's records. */
function under(record: Paid, person: Paid, paid: Hours): Hours {
  return person.other_pay ? paid.filter(([shift]) => recordOf(person, shift) === record) : paid
}

function beginningOf({ hire_date }: Paid, paid: Hours, place?: Place | null): string | undefined {
  const first = hire_date ? undefined : firstClockIn(paid.map(([shift]) => shift))
  return hire_date ?? (first === undefined ? undefined : dayOf(first, place))
}

/** An hour is worth what was agreed on its day. A salary goes by whole pay periods, so it begins and ends with one. */
function stretchesOf(person: Paid, began: string | undefined): Stretch[] {
  const earlier = (person.earlier_pay ?? []) as (PayTerms & { until: string })[]
  let from: string | undefined
  return [...earlier, person].map((terms, at) => {
    const changed = earlier[at]?.until
    if (!changed) return { terms, from }
    const next = earlier[at + 1] ?? person
    let until = changed
    if (isSalary(terms)) until = periodFrom(changed, cadenceOf(terms), from ?? began)
    else if (isSalary(next)) until = periodFrom(changed, cadenceOf(next))
    const stretch = { terms, from, until: from && until < from ? from : until }
    from = stretch.until
    return stretch
  })
}

function wagesIn(stretches: Stretch[], paid: Hours, place?: Place | null): number {
  return stretches.reduce(
    (sum, stretch) =>
      isSalary(stretch.terms) ? sum : sum + grossPay(hoursIn(stretch, paid, place), stretch.terms.pay_rate),
    0,
  )
}

function hoursIn({ from, until }: Stretch, paid: Hours, place?: Place | null): PaidHours {
  if (!from && !until) return sumHours(paid.map(([, hours]) => hours))
  const days = {
    from: from ? instantOf(from, place) : new Date(0),
    to: until ? new Date(instantOf(until, place).getTime() - 1) : new Date(8.64e15),
  }
  return sumHours(paid.flatMap(([shift, hours]) => (isWithin(days, shift) ? hours : [])))
}

/** The salary of all pay periods that have begun by a day. */
function salaryUntil(last: string, stretches: Stretch[], began: string | undefined, place?: Place | null): number {
  return stretches.reduce(
    (sum, stretch) =>
      isSalary(stretch.terms) ? sum + perPeriodPay(stretch.terms) * periodsIn(stretch, began, last, place) : sum,
    0,
  )
}

function periodsIn({ terms, from, until }: Stretch, began: string | undefined, last: string, place?: Place | null) {
  const start = from && !(began && began > from) ? from : began
  const end = until && until <= last ? dayAfter(until, -1) : last
  if (start && end < start) return 0
  const cadence = cadenceOf(terms)
  // Somebody paid by the half month until the 15th gets half of a first monthly salary.
  const missing = from && start === from ? 1 - shareOfFirst(from, cadence) : 0
  return periodsAccrued(start, cadence, place, instantOf(end, place)) - missing
}
