import { supa } from '../core/client'
import { pageAll } from '../core/reading'
import { keeping } from './choices'

export interface Job {
  id: string
  name: string | null
  customer_name: string | null
}

/** The jobs of a business, by name: those under way, or all it ever had. */
export function readJobs(business: string, which: 'active' | 'all'): Promise<Job[]> {
  return pageAll((from, to) =>
    supa
      .from('jobs')
      .select('id, name, customer_name')
      .eq('employer', business)
      .in('active', which === 'all' ? [true, false] : [true])
      .order('name')
      .order('id')
      .range(from, to),
  )
}

export const jobLabel = (job: Job | undefined) => job && (job.name || job.customer_name || 'Job')

/** What a record can be linked to, for a dialog's field. */
export function jobChoices(jobs: Job[], now?: string | null) {
  const choices = jobs.map((job) => ({ value: job.id, label: jobLabel(job)! }))
  return keeping(now, [{ value: '', label: '— No job —' }, ...choices])
}
