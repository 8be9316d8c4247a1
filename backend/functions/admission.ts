import { inviteLogin } from '../auth/admin'
import { createUser, type User, userByEmail } from '../auth/users'
import type { Context } from '../context'
import type { Connection } from '../database'
import { isMailAddress, sendMail } from '../providers/messages'
import { Failure, type FunctionCall, personOf, sentOrSaid } from './function'

// How the owner of the platform lets people in, with the mails that go with it.

export interface Newcomer {
  email: string
  name?: string | null
  /** What they are here for: their own business, or the partner programme. */
  role: 'client' | 'affiliate'
  business?: string | null
}

/** Refuses everybody but the platform's owner, and answers who that is. */
export async function ownerOnly(call: FunctionCall): Promise<string> {
  const { id, superAdmin } = await personOf(call)
  if (!superAdmin) throw new Failure('This is for the owner of the platform.')
  return id
}

/**
 * Finds the login of somebody who is let in, or makes one; whoever has one keeps it as it is, with the new place beside what
 * they were. `grant` writes that place. It all happens in one step, which may be asked for twice.
 */
export async function admit(
  connection: Connection,
  { email, name, role, business }: Newcomer,
  grant: (user: User) => Promise<unknown>,
): Promise<User> {
  const address = email.trim().toLowerCase()
  if (!isMailAddress(address)) throw new Failure('That isn’t an email address.')
  const known = await userByEmail(connection, address)
  const user = known ?? (await createUser(connection, { email: address, data: { full_name: name }, invited: true }))
  await connection.query(
    `insert into private.profiles (id, role, email, full_name, business) values ($1, $2, $3, $4, $5) on conflict (id) do nothing`,
    [user.id, role, address, name || null, business || null],
  )
  await grant(user)
  return user
}

interface Welcome {
  subject: string
  /** One sentence: what they are from now on. */
  why: string
  page: string
  label: string
}

/** Tells somebody what they can do from now on. Who has never signed in chooses a password first. */
export async function welcome(context: Context, user: User, { subject, why, page, label }: Welcome) {
  const { tried } = user.email_confirmed_at
    ? await sendMail(context, {
        to: user.email,
        subject,
        text: {
          text: ['Hi,', `${why} Sign in as usual and you’re in.`],
          button: { label, address: `${context.origin}/app/${page}` },
          note: 'If you weren’t expecting this, ignore this email.',
        },
      })
    : await inviteLogin(context, user, { why })
  return sentOrSaid(await tried)
}

/** The same for somebody who was just let in: they stay so, also when the mail doesn't leave, and the page says why. */
export async function greet(context: Context, user: User, mail: Welcome): Promise<{ ok: true; unsent?: string }> {
  try {
    return await welcome(context, user, mail)
  } catch (error) {
    if (error instanceof Failure) return { ok: true, unsent: error.message }
    throw error
  }
}
