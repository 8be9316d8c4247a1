-- What a business does on the marketplace: it says which jobs it wants, shows interest, and works with the homeowners who chose it.

-- What two names of a place are compared by: their letters, without accents, blanks and signs.
create or replace function wf.place_key(place text) returns text language sql immutable as $$
  select regexp_replace(lower(translate(place, 'ÀÁÂÃÄÅÇÈÉÊËÌÍÎÏÑÒÓÔÕÖÙÚÛÜÝàáâãäåçèéêëìíîïñòóôõöùúûüýÿ',
    'AAAAAACEEEEIIIINOOOOOUUUUYaaaaaaceeeeiiiinooooouuuuyy')), '[\s.,''’-]', '', 'g')
$$;
-- Whether a job lies in a country or province. What wasn't said, or only abbreviated, rules nothing out.
create or replace function wf.lies_in(place text, wanted text) returns boolean language sql immutable as $$
  select coalesce(length(wf.place_key(wanted)) <= 3 or length(wf.place_key(place)) <= 3 or wf.place_key(place) = wf.place_key(wanted), true)
$$;

create or replace function wf.takes_interest(job marketplace_jobs) returns boolean language sql stable as $$
  select job.status in ('open', 'connected') and job.expires_at > now()
$$;

-- Whom an open job suits: a business that wants its trade, does this kind of work and covers its town. What a business left empty
-- never means everything.
create or replace view wf.suited_jobs as
  select s.client_id, j.id as job_id, j.created_at
  from client_settings s cross join lateral (
    select array(select wf.place_key(town) from unnest(s.marketplace_cities) town) as towns,
      array_agg(t.id) as services, array_agg(t.trade_key) as trades
    from marketplace_services c join trade_services t on t.id = c.service_id where c.client_id = s.client_id) does
  join marketplace_jobs j on j.status in ('open', 'connected') and j.expires_at > now() and j.trade_key = any (s.marketplace_trades)
    and j.trade_key = any (does.trades) and (j.service_id is null or j.service_id = any (does.services))
    and wf.place_key(j.city) = any (does.towns)
    and wf.lies_in(j.region, s.marketplace_region) and wf.lies_in(j.country, s.marketplace_country);

-- Notes which jobs a business is shown since it changed its wishes.
create or replace function wf.match_jobs(business uuid) returns void language sql security definer set search_path = public as $$
  insert into marketplace_job_matches (job_id, client_id) select job_id, client_id from wf.suited_jobs where client_id = business on conflict do nothing
$$;

create or replace function wf.marketplace_terms(business uuid) returns marketplace_acceptances
language sql stable security definer set search_path = public as $$
  select a from marketplace_acceptances a where client_id = business and withdrawn_at is null
$$;

create or replace function marketplace_fee_schedule() returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('version', version, 'enabled', enabled, 'currency', currency, 'terms_version', terms_version, 'note', note, 'bands', bands)
  from marketplace_fee_schedules where wf.person() is not null order by version desc limit 1
$$;

create or replace function wf.has_fees(list marketplace_fee_schedules) returns boolean language sql immutable as $$
  select list.enabled and list.bands @? '$[*] ? (@.fee > 0)'
$$;

