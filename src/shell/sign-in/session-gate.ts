import type { Session, User } from '@supabase/supabase-js'
import { supa } from '../../core/client'
import { businessOf, firstSettings } from './first-settings'

export type Verdict = 'allowed' | 'refused' | 'gone'

/**
 * Whether a session that the device holds may go on. What can't be read counts for the person: only a definite no
 * of the sign-in server ends a session, and an account is set up only when it surely has not been.
 */
export async function judgeSession({ user, access_token }: Session): Promise<Verdict> {
  const { data: profile, error } = await supa
    .from('profiles')
    .select('id, role, full_name, employer')
    .eq('id', user.id)
    .maybeSingle()
  if (profile?.role || profile?.employer) return 'allowed'
  // Whoever was removed can't read their profile either.
  if (!(await stillExists(access_token))) return 'gone'
  if (error) return 'allowed'
  if ((user.app_metadata?.provider ?? 'email') !== 'email') return 'refused'
  await provision(user, profile?.full_name)
  return 'allowed'
}

/** By the token as it was: the device gives a session up that can't be renewed. */
async function stillExists(token: string): Promise<boolean> {
  if (!navigator.onLine) return true
  const { data, error } = await supa.auth.getUser(token)
  return error ? error.code !== 'user_not_found' : Boolean(data.user)
}

async function provision(user: User, name?: string | null): Promise<void> {
  const { data: settings, error } = await supa
    .from('client_settings')
    .select('client_id')
    .eq('client_id', user.id)
    .maybeSingle()
  if (error) return
  const { full_name, name: shortName } = user.user_metadata ?? {}
  await supa
    .from('profiles')
    .update({ role: 'client', full_name: name || full_name || shortName || null })
    .eq('id', user.id)
  if (settings) return
  await supa.from('client_settings').upsert(firstSettings(user.id, businessOf(user.user_metadata ?? {})), {
    onConflict: 'client_id',
    ignoreDuplicates: true,
  })
}
