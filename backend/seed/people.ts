import { hashPassword } from '../auth/passwords'
import type { Connection } from '../database'
import { insert } from './insert'
import { type Demo, firm, idOf, logins } from './world'

const TIERS: { [name in Demo]?: string } = { office: 'admin', bookkeeper: 'bookkeeper' }

export async function people(connection: Connection, password: string): Promise<void> {
  const encrypted_password = await hashPassword(password)
  const names = Object.keys(logins) as Demo[]
  // The profiles come first: a sign-in without one would be given a business of its own.
  await insert(
    connection,
    'private.profiles',
    names.map((name) => ({
      id: idOf(name),
      ...logins[name],
      email: `${name}@demo.test`,
      ...(['staff', 'worker'].includes(logins[name].role) && { employer: firm }),
      ...(TIERS[name] && { staff_role: TIERS[name] }),
    })),
  )
  await insert(
    connection,
    'auth.users',
    names.map((name) => ({
      id: idOf(name),
      email: `${name}@demo.test`,
      encrypted_password,
      email_confirmed_at: new Date().toISOString(),
      raw_app_meta_data: { provider: 'email', providers: ['email'] },
      raw_user_meta_data: { full_name: logins[name].full_name },
      created_at: new Date().toISOString(),
      updated_at: new Date().toISOString(),
    })),
  )
}
