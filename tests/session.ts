import type { Context } from '../backend/context'
import { type Demo, idOf } from '../backend/seed/world'
import { makeToken } from '../backend/tokens'

/** An access token as the sign-in service gives it. */
export function tokenOf(context: Context, who: Demo): string {
  const exp = Math.floor(Date.now() / 1000) + 3600
  return makeToken(
    { sub: idOf(who), email: `${who}@demo.test`, role: 'authenticated', aud: 'authenticated', exp },
    context.secret,
  )
}

/** What the pages' client keeps in the browser's storage while a demo person is signed in: its name there and its value. */
export function sessionFor(
  { url, context }: { url: string; context: Context },
  who: Demo,
): [name: string, value: string] {
  const session = {
    access_token: tokenOf(context, who),
    refresh_token: 'none',
    token_type: 'bearer',
    expires_in: 3600,
    // Nothing renews it, and a test may move the clock of its page on by a day.
    expires_at: Math.floor(Date.now() / 1000) + 30 * 86_400,
    user: {
      id: idOf(who),
      email: `${who}@demo.test`,
      aud: 'authenticated',
      role: 'authenticated',
      app_metadata: {},
      user_metadata: {},
    },
  }
  // The name starts with the first label of the service's host.
  return [`sb-${new URL(url).hostname.split('.')[0]}-auth-token`, JSON.stringify(session)]
}
