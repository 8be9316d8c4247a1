import type { User } from '@supabase/supabase-js'
import { actingFor, supa } from '../core/client'
import { surely } from './reading'
import type { Visitor } from './tenant'

export type Profile = NonNullable<Awaited<ReturnType<typeof readProfile>>>

export interface Person extends Visitor {
  user: User
  email: string
  profile: Partial<Profile>
  /** The person's place in an agent's firm. */
  firmRole: string | null
  /** The further businesses that the person owns, by name. */
  businesses: Business[]
}

export interface Business {
  client_id: string
  business_name: string | null
}

/** Reads all that decides where the person belongs. It throws when any of it can't be read, because a guess could be somebody else's business. */
export async function readPerson(user: User): Promise<Person> {
  const { id, email = '' } = user
  const [profile, links, firmRole, businesses] = await Promise.all([
    readProfile(id),
    surely(() => supa.from('agency_relationships').select('client_id').eq('bookkeeper_id', id).order('created_at')),
    surely(() => supa.rpc('my_agency_role')) as Promise<string | null>,
    surely(() => supa.rpc('my_owner_accounts')) as Promise<Business[] | null>,
  ])
  const linked =
    links?.length || !firmRole || firmRole === 'owner'
      ? links
      : ((await surely(() => supa.rpc('my_agency_clients'))) as Business[] | null)
  return {
    user,
    id,
    email,
    ...profile,
    profile: profile ?? {},
    asked: actingFor(window.location.search),
    firmRole,
    clients: linked?.map(({ client_id }) => client_id),
    businesses: businesses ?? [],
    owned: businesses?.map(({ client_id }) => client_id),
  }
}

function readProfile(id: string) {
  return surely(() =>
    supa
      .from('profiles')
      .select('full_name, business, role, managed, employer, staff_role, active')
      .eq('id', id)
      .maybeSingle(),
  )
}
