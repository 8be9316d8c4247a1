import type { Configuration } from '../core/client'
import { type Answer, connect } from '../core/plain-client'
import type { Database } from '../core/tables'

type Procedures = Database['public']['Functions']

/**
 * Asks as the signed-in person. The backend's own client takes a phone a second to start, so the first figures come without
 * it. It is needed all the same once the device's session has to be renewed.
 */
export async function ask<Name extends keyof Procedures>(
  name: Name,
  args: Procedures[Name]['Args'],
): Promise<Answer<Procedures[Name]['Returns']>> {
  const configuration = window.WRENFOLD_CONFIG ?? {}
  const token = heldToken(configuration)
  const answer = token && (await connect(configuration, token)?.rpc(name, args))
  if (answer && answer.status !== 401) return answer
  const { supa } = await import('../core/client')
  return supa.rpc(name, args) as unknown as Promise<Answer<Procedures[Name]['Returns']>>
}

/** As the client keeps it. One that has run out the backend refuses. */
function heldToken({ SUPABASE_URL: url }: Configuration): string | undefined {
  const host = new URL(url || window.location.href).hostname.split('.')[0]
  return JSON.parse(localStorage.getItem(`sb-${host}-auth-token`) ?? 'null')?.access_token
}
