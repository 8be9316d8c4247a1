/*
 * Tries to store JSON in forms that the tables don't accept, and checks that such values from
 * earlier don't block later work. The first test sends malformed rows as an owner and then
 * searches the database's catalog for writable JSON columns without a shape trigger. The second
 * plants a malformed estimate while triggers are off, then edits it as an ordinary user would.
 */
import { expect, test } from 'vitest'
import { backendForTest, type Client, idOf } from '../../tests/backend'
import { firm } from '../seed/world'

test('no list takes what its pages would never write, nor a record within a row', async () => {
  const backend = await backendForTest()
  const office = backend.client('owner')
  // The casts are needed because the rows are wrong on purpose and the types would reject them.
  const add = (table: string, row: object) => office.from(table as 'invoices').insert(row as never)
  // Begins with a good line and replaces one field, so that only this field can be the cause of a
  // refusal.
  const line = (more: object) => [{ desc: 'Work', qty: 1, rate: 5, ...more }]
  // Size counts as well as type: 1e20 is a proper number and is refused all the same.
  const refused: [table: string, row: object][] = [
    ['work_orders', { employer: firm, line_items: [{ id: 'a', billed: 'maybe' }] }],
    ['work_orders', { employer: firm, line_items: [{ id: 'a', billed: true, invoice_id: 'x' }] }],
    ['work_orders', { employer: firm, photos: [{}] }],
    ['invoices', { owner: firm, line_items: line({ qty: 'two' }) }],
    ['invoices', { owner: firm, line_items: line({ rate: 1e20 }) }],
    ['invoices', { owner: firm, line_items: [[5]] }],
    ['invoices', { owner: firm, line_items: { 0: 'x' } }],
    ['estimates', { owner: firm, options: [{ amount: 5, line_items: 'x' }] }],
    ['estimates', { owner: firm, options: [{ amount: 5, line_items: line({ gst: 'no' }) }] }],
    ['purchase_orders', { employer: firm, items: [{ name: 'Pipe', material_id: 'x' }] }],
    ['jobs', { employer: firm, name: 'Attic', budget_by_code: { General: 'x' } }],
    ['jobs', { employer: firm, name: 'Attic', report: [] }],
    ['worker_tasks', { employer: firm, worker: idOf('crew'), title: 'Pump', steps: [5] }],
  ]
  for (const [table, row] of refused) {
    const { error } = await add(table, row)
    // The sentence is matched, because a row could also be refused for some other reason, which
    // would prove nothing about its shape.
    expect(error?.message, JSON.stringify(row)).toMatch(/^This wasn't saved: its [a-z ]+ came in a form/)
  }
  for (const change of [{ payment_terms: { days: 1 } }, { custom_taxes: [{ name: 'VAT', pct: '20 %' }] }]) {
    const { error } = await office.from('client_settings').update(change).eq('client_id', firm)
    // 23514 is Postgres's code for a violated check.
    expect(error?.code).toBe('23514')
  }
  // Whatever else people may write as JSON has a shape as well.
  const open = await backend.sql(
    `select relname || '.' || attname as place from pg_attribute join pg_class on pg_class.oid = attrelid
     where relkind = 'r' and relnamespace::regnamespace::text in ('public', 'private') and atttypid = 'jsonb'::regtype and not attisdropped
       and has_column_privilege('authenticated', attrelid, attnum, 'insert, update')
       and exists (select from pg_policy where polrelid = attrelid and polcmd in ('*', 'a', 'w'))
       and not exists (select from pg_trigger where tgrelid = attrelid and tgname = '0 shape of ' || attname)`,
  )
  // What the trail says beside its sentence is nobody's to read as anything.
  expect(open).toEqual([{ place: 'admin_audit.detail' }])
})

test('what is stored in another shape from before stops no work on the rest', async () => {
  const { client, sql } = await backendForTest()
  const office: Client = client('owner')
  const old = { desc: 'Old', qty: 'two' }
  // In this mode Postgres skips ordinary triggers, so the malformed estimate can be stored. The
  // mode belongs to the session and has to be set back before the edits below, or nothing would
  // check them.
  await sql(`set session_replication_role = replica`)
  const [order] = await sql(
    `insert into estimates (owner, number, photos, line_items) values ($1, 'E-OLD', '[7]', $2) returning id`,
    [firm, JSON.stringify([old])],
  )
  await sql(`set session_replication_role = origin`)
  const change = (row: object) =>
    office
      .from('estimates')
      .update(row as never)
      .eq('id', order!.id)
      .select('line_items, photos')
  // The old values are sent back unchanged along with a new subject, as a form that saves
  // everything would do.
  expect((await change({ subject: 'Roof', photos: [7], line_items: [old] })).error).toBeNull()
  const added = await change({ line_items: [old, { desc: 'New', qty: 2 }] })
  expect(added.data).toMatchObject([{ line_items: [old, { qty: 2 }], photos: [7] }])
  // The old line is still tolerated beside it; the new one alone causes the refusal.
  expect((await change({ line_items: [old, { desc: 'New', qty: 'three' }] })).error?.code).toBe('23514')
})
