/*
 * Runs appointOwner with changing settings on one database and reads the roles, passwords and
 * mails that result. The steps build on each other: each owner named takes over from the one
 * before.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../tests/backend'
import { appointOwner } from './platform-owner'

test('the address in the settings runs the platform, and nobody who was there before', async () => {
  const { context, sql } = await backendForTest()
  const name = (owner: string | null) => appointOwner({ ...context, settings: { ...context.settings, owner } })
  const roles = () =>
    sql(
      `select email, role from private.profiles where email like '%@firm.example' or email = 'other@demo.test' order by 1`,
    )
  const mails = () => sql(`select recipient from local.outbox where recipient like '%@firm.example'`)

  // A stranger has signed up with it before, and knows the password.
  await sql(
    `insert into auth.users (id, email, encrypted_password) values (gen_random_uuid(), 'ann@firm.example', 'known')`,
  )
  // Two starts with the same setting: the stranger's password has to be gone, and only one
  // invitation may be filed.
  for (const _start of ['first', 'second']) await name('ann@firm.example')
  expect(await sql(`select encrypted_password from auth.users where email = 'ann@firm.example'`)).toEqual([
    { encrypted_password: null },
  ])
  expect(await mails()).toHaveLength(1)

  await name('other@demo.test')
  expect(await roles()).toEqual([
    { email: 'ann@firm.example', role: 'client' },
    { email: 'other@demo.test', role: 'super_admin' },
  ])
  await expect(name('crew@demo.test')).rejects.toThrow('belongs to a business’s crew')

  // Without a setting there is nothing to report while somebody still runs the platform; once the
  // role is taken from everybody, the hint appears.
  expect(await name(null)).toEqual([])
  await sql(`update private.profiles set role = 'client' where role = 'super_admin'`)
  expect((await name(null))[0]).toMatch('Nobody runs the platform yet')
})
