-- What holds no data of an older release goes before the new one is made: policies, triggers, views and functions.
-- A renamed policy would stay in force otherwise, and a procedure with new parameters get a twin.
do $$
declare
  old record;
begin
  for old in
    select format('drop policy %I on %s', polname, polrelid::regclass) as command
    from pg_policy join pg_class on pg_class.oid = polrelid
    where relnamespace::regnamespace::text in ('public', 'private', 'storage')
    union all
    select format('drop trigger %I on %s', tgname, tgrelid::regclass)
    from pg_trigger join pg_class on pg_class.oid = tgrelid
    where not tgisinternal and relnamespace::regnamespace::text in ('public', 'private', 'auth', 'storage')
  loop
    execute old.command;
  end loop;
  for old in
    select format('drop view %s cascade', oid::regclass) as command from pg_class
    where relkind = 'v' and relnamespace = 'public'::regnamespace
    union all
    select format('drop function %s', oid::regprocedure) from pg_proc
    where pronamespace::regnamespace::text in ('public', 'wf')
  loop
    begin
      execute old.command;
    exception when dependent_objects_still_exist then null; -- a default or an index asks it: it is replaced in place
    end;
  end loop;
end $$;
