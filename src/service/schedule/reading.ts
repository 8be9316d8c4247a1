import { undatedJobs } from '../../business/jobs/planned'
import { type Person, readPeople } from '../../business/people/people'
import { todayAt } from '../../business/settings'
import { type PlannedVisit, plannedVisits } from '../../business/visits/planned'
import { supa } from '../../core/client'
import { pageAll } from '../../core/reading'
import type { Database } from '../../core/tables'
import { type Plan, readPlans, type Visit } from '../visits/plans'
import { type Booking, parseBooking } from './bookings'
import { doubleBooked } from './times'

export type StoredJob = Database['public']['Tables']['jobs']['Row']

/** A job as the board shows it. What isn't set is missing. */
export type Job = Pick<StoredJob, 'id' | 'name'> &
  Partial<StoredJob> & {
    /** It is a day of this job, which was done before the job came to the day where it is now. */
    job_id?: string
    /** Whether the crew's report says what was done. */
    reported?: boolean
    /** The number of the invoice for it. */
    invoice?: string
    /** Whether it is a visit of one day, which can be called off whole. */
    single?: boolean
  }

/** What happened to a planned visit, without what only its record shows. */
export type Mark = Pick<Visit, 'id' | 'schedule_id' | 'visit_date' | 'status'> &
  Partial<Visit> & {
    pictured?: boolean
  }
export type PlanVisit = PlannedVisit<Plan, Mark>

export interface Schedule {
  business: string
  today: string
  people: Person[]
  /** From today on, and before them those of earlier days that are still to be done. */
  jobs: Job[]
  /** Visits of earlier days that are done and that no invoice names, the newest first. */
  unbilled: Job[]
  undated: Job[]
  bookings: Booking[]
  plans: Plan[]
  marks: Mark[]
  visits: PlanVisit[]
  /** Days ahead up to which `visits` reach. */
  ahead: number
  doubleBooked: Set<string>
}

const FEWEST_DAYS = 62
const MOST_UNDATED = 20

export async function readSchedule(business: string): Promise<Schedule> {
  const today = todayAt(business)
  const [people, { jobs: dated, visits: marks }, undated, bookings, plans] = await Promise.all([
    readPeople(business),
    readDays(business, today),
    readUndated(business),
    readBookings(business),
    readPlans(business),
  ])
  const isDone = ({ scheduled_date, work_done_at }: Job) => Boolean(work_done_at) && scheduled_date! < today
  const jobs = dated.filter((job) => !isDone(job))
  const unbilled = dated.filter(isDone).reverse()
  const clashing = doubleBooked(jobs.filter(({ scheduled_date }) => scheduled_date! >= today))
  const schedule = { business, today, people, jobs, unbilled, undated, bookings, plans, marks, doubleBooked: clashing }
  return { ...schedule, visits: visitsOf(schedule, FEWEST_DAYS), ahead: FEWEST_DAYS }
}

/** Works out planned visits for so many days ahead, unless they are known. */
export function lookAhead(schedule: Schedule, days: number): void {
  if (days > schedule.ahead) Object.assign(schedule, { ahead: days, visits: visitsOf(schedule, days) })
}

const visitsOf = ({ plans, marks, today }: Pick<Schedule, 'plans' | 'marks' | 'today'>, ahead: number) =>
  plannedVisits(plans, marks, ahead, today)

/** The dated jobs from one day to another and what happened to planned visits. Without an end: all ahead, and what was left open or unbilled. */
export async function readDays(business: string, from: string, to: string | null = null) {
  const { data, error } = await supa.rpc('schedule_between', { p_business: business, p_from: from, p_to: to })
  if (error) throw new Error(error.message)
  const { jobs, days, visits } = data as { jobs: Job[]; days: Job[]; visits: Mark[] }
  return { jobs: [...jobs, ...days], visits }
}

async function readUndated(business: string): Promise<Job[]> {
  const jobs = await undatedJobs(business, MOST_UNDATED)
  return jobs.map((job) => ({ ...job, single: Boolean(job.visit_no) && !job.status }))
}

async function readBookings(business: string): Promise<Booking[]> {
  const requests = await pageAll((from, to) => supa.rpc('open_bookings', { p_owner: business }).range(from, to))
  return requests.map(parseBooking)
}

/** A job as it is stored now. */
export async function readJob(id: string): Promise<StoredJob> {
  const { data, error } = await supa.from('jobs').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (!data) throw new Error('this job has been deleted. Reload the page.')
  return data
}
