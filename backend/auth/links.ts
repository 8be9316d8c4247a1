import { createHash, randomBytes } from 'node:crypto'
import type { Context } from '../context'
import type { WayIn } from './sessions'

export type Purpose = 'signup' | 'invite' | 'recovery' | 'email_change' | 'undo' | 'code'

export interface Link {
  purpose: Purpose
  user_id: string
  email: string | null
  encrypted_password: string | null
  user_data: Record<string, unknown> | null
  code_challenge: string | null
  session_id: string | null
  opened_by: WayIn | null
}

const HOURS: Record<Purpose, number> = {
  signup: 24,
  invite: 7 * 24,
  recovery: 1,
  email_change: 24,
  undo: 7 * 24,
  code: 0.1,
}

/** Keeps what a one-time token stands for and answers the token. */
export async function issueToken(context: Context, link: Partial<Link> & Pick<Link, 'purpose' | 'user_id'>) {
  const token = randomBytes(24).toString('base64url')
  await context.database.query(
    `with old as (delete from auth.links where expires_at < now())
     insert into auth.links
       (token_hash, purpose, user_id, email, encrypted_password, user_data, code_challenge, session_id, opened_by, expires_at)
     values ($1, $2, $3, $4, $5, $6, $7, $8, $9, now() + $10 * interval '1 hour')`,
    [
      hashOf(token),
      link.purpose,
      link.user_id,
      link.email ?? null,
      link.encrypted_password ?? null,
      link.user_data ?? null,
      link.code_challenge ?? null,
      link.session_id ?? null,
      link.opened_by ?? null,
      HOURS[link.purpose],
    ],
  )
  return token
}

/** The address that a mail carries. The button on its page does what the link is for and leads on to the return address. */
export function addressOf(context: Context, token: string, purpose: Purpose, returnTo: string): string {
  const query = new URLSearchParams({ token, type: purpose, redirect_to: returnTo })
  return `${context.origin}/auth/v1/verify?${query}`
}

/** What the token stands for, while it is good. Looking doesn't use it up: programs that check mails open every link. */
export async function readLink(context: Context, token: string): Promise<Link | undefined> {
  const { rows } = await context.database.query<Link>(
    'select * from auth.links where token_hash = $1 and expires_at > now()',
    [hashOf(token)],
  )
  return rows[0]
}

/** The same, once. */
export async function redeemToken(context: Context, token: string): Promise<Link | undefined> {
  const { rows } = await context.database.query<Link>(
    'delete from auth.links where token_hash = $1 and expires_at > now() returning *',
    [hashOf(token)],
  )
  return rows[0]
}

/** What a change of address or password leaves in the old mailbox: back to that address, and everybody signed out. */
export async function wayBack(context: Context, userId: string, email: string): Promise<string> {
  const token = await issueToken(context, { purpose: 'undo', user_id: userId, email })
  return addressOf(context, token, 'undo', `${context.origin}/app/reset.html`)
}

function hashOf(token: string): string {
  return createHash('sha256').update(token).digest('base64url')
}
