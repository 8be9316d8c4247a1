-- How each business and the platform are set up.

-- One row a business. Pages save a few columns at a time and keep the others.
create table if not exists client_settings (
  client_id uuid primary key references private.profiles on delete cascade,
  updated_at timestamptz,
  industry_pack text,
  hidden_modules text[],
  trade_mode text,
  primary_trade text,
  -- what documents say of the business
  business_name text,
  tagline text,
  address text,
  city text,
  province text,
  postal_code text,
  country text,
  currency text,
  contact_email text,
  contact_phone text,
  gst_number text,
  gst_rate numeric,
  pst_rate numeric,
  default_tax_pct numeric,
  custom_taxes jsonb,
  logo_url text,
  brand_name text,
  brand_logo_url text,
  brand_logo_align text,
  brand_color text,
  accent_color text,
  default_pay_url text,
  pay_instructions text,
  -- numbers, terms and reminders of invoices and estimates; no prefix is not an empty one
  invoice_prefix text,
  next_invoice_no integer default 1 check (next_invoice_no > 0),
  estimate_prefix text,
  next_estimate_no integer default 1 check (next_estimate_no > 0),
  default_terms text,
  default_notes text,
  default_tc text,
  date_format text,
  payment_terms jsonb,
  reminders_enabled boolean default false,
  reminder_days integer,
  expense_categories text[],
  lock_date date,
  -- crew, hours and pay; the zone whose midnight ends the business's days, as "America/Edmonton"
  time_zone text,
  worker_can_invoice boolean default false,
  report_show_travel boolean,
  mileage_rate numeric check (mileage_rate > 0),
  geofence_radius_m numeric,
  auto_lunch boolean default false,
  auto_lunch_threshold_min integer default 300,
  auto_lunch_deduct_min integer default 30,
  ot_enabled boolean default false,
  ot_daily_reg numeric default 8,
  ot_daily_double numeric default 12,
  default_labor_markup numeric,
  payroll_warehouse_from date,
  -- kept by procedures and functions, never by a page
  intake_token text unique,
  referral_code text unique,
  referred_by_code text,
  allow_worker_referrals boolean default false,
  stripe_account_id text,
  stripe_charges_enabled boolean default false,
  marketplace_country text,
  marketplace_region text,
  marketplace_city text,
  marketplace_cities text[],
  marketplace_trades text[],
  marketplace_email_jobs boolean default true,
  home_share_enabled boolean default true,
  service_areas text[],
  -- Rules of pay that held before, the oldest first, each with the day on which the next ones began.
  earlier_rules jsonb,
  next_po_no integer
);
create index if not exists client_settings_referred on client_settings (referred_by_code) where referred_by_code is not null;

select wf.name_steps('guard_settings', 'date_rules', 'keep_counting', 'keep_zone', 'give_referral_code', 'rename_business',
  'tell_payee_changed', 'value_earlier_drives', 'withdraw_vertical_request');
create or replace trigger before_10_guard before insert or update on client_settings for each row
  when (current_user in ('anon', 'authenticated')) execute function wf.guard_settings();
create or replace trigger before_20_hold_rules before update on client_settings for each row
  when (current_user = 'authenticated' and (current_setting('wf.rules_from', true) <> ''
    or (old.auto_lunch, old.auto_lunch_threshold_min, old.auto_lunch_deduct_min, old.ot_enabled, old.ot_daily_reg, old.ot_daily_double)
      is distinct from (new.auto_lunch, new.auto_lunch_threshold_min, new.auto_lunch_deduct_min, new.ot_enabled, new.ot_daily_reg, new.ot_daily_double)))
  execute function wf.date_rules();
create or replace trigger before_30_keep_counting before update of next_invoice_no, next_estimate_no on client_settings
  for each row execute function wf.keep_counting();
create or replace trigger before_40_keep_zone before insert or update of time_zone, country, province on client_settings
  for each row execute function wf.keep_zone();
create or replace trigger before_50_referral_code before insert on client_settings for each row execute function wf.give_referral_code();
-- The owner's profile calls the business by the same name.
create or replace trigger after_10_rename_business after insert or update of business_name on client_settings for each row
  when (new.business_name <> '') execute function wf.rename_business();
create or replace trigger after_20_tell_payee_changed after insert or update of stripe_account_id, default_pay_url, pay_instructions on client_settings
  for each row execute function wf.tell_payee_changed();
create or replace trigger after_30_value_earlier_drives after insert or update of mileage_rate on client_settings for each row
  when (new.mileage_rate is not null) execute function wf.value_earlier_drives();
create or replace trigger after_40_withdraw_vertical_request after insert or update of industry_pack on client_settings for each row
  execute function wf.withdraw_vertical_request();

