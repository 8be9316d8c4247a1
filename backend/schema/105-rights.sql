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
--
-- They are in the procedural language, because it keeps its plans: nearly every statement asks.

-- Columns that aren't stored, since other tables know what they say: `told.billed(time_entries)` reads like a column `billed` of that table,
-- wherever a page asks for its rows. What somebody writes there is left out. As a single expression it costs no more than the columns that it
-- names: a row that is handed to a procedure is read whole, with the photos and signatures in it.
create schema if not exists told;
grant usage on schema told to anon, authenticated, service_role;

-- The signed-in person, unless suspended. Operators cannot lock themselves out.
create or replace function wf.person() returns uuid
language plpgsql stable security definer set search_path = public as $$
declare
  me uuid := auth.uid();
begin
  if exists (select from private.profiles where id = me and not active and coalesce(role, '') not in ('admin', 'super_admin')) then
    return null;
  end if;
  return me;
end $$;

create or replace function wf.role() returns text
language plpgsql stable security definer set search_path = public as $$
begin
  return (select role from private.profiles where id = wf.person());
end $$;

-- The people who run the platform: support admins, admins and the super-admin; without support; the super-admin alone.
create or replace function wf.runs_platform(role text) returns boolean language sql immutable as $$
  select coalesce(role in ('worker_admin', 'admin', 'super_admin'), false)
$$;
create or replace function wf.operator() returns boolean language sql stable as $$
  select wf.runs_platform(wf.role())
$$;
create or replace function wf.admin() returns boolean language sql stable as $$
  select coalesce(wf.role() in ('admin', 'super_admin'), false)
$$;
create or replace function wf.super_admin() returns boolean language sql stable as $$
  select coalesce(wf.role() = 'super_admin', false)
$$;

-- A text as an id, or nothing if it is none.
create or replace function wf.as_id(given text) returns uuid language sql immutable as $$
  select case when given ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then given::uuid end
$$;

-- The business named by the request's `x-wf-as` header; whether it counts is decided below.
create or replace function wf.asked_business() returns uuid language plpgsql stable as $$
begin
  return wf.as_id(nullif(current_setting('request.headers', true), '')::jsonb ->> 'x-wf-as');
end $$;

-- Every business the caller has a place in, with the rights there.
create or replace function wf.places() returns table (business uuid, rights text[])
language plpgsql stable security definer set search_path = public as $$
declare
  me private.profiles;
  everything constant text[] := '{read, work, books, money, payroll, manage, own}';
begin
  select * into me from private.profiles where id = wf.person();
  -- somebody who signed up a moment ago may have no profile yet
  me.id := coalesce(me.id, wf.person());
  if me.id is null then return; end if;

  if me.role = 'staff' then
    if me.employer is not null then
      return query select me.employer, case me.staff_role
        when 'admin' then '{read, work, books, money, payroll, manage}'::text[]
        when 'bookkeeper' then '{read, work, books, money, payroll}'
        else '{read, work}' end;
    end if;
  elsif me.role is distinct from 'worker' and me.employer is null then
    return query select me.id, everything;
  end if;

  -- further businesses of an owner, where nothing is left to do once they were suspended, and an agent's clients
  return query select client_id, case when active is false then '{}' else everything end
    from owner_accounts join private.profiles p on p.id = client_id where owner_user = me.id
    union all select client_id, everything from agency_relationships where bookkeeper_id = me.id;

  -- the people of an agent's firm, as long as that isn't suspended: managers everywhere, the others where they were assigned
  return query
    select r.client_id, case s.role
      when 'manager' then everything
      when 'bookkeeper' then '{read, work, books, money}'
      else '{read, books}' end
    from agency_staff s join agency_relationships r on r.bookkeeper_id = s.agency_user_id
    join private.profiles firm on firm.id = s.agency_user_id and firm.active
    where s.user_id = me.id and s.status = 'active'
      and (s.role = 'manager' or exists (select from agency_staff_clients c where c.staff_id = s.id and c.client_id = r.client_id));

  -- Who helps with support looks after businesses, not after the accounts of the others who run the platform.
  if wf.runs_platform(me.role) then
    return query select id, everything from private.profiles
      where employer is null and id <> me.id and (me.role <> 'worker_admin' or not wf.runs_platform(role));
  end if;
