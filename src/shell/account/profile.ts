import type { Client } from '../../core/client'
import type { Profile } from './facts'

/** The own row; an empty profile when there is none yet, nothing when it could not be read. */
export async function readProfile(client: Client, id: string): Promise<Profile | null> {
  const { data, error } = await client
    .from('profiles')
    .select('full_name, phone, dob, role, is_agency, avatar_url, sms_consent')
    .eq('id', id)
    .maybeSingle()
  return error ? null : (data ?? {})
}
