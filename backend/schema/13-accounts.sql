-- How people get their profile, who reads it and who changes it.

-- Those of whom the caller may know the name and no more: a crew lead's colleagues, the agents who work in the caller's books,
-- the caller's other businesses while a request is about one of them, and those who run the platform among themselves.
create or replace function wf.known_by_name() returns uuid[]
language plpgsql stable security definer set search_path = public as $$
begin
  return array(
    select id from private.profiles
    where employer = case when cardinality(wf.led_jobs()) > 0 then wf.crew_of() end
    union
    select bookkeeper_id from agency_relationships where client_id = any (wf.businesses('read'))
    union
    select business from wf.places() where not wf.operator()
    union
    select id from private.profiles where (select wf.operator()) and wf.runs_platform(role));
end $$;

alter table private.profiles enable row level security;
drop policy if exists "People read their own profile" on private.profiles;
create policy "People read their own profile" on private.profiles for select using (id = (select auth.uid()));
drop policy if exists "The office reads the profiles of its people" on private.profiles;
create policy "The office reads the profiles of its people" on private.profiles for select
  using (employer = any ((select wf.businesses('read'))::uuid[]) or id = any ((select wf.businesses('read'))::uuid[]));
drop policy if exists "Crew leads and clients of an agent see names" on private.profiles;
create policy "Crew leads and clients of an agent see names" on private.profiles for select
  using (id = any ((select wf.known_by_name())::uuid[]));
drop policy if exists "People change their own profile" on private.profiles;
create policy "People change their own profile" on private.profiles for update using (id = (select wf.person()));
drop policy if exists "The office changes the profiles of its people" on private.profiles;
create policy "The office changes the profiles of its people" on private.profiles for update
  using (employer = any ((select wf.businesses('payroll'))::uuid[]) or id = any ((select wf.businesses('payroll'))::uuid[]));

select wf.show('profiles',
  'email, phone, dob, sms_consent, country, address, emergency_name, emergency_phone, employment_type, employment_status,
   hire_date, left_on, certifications, license_no, license_expiry, resume_path, capacity_hours, overtime_eligible, review_status, reviewed_at',
  'id = (select auth.uid()) or coalesce(employer, id) = any ((select wf.businesses(''read''))::uuid[])',
  'pay_rate, bill_rate, pay_type, salary_amount, salary_basis, pay_cadence, pay_adjustments, earlier_pay',
  'id = (select auth.uid()) or coalesce(employer, id) = any ((select wf.businesses(''books''))::uuid[])',
  'worker_notes',
  'id <> (select auth.uid()) and employer = any ((select wf.businesses(''read''))::uuid[])');

-- Nobody changes the own role, employer or pay; the office changes what it keeps of its people and nothing personal.
create or replace function wf.guard_profile() returns trigger language plpgsql as $$
declare
  business uuid := coalesce(old.employer, old.id);
  free text[] := '{}';
begin
  if old.id = auth.uid() then
    free := '{full_name, phone, dob, avatar_url, sms_consent, country}';
    if old.employer is null then free := free || '{business}'; end if;
    if old.employer is null and old.role is null and new.role = 'client' then free := free || '{role}'; end if;
  else
    if old.employer is null and wf.may(business, 'manage') then free := '{business}'; end if;
    if old.employer is not null and wf.may(business, 'manage') then
      free := '{is_apprentice, is_journeyman, is_master, cert_expiry, mentor_id}';
      if old.role = 'worker' or wf.may(business, 'own') then free := free || '{active}'; end if;
    end if;
    if old.employer is not null and wf.may(business, 'payroll') then free := free || '{email, pay_adjustments}'; end if;
    if wf.admin() and not wf.runs_platform(old.role) then
      free := free || '{active, managed}';
    end if;
    if wf.super_admin() then
      free := free || '{is_agency}';
      if old.role is distinct from 'super_admin' and new.role in ('client', 'worker_admin', 'admin') then free := free || '{role}'; end if;
    end if;
  end if;
  if exists (select from jsonb_each(to_jsonb(new)) where value is distinct from to_jsonb(old) -> key and key <> all (free)) then
    raise exception '%', case when old.id = auth.uid()
      then 'Your role, employer, pay and terms can only be changed by the office.'
      else 'You don''t have the right to change this in somebody else''s profile.' end using errcode = '42501';
  end if;
  return new;
