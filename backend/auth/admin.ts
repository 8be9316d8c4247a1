import type { Context } from '../context'
import { json } from '../http'
import { type AuthCall, AuthFailure } from './call'
import { addressOf, issueToken } from './links'
import { mailInvitation } from './mails'
import { hashPassword } from './passwords'
import { returnAddress } from './return-address'
import { createUser, describeUser, readEmail, readNewPassword, readUserData, type User, userByEmail } from './users'

/** The user with this address, made when there is none: for functions that set up somebody else's account. */
export async function ensureUser(
  context: Context,
  email: string,
  data: Record<string, unknown> = {},
): Promise<{ user: User; made: boolean }> {
  const address = readEmail(email)
  const known = await userByEmail(context.database, address)
  if (known) return { user: known, made: false }
  return { user: await createUser(context.database, { email: address, data, invited: true }), made: true }
}

/** A link that signs the person in to choose a password, to put into a mail to them and nowhere else. */
export async function passwordLink(context: Context, user: User, page = '/app/reset.html'): Promise<string> {
  const purpose = user.email_confirmed_at ? 'recovery' : 'invite'
  const token = await issueToken(context, { purpose, user_id: user.id })
  return addressOf(context, token, purpose, returnAddress(context, `${context.origin}${page}`))
}

export async function invitePerson({ body, query, caller, context }: AuthCall): Promise<Response> {
  requireBackend(caller.role)
  const { user } = await ensureUser(context, readEmail(body.email), readUserData(body.data))
  if (user.email_confirmed_at) throw taken()
  const token = await issueToken(context, { purpose: 'invite', user_id: user.id })
  const returnTo = returnAddress(context, query.get('redirect_to'), '/app/reset.html')
  await mailInvitation(context, user.email, addressOf(context, token, 'invite', returnTo))
  return json(describeUser(user))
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
