-- What the crew in the field may see and change of the office's records. Rows that also hold prices or costs
-- are closed to them; they work on such a table through its view `crew_<table>`, which leaves the money out.

-- With these a record can name only jobs and customers of its own business.
create unique index if not exists jobs_of_business on jobs (id, employer);
create unique index if not exists customers_of_business on customers (id, owner);

-- The jobs that the signed-in crew member leads.
create or replace function wf.led_jobs() returns uuid[]
language sql stable security definer set search_path = public as $$
  select coalesce(array_agg(id), '{}') from jobs where employer = wf.crew_of() and lead_worker = any (wf.selves())
$$;
grant execute on function wf.led_jobs to anon, authenticated, service_role;

-- A trigger before updates: crew members change only the columns it is given.
create or replace function wf.limit_crew() returns trigger language plpgsql as $$
declare
  changed text;
begin
  if wf.crew_of() is null then return new; end if;
  select key into changed from jsonb_each(to_jsonb(new))
  where value is distinct from to_jsonb(old) -> key and key <> all (tg_argv) limit 1;
  if changed is not null then
    raise exception 'Only the office can change the field "%" here.', changed using errcode = '42501';
  end if;
  return new;
end $$;

-- Whether somebody belongs to a business: its owner or one of its people.
create or replace function wf.works_for(person uuid, business uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from profiles where id = works_for.person and coalesce(employer, id) = works_for.business)
$$;
grant execute on function wf.works_for to anon, authenticated, service_role;
