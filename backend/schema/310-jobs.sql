-- A visit has a number and no standing of its own.
create or replace function wf.is_project(visit_no text, status text) returns boolean language sql immutable as $$
  select visit_no is null or status is not null
$$;

-- Projects and one-time visits, who works on them, and their papers.

-- A project, or a visit when it has a date of its own. The crew sees where to go, not what the customer pays.
create table if not exists private.jobs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  name text not null,
  customer_id uuid references private.customers on delete set null,
  customer_name text,
  active boolean not null default true,
  status text,
  closed boolean default false,
  phase integer,
  progress numeric,
  start_date date,
  target_completion_date date,
  notes text,
  address text,
  lat numeric,
  lng numeric,
  geofence_radius_m numeric,
  assigned_to uuid references private.profiles on delete set null,
  lead_worker uuid references private.profiles on delete set null,
  required_specialties text[],
  -- The price that somebody typed, without the extra work. Pages read and write both together.
  contract_value numeric,
  budget_hours numeric,
  budget_by_code jsonb,
  trade_service_id uuid,
  trade_key text,
  classified_by text,
  warranty_start date,
  warranty_months integer,
  progress_token text unique default replace(gen_random_uuid()::text, '-', ''),
  weekly_update_email text,
  homeowner_code text,
  -- It goes on to say what the work costs when somebody has deleted it.
  source_estimate_id uuid,
  source_quote_id uuid references quote_requests on delete set null,
  -- the visit, stage by stage
  visit_no text,
  scheduled_date date,
  scheduled_start_time text,
  scheduled_end_time text,
  schedule_ack_at timestamptz,
  schedule_ack_by uuid,
  client_confirmed_at timestamptz,
  client_confirmed_by uuid,
  en_route_at timestamptz,
  en_route_eta_min integer,
  arrived_at timestamptz,
  work_done_at timestamptz,
  report jsonb,
  report_at timestamptz,
  report_by uuid,
  photo_before text,
  photo_after text,
  created_at timestamptz not null default now(),
  -- The marketplace connection that a job came from.
  source_connection_id uuid,
  -- What was planned for days before this one counts as settled.
  open_since date not null default current_date - 14,
  -- Whether it was planned as a single visit: extra work may make a project of it later.
  began_as_visit boolean
);
-- With this a record can name only jobs of its own business.
create unique index if not exists jobs_of_business on private.jobs (id, employer);
create unique index if not exists jobs_visit_no on private.jobs (employer, visit_no);
create index if not exists jobs_latest_visit on private.jobs (employer, length(visit_no), visit_no) where visit_no is not null;
create index if not exists jobs_oldest on private.jobs (employer, created_at);
create index if not exists jobs_scheduled on private.jobs (employer, scheduled_date) where scheduled_date is not null;
create index if not exists jobs_lead on private.jobs (lead_worker);
create index if not exists jobs_assigned on private.jobs (assigned_to);
create index if not exists jobs_customer on private.jobs (customer_id);
create index if not exists jobs_estimate on private.jobs (source_estimate_id);
create index if not exists jobs_quote on private.jobs (source_quote_id);

select wf.name_steps('give_work', 'begin_day', 'keep_homeowner_code', 'keep_report', 'know_customer', 'name_customer', 'mark_job',
  'open_again', 'follow_served_customer', 'take_place', 'tell_crew', 'keep_typed_price', 'follow_introduced', 'log_activity', 'tell_free', 'leave_work',
  'claim_earlier');
-- Work is given to people under the record that they sign in with: whatever comes next goes by that.
create or replace trigger before_010_give_work before insert or update of lead_worker on private.jobs
  for each row execute function wf.give_work('lead_worker');
create or replace trigger before_020_give_work_too before insert or update of assigned_to on private.jobs
  for each row execute function wf.give_work('assigned_to');
-- The crew hears of the job as it is by then.
create or replace trigger before_030_begin_day before update on private.jobs for each row
  when ((old.scheduled_date, old.lead_worker) is distinct from (new.scheduled_date, new.lead_worker))
  execute function wf.begin_day();
-- The code earns money, so no page writes it.
create or replace trigger before_040_keep_homeowner_code before insert or update on private.jobs for each row
  when (current_user in ('anon', 'authenticated')) execute function wf.keep_homeowner_code();
