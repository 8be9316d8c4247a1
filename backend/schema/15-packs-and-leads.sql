-- Kinds of work, leads that become jobs, and why somebody left.

-- The kinds of work that a business chooses from, in the order to show: the platform's own, then what it added itself.
create or replace function wf.kinds_of_work(business uuid) returns table (
  id uuid, trade_key text, key text, trade_en text, trade_fr text, label_en text, label_fr text, own boolean, place bigint
) language plpgsql stable as $$
begin
  return query
  select s.id, s.trade_key, s.key, t.label_en, t.label_fr, s.label_en, s.label_fr, s.client_id is not null,
    row_number() over (order by t.sort, t.key, s.client_id is not null, s.sort, s.label_en)
  from trade_services s join marketplace_trades t on t.key = s.trade_key
  where s.active and t.active and (s.client_id is null or s.client_id = business);
end $$;

-- One list, however long, because callers get only the first thousand rows of anything else.
create or replace function my_trade_services(p_trade text) returns jsonb
language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(to_jsonb(kind) - 'place' order by kind.place), '[]')
  from wf.kinds_of_work(wf.acting_business()) kind
  where wf.person() is not null and (p_trade is null or kind.trade_key = p_trade)
$$;

create or replace function add_trade_service(p_trade text, p_label text) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  label text := left(trim(p_label), 80);
  added jsonb;
begin
  perform wf.require(business, 'work');
  if coalesce(label, '') = '' then raise exception 'Enter a name for this kind of work.'; end if;
  if not exists (select from marketplace_trades t where t.key = p_trade and t.active) then
    raise exception 'Choose the trade that this kind of work belongs to.';
  end if;
  if not exists (select from wf.kinds_of_work(business) k where k.trade_key = p_trade and lower(k.label_en) = lower(label)) then
    insert into trade_services (client_id, trade_key, key, label_en) values (business, p_trade, 'own_' || md5(lower(label)), label)
    on conflict (client_id, trade_key, key) do update set active = true;
  end if;
  select to_jsonb(k) - 'place' into added from wf.kinds_of_work(business) k
  where k.trade_key = p_trade and lower(k.label_en) = lower(label) order by k.own limit 1;
  return added;
end $$;

-- How many words of a label a text holds; none unless it is more than half of them. Words that go with any trade don't count.
create or replace function wf.words_shared(language regconfig, label text, said text) returns numeric language sql immutable as $$
  select case when avg(held) > 0.5 then sum(held) else 0 end
  from (
    select (word = any (tsvector_to_array(to_tsvector(language, said))))::int as held
    from unnest(tsvector_to_array(ts_delete(to_tsvector(language, label),
      '{repair, replac, instal, servic, upgrad, mainten, répar, remplac, entretien}'::text[]))) word
  ) words
$$;

-- The kind of work that a text speaks of in English or French. A trade's name says more than one word of a service.
create or replace function suggest_classification(p_text text) returns jsonb
language sql stable security definer set search_path = public as $$
  with kinds as (
    select k.*, k.key = 'other' as rest,
      case when k.key = 'other' then 0 else greatest(
        wf.words_shared('english', k.label_en, left(p_text, 2000)), wf.words_shared('french', k.label_fr, left(p_text, 2000))) end as service,
      greatest(wf.words_shared('english', k.trade_en, left(p_text, 2000)), wf.words_shared('french', k.trade_fr, left(p_text, 2000))) as trade
    from wf.kinds_of_work(wf.acting_business()) k
    where wf.person() is not null
  )
  select jsonb_build_object('trade_key', trade_key, 'service_id', case when service > 0 or rest then id end,
    'label', trade_en || case when service > 0 then ' — ' || label_en else '' end)
  from kinds where service + trade > 0
  order by service + 1.5 * trade desc, service > 0 or rest desc, place limit 1
$$;

-- The customer that somebody who asks for work is already: known by their address, or by name alone.
create or replace function wf.known_customer(business uuid, name text, email text) returns uuid
language plpgsql stable security definer set search_path = public as $$
begin
  return (
    select c.id from customers c
    where c.owner = business
      and (lower(c.email) = lower(known_customer.email) or lower(c.name) = lower(known_customer.name) and coalesce(c.email, '') = '')
    order by lower(c.email) = lower(known_customer.email) desc nulls last, c.created_at limit 1);
end $$;

-- The same, or a new customer.
create or replace function wf.customer_for(business uuid, name text, email text, phone text, address text, out id uuid, out is_new boolean)
language plpgsql security definer set search_path = public as $$
begin
  -- One at a time a business, so that two who press at the same moment make one customer.
  perform pg_advisory_xact_lock(hashtextextended('customers of ' || business, 0));
  id := wf.known_customer(business, name, email);
  is_new := id is null;
  if is_new then
    insert into customers as c (owner, name, email, phone, address)
    values (business, coalesce(nullif(name, ''), nullif(email, ''), 'New customer'), email, phone, address) returning c.id into id;
  end if;
end $$;
revoke execute on function wf.known_customer, wf.customer_for from public, anon, authenticated;

-- Whoever sent a request becomes a customer, however often it is asked for. Answers whether they are a new one.
create or replace function add_lead_as_customer(p_request uuid) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  lead record;
begin
  select * into lead from quote_requests where id = p_request for update;
  if not found then raise exception 'This request no longer exists. Reload the page to see which are left.'; end if;
  perform wf.require(lead.owner, 'work');
  update quote_requests set status = 'contacted' where id = p_request and status = 'new';
  return (select is_new from wf.customer_for(lead.owner, lead.customer_name, lead.email, lead.phone, lead.address));
