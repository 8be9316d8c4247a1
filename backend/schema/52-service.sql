-- Service: repeating visits, tools, warranties and callbacks.

-- A plan says whom to visit, where, how often and at what price. It is ended, never deleted.
create table if not exists private.service_schedules (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  customer_id uuid,
  customer_name text not null,
  address text,
  lat numeric,
  lng numeric,
  title text,
  notes text,
  worker uuid references private.profiles on delete set null,
  frequency text not null check (frequency in ('weekly', 'biweekly', 'semimonthly', 'monthly')),
  weekday integer check (weekday between 0 and 6),
  day_of_month integer default 1 check (day_of_month between 1 and 31),
  start_date date,
  price numeric,
  auto_invoice boolean not null default false,
  bill_period text check (bill_period in ('per_visit', 'weekly', 'monthly')),
  active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (id, employer),
  foreign key (customer_id, employer) references private.customers (id, owner) on delete set null (customer_id)
);
-- Days before this one count as settled. Nobody wakes up to the visits of years when an older database learns of them.
alter table private.service_schedules add column if not exists open_since date not null default current_date - 1;
alter table private.service_schedules alter column start_date set default current_date;
-- What was paid ahead on this estimate is taken off the first visits.
alter table private.service_schedules add column if not exists source_estimate_id uuid references estimates on delete set null;
create or replace trigger leave_to_work after update of source_estimate_id on private.service_schedules for each row
  when (old.source_estimate_id is not null and new.source_estimate_id is null) execute function wf.leave_to_work();
create index if not exists service_schedules_newest on private.service_schedules (employer, created_at desc);
create index if not exists service_schedules_worker on private.service_schedules (worker) where active;

alter table private.service_schedules enable row level security;
drop policy if exists "The office reads service plans" on private.service_schedules;
create policy "The office reads service plans" on private.service_schedules for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
drop policy if exists "The office works on service plans" on private.service_schedules;
create policy "The office works on service plans" on private.service_schedules
  using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke delete on private.service_schedules from anon, authenticated;

drop policy if exists "The crew reads the plans in force" on private.service_schedules;
create policy "The crew reads the plans in force" on private.service_schedules for select
  using (employer = (select wf.crew_of()) and active);
select wf.show('service_schedules', 'price', 'employer = any ((select wf.businesses(''read''))::uuid[])');

-- One planned date of a plan, once something happened to it. `visit_date` is the planned date, also after a move.
create table if not exists service_visits (
  id uuid primary key default gen_random_uuid(),
  schedule_id uuid not null,
  visit_date date not null,
  employer uuid not null references private.profiles on delete cascade,
  moved_to date,
  worker uuid references private.profiles on delete set null,
  status text not null default 'planned' check (status in ('planned', 'started', 'done', 'skipped')),
  started_at timestamptz,
  start_lat numeric,
  start_lng numeric,
  photo_before text,
  completed_at timestamptz,
  lat numeric,
  lng numeric,
  photo text,
  notes text,
  checklist jsonb,
  price numeric,
  invoiced boolean not null default false,
  unique (schedule_id, visit_date),
  foreign key (schedule_id, employer) references private.service_schedules (id, employer) on delete cascade
);
create index if not exists service_visits_day on service_visits (employer, visit_date desc);
create index if not exists service_visits_open on service_visits (employer) where status in ('planned', 'started');
create index if not exists service_visits_unbilled on service_visits (employer) where status = 'done' and not invoiced;

alter table service_visits enable row level security;
drop policy if exists "The office reads visits" on service_visits;
create policy "The office reads visits" on service_visits for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
drop policy if exists "The office works on visits" on service_visits;
create policy "The office works on visits" on service_visits
  using (employer = any ((select wf.businesses('work'))::uuid[]));

