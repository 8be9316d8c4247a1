import { money2 } from '../core/money'
import { dayAfter, dayOf, type Instant, instantOf, type Place } from './calendar'
import {
  cadenceOf,
  effHourly,
  firstClockIn,
  grossPay,
  isSalary,
  type PaidHours,
  type PayableShift,
  type PayRules,
  type PayTerms,
  paidByShift,
  perPeriodPay,
  sumHours,
  totalHours,
} from './pay'
import { isWithin, type Period, periodFrom, periodsAccrued } from './pay-period'

/** Whose pay it is. */
export interface Paid extends PayTerms {
  hire_date?: string | null
  left_on?: string | null
  /** Terms that the database kept when they were changed, the oldest first, each with the day on which the next ones began. */
  earlier_pay?: unknown
}

/** Terms of pay and the days that they hold for: from the first one on, until the day on which the next ones begin. */
interface Stretch {
  terms: PayTerms
  from?: string
  until?: string
}

/**
 * What somebody has earned since they came, each hour and each pay period by the terms of its time. A salary accrues whatever
 * the hours, from the day of hire or the first shift until the person left. `cost` is what the hours cost the business, as
 * `hourlyCost` says.
 */
export function earnedToDate(person: Paid, shifts: PayableShift[], rules?: PayRules | null, now = new Date()) {
  const paid = [...paidByShift(shifts, rules)]
  const first = firstClockIn(shifts)
  const began = person.hire_date ?? (first === undefined ? undefined : dayOf(first, rules))
  const last = person.left_on ?? dayOf(now, rules)
  const parts = stretchesOf(person, began).map((stretch) => {
    const hours = hoursIn(stretch, paid, rules)
    const { terms } = stretch
    const earned = isSalary(terms)
      ? perPeriodPay(terms) * periodsIn(stretch, began, last, rules)
      : grossPay(hours, terms.pay_rate)
    return { hours, earned }
  })
  return {
    hours: sumHours(parts.map(({ hours }) => hours)),
    earned: money2(parts.reduce((sum, { earned }) => sum + earned, 0)),
    cost: paid.reduce((sum, [shift, hours]) => sum + totalHours(hours) * hourlyCost(person, shift.clock_in, rules), 0),
  }
}

/**
 * What an hour of somebody cost the business when it was worked: by the terms of its day, a salary spread over a full-time
 * year. The database says the same of whole jobs (`wf.hourly_costs`).
 */
export function hourlyCost(person: Paid | undefined, at?: Instant | null, place?: Place | null): number {
  const earlier = earlierTerms(person)
  // Most people's pay never changed.
  const day = earlier.length && at ? dayOf(at, place) : undefined
  return effHourly((day && earlier.find(({ until }) => day < until)) || person)
}

/** What somebody gets for one pay period, and whether that is a salary, which is the same whatever the hours. */
export function earnedIn(
  period: Period,
  person: Paid,
  shifts: PayableShift[],
  rules?: PayRules | null,
): { amount: number; terms: PayTerms } {
  const paid = [...paidByShift(shifts, rules)].filter(([shift]) => isWithin(period, shift))
  const stretches = stretchesOf(person, person.hire_date ?? undefined)
  const { terms } = stretches.findLast(({ from }) => !from || from <= period.firstDay)!
  const hourly = stretches.filter((stretch) => !isSalary(stretch.terms))
  const wages = hourly.reduce(
    (sum, stretch) => sum + grossPay(hoursIn(stretch, paid, rules), stretch.terms.pay_rate),
    0,
  )
  return { amount: money2(wages + (isSalary(terms) ? perPeriodPay(terms) : 0)), terms }
}

/** An hour is worth what was agreed on its day. A salary goes by whole pay periods, so it begins and ends with one. */
function stretchesOf(person: Paid, began: string | undefined): Stretch[] {
  const earlier = earlierTerms(person)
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

function earlierTerms(person: Paid | undefined) {
  return (person?.earlier_pay ?? []) as (PayTerms & { until: string })[]
}

function hoursIn({ from, until }: Stretch, paid: [PayableShift, PaidHours][], place?: Place | null): PaidHours {
  if (!from && !until) return sumHours(paid.map(([, hours]) => hours))
  const days = {
    from: from ? instantOf(from, place) : new Date(0),
    to: until ? new Date(instantOf(until, place).getTime() - 1) : new Date(8.64e15),
  }
  return sumHours(paid.flatMap(([shift, hours]) => (isWithin(days, shift) ? hours : [])))
}

function periodsIn({ terms, from, until }: Stretch, began: string | undefined, last: string, place?: Place | null) {
  const start = from && !(began && began > from) ? from : began
  const end = until && until <= last ? dayAfter(until, -1) : last
  if ((from || until) && start && end < start) return 0
  return periodsAccrued(start, cadenceOf(terms), place, instantOf(end, place))
}
