import { supa } from '../core/client'
import { today10 } from '../core/format'
import type { Database } from '../core/tables'
import type { Today } from './home/attention'
import { surely, twice } from './reading'

type Tables = Database['public']['Tables']

export type Profile = Pick<
  Tables['profiles']['Row'],
  'full_name' | 'business' | 'role' | 'managed' | 'employer' | 'staff_role' | 'active'
>

export interface Business {
  client_id: string
  business_name: string | null
  suspended: boolean
}

/** All that the console opens with, in one answer. */
export interface Start {
  profile: Profile | null
  /** The person's place in an agent's firm. */
  firm_role: string | null
  /** The businesses that the person keeps as an agent or in an agent's firm. */
  clients: string[]
  /** The further businesses that the person owns, by name. */
  businesses: Business[]
  /** The business that the address or the sign-in points at: nearly always the one that the console shows. */
  business: string
  /** The person reads everything there and changes nothing. */
  only_looks: boolean
  /** The person decides there about settings, people and agreements, too. */
  manages: boolean
  /** Missing when they could not be read. */
  settings: { row: Tables['client_settings']['Row'] | null } | null
  today: Today
}

/** It throws when nobody can say where the person belongs, because a guess could be somebody else's business. */
export async function readStart(): Promise<Start> {
  return (await surely(() => supa.rpc('console_start', { p_today: today10() }))) as Start
}

/** How a business stands today, without what could not be read. */
export async function readToday(business: string): Promise<Partial<Today>> {
  const { data } = await twice(() => supa.rpc('business_today', { p_business: business, p_today: today10() }))
  return data ?? {}
}