end $$;
create or replace trigger guard before update on private.profiles for each row
  when (current_user in ('anon', 'authenticated')) execute function wf.guard_profile();

-- The terms of pay that somebody had before, once others begin on a day. The first terms reach back, because hours are worth
-- something from the start.
create or replace function wf.earlier_pay(before private.profiles, begins date) returns jsonb language plpgsql stable as $$
declare
  held jsonb;
  kept jsonb;
begin
  select term - 'until' into held from jsonb_array_elements(before.earlier_pay) term
  where (term ->> 'until')::date > begins order by term ->> 'until' limit 1;
  held := coalesce(held, (select jsonb_object_agg(key, value) from jsonb_each(to_jsonb(before))
    where key in ('pay_type', 'pay_rate', 'salary_amount', 'salary_basis', 'pay_cadence')));
  select coalesce(jsonb_agg(term order by term ->> 'until'), '[]') into kept
  from jsonb_array_elements(before.earlier_pay) term where (term ->> 'until')::date <= begins;
  if begins > coalesce((kept -> -1 ->> 'until')::date, '-infinity')
    and (not held ? 'pay_type' or (held ->> 'pay_rate')::numeric > 0 or (held ->> 'salary_amount')::numeric > 0)
  then
    return kept || (held || jsonb_build_object('until', begins));
  end if;
  return kept;
end $$;

-- New terms of pay hold from a day on: today, or the one that `wf.pay_from` names. What was earned before stays as it was.
create or replace function wf.date_pay() returns trigger language plpgsql as $$
begin
  if new.employer is distinct from old.employer then
    new.earlier_pay := '[]';
  elsif new.earlier_pay = old.earlier_pay then
    new.earlier_pay := wf.earlier_pay(old, coalesce(nullif(current_setting('wf.pay_from', true), '')::date, wf.today(new.employer)));
  end if;
  return new;
end $$;
create or replace trigger date_pay before update on private.profiles for each row
  when ((old.employer, old.pay_type, old.pay_rate, old.salary_amount, old.salary_basis, old.pay_cadence)
    is distinct from (new.employer, new.pay_type, new.pay_rate, new.salary_amount, new.salary_basis, new.pay_cadence))
  execute function wf.date_pay();

-- A salary ends when somebody is archived, and begins again with the pay period in which they come back. What lies between has
-- terms without one.
create or replace function wf.note_leaving() returns trigger language plpgsql as $$
declare
  today date := wf.today(new.employer);
  back date := case lower(new.pay_cadence)
    when 'monthly' then date_trunc('month', today)
    when 'semimonthly' then date_trunc('month', today) + case when extract(day from today) > 15 then interval '15 days' else '0' end
    else today end;
begin
  if new.active and back > old.left_on + 1 and 'salary' in (
    select lower(term ->> 'pay_type') from jsonb_array_elements(old.earlier_pay || to_jsonb(old)) term)
  then
    new.earlier_pay := wf.earlier_pay(old, old.left_on + 1) || jsonb_build_object('pay_rate', old.pay_rate, 'until', back);
  end if;
  new.left_on := case when not new.active then today end;
  return new;
end $$;
create or replace trigger leaving before update of active on private.profiles for each row
  when (new.employer is not null and new.active is distinct from old.active) execute function wf.note_leaving();

-- Whoever is locked is out at once, on every device: an open page would take what it may no longer read for an empty business.
-- The people of a bookkeeping firm lose its clients with it, and an owner one of several businesses.
create or replace function wf.end_sessions() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from auth.sessions where user_id = new.id or user_id in (select user_id from agency_staff where agency_user_id = new.id)
    or user_id in (select owner_user from owner_accounts where client_id = new.id);
  return null;
end $$;
create or replace trigger locked after update of active on private.profiles for each row
  when (old.active is not false and not new.active and coalesce(new.role, '') not in ('admin', 'super_admin')) execute function wf.end_sessions();

alter table owner_accounts enable row level security;
drop policy if exists "Owners read their further businesses" on owner_accounts;
create policy "Owners read their further businesses" on owner_accounts for select
  using (owner_user = (select wf.person()) or (select wf.operator()));

alter table agency_relationships enable row level security;
drop policy if exists "Agents and their clients read the link" on agency_relationships;
create policy "Agents and their clients read the link" on agency_relationships for select
  using (bookkeeper_id = (select wf.person()) or client_id = any ((select wf.businesses('manage'))::uuid[]));