-- The terms that a business has accepted and not withdrawn from; nothing when there are none. `holds` are the prices that it goes on paying
-- by until it accepts those that were published since.
create or replace function marketplace_acceptance(p_client uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('id', a.id, 'accepted_at', a.accepted_at, 'terms_version', a.terms_version, 'fee_schedule_version', a.fee_schedule_version,
    'holds', (select case when agreed.enabled then agreed.bands else (select jsonb_agg(b || '{"fee": 0}') from jsonb_array_elements(agreed.bands) b) end
      from marketplace_fee_schedules agreed, (select * from marketplace_fee_schedules order by version desc limit 1) latest
      where agreed.version = a.fee_schedule_version and latest.version <> agreed.version and wf.has_fees(latest)))
  from marketplace_acceptances a where a.client_id = p_client and a.withdrawn_at is null and wf.may(p_client, 'read')
$$;

-- What a business owes when a homeowner chooses it for a job of this size: by the price list that it accepted, whatever was
-- published since. Before it accepts one, by the list that it would accept now. While that one asks for nothing, nobody owes anything.
create or replace function wf.connection_fee(business uuid, band text) returns numeric
language sql stable security definer set search_path = public as $$
  select coalesce((
    select round((b ->> 'fee')::numeric, 2)
    from marketplace_fee_schedules f, jsonb_array_elements(f.bands) b
    where f.enabled and b ->> 'key' = band and f.version = coalesce(
      (select fee_schedule_version from marketplace_acceptances where client_id = business and withdrawn_at is null),
      (select max(version) from marketplace_fee_schedules))
      and (select wf.has_fees(latest) from marketplace_fee_schedules latest order by version desc limit 1)
    limit 1), 0)
$$;

-- A business agrees to the terms and the prices of today. Asked for twice, it has agreed once. Who is told that there are no fees
-- agrees to the latest list without any.
create or replace function wf.accept_marketplace_terms(business uuid, person uuid, details jsonb, without_fees boolean default false) returns void
language plpgsql security definer set search_path = public as $$
declare
  fees marketplace_fee_schedules;
begin
  select * into fees from marketplace_fee_schedules list where not (without_fees and wf.has_fees(list)) order by version desc limit 1;
  if fees.version is null then raise exception 'No price list is published yet. Please try again later.'; end if;
  update marketplace_acceptances set withdrawn_at = now()
  where client_id = business and withdrawn_at is null and (terms_version, fee_schedule_version) <> (fees.terms_version, fees.version);
  insert into marketplace_acceptances (client_id, accepted_by, terms_version, fee_schedule_version, metadata)
  values (business, person, fees.terms_version, fees.version, details)
  on conflict (client_id) where withdrawn_at is null do nothing;
end $$;

create or replace function accept_marketplace_terms(p_metadata jsonb) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'manage');
  if (p_metadata ->> 'read')::integer <> (select max(version) from marketplace_fee_schedules) then
    raise exception 'The price list has just changed. Read the new one, then accept it.';
  end if;
  perform wf.accept_marketplace_terms(wf.acting_business(), wf.person(), jsonb_build_object(
    'ua', left(p_metadata ->> 'ua', 200), 'page', left(p_metadata ->> 'page', 200), 'at', left(p_metadata ->> 'at', 40)));
end $$;

create or replace function withdraw_marketplace_terms() returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'manage');
  update marketplace_acceptances set withdrawn_at = now() where client_id = wf.acting_business() and withdrawn_at is null;
end $$;

-- What a business wants to be sent. What isn't given stays, in all that it tells of itself here.
create or replace function set_marketplace_profile(
  p_trades text[] default null, p_country text default null, p_region text default null, p_city text default null
) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'manage');
  insert into client_settings (client_id) values (wf.acting_business()) on conflict do nothing;
  if p_trades is not null then
    update client_settings set marketplace_trades = array(select key from marketplace_trades where key = any (p_trades) order by sort, key)
    where client_id = wf.acting_business();
  end if;
  update client_settings set marketplace_country = nullif(coalesce(left(trim(p_country), 80), marketplace_country), ''),
    marketplace_region = nullif(coalesce(left(trim(p_region), 80), marketplace_region), ''),
    marketplace_city = nullif(coalesce(left(trim(p_city), 80), marketplace_city), '')
  where client_id = wf.acting_business();
  perform wf.match_jobs(wf.acting_business());
end $$;

create or replace function my_marketplace_services() returns table (service_id uuid)
language sql stable security definer set search_path = public as $$
  select service_id from marketplace_services where client_id = wf.acting_business() and wf.may(wf.acting_business(), 'read')
$$;

