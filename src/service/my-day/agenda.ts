import { dayAfter } from '../../business/calendar'
import { agendaSort } from '../../business/route'
import { grouped } from '../../core/lists/grouped'
import { rightNow } from '../../core/right-time'
import type { Job, Task } from './crew'

const DAYS_AHEAD = 7
/** How long a finished visit stays in sight, so that its report can be completed. */
const ADJUSTABLE = 3 * 86_400_000

export type Entry = { start?: string | null; job: Job } | { start?: undefined; task: Task }

export interface Agenda {
  /** What was planned for an earlier day and is neither done nor called off: nobody loses sight of it at midnight. */
  left: { day: string; entries: Entry[] }[]
  today: Entry[]
  ahead: { day: string; entries: Entry[] }[]
  finished: (Job & { isOver?: true })[]
  /** Building sites and other work without a day of its own. */
  sites: Job[]
}

/** Where somebody has to be today and in the days ahead, in the order of the day. */
export function agendaOf(jobs: Job[], tasks: Task[], today: string, now = rightNow()): Agenda {
  const open = tasks.filter(({ status }) => status !== 'done')
  const on = (day: string) =>
    agendaSort<Entry>([
      ...jobs.filter((job) => job.scheduled_date === day).map((job) => ({ start: job.scheduled_start_time, job })),
      ...open.filter(({ due_date }) => due_date === day).map((task) => ({ task })),
    ])
  const ahead = Array.from({ length: DAYS_AHEAD }, (_, index) => dayAfter(today, index + 1))
  const late = [
    ...jobs.filter((job) => isLeft(job, today)).map((job) => ({ day: job.scheduled_date!, entry: { job } })),
    ...open
      .filter(({ due_date }) => due_date && due_date < today)
      .map((task) => ({ day: task.due_date!, entry: { task } })),
  ]
  const daysLate = grouped(late, ({ day }) => day)
  return {
    left: [...daysLate.keys()].sort().map((day) => ({ day, entries: daysLate.get(day)!.map(({ entry }) => entry) })),
    today: on(today),
    ahead: ahead.map((day) => ({ day, entries: on(day) })).filter(({ entries }) => entries.length > 0),
    finished: [
      ...jobs.filter(({ scheduled_date: day }) => day && day < today),
      // Of work that goes on on another day.
      ...jobs.flatMap(doneDays),
      // The end of such a day may have been forgotten: its report says it.
    ].filter((job) => (job.work_done_at ? now.getTime() - Date.parse(job.work_done_at) < ADJUSTABLE : 'isOver' in job)),
    sites: jobs.filter(({ scheduled_date }) => !scheduled_date),
  }
}

/** The days before the one for which a job is planned now, each as the job was then. */
export function doneDays(job: Job): (Job & { isOver: true })[] {
  return (job.days ?? []).map((day) => ({ ...job, ...day, scheduled_start_time: null, isOver: true }))
}

/** Whether a job of an earlier day is still to be done. */
export function isLeft({ scheduled_date: day, work_done_at, settled }: Job, today: string): boolean {
  return Boolean(day && day < today) && !work_done_at && !settled
}

/** The job that somebody is at, or else the next one of today. */
export function nextJob({ left, today, ahead }: Agenda): Job | undefined {
  const jobsIn = (entries: Entry[]) => entries.flatMap((entry) => ('job' in entry ? entry.job : []))
  const ofToday = jobsIn(today)
  const begun = [...ofToday, ...jobsIn([...left, ...ahead].flatMap(({ entries }) => entries))].find((job) =>
    ['en route', 'on site'].includes(stageOf(job)),
  )
  return begun ?? ofToday.find((job) => stageOf(job) === 'planned')
}

/** Each stage has its time; the latest one holds. */
export function stageOf({ work_done_at, arrived_at, en_route_at }: Job): 'done' | 'on site' | 'en route' | 'planned' {
  return work_done_at ? 'done' : arrived_at ? 'on site' : en_route_at ? 'en route' : 'planned'
}

/** What was noted on arrival alone is no report of the work. */
export function isReported({ report_at, report }: Job): boolean {
  return Boolean(report_at && (report?.notes || report?.materials))
}
