-- Procedures that act with more rights than their caller work on the tables themselves, not on the views that
-- hide columns (`wf.show`).
do $$
declare
  procedure regprocedure;
begin
  for procedure in
    select oid from pg_proc
    where prosecdef and pronamespace in ('public'::regnamespace, 'wf'::regnamespace, 'told'::regnamespace) and 'search_path=public' = any (proconfig)
  loop
    execute format('alter function %s set search_path = private, public, pg_temp', procedure);
  end loop;
end $$;

-- Every step that a table names has been told by now, and only the schema itself names steps and ties keys.
do $$
declare
  untold text := (select string_agg(oid::regprocedure::text, ', ') from pg_proc where prosrc = wf.untold());
begin
  if untold is not null then raise exception 'Nothing tells what happens in %.', untold; end if;
end $$;
drop function wf.name_steps, wf.untold, wf.tie;