alter table client_settings enable row level security;
create policy "The office reads the settings" on client_settings for select
  using (client_id = any ((select wf.businesses('read'))::uuid[]));
create policy "The office starts the settings" on client_settings for insert
  with check (client_id = any ((select wf.businesses('work'))::uuid[]));
create policy "The office changes the settings" on client_settings for update
  using (client_id = any ((select wf.businesses('work'))::uuid[]));

-- Which right each setting asks for.
create or replace function wf.guard_settings() returns trigger language plpgsql as $$
declare
  changed text[];
begin
  if tg_op = 'INSERT' then
    changed := array(select key from jsonb_each(to_jsonb(new)) where jsonb_typeof(value) not in ('null', 'boolean'));
  else
    changed := array(select key from jsonb_each(to_jsonb(new)) where value is distinct from to_jsonb(old) -> key);
  end if;
  if tg_op = 'INSERT' and new.stripe_charges_enabled or changed && '{earlier_rules, referral_code, referred_by_code, allow_worker_referrals, stripe_account_id, stripe_charges_enabled,
    marketplace_country, marketplace_region, marketplace_city, marketplace_cities, marketplace_trades,
    marketplace_email_jobs, home_share_enabled, service_areas}'
  then
    raise exception 'This setting can''t be changed here.' using errcode = '42501';
  end if;
  if changed && '{default_pay_url, pay_instructions}' and not wf.may(new.client_id, 'manage') then
    raise exception 'Only who manages the business can change where its customers pay.' using errcode = '42501';
  end if;
  if tg_op = 'INSERT' then return new; end if;
  if old.intake_token is not null and changed && '{intake_token}' then
    raise exception 'Your request link already exists. Reload the page to see it.' using errcode = '42501';
  end if;
  if changed && '{time_zone, auto_lunch, auto_lunch_threshold_min, auto_lunch_deduct_min, ot_enabled, ot_daily_reg, ot_daily_double,
    default_labor_markup, payroll_warehouse_from}'
  then
    perform wf.require(new.client_id, 'payroll');
  end if;
  if not changed <@ '{updated_at, intake_token}' then perform wf.require(new.client_id, 'money'); end if;
  return new;
end $$;

-- Pay is worked out by rules and terms that hold from a day on, so that nothing that was earned before changes. What held before is a list
-- that begins with the oldest, where each entry says until when it held.

-- What held on a day, by that list. `held` is what holds after it. The pages ask `heldAt`.
create or replace function wf.held_on(earlier jsonb, held jsonb, day date) returns jsonb language sql immutable as $$
  select coalesce((
    select entry from jsonb_array_elements(earlier) entry where (entry ->> 'until')::date > day order by entry ->> 'until' limit 1), held)
$$;

-- That list up to a day.
create or replace function wf.held_until(earlier jsonb, held jsonb, day date) returns jsonb language sql immutable as $$
  with entries as (select entry, (entry ->> 'until')::date as until from jsonb_array_elements(earlier) entry)
  select coalesce(jsonb_agg(entry order by until), '[]') || case when day > coalesce(max(until), '-infinity')
    then wf.held_on(earlier, held, day) || jsonb_build_object('until', day)
    else '[]' end
  from entries where until <= day
$$;

-- An absence: it has a rate and no kind of pay.
create or replace function wf.is_absence(terms jsonb) returns boolean language sql immutable as $$
  select terms ? 'pay_rate' and not terms ? 'pay_type'
$$;

-- The list after a change that holds from a day on. What else changed since then stays, and so does an absence. Without a change it is
-- the latest that begins on that day.
create or replace function wf.held_before(earlier jsonb, held jsonb, changes jsonb, begins date) returns jsonb language plpgsql immutable as $$
declare
  latest jsonb := earlier -> -1;
begin
  if changes = '{}' then
    if latest is null or wf.is_absence(latest) then return earlier; end if;
    changes := (select jsonb_object_agg(key, value) from jsonb_each(held) where value is distinct from latest -> key);
    return wf.held_before(earlier - -1, latest - 'until', changes, begins);
  end if;
  return (
    with entries as (
      select entry, entry - 'until' as terms, place from jsonb_array_elements(wf.held_until(earlier, held, begins) || (
        select coalesce(jsonb_agg(case when wf.is_absence(later) then later else later || changes end order by later ->> 'until'), '[]')
        from jsonb_array_elements(earlier) later where (later ->> 'until')::date > begins)
        || (held || changes)) with ordinality listed (entry, place)),
    followed as (select *, lead(terms) over (order by place) as next from entries)
    select coalesce(jsonb_agg(entry order by place), '[]') from followed
    where entry ? 'until' and jsonb_strip_nulls(terms) <> jsonb_strip_nulls(next));
end $$;

-- Some fields of a record as they are in it.
create or replace function wf.fields(record jsonb, names text[]) returns jsonb language sql immutable as $$
  select jsonb_object_agg(name, record -> name) from unnest(names) name