end $$;

-- Makes a job of what somebody asked for, once: with the customer, the address, the request's words and the kind of work.
-- `p` holds what the office decided. A project starts at the first stage of the pipeline and has no date. Sent again under the id
-- that the page has given it, because the answer got lost, it is the same job, as it was entered last.
create or replace function open_lead_as_job(p_source text, p_id uuid, p jsonb) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  lead record;
  kind record;
  opened record;
  buyer uuid;
  job uuid := coalesce((p ->> 'id')::uuid, gen_random_uuid());
  category text;
  title text := left(trim(p ->> 'name'), 300);
  worker uuid := nullif(p ->> 'worker', '')::uuid;
  project boolean := coalesce((p ->> 'as_project')::boolean, false);
begin
  if p_source = 'quote' then
    select owner as business, customer_name as name, email, phone, address, message as wishes, homeowner_code, true as unlocked
    into lead from quote_requests where id = p_id for update;
  elsif p_source = 'marketplace' then
    select c.client_id as business, h.name, h.email, h.phone, j.address, j.details as wishes, null::text as homeowner_code, c.unlocked
    into lead from marketplace_connections c
    join marketplace_jobs j on j.id = c.job_id join marketplace_homeowners h on h.id = j.homeowner_id
    where c.id = p_id and c.withdrawn_at is null for update of c;
  else
    raise exception 'There are no leads of this kind.';
  end if;
  if lead.business is null then raise exception 'This request no longer exists. Reload the page to see which are left.'; end if;
  perform wf.require(lead.business, 'work');
  if not lead.unlocked then raise exception 'The homeowner''s contact is locked until the connection fee is settled.'; end if;
  select id, name into opened from private.jobs where employer = lead.business and p_id in (source_quote_id, source_connection_id) limit 1;
  if opened.id <> job then raise exception 'This request has already been opened as the job "%".', opened.name; end if;
  if coalesce(title, '') = '' then raise exception 'Job name is required.'; end if;
  if worker is not null and not wf.works_for(worker, lead.business) then
    raise exception 'The chosen crew member doesn''t work for this business.';
  end if;

  select * into kind from wf.kinds_of_work(lead.business) k where k.id = nullif(p ->> 'service_id', '')::uuid;
  category := kind.trade_en || case when kind.key = 'other' then '' else ' — ' || kind.label_en end;
  if kind.id is null then select key, label_en into kind.trade_key, category from marketplace_trades where key = p ->> 'trade_key'; end if;

  if opened.id is not null then
    update private.jobs set name = title, address = nullif(trim(p ->> 'address'), ''), lead_worker = worker,
      scheduled_date = case when not project then nullif(p ->> 'date', '')::date end,
      scheduled_start_time = case when not project then nullif(p ->> 'start', '') end,
      scheduled_end_time = case when not project then nullif(p ->> 'end', '') end,
      trade_key = kind.trade_key, trade_service_id = kind.id, classified_by = case when kind.id is not null then 'human' end
    where id = job;
    -- A date that comes later makes a project of it. Here it was meant from the start.
    update private.jobs set status = case when project then 'Active' end, phase = case when project then 1 end where id = job;
    return jsonb_build_object('id', job, 'name', title, 'project', project, 'category', category);
  end if;

  select id into buyer from wf.customer_for(lead.business, lead.name, lead.email, lead.phone, lead.address);

  insert into private.jobs (id, employer, name, customer_id, customer_name, address, notes, lead_worker, status, phase,
    scheduled_date, scheduled_start_time, scheduled_end_time, trade_key, trade_service_id, classified_by,
    source_quote_id, source_connection_id, homeowner_code)
  select job, lead.business, title, buyer, c.name, nullif(trim(p ->> 'address'), ''), lead.wishes, worker,
    case when project then 'Active' end, case when project then 1 end,
    case when not project then nullif(p ->> 'date', '')::date end,
    case when not project then nullif(p ->> 'start', '') end, case when not project then nullif(p ->> 'end', '') end,
    kind.trade_key, kind.id, case when kind.id is not null then 'human' end,
    case when p_source = 'quote' then p_id end, case when p_source = 'marketplace' then p_id end, lead.homeowner_code
  from customers c where c.id = buyer;
  update quote_requests set status = 'quoted' where id = p_id;
  return jsonb_build_object('id', job, 'name', title, 'project', project, 'category', category);
end $$;

-- How somebody stands with the platform, as its payment provider tells. A reason why they left is asked for once.
create table if not exists subscriptions (
  user_id uuid primary key references private.profiles on delete cascade,
  status text not null check (status in ('trialing', 'active', 'past_due', 'canceled')),
  churn_reason text,
  updated_at timestamptz not null default now()
);
alter table subscriptions enable row level security;
revoke all on subscriptions from anon, authenticated;

create or replace function churn_survey_needed() returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from subscriptions where user_id = wf.person() and status = 'canceled' and churn_reason is null)
$$;

-- Partners see it beside the referral that left.
create or replace function set_my_churn_reason(p_reason text) returns void
language plpgsql security definer set search_path = public as $$
declare
  reason text := left(coalesce(nullif(trim(p_reason), ''), '(no reason given)'), 2000);
begin
  update subscriptions set churn_reason = reason where user_id = wf.person() and status = 'canceled' and churn_reason is null;
  if found then update affiliate_referrals set churn_reason = reason where subject_id = wf.person(); end if;
end $$;
