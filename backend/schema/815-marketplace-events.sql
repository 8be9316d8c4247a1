-- What homeowners do on their own site. It calls these with the service key, one for each event, and may call them again when an
-- answer got lost. Whom a job suits, what a choice costs and when a contact opens is decided here.

create or replace function wf.note_job_mail() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update marketplace_outbox set attempts = new.tries, error = new.reason,
    status = case when new.state in ('waiting', 'sending') then 'pending' when new.state in ('sent', 'kept') then 'sent' else 'failed' end
  where mail = new.id;
  return null;
end $$;
do $$
begin
  -- A hosted service sends them by a function of its own.
  if to_regclass('local.outbox') is null then return; end if;
  create or replace trigger note_job_mail after update of state on local.outbox for each row
    when (new.kind = 'mail') execute function wf.note_job_mail();
end $$;

create or replace function wf.mail_homeowner(job marketplace_jobs, event text, business uuid, more jsonb default '{}') returns void
language sql security definer set search_path = public as $$
  insert into marketplace_outbox (event, job_id, client_id, to_email, payload)
  select event, job.id, business, h.email, more || jsonb_build_object('title', job.title, 'link', job.link,
    'business', wf.company(business) ->> 'business_name')
  from marketplace_homeowners h where h.id = job.homeowner_id and h.email <> ''
  on conflict do nothing
$$;

create or replace function wf.mail_business(job marketplace_jobs, event text, business uuid, more jsonb default '{}') returns void
language sql security definer set search_path = public as $$
  insert into marketplace_outbox (event, job_id, client_id, to_email, payload)
  select event, job.id, business, wf.reply_address(business), more || jsonb_build_object('title', job.title, 'city', job.city,
    'trade', (select label_en from marketplace_trades where key = job.trade_key))
  where wf.reply_address(business) <> ''
  on conflict do nothing
$$;

-- Somebody wants work done. The job stands on the boards of those whom it suits for 30 days; who agreed to the terms hears of it, by
-- mail at most ten times a day. `p` holds the homeowner (`name`, `email`, `phone`, `verified`), the fields of the job, and its `id`.
create or replace function homeowner_posts_job(p jsonb) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  person jsonb := p -> 'homeowner';
  job marketplace_jobs;
  known uuid;
  wanted client_settings;
