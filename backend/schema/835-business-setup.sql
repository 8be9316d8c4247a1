-- What new owners tell of their business before they begin. Most of it goes where everybody looks for it: the settings, the
-- owner's profile, the credentials, the marketplace. The rest stays here, with how far they came.
create table if not exists business_setups (
  client_id uuid primary key references private.profiles on delete cascade,
  lang text not null check (lang in ('en', 'fr')),
  started_at timestamptz not null default now(),
  finished_at timestamptz,
  -- went on without, because saving failed
  bypassed_at timestamptz,
  bypass_note text,
  trade_key text references marketplace_trades on update cascade on delete set null,
  crew_size text,
  years_in_business text,
  heard_from text,
  marketplace_interest boolean
);
create index if not exists business_setups_trade on business_setups (trade_key);
alter table business_setups enable row level security;
revoke all on business_setups from anon, authenticated;

-- The caller's own business, for an owner who is at work in it. Nothing for staff, crew, partners, agents and operators, and
-- for whoever acts for another business.
create or replace function wf.owned_business() returns uuid
language sql stable security definer set search_path = public as $$
  select id from private.profiles
  where id = wf.person() and coalesce(role, 'client') = 'client' and employer is null and wf.acting_business() = id
    and my_agency_role() is null and not exists (select from agency_relationships where bookkeeper_id = id)
$$;

-- Whether the caller is to be asked about their business, and what is known of it. Whoever wrote invoices before works
-- already, and isn't held up.
create or replace function business_setup_state() returns jsonb
language sql stable security definer set search_path = public as $$
  with known as (
    select p.id, u.lang, u.finished_at,
      -- "Do this later" means another day. Where saving it failed, nobody asks again by themselves.
      u.bypassed_at is not null and (u.bypass_note is distinct from 'later' or u.bypassed_at > now() - interval '20 hours') as put_off,
      coalesce(nullif(trim(s.business_name), ''), nullif(trim(p.business), '')) as business_name,
      coalesce(nullif(trim(s.contact_phone), ''), nullif(trim(p.phone), '')) as phone,
      nullif(trim(s.city), '') as city,
      p.full_name as contact_name, s.trade_mode, s.service_areas, s.country,
      u.trade_key as primary_trade, u.crew_size, u.years_in_business, u.heard_from
    from private.profiles p left join client_settings s on s.client_id = p.id left join business_setups u on u.client_id = p.id
    where p.id = wf.owned_business())
  select coalesce((
    select jsonb_build_object(
      'eligible', true,
      'needs_setup', finished_at is null and not put_off and (business_name is null or phone is null or city is null)
        and not exists (select from invoices where owner = known.id),
      'lang', lang,
      'business', to_jsonb(known) - '{id, lang, finished_at, put_off}'::text[] || (
        select coalesce(jsonb_object_agg(kind || '_no', number), '{}') from business_credentials where client_id = known.id))
    from known), '{"eligible": false, "needs_setup": false}')
$$;

create or replace function business_setup_start(p_lang text) returns void
language sql security definer set search_path = public as $$
  insert into business_setups (client_id, lang) select business, p_lang from wf.owned_business() business where business is not null
  on conflict (client_id) do update set lang = excluded.lang
$$;

