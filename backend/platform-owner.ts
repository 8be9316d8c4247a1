import { inviteLogin, loginFor } from './auth/admin'
import type { Context } from './context'
import { letRun, TAKEN } from './functions/invite-admin'
import { state } from './schema'
import { StartFailure } from './start-failure'

/**
 * Lets the address in WRENFOLD_OWNER run the platform. Whoever has no account there gets a mail to choose a password by. Answers what
 * to tell whoever starts the server.
 */
export async function appointOwner(context: Context): Promise<string[]> {
  const { database, settings } = context
  if (!settings.owner) {
    const { count } = await database.query(
      `select from private.profiles join auth.users using (id) where role = 'super_admin' and banned_until is null limit 1`,
    )
    return count ? [] : ['Nobody runs the platform yet. The setting WRENFOLD_OWNER names the address of who does.']
  }
  const user = await loginFor(context, settings.owner)
  const isNew = !user.email_confirmed_at
  await database.transaction(async (connection) => {
    const role = await letRun(connection, user, 'super_admin')
    if (role !== 'super_admin') throw new StartFailure(`${TAKEN} Name another one in the setting WRENFOLD_OWNER.`)
    // Who was named there before has an account like everybody else's from now on.
    await connection.query(
      `update private.profiles set role = 'client' where role = 'super_admin' and id <> $1
       and id::text = (select value from local.facts where name = 'owner')`,
      [user.id],
    )
    await state(connection, 'owner', user.id)
  })
  if (isNew) await inviteLogin(context, user, { why: 'You run Wrenfold on this server.' })
  return [`The platform is run by ${settings.owner}${isNew ? ', who gets a mail to choose a password by' : ''}.`]
}

/** Tells the database which business is the owner's own: the growth figures leave it out. */
export async function nameOwnBusiness({ database, settings }: Context): Promise<void> {
  await database.query(
    `with before as (delete from wf.own_business where name <> $1)
     insert into wf.own_business values ($1) on conflict do nothing`,
    [settings.ownBusiness],
  )
}
