import { readDate } from '../../core/format'
import { rightNow } from '../../core/right-time'

/** A contractor whom the owner of the platform wants among the first ten. */
export interface Target {
  id: string
  name: string
  business: string | null
  trade: string | null
  city: string | null
  region: string | null
  /** The address that they will sign up with. */
  email: string | null
  phone: string | null
  source: string | null
  contacted_at: string | null
  demo_at: string | null
  status: 'open' | 'won' | 'lost' | 'parked'
  lost_reason: string | null
  note: string | null
  /** What follows comes from the business that signed up with that address. */
  excluded: boolean
  client_id: string | null
  tenant_business: string | null
  account_at: string | null
  stripe_connected: boolean
  first_job_at: string | null
  jobs: number
  first_paid_at: string | null
  paid_total: number
  currency: string
  last_activity_at: string | null
}

export const STAGES: { label: string; reached(target: Target): unknown }[] = [
  { label: 'Contacted', reached: ({ contacted_at }) => contacted_at },
  { label: 'Demo', reached: ({ demo_at }) => demo_at },
  { label: 'Account', reached: ({ account_at }) => account_at },
  { label: 'Stripe', reached: ({ stripe_connected }) => stripe_connected },
  { label: 'First job', reached: ({ first_job_at }) => first_job_at },
  { label: 'First paid invoice', reached: ({ first_paid_at }) => first_paid_at },
  { label: 'Active 30 d', reached: (target) => activeAfter30(target) === 'active' },
]

export const isCounted = ({ excluded, status }: Target) => !excluded && status !== 'lost'

type Stay = 'active' | 'lapsed' | 'too soon' | null

export const activeAfter30 = (target: Target) => stay(target.first_job_at, 30, target.last_activity_at)
export const retainedAfter90 = (target: Target) => stay(target.first_paid_at, 90, target.last_activity_at)

/** Whether somebody is still there so many days after they began. */
function stay(begun: string | null, days: number, last: string | null): Stay {
  if (!begun || !last) return null
  if (daysSince(begun) < days) return 'too soon'
  return daysSince(last) <= 30 ? 'active' : 'lapsed'
}

const daysSince = (moment: string) => (rightNow().getTime() - readDate(moment)!.getTime()) / 86_400_000

/** How far the platform's customers have come, all of them. */
export interface Aim {
  target: number
  retained_90: number
  funnel: Record<(typeof STEPS)[number][1], number>
  excluded: number
  excluded_auto: number
  retained_90_affiliate: number
  retained_90_direct: number
  affiliates_active: number
}

export const STEPS = [
  ['Affiliate sourced', 'affiliate_sourced'],
  ['Direct / founder', 'direct_sourced'],
  ['Signed up', 'signups'],
  ['Activated (first job)', 'activated'],
  ['First real job', 'first_real_job'],
  ['First payment', 'first_payment'],
  ['Paying', 'paying'],
  ['30-day retained', 'retained_30'],
  ['90-day retained', 'retained_90'],
] as const