begin
  -- One at a time, so that a homeowner is one person and a business gets its ten mails and no more.
  perform pg_advisory_xact_lock(hashtextextended('homeowners'' jobs', 0));
  select id into known from marketplace_jobs where id = (p ->> 'id')::uuid;
  if found then return known; end if;
  if coalesce(trim(person ->> 'email'), '') = '' or coalesce(trim(p ->> 'title'), '') = '' or coalesce(trim(p ->> 'city'), '') = '' then
    raise exception 'A job needs a title, a town and the homeowner''s email address.';
  end if;
  if not exists (select from marketplace_trades where key = p ->> 'trade_key' and active) then raise exception 'Choose a trade from the list.'; end if;
  if p ->> 'budget_band' is not null and not exists (
    select from marketplace_fee_schedules f, jsonb_array_elements(f.bands) band where band ->> 'key' = p ->> 'budget_band')
  then
    raise exception 'No price list has this size of job.';
  end if;
  if p ->> 'service_id' is not null and not exists (
    select from trade_services where id = (p ->> 'service_id')::uuid and trade_key = p ->> 'trade_key' and client_id is null and active)
  then raise exception 'Choose a kind of work of this trade.'; end if;

  select id into known from marketplace_homeowners where lower(email) = lower(trim(person ->> 'email')) order by created_at limit 1;
  if not found then
    insert into marketplace_homeowners (email) values (trim(person ->> 'email')) returning id into known;
  end if;
  update marketplace_homeowners set name = coalesce(nullif(trim(person ->> 'name'), ''), name),
    phone = coalesce(nullif(trim(person ->> 'phone'), ''), phone),
    verified_at = coalesce(verified_at, case when (person ->> 'verified')::boolean then now() end)
  where id = known;

  insert into marketplace_jobs (id, homeowner_id, title, trade_key, service_id, fixture, issues, issue_other, budget_band, timing, preferred_date,
    city, region, country, address, postal, details, photos, link, expires_at)
  select coalesce(g.id, gen_random_uuid()), known, trim(g.title), g.trade_key, g.service_id, g.fixture,
    jsonb_path_query_array(g.issues, '$[*] ? (@.label.type() == "string")'), g.issue_other, g.budget_band,
    g.timing, g.preferred_date, trim(g.city), g.region, g.country, g.address, g.postal, g.details,
    array(select photo from unnest(g.photos) photo where photo ~ '^https?://'), g.link, now() + interval '30 days'
  from jsonb_populate_record(null::marketplace_jobs, p) g
  returning * into job;

  for wanted in select s.* from wf.suited_jobs m join client_settings s using (client_id) join private.profiles b on b.id = client_id
    where m.job_id = job.id and b.active
  loop
    insert into marketplace_job_matches (job_id, client_id) values (job.id, wanted.client_id);
    continue when (wf.marketplace_terms(wanted.client_id)).id is null;
    perform wf.tell_office(wanted.client_id, 'New homeowner job: ' || job.title, concat_ws(' · ',
      (select label_en from marketplace_trades where key = job.trade_key), job.city), 'view-mkt-jobs/' || job.id);
    if wanted.marketplace_email_jobs is not false and (select count(*) from marketplace_outbox
      where client_id = wanted.client_id and event = 'job posted' and created_at > now() - interval '1 day') < 10
    then
      perform wf.mail_business(job, 'job posted', wanted.client_id);
    end if;
  end loop;
  return job.id;
end $$;

-- The homeowner wants to talk to a business that showed interest. That is what costs the fee, by the price list that the business
-- agreed to. Where there is none, the contact opens at once. One that does no such work any more, or none in that town, is charged nothing.
create or replace function homeowner_chooses(p_job uuid, p_business uuid) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  job marketplace_jobs;
  terms marketplace_acceptances;
  fee numeric;
  made uuid;
begin
  select * into job from marketplace_jobs where id = p_job for update;
  select id into made from marketplace_connections where job_id = p_job and client_id = p_business;
  if found then return made; end if;
  if not coalesce(wf.takes_interest(job), false) then raise exception 'This job is no longer open.'; end if;
  terms := wf.marketplace_terms(p_business);
  if terms.id is null or not exists (select from private.profiles where id = p_business and active)
    or not exists (select from marketplace_interests where job_id = p_job and client_id = p_business and withdrawn_at is null)
    or not exists (select from wf.suited_jobs where job_id = p_job and client_id = p_business)
  then
    raise exception 'This business no longer offers to do the job.';
  end if;
  fee := wf.connection_fee(p_business, job.budget_band);
  insert into marketplace_connections (job_id, client_id, fee_amount, fee_schedule_version, fee_status, unlocked)
  values (p_job, p_business, fee, terms.fee_schedule_version, case when fee > 0 then 'due' else 'waived' end, fee = 0)
  returning id into made;
  update marketplace_jobs set status = 'connected' where id = p_job;
  perform wf.tell_office(p_business, 'A homeowner chose you', job.title, 'view-mkt-jobs/c/' || made);
  perform wf.mail_business(job, 'business chosen', p_business, jsonb_build_object('connection', made, 'fee', fee));
  perform wf.mail_homeowner(job, 'choice confirmed', p_business);
  return made;
end $$;

-- With the same id it is the same message.
create or replace function homeowner_writes(p_connection uuid, p_body text, p_id uuid default gen_random_uuid()) returns void
language plpgsql security definer set search_path = public as $$
declare
  met marketplace_connections;
