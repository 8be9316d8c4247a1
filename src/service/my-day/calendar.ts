import { dayAfter } from '../../business/calendar'
import { type Rhythm, upcomingVisits, weekdayOf } from '../../business/visits/dates'
import { today10 } from '../../core/format'
import type { Job } from './crew'

/** As far ahead as the visits of a service plan are shown. */
const DAYS_AHEAD = 45

export interface Plan extends Rhythm {
  id: string
  title?: string | null
  customer_name?: string | null
}

export interface Visit {
  schedule_id: string
  visit_date: string
  status: string | null
}

export interface Day {
  date: string
  jobs: Job[]
  /** What became of visits of service plans, and the plans that have one still to come. */
  visits: { visit: Visit; plan: Plan | undefined }[]
  expected: Plan[]
  count: number
  done: number
}

/** The first day of the month that lies so many months from this one, and of the month after it. */
export function monthAt(offset: number, now = new Date()): { first: string; end: string } {
  const first = (months: number) => today10(new Date(now.getFullYear(), now.getMonth() + months, 1))
  return { first: first(offset), end: first(offset + 1) }
}

/** The days before a month's first in its week, which begins on Monday. */
export const daysBefore = (first: string) => weekdayOf(first)

/** The days of a month with the person's work on each. A past visit that nobody recorded isn't counted. */
export function daysOf(
  { first, end }: { first: string; end: string },
  { jobs, plans, visits }: { jobs: Job[]; plans: Plan[]; visits: Visit[] },
  today = today10(),
): Day[] {
  const coming = plans.map((plan) => ({ plan, dates: new Set(upcomingVisits(plan, DAYS_AHEAD, today)) }))
  const days: Day[] = []
  for (let date = first; date < end; date = dayAfter(date)) {
    const own = jobs.filter(({ scheduled_date }) => scheduled_date === date)
    const happened = visits
      .filter(({ visit_date }) => visit_date === date)
      .map((visit) => ({ visit, plan: plans.find(({ id }) => id === visit.schedule_id) }))
    const expected = coming.filter(({ dates }) => dates.has(date)).map(({ plan }) => plan)
    days.push({
      date,
      jobs: own,
      visits: happened,
      expected: expected.filter((plan) => !happened.some((one) => one.plan === plan)),
      count: own.length + (happened.length || expected.length),
      done:
        own.filter(({ work_done_at }) => work_done_at).length +
        happened.filter(({ visit }) => visit.status === 'done').length,
    })
  }
  return days
}
