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
