import { json } from '../http'
import { type AuthCall, AuthFailure } from './call'
import { addressOf, issueToken } from './links'
import { mailInvitation } from './mails'
import { hashPassword } from './passwords'
import { returnAddress } from './return-address'
import { createUser, describeUser, readEmail, readNewPassword, readUserData, userByEmail } from './users'

export async function invitePerson({ body, query, caller, context }: AuthCall): Promise<Response> {
  requireBackend(caller.role)
  const asked = { email: readEmail(body.email), data: readUserData(body.data) }
  const known = await userByEmail(context.database, asked.email)
  const user = known ?? (await createUser(context.database, { ...asked, invited: true }))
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
