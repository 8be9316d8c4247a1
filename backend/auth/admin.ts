import type { Context } from '../context'
import { json } from '../http'
import { type AuthCall, AuthFailure } from './call'
import { addressOf, issueToken } from './links'
import { mailInvitation } from './mails'
import { hashPassword } from './passwords'
import { returnAddress } from './return-address'
import { createUser, describeUser, readEmail, readNewPassword, readUserData, type User, userByEmail } from './users'

export async function invitePerson({ body, query, caller, context }: AuthCall): Promise<Response> {
  requireBackend(caller.role)
  const user = await loginFor(context, readEmail(body.email), readUserData(body.data))
  if (user.email_confirmed_at) throw taken()
  await inviteLogin(context, user, { returnTo: returnAddress(context, query.get('redirect_to'), '/app/reset.html') })
  return json(describeUser(user))
}

/** The login with this address, made if there is none yet. Until it is invited and confirmed, nobody can use it. */
export async function loginFor(context: Context, email: string, data: Record<string, unknown> = {}): Promise<User> {
  const known = await userByEmail(context.database, email)
  return known ?? (await createUser(context.database, { email, data, invited: true }))
}

/**
 * Mails somebody who has never signed in a link to choose their password. Whoever has a password keeps it: for them, ask
 * `email_confirmed_at` and write another mail.
 */
export async function inviteLogin(
  context: Context,
  user: User,
  { returnTo = `${context.origin}/app/reset.html`, why = '' } = {},
) {
  const token = await issueToken(context, { purpose: 'invite', user_id: user.id })
  return mailInvitation(context, user.email, addressOf(context, token, 'invite', returnTo), why)
}

export async function createPerson({ body, caller, context }: AuthCall): Promise<Response> {
  requireBackend(caller.role)
  const email = readEmail(body.email)
  if (await userByEmail(context.database, email)) throw taken()
  const user = await createUser(context.database, {
    email,
    data: readUserData(body.user_metadata),
    password: body.password == null ? null : await hashPassword(readNewPassword(body.password)),
    confirmed: body.email_confirm === true,
  })
  return json(describeUser(user))
}

function requireBackend(role: string): void {
  if (role !== 'service_role') throw new AuthFailure(403, 'not_admin', 'User not allowed')
}

function taken(): AuthFailure {
  return new AuthFailure(422, 'email_exists', 'A user with this email address has already been registered')
}
