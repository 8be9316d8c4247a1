import type { Rung } from '../business/partner-links'
import type { Database } from '../core/tables'
import { ask } from './backend'

type Procedures = Database['public']['Functions']
type Rows<Name extends keyof Procedures> = Procedures[Name]['Returns']

export type Recruit = Rows<'my_affiliate_team'>[number]
export type Referral = Rows<'my_affiliate_referrals'>[number]
export type KycStatus = 'pending' | 'submitted' | 'verified' | 'rejected'

/** What `my_affiliate_dashboard` says of the signed-in partner. */
export interface Standing {
  code: string
  sponsor_code: string | null
  agreement_accepted_at: string | null
  kyc_status: KycStatus
  kyc_legal_name: string | null
  brand_name: string | null
  /** What Wrenfold wrote to them and they haven't seen. */
  unread_messages: number
  /** Whether the console of a business is open to them: of that which they run or work for, or else of a client. */
  has_business: boolean
  own_business: string | null
  /** Keeps books in a console of their own, too. */
  is_agent: boolean
  own_active_clients: number
  network_active_clients: number
  crew_active_clients: number
  producing_recruits: number
  override_min: number
  qualified_overrides: boolean
  fulltime_min: number
  is_fulltime: boolean
  earned_this_month: number
  earned_lifetime: number
  unpaid_total: number
  by_level: Record<string, number>
  months: { month: string; total: number }[]
  ladder: Rung[]
}

export interface Clicks {
  ok: boolean
  clicks: number
  signups: number
  active: number
  window_days: number
  last_click: string | null
}

export type Funnel = Record<
  'signups' | 'activated' | 'first_payment' | 'paying' | 'retained_30' | 'retained_90',
  number
>

/** All that the pages show. What couldn't be read is missing. */
export interface Dashboard extends Standing {
  team?: Recruit[]
  referrals?: Referral[]
  funnel?: Funnel
  clicks?: Clicks
}

/** Null for somebody who is no partner, or not any more. */
export async function readStanding(): Promise<Standing | null> {
  const { data, error } = await ask('my_affiliate_dashboard', {})
  if (error) throw error
  return data as unknown as Standing | null
}

/** None of the questions waits for another's answer. */
export async function readDashboard(): Promise<Dashboard | null> {
  const [standing, team, referrals, funnel, clicks] = await Promise.all([
    readStanding(),
    ask('my_affiliate_team', {}),
    ask('my_affiliate_referrals', {}),
    ask('my_affiliate_funnel', {}),
    ask('my_affiliate_clicks', { p_days: 90 }),
  ])
  return (
    standing && {
      ...standing,
      team: team.data ?? undefined,
      referrals: referrals.data ?? undefined,
      funnel: (funnel.data as Funnel | null) ?? undefined,
      clicks: (clicks.data as unknown as Clicks | null) ?? undefined,
    }
  )
}
