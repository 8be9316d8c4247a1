import { rightNow } from '../core/right-time'
import { dayAround, dayOf, type Instant, type Place, timeOf } from './calendar'

/** What a person's profile says about pay; any of it may be missing. */
export interface PayTerms {
  pay_cadence?: string | null
  pay_type?: string | null
  salary_amount?: number | string | null
  salary_basis?: string | null
  pay_rate?: number | string | null
}

/** Whose pay it is. */
export interface Paid extends PayTerms {
  hire_date?: string | null
  left_on?: string | null
  /** Terms that the database kept when they were changed, the oldest first, each with the day on which the next ones began. */
  earlier_pay?: unknown
  /** Other records that the business kept of the same person, whose hours keep their own terms. */
  other_pay?: unknown
}

/** As much of a shift as says which terms it is paid by. */
export interface Worked {
  clock_in?: Instant | null
  worker?: string | null
  /** The record that it was worked under, when that has become one with its worker's. */
  worked_as?: string | null
}

/**
 * Rules and terms of pay hold from a day on. What held before lies beside them, the oldest first, each with the day on which
 * the next began, and decides for good about what was worked then. The database goes by the same lists (`wf.pay_rules`,
 * `wf.hourly_costs`).
 */
export function heldAt<Kind extends object>(
  now: Kind,
  earlier: unknown,
  at: Instant | null | undefined,
  place?: Place | null,
): Kind {
  const before = (earlier ?? []) as (Kind & { until: string })[]
  if (!before.length || !at) return now
  const { day } = dayAround(timeOf(at), place)
  return before.find(({ until }) => day < until) ?? now
}

/** Somebody with the terms that hold now: what was agreed last may begin on a later day. */
export function termsNow<Person extends Paid>(person: Person, place?: Place | null, now = rightNow()): Person {
  return { ...person, ...heldAt<PayTerms>(person, person.earlier_pay, now.getTime(), place) }
}

/** The day on which what was agreed last begins, while that is still to come. */
export function plannedFrom({ earlier_pay }: Paid, place?: Place | null, now = rightNow()): string | undefined {
  const day = ((earlier_pay ?? []) as { until: string }[]).at(-1)?.until
  return day && day > dayOf(now, place) ? day : undefined
}

/** All records that pay of a person goes by, the one they have now first. */
export function recordsOf(person: Paid): Paid[] {
  return [person, ...((person.other_pay ?? []) as Paid[])]
}

export function recordOf(person: Paid, { worked_as, worker }: Worked): Paid {
  const others = (person.other_pay ?? []) as (Paid & { record: string })[]
  return others.find(({ record }) => record === (worked_as ?? worker)) ?? person
}

/** What was agreed with somebody on the day of a shift. */
export function termsOf(person: Paid, shift: Worked, place?: Place | null): PayTerms {
  const record = recordOf(person, shift)
  return heldAt<PayTerms>(record, record.earlier_pay, shift.clock_in, place)
}
