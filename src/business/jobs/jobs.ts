import { kindOf } from '../kind'

/** The projects and one-time visits of a business, those under way first, the newest of them at the top. */
export const jobs = kindOf({
  table: 'jobs',
  business: 'employer',
  label: 'Jobs',
  order: [
    ['active', false],
    ['created_at', false],
  ],
  searched: ['name', 'customer_name', 'visit_no', 'address'],
  written: ['open_lead_as_job', 'convert_estimate', 'save_business_setup'],
})

/** What a job is called wherever it is named. */
export const jobLabel = (job: { name: string | null; customer_name?: string | null } | undefined) =>
  job && (job.name || job.customer_name || 'Job')
