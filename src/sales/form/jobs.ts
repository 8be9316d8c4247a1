import { offerJobs } from '../../business/jobs/choices'
import { $ } from '../../core/page'

/** Offers the business's jobs under way in the form whose ids begin with the prefix, those of the chosen customer first. */
export function offerJobsOf(prefix: 'ib' | 'eb', business: string): Promise<void> {
  const customer = $(`${prefix}-customer`)!.dataset.custId
  return offerJobs($<HTMLSelectElement>(`${prefix}-job`), business, { none: 'No specific job', customer }).catch(
    // What was offered before stays.
    console.warn,
  )
}
