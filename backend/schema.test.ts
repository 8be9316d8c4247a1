/*
 * Checks how a database comes up to the schema of a release: at a first start, over an older
 * release, after a backup that lost its rights, beside a server still at work and on a hosted
 * service. Several tests take a ready database, spoil a fact, a rule or a right in it, run
 * `applySchema` again and compare what they read before and after. The fact matters, because
 * `applySchema` renews nothing while `schema` and `rights` both agree with the release. Others
 * hold the text of `schemaFiles` to rules of its own.
 */
import { expect, onTestFinished, test } from 'vitest'
import { backendForTest } from '../tests/backend'
import { type Database, openDatabase } from './database'
import firstColumns from './first-columns.txt?raw'
import renewal from './renewal.sql?raw'
import rights from './rights.sql?raw'
import { applySchema, schemaFiles } from './schema'
import { firm, idOf } from './seed/world'

const server = process.env.TEST_DATABASE_URL

async function emptyDatabase(): Promise<Database> {
  if (server) await useServer('create database empty')
  const database = await openDatabase(
    server ? { url: Object.assign(new URL(server), { pathname: '/empty' }).href } : {},
  )
  onTestFinished(async () => {
    // Closing comes first: PostgreSQL refuses to drop a database while somebody is connected to
    // it.
    await database.close()
    if (server) await useServer('drop database empty')
  })
  return database
}

async function useServer(step: string): Promise<void> {
  const root = await openDatabase({ url: server })
  await root.query(step)
  await root.close()
}

/** What every column of numbers comes to, in every table. */
const SUMS = `select format('select %L as place, count(*), sum(%I)::text from %s', attrelid::regclass || '.' || attname, attname, attrelid::regclass) as sum
  from pg_attribute join pg_class on pg_class.oid = attrelid
  where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace) and attnum > 0 and not attisdropped
    and atttypid in ('numeric'::regtype, 'integer'::regtype, 'smallint'::regtype)`

test('a start after an older release keeps what people have entered and leaves nothing of the old rules', async () => {
  const { context, sql } = await backendForTest()
  const { database } = context
  // Lists names and signatures, not bodies: a function that changed only inside looks the same
  // here.
  const rules = () =>
    sql(`
      select 'policy' as kind, format('%s: %s', polrelid::regclass, polname) as name from pg_policy
      union all select 'trigger', format('%s: %s', tgrelid::regclass, tgname) from pg_trigger where not tgisinternal
      union all select 'function', oid::regprocedure::text from pg_proc where pronamespace::regnamespace::text in ('public', 'wf', 'told')
      union all select 'view', oid::regclass::text from pg_class where relkind = 'v' and relnamespace = 'public'::regnamespace
      order by 1, 2`)
  // Works in two steps: `SUMS` writes one select for each column of numbers, and these are joined
  // into a single query. A lost row shows in the count; two changes that cancel each other out in
  // a sum would not show.
  const entered = async () => {
    const columns = await sql<{ sum: string }>(SUMS)
    return sql(`${columns.map(({ sum }) => sum).join(' union all ')} order by 1`)
  }
  const [rulesBefore, enteredBefore] = [await rules(), await entered()]

  // With `schema` unlike `schemaVersion`, the next start renews everything. The rest is what an
  // older release might leave: a policy, a function and a trigger that must go, a second
  // `worker_name` with other parameters, which `create or replace` would leave standing, and a
  // missing `my_alias` that must come back.
  await database.execute(`
    update local.facts set value = 'older' where name = 'schema';
    create policy "Everybody reads customers" on private.customers using (true);
    create function worker_name(p_id uuid, p_short boolean) returns text language sql return 'a twin';
    create or replace function wf.zone(business uuid, at timestamptz) returns text language sql return 'UTC';
    create function wf.old_rule() returns trigger language plpgsql as 'begin return null; end';
    create trigger old_rule before insert on private.customers for each row execute function wf.old_rule();
    drop function my_alias;`)
  await applySchema(database)
  await sql('select local.follow_publication()')

  expect(await rules()).toEqual(rulesBefore)
  expect(await entered()).toEqual(enteredBefore)
})

test('a repair of what people have entered runs once in the life of a database, or not at all', async () => {
  const { sql } = await backendForTest()
  const repair = (change: string) => sql(`select wf.once('01-longer-terms', $1)`, [change])
  const longer = 'update invoices set due_on = due_on + 1'
  const due = async () => (await sql('select min(due_on)::text as day from invoices'))[0]!.day
  const before = await due()
  // The change itself succeeds before the division fails. Both must be undone together, and the
  // name must not count as used, or the next call would pass over the repair.
  await expect(repair(`${longer}; select 1 / 0`)).rejects.toThrow('division by zero')
  expect(await due()).toBe(before)
  await repair(longer)
  const repaired = await due()
  await repair(longer)
  expect([repaired > before, await due()]).toEqual([true, repaired])
})