-- How far a business is with its first steps, for the start of its console. Lists are counted as far as it takes to judge them.
create or replace function wf.start_steps(business uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object(
    'priced', (select count(*) filter (where rate > 0) from (select rate from items where owner = business limit 50) i),
    'customers', count(*), 'reachable', count(*) filter (where phone <> '' or mobile <> ''),
    'people', (select count(*) from profiles where employer = start_steps.business),
    'crew', (select count(*) from profiles where employer = start_steps.business and role = 'worker'),
    'jobs', (select count(*) from (select from jobs where employer = business limit 1) j),
    'estimates', (select count(*) from (select from estimates where owner = business limit 1) e),
    'takes_jobs', marketplace_acceptance(business) is not null)
  from (select phone, mobile from customers where owner = business limit 50) c
$$;

-- Saving failed again and again, so the owner went on to work. The note says why.
create or replace function business_setup_bypass(p_note text) returns void
language sql security definer set search_path = public as $$
  insert into business_setups (client_id, lang, bypassed_at, bypass_note)
  select business, 'en', now(), left(p_note, 200) from wf.owned_business() business where business is not null
  on conflict (client_id) do update set bypassed_at = excluded.bypassed_at, bypass_note = excluded.bypass_note;
  -- The page has promised that somebody follows up.
  insert into messages (type, client_id, name, email, subject, body)
  select 'support', id, coalesce(nullif(trim(full_name), ''), business), email, 'Business setup not saved',
    concat_ws(': ', 'Saving the setup of this business kept failing, so it is unfinished', left(p_note, 200))
  from private.profiles p where id = wf.owned_business() and p_note is distinct from 'later'
    and not exists (select from messages where client_id = p.id and subject = 'Business setup not saved')
$$;

-- Keeps a licence, an insurance or the like: a number or photo that isn't given stays, and what has changed waits to be checked again.
create or replace function wf.keep_credential(business uuid, kind text, number text, photo text, note text) returns void
language sql security definer set search_path = public as $$
  insert into business_credentials as kept (client_id, kind, number, photo, note)
  values (business, kind, left(nullif(trim(number), ''), 80), photo, note)
  on conflict (client_id, kind) do update set
    number = case when keep_credential.number is null then kept.number else excluded.number end,
    photo = coalesce(excluded.photo, kept.photo),
    note = coalesce(excluded.note, kept.note),
    verified_status = case when (keep_credential.number is null or excluded.number is not distinct from kept.number)
      and (excluded.photo is null or excluded.photo = kept.photo) then kept.verified_status end,
    updated_at = now()
$$;
revoke execute on function wf.keep_credential from public, anon, authenticated;

create or replace function save_business_credential(p_kind text, p_number text, p_photo text, p_note text) returns void
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'manage');
  if length(p_photo) > 2900000 or p_photo !~ '^data:image/jpeg;base64,[A-Za-z0-9+/=]+$' then
    raise exception 'This photo can''t be kept. Take it again from a little further back.';
  end if;
  perform wf.keep_credential(business, p_kind, p_number, p_photo, p_note);
end $$;

-- What a business with this trade alone calls its people. Businesses of other trades choose for each person.
create or replace function wf.people_of_trade(trade text) returns text language sql immutable as $$
  select people from (values ('plumbing', 'Plumber'), ('hvac', 'HVAC/R technician'), ('electrical', 'Electrician'), ('roofing', 'Roofer'),
    ('painting', 'Painter')) known (key, people) where key = trade
$$;

-- Keeps all that an owner told, or nothing of it. Sent twice it is the same.
create or replace function save_business_setup(p jsonb) returns void
language plpgsql security definer set search_path = public as $$
declare
  me uuid := wf.owned_business();
  given jsonb := (select jsonb_object_agg(key, nullif(trim(value), '')) from jsonb_each_text(p));
  market jsonb := case when p @> '{"marketplace": {"opt_in": true, "accept_terms": true}}' then p -> 'marketplace' end;
