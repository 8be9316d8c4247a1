/*
 * Checks what happens to stored data when a release starts on a database that an older one has
 * used. The database tests start a backend, put rows and columns into it as older releases left
 * them, and drop or thin out wf.repairs, where finished repairs are remembered by name. Then
 * update() sets back the facts about the release and applies the schema, and the tests compare
 * what is stored, and what the told functions answer, with what was there before. The order
 * matters: old data has to be in place before update() runs, since a repair whose name is already
 * in wf.repairs isn't run again.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { backendForTest, type TestBackend } from '../tests/backend'
import { applySchema, schemaFiles } from './schema'
import { firm, idOf } from './seed/world'

/**
 * The tests compare this list with wf.repairs in order and in full, so a new repair file is
 * expected there without a change here, while 00-once must not turn up in that table.
 */
const files = readdirSync('backend/repairs')
  .map((name) => name.replace('.sql', ''))
  .filter((name) => name !== '00-once')
  .sort()

/** When the last release that ran its repairs every time was made, and the one that the tests update to. */
const [LAST, NEXT] = [1_798_136_732, 1_800_000_000]

const done = ({ sql }: TestBackend) =>
  sql('select name from wf.repairs order by name').then((rows) => rows.map(({ name }) => name))

/** What every column of numbers comes to, in every table. */
async function sums({ sql }: TestBackend) {
  // The database writes the queries itself, one for each column, so new tables are covered without
  // a change here. For a contract value it comes to something like: select
  // 'private.jobs.contract_value' as place, count(*), sum(contract_value)::text from private.jobs.
  // System columns have an attnum below 1, and dropped ones stay in the catalog, hence both
  // conditions.
  const columns = await sql<{
    sum: string
  }>(`select format('select %L as place, count(*), sum(%I)::text from %s', attrelid::regclass || '.' || attname, attname, attrelid::regclass) as sum
    from pg_attribute join pg_class on pg_class.oid = attrelid
    where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace) and attnum > 0 and not attisdropped
      and atttypid in ('numeric'::regtype, 'integer'::regtype, 'smallint'::regtype)`)
  // Sorted by place, so that two results can be compared as they are. The sums stay text, which
  // keeps digits that a JavaScript number would round, and the count also shows rows that came or
  // went without changing a sum.
  return sql(`${columns.map(({ sum }) => sum).join(' union all ')} order by 1`)
}

/** Starts the next release on data that was last used by one of that time. */
async function update({ context, sql }: TestBackend, last = LAST) {
  // Deleted and inserted anew rather than updated, so it works whether or not the fact is there,
  // and also when update() is called a second time on the same backend.
  await sql(`delete from local.facts where name = 'release'`)
  await sql(`update local.facts set value = 'older' where name = 'schema'`)
  await sql(`insert into local.facts values ('release', $1)`, [last])
  await applySchema(context.database, NEXT)
}

test('a new database has every repair behind it, by the name of its file', async () => {
  const backend = await backendForTest()
  expect(await done(backend)).toEqual(files)
  expect(await backend.sql('select * from wf.unrepaired')).toEqual([])
})

test('what people have entered is changed by repairs alone, never again at each release', () => {
  // Only a statement at the very start of a line counts: an indented update inside a function
  // passes, one at the margin puts its file's name into the list. A failure therefore says which
  // file it is.
  const changes = schemaFiles.flatMap(([name, sql]) => (/^(update|delete)\b/im.test(sql) ? name : []))
  expect(changes).toEqual([])
})

test('after an update every sum is what it was', async () => {
  const backend = await backendForTest()
  const { sql } = backend
  // What older releases took for billed by its words: the copy of a draw, and of an invoice that had taken a deposit off.
  await sql(
    `with barn as (insert into private.jobs (id, employer, name, status, contract_value) values (gen_random_uuid(), $1, 'Barn', 'Active', 9000) returning id)
     insert into invoices (id, owner, number, amount, job_id, subject, customer_notes)
     select gen_random_uuid(), $1, 'COPY-1', 5000, id, 'Progress draw — Barn', 'Less deposit/progress already billed: -$400.00' from barn`,
    [firm],
  )
  // A database of the last release that ran them every time doesn't know of its repairs yet.
  await sql('drop table wf.repairs')
  // Taken after the old rows are in and before the first update. The second round starts with
  // wf.repairs filled again, so it covers a start with nothing left to repair.
  const before = await sums(backend)
  for (const _release of ['the next', 'the one after']) {
    await update(backend)
    expect(await done(backend)).toEqual(files)
    expect(await sums(backend)).toEqual(before)
  }
})

