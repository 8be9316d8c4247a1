import type { Context } from '../context'
import type { Caller } from '../database'
import { json } from '../http'
import { refund, spend } from '../limits'
import { type AuthCall, AuthFailure } from './call'
import { addressOf, issueToken, wayBack } from './links'
import { mailEmailChange, mailKnownAccount, mailPasswordChanged } from './mails'
import { limitMails, readChallenge, tooManyRequests } from './password'
import { checkPassword, hashPassword } from './passwords'
import { returnAddress } from './return-address'
import { endSessions } from './sessions'
import { describeUser, readEmail, readNewPassword, readUserData, type User, userByEmail, userById } from './users'

/** The signed-in person, as long as account and session exist. */
export async function account({ caller, context }: AuthCall): Promise<Response> {
  return json(describeUser(await signedIn(caller, context)))
}

/**
 * Changes password, e-mail or the own details. The first two take a proof of who it is, and the address that the person
 * had until then hears of them. A new e-mail address waits for its confirmation.
 */
export async function changeAccount(call: AuthCall): Promise<Response> {
  const { body, query, caller, context } = call
  const user = await signedIn(caller, context)
  const email = body.email == null ? user.email : readEmail(body.email)
  const password = body.password == null ? null : readNewPassword(body.password)
  if (password || email !== user.email) await requireProof(call, user, password)
  if (email !== user.email) limitMails(call, 'email_change', email)
  if (body.data != null) {
    const data = readUserData(body.data)
    // What they have said before stays, and every answer about them has all of it.
    readUserData({ ...user.raw_user_meta_data, ...data })
    await context.database.query(
      'update auth.users set raw_user_meta_data = raw_user_meta_data || $2::jsonb, updated_at = now() where id = $1',
      [user.id, data],
    )
  }
  if (password) await setPassword(context, user, password, sessionOf(caller))
  if (email !== user.email) {
    const token = await issueToken(context, {
      purpose: 'email_change',
      user_id: user.id,
      email,
      code_challenge: readChallenge(body),
      session_id: sessionOf(caller),
    })
    const returnTo = returnAddress(context, query.get('redirect_to'))
    // The answer is the same for an address that has an account: only a mail to it tells.
    if (await userByEmail(context.database, email)) await mailKnownAccount(context, email)
    else await mailEmailChange(context, email, addressOf(context, token, 'email_change', returnTo))
  }
  const changed = describeUser((await userById(context.database, user.id)) as User)
  return json(email === user.email ? changed : { ...changed, new_email: email, email_change_sent_at: new Date() })
}

export async function signOut({ query, caller, context }: AuthCall): Promise<Response> {
  const user = await signedIn(caller, context)
  const scope = query.get('scope') ?? 'global'
  if (scope !== 'global' && scope !== 'local' && scope !== 'others') {
    throw new AuthFailure(400, 'validation_failed', `Unsupported logout scope "${scope}"`)
  }
  await endSessions(context, user.id, sessionOf(caller), scope)
  return new Response(null, { status: 204 })
}

/**
 * An unlocked phone on a table has a session, too: what decides over the account takes the present password. It takes the
 * server as long as a sign-in, and thousands at once would keep everybody else from signing in.
 */
async function requireProof(call: AuthCall, user: User, password: string | null): Promise<void> {
  const { body, caller, context } = call
  const limits = [{ key: `proofs of ${user.id}`, most: 10, seconds: 300 }]
  if (spend(context, limits) > 0) throw tooManyRequests()
  if (password && (await checkPassword(password, user.encrypted_password))) {
    throw new AuthFailure(422, 'same_password', 'New password should be different from the old password.')
  }
  if (!(await cameAnew(context, user, sessionOf(caller)))) {
    if (!user.encrypted_password) {
      throw new AuthFailure(400, 'reauthentication_needed', 'Sign in again first, so that we know it’s you.')
    }
    if (!(await checkPassword(String(body.current_password ?? ''), user.encrypted_password))) {
      throw new AuthFailure(400, 'invalid_credentials', 'That isn’t your present password.')
    }
  }
  refund(context, limits)
}

/** Whether the session says enough by itself: by a link from the person's mailbox, or just begun by somebody without a password. */
async function cameAnew({ database }: Context, user: User, session: string | null): Promise<boolean> {
  const { count } = await database.query(
    `select from auth.sessions where id = $1 and (
       (opened_by = 'link' and created_at > now() - interval '1 hour')
       or ($2 and created_at > now() - interval '15 minutes'))`,
    [session, user.encrypted_password === null],
  )
  return count > 0
}

/** Whoever knew the old password is out, and so is any reset or e-mail change begun elsewhere with it. */
async function setPassword(context: Context, user: User, password: string, session: string | null): Promise<void> {
  const before: string[] = user.raw_app_meta_data.providers ?? []
  await context.database.query(
    `with old as (delete from auth.links where user_id = $1 and purpose <> 'undo' and (session_id = $4) is not true),
       here as (update auth.sessions set opened_by = 'password' where id = $4)
     update auth.users set encrypted_password = $2, raw_app_meta_data = raw_app_meta_data || $3::jsonb, updated_at = now()
     where id = $1`,
    [user.id, await hashPassword(password), { providers: [...new Set([...before, 'email'])] }, session],
  )
  await endSessions(context, user.id, session, 'others')
  // The first password of somebody who was invited changes nothing for anybody.
  if (user.encrypted_password || before.includes('google')) {
    await mailPasswordChanged(context, user.email, await wayBack(context, user.id, user.email))
  }
}

async function signedIn(caller: Caller, context: Context): Promise<User> {
  if (caller.role !== 'authenticated') {
    throw new AuthFailure(401, 'no_authorization', 'This endpoint requires a valid Bearer token')
  }
  const user = await userById(context.database, String(caller.claims.sub))
  if (!user) throw new AuthFailure(403, 'user_not_found', 'User from sub claim in JWT does not exist')
  const session = sessionOf(caller)
  if (session && (await context.database.query('select from auth.sessions where id = $1', [session])).count === 0) {
    throw new AuthFailure(403, 'session_not_found', 'Session from session_id claim in JWT does not exist')
  }
  return user
}

function sessionOf(caller: Caller): string | null {
  return typeof caller.claims.session_id === 'string' ? caller.claims.session_id : null
}
