/*
 * Counts licences, tickets and permits by how near their last day is. holds sorts a single date
 * into expired, due or valid, and standingOf and permitsOf hand it their dates with one and the
 * same today, so that their figures speak of the same day. Dates are YYYY-MM-DD strings, whose
 * alphabetical order is that of the calendar.
 */
import { dayAfter } from '../../business/calendar'
import { today10 } from '../../core/format'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
export type Member = Pick<
  Tables['profiles']['Row'],
  'id' | 'full_name' | 'trade' | 'is_apprentice' | 'is_journeyman' | 'is_master' | 'cert_expiry' | 'mentor_id'
>
export type Endorsement = Pick<
  Tables['specialist_endorsements']['Row'],
  'id' | 'profile_id' | 'type' | 'ticket_number' | 'expiry_date'
>
export type Permit = Pick<Tables['permits']['Row'], 'status' | 'expiry_date'>

export const TIERS = ['apprentice', 'journeyman', 'master'] as const
export type Tier = (typeof TIERS)[number]

/**
 * The highest tier wins when several flags are set; without any the result is an empty string.
 */
export function tierOf(member: Member): Tier | '' {
  return member.is_master ? 'master' : member.is_journeyman ? 'journeyman' : member.is_apprentice ? 'apprentice' : ''
}

/** A certificate holds through its last day; one that ends within 90 days has to be renewed. */
export function holds(expiry: string | null, today = today10()): 'expired' | 'due' | 'valid' {
  // No date counts as valid. For 2026-03-10 the limit is 2026-06-08, the last date that is still
  // due.
  if (!expiry || expiry > dayAfter(today, 90)) return 'valid'
  return expiry < today ? 'expired' : 'due'
}

/** How the business stands as one that needs a licence for its trade. */
export function standingOf(crew: Member[], endorsements: Endorsement[], today = today10()) {
  // One list for both, so ending counts dates and not people: an expired certificate and an
  // expired ticket of one member add two.
  const dates = [...crew.map(({ cert_expiry }) => cert_expiry), ...endorsements.map(({ expiry_date }) => expiry_date)]
  return {
    masters: crew.filter((one) => one.is_master && holds(one.cert_expiry, today) !== 'expired').length,
    ending: dates.filter((expiry) => holds(expiry, today) !== 'valid').length,
    journeymen: crew.filter((one) => one.is_journeyman).length,
    apprentices: crew.filter((one) => one.is_apprentice).length,
    alone: crew.filter((one) => one.is_apprentice && !one.mentor_id).length,
  }
}

export function permitsOf(permits: Permit[], today = today10()) {
  // Whatever isn't closed is open, drafts included. Expired permits are counted from the full list
  // instead.
  const open = permits.filter(({ status }) => status !== 'closed')
  return {
    open: open.length,
    ending: open.filter(({ expiry_date }) => holds(expiry_date, today) === 'due').length,
    expired: permits.filter(({ expiry_date }) => holds(expiry_date, today) === 'expired').length,
  }
}
