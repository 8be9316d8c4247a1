import { expect, test } from 'vitest'
import { backendForTest } from '../tests/backend'
import { applySchema } from './schema'

test('a start after an older release keeps the rows and leaves nothing of the old rules', async () => {
  const { context, sql } = await backendForTest()
  const { database } = context
  const rules = () =>
    sql(`
      select 'policy' as kind, format('%s: %s', polrelid::regclass, polname) as name from pg_policy
      union all select 'trigger', format('%s: %s', tgrelid::regclass, tgname) from pg_trigger where not tgisinternal
      union all select 'function', oid::regprocedure::text from pg_proc where pronamespace::regnamespace::text in ('public', 'wf')
      union all select 'view', oid::regclass::text from pg_class where relkind = 'v' and relnamespace = 'public'::regnamespace
      order by 1, 2`)
  const rows = () =>
    sql('select (select count(*) from invoices) as invoices, (select count(*) from profiles) as people')
  const [rulesBefore, rowsBefore] = [await rules(), await rows()]

  await database.execute(`
    update local.facts set value = 'older' where name = 'schema';
    create policy "Everybody reads customers" on customers using (true);
    create function worker_name(p_id uuid, p_short boolean) returns text language sql return 'a twin';
    create or replace function wf.zone(business uuid, at timestamptz) returns text language sql return 'UTC';
    create function wf.old_rule() returns trigger language plpgsql as 'begin return null; end';
    create trigger old_rule before insert on customers for each row execute function wf.old_rule();
    drop function my_alias;`)
  await applySchema(database)
  await sql('select local.follow_publication()')

  expect(await rules()).toEqual(rulesBefore)
  expect(await rows()).toEqual(rowsBefore)
})