test('no file of the schema changes what people have entered: it would do so at each release', () => {
  // Only statements at the very start of a line count. An indented `update` in the body of a
  // function passes, as it runs when the function is called.
  const changes = schemaFiles.flatMap(([name, sql]) => (/^(update|delete)\b/im.test(sql) ? name : []))
  expect(changes).toEqual([])
})

// The list has the columns with which each table came. A table that came after 1.0 joins it with its first release.
test('a column that a table got later has a line of its own: installed databases pass over `create table`', async () => {
  const { sql } = await backendForTest()
  // Writes the line that each later column needs. If the list had `invoices: id amount` and the
  // table also had `due_on`, the answer would be `alter table invoices add column if not exists
  // due_on`, and some file must have that text at the start of a line.
  const later = await sql<{ line: string }>(
    `select format('alter table %s add column if not exists %I', attrelid::regclass, attname) as line
     from regexp_split_to_table($1, '\\n') listed
     join pg_attribute on attrelid = to_regclass(split_part(listed, ':', 1)) and attnum > 0 and not attisdropped
     where attname <> all (string_to_array(split_part(listed, ': ', 2), ' '))`,
    [firstColumns.trim()],
  )
  const lines = schemaFiles.flatMap(([, text]) => text.match(/^alter table \S+ add column if not exists \S+/gm) ?? [])
  expect(later.map(({ line }) => line).filter((line) => !lines.includes(line))).toEqual([])
})

test('a first start that was cut short begins again', async () => {
  const database = await emptyDatabase()
  // Passes on the real transaction with an `execute` that throws at the last file. The files
  // before it have run by then, so nearly the whole schema has to be undone.
  const transaction: typeof database.transaction = (work) =>
    database.transaction((connection) =>
      work({
        ...connection,
        execute: async (sql) => {
          if (sql === schemaFiles.at(-1)![1]) throw new Error('killed')
          await connection.execute(sql)
        },
      }),
    )
  await expect(applySchema({ ...database, transaction })).rejects.toThrow('killed')
  await applySchema(database)
  expect((await database.query(`select from local.facts where name = 'release'`)).count).toBe(1)
})

// Both cases keep the schema `wf`, by which `refuseForerunners` knows a used database. One lacks
// the fact `first`, the other the whole table of facts.
test.each([
  ['that knew its release', `delete from local.facts where name = 'first'`],
  ['that knew nothing of itself', 'drop schema local cascade'],
])('data of a build before 1.0 %s is refused, and nothing in it changes', async (_case, older) => {
  const { context, sql } = await backendForTest()
  await sql(older)
  // `xmin` names the transaction that wrote a row, so a table that was altered, or made anew under
  // its old name, shows as well.
  const rows = () => sql('select oid::regclass::text as name, xmin from pg_class order by 1')
  const before = await rows()
  await expect(applySchema(context.database)).rejects.toThrow('or start the build that wrote it.')
  expect(await rows()).toEqual(before)
})

test('a backup that lost its roles and rights on the way gets them back at the start', async () => {
  const { context, sql } = await backendForTest()
  await sql(`delete from local.facts where name = 'rights'`)
  await applySchema(context.database)
  const before = await sql(rights)
  await sql('drop owned by anon, authenticated, service_role')
  // Roles belong to the whole server, where other databases may depend on them, so there only
  // their rights go.
  if (context.database.kind === 'embedded') await sql('drop role anon, authenticated, service_role')
  await applySchema(context.database)
  expect(await sql(rights)).toEqual(before)
})

test('an older release refuses the data of a newer one, and changes nothing', async () => {
  const { context, sql } = await backendForTest()
  const { database } = context
  const facts = () => sql('select * from local.facts order by name')
  // The setting ends with its transaction, so both statements have to run in one. The changed fact
  // then makes the next start renew instead of finding all in order.
  const becomeAnother = `select set_config('wrenfold.release', '9999999999', true);
    update local.facts set value = 'another' where name = 'schema'`
  await database.transaction((connection) => connection.execute(becomeAnother))
  // Months count from 0, so 4 is May, and a release is given in seconds. This start records May 2;
  // the later one claims to be of May 1.
  await applySchema(database, Date.UTC(2026, 4, 2) / 1000)
  await database.transaction((connection) => connection.execute(becomeAnother))
  const newer = await facts()
  await expect(applySchema(database, Date.UTC(2026, 4, 1) / 1000)).rejects.toThrow('a newer Wrenfold, of May 2, 2026.')
  expect(await facts()).toEqual(newer)
})

