import { todayAt } from '../../business/settings'
import { supa } from '../../core/client'
import { pageAll, portions } from '../../core/reading'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
export type Plan = Tables['service_schedules']['Row']
export type Visit = Tables['service_visits']['Row']

/** The plans in force, the newest first. */
export function readPlans(business: string): Promise<Plan[]> {
  return pageAll((from, to) =>
    supa
      .from('service_schedules')
      .select('*')
      .eq('employer', business)
      .eq('active', true)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )
}

/** What happened to the visits ahead and to those left open, which tells with the plans what is still to do. */
export function readVisits(business: string): Promise<Visit[]> {
  const asked = { p_business: business, p_today: todayAt(business) }
  return pageAll((from, to) => supa.rpc('visits_in_view', asked).range(from, to))
}

/** The plans of some visits by their ids, also those that have ended. */
export async function plansOf(visits: Pick<Visit, 'schedule_id'>[]): Promise<Record<string, Plan>> {
  const ids = [...new Set(visits.map(({ schedule_id }) => schedule_id))]
  const read = async (some: string[]) => {
    const { data, error } = await supa.from('service_schedules').select('*').in('id', some)
    if (error) throw new Error(error.message)
    return data
  }
  const plans = (await Promise.all(portions(ids).map(read))).flat()
  return Object.fromEntries(plans.map((plan) => [plan.id, plan]))
}

/** All finished visits that are on no invoice yet. */
export function readUnbilled(business: string): Promise<Visit[]> {
  return pageAll((from, to) => supa.rpc('visits_to_bill', { p_business: business }).range(from, to))
}