end $$;

-- The businesses where the caller has a right. A request that names one of the caller's businesses stays inside it.
create or replace function wf.businesses(needed text) returns uuid[]
language plpgsql stable security definer set search_path = public as $$
declare
  asked uuid := wf.asked_business();
begin
  return (
    with mine as materialized (select * from wf.places()),
    named as (select business from mine where business = asked limit 1)
    select coalesce(array_agg(distinct business), '{}') from mine
    where needed = any (rights) and (not exists (select from named) or business = asked));
end $$;

-- The business that the caller acts for, for procedures that are not told one. None where they name one of theirs that is closed:
-- what they do there is not meant for another.
create or replace function wf.acting_business() returns uuid
language plpgsql stable security definer set search_path = public as $$
declare
  me uuid := wf.person();
  asked uuid := wf.asked_business();
  is_open boolean := (select bool_or(rights <> '{}') from wf.places() where business = asked);
begin
  return case when is_open then asked when is_open is null then coalesce((select employer from private.profiles where id = me), me) end;
end $$;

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

-- The business that a crew member works for. Elsewhere they may keep the books, so what binds the crew asks whose row it is.
create or replace function wf.crew_of() returns uuid
language plpgsql stable security definer set search_path = public as $$
begin
  return (select employer from private.profiles where id = wf.person() and role = 'worker');
end $$;

-- The signed-in person under every profile the employer keeps of them: the login, and records made before there was one or
-- for an earlier one, which the office tied to it by its confirmed address.
create or replace function wf.selves() returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  return array(
    select p.id
    from private.profiles me
    join auth.users u on u.id = me.id
    join private.profiles p on p.id = me.id
      or (p.employer = me.employer and u.email_confirmed_at is not null and lower(trim(p.email)) = lower(u.email))
    where me.id = wf.person());
end $$;

-- The other way round: who signs in as the person of a profile. Notices go there.
create or replace function wf.login_of(person uuid) returns uuid
language sql stable security definer set search_path = public as $$
  select coalesce((
    select me.id
    from private.profiles p
    join auth.users u on lower(u.email) = lower(trim(p.email)) and u.email_confirmed_at is not null
    join private.profiles me on me.id = u.id and me.employer = p.employer
    where p.id = login_of.person and p.managed), person)
$$;

-- All records that a business keeps of one person: those with the same address.
create or replace function wf.records_of(person uuid) returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  return array(
    select o.id from private.profiles p
    join private.profiles o on o.id = p.id or o.employer = p.employer and trim(p.email) <> '' and lower(trim(o.email)) = lower(trim(p.email))
    where p.id = person);
end $$;

-- Whether somebody belongs to a business: its owner or one of its people.
create or replace function wf.works_for(person uuid, business uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from private.profiles where id = works_for.person and coalesce(employer, id) = works_for.business)
    or exists (select from owner_accounts where owner_user = works_for.person and client_id = works_for.business)
$$;

-- The person who owns a business: some run several.
create or replace function wf.owner_of(business uuid) returns uuid language sql stable as $$
  select coalesce((select owner_user from owner_accounts where client_id = business order by owner_user limit 1), business)
$$;

-- A trigger before updates: a business's own crew changes only the columns it is given.
create or replace function wf.limit_crew() returns trigger language plpgsql as $$
declare
  changed text;
begin
  if wf.crew_of() is distinct from old.employer then return new; end if;
  select key into changed from jsonb_each(to_jsonb(new))
  where value is distinct from to_jsonb(old) -> key and key <> all (tg_argv) limit 1;
  if changed is not null then
    raise exception 'Only the office can change the field "%" here.', changed using errcode = '42501';
  end if;
  return new;
