import { supa } from '../../core/client'
import { isOverdue } from '../clock/open-shift'
import { endAtLimit } from '../clock/refresh'
import { crew } from '../context'
import type { Shift } from '../shift'

const SHIFT =
  'id, worker, job_id, clock_in, clock_out, breaks, approved, flagged_review, injured, hours_accurate, breaks_taken, ' +
  'note, task_notes, correction_notes, unsigned_at, worker_added, in_lat, in_lng, geo_distance, geo_flag'
const MOST = 200

export interface CrewTime {
  /** The newest first, whatever job they were on. */
  shifts: Shift[]
  nameOf: Map<string, string>
}

/** The shifts of everybody on the crews that the person leads, or null when they can't be read. */
export async function readCrewTime(): Promise<CrewTime | null> {
  const jobs = crew.ledJobs.map(({ id }) => id)
  const [crews, people] = await Promise.all([
    supa.from('job_crew').select('worker').in('job_id', jobs),
    supa.rpc('crew_members', { p_job_ids: jobs }),
  ])
  if (crews.error) return null
  const nameOf = new Map<string, string>()
  for (const { id, full_name, business } of people.data ?? []) nameOf.set(id, full_name || business || 'Worker')
  // Nobody approves the own hours.
  const workers = new Set(crews.data.map(({ worker }) => worker).filter((id) => id !== crew.user.id))
  if (!workers.size) return { shifts: [], nameOf }
  const { data, error } = await supa
    .from('time_entries')
    .select(SHIFT)
    .in('worker', [...workers])
    .order('clock_in', { ascending: false })
    .limit(MOST)
  if (error) return null
  return { shifts: await Promise.all((data as unknown as Shift[]).map(endForgotten)), nameOf }
}

/** A shift that nobody ended ends at its limit, and waits for somebody to say when it really did. */
async function endForgotten(shift: Shift): Promise<Shift> {
  const forgotten = !shift.clock_out && isOverdue(shift, Date.now())
  return (forgotten && (await endAtLimit(shift))) || shift
}