$$;

-- New rules of pay hold from today, or from the day that `wf.rules_from` names. Nobody writes what held before.
create or replace function wf.date_rules() returns trigger language plpgsql as $$
declare
  before constant jsonb := to_jsonb(old);
  after constant jsonb := to_jsonb(new);
  lunch constant text[] := '{auto_lunch, auto_lunch_threshold_min, auto_lunch_deduct_min}';
  overtime constant text[] := '{ot_enabled, ot_daily_reg, ot_daily_double}';
  changes jsonb := '{}';
begin
  if wf.fields(before, lunch) <> wf.fields(after, lunch) then changes := changes || wf.fields(after, lunch); end if;
  if wf.fields(before, overtime) <> wf.fields(after, overtime) then changes := changes || wf.fields(after, overtime); end if;
  new.earlier_rules := wf.held_before(coalesce(old.earlier_rules, '[]'), wf.fields(before, lunch || overtime), changes,
    coalesce(nullif(current_setting('wf.rules_from', true), '')::date, wf.today(new.client_id)));
  return new;
end $$;

-- The latest change of the rules of pay holds from another day.
create or replace function date_pay_rules(p_business uuid, p_from date) returns void language plpgsql as $$
begin
  perform wf.require(p_business, 'payroll');
  perform set_config('wf.rules_from', p_from::text, true);
  update client_settings set auto_lunch = auto_lunch where client_id = p_business;
end $$;

-- The owner hears at once when somebody else changes where the customers' money goes.
create or replace function wf.tell_payee_changed() returns trigger language plpgsql security definer set search_path = public as $$
declare
  before client_settings;
  who text;
  what text;
begin
  if tg_op = 'UPDATE' then before := old; end if;
  what := case
    when new.stripe_account_id <> coalesce(before.stripe_account_id, '') then 'connected another account for card payments'
    when new.default_pay_url is distinct from before.default_pay_url then 'changed the payment link of your invoices'
    when new.pay_instructions is distinct from before.pay_instructions then 'changed how your invoices tell customers to pay' end;
  if what is null or coalesce(auth.uid(), new.client_id) = new.client_id
    or exists (select from owner_accounts where owner_user = auth.uid() and client_id = new.client_id) then return null; end if;
  select coalesce(full_name, business, email) into who from private.profiles where id = auth.uid();
  perform wf.tell_owners(new.client_id, 'Where your customers pay has changed',
    format('%s %s. If you didn''t ask for it, look at your settings now.', coalesce(who, 'Somebody'), what), 'view-settings');
  return null;
end $$;

-- Documents call a business by the name in its settings, consoles and lists by that in its owner's profile. Changed in one
-- place it changes in the other, unless the two were apart before.
create or replace function wf.rename_business() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if tg_table_name = 'client_settings' then
    update private.profiles set business = new.business_name
    where id = new.client_id and employer is null and coalesce(business, '') in ('', old.business_name);
  else
    update client_settings set business_name = new.business
    where client_id = new.id and coalesce(business_name, '') = coalesce(old.business, '');
  end if;
  return null;
end $$;

-- Numbers once given out never come again, whatever an older page sends back.
create or replace function wf.keep_counting() returns trigger language plpgsql as $$
begin
  new.next_invoice_no := greatest(new.next_invoice_no, old.next_invoice_no);
  new.next_estimate_no := greatest(new.next_estimate_no, old.next_estimate_no);
  return new;
end $$;

-- The time zone that an address tells of; nothing where a country or province has several.
create or replace function wf.zone_at(country text, province text) returns text language sql immutable as $$
  select case
    when coalesce(country, 'Canada') = 'Canada' then case
      when province ~* '^(BC|British Columbia|YT|Yukon)$' then 'America/Vancouver'
      when province ~* '^(AB|Alberta|NT|Northwest Territories)$' then 'America/Edmonton'
      when province ~* '^(SK|Saskatchewan)$' then 'America/Regina'
      when province ~* '^(MB|Manitoba)$' then 'America/Winnipeg'
      when province ~* '^(ON|Ontario|QC|Qu[eé]bec)$' then 'America/Toronto'
      when province ~* '^(NB|New Brunswick|NS|Nova Scotia|PE|PEI|Prince Edward Island)$' then 'America/Halifax'
      when province ~* '^(NL|Newfoundland.*)$' then 'America/St_Johns' end
    when country in ('United Kingdom', 'Ireland') then 'Europe/London'
    when country = 'New Zealand' then 'Pacific/Auckland' end
$$;

