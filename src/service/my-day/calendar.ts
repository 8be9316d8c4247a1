import { dayAfter } from '../../business/calendar'
import { daysBetween, weekdayOf } from '../../business/visits/dates'
import { isOpen, plannedVisits, visitAt } from '../../business/visits/planned'
import { today10 } from '../../core/format'
import { grouped } from '../../core/lists/grouped'
import { doneDays } from './agenda'
import type { Job } from './crew'
import type { Plan, Stop, Visit } from './route'

export interface Day {
  date: string
  /** `isOver`: that day of the job is done, and it goes on on another one. */
  jobs: (Job & { isOver?: boolean })[]
  visits: Stop[]
  count: number
  done: number
}

/** The first day of the month that lies so many months from this one, and of the month after it. */
export function monthAt(offset: number, today: string): { first: string; end: string } {
  const [year, month] = today.split('-').map(Number) as [number, number]
  const first = (months: number) => today10(new Date(year, month - 1 + months, 1))
  return { first: first(offset), end: first(offset + 1) }
}

/** The days before a month's first in its week, which begins on Monday. */
export const daysBefore = (first: string) => weekdayOf(first)

/** The days of a month with the person's work on each: what was done, what is planned, and what was left open. */
export function daysOf(
  { first, end }: { first: string; end: string },
  { jobs, plans, visits, person }: { jobs: Job[]; plans: Plan[]; visits: Visit[]; person: string },
  today: string,
): Day[] {
  const stops = [
    ...settledBefore(today, plans, visits),
    ...plannedVisits(plans, visits, daysBetween(today, end), today),
  ]
  const theirs = grouped(
    stops.filter(({ worker }) => worker === person),
    ({ day }) => day,
  )
  const planned = jobs.flatMap((job) => [job, ...doneDays(job)])
  const days: Day[] = []
  for (let date = first; date < end; date = dayAfter(date)) {
    const own = planned.filter(({ scheduled_date }) => scheduled_date === date)
    const visits = theirs.get(date) ?? []
    days.push({
      date,
      jobs: own,
      visits,
      count: own.length + visits.length,
      done:
        own.filter(({ work_done_at }) => work_done_at).length +
        visits.filter(({ record }) => record?.status === 'done').length,
    })
  }
  return days
}

function settledBefore(today: string, plans: Plan[], visits: Visit[]): Stop[] {
  const byId = new Map(plans.map((plan) => [plan.id, plan]))
  const settled = visits.flatMap((record) => {
    const plan = byId.get(record.schedule_id)
    return plan && !isOpen({ record }) ? visitAt(plan, record.visit_date, record) : []
  })
  return settled.filter(({ day }) => day < today)
}