create or replace trigger before_050_keep_report before delete on private.jobs for each row
  when (current_user = 'authenticated' and coalesce(old.arrived_at, old.report_at) is not null) execute function wf.keep_report();
create or replace trigger before_060_know_customer before insert or update of customer_name on private.jobs
  for each row when (new.customer_id is null and new.customer_name <> '') execute function wf.know_customer();
create or replace trigger before_070_name_customer before insert on private.jobs for each row
  when (new.customer_id is not null and new.customer_name <> '') execute function wf.name_customer('employer');
create or replace trigger before_080_number_job_visit before insert or update on private.jobs for each row execute function wf.mark_job();
create or replace trigger before_090_open_again before update of active on private.jobs for each row when (new.active and not old.active) execute function wf.open_again();
create or replace trigger before_100_other_customer before update of customer_id, customer_name on private.jobs for each row
  when (wf.is_someone_else(new.customer_id, new.customer_name, old.customer_id, old.customer_name)) execute function wf.follow_served_customer();
create or replace trigger before_110_take_place before update of work_done_at on private.jobs for each row
  when (old.work_done_at is null and new.work_done_at is not null and not new.active and not wf.is_project(new.visit_no, new.status))
  execute function wf.take_place();
create or replace trigger before_120_tell_crew before insert on private.jobs for each row execute function wf.tell_crew();
create or replace trigger before_130_tell_crew_again before update on private.jobs for each row
  when (new.active and not old.active or (old.scheduled_date, old.scheduled_start_time, old.lead_worker)
    is distinct from (new.scheduled_date, new.scheduled_start_time, new.lead_worker)) execute function wf.tell_crew();
create or replace trigger before_140_keep_typed_price before insert or update of contract_value on private.jobs for each row
  when (new.contract_value is not null) execute function wf.keep_typed_price();
-- The introduction goes on with the job.
create or replace trigger after_10_follow_introduced after insert on private.jobs for each row
  when (new.homeowner_code is not null and new.source_quote_id is not null) execute function wf.follow_introduced();
-- The office reads in the trail who it was.
create or replace trigger after_20_log_activity after insert or update or delete on private.jobs for each row when (auth.uid() is not null)
  execute function wf.log_activity('employer', 'name', 'Job');
create or replace trigger after_30_tell_free after update on private.jobs for each row
  when (old.active and old.work_done_at is null and old.scheduled_date >= current_date - 1 and (not new.active or old.arrived_at is null
    and (new.scheduled_date is null or old.lead_worker is distinct from new.lead_worker
      or new.work_done_at is not null and new.scheduled_date <> old.scheduled_date)))
  execute function wf.tell_free();
create or replace trigger after_40_tell_free_of_deleted after delete on private.jobs for each row
  when (current_user = 'authenticated' and old.active and old.work_done_at is null and old.scheduled_date >= current_date - 1)
  execute function wf.tell_free();
-- Whoever is taken off may be there.
create or replace trigger after_50_leave_work after update on private.jobs for each row
  when ((old.lead_worker, old.assigned_to) is distinct from (new.lead_worker, new.assigned_to))
  execute function wf.leave_work('id', 'lead_worker', 'assigned_to');
-- What somebody wrote by hand for a job counts to its price once that is a visit.
create or replace trigger after_60_claim_earlier after update on private.jobs for each row
  when (new.began_as_visit and not old.began_as_visit) execute function wf.claim_earlier();

-- A crew member on a job. The lead has no row here.
create table if not exists job_crew (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid not null,
  worker uuid not null references private.profiles on delete cascade,
  unique (job_id, worker),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete cascade
);
create index if not exists job_crew_worker on job_crew (worker);
create index if not exists job_crew_employer on job_crew (employer);

select wf.name_steps('give_work', 'leave_work');
create or replace trigger before_10_give_work before insert or update of worker on job_crew
  for each row execute function wf.give_work('worker');
-- Whoever is taken off may be there.
create or replace trigger after_10_leave_work after delete on job_crew for each row execute function wf.leave_work('job_id', 'worker');

