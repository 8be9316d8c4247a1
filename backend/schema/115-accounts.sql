-- How people get their profile, who reads it and who changes it.

-- Those of whom the caller may know the name and no more: a crew lead's colleagues, the agents who work in the caller's books,
-- the caller's other businesses while a request is about one of them, former employers, whose pay stubs stay, and those who run
-- the platform among themselves.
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
    select employer from worker_payments where worker = any (wf.selves()) and employer is distinct from wf.crew_of()
    union
    select id from private.profiles where (select wf.operator()) and wf.runs_platform(role));
end $$;

alter table private.profiles enable row level security;
create policy "People read their own profile" on private.profiles for select using (id = (select auth.uid()));
create policy "The office reads the profiles of its people" on private.profiles for select
  using (employer = any ((select wf.businesses('read'))::uuid[]) or id = any ((select wf.businesses('read'))::uuid[]));
create policy "Crew leads and clients of an agent see names" on private.profiles for select
  using (id = any ((select wf.known_by_name())::uuid[]));
create policy "People change their own profile" on private.profiles for update using (id = (select wf.person()));
create policy "The office changes the profiles of its people" on private.profiles for update
  using (employer = any ((select wf.businesses('payroll'))::uuid[]) or id = any ((select wf.businesses('payroll'))::uuid[]));

