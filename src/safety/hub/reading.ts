/*
 * Gathers what the safety view needs to know about one business: its people by id and the time
 * entries clocked in since midnight. Views that ask at the same moment share one read. Jobs start
 * out empty, and withJobs adds those that a given set of records refers to.
 */
import { jobs } from '../../business/jobs/jobs'
import { people } from '../../business/people/people'
import { supa } from '../../core/client'
import { pageAll } from '../../core/reading'
import { type Firm, midnight, type Shift } from './firm'

const running = new Map<string, Promise<Firm>>()

/** The panels of the safety view open at once and ask only once. */
export function readFirm(business: string): Promise<Firm> {
  const known = running.get(business)
  if (known) return known
  // The entry goes once the read settles, also when it fails, so a later call asks afresh instead
  // of getting an old or failed answer.
  const reading = read(business).finally(() => running.delete(business))
  running.set(business, reading)
  return reading
}

async function read(business: string): Promise<Firm> {
  const [crew, today] = await Promise.all([
    people.all(business, ['id', 'full_name', 'business', 'email', 'trade', 'cert_expiry', 'active']),
    pageAll<Shift>((from, to) =>
      supa
        .from('time_entries')
        .select('worker, job_id')
        .eq('employer', business)
        .gte('clock_in', midnight().toISOString())
        .order('id')
        .range(from, to),
    ),
  ])
  return withJobs({ people: new Map(crew.map((person) => [person.id, person])), jobs: [], today }, today)
}

/** The same, knowing also the jobs that some records are about. */
export async function withJobs(firm: Firm, records: { job_id: string | null }[]): Promise<Firm> {
  const ids = records.map(({ job_id }) => job_id)
  // Builds a new object: the firm passed in keeps its own list of jobs.
  return { ...firm, jobs: [...firm.jobs, ...(await jobs.byId(ids, ['name', 'active']))] }
}
