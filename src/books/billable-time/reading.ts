import { jobs } from '../../business/jobs/jobs'
import { people } from '../../business/people/people'
import { salesTax } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { supa } from '../../core/client'
import { type Bought, priceOf, type Time, type Unbilled } from './work'

/** All of it or a failure: what is missing here would never be billed, or at a wrong rate. */
export async function readUnbilled(business: string): Promise<Unbilled> {
  const [crew, markup, { time, jobs }, materials] = await Promise.all([
    people.all(business, ['id', 'full_name', 'business', 'pay_rate', 'bill_rate']),
    readMarkup(business),
    readTime(business),
    readMaterials(business),
  ])
  const { charged } = salesTax(settingsOf(business))
  const priced = materials.map((one) => ({ ...one, price: priceOf(one, charged) }))
  return { crew, markup, time, materials: priced, jobs }
}

async function readTime(business: string): Promise<Pick<Unbilled, 'time' | 'jobs'>> {
  const { data, error } = await supa.rpc('unbilled_time', { p_employer: business })
  if (error) throw new Error(error.message)
  const time: Time[] = data
  const ids = time.map(({ job_id }) => job_id)
  return { time, jobs: await jobs.byId(ids, ['name']) }
}

async function readMaterials(business: string): Promise<Bought[]> {
  const { data, error } = await supa.rpc('unbilled_materials', { p_employer: business })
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
