-- What holds no data of an older release goes before the new one is made: policies, triggers, views and functions.
-- A renamed policy would stay in force otherwise, and a procedure with new parameters get a twin. On a hosted service the
-- sign-in users and stored files have triggers of the service's own: there only ours go.
do $$
declare
  old record;
begin
  for old in
    select format('drop policy %I on %s', polname, polrelid::regclass) as command
    from pg_policy join pg_class on pg_class.oid = polrelid
    where relnamespace::regnamespace::text in ('public', 'private') or polrelid = to_regclass('storage.objects')
    union all
    select format('drop trigger %I on %s', tgname, tgrelid::regclass)
    from pg_trigger join pg_class on pg_class.oid = tgrelid
    join pg_proc on pg_proc.oid = tgfoid
    where not tgisinternal and (relnamespace::regnamespace::text in ('public', 'private')
      or relnamespace::regnamespace::text in ('auth', 'storage') and pronamespace::regnamespace::text in ('public', 'wf', 'told'))
  loop
    begin
      execute old.command;
    exception when insufficient_privilege then
      -- a trigger on the service's own table: it is replaced in place
      if old.command like 'drop policy%' then raise; end if;
    end;
  end loop;
  for old in
    select format('drop view if exists %I.%I cascade', relnamespace::regnamespace, relname) as command from pg_class
    where relkind = 'v' and relnamespace::regnamespace::text in ('public', 'wf')
    union all
    -- the latest first, for a parameter's default may ask an earlier one
    select * from (select format('drop function if exists %s', oid::regprocedure) from pg_proc
      where pronamespace::regnamespace::text in ('public', 'wf', 'told') order by oid desc) functions
  loop
    begin
      execute old.command;
    exception when dependent_objects_still_exist then null; -- a default, an index or the service asks it: it is replaced in place
    end;
  end loop;
end $$;
