import { hashPassword } from '../auth/passwords'
import type { Connection } from '../database'
import { insert } from './insert'
import { type Demo, firm, idOf, logins } from './world'

export async function people(connection: Connection, password: string): Promise<void> {
  const encrypted_password = await hashPassword(password)
  const names = Object.keys(logins) as Demo[]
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
  for (const name of names) {
    const { role, full_name } = logins[name]
    const employed = role === 'staff' || role === 'worker'
    await connection.query(
      `insert into profiles (id, role, full_name, email, employer) values ($1, $2, $3, $4, $5)
       on conflict (id) do update set role = excluded.role, full_name = excluded.full_name, employer = excluded.employer`,
      [idOf(name), role, full_name, `${name}@demo.test`, employed ? firm : null],
    )
  }
}
