import type { Break } from '../business/hours'
import { displayName } from '../core/format'
import type { Database } from '../core/tables'

type Tables = Database['public']['Tables']

export type Person = Tables['profiles']['Row']
export type Job = Pick<Tables['jobs']['Row'], 'id' | 'name' | 'lead_worker'>
export type Invite = Pick<Tables['worker_invites']['Row'], 'id' | 'email' | 'trade' | 'level' | 'pay_rate'>
export type Payment = Tables['worker_payments']['Row']
export type Shift = Pick<
  Tables['time_entries']['Row'],
  | 'id'
  | 'worker'
  | 'job_id'
  | 'clock_in'
  | 'clock_out'
  | 'in_lat'
  | 'in_lng'
  | 'geo_flag'
  | 'geo_distance'
  | 'injured'
  | 'hours_accurate'
  | 'breaks_taken'
  | 'flagged_review'
  | 'correction_notes'
  | 'note'
  | 'task_notes'
  | 'unsigned_at'
  | 'worker_added'
  | 'edited_at'
  | 'edited_by'
  | 'approved'
  | 'approved_by'
  | 'approved_at'
> & { breaks: Break[] | null }

/** What the team's views show, as the latest load read it. */
export interface Team {
  /** Crew and office people, archived ones included. */
  workers: Person[]
  activeWk: Person[]
  invites: Invite[]
  jobs: Job[]
  /** All shifts, the newest first. */
  allTes: Shift[]
  pays: Payment[]
  /** The warehouse role of those who also work there. */
  crewBy: Map<string, string>
  nameOf: Map<string, string>
  jobById: Map<string, Job>
  /** Hourly pay by person. */
  rateOf: Map<string, number>
}

export const nobody = teamOf([], [], [], [], [], new Map())

export function teamOf(
  workers: Person[],
  invites: Invite[],
  jobs: Job[],
  allTes: Shift[],
  pays: Payment[],
  crewBy: Team['crewBy'],
): Team {
  return {
    workers,
    activeWk: workers.filter(({ active }) => active),
    invites,
    jobs,
    allTes,
    pays,
    crewBy,
    nameOf: new Map(workers.map((person) => [person.id, displayName(person)])),
    jobById: new Map(jobs.map((job) => [job.id, job])),
    rateOf: new Map(workers.map(({ id, pay_rate }) => [id, Number(pay_rate) || 0])),
  }
}
