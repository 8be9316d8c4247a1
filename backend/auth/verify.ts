import { createHash } from 'node:crypto'
import type { Context } from '../context'
import { type AuthCall, AuthFailure } from './call'
import { linkPage } from './link-page'
import { issueToken, type Link, readLink, redeemToken, wayBack } from './links'
import { mailAddressChanged } from './mails'
import { returnAddress, withCode, withSession } from './return-address'
import { endSessions, openSession, type Session, type WayIn } from './sessions'

/** A mailed link shows a page, and only the button on it uses the link up. */
export async function showLink({ query, context }: AuthCall): Promise<Response> {
  const link = await readLink(context, query.get('token') ?? '')
  return link && link.purpose !== 'code' ? linkPage(link) : leadToEnd(returnAddress(context, query.get('redirect_to')))
}

/** Does what the link is for, then leads to the return address with the person signed in. */
export async function followLink({ query, context }: AuthCall): Promise<Response> {
  const returnTo = returnAddress(context, query.get('redirect_to'))
  const link = await useLink(context, query.get('token') ?? '')
  if (!link) return leadToEnd(returnTo)
  // What it takes back, a new password follows, as after a forgotten one.
  const type = link.purpose === 'undo' ? 'recovery' : link.purpose
  return arrive(context, link.user_id, returnTo, { way: 'link', challenge: link.code_challenge, type })
}

/** Does what a mailed link is for, once. Nothing when it is too old, or its address was taken meanwhile. */
export async function useLink(context: Context, token: string): Promise<Link | undefined> {
  const link = await redeemToken(context, token)
  return link && link.purpose !== 'code' && (await apply(context, link)) ? link : undefined
}

function leadToEnd(returnTo: string): Response {
  return leadTo(
    withSession(returnTo, {
      error: 'access_denied',
      error_code: 'otp_expired',
      error_description: 'Email link is invalid or has expired',
    }),
  )
}

/** Sends the browser on, with a code when the client that asked exchanges codes, else with the session itself. */
export async function arrive(
  context: Context,
  userId: string,
  returnTo: string,
  { way, challenge, type }: { way: WayIn; challenge: string | null; type?: string },
): Promise<Response> {
  if (challenge) {
    const code = await issueToken(context, {
      purpose: 'code',
      user_id: userId,
      code_challenge: challenge,
      opened_by: way,
    })
    return leadTo(withCode(returnTo, code))
  }
  const { user, ...session } = await openSession(context, userId, way)
  return leadTo(withSession(returnTo, { ...session, ...(type && { type }) }))
}

/** The second half of a sign-in by code: only who made the challenge can answer it. */
export async function exchangeCode({ body, context }: AuthCall): Promise<Session> {
  const link = await redeemToken(context, String(body.auth_code ?? ''))
  if (link?.purpose !== 'code') {
    throw new AuthFailure(404, 'flow_state_not_found', 'invalid flow state, no valid flow state found')
  }
  const verifier = String(body.code_verifier ?? '')
  const [method, challenge] = (link.code_challenge ?? '').split(' ')
  const answer = method === 's256' ? createHash('sha256').update(verifier).digest('base64url') : verifier
  if (answer !== challenge) {
    throw new AuthFailure(400, 'bad_code_verifier', 'code challenge does not match previously saved code verifier')
  }
  return openSession(context, link.user_id, link.opened_by ?? 'password')
}

/** Every mailed link proves that its address is the person's own. False: the new address was taken meanwhile. */
async function apply(context: Context, link: Link): Promise<boolean> {
  const isUndo = link.purpose === 'undo'
  const old = await context.database.transaction(async (connection) => {
    if (link.email) {
      // Whoever signed up with it and never confirmed it doesn't keep its owner from it.
      const taken = await connection.query<{ confirmed: boolean }>(
        `with gone as (delete from auth.users where lower(email) = $1 and id <> $2 and email_confirmed_at is null)
         select from auth.users where lower(email) = $1 and id <> $2 and email_confirmed_at is not null`,
        [link.email, link.user_id],
      )
      if (taken.count > 0) return null
    }
    const before = await connection.query<{ email: string }>('select email from auth.users where id = $1 for update', [
      link.user_id,
    ])
    await connection.query(
      `update auth.users set email = coalesce($2, email), email_confirmed_at = coalesce(email_confirmed_at, now()),
         encrypted_password = case when $5 then null else coalesce($3, encrypted_password) end,
         raw_user_meta_data = coalesce($4::jsonb, raw_user_meta_data), updated_at = now()
       where id = $1`,
      [link.user_id, link.email, link.encrypted_password, link.user_data, isUndo],
    )
    // Other sign-ups with this address may have been somebody else's. Whoever takes the account back ends all that is under way.
    await connection.query(`delete from auth.links where user_id = $1 and (purpose = 'signup' or $2)`, [
      link.user_id,
      isUndo,
    ])
    return before.rows[0]?.email ?? null
  })
  if (old === null) return false
  if (isUndo) await endSessions(context, link.user_id, null, 'global')
  if (link.purpose === 'email_change') {
    await mailAddressChanged(context, old, link.email!, await wayBack(context, link.user_id, old))
  }
  return true
}

export function leadTo(location: string): Response {
  return new Response(null, { status: 303, headers: { location } })
}
