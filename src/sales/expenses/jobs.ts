import { offerJobs as offer } from '../../business/jobs/choices'
import { $ } from '../../core/page'
import { business, idOf } from './desk'

/** Offers the jobs that an expense can be costed to, the closed ones apart. */
export function offerJobs(): Promise<void> {
  const select = $<HTMLSelectElement>(idOf('job'))
  return offer(select, business(), { none: 'No specific job', ended: 'Closed jobs (for late receipts)' }).catch(
    // What was offered before stays.
    console.warn,
  )
}