-- Who was taken off a job or a plan, and when: whoever was there by then finishes, and a phone without signal hears of it late.
create table if not exists wf.taken_off (
  work uuid not null,
  worker uuid not null,
  at timestamptz not null default now(),
  primary key (work, worker)
);
create index if not exists taken_off_worker on wf.taken_off (worker);
revoke all on wf.taken_off from public, anon, authenticated;

-- The columns that name the work and its people are the arguments.
create or replace function wf.leave_work() returns trigger language plpgsql security definer set search_path = public as $$
declare
  known constant jsonb := to_jsonb(old);
begin
  insert into wf.taken_off (work, worker)
  select distinct (known ->> tg_argv[0])::uuid, (known ->> named)::uuid from unnest(tg_argv) named
  where named <> tg_argv[0] and known ->> named is not null
  on conflict (work, worker) do update set at = now();
  return null;
end $$;
create or replace function wf.was_on(work uuid) returns boolean language sql stable security definer set search_path = public as $$
  select exists (select from wf.taken_off t where t.work = was_on.work and worker = any (wf.selves()))
$$;

-- Everybody who is on a job, and those who were taken off while somebody was there.
create or replace function wf.crew_on(job private.jobs) returns uuid[] language sql stable security definer set search_path = public as $$
  select array_remove(array[job.lead_worker, job.assigned_to] || array(select worker from job_crew where job_id = job.id)
    || array(select worker from wf.taken_off where work = job.id and at >= least(job.arrived_at, job.work_done_at)), null)
$$;

revoke execute on function wf.leave_work, wf.crew_on from public, anon, authenticated;

-- The jobs that the signed-in crew member leads, those they are on now in any way, these with those that they are still at, and the people
-- on the jobs they lead. Whoever tells late of a day has been there, so that conversations and papers ask who is on the job now.
-- Whoever is sent to a visit leads nobody there, unless the office has ticked them as a crew lead.
create or replace function wf.led_jobs() returns uuid[] language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.crew_of();
  me uuid[] := wf.selves();
  ticked boolean := exists (select from private.profiles where id = any (me) and is_lead);
begin
  return array(select id from private.jobs
    where employer = business and lead_worker = any (me) and (ticked or wf.is_project(visit_no, status)));
end $$;
create or replace function wf.own_jobs() returns uuid[] language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.crew_of();
  me uuid[] := wf.selves();
begin
  return array(
    select id from private.jobs where employer = business and lead_worker = any (me)
    union select id from private.jobs where employer = business and assigned_to = any (me)
    union select job_id from job_crew where employer = business and worker = any (me));
end $$;
create or replace function wf.crew_jobs() returns uuid[] language plpgsql stable security definer set search_path = public as $$
begin
  return array(select unnest(wf.own_jobs()) union select wf.left_jobs());
end $$;
create or replace function wf.led_crew() returns uuid[] language plpgsql stable security definer set search_path = public as $$
declare
  led uuid[] := wf.led_jobs();
  me uuid[] := wf.selves();
begin
  return array(
    select distinct person from job_crew cross join lateral (values (worker), (wf.login_of(worker))) known (person)
    where job_id = any (led) and person <> all (me));
end $$;

alter table private.jobs enable row level security;
create policy "The office reads jobs" on private.jobs for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office plans jobs" on private.jobs using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads the jobs of its employer" on private.jobs for select
  using (employer = (select wf.crew_of()) and (active or id = any ((select wf.crew_jobs())::uuid[])));

-- A visit that extra work has made a project of shows what it costs by the catalogue, too.
create or replace function told.contract_value(job private.jobs) returns numeric
language plpgsql stable security definer set search_path = public as $$
begin
  return (select case when price is not null or extra > 0 then coalesce(price, 0) + extra end
    from wf.extras_of(job.id) extra, coalesce(job.contract_value, wf.agreed_net(wf.estimate(job.source_estimate_id)),
      case when job.status is not null then wf.catalogue_price(job) end) price);
end $$;
-- What of it is on invoices.
create or replace function told.drawn_amount(job private.jobs) returns numeric
language plpgsql stable security definer set search_path = public as $$
begin
  return coalesce((select sum(amount) from billed_items where record = job.id and stands), 0)
    + coalesce((select sum(billed) from wf.extras where job_id = job.id), 0);