begin
  if me is null then raise exception 'Only its owner can set up a business.' using errcode = '42501'; end if;

  update private.profiles set business = coalesce(given ->> 'business_name', business),
    full_name = coalesce(given ->> 'contact_name', full_name), phone = coalesce(given ->> 'phone', phone)
  where id = me;

  insert into client_settings as kept (client_id, updated_at, business_name, contact_phone, city, country, currency, service_areas,
    trade_mode, primary_trade)
  values (me, now(), given ->> 'business_name', given ->> 'phone', given ->> 'city', given ->> 'country',
    wf.currency_of(given ->> 'country'), array(select jsonb_array_elements_text(p -> 'service_areas')),
    given ->> 'trade_mode', case when given ->> 'trade_mode' = 'single' then wf.people_of_trade(given ->> 'primary_trade') end)
  on conflict (client_id) do update set updated_at = now(),
    business_name = coalesce(excluded.business_name, kept.business_name),
    contact_phone = coalesce(excluded.contact_phone, kept.contact_phone),
    city = coalesce(excluded.city, kept.city),
    -- asked before, together with the taxes that follow from it
    country = coalesce(kept.country, excluded.country), currency = coalesce(kept.currency, excluded.currency),
    service_areas = excluded.service_areas, trade_mode = excluded.trade_mode, primary_trade = excluded.primary_trade;

  perform wf.keep_credential(me, named, given ->> (named || '_no'), null, null) from unnest('{licence, insurance, wcb}'::text[]) named
  where given ->> (named || '_no') is not null or exists (select from business_credentials where client_id = me and kind = named);

  insert into business_setups as kept (client_id, lang, finished_at, trade_key, crew_size, years_in_business, heard_from, marketplace_interest)
  values (me, given ->> 'lang', now(), (select key from marketplace_trades where key = given ->> 'primary_trade'), given ->> 'crew_size',
    given ->> 'years_in_business', given ->> 'heard_from', (p ->> 'marketplace_interest')::boolean)
  on conflict (client_id) do update set lang = excluded.lang, finished_at = excluded.finished_at, trade_key = excluded.trade_key,
    crew_size = excluded.crew_size, years_in_business = excluded.years_in_business, heard_from = excluded.heard_from,
    marketplace_interest = excluded.marketplace_interest;

  if market is null then return; end if;
  update client_settings set
    marketplace_trades = array(
      select t.key from jsonb_array_elements_text(market -> 'trades') with ordinality chosen (key, place)
      join marketplace_trades t using (key) order by place),
    marketplace_cities = array(select jsonb_array_elements_text(market -> 'cities'))
  where client_id = me;
  delete from marketplace_services where client_id = me;
  insert into marketplace_services (client_id, service_id)
  select me, id from trade_services where client_id is null and market -> 'service_ids' ? id::text;
  perform wf.match_jobs(me);
  -- Who has agreed to fees before doesn't get rid of them by setting up the business once more.
  if exists (select from marketplace_acceptances where client_id = me) then return; end if;
  perform wf.accept_marketplace_terms(me, me, null, without_fees => true);
end $$;

-- What the people around a business are written to in, until somebody knows better.
create or replace function wf.setup_language(business uuid) returns text language sql stable security definer set search_path = public as $$
  select lang from business_setups where client_id = business
$$;

-- The language to write to somebody of a business in.
create or replace function wf.reads(person private.profiles) returns text language sql stable as $$
  select coalesce(person.language, wf.setup_language(coalesce(person.employer, person.id)))
$$;

-- The language to write to an address or a number in: the one in which its customer or crew member reads what they get here.
create or replace function language_of(p_address text) returns text language sql stable security definer set search_path = public as $$
  select coalesce(
    (select language from customers where owner = any (wf.businesses('read')) and language is not null
       and lower(nullif(trim(p_address), '')) in (lower(email), phone, mobile) limit 1),
    (select language from private.profiles where employer = any (wf.businesses('read')) and language is not null
       and lower(nullif(trim(p_address), '')) in (lower(email), phone) limit 1),
    wf.setup_language(wf.acting_business()))
$$;

-- Somebody chose this language for their pages.
create or replace function read_in(p_language text) returns void language sql security definer set search_path = public as $$
  update private.profiles set language = p_language
  where id = wf.person() and p_language = any ('{en,es,fr,de,hi,zh,ru}') and language is distinct from p_language
$$;
revoke execute on function wf.setup_language, wf.reads from public, anon, authenticated;
