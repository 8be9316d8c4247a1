import { supa } from '../../core/client'

/** Jobs under way that have no day yet, the newest first. */
export async function undatedJobs(business: string, most: number) {
  const { data, error } = await supa
    .from('jobs')
    .select('id, name, customer_name, address, lead_worker, visit_no, status')
    .eq('employer', business)
    .eq('active', true)
    .is('scheduled_date', null)
    .not('closed', 'is', true)
    .order('created_at', { ascending: false })
    .limit(most)
  if (error) throw new Error(error.message)
  return data
}

/** The latest one-time visits that were called off. */
export async function archivedVisits(business: string, most: number) {
  const { data, error } = await supa
    .from('jobs')
    .select('id, name, customer_name, lead_worker, scheduled_date, visit_no')
    .eq('employer', business)
    .eq('active', false)
    .is('status', null)
    .not('visit_no', 'is', null)
    .order('scheduled_date', { ascending: false, nullsFirst: false })
    .order('id')
    .limit(most)
  if (error) throw new Error(error.message)
  return data
}

/** What somebody still has to do on a day, in its order. The visits of plans are no jobs. */
export async function jobsLeft(business: string, person: string, day: string) {
  const { data, error } = await supa
    .from('jobs')
    .select('id, name, scheduled_start_time, scheduled_end_time, lat, lng')
    .eq('employer', business)
    .eq('lead_worker', person)
    .eq('scheduled_date', day)
    .eq('active', true)
    .is('work_done_at', null)
    .order('scheduled_start_time')
    .order('id')
  if (error) throw new Error(error.message)
  return data
}
