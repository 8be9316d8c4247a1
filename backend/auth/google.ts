import { createHmac } from 'node:crypto'
import { html } from '../../src/core/html'
import type { Context } from '../context'
import { brand, localPage } from '../providers/page'
import { howToOpen } from '../stand-ins'
import { makeToken, readToken } from '../tokens'
import { type AuthCall, AuthFailure } from './call'
import { readChallenge } from './password'
import { returnAddress } from './return-address'
import { openSession, type Session } from './sessions'
import { createUser, readEmail, type User, userByEmail } from './users'
import { arrive } from './verify'

// A page of our own stands in for Google. It asks for no password, so it answers only whoever runs the server.

interface Account {
  email: string
  name?: string
}

export async function authorize({ query, sender, context }: AuthCall): Promise<Response> {
  const returnTo = returnAddress(context, query.get('redirect_to'))
  if (query.get('provider') !== 'google' || !sender.standIns) return switchedOff(returnTo)
  const state = makeToken(
    {
      returnTo,
      challenge: readChallenge(Object.fromEntries(query)),
      exp: Math.floor(Date.now() / 1000) + 600,
    },
    keyOf(context),
  )
  const { rows } = await context.database.query<User>(
    'select * from auth.users where email_confirmed_at is not null and banned_until is null order by last_sign_in_at desc nulls last, email limit 8',
  )
  const choose = ({ email, raw_user_meta_data: { full_name } }: User) => html`<li>
    <a class="btn quiet full" href="callback?${new URLSearchParams({ state, email })}"><span>${full_name ?? email}<br><small class="muted">${email}</small></span></a>
  </li>`
  return localPage(
    'Choose a Google account',
    html`<main class="door">${brand}
    <section class="fold">
      <h1>Choose an account</h1>
      <p>This page stands in for Google on your own server. No password is asked.</p>
      <ul class="accounts">${rows.map(choose)}</ul>
      <form action="callback">
        <div class="or">or another one</div>
        <input type="hidden" name="state" value="${state}">
        <div class="field"><label for="email">Email</label><input id="email" name="email" type="email" autocomplete="off" required></div>
        <div class="field"><label for="name">Name</label><input id="name" name="name" autocomplete="off"></div>
        <button class="btn full">Continue</button>
      </form>
    </section>
    </main>`,
    {
      styles:
        '.accounts { display: grid; gap: var(--s-2); margin-block-end: var(--s-4); } .accounts .btn { justify-content: start; text-align: start; } .accounts small { font-weight: 400; }',
    },
  )
}

/** The stand-in's answer: signs the chosen account in and leads back to the page that asked. */
export async function chooseAccount({ query, sender, context }: AuthCall): Promise<Response> {
  const state = sender.standIns && readToken(query.get('state') ?? '', keyOf(context))
  if (!state) throw new AuthFailure(400, 'bad_oauth_state', 'This sign-in has expired. Go back and start again.')
  const user = await userOf(context, { email: readEmail(query.get('email')), name: query.get('name') || undefined })
  return arrive(context, user, String(state.returnTo), { way: 'google', challenge: state.challenge as string | null })
}

/** An ID token as the stand-in gives it to a phone app. */
export function googleToken(context: Context, account: Account): string {
  return makeToken({ ...account, aud: 'google', exp: Math.floor(Date.now() / 1000) + 3600 }, keyOf(context))
}

export async function signInWithGoogleToken({ body, context }: AuthCall): Promise<Session> {
  const account = body.provider === 'google' ? readToken(String(body.id_token ?? ''), keyOf(context)) : null
  if (account?.aud !== 'google') throw new AuthFailure(400, 'validation_failed', 'Bad ID token')
  const name = typeof account.name === 'string' ? account.name : undefined
  return openSession(context, await userOf(context, { email: readEmail(account.email), name }), 'google')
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

function switchedOff(returnTo: string): Response {
  return localPage(
    'Google sign-in',
    html`<main class="door">${brand}
    <section class="fold">
      <h1>Google sign-in isn’t switched on</h1>
      <p>Go back and sign in with your email and password.</p>
      ${howToOpen}
      <a class="btn full" href="${returnTo}">Back to sign-in</a>
    </section>
    </main>`,
    { status: 400 },
  )
}

/** A key apart from that of the access tokens, so that neither kind of token passes for the other. */
function keyOf(context: Context): Uint8Array {
  return createHmac('sha256', context.secret).update('google').digest()
}
