/*
 * Answers sign-in requests by looking up the method and path in one table and, for the token
 * address, the grant type in a second. The body is read into plain fields before a handler runs,
 * so handlers get an object and check its values themselves. An AuthFailure thrown on the way
 * becomes a JSON error answer.
 */
import type { Service } from '../context'
import { json, parseJson, readBody } from '../http'
import { account, changeAccount, signOut } from './account'
import { createPerson, invitePerson } from './admin'
import { type AuthCall, AuthFailure } from './call'
import { authorize, comeBack, signInWithGoogleToken } from './google'
import { confirmAgain, recover, signInWithPassword, signUp } from './password'
import { renewSession, type Session } from './sessions'
import { exchangeCode, followLink, showLink } from './verify'

const ROUTES = new Map<string, (call: AuthCall) => Promise<Response>>([
  ['POST /signup', signUp],
  ['POST /token', async (call) => json(await signIn(call))],
  ['POST /recover', recover],
  ['POST /resend', confirmAgain],
  ['GET /verify', showLink],
  ['POST /verify', followLink],
  ['GET /user', account],
  ['PUT /user', changeAccount],
  ['POST /logout', signOut],
  ['GET /authorize', authorize],
  ['GET /callback', comeBack],
  ['POST /invite', invitePerson],
  ['POST /admin/users', createPerson],
])

/**
 * Keyed by the grant_type in the query, not by anything in the body. Each way resolves to a
 * Session, which the token route wraps as JSON.
 */
const WAYS_IN = new Map<string, (call: AuthCall) => Promise<Session>>([
  ['password', signInWithPassword],
  ['refresh_token', ({ body, context }) => renewSession(context, body.refresh_token)],
  ['pkce', exchangeCode],
  ['id_token', signInWithGoogleToken],
])

/** The sign-in service: as much of the hosted one's interface as the pages use. */
export const auth: Service = async (request, { path, url, caller, sender, context }) => {
  try {
    const route = ROUTES.get(`${request.method} ${path}`)
    if (!route) throw new AuthFailure(404, 'not_found', 'There is no such address')
    // The await keeps a handler's rejection inside this try; without it, an AuthFailure would pass
    // the catch by.
    return await route({ body: await readFields(request), query: url.searchParams, caller, sender, context })
  } catch (error) {
    if (!(error instanceof AuthFailure)) throw error
    const { status, code, message, more } = error
    return json({ code: status, error_code: code, msg: message, ...more }, status)
  }
}

function signIn(call: AuthCall): Promise<Session> {
  const way = WAYS_IN.get(call.query.get('grant_type') ?? '')
  if (!way) throw new AuthFailure(400, 'validation_failed', 'unsupported_grant_type')
  return way(call)
}

async function readFields(request: Request): Promise<Record<string, unknown>> {
  // Read outside the try below, so a failure to read the body isn't reported as bad JSON.
  const text = (await readBody(request, 100_000)).toString('utf8')
  try {
    // An empty or blank body counts as no fields, which lets GET requests and a bare sign-out
    // through.
    const fields = text.trim() ? parseJson(text) : {}
    // The database cannot keep a zero character.
    const sound = fields && typeof fields === 'object' && !Array.isArray(fields) && !text.includes('\\u0000')
    if (sound) return fields
  } catch {}
  throw new AuthFailure(400, 'bad_json', 'Could not read the request: it is not a JSON object')
}
