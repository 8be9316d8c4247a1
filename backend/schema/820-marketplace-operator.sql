-- What the platform's owner sees and decides of the marketplace.

-- A new price list. Those before stay as they are: businesses have agreed to them. Published once more as it is, it stays the same version.
create or replace function admin_set_marketplace_fee_schedule(p_bands jsonb, p_enabled boolean, p_terms_version text, p_note text, p_currency text)
returns integer language plpgsql security definer set search_path = public as $$
declare
  made integer;
  known marketplace_fee_schedules;
begin
  perform wf.for_super_admin();
  if jsonb_typeof(p_bands) is distinct from 'array' or p_bands = '[]' or exists (
    select from jsonb_array_elements(p_bands) band where jsonb_typeof(band) <> 'object' or coalesce(trim(band ->> 'key'), '') = ''
      or coalesce(trim(band ->> 'label'), '') = '' or jsonb_typeof(band -> 'fee') is distinct from 'number' or (band ->> 'fee')::numeric < 0)
    or (select count(distinct band ->> 'key') < count(*) from jsonb_array_elements(p_bands) band)
  then
    raise exception 'Each size of job needs a key of its own, a label and a fee of 0 or more: [{"key": "small", "label": "Under $500", "fee": 0}].';
  end if;
  lock table marketplace_fee_schedules in share row exclusive mode;
  select * into known from marketplace_fee_schedules order by version desc limit 1;
  if (known.enabled, known.currency, known.bands, known.terms_version, known.note) is not distinct from (coalesce(p_enabled, false),
    coalesce(nullif(trim(p_currency), ''), 'CAD'), p_bands, coalesce(nullif(trim(p_terms_version), ''), 'mkt-v0-draft'), nullif(trim(p_note), ''))
  then return known.version; end if;
  insert into marketplace_fee_schedules (version, enabled, currency, bands, terms_version, note, published_by)
  select coalesce(max(version), 0) + 1, coalesce(p_enabled, false), coalesce(nullif(trim(p_currency), ''), 'CAD'), p_bands,
    coalesce(nullif(trim(p_terms_version), ''), 'mkt-v0-draft'), nullif(trim(p_note), ''), wf.person()
  from marketplace_fee_schedules returning version into made;
  return made;
end $$;

-- How many people come, and how far each step carries them.
create or replace function admin_marketplace_traffic() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return jsonb_build_object('as_of', now(), 'contractors_accepting', (select count(*) from marketplace_acceptances where withdrawn_at is null),
      'messages_total', (select count(*) from marketplace_messages),
      'by_page_7d', (select coalesce(jsonb_object_agg(page, people), '{}') from (
        select page, count(distinct visitor) as people from page_views where day > current_date - 7 group by page) pages))
    || (select to_jsonb(v) from (select count(distinct visitor) filter (where day > current_date - 7) as visitors_7d,
        count(*) filter (where day > current_date - 7) as visits_7d, count(distinct visitor) as visitors_30d
      from page_views where day > current_date - 30) v)
    || (select to_jsonb(h) from (select count(*) as homeowners_total, count(*) filter (where created_at > now() - interval '7 days') as homeowners_7d
      from marketplace_homeowners) h)
    || (select to_jsonb(j) from (select count(distinct homeowner_id) as homeowners_posted, count(*) as jobs_total,
        count(*) filter (where wf.takes_interest(j)) as jobs_open from marketplace_jobs j) j)
    || (select to_jsonb(m) from (select count(distinct job_id) as jobs_matched, count(distinct job_id) filter (where opened_at is not null) as jobs_opened,
        count(opened_at) as job_opens_total, count(distinct client_id) filter (where opened_at is not null) as contractors_opening
      from marketplace_job_matches) m)
    || (select to_jsonb(i) from (select count(distinct job_id) as jobs_with_interest, count(*) as interests_total,
        count(coalesce(quote_low, quote_high)) as estimates_total from marketplace_interests where withdrawn_at is null) i)
    || (select to_jsonb(c) from (select count(*) as connections_total, count(*) filter (where outcome = 'hired') as hires_total
      from marketplace_connections) c);
end $$;

-- What the marketplace brings businesses and the platform. Who was hired had quoted before.
create or replace function admin_marketplace_overview() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (select to_jsonb(j) from (select count(*) as jobs_total, count(*) filter (where created_at > now() - interval '30 days') as jobs_30d,
        count(*) filter (where wf.takes_interest(j)) as jobs_open from marketplace_jobs j) j)
    || (select to_jsonb(i) from (select count(distinct job_id) as jobs_with_interest, count(*) as interests
      from marketplace_interests where withdrawn_at is null) i)
    || (select to_jsonb(c) from (select count(*) as connections, count(*) filter (where outcome in ('quoted', 'hired')) as quoted,
        count(*) filter (where outcome = 'hired') as hires, coalesce(sum(fee_amount) filter (where fee_status = 'due'), 0) as fee_due,
        coalesce(sum(fee_amount) filter (where fee_status = 'paid'), 0) as fee_paid from marketplace_connections) c)
    || jsonb_build_object('contractors_accepting', (select count(*) from marketplace_acceptances where withdrawn_at is null),
      'by_trade', (select coalesce(jsonb_agg(t order by t.jobs desc, t.trade), '[]') from (
        select t.label_en as trade, count(*) as jobs, sum(i.count) as interests, sum(c.count) as connections
        from marketplace_jobs j join marketplace_trades t on t.key = j.trade_key,
          lateral (select count(*) from marketplace_interests where job_id = j.id and withdrawn_at is null) i,
          lateral (select count(*) from marketplace_connections where job_id = j.id) c
        group by t.key) t));