drop policy if exists "Administrators link agents and clients" on agency_relationships;
create policy "Administrators link agents and clients" on agency_relationships for insert with check ((select wf.admin()));
drop policy if exists "Administrators part agents and clients" on agency_relationships;
create policy "Administrators part agents and clients" on agency_relationships for delete using ((select wf.admin()));

-- Reached through procedures only.
alter table agency_staff enable row level security;
alter table agency_staff_clients enable row level security;

alter table staff_invites enable row level security;
drop policy if exists "Owners invite office users" on staff_invites;
create policy "Owners invite office users" on staff_invites using (employer = any ((select wf.businesses('own'))::uuid[]));
revoke update on staff_invites from anon, authenticated;

alter table worker_invites enable row level security;
drop policy if exists "Who sets pay invites crew" on worker_invites;
create policy "Who sets pay invites crew" on worker_invites using (employer = any ((select wf.businesses('payroll'))::uuid[]));
revoke update on worker_invites from anon, authenticated;

create or replace function wf.currency_of(country text) returns text language sql immutable as $$
  select coalesce((select currency from (values
    ('CAD', '{canada}'::text[]),
    ('EUR', '{eurozone (eur),ireland,germany,france,spain,italy,portugal,netherlands,belgium,austria,greece,finland}'),
    ('MXN', '{mexico}'), ('BRL', '{brazil}'), ('ARS', '{argentina}'), ('CLP', '{chile}'), ('COP', '{colombia}'), ('PEN', '{peru}'),
    ('UYU', '{uruguay}'), ('BOB', '{bolivia}'), ('PYG', '{paraguay}'), ('VES', '{venezuela}'), ('CRC', '{costa rica}'),
    ('GTQ', '{guatemala}'), ('DOP', '{dominican republic}'), ('JMD', '{jamaica}'), ('TTD', '{trinidad & tobago}'),
    ('GBP', '{united kingdom,uk,u.k.,great britain}'), ('CHF', '{switzerland}'), ('SEK', '{sweden}'), ('NOK', '{norway}'), ('DKK', '{denmark}'),
    ('ISK', '{iceland}'), ('PLN', '{poland}'), ('CZK', '{czechia}'), ('HUF', '{hungary}'), ('RON', '{romania}'), ('BGN', '{bulgaria}'),
    ('RSD', '{serbia}'), ('UAH', '{ukraine}'), ('TRY', '{turkey}'), ('RUB', '{russia}'), ('NGN', '{nigeria}'), ('ZAR', '{south africa}'),
    ('KES', '{kenya}'), ('GHS', '{ghana}'), ('EGP', '{egypt}'), ('MAD', '{morocco}'), ('TZS', '{tanzania}'), ('UGX', '{uganda}'),
    ('ETB', '{ethiopia}'), ('RWF', '{rwanda}'), ('XOF', '{ivory coast,senegal}'), ('XAF', '{cameroon}'),
    ('AED', '{united arab emirates}'), ('SAR', '{saudi arabia}'), ('QAR', '{qatar}'), ('KWD', '{kuwait}'), ('ILS', '{israel}'),
    ('INR', '{india}'), ('PKR', '{pakistan}'), ('BDT', '{bangladesh}'), ('CNY', '{china}'), ('JPY', '{japan}'), ('KRW', '{south korea}'),
    ('SGD', '{singapore}'), ('HKD', '{hong kong}'), ('MYR', '{malaysia}'), ('IDR', '{indonesia}'), ('THB', '{thailand}'),
    ('PHP', '{philippines}'), ('VND', '{vietnam}'), ('AUD', '{australia}'), ('NZD', '{new zealand}')
  ) known (currency, countries) where lower(trim(country)) = any (countries)), 'USD')
$$;

-- What a business bills in: the pages and the card provider ask here. It says so itself, or its country does.
create or replace function wf.currency(business uuid) returns text language sql stable security definer set search_path = public as $$
  select coalesce(nullif(s.currency, ''), wf.currency_of(coalesce(nullif(trim(s.country), ''), 'Canada')))
  from (select business) as asked left join client_settings s on s.client_id = asked.business
$$;

