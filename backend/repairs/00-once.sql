-- The files after this one repair older data, each once in the life of a database. Nothing that somebody wrote into a record may keep
-- a release from its start: one that can't be repaired stays as it is, and is noted with the reason.
create table if not exists wf.unrepaired (
  repair text not null,
  -- missing where the whole repair failed: the next release tries it again
  record uuid,
  reason text not null,
  at timestamptz not null default now()
);
do $$
begin
  if to_regclass('wf.repairs') is not null then return; end if;
  create table wf.repairs (name text primary key, done_at timestamptz not null default now());
  if to_regclass('local.facts') is null then return; end if;
  -- These ran at every release until this one. On newer data they would take for old what isn't.
  insert into wf.repairs select unnest('{01-settings, 02-sales, 03-billed-before, 04-crew, 05-service-and-stock, 06-partners}'::text[])
  where exists (select from local.facts where name = 'release' and value::bigint >= 1798136732);
end $$;

create or replace function wf.once(repair text, work text) returns void language plpgsql as $$
begin
  if exists (select from wf.repairs where name = repair) then return; end if;
  perform set_config('wrenfold.repair', repair, true);
  execute work;
  insert into wf.repairs (name) values (repair);
exception when deadlock_detected then raise;
  when others then insert into wf.unrepaired (repair, reason) values (repair, sqlerrm);
end $$;

-- Does a step for the records whose ids it gets as $1: for all at once, or else for as many as it can be done for.
create or replace function wf.repair(records uuid[], step text) returns void language plpgsql as $$
declare
  half constant integer := coalesce(cardinality(records), 0) / 2;
begin
  begin
    execute step using coalesce(records, '{}');
    return;
  exception when deadlock_detected then raise;
    when others then
      if half = 0 then
        insert into wf.unrepaired (repair, record, reason) values (coalesce(current_setting('wrenfold.repair', true), ''), records[1], sqlerrm);
        return;
      end if;
  end;
  perform wf.repair(records[:half], step);
  perform wf.repair(records[half + 1:], step);
end $$;
