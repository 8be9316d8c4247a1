import { thisWeek } from '../../business/pay-period'
import { supa } from '../../core/client'
import { portions } from '../../core/reading'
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

const SHIFT =
  'id, worker, job_id, clock_in, clock_out, breaks, approved, flagged_review, injured, hours_accurate, breaks_taken, ' +
  'note, task_notes, correction_notes, unsigned_at, worker_added, in_lat, in_lng, geo_distance, geo_flag'
const TASK =
  'id, job_id, worker, title, priority, status, due_date, origin, created_at, done_at, completed_at, reviewed_at'
const SHIFTS = 200
const TASKS = 300
const LOGS = 80

/** Reads it whole, or fails: a list that is missing would pass for one that is empty. */
export async function readCrew(): Promise<Crew> {
  const jobs = crew.ledJobs.map(({ id }) => id)
  const newest = { ascending: false }
  const [places, people, docs, punchItems, changes, logs, requests] = await Promise.all([
    ofJobs<{ job_id: string; worker: string }>((some) =>
      supa.from('job_crew').select('job_id, worker').in('job_id', some).order('id'),
    ),
    rows<Member>(supa.rpc('crew_members', { p_job_ids: jobs })),
    ofJobs<Doc>((some) =>
      supa
        .from('project_docs')
        .select('id, job_id, kind, title, note, file_path, file_name')
        .in('job_id', some)
        .order('created_at', newest),
    ),
    ofJobs<PunchItem>((some) =>
      supa
        .from('punch_items')
        .select('id, job_id, title, status, done_at, reviewed_at')
        .in('job_id', some)
        .order('created_at', newest),
    ),
    ofJobs<ChangeRequest>((some) =>
      supa
        .from('change_orders')
        .select('id, job_id, title, status, work_stalled')
        .in('job_id', some)
        .order('created_at', newest),
    ),
    ofJobs<SiteLog>((some) =>
      supa
        .from('site_logs')
        .select('id, job_id, log_date, weather, work_done, material_delay, safety_incident, source')
        .in('job_id', some)
        .order('log_date', newest)
        .limit(LOGS),
    ),
    ofJobs<Task>((some) =>
      supa
        .from('worker_tasks')
        .select('*')
        .in('job_id', some)
        .eq('status', 'triage')
        .eq('origin', 'client')
        .order('created_at', newest),
    ),
  ])
  const workers = [...new Set(places.map(({ worker }) => worker))]
  const [shifts, tasks] = await Promise.all([
    readShifts(workers),
    rows<Task>(supa.from('worker_tasks').select(TASK).in('worker', workers).order('created_at', newest).limit(TASKS)),
  ])
  return {
    people: new Map(people.map((person) => [person.id, person])),
    onJob: new Map(jobs.map((job) => [job, places.flatMap(({ job_id, worker }) => (job_id === job ? worker : []))])),
    shifts: await Promise.all(shifts.map(endForgotten)),
    tasks,
    requests: requests.sort((one, other) => other.created_at.localeCompare(one.created_at)),
    punchItems,
    docs,
    changes,
    logs,
  }
}

/** The newest, and at least those of this week, whose hours are added up. */
async function readShifts(workers: string[]): Promise<Shift[]> {
  const monday = thisWeek(crew.lunchCfg).from.getTime()
  const shifts: Shift[] = []
  while (true) {
    const more = await rows<Shift>(
      supa
        .from('time_entries')
        .select(SHIFT)
        .in('worker', workers)
        .order('clock_in', { ascending: false })
        .order('id')
        .range(shifts.length, shifts.length + SHIFTS - 1),
    )
    shifts.push(...more)
    if (more.length < SHIFTS || Date.parse(more.at(-1)!.clock_in) < monday) return shifts
  }
}

type Answer = PromiseLike<{ data: unknown; error: { message: string } | null }>

/** Where people work in visits, each of them is a job, and a lead has hundreds. */
async function ofJobs<Row>(read: (some: string[]) => Answer): Promise<Row[]> {
  const jobs = portions(crew.ledJobs.map(({ id }) => id))
  return (await Promise.all(jobs.map((some) => rows<Row>(read(some))))).flat()
}

async function rows<Row>(read: Answer): Promise<Row[]> {
  const { data, error } = await read
  if (error) throw new Error(error.message)
  return data as Row[]
}

/** A shift that nobody ended ends at its limit, and waits for somebody to say when it really did. */
async function endForgotten(shift: Shift): Promise<Shift> {
  const isOther = shift.worker !== crew.user.id
  const forgotten = isOther && !shift.clock_out && isOverdue(shift, rightNow().getTime())
  return (forgotten && (await endAtLimit(shift))) || shift
}