-- An amount with its currency, for what the database writes itself.
create or replace function wf.money(amount numeric, business uuid) returns text language sql stable as $$
  select case when code in ('CAD', 'USD', 'AUD', 'NZD') then '$' when code = 'GBP' then '£' when code = 'EUR' then '€' else code || ' ' end
    || to_char(amount, 'FM999,999,999,990.00') from wf.currency(business) as code
$$;
revoke execute on function wf.currency, wf.money from public, anon, authenticated;

-- Of a business's own invitations the newest counts, and when it was made is the database's to tell.
create or replace function wf.date_invitation() returns trigger language plpgsql as $$
begin
  new.created_at := clock_timestamp();
  return new;
end $$;
create or replace trigger date_invitation before insert on worker_invites for each row execute function wf.date_invitation();
create or replace trigger date_invitation before insert on staff_invites for each row execute function wf.date_invitation();

-- Whether an account is a business in name only: nobody named it, and no record is kept under it. What a console makes by itself
-- for whoever looks around there is none.
create or replace function wf.never_used(account uuid) returns boolean
language plpgsql stable security definer set search_path = public as $$
declare
  place record;
  used boolean;
begin
  if not exists (
    select from private.profiles p left join client_settings s on s.client_id = p.id
    where p.id = account and p.employer is null and not p.is_agency and coalesce(p.role, 'client') = 'client'
      and coalesce(trim(p.business), '') = '' and coalesce(trim(s.business_name), '') = '')
  then
    return false;
  end if;
  for place in
    select conrelid::regclass as held_in, attname from pg_constraint
    join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where contype = 'f' and confrelid = 'private.profiles'::regclass and conrelid <> all ('{client_settings, business_setups, chat_channels, stock_locations}'::regclass[])
      and attname = wf.business_column(conrelid)
  loop
    execute format('select exists (select from %s where %I = $1)', place.held_in, place.attname) into used using account;
    if used then return false; end if;
  end loop;
  return true;
end $$;

-- The invitation that somebody takes up. Anybody can invite any address, so it is the one whose link they came by. Crew who
-- typed the address of their door are found without, as long as a single business invites them. Whoever signs up as the
-- owner of a firm, at the owners' door, which asks for its name, or through Google, is nobody else's.
create or replace function wf.invitation_of(person auth.users) returns table (
  employer uuid, role text, staff_role text, trade text, level text, pay_rate numeric
) language sql stable security definer set search_path = public as $$
  with waiting as (
    select id, i.employer, 'worker' as role, null as staff_role, i.trade, i.level, i.pay_rate, created_at
    from worker_invites i where lower(trim(email)) = lower(person.email)
    union all
    select id, i.employer, 'staff', i.staff_role, null, null, null, created_at
    from staff_invites i where lower(trim(email)) = lower(person.email)
  ), judged as (
    select *, id::text is not distinct from person.raw_user_meta_data ->> 'invitation' as named from waiting
  )
  select j.employer, j.role, j.staff_role, j.trade, j.level, j.pay_rate from judged j
  where named or not coalesce(person.raw_user_meta_data ? 'business', false)
    and coalesce(person.raw_app_meta_data ->> 'provider', 'email') = 'email'
    and (select count(distinct w.employer) from waiting w) = 1
  order by named desc, j.role desc, created_at desc limit 1
$$;

-- Whom an invitation is for and from whom, for the page that its link leads to. Only who has the link knows its id.
create or replace function invitation_to(p_id uuid) returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('email', trim(i.email), 'business', coalesce(nullif(s.business_name, ''), nullif(p.business, '')))
  from (select id, employer, email from worker_invites union all select id, employer, email from staff_invites) i
  join private.profiles p on p.id = i.employer left join client_settings s on s.client_id = i.employer
  where i.id = p_id
$$;

-- Gives a person with a confirmed address their profile: as invited crew or office of a business, else as the owner of a
-- new one. Role, employer and pay come from the invitation and never from what the sign-up says of itself. Runs again at
-- each sign-in, so that nobody stays without, and who was invited after signing up joins then; it must never stand in the
-- way of signing up or in.
create or replace function wf.welcome() returns trigger language plpgsql security definer set search_path = public as $$
declare
  given jsonb := coalesce(new.raw_user_meta_data, '{}');
  full_name text := left(nullif(trim(coalesce(given ->> 'full_name', given ->> 'name')), ''), 200);
  business text := left(nullif(trim(given ->> 'business'), ''), 200);
  country text := left(coalesce(nullif(trim(given ->> 'country'), ''), 'Canada'), 100);
  known boolean := exists (select from private.profiles where id = new.id);
  invited record;