-- The crew reads all visits of its employer, so that it sees what was given to somebody else, and writes its own: here,
-- where no price is. (`wf.show` can't hide it, for visits are upserted.)
create or replace view crew_service_visits with (security_barrier) as
  select id, schedule_id, visit_date, employer, moved_to, worker, status, started_at, start_lat, start_lng, photo_before,
    completed_at, lat, lng, photo, notes, checklist
  from service_visits where employer = (select wf.crew_of())
  with check option;
revoke all on crew_service_visits from anon, authenticated;
grant select, delete,
  insert (schedule_id, visit_date, employer, moved_to, worker, status, started_at, start_lat, start_lng, photo_before, completed_at,
    lat, lng, photo, notes, checklist),
  update (schedule_id, visit_date, employer, moved_to, worker, status, started_at, start_lat, start_lng, photo_before, completed_at,
    lat, lng, photo, notes, checklist)
  on crew_service_visits to authenticated;

create or replace function wf.own_visits_only() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  visit service_visits := coalesce(old, new);
  holder uuid;
begin
  if wf.crew_of() = visit.employer then
    select case when v.status = 'planned' then v.worker else coalesce(v.worker, s.worker) end into holder from service_schedules s
    left join service_visits v on v.schedule_id = s.id and v.visit_date = visit.visit_date
    where s.id = visit.schedule_id;
    if holder is null or holder <> all (wf.selves()) then
      raise exception 'This visit is somebody else''s.' using errcode = '42501';
    elsif tg_op = 'DELETE' and visit.invoiced then
      raise exception 'This visit has been billed and can''t be undone.' using errcode = '42501';
    end if;
  end if;
  return coalesce(new, old);
end $$;
create or replace trigger own_visits_only before insert or update or delete on service_visits
  for each row when (current_user = 'authenticated') execute function wf.own_visits_only();

-- What the crew takes back is planned again where the office has put it: on another day, or with somebody else than its plan says. So is
-- what anybody takes back that was moved from a day which counts as settled by now, or it would be on no list any more, and what was ever
-- billed: done again, it is known for the same visit, also when a void invoice is restored.
create or replace function wf.plan_again() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into service_visits (id, schedule_id, visit_date, employer, moved_to, worker, invoiced)
  select old.id, old.schedule_id, old.visit_date, old.employer, old.moved_to, old.worker, old.invoiced from private.service_schedules s
  where id = old.schedule_id and (old.invoiced or exists (select from billed_items where kind = 'visit' and record = old.id)
    or old.status <> 'planned' and old.moved_to is not null and old.visit_date < open_since
    or wf.crew_of() = old.employer and (old.moved_to is not null or old.worker is distinct from s.worker));
  return null;
end $$;
create or replace trigger plan_again after delete on service_visits
  for each row when (current_user = 'authenticated') execute function wf.plan_again();

-- Finished visits that are on no invoice yet, for whoever may write their invoices.
create or replace function visits_to_bill(p_business uuid) returns setof service_visits language sql stable as $$
  select * from service_visits
  where employer = p_business and status = 'done' and not invoiced and wf.may(p_business, 'money') order by visit_date, id
$$;

-- The draft invoice for finished visits, in one step with what it bills: only those that nobody has billed by now. Each line of
-- `p_invoice` is for the visit at its place in `p_visits`. The page's own id keeps it the only one when it is sent again after a lost
-- answer. Answers nothing when no visit is left. What was billed of a plan's estimate is taken off its first visits.
create or replace function bill_visits(p_invoice jsonb, p_visits uuid[]) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  draft invoices := jsonb_populate_record(null::invoices, p_invoice - '{number, amount}'::text[]);
  asked constant jsonb := draft.line_items;
  made invoices;
  booked jsonb;
  less numeric;
begin
  perform wf.require(draft.owner, 'money');
  select * into made from invoices where id = draft.id and owner = draft.owner;
  if made.id is null then
    perform from service_visits where id = any (p_visits) order by id for update;
    perform wf.hold_agreement(array(
      select source_estimate_id from service_visits v join private.service_schedules s on s.id = schedule_id where v.id = any (p_visits)));
    with visit as (
      select place, v.id, coalesce(e.id, s.id) as work, worth, lines, (
          select sum(coalesce(own ->> 'amount', own ->> 'rate')::numeric * (1 + case when coalesce((own ->> 'gst')::boolean, charged) then gst / 100 else 0 end
            + case when coalesce((own ->> 'pst')::boolean, doubled) then pst / 100 else 0 end)) from jsonb_array_elements(lines) own) as total
      from wf.taxes(draft.owner, draft.customer_id), jsonb_array_elements(asked) with ordinality given (line, place)
      join service_visits v on v.id = p_visits[place] join private.service_schedules s on s.id = schedule_id
      left join estimates e on e.id = source_estimate_id
      cross join lateral (select coalesce((line ->> 'amount')::numeric, 0) as worth) asked_for
      cross join lateral (select case when e.id is null then jsonb_build_array(line - 'tax') else wf.agreed_lines(e, line ->> 'desc', worth) end as lines) own
      where v.employer = draft.owner and v.status = 'done' and not invoiced),
    -- What a converted estimate asked for was asked ahead of the visits, too.
    known as (
      select a.work, ahead + converted * coalesce(ratio, 1) as ahead, case when agreed > 0 then greatest(agreed - billed, 0) end as due
      from (select work, sum(total) / nullif(sum(worth), 0) as ratio from visit group by work) v join wf.accounts(array(select work from visit)) a using (work)
      cross join lateral (select coalesce(sum(amount), 0) as converted from billed_items b where b.work = a.work and kind = 'estimate' and stands) own),
    share as (
      select v.*, least(greatest(ahead - sum(total) over earlier + total, 0), total) as taken,
        coalesce(least(greatest(due - sum(worth) over earlier + worth, 0), worth), worth) as counted
      from visit v join known using (work) window earlier as (partition by work order by place))
    select jsonb_agg(jsonb_build_object('record', id, 'work', work, 'amount', counted, 'ahead', -round(taken, 2),
        'gst', (select sum((own ->> 'rate')::numeric) from jsonb_array_elements(lines) own where counted > 0 and (own ->> 'gst')::boolean),
        'pst', (select sum((own ->> 'rate')::numeric) from jsonb_array_elements(lines) own where counted > 0 and (own ->> 'pst')::boolean))), round(sum(taken), 2),
      (select jsonb_agg(line order by place) from share, jsonb_array_elements(lines) line)
    into booked, less, draft.line_items from share;
    if booked is null then return null; end if;
    made := wf.make_invoice(draft, less);
    insert into billed_items (invoice_id, owner, kind, record, work, amount, ahead, gst, pst)
    select made.id, made.owner, 'visit', record, work, amount, ahead, coalesce(gst, 0), coalesce(pst, 0)
    from jsonb_to_recordset(booked) as own (record uuid, work uuid, amount numeric, ahead numeric, gst numeric, pst numeric);
  end if;
  return jsonb_build_object('id', made.id, 'number', made.number, 'amount', made.amount);
end $$;

-- The visits to a customer, the latest first, with what was done there as they would get it by mail. For the page of their account.
create or replace function wf.visits_to(customer uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(listed), '[]') from (
    select scheduled_date as day, name as title, report ->> 'notes' as notes,
      concat_ws(' – ', nullif(scheduled_start_time, ''), nullif(scheduled_end_time, '')) as hours,
      case when work_done_at is not null then 'done' when coalesce(arrived_at, en_route_at) is not null then 'started'
        else 'planned' end as status
    from private.jobs
    where customer_id = visits_to.customer and scheduled_date is not null and (active or work_done_at is not null)
    union all
    select d.scheduled_date, j.name, d.report ->> 'notes', '', 'done'
    from job_days d join private.jobs j on j.id = d.job_id where j.customer_id = visits_to.customer
    union all
    select coalesce(v.moved_to, v.visit_date), s.title, v.notes, '', v.status
    from service_visits v join private.service_schedules s on s.id = v.schedule_id
    where s.customer_id = visits_to.customer and v.status <> 'skipped'
    order by day desc, hours desc limit 200) listed
$$;
revoke execute on function wf.visits_to from public, anon, authenticated;

-- Tools and machines, and who holds them. They are retired, never deleted.
create table if not exists private.equipment (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  name text not null,
  category text,
  identifier text,
  location text,
  status text not null default 'available' check (status in ('available', 'in_use', 'maintenance', 'retired', 'lost')),
  assigned_to uuid references private.profiles on delete set null,
  assigned_job uuid,
  next_service date,
  purchase_cost numeric,
  notes text,
  created_by uuid references private.profiles on delete set null,
  unique (id, employer),
  foreign key (assigned_job, employer) references private.jobs (id, employer) on delete set null (assigned_job)
);
alter table private.equipment add column if not exists photo text;
create index if not exists equipment_name on private.equipment (employer, name);
create index if not exists equipment_holder on private.equipment (assigned_to) where status = 'in_use';

alter table private.equipment enable row level security;
drop policy if exists "The office reads equipment" on private.equipment;
create policy "The office reads equipment" on private.equipment for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
drop policy if exists "The office works on equipment" on private.equipment;
create policy "The office works on equipment" on private.equipment
  using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke delete on private.equipment from anon, authenticated;

drop policy if exists "The crew reads equipment" on private.equipment;
create policy "The crew reads equipment" on private.equipment for select using (employer = (select wf.crew_of()));
drop policy if exists "The crew takes and returns equipment" on private.equipment;
create policy "The crew takes and returns equipment" on private.equipment for update using (employer = (select wf.crew_of()));
select wf.show('equipment', 'purchase_cost', 'employer = any ((select wf.businesses(''read''))::uuid[])');

-- The crew takes what is free and returns what it holds.
create or replace function wf.take_or_return() returns trigger language plpgsql as $$
declare
  me uuid[];
begin
  if wf.crew_of() is distinct from old.employer then return new; end if;
  me := wf.selves();
  if (old.status = 'available' or (old.status = 'in_use' and old.assigned_to = any (me)))
    and new.assigned_job is null
    and ((new.status = 'in_use' and new.assigned_to = any (me)) or (new.status = 'available' and new.assigned_to is null))
  then return new; end if;
  raise exception 'Somebody else has this item, or it is out of service.' using errcode = '42501';
end $$;
create or replace trigger take_or_return before update on private.equipment
  for each row when (current_user = 'authenticated') execute function wf.take_or_return();
create or replace trigger crew_moves before update on private.equipment
  for each row when (current_user = 'authenticated') execute function wf.limit_crew('status', 'assigned_to', 'assigned_job');

-- What happened to an item; written once, never changed.
create table if not exists equipment_log (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  equipment_id uuid not null,
  action text not null,
  at timestamptz not null default clock_timestamp(),
  by_uid uuid references private.profiles on delete set null,
  worker uuid references private.profiles on delete set null,
  job_id uuid,
  note text,
  foreign key (equipment_id, employer) references private.equipment (id, employer) on delete cascade,
  foreign key (job_id, employer) references private.jobs (id, employer) on delete set null (job_id)
);
create index if not exists equipment_log_newest on equipment_log (equipment_id, at desc);
create index if not exists equipment_log_business on equipment_log (employer, at desc);

alter table equipment_log enable row level security;
drop policy if exists "The office reads the equipment log" on equipment_log;
create policy "The office reads the equipment log" on equipment_log for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
drop policy if exists "The office adds to the equipment log" on equipment_log;
create policy "The office adds to the equipment log" on equipment_log for insert
  with check (employer = any ((select wf.businesses('work'))::uuid[]) and by_uid = (select wf.person()));
drop policy if exists "The crew logs what it takes and returns" on equipment_log;
create policy "The crew logs what it takes and returns" on equipment_log for insert
  with check (employer = (select wf.crew_of()) and by_uid = (select wf.person()) and worker = any ((select wf.selves())::uuid[]));

-- Moves an item on and notes it, as long as it is what the page saw, in the hands of `p_held_by`: two people never take one tool.
-- Only what is out has a holder or a job. Asked for again after a lost answer, it is done already.
drop function if exists move_equipment(uuid, text, text, text, uuid, uuid, text, date);
create or replace function move_equipment(
  p_id uuid, p_was text, p_status text, p_action text, p_worker uuid default null, p_job uuid default null, p_note text default null,
  p_next_service date default null, p_held_by uuid default null
) returns void language plpgsql as $$
declare
  before private.equipment;
  holder constant uuid := case p_status when 'in_use' then p_worker end;
  place constant uuid := case p_status when 'in_use' then p_job end;
begin
  select * into before from private.equipment where id = p_id for update;
  if not found then raise exception 'you may only look at it here, or it is gone.' using errcode = '42501'; end if;
  if p_action <> 'service' and (before.status, before.assigned_to, before.assigned_job) is not distinct from (p_status, holder, place) then return; end if;
  if before.status is distinct from p_was or before.assigned_to is distinct from coalesce(p_held_by, before.assigned_to) then
    raise exception 'somebody else has moved this item meanwhile.' using errcode = '42501';
  end if;
  update private.equipment set status = p_status, assigned_to = holder, assigned_job = place,
    next_service = case p_action when 'service' then p_next_service else next_service end
  where id = p_id;
  insert into equipment_log (employer, equipment_id, action, by_uid, worker, job_id, note)
  values (before.employer, p_id, p_action, wf.person(), coalesce(holder, before.assigned_to), coalesce(place, before.assigned_job),
    nullif(trim(p_note), ''));
end $$;

create table if not exists warranties (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  item text not null,
  customer_name text,
  job_id uuid,
  start_date date,
  expiry_date date,
  coverage text,
  terms text,
  status text not null default 'active' check (status in ('active', 'void')),
  category_line text,
  trade_key text,
  trade_service_id text,
  created_by uuid references private.profiles on delete set null,
  created_at timestamptz not null default now(),
  unique (id, employer),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete set null (job_id)
);
create index if not exists warranties_newest on warranties (employer, created_at desc);

alter table warranties enable row level security;
drop policy if exists "The office reads warranties" on warranties;
create policy "The office reads warranties" on warranties for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
drop policy if exists "The office works on warranties" on warranties;
create policy "The office works on warranties" on warranties
  using (employer = any ((select wf.businesses('work'))::uuid[]));
drop policy if exists "The crew reads what is covered" on warranties;
create policy "The crew reads what is covered" on warranties for select
  using (employer = (select wf.crew_of()));

-- A problem that a customer reported after the work was done.
create table if not exists callbacks (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  title text not null,
  description text,
  customer_name text,
  warranty_id uuid,
  job_id uuid,
  assigned_to uuid references private.profiles on delete set null,
  status text not null default 'open' check (status in ('open', 'scheduled', 'in_progress', 'resolved', 'closed')),
  reported_on date default current_date,
  billable boolean not null default false,
  resolution text,
  resolved_on date,
  invoice_id uuid references invoices on delete set null,
  created_by uuid references private.profiles on delete set null,
  foreign key (warranty_id, employer) references warranties (id, employer) on delete set null (warranty_id),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete set null (job_id)
);
create index if not exists callbacks_newest on callbacks (employer, reported_on desc);
create index if not exists callbacks_assigned on callbacks (assigned_to, reported_on desc);

alter table callbacks enable row level security;
drop policy if exists "The office reads callbacks" on callbacks;
create policy "The office reads callbacks" on callbacks for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
drop policy if exists "The office works on callbacks" on callbacks;
create policy "The office works on callbacks" on callbacks
  using (employer = any ((select wf.businesses('work'))::uuid[]));
drop policy if exists "The crew reads the callbacks it was given" on callbacks;
create policy "The crew reads the callbacks it was given" on callbacks for select
  using (employer = (select wf.crew_of()) and assigned_to = any ((select wf.selves())::uuid[]));
drop policy if exists "The crew resolves the callbacks it was given" on callbacks;
create policy "The crew resolves the callbacks it was given" on callbacks for update
  using (employer = (select wf.crew_of()) and assigned_to = any ((select wf.selves())::uuid[]))
  with check (employer = (select wf.crew_of()));
-- What is finished stays as it was told. A phone tells it again after a lost answer.
create or replace function wf.keep_resolution() returns trigger language plpgsql as $$
begin
  if wf.crew_of() = old.employer and old.status in ('resolved', 'closed') and new is distinct from old then
    raise exception 'This callback has been finished meanwhile.' using errcode = '42501';
  end if;
  return new;
end $$;
create or replace trigger crew_finishes before update on callbacks for each row when (current_user = 'authenticated')
  execute function wf.keep_resolution();
create or replace trigger crew_resolves before update on callbacks for each row when (current_user = 'authenticated')
  execute function wf.limit_crew('status', 'resolution', 'resolved_on');

-- The draft invoice for a callback that isn't covered, in one step with what it bills. `p_invoice` is the
-- page's own id: sent again after a lost answer, there is one invoice. Answers its number.
create or replace function bill_callback(
  p_callback uuid, p_invoice uuid, p_line text, p_amount numeric, p_customer uuid default null
) returns text
language plpgsql security definer set search_path = public as $$
declare
  claim callbacks;
  price constant numeric := round(p_amount, 2);
begin
  select * into claim from callbacks where id = p_callback for update;
  if not found then raise exception 'This callback no longer exists. Reload the page.'; end if;
  perform wf.require(claim.employer, 'money');
  -- With another amount it isn't the same again.
  if not exists (select from invoices where id = p_invoice and id = claim.invoice_id and sub_total = price) then
    if claim.invoice_id is not null then raise exception 'This callback has already been invoiced.'; end if;
    if not claim.billable then raise exception 'This callback is covered by now: there is no charge.'; end if;
    if not coalesce(price > 0 and price < 'infinity', false) then raise exception 'Enter an amount greater than zero.'; end if;
    perform wf.bill(wf.make_invoice(jsonb_populate_record(null::invoices, jsonb_build_object('id', p_invoice, 'owner', claim.employer,
      'customer_id', coalesce(claim.customer_id, p_customer),
      'customer_name', claim.customer_name, 'job_id', claim.job_id,
      'line_items', jsonb_build_array(jsonb_build_object('desc', p_line, 'rate', price))))), 'callback', claim.id, price);
  end if;
  return (select number from invoices where id = p_invoice);
end $$;
