-- Who may do what. Every policy and procedure asks these functions and nothing else.
--
-- The rights of an office person in a business:
--   read     see the everyday records        work     change them
--   books    see money                       money    change it
--   payroll  approve time, set pay           manage   settings, people, crew
--   own      what only the owner decides: office users, further businesses
--
-- A policy asks once a statement, not once a row:
--   using (owner = any ((select wf.businesses('books'))::uuid[]))

create schema if not exists wf;
grant usage on schema wf to anon, authenticated, service_role;

-- The signed-in person, unless suspended. Operators cannot lock themselves out.
create or replace function wf.person() returns uuid
language sql stable security definer set search_path = public as $$
  select u.id from (select auth.uid() as id) u
  left join profiles p on p.id = u.id
  where u.id is not null and (p.active is distinct from false or p.role in ('admin', 'super_admin'))
$$;

create or replace function wf.role() returns text
language sql stable security definer set search_path = public as $$
  select role from profiles where id = wf.person()
$$;

-- The people who run the platform: support admins, admins and the super-admin; without support; the super-admin alone.
create or replace function wf.operator() returns boolean language sql stable as $$
  select coalesce(wf.role() in ('worker_admin', 'admin', 'super_admin'), false)
$$;
create or replace function wf.admin() returns boolean language sql stable as $$
  select coalesce(wf.role() in ('admin', 'super_admin'), false)
$$;
create or replace function wf.super_admin() returns boolean language sql stable as $$
  select coalesce(wf.role() = 'super_admin', false)
$$;

-- The business named by the request's `x-wf-as` header; whether it counts is decided below.
create or replace function wf.asked_business() returns uuid language plpgsql stable as $$
declare
  asked text := nullif(current_setting('request.headers', true), '')::jsonb ->> 'x-wf-as';
begin
  return case when asked ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then asked::uuid end;
end $$;

-- Every business the caller has a place in, with the rights there.
create or replace function wf.places() returns table (business uuid, rights text[])
language sql stable security definer set search_path = public as $$
  with me as (
    select u.id, p.role, p.employer, p.staff_role
    from (select wf.person() as id) u left join profiles p on p.id = u.id
    where u.id is not null
  ),
  everything as (select array['read', 'work', 'books', 'money', 'payroll', 'manage', 'own'] as rights)
  -- a business of one's own
  select me.id, rights from me, everything where coalesce(me.role, 'client') not in ('staff', 'worker') and me.employer is null
  union all
  select a.client_id, rights from me join owner_accounts a on a.owner_user = me.id, everything
  union all
  -- office staff
  select me.employer, case me.staff_role
    when 'admin' then array['read', 'work', 'books', 'money', 'payroll', 'manage']
    when 'bookkeeper' then array['read', 'work', 'books', 'money', 'payroll']
    else array['read', 'work'] end
  from me where me.role = 'staff' and me.employer is not null
  union all
  -- an agent's clients
  select r.client_id, rights from me join agency_relationships r on r.bookkeeper_id = me.id, everything
  union all
  -- the people of an agent's firm: managers everywhere, the others where they were assigned
  select r.client_id, case s.role
    when 'manager' then rights
    when 'bookkeeper' then array['read', 'work', 'books', 'money']
    else array['read', 'books'] end
  from me
  join agency_staff s on s.user_id = me.id and s.status = 'active'
  join agency_relationships r on r.bookkeeper_id = s.agency_user_id, everything
  where s.role = 'manager' or exists (select from agency_staff_clients c where c.staff_id = s.id and c.client_id = r.client_id)
  union all
  -- operators, in every business
  select b.id, rights from me join profiles b on b.employer is null and b.id <> me.id, everything
  where me.role in ('worker_admin', 'admin', 'super_admin')
$$;

-- The businesses where the caller has a right. A request that names one of the caller's businesses stays inside it.
create or replace function wf.businesses(needed text) returns uuid[]
language sql stable security definer set search_path = public as $$
  with mine as materialized (select * from wf.places()),
  named as (select business from mine where business = wf.asked_business() limit 1)
  select coalesce(array_agg(distinct business), '{}') from mine
  where needed = any (rights) and (not exists (select from named) or business = (select business from named))
$$;

-- The business that the caller acts for, for procedures that are not told one.
create or replace function wf.acting_business() returns uuid
language sql stable security definer set search_path = public as $$
  select coalesce(
    (select business from wf.places() where business = wf.asked_business() limit 1),
    (select coalesce(employer, id) from profiles where id = wf.person()),
    wf.person())
$$;

-- Guards of procedures: the answer, or a refusal that the pages show as it stands.
create or replace function wf.may(business uuid, needed text) returns boolean language sql stable as $$
  select coalesce(business = any (wf.businesses(needed)), false)
$$;
create or replace function wf.require(business uuid, needed text) returns void language plpgsql stable as $$
begin
  if not wf.may(business, needed) then
    raise exception 'You don''t have the right to do this for that business.' using errcode = '42501';
  end if;
end $$;

-- The business that a crew member works for.
create or replace function wf.crew_of() returns uuid
language sql stable security definer set search_path = public as $$
  select employer from profiles where id = wf.person() and role = 'worker'
$$;

-- The signed-in person under every profile the employer keeps of them: the login, and records made before
-- there was one, which the office tied to it by its confirmed address.
create or replace function wf.selves() returns uuid[]
language sql stable security definer set search_path = public as $$
  select coalesce(array_agg(p.id), '{}')
  from profiles me
  join auth.users u on u.id = me.id
  join profiles p on p.id = me.id
    or (p.managed and p.employer = me.employer and u.email_confirmed_at is not null and lower(trim(p.email)) = lower(u.email))
  where me.id = wf.person()
$$;

grant execute on all functions in schema wf to anon, authenticated, service_role;