end $$;
select wf.show('jobs',
  'contract_value, drawn_amount, budget_hours, budget_by_code, progress_token, weekly_update_email, homeowner_code, notes',
  'employer = any ((select wf.businesses(''read''))::uuid[])');

-- A visit gets its number with its date, once, and keeps it. The code of the homeowner who brought a job earns money:
-- it comes from the referral and never from a page.
create or replace function wf.mark_job() returns trigger language plpgsql security definer set search_path = public as $$
declare
  latest integer;
begin
  if tg_op = 'UPDATE' and old.visit_no is not null then
    new.visit_no := old.visit_no;
  elsif new.scheduled_date is null then
    new.visit_no := null;
  else
    perform pg_advisory_xact_lock(hashtextextended('visits ' || new.employer, 0));
    select substr(visit_no, 3)::integer into latest from private.jobs
    where employer = new.employer and visit_no is not null order by length(visit_no) desc, visit_no desc limit 1;
    latest := coalesce(latest, 0) + 1;
    new.visit_no := 'V-' || lpad(latest::text, greatest(6, length(latest::text)), '0');
  end if;
  -- What was opened without a date is a visit once it has one, unless somebody has made a project of it.
  if tg_op = 'INSERT' or new.visit_no is distinct from old.visit_no then
    new.began_as_visit := new.visit_no is not null and new.status is null;
    -- A budget, tickets, a crew, extra work and papers that came before the date are kept with the projects, and stay in sight there.
    if tg_op = 'UPDATE' and (num_nonnulls(new.budget_hours, new.required_specialties) > 0 or exists (
      select from job_crew where job_id = new.id
      union all select from private.change_orders where job_id = new.id union all select from permits where job_id = new.id
      union all select from submittals where job_id = new.id union all select from punch_items where job_id = new.id
      union all select from project_docs where job_id = new.id union all select from site_logs where job_id = new.id))
    then new.status := coalesce(new.status, 'Active'); end if;
  end if;
  return new;
end $$;

-- Whoever is sent to a visit hears of it, and again when it is moved: what they had seen of it holds no longer. Nobody is on
-- the way to another day's visit or to a colleague's, and the customer has agreed to the day that it was on.
create or replace function wf.tell_crew() returns trigger language plpgsql security definer set search_path = public as $$
declare
  lead uuid := wf.login_of(new.lead_worker);
begin
  if tg_op = 'UPDATE' then
    -- another record of the same person: nothing is new to them
    if (old.active, old.scheduled_date, old.scheduled_start_time, wf.login_of(old.lead_worker))
      is not distinct from (new.active, new.scheduled_date, new.scheduled_start_time, lead) then return new; end if;
    new.schedule_ack_at := null;
    new.schedule_ack_by := null;
    if new.arrived_at is null and (old.scheduled_date, old.lead_worker) is distinct from (new.scheduled_date, new.lead_worker) then
      new.en_route_at := null;
      new.en_route_eta_min := null;
    end if;
    if new.arrived_at is null and old.scheduled_date is distinct from new.scheduled_date then
      new.client_confirmed_at := null;
      new.client_confirmed_by := null;
    end if;
  end if;
  if lead <> auth.uid() and new.active and coalesce(new.arrived_at, new.work_done_at) is null and new.scheduled_date >= current_date - 1 then
    insert into notifications (recipient, title, body, link)
    values (lead,
      concat_ws(' · ', 'Visit on ' || to_char(new.scheduled_date, 'FMDay, Mon FMDD'), new.scheduled_start_time),
      concat_ws(' · ', new.name, new.customer_name, new.address), wf.link_to(lead, new.employer, 'view-schedule'));
  end if;
  return new;
end $$;

-- Whoever was to go to a job and needn't any more hears of that before they drive.
create or replace function wf.tell_free() returns trigger language plpgsql security definer set search_path = public as $$
declare
  lead uuid := wf.login_of(old.lead_worker);
  goes_on constant boolean := tg_op = 'UPDATE' and new.active and new.scheduled_date is not null and new.work_done_at is null;
