import { jobs } from '../../business/jobs/jobs'
import { people } from '../../business/people/people'
import { supa } from '../../core/client'
import { pageAll } from '../../core/reading'
import type { Time, Unbilled } from './work'

/** All of it or a failure: what is missing here would never be billed, or at a wrong rate. */
export async function readUnbilled(business: string): Promise<Unbilled> {
  const [crew, markup, time, materials, projects] = await Promise.all([
    people.all(business, ['id', 'full_name', 'business', 'pay_rate', 'bill_rate']),
    readMarkup(business),
    readTime(business),
    pageAll((from, to) =>
      supa
        .from('expenses')
        .select('id, amount, vendor, customer_name, category')
        .eq('client_id', business)
        .eq('billable', true)
        .eq('billed', false)
        .not('approved', 'is', false)
        .order('spent_on', { ascending: false })
        .order('id')
        .range(from, to),
    ),
    jobs.all(business, ['id', 'name']),
  ])
  return { crew, markup, time, materials, jobs: projects }
}

async function readTime(business: string): Promise<Time[]> {
  const { data, error } = await supa.rpc('unbilled_time', { p_employer: business })
  if (error) throw new Error(error.message)
  return data
}

async function readMarkup(business: string): Promise<number> {
  const { data, error } = await supa
    .from('client_settings')
    .select('default_labor_markup')
    .eq('client_id', business)
    .maybeSingle()
  if (error) throw new Error(error.message)
  return Number(data?.default_labor_markup) || 1
}