create or replace function set_marketplace_services(p_service_ids uuid[]) returns void
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'manage');
  if exists (select from unnest(p_service_ids) ticked where not exists (select from trade_services where id = ticked and client_id is null)) then
    raise exception 'A kind of work in this list no longer exists. Reload the page, then save again.';
  end if;
  delete from marketplace_services where client_id = business and service_id <> all (coalesce(p_service_ids, '{}'));
  insert into marketplace_services select business, ticked from unnest(p_service_ids) ticked on conflict do nothing;
  perform wf.match_jobs(business);
end $$;

-- A list of places as people type it: each once, in their order.
create or replace function wf.places_in(given text[]) returns text[] language sql immutable as $$
  select array(select (array_agg(left(trim(place), 80) order by at))[1] from unnest(given) with ordinality named (place, at)
    where wf.place_key(place) <> '' group by wf.place_key(place) order by min(at) limit 200)
$$;

create or replace function set_marketplace_cities(p_cities text[]) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'manage');
  insert into client_settings as kept (client_id, marketplace_cities) values (wf.acting_business(), wf.places_in(p_cities))
  on conflict (client_id) do update set marketplace_cities = excluded.marketplace_cities;
  perform wf.match_jobs(wf.acting_business());
end $$;

create or replace function marketplace_email_jobs_setting() returns boolean
language sql stable security definer set search_path = public as $$
  select coalesce((select marketplace_email_jobs from client_settings where client_id = wf.acting_business() and wf.may(client_id, 'read')), true)
$$;
create or replace function set_marketplace_email_jobs(p_on boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'manage');
  insert into client_settings (client_id, marketplace_email_jobs) values (wf.acting_business(), p_on)
  on conflict (client_id) do update set marketplace_email_jobs = excluded.marketplace_email_jobs;
end $$;

create or replace function my_marketplace_readiness() returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  told jsonb;
begin
  perform wf.require(business, 'read');
  select jsonb_build_object('terms_accepted', (wf.marketplace_terms(business)).id is not null,
    'trades', coalesce((select cardinality(marketplace_trades) from client_settings where client_id = business), 0),
    'services', (select count(*) from marketplace_services where client_id = business),
    'cities', coalesce((select cardinality(marketplace_cities) from client_settings where client_id = business), 0),
    'matching_jobs', (select count(*) from wf.suited_jobs where client_id = business),
    'open_jobs_total', (select count(*) from marketplace_jobs j where status in ('open', 'connected') and wf.takes_interest(j)))
  into told;
  return told || jsonb_build_object('ready',
    (told ->> 'terms_accepted')::boolean and 0 < all (array[told ->> 'trades', told ->> 'services', told ->> 'cities']::int[]));
end $$;

-- What a business learns of a job. Whose it is and where exactly stays with the homeowner.
create or replace function wf.told_of(job marketplace_jobs) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('title', job.title, 'fixture', job.fixture, 'issues', job.issues, 'issue_other', job.issue_other,
    'budget_band', job.budget_band, 'timing', job.timing, 'preferred_date', job.preferred_date, 'city', job.city, 'region', job.region,
    'country', job.country, 'details', job.details,
    'trade_label', t.label_en, 'trade_label_fr', t.label_fr, 'service_label', s.label_en, 'service_label_fr', s.label_fr,
    'homeowner_jobs', (select count(*) from marketplace_jobs where homeowner_id = job.homeowner_id))
  from marketplace_trades t left join trade_services s on s.id = job.service_id where t.key = job.trade_key
$$;

-- How often this homeowner has chosen the business for other jobs before.
create or replace function wf.chosen_before(job marketplace_jobs, business uuid) returns bigint
language sql stable security definer set search_path = public as $$
  select count(*) from marketplace_jobs other join marketplace_connections c on c.job_id = other.id
  where other.homeowner_id = job.homeowner_id and other.id <> job.id and c.client_id = business
    and c.created_at < coalesce((select created_at from marketplace_connections where job_id = job.id and client_id = business), now())