begin
  if lead <> auth.uid() and not (goes_on and lead is not distinct from wf.login_of(new.lead_worker)) then
    insert into notifications (recipient, title, body, link)
    values (lead, concat_ws(' · ', case when not goes_on then 'Called off: ' when new.lead_worker is null then 'No longer yours: '
        else 'Given to a colleague: ' end || to_char(old.scheduled_date, 'FMDay, Mon FMDD'), old.scheduled_start_time), concat_ws(' · ', old.name, old.customer_name, old.address), wf.link_to(lead, old.employer, 'view-schedule'));
  end if;
  return null;
end $$;

create or replace function wf.keep_homeowner_code() returns trigger language plpgsql as $$
begin
  new.homeowner_code := case tg_op when 'UPDATE' then old.homeowner_code end;
  return new;
end $$;

alter table job_crew enable row level security;
create policy "The office reads crews" on job_crew for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office puts crews together" on job_crew using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew sees its own places and those it leads" on job_crew for select
  using (worker = any ((select wf.selves())::uuid[]) or job_id = any ((select wf.led_jobs())::uuid[]));

-- What customers asked for and nobody has been sent to yet, the newest first.
create or replace function open_bookings(p_owner uuid) returns setof quote_requests language sql stable as $$
  select * from quote_requests r where owner = p_owner and status is distinct from 'closed' and not exists (
    select from jobs where source_quote_id = r.id and active and scheduled_date is not null)
  order by created_at desc, id
$$;

-- The people on some jobs, each once, for those who lead, work on or administer them.
create or replace function crew_members(p_job_ids uuid[]) returns table (id uuid, full_name text, business text, trade text, level text)
language sql stable security definer set search_path = public as $$
  select p.id, p.full_name, p.business, p.trade, p.level from private.profiles p
  where p.id in (
    select unnest(array[j.lead_worker, j.assigned_to] || array(select c.worker from job_crew c where c.job_id = j.id))
    from private.jobs j
    where j.id = any (p_job_ids) and (j.employer = any (wf.businesses('read')) or j.id = any (wf.crew_jobs())))
  order by lower(p.full_name), p.id
$$;

-- Crew leads put people of their employer on the jobs they lead, and take them off.
create or replace function lead_roster() returns table (id uuid, full_name text, trade text, level text)
language sql stable security definer set search_path = public as $$
  select p.id, p.full_name, p.trade, p.level from private.profiles p
  where p.employer = wf.crew_of() and p.role = 'worker' and p.active and p.id = wf.login_of(p.id)
    and cardinality(wf.led_jobs()) > 0
  order by lower(p.full_name), p.id
$$;
create or replace function wf.require_lead(job uuid) returns void language plpgsql stable as $$
begin
  if not coalesce(job = any (wf.led_jobs()), false) then
    raise exception 'Only the crew lead of this job can change who is on it.' using errcode = '42501';
  end if;
