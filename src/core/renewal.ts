import type { SupabaseClient } from '@supabase/supabase-js'
import { sendOnce } from './first-read'

type Auth = SupabaseClient['auth']

/** The status of an answer to a token that doesn't hold. */
const UNKNOWN = 401
/** Those to a session that the backend doesn't know any more. */
const REFUSED = [400, 401, 403]
/** Hundreds of writes may wait for the same answer. */
const PAUSE = 60_000

/**
 * The pages' way to the backend. The client renews a session by the device's clock, which somebody may have set back:
 * then the backend refuses the token first, and the request goes once more with a new one.
 */
export function renewing(auth: () => Auth): typeof fetch {
  return async (input, init) => {
    const answer = await sendOnce(input, init)
    if (answer.status !== UNKNOWN || String(input).includes('/auth/v1/')) return answer
    const headers = new Headers(init?.headers)
    const refused = headers.get('authorization')?.replace('Bearer ', '') ?? ''
    const token = await Promise.race([newToken(auth(), refused), aborted(init?.signal)])
    // Whoever was at work here reads why nothing works any more.
    if (!token) return personIn(refused) && !(await auth().getSession()).data.session ? loggedOut() : answer
    headers.set('authorization', `Bearer ${token}`)
    return fetch(input, { ...init, headers })
  }
}

export function loggedOut(): Response {
  const message =
    'You have been logged out. Log in again in another tab, then repeat this here: nothing you typed is lost.'
  return Response.json({ message, code: 'logged_out' }, { status: UNKNOWN })
}

let begun = Number.NEGATIVE_INFINITY
let renewal: Promise<void> | undefined

/** Another one for the same person. */
async function newToken(auth: Auth, refused: string): Promise<string | null> {
  const { session } = (await auth.getSession()).data
  if (!session) return null
  const isSame = session.access_token === refused
  if (isSame) {
    if (performance.now() - begun > PAUSE) {
      begun = performance.now()
      renewal = renew(auth, refused).catch(console.warn)
    }
    // Of several requests that are refused at once each gets the answer.
    await renewal
  }
  // Somebody else may have signed in.
  const person = isSame ? session.user.id : personIn(refused)
  const held = (await auth.getSession()).data.session
  return held && held.access_token !== refused && held.user.id === person ? held.access_token : null
}

async function renew(auth: Auth, refused: string): Promise<void> {
  const { error } = await auth.refreshSession()
  if (REFUSED.includes(error?.status ?? 0) && (await isStillHeld(auth, refused))) {
    // It was ended from another device. The client would go on with it until it runs out by the clock.
    await auth.signOut({ scope: 'local' })
  }
}

/** Another tab may have renewed the session at the same moment. */
async function isStillHeld(auth: Auth, token: string): Promise<boolean> {
  return (await auth.getSession()).data.session?.access_token === token
}

function personIn(token: string): string | null {
  try {
    return JSON.parse(atob(token.split('.')[1]!.replaceAll('-', '+').replaceAll('_', '/'))).sub ?? null
  } catch {
    return null
  }
}

function aborted(signal?: AbortSignal | null): Promise<null> {
  return new Promise((resolve) => signal?.addEventListener('abort', () => resolve(null)))
}
