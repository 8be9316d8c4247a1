import { jobs } from '../../business/jobs/jobs'
import { taxLabels } from '../../business/locale/tax-labels'
import { people } from '../../business/people/people'
import { readSettingsOf } from '../../business/read-settings'
import { salesTax } from '../../business/sales-tax'
import { termsNow } from '../../business/terms'
import { supa } from '../../core/client'
import { type Bought, priceOf, type Time, type Unbilled } from './work'

/** All of it or a failure: what is missing here would never be billed, or at a wrong rate. */
export async function readUnbilled(business: string): Promise<Unbilled> {
  const [{ crew, markup, isTaxBack }, { time, jobs }, materials] = await Promise.all([
    readRates(business),
    readTime(business),
    readMaterials(business),
  ])
  const priced = materials.map((one) => ({ ...one, price: priceOf(one, isTaxBack) }))
  return { crew, markup, time, materials: priced, jobs }
}

/** What an hour of everybody is charged at by now, and whether the business gets back the tax on what it buys, as it charges it. */
export async function readRates(business: string) {
  const [crew, settings] = await Promise.all([
    people.all(business, ['id', 'full_name', 'business', 'pay_rate', 'bill_rate', 'earlier_pay']),
    readSettingsOf(business, { anew: true }),
  ])
  const isTaxBack = salesTax(settings).charged && !taxLabels(settings.country).isCost
  return {
    crew: crew.map((worker) => termsNow(worker, settings)),
    markup: Number(settings.default_labor_markup) || 1,
    isTaxBack,
  }
}

async function readTime(business: string): Promise<Pick<Unbilled, 'time' | 'jobs'>> {
  const { data, error } = await supa.rpc('unbilled_time', { p_employer: business })
  if (error) throw new Error(error.message)
  const time: Time[] = data
  const ids = time.map(({ job_id }) => job_id)
  return { time, jobs: await jobs.byId(ids, ['name', 'customer_id', 'customer_name']) }
}

async function readMaterials(business: string): Promise<Bought[]> {
  const { data, error } = await supa.rpc('unbilled_materials', { p_employer: business })
  if (error) throw new Error(error.message)
  return data
}