end $$;
create or replace function lead_add_crew(p_job uuid, p_worker uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require_lead(p_job);
  if not exists (select from private.profiles where id = p_worker and employer = wf.crew_of() and role = 'worker' and active) then
    raise exception 'This person isn''t on your employer''s crew any more.' using errcode = '42501';
  end if;
  insert into job_crew (employer, job_id, worker) values (wf.crew_of(), p_job, p_worker) on conflict do nothing;
end $$;
create or replace function lead_remove_crew(p_job uuid, p_worker uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require_lead(p_job);
  delete from job_crew where job_id = p_job and worker = p_worker;
end $$;

-- Money that points to a job keeps it from being deleted.
select wf.tie('invoices', 'invoices_job', 'foreign key (job_id, owner) references private.jobs (id, employer)');
select wf.tie('estimates', 'estimates_job', 'foreign key (job_id, owner) references private.jobs (id, employer)');
select wf.tie('expenses', 'expenses_job', 'foreign key (job_id, client_id) references private.jobs (id, employer)');

-- Work outside the contract: raised in the field or by the office, priced, approved or signed, billed. The link that
-- a customer signs with stays with the office.
create table if not exists private.change_orders (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid,
  title text not null,
  description text,
  customer_name text,
  requested_by text,
  est_hours numeric,
  est_materials text,
  work_stalled boolean default false,
  photos text[],
  amount numeric default 0,
  status text not null default 'pending_field',
  share_token text unique,
  signer_name text,
  signed_at timestamptz,
  decided_at timestamptz,
  created_by uuid,
  created_at timestamptz not null default now(),
  foreign key (job_id, employer) references private.jobs (id, employer)
);
create index if not exists change_orders_newest on private.change_orders (employer, created_at desc);
create index if not exists change_orders_job on private.change_orders (job_id);

select wf.name_steps('keep_agreement', 'be_project', 'keep_extra');
create or replace trigger before_10_keep_agreement before update on private.change_orders for each row execute function wf.keep_agreement();
-- Only the customer signs, by their link.
create or replace trigger before_20_keep_signature before update on private.change_orders for each row when (current_user = 'authenticated')
  execute function wf.keep_signed('signer_name', 'signed_at');
-- What was read before signing stays as it was.
create or replace trigger before_30_keep_signed before update on private.change_orders for each row
  when (current_user = 'authenticated' and (old.signer_name is not null or old.status = 'approved'))
  execute function wf.keep_signed('job_id', 'title', 'description', 'est_hours', 'est_materials', 'photos');
-- Nobody but the signer says that something is signed.
create or replace trigger before_40_keep_unsigned before insert on private.change_orders for each row
  when (current_user = 'authenticated' and num_nonnulls(new.signer_name, new.signed_at) > 0)
  execute function wf.keep_signed('signer_name', 'signed_at');
create or replace trigger after_10_be_project after insert on private.change_orders for each row execute function wf.be_project();
-- What was agreed on stays agreed.
create or replace trigger after_20_keep_extra after delete on private.change_orders for each row
  when (current_user = 'authenticated' and old.job_id is not null and old.status = 'approved')
  execute function wf.keep_extra();

alter table private.change_orders enable row level security;
create policy "Who sees money reads change orders" on private.change_orders for select
  using (employer = any ((select wf.businesses('books'))::uuid[]));
create policy "Who keeps the books prices change orders" on private.change_orders
  using (employer = any ((select wf.businesses('money'))::uuid[]));
create policy "Crew leads read the change orders of their jobs" on private.change_orders for select
  using (job_id = any ((select wf.led_jobs())::uuid[]));
create policy "Crew leads raise change orders" on private.change_orders for insert
  with check (job_id = any ((select wf.led_jobs())::uuid[]) and employer = (select wf.crew_of()) and created_by = (select wf.person())
    and status = 'pending_field' and coalesce(amount, 0) = 0
    and share_token is null and signer_name is null and signed_at is null and decided_at is null);

-- What of it stands on invoices. Once that is all of it, it is billed.
create or replace function told.billed_amount(extra private.change_orders) returns numeric
language plpgsql stable security definer set search_path = public as $$
begin
  return (select coalesce(sum(amount), 0) from billed_items where record = extra.id and stands);
end $$;
create or replace function told.status(extra private.change_orders) returns text language sql stable as $$
  select case when extra.amount > 0 and told.billed_amount(extra) > extra.amount - 0.005 then 'invoiced' else extra.status end
$$;
-- Extra work that was agreed on stays agreed when somebody deletes its record.
create table if not exists wf.deleted_extras (
  id uuid primary key,
  job_id uuid not null references private.jobs on delete cascade,
  title text not null,
  amount numeric not null,
  created_at timestamptz not null
);
create index if not exists deleted_extras_job on wf.deleted_extras (job_id);
revoke all on wf.deleted_extras from public, anon, authenticated;
select wf.show('change_orders', 'share_token', 'employer = any ((select wf.businesses(''books''))::uuid[])');

create table if not exists permits (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid,
  permit_type text,
  permit_number text,
  authority text,
  pulled_by uuid references private.profiles on delete set null,
  issued_date date,
  expiry_date date,
  status text not null default 'draft',
  created_by uuid,
  created_at timestamptz not null default now(),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete cascade
);
create index if not exists permits_newest on permits (employer, created_at desc);
create index if not exists permits_job on permits (job_id);

alter table permits enable row level security;
create policy "The office reads permits" on permits for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office keeps permits" on permits using (employer = any ((select wf.businesses('work'))::uuid[]));

-- Specifications and shop drawings handed in for approval.
create table if not exists submittals (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid not null,
  title text not null,
  spec_section text,
  status text not null default 'submitted',
  created_at timestamptz not null default now(),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete cascade
);
create index if not exists submittals_job on submittals (job_id, created_at desc);
create index if not exists submittals_employer on submittals (employer);

alter table submittals enable row level security;
create policy "The office reads submittals" on submittals for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office keeps submittals" on submittals using (employer = any ((select wf.businesses('work'))::uuid[]));

-- Small things to finish before a job is handed over.
create table if not exists punch_items (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid not null,
  title text not null,
  description text,
  assigned_to uuid references private.profiles on delete set null,
  status text not null default 'open',
  done_at timestamptz,
  done_by uuid,
  done_photo text,
  reviewed_at timestamptz,
  reviewed_by uuid,
  created_at timestamptz not null default now(),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete cascade
);
create index if not exists punch_items_job on punch_items (job_id, created_at desc);
create index if not exists punch_items_employer on punch_items (employer, status);

select wf.name_steps('give_work');
create or replace trigger before_10_give_work before insert or update of assigned_to on punch_items
  for each row execute function wf.give_work('assigned_to', 'also who has left');
-- The crew finishes what the office has listed.
create or replace trigger before_20_crew_finishes before update on punch_items for each row when (current_user = 'authenticated')
  execute function wf.limit_crew('status', 'done_at', 'done_by', 'done_photo', 'reviewed_at', 'reviewed_by');

alter table punch_items enable row level security;
create policy "The office reads punch items" on punch_items for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office keeps punch items" on punch_items using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "Crew leads read the punch items of their jobs" on punch_items for select using (job_id = any ((select wf.led_jobs())::uuid[]));
create policy "Crew leads finish and verify punch items" on punch_items for update using (job_id = any ((select wf.led_jobs())::uuid[]));

-- Files and notes of a job, for the office and everybody on the job.
create table if not exists project_docs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid not null,
  kind text not null,
  title text,
  note text,
  file_path text,
  file_name text,
  created_at timestamptz not null default now(),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete cascade
);
create index if not exists project_docs_job on project_docs (job_id, created_at desc);
create index if not exists project_docs_employer on project_docs (employer);

alter table project_docs enable row level security;
create policy "The office reads project documents" on project_docs for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office keeps project documents" on project_docs using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads the documents of its jobs" on project_docs for select using (job_id = any ((select wf.own_jobs())::uuid[]));

-- What happened on site, filed by a crew lead in full or by a crew member in short. The office reads and may delete.
create table if not exists site_logs (
  id uuid primary key default gen_random_uuid(),
  employer uuid references private.profiles on delete cascade,
  job_id uuid,
  log_date date,
  created_by uuid,
  source text,
  weather text,
  work_done text,
  labor jsonb,
  photos text[],
  material_delay boolean default false,
  safety_incident boolean default false,
  inspection_passed boolean default false,
  change_request boolean default false,
  delay_detail text,
  delays text,
  incident_detail text,
  hazards text,
  foreign key (job_id, employer) references private.jobs (id, employer) on delete cascade
);
create index if not exists site_logs_newest on site_logs (employer, log_date desc);
create index if not exists site_logs_job on site_logs (job_id, log_date desc);
create index if not exists site_logs_creator on site_logs (created_by, log_date desc);

select wf.name_steps('announce_trouble');
create or replace trigger before_10_date_today before insert on site_logs for each row when (new.log_date is null)
  execute function wf.date_today('log_date');
create or replace trigger after_10_announce_trouble after insert on site_logs
  for each row when (wf.crew_of() = new.employer and (new.safety_incident or new.incident_detail <> ''))
  execute function wf.announce_trouble();

alter table site_logs enable row level security;
create policy "The office reads site logs" on site_logs for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office deletes site logs" on site_logs for delete using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads its own site logs and those of the jobs it leads" on site_logs for select
  using (created_by = (select wf.person()) or job_id = any ((select wf.led_jobs())::uuid[]));
create policy "The crew files site logs" on site_logs for insert
  with check (created_by = (select wf.person()) and employer = (select wf.crew_of()));
