-- Leads: who asks for work, and how that becomes a customer and a job.

-- The customer that somebody who asks for work is already: known by their address, or by name and phone. A name alone may be anybody's, and counts
-- only where neither has an address.
create or replace function wf.known_customer(business uuid, name text, email text, phone text) returns uuid
language plpgsql stable security definer set search_path = public as $$
begin
  return (
    select c.id from customers c
    where c.owner = business
      and (lower(c.email) = lower(known_customer.email) or lower(c.name) = lower(known_customer.name) and coalesce(c.email, '') = ''
        and (coalesce(known_customer.email, '') = '' or nullif(wf.phone_key(known_customer.phone), '') in (wf.phone_key(c.phone), wf.phone_key(c.mobile))))
    order by lower(c.email) = lower(known_customer.email) desc nulls last, wf.as_sought(c.name) = wf.as_sought(known_customer.name) desc nulls last,
      c.created_at limit 1);
end $$;

-- The same, or a new customer. `chosen` is whom the office means, or "new". Where it is empty the office can be asked: then it is nobody yet
-- if somebody has that name and neither address nor number says whether it is them. Anybody can write a name.
create or replace function wf.customer_for(business uuid, name text, email text, phone text, address text, chosen text,
  out id uuid, out is_new boolean)
language plpgsql security definer set search_path = public as $$
begin
  -- One at a time a business, so that two who press at the same moment make one customer.
  perform pg_advisory_xact_lock(hashtextextended('customers of ' || business, 0));
  if chosen not in ('', 'new') then
    update customers c set email = coalesce(nullif(c.email, ''), customer_for.email),
      phone = case when coalesce(c.phone, '') || coalesce(c.mobile, '') = '' then customer_for.phone else c.phone end
    where c.id = chosen::uuid and owner = business returning c.id into id;
  end if;
  id := coalesce(id, wf.known_customer(business, name, email, phone));
  if id is null and chosen = ''
    and exists (select from customers c where owner = business and wf.as_sought(c.name) = wf.as_sought(customer_for.name)) then return; end if;
  is_new := id is null;
  if is_new then
    insert into customers as c (owner, name, email, phone, address)
    values (business, coalesce(nullif(name, ''), nullif(email, ''), 'New customer'), email, phone, address) returning c.id into id;
  end if;
end $$;
revoke execute on function wf.known_customer, wf.customer_for from public, anon, authenticated;

-- Whoever sent a request becomes a customer, however often it is asked for. Answers whether they are a new one, and nothing while the office
-- has to say who they are.
create or replace function add_lead_as_customer(p_request uuid, p_customer text default null) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  lead record;
  added boolean;
begin
  select * into lead from quote_requests where id = p_request for update;
  if not found then raise exception 'This request no longer exists. Reload the page to see which are left.'; end if;
  perform wf.require(lead.owner, 'work');
  select is_new into added from wf.customer_for(lead.owner, lead.customer_name, lead.email, lead.phone, lead.address, p_customer);
  update quote_requests set status = 'contacted' where id = p_request and status = 'new' and added is not null;
  return added;
end $$;

-- Makes a job of what somebody asked for, once: with the customer, the address, the request's words and the kind of work.
-- `p` holds what the office decided. A project starts at the first stage of the pipeline and has no date. Sent again under the id
-- that the page has given it, because the answer got lost, it is the same job, as it was entered last. Answers nothing while the office has
-- to say who asked.
create or replace function open_lead_as_job(p_source text, p_id uuid, p jsonb) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  lead record;
  kind record;
  opened record;
  buyer uuid;
  newcomer boolean;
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
      trade_key = kind.trade_key, trade_service_id = kind.id, classified_by = case when kind.id is not null then 'human' end,
      status = case when project then 'Active' end, phase = case when project then 1 end
    where id = job;
    return jsonb_build_object('id', job, 'name', title, 'project', project, 'category', category);
  end if;

  select * into buyer, newcomer from wf.customer_for(lead.business, lead.name, lead.email, lead.phone, lead.address, p ->> 'customer');
  if buyer is null then return null; end if;
  -- Homeowners give their address in parts.
  if newcomer then
    update customers c set city = j.city, province = j.region, postal_code = j.postal, country = j.country
    from marketplace_connections m join marketplace_jobs j on j.id = m.job_id where m.id = p_id and c.id = buyer;
  end if;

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