select wf.show('profiles',
  'email, phone, dob, sms_consent, country, address, emergency_name, emergency_phone, employment_type, employment_status,
   hire_date, left_on, left_with, certifications, license_no, license_expiry, resume_path, capacity_hours, overtime_eligible, review_status, reviewed_at',
  'id = (select auth.uid()) or coalesce(employer, id) = any ((select wf.businesses(''read''))::uuid[])',
  'pay_rate, bill_rate, pay_type, salary_amount, salary_basis, pay_cadence, pay_adjustments, earlier_pay, other_pay',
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
    if old.employer is not null and wf.may(business, 'manage') and (old.role = 'worker' or wf.may(business, 'own')) then
      free := free || '{active}';
    end if;
    if old.employer is not null and wf.may(business, 'payroll') then
      free := free || '{email, pay_adjustments, is_apprentice, is_journeyman, is_master, cert_expiry, mentor_id}';
    end if;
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

-- New terms of pay hold from a day on: today, or the one that `wf.pay_from` names. What was earned before stays as it was, but the first
-- terms reach back, because hours are worth something from the start.
create or replace function wf.date_pay() returns trigger language plpgsql as $$
declare
  before constant jsonb := to_jsonb(old);
  after constant jsonb := to_jsonb(new);
  agreed constant text[] := '{pay_type, pay_rate, salary_amount, salary_basis, pay_cadence}';
  changes jsonb := '{}';
begin
  if new.employer is distinct from old.employer then
    new.earlier_pay := '[]';
  elsif new.earlier_pay = old.earlier_pay then
    if wf.fields(before, agreed) <> wf.fields(after, agreed) then changes := wf.fields(after, agreed); end if;
    -- How often somebody is paid may change from a day before their last raise, which stays where it is.
    if changes - 'pay_cadence' = wf.fields(before, agreed) - 'pay_cadence' then changes := wf.fields(after, '{pay_cadence}'); end if;
    select coalesce(jsonb_agg(term order by term ->> 'until'), '[]') into new.earlier_pay
    from jsonb_array_elements(wf.held_before(old.earlier_pay, wf.fields(before, agreed), changes,
      coalesce(nullif(current_setting('wf.pay_from', true), '')::date, wf.today(new.employer)))) term
    where not term ? 'pay_type' or (term ->> 'pay_rate')::numeric > 0 or (term ->> 'salary_amount')::numeric > 0;
  end if;
  return new;
end $$;

-- What an hour of somebody is paid on a day, or today. What was agreed last may begin on a later one.
create or replace function wf.rate_on(person private.profiles, day date default null) returns numeric language sql stable as $$
  select case when person.earlier_pay = '[]' then person.pay_rate else (wf.held_on(person.earlier_pay,
    jsonb_build_object('pay_rate', person.pay_rate), coalesce(day, wf.today(person.employer))) ->> 'pay_rate')::numeric end
$$;

-- A salary ends when somebody is archived, and begins again with the pay period in which they come back. What lies between has
-- terms without one. What was planned for a later day still begins then.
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
    new.earlier_pay := wf.held_until(old.earlier_pay, wf.fields(to_jsonb(old),
      '{pay_type, pay_rate, salary_amount, salary_basis, pay_cadence}'), old.left_on + 1)
      || jsonb_build_object('pay_rate', old.pay_rate, 'until', back)
      || (select coalesce(jsonb_agg(term order by term ->> 'until'), '[]') from jsonb_array_elements(old.earlier_pay) term
        where (term ->> 'until')::date > back);
  end if;
  new.left_on := case when not new.active then today end;
  return new;
end $$;

-- Whoever is locked is out at once, on every device: an open page would take what it may no longer read for an empty business.
-- The people of a bookkeeping firm lose its clients with it, and an owner one of several businesses.
create or replace function wf.end_sessions() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from auth.sessions where user_id = new.id or user_id in (select user_id from agency_staff where agency_user_id = new.id)
    or user_id in (select owner_user from owner_accounts where client_id = new.id);
  return null;
end $$;

alter table owner_accounts enable row level security;
create policy "Owners read their further businesses" on owner_accounts for select
  using (owner_user = (select wf.person()) or (select wf.operator()));

alter table agency_relationships enable row level security;
create policy "Agents and their clients read the link" on agency_relationships for select
  using (bookkeeper_id = (select wf.person()) or client_id = any ((select wf.businesses('manage'))::uuid[]));
create policy "Administrators link agents and clients" on agency_relationships for insert with check ((select wf.admin()));
create policy "Administrators part agents and clients" on agency_relationships for delete using ((select wf.admin()));

-- Reached through procedures only.
alter table agency_staff enable row level security;
alter table agency_staff_clients enable row level security;

alter table staff_invites enable row level security;
create policy "Owners invite office users" on staff_invites using (employer = any ((select wf.businesses('own'))::uuid[]));
revoke update on staff_invites from anon, authenticated;

alter table worker_invites enable row level security;
create policy "Who sets pay invites crew" on worker_invites using (employer = any ((select wf.businesses('payroll'))::uuid[]));
revoke update on worker_invites from anon, authenticated;

create or replace function wf.currency_of(country text) returns text language sql immutable as $$
  select coalesce('{
    "canada": "CAD", "eurozone (eur)": "EUR", "ireland": "EUR", "germany": "EUR", "france": "EUR", "spain": "EUR", "italy": "EUR",
    "portugal": "EUR", "netherlands": "EUR", "belgium": "EUR", "austria": "EUR", "greece": "EUR", "finland": "EUR", "mexico": "MXN",
    "brazil": "BRL", "argentina": "ARS", "chile": "CLP", "colombia": "COP", "peru": "PEN", "uruguay": "UYU", "bolivia": "BOB",
    "paraguay": "PYG", "venezuela": "VES", "costa rica": "CRC", "guatemala": "GTQ", "dominican republic": "DOP", "jamaica": "JMD",
    "trinidad & tobago": "TTD", "united kingdom": "GBP", "uk": "GBP", "u.k.": "GBP", "great britain": "GBP", "switzerland": "CHF",
    "sweden": "SEK", "norway": "NOK", "denmark": "DKK", "iceland": "ISK", "poland": "PLN", "czechia": "CZK", "hungary": "HUF",
    "romania": "RON", "bulgaria": "BGN", "serbia": "RSD", "ukraine": "UAH", "turkey": "TRY", "russia": "RUB", "nigeria": "NGN",
    "south africa": "ZAR", "kenya": "KES", "ghana": "GHS", "egypt": "EGP", "morocco": "MAD", "tanzania": "TZS", "uganda": "UGX",
    "ethiopia": "ETB", "rwanda": "RWF", "ivory coast": "XOF", "senegal": "XOF", "cameroon": "XAF", "united arab emirates": "AED",
    "saudi arabia": "SAR", "qatar": "QAR", "kuwait": "KWD", "israel": "ILS", "india": "INR", "pakistan": "PKR", "bangladesh": "BDT",
    "china": "CNY", "japan": "JPY", "south korea": "KRW", "singapore": "SGD", "hong kong": "HKD", "malaysia": "MYR", "indonesia": "IDR",
    "thailand": "THB", "philippines": "PHP", "vietnam": "VND", "australia": "AUD", "new zealand": "NZD"
  }'::jsonb ->> lower(trim(country)), 'USD')
$$;

-- What a business bills in: the pages and the card provider ask here. It says so itself, or its country does.
create or replace function wf.currency(settings client_settings) returns text language sql immutable as $$
  select coalesce(nullif(settings.currency, ''), wf.currency_of(coalesce(nullif(trim(settings.country), ''), 'Canada')))
$$;
create or replace function wf.currency(business uuid) returns text language sql stable security definer set search_path = public as $$
  select wf.currency(s) from (select business) as asked left join client_settings s on s.client_id = asked.business
$$;

-- An amount with its currency, for what the database writes itself. Translations know it as one figure: no blank parts it.
create or replace function wf.money(amount numeric, business uuid) returns text language sql stable as $$
  select case when code in ('CAD', 'USD', 'AUD', 'NZD') then '$' when code = 'GBP' then '£' when code = 'EUR' then '€' else code || U&'\00A0' end
    || to_char(amount, 'FM999,999,999,990.00') from wf.currency(business) as code
$$;
revoke execute on function wf.currency(uuid), wf.money from public, anon, authenticated;

-- Of a business's own invitations the newest counts, and when it was made is the database's to tell.
create or replace function wf.date_invitation() returns trigger language plpgsql as $$
begin
  new.created_at := clock_timestamp();
  return new;
end $$;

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