begin
  select * into met from marketplace_connections where id = p_connection;
  if not found or coalesce(trim(p_body), '') = '' then raise exception 'There is nothing to send, or nobody to send it to.'; end if;
  insert into marketplace_messages (id, connection_id, sender, body) values (p_id, p_connection, 'homeowner', left(trim(p_body), 5000))
  on conflict (id) do nothing;
  if found then
    perform wf.tell_office(met.client_id, 'Message from a homeowner', left(trim(p_body), 200), 'view-mkt-jobs/c/' || p_connection);
  end if;
end $$;

create or replace function homeowner_hires(p_connection uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  met marketplace_connections;
begin
  select * into met from marketplace_connections where id = p_connection;
  if not found then raise exception 'This business was not chosen for the job.'; end if;
  if met.outcome = 'hired' then return; end if;
  perform wf.close_connection(met, 'hired', null);
  perform wf.tell_office(met.client_id, 'A homeowner hired you', (select title from marketplace_jobs where id = met.job_id), 'view-mkt-jobs/c/' || p_connection);
end $$;

-- Who lost the link to their job gets it once more, at the address that they gave.
create or replace function homeowner_lost_link(p_email text) returns void
language sql security definer set search_path = public as $$
  insert into marketplace_outbox (event, to_email, payload)
  select 'link lost', h.email, jsonb_build_object('title', j.title, 'link', j.link, 'job', j.id)
  from marketplace_homeowners h join marketplace_jobs j on j.homeowner_id = h.id
  where lower(h.email) = lower(trim(p_email)) and j.status in ('open', 'connected')
    and not exists (select from marketplace_outbox o where o.to_email = h.email and event = 'link lost' and o.created_at > now() - interval '10 min')
  order by j.created_at desc limit 1
$$;

-- A homeowner confirms that their home is the one of a business's customer, who is known by the same address. Withdrawn sharing links nothing new.
create or replace function homeowner_links_home(p_email text, p_business uuid) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  person uuid;
  customer uuid;
begin
  select id into customer from customers where owner = p_business and lower(email) = lower(trim(p_email)) order by created_at limit 1;
  if not found or exists (select from client_settings where client_id = p_business and not home_share_enabled) then return false; end if;
  perform pg_advisory_xact_lock(hashtextextended('homeowners'' jobs', 0));
  select id into person from marketplace_homeowners where lower(email) = lower(trim(p_email)) order by created_at limit 1;
  if not found then insert into marketplace_homeowners (email) values (trim(p_email)) returning id into person; end if;
  insert into home_links (client_id, homeowner_id, customer_id) values (p_business, person, customer) on conflict do nothing;
  return true;
end $$;

-- Something comes due at a home: the business that looks after it hears of it first, among its requests.
create or replace function homeowner_asks_business(p_email text, p_business uuid, p_service text, p_message text, p_id uuid default gen_random_uuid())
returns void language plpgsql security definer set search_path = public as $$
declare
  asked quote_requests;
begin
  insert into quote_requests (id, owner, customer_name, email, phone, address, service, message, from_home_file)
  select p_id, p_business, coalesce(c.name, h.name, h.email), h.email, coalesce(c.phone, h.phone), c.address, left(trim(p_service), 200),
    left(trim(p_message), 5000), true
  from marketplace_homeowners h join home_links l on l.homeowner_id = h.id and l.client_id = p_business left join customers c on c.id = l.customer_id
  where lower(h.email) = lower(trim(p_email)) limit 1
  on conflict (id) do nothing returning * into asked;
  if found then
    perform wf.tell_of_request(asked);
  elsif not exists (select from quote_requests where id = p_id) then
    raise exception 'This home isn''t linked to the business.';
  end if;
end $$;

revoke execute on function homeowner_posts_job, homeowner_chooses, homeowner_writes, homeowner_hires, homeowner_lost_link, homeowner_links_home,
  homeowner_asks_business, wf.note_job_mail, wf.mail_homeowner, wf.mail_business from public, anon, authenticated;
grant execute on function homeowner_posts_job, homeowner_chooses, homeowner_writes, homeowner_hires, homeowner_lost_link, homeowner_links_home,
  homeowner_asks_business to service_role;
