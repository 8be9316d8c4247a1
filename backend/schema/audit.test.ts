/*
 * Runs the audit trail against a test backend, with each test starting its own. Clients signed in
 * as different people write and read `admin_audit`, and the expectations pin what the database
 * stores, who may read it, and what `operators_trail` and `tenant_activity_log` show on top. Rows
 * go in through ordinary clients, so the rules tested are the database's and not those of a page.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../../tests/backend'
import { firm, idOf, known, nameOf, otherFirm } from '../seed/world'

test('the trail names who really acted and can not be changed', async () => {
  const backend = await backendForTest()
  const office = backend.client('office')
  // Claims to be the owner with a super-admin's role, while the `office` client sends it. The rows
  // read back carry the sender's own id, name and role instead.
  const entry = {
    actor: idOf('owner'),
    actor_name: 'Maren Holt',
    actor_role: 'super_admin',
    action: 'printed',
    module: 'job',
    target_id: '7',
  }
  expect((await office.from('admin_audit').insert({ ...entry, owner: firm })).error).toBeNull()
  // Without an `owner` the row still lands in the sender's business: both rows read back below
  // have `firm`.
  expect((await office.from('admin_audit').insert(entry)).error).toBeNull()
  expect((await office.from('admin_audit').insert({ ...entry, owner: otherFirm })).error?.code).toBe('42501')
  const seen = { actor: idOf('office'), actor_name: 'Priya Nair', actor_role: 'staff', owner: firm }
  expect((await office.from('admin_audit').select('*').eq('target_id', '7')).data).toMatchObject([seen, seen])
  // A delete under row rules raises no error but touches no row, so the empty list is the sign of
  // refusal.
  expect((await office.from('admin_audit').delete().eq('target_id', '7').select('*')).data).toEqual([])
  expect((await backend.client('other').from('admin_audit').select('*').eq('target_id', '7')).data).toEqual([])
})

test('a business sees what the platform’s people did to its records, and they see their own deeds alone', async () => {
  const backend = await backendForTest()
  const [payment] = await backend.sql('select id from worker_payments where employer = $1 limit 1', [firm])
  const deeds: [who: 'admin' | 'owner', action: string, target_type: string, target_id: string][] = [
    ['admin', 'mark_paid', 'invoice', known.unpaidInvoice.id],
    ['admin', 'suspend_client', 'account', idOf('crew')],
    ['admin', 'void', 'payroll', payment!.id],
    ['admin', 'link_login', 'payroll', idOf('marc')],
    ['admin', 'affiliate_suspended', 'affiliate', idOf('affiliate')],
    ['owner', 'printed', 'invoice', known.unpaidInvoice.id],
  ]
  // Inserted one after another, since the history below is ordered by `created_at`.
  for (const [who, action, target_type, target_id] of deeds) {
    // The platform's consoles know of no business that they would be in.
    const entry = { action, target_type, target_id, owner: idOf(who) }
    expect((await backend.client(who).from('admin_audit').insert(entry)).error).toBeNull()
  }

  // Six deeds were written and five come back: the one on the affiliate concerns no record of this
  // business. The admin's entries carried the admin's own id as `owner`, so what places them here
  // is their target.
  const history = await backend
    .client('owner')
    .from('admin_audit')
    .select('action, actor_name, actor_role')
    .order('created_at', { ascending: false })
    .limit(5)
  expect(history.data).toEqual([
    { action: 'printed', actor_name: nameOf('owner'), actor_role: 'client' },
    { action: 'link_login', actor_name: nameOf('admin'), actor_role: 'admin' },
    { action: 'void', actor_name: nameOf('admin'), actor_role: 'admin' },
    { action: 'suspend_client', actor_name: nameOf('admin'), actor_role: 'admin' },
    { action: 'mark_paid', actor_name: nameOf('admin'), actor_role: 'admin' },
  ])
  // `toMatchObject` on an array also compares its length, so the owner's own `printed` must be
  // absent here.
  expect((await backend.client('boss').rpc('operators_trail')).data).toMatchObject([
    { action: 'affiliate_suspended', target: nameOf('affiliate') },
    { action: 'link_login', target: nameOf('marc') },
    { action: 'void' },
    { action: 'suspend_client', target: nameOf('crew') },
    { action: 'mark_paid' },
  ])
  expect((await backend.client('owner').rpc('operators_trail')).error?.code).toBe('42501')
})

test('what people do in a business is noted for the super-admin', async () => {
  const backend = await backendForTest()
  await backend.client('owner').from('customers').insert({ owner: firm, name: 'Adair' })
  // The insert above writes no log itself; the newest row by `id` is the one it caused.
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
