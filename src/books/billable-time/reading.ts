import { supa } from '../../core/client'
import { lacksColumn } from '../../core/missing-column'
import { pageAll } from '../../core/reading'
import type { Time, Unbilled, Worker } from './work'

/** All of it or a failure: what is missing here would never be billed, or at a wrong rate. */
export async function readUnbilled(business: string): Promise<Unbilled> {
  const [crew, markup, time, materials, jobs] = await Promise.all([
    readCrew(business),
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
    pageAll((from, to) => supa.from('jobs').select('id, name').eq('employer', business).order('id').range(from, to)),
  ])
  return { crew, markup, time, materials, jobs }
}

async function readTime(business: string): Promise<Time[]> {
  const { data, error } = await supa.rpc('unbilled_time', { p_employer: business })
  if (error) throw new Error(error.message)
  return data
}

/** Databases from before people had a bill rate of their own go by their pay. */
async function readCrew(business: string): Promise<Worker[]> {
  const read = (columns: 'id, full_name, business, pay_rate, bill_rate') =>
    pageAll((from, to) => supa.from('profiles').select(columns).eq('employer', business).order('id').range(from, to))
  try {
    return await read('id, full_name, business, pay_rate, bill_rate')
  } catch (error) {
    if (!lacksColumn(error as Error)) throw error
    return read('id, full_name, business, pay_rate' as 'id, full_name, business, pay_rate, bill_rate')
  }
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
