import { namesOf } from '../people/names'
import { jobLabel, jobs } from './jobs'

/** What jobs are called, by their ids. Those that can't be read are missing. */
export async function jobNamesOf(ids: (string | null | undefined)[]): Promise<Map<string, string>> {
  const found = await jobs.byId(ids, ['name', 'customer_name']).catch(() => [])
  return new Map(found.map((job) => [job.id, jobLabel(job)!]))
}

/** The names around records that somebody made for a job. */
export async function namesAround(records: { job_id: string | null; created_by: string | null }[]) {
  const [named, people] = await Promise.all([
    jobNamesOf(records.map(({ job_id }) => job_id)),
    namesOf(records.map(({ created_by }) => created_by)),
  ])
  return { jobs: named, people }
}