end $$;

-- A trigger for what somebody has put their name under: the columns that it names stay as they were signed, and nobody deletes it.
create or replace function wf.keep_signed() returns trigger language plpgsql as $$
begin
  if tg_op = 'DELETE' then
    raise exception 'This has been signed, so it stays on record.' using errcode = '42501';
  end if;
  if exists (select from unnest(tg_argv) field where to_jsonb(new) -> field is distinct from to_jsonb(old) -> field) then
    raise exception 'This has been signed, so it stays as it is. Write a new one instead.' using errcode = '42501';
  end if;
  return new;
end $$;

-- A trigger before inserts of people who aren't signed in: so many rows an hour altogether. The table has an index by time.
create or replace function wf.limit_strangers() returns trigger language plpgsql security definer set search_path = public as $$
declare
  recent integer;
begin
  new.created_at := now();
  execute format('select count(*) from %s where created_at > now() - interval ''1 hour''', tg_relid::regclass) into recent;
  if recent >= tg_argv[0]::integer then
    raise exception 'A lot has come in within the last hour. Please try again later.';
  end if;
  return new;
end $$;

-- Shows a table of the schema `private` to callers, as a view of the same name. Some of its columns only where a
-- condition holds; they follow in pairs, `'pay_rate, bill_rate', 'id = auth.uid()'`. Elsewhere they read as empty. What `told` says of
-- the table is among them.
-- Callers can't upsert into such a view. Code of our own that counts something up names the table itself.
create or replace function wf.show(name text, variadic hidden text[]) returns void language plpgsql as $$
declare
  shown text;
begin
  select string_agg(coalesce((
    select format('case when current_user not in (''anon'', ''authenticated'') or (%s) then %s end as %I', hidden[at + 1], said, called)
    from generate_series(1, cardinality(hidden), 2) at
    where called = any (regexp_split_to_array(hidden[at], ',\s*'))), format('%s as %I', said, called)), ', ' order by attnum, called)
  into shown from (select * from pg_attribute where attrelid = format('private.%I', name)::regclass and attnum > 0 and not attisdropped) a
  full join (select * from pg_proc where pronamespace = 'told'::regnamespace and proargtypes[0] = format('private.%I', name)::regtype) p
    on proname = attname
  cross join lateral (select coalesce(attname, proname) as called) c
  cross join lateral (select format(case when proname is null then '%I' else 'told.%I(%I)' end, called, name) as said) s;
  execute format('create or replace view public.%I with (security_invoker = true) as select %s from private.%1$I', name, shown);
  execute format('create or replace trigger pass_on instead of insert or update on public.%I
    for each row execute function wf.pass_on()', name);
end $$;

-- Passes what is written to such a view on to its table: the columns that were given and that it has, with the caller's own rights.
create or replace function wf.pass_on() returns trigger language plpgsql as $$
declare
  given jsonb;
  written text;
  found int;
begin
  if tg_op = 'INSERT' then new.id := coalesce(new.id, gen_random_uuid()); end if;
  given := to_jsonb(new);
  select string_agg(quote_ident(key), ', ') into written from jsonb_each(given)
  join pg_attribute on attrelid = format('private.%I', tg_table_name)::regclass and attname = key
  where case tg_op when 'INSERT' then value <> 'null' else value is distinct from to_jsonb(old) -> key end;
  if written is null then return new; end if;
  execute format(case tg_op
    when 'INSERT' then 'insert into private.%I (%s) select %2$s from jsonb_populate_record(null::private.%1$I, $1)'
    else 'update private.%I set (%s) = (select %2$s from jsonb_populate_record(null::private.%1$I, $1)) where id = $2' end,
    tg_table_name, written) using given, case tg_op when 'UPDATE' then old.id end;
  get diagnostics found = row_count;
  if found = 0 then return null; end if;
  execute format('select * from public.%I where id = $1', tg_table_name) into new using new.id;
  return new;
end $$;

grant execute on all functions in schema wf to anon, authenticated, service_role;