test.runIf(server)('a release starts while a server of the older one is at work', async () => {
  const { context, sql } = await backendForTest()
  const { database } = context
  await sql(`update local.facts set value = 'older' where name = 'schema'`)
  let start = Promise.resolve()
  const work = database.transaction(async (older) => {
    await older.execute('lock table private.customers in access share mode')
    // Not awaited here: the start needs a lock that this transaction holds, so waiting for it
    // inside would never end.
    start = applySchema(database)
    // A lock that isn't granted shows that the start has come as far as this table. It has written
    // the fact `schema` by then, since `renew` does that first.
    const waiting = `select from pg_locks where relation = 'private.customers'::regclass and not granted`
    await expect.poll(async () => (await older.query(waiting)).count).toBe(1)
    // Now each waits for the other, and the database ends the one that came first.
    await older.execute(`update local.facts set value = value where name = 'schema'`)
  })
  // On a busy machine that may be the other one.
  await work.catch(({ code }) => expect(code).toBe('40P01'))
  await expect(start).resolves.toBeUndefined()
})

test('every table finds the rows of one business without reading those of all', async () => {
  const backend = await backendForTest()
  const scanned = await backend.sql(`
    select relname from pg_class join pg_attribute on attrelid = pg_class.oid and attname = wf.business_column(pg_class.oid)
    where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
      and not exists (select from pg_index where indrelid = attrelid and indkey[0] = attnum)`)
  expect(scanned).toEqual([])

  // Nor where somebody has nearly all of them.
  await backend.sql(`insert into items (owner, name) select $1, 'Item' from generate_series(1, 30000)`, [idOf('other')])
  const plan = await backend.context.database.transaction(async (connection) => {
    // A generic plan is made without knowing `$1`, so it can't count on `firm` having few rows.
    // `set local` ends with the transaction, which is why the plan is asked for in the same one.
    await connection.execute(`analyze items; set local plan_cache_mode = force_generic_plan;
      prepare priced (uuid) as select rate from items where owner = $1 limit 50`)
    return (await connection.query(`explain execute priced ('${firm}')`)).rows
  })
  expect(JSON.stringify(plan)).toContain('Index')
})

// There the sign-in users, the stored files and the roles belong to the service; the schema's own role may use them only.
test.runIf(server)('the schema stands on a hosted service, where its role owns nothing but the schema', async () => {
  const root = await openDatabase({ url: server })
  await root.execute('create database hosted')
  await root.execute(`
    create role hosted_service;
    create role hosted_schema login bypassrls;
    grant create on database hosted to hosted_schema;`)
  await root.close()
  const hosted = Object.assign(new URL(server!), { pathname: '/hosted' })
  const service = await openDatabase({ url: hosted.href })
  await service.execute(schemaFiles[0]![1])
  await service.execute(`
    alter table auth.users owner to hosted_service;
    alter publication supabase_realtime owner to hosted_schema;
    grant create on schema public to hosted_schema;
    grant usage on schema auth, storage to hosted_schema;
    grant all on auth.users, storage.buckets to hosted_schema;
    -- the service lets it write policies there, which elsewhere only the owner may
    alter table storage.objects owner to hosted_schema;`)
  await service.close()
  const schema = await openDatabase({ url: Object.assign(hosted, { username: 'hosted_schema' }).href })
  // As SETUP-PORTAL.md says, with what the first release leaves to the second.
  const release = [
    ['renewal', renewal] as const,
    ...schemaFiles.filter(([name]) => /^\.\/(schema|repairs)\//.test(name)),
  ]
  // PostgreSQL won't replace a function by one with another return type, so the second round gets
  // through only if this one is dropped first.
  const older = `
    create policy "Everybody reads customers" on private.customers using (true);
    drop function worker_name;
    create function worker_name(p_id uuid) returns uuid language sql return p_id;`
  // The release runs on a database without its schema, then over its own result with the older
  // rules in it. The name given to `expect` tells which file failed.
  for (const [name, sql] of [...release, ['older', older] as const, ...release]) {
    await expect(schema.execute(sql), name).resolves.toBeUndefined()
  }
  expect((await schema.query(`select from pg_policy where polname = 'Everybody reads customers'`)).rows).toEqual([])
  await schema.close()
})
