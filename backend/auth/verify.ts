import { createHash } from 'node:crypto'
import type { Context } from '../context'
import { type AuthCall, AuthFailure } from './call'
import { issueToken, type Link, redeemToken } from './links'
import { returnAddress, withCode, withSession } from './return-address'
import { openSession, type Session } from './sessions'

/** A mailed link: does what it is for, then leads to the return address with the person signed in. */
export async function followLink({ query, context }: AuthCall): Promise<Response> {
  const returnTo = returnAddress(context, query.get('redirect_to'))
  const link = await redeemToken(context, query.get('token') ?? '')
  if (!link || link.purpose === 'code' || !(await apply(context, link))) {
    return leadTo(
      withSession(returnTo, {
        error: 'access_denied',
        error_code: 'otp_expired',
        error_description: 'Email link is invalid or has expired',
      }),
    )
  }
  return arrive(context, link.user_id, returnTo, { challenge: link.code_challenge, type: link.purpose })
}

/** Sends the browser on, with a code when the client that asked exchanges codes, else with the session itself. */
export async function arrive(
  context: Context,
  userId: string,
  returnTo: string,
  { challenge, type }: { challenge: string | null; type?: string },
): Promise<Response> {
  if (challenge) {
    const code = await issueToken(context, { purpose: 'code', user_id: userId, code_challenge: challenge })
    return leadTo(withCode(returnTo, code))
  }
  const { user, ...session } = await openSession(context, userId)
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
  return openSession(context, link.user_id)
}

/** Every mailed link proves that its address is the person's own. False: the new address was taken meanwhile. */
async function apply(context: Context, link: Link): Promise<boolean> {
  return context.database.transaction(async (connection) => {
    if (link.purpose === 'email_change') {
      const taken = await connection.query('select from auth.users where lower(email) = $1 and id <> $2', [
        link.email,
        link.user_id,
      ])
      if (taken.count > 0) return false
    }
    await connection.query(
      `update auth.users set email = coalesce($2, email), email_confirmed_at = coalesce(email_confirmed_at, now()),
         encrypted_password = coalesce($3, encrypted_password),
         raw_user_meta_data = coalesce($4::jsonb, raw_user_meta_data), updated_at = now()
       where id = $1`,
      [link.user_id, link.email, link.encrypted_password, link.user_data],
    )
    // Other sign-ups with this address may have been somebody else's.
    await connection.query(`delete from auth.links where user_id = $1 and purpose = 'signup'`, [link.user_id])
    return true
  })
}

export function leadTo(location: string): Response {
  return new Response(null, { status: 303, headers: { location } })
}
