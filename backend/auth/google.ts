import { createHmac, randomBytes } from 'node:crypto'
import { html } from '../../src/core/html'
import type { Context, Sender } from '../context'
import { brand, localPage } from '../providers/page'
import type { Settings } from '../settings'
import { howToOpen } from '../stand-ins'
import { makeToken, readToken } from '../tokens'
import { type AuthCall, AuthFailure } from './call'
import { chooseOwnAccount } from './google-stand-in'
import { askingAddress, type Issuer, readIdToken, redeemCode } from './open-id'
import { readChallenge } from './password'
import { returnAddress } from './return-address'
import { openSession, type Session } from './sessions'
import { createUser, readEmail, userByEmail } from './users'
import { arrive, leadTo } from './verify'

interface Account {
  email: string
  name?: string
}

const COOKIE = 'google-sign-in'
/** Seconds that somebody has to choose their account. */
const PATIENCE = 600

const ISSUER = 'https://accounts.google.com'

function googleOf({ environment }: Settings): Issuer | null {
  const { GOOGLE_CLIENT_ID: client, GOOGLE_CLIENT_SECRET: secret, GOOGLE_ISSUER } = environment
  return client && secret ? { url: GOOGLE_ISSUER || ISSUER, client, secret } : null
}

/** Whether "Continue with Google" leads anywhere. A hosted service decides for itself. */
export function offersGoogle(settings: Settings, { standIns }: Pick<Sender, 'standIns'>): boolean {
  return Boolean(settings.hosted || googleOf(settings) || standIns)
}

export async function authorize({ query, sender, context }: AuthCall): Promise<Response> {
  const returnTo = returnAddress(context, query.get('redirect_to'))
  const google = googleOf(context.settings)
  if (query.get('provider') !== 'google' || !(google || sender.standIns)) return failed(returnTo, OFF)
  // The browser keeps it: a sign-in that somebody else began can't be finished here.
  const verifier = randomBytes(32).toString('base64url')
  const state = makeToken(
    {
      returnTo,
      challenge: readChallenge(Object.fromEntries(query)),
      begun: markOf(context, verifier),
      exp: Math.floor(Date.now() / 1000) + PATIENCE,
    },
    keyOf(context),
  )
  if (!google) return chooseOwnAccount(context, state)
  try {
    const response = leadTo(await askingAddress(google, { back: backTo(context), state, verifier }))
    const secure = context.origin.startsWith('https:') ? '; Secure' : ''
    response.headers.append(
      'set-cookie',
      `${COOKIE}=${verifier}; Path=/auth/v1; Max-Age=${PATIENCE}; HttpOnly; SameSite=Lax${secure}`,
    )
    return response
  } catch (error) {
    console.error(`Google sign-in: ${(error as Error).message}`)
    return failed(returnTo, UNREACHABLE)
  }
}

/** Somebody comes back from Google, or from what stands in for it: signs them in and leads to the page that asked. */
export async function comeBack(call: AuthCall): Promise<Response> {
  const { query, sender, context } = call
  const google = googleOf(context.settings)
  const state = (google || sender.standIns) && readToken(query.get('state') ?? '', keyOf(context))
  if (!state) return failed(`${context.origin}/app/`, EXPIRED)
  const returnTo = String(state.returnTo)
  // They thought better of it.
  if (query.get('error') === 'access_denied') return leadTo(returnTo)
  let account: Account
  if (google) {
    const verifier = cookieOf(call)
    if (!verifier || markOf(context, verifier) !== state.begun) return failed(returnTo, EXPIRED)
    try {
      account = accountIn(await redeemCode(google, query.get('code') ?? '', backTo(context), verifier))
    } catch (error) {
      console.error(`Google sign-in: ${(error as Error).message}`)
      return failed(returnTo, UNREACHABLE)
    }
  } else account = { email: readEmail(query.get('email')), name: query.get('name') || undefined }
  const challenge = state.challenge as string | null
  return arrive(context, await userOf(context, account), returnTo, { way: 'google', challenge })
}

