import { inviteLogin, loginFor } from '../auth/admin'
import type { User } from '../auth/users'
import type { Connection } from '../database'
import { isMailAddress } from '../providers/messages'
import { Failure, personOf, type ServerFunction, sentOrSaid } from './function'

/** Makes somebody an admin: by the account that they have, or by a new one whose password they choose by a mailed link. */
export const inviteAdmin: ServerFunction = async (call) => {
  const { context, body } = call
  if (!(await personOf(call)).superAdmin) throw new Failure('Only the super-admin can invite admins.')
  const email = String(body.email ?? '')
    .trim()
    .toLowerCase()
  const name = String(body.name ?? '')
    .trim()
    .slice(0, 200)
  if (!isMailAddress(email)) throw new Failure('This isn’t an email address.')
  const user = await loginFor(context, email, { full_name: name })
  // Whoever never got in may have lost the first mail.
  const invited = !user.email_confirmed_at || (!user.encrypted_password && !user.last_sign_in_at)
  await context.database.transaction(async (connection) => {
    const role = await letRun(connection, user, 'admin', name)
    if (role === 'super_admin') throw new Failure('They are a super admin already.')
    if (role !== 'admin') throw new Failure(`${TAKEN} Invite them by another one.`)
  })
  if (invited) {
    const mail = await inviteLogin(context, user, { why: 'You have been asked to help run Wrenfold.' })
    sentOrSaid(await mail.tried)
  }
  return { ok: true, user_id: user.id, invited }
}

export const TAKEN = 'This address belongs to a business’s crew or office, or to a partner.'

/** Gives somebody a part in running the platform, unless their account is for something else. Answers the role that they have. */
export async function letRun(
  connection: Connection,
  { id, email, email_confirmed_at }: User,
  part: 'admin' | 'super_admin',
  name = '',
): Promise<string> {
  const { rows } = await connection.query<{ role: string }>(
    `insert into private.profiles as known (id, role, email, full_name) values ($1, $4, $2, nullif($3, ''))
     on conflict (id) do update
     set role = case when coalesce(known.role, 'client') in ('client', 'worker_admin', 'admin') then $4 else known.role end
     returning role`,
    [id, email, name, part],
  )
  const { role } = rows[0]!
  if (role !== part || email_confirmed_at) return role
  // Somebody else may have signed up with this address before: their password must not open an admin's account.
  await connection.query(`delete from auth.links where user_id = $1`, [id])
  await connection.query(`update auth.users set email_confirmed_at = now(), encrypted_password = null where id = $1`, [
    id,
  ])
  return role
}
