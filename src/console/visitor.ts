import type { User } from '@supabase/supabase-js'
import { actingFor } from '../core/client'
import type { Business, Profile, Start } from './start'
import type { Visitor } from './tenant'

export interface Person extends Visitor {
  user: User
  email: string
  profile: Partial<Profile>
  /** The further businesses that the person owns, by name. */
  businesses: Business[]
}

/** Whoever is signed in, with all that decides where they belong. */
export function personOf(user: User, { profile, firm_role, clients, businesses, manages }: Start): Person {
  return {
    user,
    id: user.id,
    email: user.email ?? '',
    ...profile,
    profile: profile ?? {},
    asked: actingFor(window.location.search),
    firmRole: firm_role,
    clients,
    businesses,
    owned: businesses.flatMap(({ client_id, suspended }) => (suspended ? [] : client_id)),
    manages,
  }
}
