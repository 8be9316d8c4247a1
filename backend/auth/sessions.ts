import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Context } from '../context'
import type { Caller, Database } from '../database'
import { makeToken } from '../tokens'
import { AuthFailure } from './call'
import { describeUser, type User, userById } from './users'

/** Seconds that an access token is good for. */
const LIFETIME = 3600
/** Milliseconds that a session counts as open without being looked up. None lasts so long that the server hears the end of. */
const REMEMBERED = 10_000
const MOST_REMEMBERED = 10_000
/** Tabs that wake up together send the same refresh token within moments. */
const GRACE = '10 seconds'

export interface Session {
  access_token: string
  token_type: 'bearer'
  /** In seconds. The moment is left to the device: its clock may be hours off. */
  expires_in: number
  refresh_token: string
  user: Record<string, unknown>
}

/** How a session began. */
export type WayIn = 'password' | 'google' | 'link'

export async function openSession(context: Context, userId: string, way: WayIn): Promise<Session> {
  const { rows } = await context.database.query<User & { session: string }>(
    `with session as (
       insert into auth.sessions (user_id, opened_by) select id, $2 from auth.users
       where id = $1 and (banned_until is null or banned_until < now()) returning id)
     update auth.users u set last_sign_in_at = now() from session where u.id = $1 returning u.*, session.id as session`,
    [userId, way],
  )
  const user = rows[0]
  if (!user) throw new AuthFailure(403, 'user_banned', 'This account is closed.')
  return describeSession(context, user, user.session, 0)
}

/**
 * Each refresh token is good once, and its holder gets the next. The one before the newest still gets the newest:
 * on a poor connection its answer may never have arrived. Older ones have been copied, so the session ends.
 */
export async function renewSession(context: Context, token: unknown): Promise<Session> {
  const [id = '', given = '', signature = ''] = typeof token === 'string' ? token.split('.') : []
  const generation = Number(given)
  const missing = new AuthFailure(400, 'refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found')
  if (!sameText(signature, signatureOf(context, id, generation))) throw missing
  const { database } = context
  const renewed = await database.query(
    'update auth.sessions set generation = generation + 1, refreshed_at = now() where id = $1 and generation = $2',
    [id, generation],
  )
  const { rows } = await database.query<{ user_id: string; generation: number; fresh: boolean }>(
    `select user_id, generation, refreshed_at > now() - $2::interval as fresh from auth.sessions where id = $1`,
    [id, GRACE],
  )
  const session = rows[0]
  const user = session && (await userById(database, session.user_id))
  if (!user) throw missing
  if (renewed.count === 0 && !session.fresh && generation < session.generation - 1) {
    await database.query('delete from auth.sessions where id = $1', [id])
    open.delete(database)
    throw new AuthFailure(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used')
  }
  return describeSession(context, user, id, session.generation)
}

export async function endSessions(
  context: Context,
  userId: string,
  sessionId: string | null,
  which: 'global' | 'local' | 'others',
): Promise<void> {
  await context.database.query(
    `delete from auth.sessions where user_id = $1
     and ($3 = 'global' or ($3 = 'local' and id = $2) or ($3 = 'others' and id is distinct from $2::uuid))`,
    [userId, sessionId, which],
  )
  open.delete(context.database)
}

const open = new WeakMap<Database, Map<string, number>>()

/** Hears when sessions end, whoever ends them; answers how to stop. */
export function hearEnds({ database }: Context): Promise<() => Promise<void>> {
  return database.listen('sessions', () => open.delete(database))
}

/** Whether the session behind an access token was ended: by a new password, a sign-out or the end of the account. */
export async function isOver({ database }: Context, { claims }: Caller): Promise<boolean> {
  const { session_id: id } = claims
  if (typeof id !== 'string') return false
  // Sessions that end while the database is asked leave a new map behind.
  const known = open.get(database) ?? new Map<string, number>()
  open.set(database, known)
  if ((known.get(id) ?? 0) > Date.now()) return false
  const { count } = await database.query('select from auth.sessions where id = $1', [id])
  if (known.size >= MOST_REMEMBERED) known.clear()
  if (count > 0) known.set(id, Date.now() + REMEMBERED)
  return count === 0
}

function describeSession(context: Context, user: User, id: string, generation: number): Session {
  const now = Math.floor(Date.now() / 1000)
  const claims = {
    iss: `${context.origin}/auth/v1`,
    sub: user.id,
    aud: 'authenticated',
    role: 'authenticated',
    email: user.email,
    session_id: id,
    iat: now,
    exp: now + LIFETIME,
  }
  return {
    access_token: makeToken(claims, context.secret),
    token_type: 'bearer',
    expires_in: LIFETIME,
    refresh_token: `${id}.${generation}.${signatureOf(context, id, generation)}`,
    user: describeUser(user),
  }
}

function signatureOf(context: Context, session: string, generation: number): string {
  return createHmac('sha256', context.secret).update(`refresh ${session} ${generation}`).digest('base64url')
}

function sameText(one: string, other: string): boolean {
  const [left, right] = [Buffer.from(one), Buffer.from(other)]
  return left.length === right.length && timingSafeEqual(left, right)
}
