/*
 * Reads and creates the rows of auth.users, shapes them for clients and checks what people type
 * about themselves. Addresses are compared in lower case: readEmail prepares them, and the lookup
 * and the insert's conflict rule rely on that. The readers at the end throw an AuthFailure on bad
 * input, which ends the request with its status.
 */
import type { Connection, Row } from '../database'
import { isMailAddress } from '../providers/messages'
import { AuthFailure } from './call'

export interface User extends Row {
  id: string
  email: string
  encrypted_password: string | null
  email_confirmed_at: Date | null
}

/**
 * Only the stored side is lowered, so the address must arrive in lower case, as readEmail returns
 * it; one with capitals finds nobody.
 */
export async function userByEmail(connection: Connection, email: string): Promise<User | undefined> {
  return (await connection.query<User>('select * from auth.users where lower(email) = $1', [email])).rows[0]
}

export async function userById(connection: Connection, id: string): Promise<User | undefined> {
  return (await connection.query<User>('select * from auth.users where id = $1', [id])).rows[0]
}

export interface NewUser {
  email: string
  data?: Record<string, unknown>
  provider?: 'email' | 'google'
  password?: string | null
  confirmed?: boolean
  invited?: boolean
}

/** Makes the user, whose profile the database then provisions; answers the one there is when somebody was faster. */
export async function createUser(connection: Connection, user: NewUser): Promise<User> {
  // The password goes into encrypted_password as it is given, so it has to be hashed before.
  const { email, data = {}, provider = 'email', password = null, confirmed = false, invited = false } = user
  const { rows } = await connection.query<User>(
    `insert into auth.users (email, encrypted_password, email_confirmed_at, invited_at, raw_app_meta_data, raw_user_meta_data)
     values ($1, $2, case when $3::boolean then now() end, case when $4::boolean then now() end, $5, $6)
     on conflict (lower(email)) do nothing returning *`,
    [email, password, confirmed, invited, { provider, providers: [provider] }, data],
  )
  // On a conflict the insert returns no row, and the existing user comes back unchanged: the
  // password, data and flags given here are dropped. A caller can't tell the two cases apart by
  // the result alone.
  return rows[0] ?? ((await userByEmail(connection, email)) as User)
}

/** The user as the client library knows it. */
export function describeUser(user: User): Record<string, unknown> {
  const { id, email, email_confirmed_at, last_sign_in_at, created_at, updated_at } = user
  // There is no row for an identity: each provider's entry is built from the user and carries the
  // user's own id.
  const identity = (provider: string) => ({
    identity_id: id,
    id,
    user_id: id,
    identity_data: { sub: id, email, email_verified: email_confirmed_at !== null },
    provider,
    email,
    created_at,
    updated_at,
    last_sign_in_at,
  })
  return {
    id,
    aud: 'authenticated',
    role: 'authenticated',
    email,
    phone: '',
    email_confirmed_at,
    confirmed_at: email_confirmed_at,
    invited_at: user.invited_at ?? undefined,
    last_sign_in_at,
    app_metadata: user.raw_app_meta_data,
    user_metadata: user.raw_user_meta_data,
    identities: (user.raw_app_meta_data.providers ?? ['email']).map(identity),
    created_at,
    updated_at,
    is_anonymous: false,
  }
}

export function readEmail(value: unknown): string {
  const email = typeof value === 'string' ? value.trim().toLowerCase() : ''
  if (!isMailAddress(email)) {
    throw new AuthFailure(400, 'validation_failed', 'Unable to validate email address: invalid format')
  }
  return email
}

const SHORTEST = 6

export function readNewPassword(value: unknown): string {
  if (typeof value !== 'string' || value === '') {
    throw new AuthFailure(400, 'validation_failed', 'Signup requires a valid password')
  }
  // Counts UTF-16 units, not bytes: "abcde" has 5 and is refused with 422, "abcdef" passes. A
  // missing or empty password has already failed with 400.
  if (value.length < SHORTEST) {
    const message = `Password should be at least ${SHORTEST} characters.`
    throw new AuthFailure(422, 'weak_password', message, { weak_password: { reasons: ['length'] } })
  }
  return value
}

/** What a person says of themselves at sign-up. It decides no rights. */
export function readUserData(value: unknown): Record<string, unknown> {
  // Null and undefined become an empty object; lists, plain values and anything over 20,000
  // characters as JSON are refused.
  const data = value ?? {}
  if (typeof data !== 'object' || Array.isArray(data) || JSON.stringify(data).length > 20_000) {
    throw new AuthFailure(400, 'validation_failed', 'Invalid user data')
  }
  return data as Record<string, unknown>
}