/** An ID token as the stand-in gives it to a phone app. */
export function googleToken(context: Context, account: Account): string {
  return makeToken({ ...account, aud: 'google', exp: Math.floor(Date.now() / 1000) + 3600 }, keyOf(context))
}

/** The phone app asks Google by itself, and brings its token. */
export async function signInWithGoogleToken({ body, context }: AuthCall): Promise<Session> {
  const { GOOGLE_CLIENT_ID: client, GOOGLE_ISSUER } = context.settings.environment
  const token = body.provider === 'google' ? String(body.id_token ?? '') : ''
  const own = readToken(token, keyOf(context))
  const refuse = (error?: unknown) => {
    if (error) console.error(`Google sign-in: ${(error as Error).message}`)
    throw new AuthFailure(400, 'validation_failed', 'Bad ID token')
  }
  if (own?.aud === 'google') {
    const name = typeof own.name === 'string' ? own.name : undefined
    return openSession(context, await userOf(context, { email: readEmail(own.email), name }), 'google')
  }
  if (!client || !token) return refuse()
  const claims = await readIdToken({ url: GOOGLE_ISSUER || ISSUER, client }, token).catch(refuse)
  return openSession(context, await userOf(context, accountIn(claims)), 'google')
}

/** Whoever makes a Google account may name any address; what counts is that Google has checked it. */
function accountIn({ email, email_verified, name }: Record<string, unknown>): Account {
  if (email_verified !== true) throw new AuthFailure(400, 'validation_failed', 'Google hasn’t checked this address')
  return { email: readEmail(email), name: typeof name === 'string' ? name : undefined }
}

/**
 * Google has checked the address: a user who never confirmed it gets it confirmed and signs in by Google alone, and
 * foreign sign-ups with it end.
 */
async function userOf(context: Context, { email, name }: Account): Promise<string> {
  const data = name ? { full_name: name, name } : {}
  const user =
    (await userByEmail(context.database, email)) ??
    (await createUser(context.database, { email, data, provider: 'google', confirmed: true }))
  const { providers = [] } = user.raw_app_meta_data
  const ways = user.email_confirmed_at
    ? { providers: [...new Set([...providers, 'google'])] }
    : { provider: 'google', providers: ['google'] }
  await context.database.query(
    `with old as (delete from auth.links where user_id = $1 and purpose = 'signup')
     update auth.users set email_confirmed_at = coalesce(email_confirmed_at, now()),
       raw_app_meta_data = raw_app_meta_data || $2::jsonb, raw_user_meta_data = $3::jsonb || raw_user_meta_data
     where id = $1`,
    [user.id, ways, data],
  )
  return user.id
}

const OFF = ['Google sign-in isn’t switched on', 'Go back and sign in with your email and password.'] as const
const EXPIRED = ['This sign-in has expired', 'Go back and start again.'] as const
const UNREACHABLE = ['Google didn’t sign you in', 'Go back and try again, or use your email and password.'] as const

function failed(returnTo: string, [title, next]: readonly [string, string]): Response {
  return localPage(
    'Google sign-in',
    html`<main class="door">${brand}
    <section class="fold">
      <h1>${title}</h1>
      <p>${next}</p>
      ${title === OFF[0] && howToOpen}
      <a class="btn full" href="${returnTo}">Back to sign-in</a>
    </section>
    </main>`,
    { status: 400 },
  )
}

/** The address to register with Google. */
const backTo = ({ origin }: Context) => `${origin}/auth/v1/callback`

function cookieOf({ caller }: AuthCall): string | undefined {
  const cookies = (caller.headers?.cookie ?? '').split(';').map((cookie) => cookie.trim().split('='))
  return cookies.find(([name]) => name === COOKIE)?.[1]
}

const markOf = (context: Context, verifier: string) =>
  createHmac('sha256', keyOf(context)).update(verifier).digest('base64url')

/** A key apart from that of the access tokens, so that neither kind of token passes for the other. */
function keyOf(context: Context): Uint8Array {
  return createHmac('sha256', context.secret).update('google').digest()
}
