import { expect, test } from 'vitest'
import { backendForTest } from '../../tests/backend'
import { firm, idOf, otherFirm } from '../seed/world'

test('the trail names who really acted and can not be changed', async () => {
  const backend = await backendForTest()
  const office = backend.client('office')
  const entry = {
    actor: idOf('owner'),
    actor_name: 'Maren Holt',
    actor_role: 'super_admin',
    action: 'printed',
    module: 'job',
    target_id: '7',
  }
  expect((await office.from('admin_audit').insert({ ...entry, owner: firm })).error).toBeNull()
  expect((await office.from('admin_audit').insert(entry)).error).toBeNull()
  expect((await office.from('admin_audit').insert({ ...entry, owner: otherFirm })).error?.code).toBe('42501')
  const seen = { actor: idOf('office'), actor_name: 'Priya Nair', actor_role: 'staff', owner: firm }
  expect((await office.from('admin_audit').select('*').eq('target_id', '7')).data).toMatchObject([seen, seen])
  expect((await office.from('admin_audit').delete().eq('target_id', '7').select('*')).data).toEqual([])
  expect((await backend.client('other').from('admin_audit').select('*').eq('target_id', '7')).data).toEqual([])
})

test('what people do in a business is noted for the super-admin', async () => {
  const backend = await backendForTest()
  await backend.client('owner').from('customers').insert({ owner: firm, name: 'Adair' })
  expect(
    (await backend.client('boss').from('tenant_activity_log').select('*').order('id', { ascending: false }).limit(1))
      .data,
  ).toMatchObject([
    {
      tenant_id: firm,
      actor_name: 'Maren Holt',
      actor_role: 'client',
      module: 'customers',
      description: 'Customer Adair added',
    },
  ])
  expect((await backend.client('admin').from('tenant_activity_log').select('*')).data).toEqual([])
})