begin
  if new.email_confirmed_at is null then return null; end if;
  if known and tg_op = 'UPDATE' and new.email is distinct from old.email then
    update private.profiles set email = new.email where id = new.id;
  end if;

  select * into invited from wf.invitation_of(new);
  if known and (invited.employer is not null or exists (select from agency_staff where user_id is null and lower(trim(email)) = lower(new.email)))
    and exists (select from private.profiles
      where id = new.id and role in ('worker', 'staff') and not active and employer is distinct from invited.employer)
  then
    perform wf.part_from_employer(new.id);
    if invited.employer is null then
      update private.profiles set role = 'client' where id = new.id;
      insert into client_settings (client_id) values (new.id) on conflict do nothing;
    end if;
  end if;
  if known and (invited.employer is null or not wf.never_used(new.id)) then
    null;
  elsif invited.employer is not null then
    delete from client_settings where client_id = new.id;
    insert into private.profiles (id, role, employer, staff_role, email, full_name, country, trade, level, pay_rate)
    values (new.id, invited.role, invited.employer, invited.staff_role, new.email, full_name, country, invited.trade, invited.level,
      invited.pay_rate)
    on conflict (id) do update set role = excluded.role, employer = excluded.employer, staff_role = excluded.staff_role,
      trade = excluded.trade, level = excluded.level, pay_rate = excluded.pay_rate, review_status = null, full_name = coalesce(profiles.full_name, excluded.full_name);
    delete from worker_invites where employer = invited.employer and lower(trim(email)) = lower(new.email);
    delete from staff_invites where employer = invited.employer and lower(trim(email)) = lower(new.email);
  else
    insert into private.profiles (id, role, email, full_name, business, country, review_status)
    values (new.id, 'client', new.email, full_name, business, country,
      case when not exists (select from agency_staff where lower(trim(email)) = lower(new.email)) then 'pending' end);
    insert into client_settings (client_id, business_name, country, province, currency)
    values (new.id, business, country, left(nullif(trim(given ->> 'province'), ''), 100), wf.currency_of(country))
    on conflict do nothing;
  end if;
  update agency_staff set user_id = new.id, status = 'active' where user_id is null and lower(trim(email)) = lower(new.email);
  return null;
exception when others then
  raise warning 'No profile for user %: %', new.id, sqlerrm;
  return null;
end $$;
create or replace trigger welcome after insert or update of email, email_confirmed_at, last_sign_in_at, raw_user_meta_data
  on auth.users for each row execute function wf.welcome();

-- The further businesses of the caller, oldest first, with those that were suspended.
create or replace function my_owner_accounts() returns table (client_id uuid, business_name text, suspended boolean)
language sql stable security definer set search_path = public as $$
  select p.id, coalesce(nullif(p.business, ''), nullif(s.business_name, ''), p.full_name), p.active is false
  from owner_accounts a join private.profiles p on p.id = a.client_id left join client_settings s on s.client_id = p.id
  where a.owner_user = wf.person() and p.id <> wf.person()
  order by p.created_at, p.id
$$;

-- The name of somebody of the caller's business, its agents included; nothing of anybody else.
create or replace function worker_name(p_id uuid) returns text language sql stable security definer set search_path = public as $$
  select coalesce(nullif(full_name, ''), nullif(business, ''), email) from private.profiles
  where id = p_id and (id = wf.person() or coalesce(employer, id) = any (wf.businesses('read') || wf.crew_of())
    or id = any (wf.known_by_name()))
$$;

-- The caller's place in an agent's firm. The platform's owner has the say in every firm that took them on.
create or replace function my_agency_role() returns text language sql stable security definer set search_path = public as $$
  select case when p.is_agency then 'owner'
    else (select case p.role when 'super_admin' then 'owner' else s.role end
      from agency_staff s join private.profiles firm on firm.id = s.agency_user_id and firm.active
      where s.user_id = p.id and s.status = 'active' order by s.created_at limit 1) end
  from private.profiles p where p.id = wf.person()
$$;

-- Whether the caller may approve the payroll of a client; the writes themselves ask for the same right.
create or replace function staff_can_approve_payroll(p_client uuid) returns boolean language sql stable as $$
  select wf.may(p_client, 'payroll')
$$;