end $$;

-- The homeowners' own application lies outside. What it has brought here is known; all else is its own.
create or replace function admin_home_overview() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return jsonb_build_object('homeowners', (select count(distinct homeowner_id) from home_links), 'homes', (select count(distinct homeowner_id) from home_links),
    'requests_to_contractor', (select count(*) from quote_requests where from_home_file), 'requests_to_marketplace', 0,
    'contractors_opted_out', (select count(*) from client_settings where not home_share_enabled),
    'managers', 0, 'occupants', 0, 'issues_open', 0, 'issues', 0, 'projects', 0);
end $$;

create or replace function list_marketplace_connections(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select c.id, c.created_at, j.title, wf.account_name(p) as contractor, j.budget_band as band, c.fee_amount, c.fee_status, c.unlocked,
      coalesce(c.outcome, '') as outcome, c.paid_reference, c.fee_status as state, wf.words(j.title, p.business, p.full_name, c.paid_reference) as words
    from marketplace_connections c join marketplace_jobs j on j.id = c.job_id join private.profiles p on p.id = c.client_id
  $list$, '{created_at, fee_amount}', '{id}', p_owner, p_today, p_asked);
end $$;

-- The only place that shows who posted a job to somebody whom they didn't choose.
create or replace function list_marketplace_jobs(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select j.id, j.created_at, j.expires_at, j.title, t.label_en as trade, j.budget_band as band, j.city, j.region, j.country, h.name as homeowner, h.email,
      (select count(*) from marketplace_interests where job_id = j.id and withdrawn_at is null) as interests,
      (select count(*) from marketplace_connections where job_id = j.id) as connections,
      (select sum(fee_amount) from marketplace_connections where job_id = j.id and fee_status = 'due') as fees_due,
      case when j.status = 'open' and j.expires_at <= now() then 'expired' else j.status end as state,
      wf.words(j.title, t.label_en, j.city, h.name, h.email) as words
    from marketplace_jobs j join marketplace_trades t on t.key = j.trade_key join marketplace_homeowners h on h.id = j.homeowner_id
  $list$, '{created_at, expires_at}', '{id}', p_owner, p_today, p_asked);
end $$;

-- The fee came in outside the application, so the business may call the homeowner.
create or replace function admin_mark_marketplace_fee_paid(p_connection uuid, p_reference text) returns void
language plpgsql security definer set search_path = public as $$
declare
  met marketplace_connections;
begin
  perform wf.for_super_admin();
  update marketplace_connections set fee_status = 'paid', unlocked = true, paid_at = now(), paid_reference = nullif(left(trim(p_reference), 200), '')
  where id = p_connection and fee_status = 'due' returning * into met;
  if met.id is null then raise exception 'No fee is due for this connection any more. Reload the page to see how it stands.'; end if;
  perform wf.tell_office(met.client_id, 'A homeowner''s contact is open to you', (select title from marketplace_jobs where id = met.job_id),
    'view-mkt-jobs/c/' || met.id);
end $$;

-- Takes a job off every board. What nobody got isn't owed.
create or replace function admin_close_marketplace_job(p_job uuid, p_reason text) returns void
language plpgsql security definer set search_path = public as $$
declare
  met marketplace_connections;
begin
  perform wf.for_super_admin();
  update marketplace_jobs set status = 'closed' where id = p_job and status in ('open', 'connected');
  if not found then raise exception 'This job is over already. Reload the page to see how it stands.'; end if;
  for met in update marketplace_connections set withdrawn_at = now(), outcome_note = coalesce(outcome_note, left(p_reason, 200)),
      fee_status = case fee_status when 'due' then 'waived' else fee_status end
    where job_id = p_job and withdrawn_at is null returning *
  loop
    perform wf.tell_office(met.client_id, 'A homeowner''s job was closed', (select title from marketplace_jobs where id = p_job), 'view-mkt-jobs/c/' || met.id);
  end loop;
end $$;

create or replace function admin_marketplace_outbox(p_limit integer) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (select coalesce(jsonb_agg(to_jsonb(m) order by created_at desc), '[]') from (
    select id, created_at, event, to_email, status, attempts, error from marketplace_outbox order by created_at desc limit least(p_limit, 1000)) m);
end $$;

-- Sends at once what waits for another try. What has gone out stays gone.
create or replace function admin_marketplace_outbox_redispatch() returns integer
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  if to_regclass('local.outbox') is not null then
    update local.outbox set due_at = now() where state = 'waiting' and id in (select mail from marketplace_outbox where status = 'pending');
  end if;
  return (select count(*) from marketplace_outbox where status = 'pending');
end $$;
