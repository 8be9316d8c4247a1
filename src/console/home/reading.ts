import { supa } from '../../core/client'
import { inTime } from '../reading'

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
