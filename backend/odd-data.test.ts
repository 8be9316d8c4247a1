/*
 * Spoils the data of a test database with values that fit their column types but make no sense,
 * marks the database as older and applies the schema again, once for each entry of ODD. The rounds
 * build on each other, since nothing is reset in between. Afterwards it reads wf.unrepaired to see
 * how the repairs went and lets the scheduled work run over what is left.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../tests/backend'
import { startWork } from './scheduled-work'
import { applySchema } from './schema'

/** What older releases took from anybody, by the type of the column. */
const ODD: Record<string, string>[] = [
  {
    text: `(select string_agg(md5(random()::text), '') from generate_series(1, 200))`,
    jsonb: `'"maybe"'`,
    numeric: `'NaN'`,
    time: `'infinity'`,
  },
  {
    text: `''`,
    jsonb: `'[null, 1, "a", {"id": "a", "billed": "maybe", "invoice_id": "b", "rate": "1e400", "start_time": "noon"}]'`,
    numeric: '1e20',
    time: `'-infinity'`,
  },
  {
    text: `'Less deposit/progress already billed: -$99999999999999999999.00'`,
    jsonb: `regexp_replace(%s::text, '(": )("[^"]*"|[0-9.]+|true|false|null)', '\\1"maybe"', 'g')::jsonb`,
    numeric: '-1',
    time: `'0001-01-01 BC'`,
  },
]

/**
 * Check constraints with these names don't keep a column out of the test, because they are dropped
 * before the odd values are written.
 */
const GUARDS = `'{real_values, breaks_readable}'`
const TABLES = `relnamespace in ('public'::regnamespace, 'private'::regnamespace)`

test('a release starts whatever people have written into the data of an older one', async () => {
  const { context, sql } = await backendForTest()
  const { database } = context
  // Leaves out columns under a foreign key, another check or a unique index, where the odd values
  // could not be stored. An index on an expression has no column number in indkey, so its
  // definition is searched for lower(…) instead. Dates and timestamps share the type 'time' to
  // match the keys of ODD.
  const columns = await sql<{ place: string; name: string; type: string }>(`
    select attrelid::regclass::text as place, quote_ident(attname) as name,
      case when atttypid in ('date'::regtype, 'timestamptz'::regtype) then 'time' else format_type(atttypid, null) end as type
    from pg_attribute join pg_class on pg_class.oid = attrelid
    where relkind = 'r' and ${TABLES} and attnum > 0 and not attisdropped
      and atttypid in ('text'::regtype, 'jsonb'::regtype, 'numeric'::regtype, 'date'::regtype, 'timestamptz'::regtype)
      and not exists (select from pg_constraint where conrelid = attrelid and attnum = any (conkey)
        and (contype = 'f' or contype = 'c' and conname <> all (${GUARDS})))
      and not exists (select from pg_index where indrelid = attrelid and indisunique
        and (attnum = any (indkey) or pg_get_indexdef(indexrelid) like '%lower(' || attname || ')%'))`)
  // Plain indexes go, too: a btree refuses very long entries, and the first round writes texts of
  // 6400 characters. The list is read once and used in each round, hence “if exists”.
  const older = await sql<{ step: string }>(`
    select format('alter table %s drop constraint if exists %I', conrelid::regclass, conname) as step
    from pg_constraint where conname = any (${GUARDS})
    union all select format('drop index if exists %s', indexrelid::regclass)
    from pg_index join pg_class on pg_class.oid = indrelid where ${TABLES} and not indisunique`)

  for (const [round, odd] of ODD.entries()) {
    // Constraints and indexes have to go before the updates. Each update takes every other row by
    // its place in the page: a ctid of (0,5) reads as a point whose second number is 5.
    // Neighbouring columns take opposite halves, and the next round swaps them, so odd values
    // stand beside ordinary ones.
    const steps = [
      ...older.map(({ step }) => step),
      'drop table wf.repairs',
      `delete from local.facts where name = 'release'`,
      `update local.facts set value = 'older' where name = 'schema'`,
      ...columns.map(
        ({ place, name, type }, at) => `update ${place} set ${name} = ${odd[type]!.replace('%s', name)}
          where ${name} is not null and (ctid::text::point)[1]::int % 2 = ${(at + round) % 2}`,
      ),
    ]
    // Each by itself: the backend's own work goes on beside it.
    for (const step of steps) {
      // The replica role keeps ordinary triggers and foreign key checks from firing. “set local”
      // lasts until the transaction ends, so both statements must share one.
      await database.transaction(({ execute }) => execute(`set local session_replication_role = replica; ${step}`))
    }
    await applySchema(database)
  }
  const failed = await sql('select repair, reason from wf.unrepaired where record is null')
  expect(failed, 'repairs of which one record stopped all').toEqual([])
  // Some records must have been set aside, or the check above would pass without any repair having
  // met odd data.
  expect(await sql('select from wf.unrepaired')).not.toEqual([])

  const begun = new Date()
  const stop = startWork(context)
  const ran = () => sql('select name, failure from wf.repeated_work where last_start >= $1', [begun])
  await expect.poll(ran).toContainEqual({ name: 'commission_run', failure: null })
  await stop()
  expect((await ran()).filter(({ failure }) => failure)).toEqual([])
})