$$;

-- The jobs that a business may answer, the newest 200, or the one that is asked for. A homeowner's choice keeps a job in sight.
create or replace function marketplace_open_jobs(p_job uuid default null) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  fees marketplace_fee_schedules;
  listed uuid[];
begin
  perform wf.require(business, 'read');
  select * into fees from marketplace_fee_schedules order by version desc limit 1;
  listed := array(select job_id from wf.suited_jobs where client_id = business and (p_job is null or job_id = p_job) order by created_at desc);
  if p_job is not null and listed = '{}' then
    listed := array(select job_id from marketplace_connections c join marketplace_jobs j on j.id = job_id
      where c.client_id = business and job_id = p_job and j.status in ('open', 'connected'));
  end if;
  return jsonb_build_object('accepted', (wf.marketplace_terms(business)).id is not null, 'bands', fees.bands,
    'schedule_version', fees.version, 'schedule_enabled', fees.enabled, 'total', cardinality(listed),
    'jobs', (
      select coalesce(jsonb_agg(wf.told_of(j) || jsonb_build_object('id', j.id, 'created_at', j.created_at, 'expires_at', j.expires_at,
        'photos', to_jsonb(j.photos), 'homeowner_account', h.verified_at is not null, 'homeowner_since', h.verified_at::date,
        'homeowner_has_phone', coalesce(trim(h.phone), '') <> '', 'repeat_with_you', wf.chosen_before(j, business),
        'fee_if_chosen', coalesce(chosen.fee_amount, wf.connection_fee(business, j.budget_band)), 'i_opened', mine.opened_at is not null,
        'my_status', case when chosen.id is not null then 'shortlisted' when own.job_id is not null then 'interested' end,
        'my_quote_low', own.quote_low, 'my_quote_high', own.quote_high) || to_jsonb(seen) || to_jsonb(said) order by j.created_at desc), '[]')
      from marketplace_jobs j join marketplace_homeowners h on h.id = j.homeowner_id
      left join marketplace_job_matches mine on mine.job_id = j.id and mine.client_id = business
      left join marketplace_interests own on own.job_id = j.id and own.client_id = business and own.withdrawn_at is null
      left join marketplace_connections chosen on chosen.job_id = j.id and chosen.client_id = business,
        lateral (select count(*) as matched_count, count(opened_at) as opened_by from marketplace_job_matches where job_id = j.id) seen,
        lateral (select count(*) as interest_count, count(coalesce(quote_low, quote_high)) as estimates_count,
          (select count(*) from marketplace_connections where job_id = j.id) as shortlisted_count
          from marketplace_interests where job_id = j.id and withdrawn_at is null) said
      where j.id = any (listed[:200])));
end $$;

create or replace function marketplace_job_viewed(p_job uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'work');
  insert into marketplace_job_matches as shown (job_id, client_id, opened_at) select job_id, client_id, now()
  from wf.suited_jobs where client_id = wf.acting_business() and job_id = p_job
  on conflict (job_id, client_id) do update set opened_at = coalesce(shown.opened_at, now());
end $$;

-- A business raises its hand. The homeowner hears of it once, however often it changes what it said.
create or replace function marketplace_show_interest(p_job uuid, p_message text, p_quote_low numeric, p_quote_high numeric) returns void
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  job marketplace_jobs;
begin
  perform wf.require(business, 'work');
  if (wf.marketplace_terms(business)).id is null then
    raise exception 'Accept the marketplace terms first, in Settings → Homeowner marketplace.';
  end if;
  select j.* into job from wf.suited_jobs s join marketplace_jobs j on j.id = s.job_id where s.client_id = business and s.job_id = p_job;
  if job.id is null then raise exception 'This job is no longer open, or it is not matched to your trades and area.'; end if;
  if exists (select from marketplace_connections where job_id = p_job and client_id = business) then
    raise exception 'The homeowner has chosen you already. You find them in your connections.';
  end if;
  if least(p_quote_low, p_quote_high) < 0 or p_quote_low > p_quote_high then
    raise exception 'The estimate goes from the lower to the higher amount.';
  end if;
  insert into marketplace_interests as kept (job_id, client_id, message, quote_low, quote_high)
  values (p_job, business, nullif(left(trim(p_message), 2000), ''), p_quote_low, p_quote_high)
  on conflict (job_id, client_id) do update set message = excluded.message, quote_low = excluded.quote_low, quote_high = excluded.quote_high,
    withdrawn_at = null, created_at = case when kept.withdrawn_at is null then kept.created_at else now() end;
  perform wf.mail_homeowner(job, 'interest shown', business, jsonb_build_object('message', left(trim(p_message), 2000)));