-- Pay hangs on where days end, so a business has one time zone: its address tells it, or else the owner's device, which
-- the console asks. It moves with the address until somebody has chosen another.
create or replace function wf.keep_zone() returns trigger language plpgsql as $$
begin
  if new.time_zone is null
    or tg_op = 'UPDATE' and new.time_zone = old.time_zone and old.time_zone = wf.zone_at(old.country, old.province)
  then
    new.time_zone := coalesce(wf.zone_at(new.country, new.province), new.time_zone);
  end if;
  -- refuses a zone that doesn't exist
  perform now() at time zone new.time_zone;
  return new;
end $$;

-- The time zone that a business works in. Until one is known, where most people of its country live is near enough.
create or replace function wf.zone(business uuid) returns text language sql stable security definer set search_path = public as $$
  select coalesce((
    select coalesce(time_zone, case coalesce(country, 'Canada')
      when 'Canada' then 'America/Toronto'
      when 'United States' then 'America/Chicago'
      when 'Australia' then 'Australia/Sydney'
      when 'Portugal' then 'Europe/Lisbon' end)
    from client_settings where client_id = business), 'UTC')
$$;

-- The business's day of an instant. The pages cut days alike (src/business/calendar.ts).
create or replace function wf.day_of(at timestamptz, business uuid) returns date language sql stable as $$
  select (at at time zone wf.zone(business))::date
$$;

create or replace function wf.today(business uuid) returns date language sql stable as $$
  select wf.day_of(now(), business)
$$;

-- A trigger before inserts: fills the date field it is given with the business's today.
create or replace function wf.date_today() returns trigger language plpgsql as $$
begin
  return jsonb_populate_record(new, jsonb_build_object(tg_argv[0], wf.today(new.employer)));
end $$;

-- What the crew needs of its employer's settings: no tokens, no accounts, no counters.
create or replace function my_employer_settings() returns jsonb
language sql stable security definer set search_path = public as $$
  select to_jsonb(s) from (
    select client_id, industry_pack, hidden_modules, trade_mode, primary_trade, business_name, tagline, address, city,
      province, postal_code, country, currency, contact_email, contact_phone, gst_number, gst_rate, pst_rate, logo_url,
      brand_name, brand_logo_url, brand_logo_align, brand_color, accent_color, worker_can_invoice, report_show_travel,
      mileage_rate, geofence_radius_m, auto_lunch, auto_lunch_threshold_min, auto_lunch_deduct_min, ot_enabled,
      ot_daily_reg, ot_daily_double, earlier_rules, payroll_warehouse_from, time_zone
    from client_settings
    where client_id = (select employer from private.profiles where id = wf.person())
  ) s
$$;

-- The brand of the partner who brought a business, for its own people while it has no brand itself. It goes with a suspension:
-- the partner could not change it any more.
create or replace function referrer_brand(p_user uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  return (
    select jsonb_build_object('brand_name', a.brand_name, 'brand_logo_url', a.brand_logo_url, 'brand_color', coalesce(s.brand_color, a.brand_color))
    from client_settings s join affiliate_profiles a on a.code = s.referred_by_code and a.is_active
    where s.client_id = p_user and coalesce(s.brand_name, '') = '' and coalesce(s.brand_logo_url, '') = '' and (wf.may(p_user, 'read') or wf.crew_of() = p_user));
end $$;

-- The platform's own row. Everybody reads it, also before signing in: it must hold no secret.
create table if not exists app_settings (
  id integer primary key default 1 check (id = 1),
  business_name text,
  logo_url text,
  primary_color text,
  pwa_banner_enabled boolean default false,
  pwa_banner_text text,
  sms_enabled boolean default false,
  default_geofence_radius_meters numeric,
  budget_alert_threshold_percentage numeric,
  updated_at timestamptz,
  default_pay_url text,
  address text,
  city text,
  province text,
  postal_code text,
  country text,
  contact_phone text,
  contact_email text,
  gst_number text,
  tagline text,
  currency text,
  pay_instructions text
);
insert into app_settings (id) values (1) on conflict do nothing;

alter table app_settings enable row level security;
create policy "Everybody reads the platform's settings" on app_settings for select using (true);
create policy "Administrators start the platform's settings" on app_settings for insert with check ((select wf.admin()));
create policy "Administrators change the platform's settings" on app_settings for update using ((select wf.admin()));

-- A business that chose its industry asks the platform to change it. Reached through procedures only.
create table if not exists vertical_change_requests (
  id uuid primary key default gen_random_uuid(),
  client_id uuid not null references private.profiles on delete cascade,
  from_pack text,
  to_pack text not null,
  requester_id uuid references private.profiles on delete set null,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  note text,
  created_at timestamptz not null default now(),
  decided_at timestamptz
);
create index if not exists vertical_change_requests_open on vertical_change_requests (status, created_at desc);
create index if not exists vertical_change_requests_client on vertical_change_requests (client_id);
alter table vertical_change_requests enable row level security;
