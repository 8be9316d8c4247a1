import { crewView } from '../../business/crew-views'
import { rightNow } from '../../core/right-time'
import type { Database } from '../../core/tables'
import { isOverdue } from '../clock/open-shift'
import { endAtLimit } from '../clock/refresh'
import { crew } from '../context'
import type { Shift } from '../shift'

type Tables = Database['public']['Tables']
export type Task = Tables['worker_tasks']['Row']
export type PunchItem = Tables['punch_items']['Row']
export type ChangeRequest = Pick<Tables['change_orders']['Row'], 'id' | 'job_id' | 'title' | 'status' | 'work_stalled'>
export type SiteLog = Pick<
  Tables['site_logs']['Row'],
  'id' | 'job_id' | 'log_date' | 'weather' | 'work_done' | 'material_delay' | 'safety_incident' | 'source'
>
export type Doc = Pick<
  Tables['project_docs']['Row'],
  'id' | 'job_id' | 'kind' | 'title' | 'note' | 'file_path' | 'file_name'
>
type Member = Pick<Tables['profiles']['Row'], 'id' | 'full_name' | 'business' | 'trade' | 'level'>

/** What the views of a crew lead show. */
export interface Crew {
  people: Map<string, Member>
  /** Who is on each of the jobs that the person leads. */
  onJob: Map<string, string[]>
  /** The newest first, whatever job they were on, and the person's own among them. */
  shifts: Shift[]
  /** Of everybody on the crews, whoever gave them. */
  tasks: Task[]
  /** What customers asked for and nobody has been sent to. */
  requests: Task[]
  punchItems: PunchItem[]
  docs: Doc[]
  changes: ChangeRequest[]
  logs: SiteLog[]
}

/** The same as the backend lists it. */
interface Listed extends Omit<Crew, 'people' | 'onJob'> {
  places: { job_id: string; worker: string }[]
  people: Member[]
}

/** Reads it whole, or fails: a list that is missing would pass for one that is empty. */
export async function readCrew(): Promise<Crew> {
  // The office may have given them another job to lead, or closed one.
  const [{ places, people, ...lists }] = await Promise.all([crewView<Listed>('led'), crew.learn()])
  return {
    ...lists,
    people: new Map(people.map((person) => [person.id, person])),
    onJob: new Map(
      crew.ledJobs.map(({ id }) => [id, places.flatMap(({ job_id, worker }) => (job_id === id ? worker : []))]),
    ),
    shifts: await Promise.all(lists.shifts.map(endForgotten)),
  }
}

/** A shift that nobody ended ends at its limit, and waits for somebody to say when it really did. */
async function endForgotten(shift: Shift): Promise<Shift> {
  const isOther = shift.worker !== crew.user.id
  const forgotten = isOther && !shift.clock_out && isOverdue(shift, rightNow().getTime())
  return (forgotten && (await endAtLimit(shift))) || shift
}