test('older data is repaired once, and a record that can’t be stays as it is', async () => {
  const backend = await backendForTest()
  const { sql } = backend
  const note = (sum: string) => `Less deposit/progress already billed: -$${sum}.00`
  // Numbered by their place in the list: OLD-1 has a comma in its sum, OLD-2 has twenty digits and
  // can't be taken over, OLD-3 is plain. Further down they come to 1200, null and 30.
  await sql(
    `insert into invoices (id, owner, number, amount, customer_notes)
     select gen_random_uuid(), $1, 'OLD-' || n, 100, notes from unnest($2::text[]) with ordinality as old (notes, n)`,
    [firm, [note('1,200'), note('9'.repeat(20)), note('30')]],
  )
  const noted = () => sql(`select less_billed::float as sum from invoices where number like 'OLD-%' order by number`)
  const deed = await sql(
    `insert into admin_audit (actor, actor_role, owner, action, target_type, target_id)
     select $1, 'admin', $1, 'mark_paid', 'invoice', id from invoices where number = 'OLD-1' returning id`,
    [idOf('admin')],
  )
  // From 80 to 16 hours ago is a shift of 64 hours, the only one that is expected to count as
  // forgotten afterwards.
  await sql(
    `insert into warehouse_shifts (employer, staff_id, clock_in, clock_out)
     select employer, id, now() - interval '80 hours', now() - interval '16 hours' from warehouse_staff where employer = $1 limit 1`,
    [firm],
  )
  const [visit] = await sql(
    `insert into private.jobs (employer, name, customer_name) values ($1, 'Tap', 'dana whitford') returning id, customer_id`,
    [firm],
  )
  // The link is taken away after the insert has returned it, so visit holds what the repair has to
  // find again, from a name in small letters.
  await sql('update private.jobs set customer_id = null where id = $1', [visit!.id])
  // Somebody else has the name of a customer whom this job was for. Dana had been entered twice.
  await sql(
    `insert into tenant_activity_log (tenant_id, module, description)
     select $1, 'customers', format('Customer %s deleted', name) from unnest('{Lee Park,Dana Whitford}'::text[]) name`,
    [firm],
  )
  await sql(
    `insert into private.jobs (employer, name, customer_name, created_at) values ($1, 'Sink', 'Lee Park', '2026-01-01')`,
    [firm],
  )
  // Comes after the job of the same name. The repair must not give that job to this newcomer: its
  // customer_id is expected to stay null.
  await sql(`insert into private.customers (owner, name) values ($1, 'Lee Park')`, [firm])
  // What an older release called billed, and not on which invoice.
  for (const table of ['expenses', 'time_entries']) await sql(`alter table ${table} add column billed boolean`)
  await sql(
    `insert into time_entries (employer, worker, clock_in, clock_out, note, billed)
     values ($1, $2, '2026-01-01 08:00', '2026-01-01 09:00', 'Old hours', true)`,
    [firm, idOf('crew')],
  )
  await sql(
    `insert into expenses (client_id, vendor, spent_on, billable, billed) values ($1, 'Old pipe', '2026-01-01', true, true)`,
    [firm],
  )
  await sql('alter table service_visits add column invoiced boolean')
  await sql('update service_visits set invoiced = true')
  // Lines of work orders said themselves that they are billed, some of them without an invoice.
  const order = [
    { id: 'a', rate: 12, billed: true, invoice_id: null },
    { id: 'b', rate: null, billed: false, invoice_id: null },
  ]
  // Keeps the table's own triggers from touching rows in the old form. They are on again before
  // the update, so the repairs run under the usual conditions.
  await sql('alter table work_orders disable trigger user')
  await sql(`insert into work_orders (employer, title, line_items) values ($1, 'Old order', $2)`, [
    firm,
    JSON.stringify(order),
  ])
  // Others only as a whole.
  await sql('alter table work_orders drop constraint work_orders_status_check')
  await sql(
    `insert into work_orders (employer, title, status, line_items) values ($1, 'Older order', 'fully_invoiced', '[{"id": "a", "rate": 12}]')`,
    [firm],
  )
  await sql('alter table work_orders enable trigger user')
  // So did projects and extra work.
  await sql('alter table private.jobs add column drawn_amount numeric')
  await sql('alter table private.change_orders disable trigger user')
  // Of 900, 300 are drawn, so 600 are expected to be left; the two change orders of 100 below
  // don't alter that.
  const [barn] = await sql(
    `insert into private.jobs (employer, name, status, contract_value, drawn_amount) values ($1, 'Old barn', 'Active', 900, 300) returning id`,
    [firm],
  )
  await sql(
    `insert into private.change_orders (employer, job_id, title, amount, status, decided_at)
     select $1, $2, status, 100, status, now() from unnest('{approved,invoiced}'::text[]) status`,
    [firm, barn!.id],
  )
  await sql('alter table private.change_orders enable trigger user')
  // Without the table no repair counts as done, so all of them run on the rows above. This has to
  // follow the last piece of old data.
  await sql(`drop table wf.repairs`)
  // One before LAST, unlike the test above: here the sums in the notes are read into less_billed,
  // there the numbers must stay as they were.
  await update(backend, LAST - 1)
  const marked = await sql(
    `select told.billed(e) from expenses e where vendor = 'Old pipe'
     union all select told.billed(t) from time_entries t where note = 'Old hours'`,
  )
  expect(marked).toEqual([{ billed: true }, { billed: true }])
  expect(await sql('select from service_visits v where not told.invoiced(v)')).toEqual([])
  expect(await sql(`select customer_id from private.jobs where customer_name = 'Lee Park'`)).toEqual([
    { customer_id: null },
  ])
  expect(await sql('select 1 from warehouse_shifts where forgotten')).toHaveLength(1)
  expect(await sql('select id, customer_id from private.jobs where id = $1', [visit!.id])).toEqual([visit])
  expect(await sql('select owner from admin_audit where id = $1', [deed[0]!.id])).toEqual([{ owner: firm }])
  expect(await noted()).toEqual([{ sum: 1200 }, { sum: null }, { sum: 30 }])
  const orders = `select line_items as held, told.line_items(o) as told, told.status(o) as status from work_orders o where title = 'Old order'`
  const held = order.map(({ id, rate }) => ({ id, rate }))
  // The lines themselves lose billed and invoice_id, and told.line_items gives both back. One line
  // of two is billed, hence partially_invoiced.
  expect(await sql(orders)).toEqual([{ held, told: order, status: 'partially_invoiced' }])
  expect(await sql(`select told.status(o) as status from work_orders o where title = 'Older order'`)).toEqual([
    { status: 'fully_invoiced' },
  ])
  const drawn =
    'select drawn_amount::int as drawn, (select unbilled::int from wf.contracts(array[id])) as left from jobs where id = $1'
  expect(await sql(drawn, [barn!.id])).toEqual([{ drawn: 300, left: 600 }])
  // A numeric column takes NaN, and PostgreSQL ranks it above every number, so a check for a lower
  // bound alone would let it through.
  await expect(sql(`update private.jobs set contract_value = 'NaN' where id = $1`, [barn!.id])).rejects.toThrow(
    'real_values',
  )
  expect(await sql('select title, status from change_orders where job_id = $1 order by title', [barn!.id])).toEqual([
    { title: 'approved', status: 'approved' },
    { title: 'invoiced', status: 'invoiced' },
  ])
  expect(await done(backend)).toEqual(files)
  // A left join, so that a failed record which isn't an invoice would show up too, with no number.
  const left = await sql(`select repair, number from wf.unrepaired left join invoices on id = record`)
  expect(left).toEqual([{ repair: '02-sales', number: 'OLD-2' }])

  // A probe: 02-sales is still in wf.repairs, so the next update must leave this null. If it ran
  // again, the note would bring back 1200.
  await sql(`update invoices set less_billed = null where number = 'OLD-1'`)
  // The last release with columns for what is billed knew the book already.
  await sql('alter table callbacks add column invoice_id uuid references invoices')
  await sql(`update callbacks set invoice_id = (select id from invoices where number = 'OLD-1')`)
  // Nobody knows any more on which invoice this one is. The office had chosen the option.
  await sql(
    'alter table estimates add column converted_invoice uuid references invoices, add column deposit_billed numeric',
  )
  await sql(
    `insert into estimates (owner, number, status, amount, chosen_option) values ($1, 'OLD-3', 'invoiced', 50, 1)`,
    [firm],
  )
  // Only these two run again in the next update, now that their old columns exist.
  await sql(`delete from wf.repairs where name in ('15-callbacks', '15-estimates')`)
  await update(backend)
  // Goes over all estimates, so the check below shows that OLD-3 stays invoiced even though its
  // converted_invoice was left empty. The chosen option moves from the row to what
  // told.chosen_option answers.
  await sql(`select wf.mark_estimates(array(select id from estimates))`)
  const estimate = `select status, chosen_option as chosen, told.chosen_option(e) as billed from estimates e where number = 'OLD-3'`
  expect(await sql(estimate)).toEqual([{ status: 'invoiced', chosen: null, billed: 1 }])
  await expect(sql(`update estimates set amount = 'NaN' where number = 'OLD-3'`)).rejects.toThrow('real_values')
  expect(await sql('select distinct number from invoices i join callbacks c on told.invoice_id(c) = i.id')).toEqual([
    { number: 'OLD-1' },
  ])
  expect(await noted()).toEqual([{ sum: null }, { sum: null }, { sum: 30 }])
})