end $$;

create or replace function marketplace_withdraw_interest(p_job uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'work');
  -- The homeowner may be choosing it at this moment.
  perform from marketplace_jobs where id = p_job for update;
  if exists (select from marketplace_connections where job_id = p_job and client_id = business) then
    raise exception 'The homeowner has chosen you already, so your interest stays on record.';
  end if;
  update marketplace_interests set withdrawn_at = now() where job_id = p_job and client_id = business and withdrawn_at is null;
end $$;

-- The homeowners who chose a business, the newest 300. Whom to call is told once the fee is settled.
create or replace function my_marketplace_connections() returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'read');
  return (
    select coalesce(jsonb_agg(wf.told_of(j) || jsonb_build_object('id', c.id, 'job_id', j.id, 'created_at', c.created_at, 'unlocked', c.unlocked,
      'homeowner_name', case when c.unlocked then h.name end, 'homeowner_phone', case when c.unlocked then h.phone end,
      'homeowner_email', case when c.unlocked then h.email end, 'address', case when c.unlocked then j.address end,
      'postal', case when c.unlocked then j.postal end, 'fee_amount', c.fee_amount, 'fee_status', c.fee_status, 'outcome', coalesce(c.outcome, ''),
      'job_status', j.status, 'on_board', wf.takes_interest(j), 'repeat_with_you', wf.chosen_before(j, business),
      'responses', (select count(*) from marketplace_interests i where i.job_id = j.id and i.withdrawn_at is null),
      'opened_as', (select name from private.jobs where source_connection_id = c.id limit 1)) order by c.created_at desc), '[]')
    from (select * from marketplace_connections where client_id = business order by created_at desc limit 300) c
    join marketplace_jobs j on j.id = c.job_id join marketplace_homeowners h on h.id = j.homeowner_id);
end $$;

-- The connection that a business works on; somebody else's is none.
create or replace function wf.own_connection(connection uuid, needed text) returns marketplace_connections
language plpgsql stable security definer set search_path = public as $$
declare
  found_one marketplace_connections;
begin
  select * into found_one from marketplace_connections where id = connection and wf.may(client_id, needed);
  if found_one.id is null then raise exception 'That connection is not yours, or it no longer exists.' using errcode = '42501'; end if;
  return found_one;
end $$;

