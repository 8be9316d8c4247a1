import { supa } from '../../core/client'
import { pageAll } from '../../core/reading'
import { inTime } from '../reading'

type Answer<Row> = PromiseLike<{ data: Row[] | null; error: { message?: string } | null }>

/** A read of the client that is still to be ordered and cut into pages. */
export interface Query<Row> {
  order(column: 'id'): { range(from: number, to: number): Answer<Row> }
}

export function readAll<Row>(query: () => Query<Row>): Promise<Row[]> {
  return pageAll((from, to) => inTime(query().order('id').range(from, to)))
}

/** What one person did for a job, by the kind of work. */
export interface JobWork {
  job_id: string
  worker: string
  code: string | null
  hours: number
}

/** What was ever worked on the jobs of a business, or on some of them. */
export async function readWork(business: string, jobs?: string[]): Promise<JobWork[]> {
  const { data, error } = await inTime(supa.rpc('job_work', { p_employer: business, p_jobs: jobs }))
  if (error) throw new Error(error.message)
  return data
}