create or replace function marketplace_thread(p_connection uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.own_connection(p_connection, 'read');
  return (select coalesce(jsonb_agg(jsonb_build_object('sender', sender, 'body', body, 'created_at', created_at) order by created_at), '[]')
    from (select * from marketplace_messages where connection_id = p_connection order by created_at desc limit 500) latest);
end $$;

-- With the same id it is the same message, though its answer got lost.
create or replace function marketplace_send(p_connection uuid, p_body text, p_id uuid default gen_random_uuid()) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.own_connection(p_connection, 'work');
  if coalesce(trim(p_body), '') = '' then raise exception 'Write a message first.'; end if;
  insert into marketplace_messages (id, connection_id, sender, body) values (p_id, p_connection, 'contractor', left(trim(p_body), 5000))
  on conflict (id) do nothing;
end $$;

create or replace function marketplace_set_outcome(p_connection uuid, p_outcome text, p_note text) returns void
language plpgsql security definer set search_path = public as $$
declare
  connection marketplace_connections := wf.own_connection(p_connection, 'work');
begin
  if coalesce(p_outcome, '') not in ('quoted', 'hired', 'lost') then raise exception 'This is no outcome of a connection.'; end if;
  perform wf.close_connection(connection, p_outcome, p_note);
end $$;

-- However a connection ends, both sides see it. Who was hired has the job, and the others see that it is gone.
create or replace function wf.close_connection(connection marketplace_connections, result text, remark text) returns void
language plpgsql security definer set search_path = public as $$
declare
  state text;
begin
  select status into state from marketplace_jobs where id = connection.job_id for update;
  select outcome into connection.outcome from marketplace_connections where id = connection.id;
  if connection.outcome = 'hired' and result = 'hired' then return; end if;
  if state not in ('open', 'connected') then raise exception 'This job is %, so nothing more can be recorded.', state; end if;
  update marketplace_connections set outcome = result, outcome_note = left(remark, 2000) where id = connection.id;
  if result = 'hired' then update marketplace_jobs set status = 'hired' where id = connection.job_id; end if;
end $$;

-- Every introduction stands in the one ledger of all channels.
create or replace function wf.enter_connection() returns trigger language plpgsql security definer set search_path = public as $$
declare
  job marketplace_jobs;
begin
  select * into job from marketplace_jobs where id = new.job_id;
  perform wf.note_acquisition('marketplace', new.id, new.client_id, trade => job.trade_key,
    service => (select label_en from trade_services where id = job.service_id), status => coalesce(nullif(new.outcome, ''), 'attributed'),
    new_customer => wf.chosen_before(job, new.client_id) = 0, consented => true,
    fee => case when new.fee_status = 'waived' then 0 else new.fee_amount end);
  return null;
end $$;

-- The business as it describes itself: its towns, which decide nothing here, and its papers.
create or replace function my_business_profile() returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'read');
  return jsonb_build_object(
    'service_areas', (select to_jsonb(coalesce(service_areas, '{}')) from client_settings where client_id = business),
    'credentials', (select coalesce(jsonb_agg(jsonb_build_object('kind', kind, 'number', number, 'has_photo', photo is not null,
      'verified_status', verified_status)), '[]') from business_credentials where client_id = business));
end $$;

create or replace function set_business_areas(p_areas text[]) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'manage');
  insert into client_settings (client_id, service_areas) values (wf.acting_business(), wf.places_in(p_areas))
  on conflict (client_id) do update set service_areas = excluded.service_areas;
end $$;

-- Whether what a business hands its customers also stands in the file that they keep of their home.
create or replace function home_share_status() returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'read');
  return jsonb_build_object(
    'enabled', coalesce((select home_share_enabled from client_settings where client_id = business), true),
    'linked_homes', (select count(*) from home_links where client_id = business),
    'requests_from_home_file', (select count(*) from quote_requests where owner = business and from_home_file));
end $$;

create or replace function set_home_share(p_enabled boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'manage');
  insert into client_settings (client_id, home_share_enabled) values (wf.acting_business(), p_enabled)
  on conflict (client_id) do update set home_share_enabled = excluded.home_share_enabled;
end $$;

-- Counts a visitor once a page and day.
create or replace function page_seen(p_page text, p_visitor text) returns void
language plpgsql security definer set search_path = public as $$
begin
  insert into page_views (page, visitor)
  select left(trim(p_page), 60), left(trim(p_visitor), 60)
  where trim(p_page) <> '' and trim(p_visitor) <> ''
  on conflict do nothing;
end $$;

revoke execute on function wf.takes_interest, wf.match_jobs, wf.marketplace_terms, wf.connection_fee, wf.accept_marketplace_terms,
  wf.told_of, wf.chosen_before, wf.own_connection, wf.close_connection, wf.enter_connection from public, anon, authenticated;
