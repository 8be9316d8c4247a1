-- What is planned and not settled yet: done, skipped or called off. The visits of plans are worked out from their plans and stored
-- once something happens to them; `src/business/visits/` does so for pages, and for phones without signal.

-- The days on which a plan has a visit. Those that a month doesn't have fall on its last one.
create or replace function wf.visit_days(plan private.service_schedules, first_day date, last_day date) returns setof date
language plpgsql stable as $$
declare
  start constant date := greatest(plan.start_date, first_day);
  step constant integer := case plan.frequency when 'weekly' then 7 when 'biweekly' then 14 end;
  begun constant date := plan.start_date + (coalesce(plan.weekday, 0) + 8 - extract(isodow from plan.start_date)::integer) % 7;
  day_of_month constant integer := coalesce(nullif(plan.day_of_month, 0), 1);
begin
  if step is not null then
    return query select begun + days
      from generate_series(greatest(0, ceil((start - begun) / step::numeric)::integer) * step, last_day - begun, step) days;
  elsif plan.frequency in ('monthly', 'semimonthly') then
    return query select distinct day
      from generate_series(date_trunc('month', start::timestamp), last_day, interval '1 month') month,
        unnest(array[day_of_month, case plan.frequency when 'semimonthly' then day_of_month + 15 end]) of_month,
        lateral (select least(month::date + of_month - 1, (month + interval '1 month')::date - 1) as day) dated
      where of_month is not null and day between start and last_day order by day;
  end if;
end $$;

-- Whether a visit of an earlier day is still to be done. What was billed afterwards has been.
create or replace function wf.is_left(job uuid, today date) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from private.jobs
    where id = job and active and closed is not true and work_done_at is null and scheduled_date >= open_since and scheduled_date < today
      and not exists (select from invoices where id = (select wf.invoice_of_job(job)) and issued_on >= scheduled_date))
$$;

-- Those of many visits that an invoice asks for.
create or replace function wf.billed_visits(visits uuid[]) returns setof uuid language sql stable security definer set search_path = public as $$
  select record from billed_items where kind = 'visit' and record = any (visits) and stands
$$;

-- The latest one-time visits of the last two months that were done before today, have no invoice of their own and something to ask for, for who
-- sees money. What each has to ask for takes long to work out. So that comes last, as `offset 0` sees to, for those whose price, be it typed or
-- that of an estimate or an item, may be more than what was billed by hand. One without any price, invoice or clocked hours may have been for
-- nothing, which nobody can say: it comes after the others, and goes after two weeks.
create or replace function wf.unbilled_visits(business uuid, today date) returns setof uuid
language sql stable security definer set search_path = public as $$
  select (job).id from (
    select job, priceless from private.jobs job
      left join (select lower(trim(name)) as called, max(rate) as rate from items where owner = business and wf.is_hour(unit) is not true group by called) item
        on called = lower(trim(job.name)) and source_estimate_id is null
      cross join lateral (select coalesce(sum(amount), 0) as amount, bool_or(kind = 'job') as is_own from billed_items where record = job.id and stands) billed
      cross join lateral (select source_estimate_id is null and coalesce(contract_value, nullif(item.rate, 0)) is null as priceless) price
    where employer = business and wf.may(business, 'books') and active and not wf.is_project(visit_no, status)
      and scheduled_date between today - 62 and today - 1 and work_done_at is not null and is_own is not true
      and (coalesce(contract_value, item.rate) > billed.amount
        or source_estimate_id is not null and not exists (select from estimates e where e.id = source_estimate_id and e.status = 'invoiced')
        or priceless and scheduled_date >= today - 14 and not exists (select from time_entries where job_id = job.id)
          and not exists (select from invoices where job_id = job.id and status not in ('void', 'cancelled')))
    order by priceless, scheduled_date desc, work_done_at desc, job.id offset 0) done
  where priceless or wf.due_of_all(job) > 0 limit 20
$$;

-- What is on the schedule from one day to another: the dated jobs with what they were billed by, the days on which somebody was at those
-- that are on another one by now, and what happened to planned visits. Without an end it is all that lies ahead, and what was left open or
-- unbilled before. One answer, because a busy month has thousands.
create or replace function schedule_between(p_business uuid, p_from date, p_to date) returns json language sql stable as $$
  select json_strip_nulls(json_build_object(
    'jobs', (select coalesce(json_agg(job), '[]') from (
      select id, name, customer_name, address, lat, lng, lead_worker, scheduled_date, scheduled_start_time, scheduled_end_time,
        schedule_ack_at, schedule_ack_by, client_confirmed_at, en_route_at, en_route_eta_min, arrived_at, work_done_at, report_at,
        coalesce(report ->> 'notes', '') <> '' or coalesce(report ->> 'materials', '') <> '' as reported, visit_no,
        case when not wf.is_project(visit_no, status) and not exists (select from job_days where job_id = j.id) then true end as single,
        (select coalesce(number, 'invoiced') from invoices where id = (select wf.invoice_of_job(j.id))) as invoice
      from jobs j where employer = p_business and active
        and (scheduled_date between p_from and coalesce(p_to, 'infinity') or p_to is null and scheduled_date < p_from and work_done_at is null and wf.is_left(j.id, p_from)
          or id = any (array(select wf.unbilled_visits(p_business, p_from) where p_to is null)))
      order by scheduled_date, scheduled_start_time, id) job),
    'days', (select coalesce(json_agg(day), '[]') from (
      select d.id, job_id, name, customer_name, address, lat, lng, d.lead_worker, d.scheduled_date, d.arrived_at, d.work_done_at, d.report_at,
        coalesce(d.report ->> 'notes', '') <> '' or coalesce(d.report ->> 'materials', '') <> '' as reported, visit_no
      from job_days d join jobs j on j.id = job_id
      where d.employer = p_business and active
        and (d.scheduled_date between p_from and coalesce(p_to, 'infinity') or p_to is null and d.scheduled_date < p_from and d.work_done_at is null)
      order by d.scheduled_date, d.work_done_at) day),
    'visits', (with seen as (
      select v.id, schedule_id, visit_date, moved_to, v.worker, status, started_at, completed_at,
        case when coalesce(photo, photo_before) is not null then true end as pictured
      from service_visits v join service_schedules s on s.id = schedule_id
      where v.employer = p_business and (visit_date between p_from and coalesce(p_to, 'infinity')
        or moved_to between p_from and coalesce(p_to, 'infinity')
        or p_to is null and (status in ('planned', 'started') or visit_date >= s.open_since)))
    select coalesce(json_agg(visit), '[]') from (
      select seen.*, case when billed is not null then true end as invoiced
      from seen left join wf.billed_visits(array(select id from seen)) billed on billed = id
      order by visit_date, id) visit)))
$$;

-- What happened to the visits that a business has ahead or that were left open: with it, their plans tell which are still to do.
create or replace function visits_in_view(p_business uuid, p_today date) returns setof service_visits language sql stable as $$
  select v.* from service_visits v join service_schedules s on s.id = v.schedule_id
  where v.employer = p_business and (v.status in ('planned', 'started') or v.visit_date >= s.open_since or v.moved_to >= p_today)
  order by v.id
$$;

-- For a business that plans visits and never says what became of them: what was left open until today counts as settled, and is never
-- billed. What somebody has begun with stays.
create or replace function settle_left_visits(p_business uuid) returns void language plpgsql security definer set search_path = public as $$
declare
  today constant date := wf.today(p_business);
begin
  perform wf.require(p_business, 'work');
  update service_visits set status = 'skipped'
  where employer = p_business and status = 'planned' and coalesce(moved_to, visit_date) < today;
  update private.service_schedules set open_since = today where employer = p_business and open_since < today;
  update private.jobs set open_since = today
  where employer = p_business and open_since < today and scheduled_date < today and work_done_at is null and arrived_at is null;
  -- Finished from somebody's list afterwards, such a visit would be billed all the same.
  delete from worker_tasks t where employer = p_business and schedule_id is not null and status = 'open' and due_date < today and not exists (
    select from service_visits v where v.schedule_id = t.schedule_id and v.visit_date = t.visit_date and v.status = 'started');
end $$;

-- Brought back from the archive, a job is still to be done, however long ago its day was.
create or replace function wf.open_again() returns trigger language plpgsql as $$
begin
  new.open_since := least(new.open_since, new.scheduled_date);
  return new;
end $$;
-- What is to be done again by then is billed like any other visit.
create or replace function wf.leave_billing() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update service_visits set billed_by_hand = true
  where id in (select record from billed_items where invoice_id = old.id and kind = 'visit') and status = 'done' and not billed_by_hand;
  return coalesce(new, old);
end $$;
revoke execute on function wf.leave_billing from public, anon, authenticated;

-- How many stops everybody has on each day of a month, and how many of them are done. Visits that are still planned follow from
-- their plans.
create or replace function month_load(p_business uuid, p_from date, p_to date) returns json language sql stable as $$
  select coalesce(json_agg(load), '[]') from (
    select day, worker, count(*) as stops, count(*) filter (where done) as done from (
      select scheduled_date as day, lead_worker as worker, work_done_at is not null as done
      from jobs where employer = p_business and active and scheduled_date between p_from and p_to
      union all
      select d.scheduled_date, d.lead_worker, d.work_done_at is not null
      from job_days d join jobs j on j.id = job_id where d.employer = p_business and active and d.scheduled_date between p_from and p_to
      union all
      select coalesce(moved_to, visit_date), coalesce(v.worker, s.worker), status = 'done'
      from service_visits v join service_schedules s on s.id = schedule_id
      where v.employer = p_business and (visit_date between p_from and p_to or moved_to between p_from and p_to)
        and coalesce(moved_to, visit_date) between p_from and p_to and status <> 'planned') stop
    group by day, worker order by day, worker) load
$$;

-- Where somebody is to go on a day, or has been: the dated jobs, and the visits of plans where they were moved to.
create or replace function wf.stops_on(business uuid, today date) returns table (id uuid, name text, customer_name text, worker uuid, starts text, done boolean)
language sql stable as $$
  select id, name, customer_name, lead_worker, scheduled_start_time, work_done_at is not null from jobs
  where employer = business and active and scheduled_date = today
  union all
  select d.id, name, customer_name, d.lead_worker, null, d.work_done_at is not null
  from job_days d join jobs j on j.id = job_id where d.employer = business and active and d.scheduled_date = today
  union all
  select s.id, coalesce(nullif(s.title, ''), 'Service visit'), s.customer_name,
    case when v.id is null then s.worker when v.status = 'planned' then v.worker else coalesce(v.worker, s.worker) end, null, v.status is not distinct from 'done'
  from (
    select p.id as plan, wf.visit_days(p, today, today) as day from private.service_schedules p
    -- A thousand plans needn't all be worked out each time that a console opens.
    where p.employer = business and (frequency like '%monthly' or coalesce(weekday, 0) = extract(isodow from today) - 1)
    union select schedule_id, visit_date from service_visits where employer = business and moved_to = today) planned
  join private.service_schedules s on s.id = plan left join service_visits v on v.schedule_id = plan and v.visit_date = day
  where coalesce(v.moved_to, day) = today and v.status is distinct from 'skipped' and (s.active or v.status = 'started')
$$;
select wf.tie('worker_tasks', 'worker_tasks_plan', 'foreign key (schedule_id, employer)
  references private.service_schedules (id, employer) on delete set null (schedule_id)');

create or replace function wf.visit_task(plan private.service_schedules) returns text language sql immutable as $$
  select concat_ws(' — ', coalesce(nullif(plan.title, ''), 'Service visit'), nullif(plan.customer_name, ''))
$$;

-- Which visit a task is for says the database alone: whoever finishes the task finishes the visit.
create or replace function wf.keep_visit() returns trigger language plpgsql as $$
begin
  new.schedule_id := case tg_op when 'UPDATE' then old.schedule_id end;
  new.visit_date := case tg_op when 'UPDATE' then old.visit_date end;
  return new;
end $$;

-- Puts a visit on the task list of whoever goes, once, unless the office took it off there.
create or replace function wf.list_visit(plan private.service_schedules, planned date, due date, goes uuid) returns boolean
language plpgsql as $$
begin
  if goes is null or planned = any (plan.unlisted) or not wf.works_for(goes, plan.employer) then return false; end if;
  insert into worker_tasks (employer, worker, title, due_date, category, description, status, created_by, origin, schedule_id, visit_date)
  values (plan.employer, goes, wf.visit_task(plan), due, 'Service visit', coalesce(plan.address, plan.customer_name), 'open', wf.person(), 'service',
    plan.id, planned)
  on conflict (schedule_id, visit_date) do nothing;
  if not found then return false; end if;
  insert into admin_audit (action, module, target_type, target_label, owner)
  values ('auto_from_service', 'task', 'task', wf.visit_task(plan) || ' · ' || to_char(due, 'Mon FMDD, YYYY'), plan.employer);
  return true;
end $$;

-- Lists the next visits, however many pages say so. Answers how many are new. The page of somebody who may only look asks, too: there are
-- none then.
create or replace function add_visit_tasks(p_business uuid) returns integer
language plpgsql security definer set search_path = public as $$
declare
  today constant date := wf.today(p_business);
begin
  if not wf.may(p_business, 'work') then return 0; end if;
  return (select count(*) filter (where wf.list_visit(s, visit.day, due, visit.worker))
    from private.service_schedules s, lateral (
      select day, coalesce(v.moved_to, day) as due, case when v.id is null then s.worker else v.worker end as worker
      from wf.visit_days(s, today, today + 7) day left join service_visits v on v.schedule_id = s.id and v.visit_date = day
      where coalesce(v.status, 'planned') = 'planned' order by day limit 2) visit
    where s.employer = p_business and s.active and not exists (select from worker_tasks t where t.schedule_id = s.id and t.visit_date = visit.day));
end $$;

-- One of task and visit settles the other. Done again, a task makes its visit open again, unless it is billed.
create or replace function wf.settle_visit() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if new.status = 'done' then
    insert into service_visits as visit (schedule_id, visit_date, employer, worker, status, completed_at, photo_before, photo, notes)
    values (new.schedule_id, new.visit_date, new.employer, new.worker, 'done', coalesce(new.completed_at, new.done_at, now()),
      new.photo_before, new.photo_after, new.completion_notes)
    on conflict (schedule_id, visit_date) do update set status = 'done', worker = excluded.worker, completed_at = excluded.completed_at,
      photo_before = coalesce(visit.photo_before, excluded.photo_before), photo = coalesce(excluded.photo, visit.photo),
      notes = coalesce(excluded.notes, visit.notes), billed_by_hand = false
    -- A billed one stayed done when its task was taken back, and its invoice may be gone since.
    where visit.status in ('planned', 'started') or visit.billed_by_hand;
  elsif old.status = 'done' then
    perform from service_visits where schedule_id = new.schedule_id and visit_date = new.visit_date for update;
    update service_visits v set status = 'planned', completed_at = null, billed_by_hand = false
    where schedule_id = new.schedule_id and visit_date = new.visit_date and status = 'done' and not told.invoiced(v);
  end if;
  return null;
end $$;

-- Rings at whoever goes to the visits of a plan, unless it was their own doing.
create or replace function wf.ring_at(person uuid, plan private.service_schedules, title text) returns void
language plpgsql security definer set search_path = public as $$
begin
  insert into notifications (recipient, title, body, link)
  select id, ring_at.title, concat_ws(' · ', coalesce(nullif(plan.title, ''), 'Service visit'), plan.customer_name, plan.address),
    wf.link_to(id, plan.employer, case role when 'worker' then 'view-visits' else 'view-schedule' end)
  from private.profiles where id = wf.login_of(person) and id <> auth.uid();
end $$;

-- Where a visit takes place, if it does.
create or replace function wf.day_of_visit(visit service_visits) returns date language sql immutable as $$
  select case when visit.status <> 'skipped' then coalesce(visit.moved_to, visit.visit_date) end
$$;

-- A visit of a plan was somebody's on a day, and is somebody's on a day now; one that is called off has none.
create or replace function wf.tell_visit(of_plan uuid, went uuid, was date, goes uuid, day date) returns void
language plpgsql security definer set search_path = public as $$
declare
  plan private.service_schedules;
  is_theirs constant boolean := day is not null and wf.login_of(goes) is not distinct from wf.login_of(went);
begin
  if is_theirs and day = was then return; end if;
  if went is not null and not is_theirs then
    insert into wf.taken_off (work, worker) values (of_plan, went) on conflict (work, worker) do update set at = now();
  end if;
  select * into plan from private.service_schedules where id = of_plan;
  if day >= wf.today(plan.employer) then perform wf.ring_at(goes, plan, 'Visit on ' || to_char(day, 'FMDay, Mon FMDD')); end if;
  if was >= wf.today(plan.employer) and not is_theirs then
    perform wf.ring_at(went, plan, case when day is null then 'Called off: ' when goes is null then 'No longer yours: ' else 'Given to a colleague: ' end
      || to_char(was, 'FMDay, Mon FMDD'));
  end if;
end $$;

create or replace function wf.tell_of_visit() returns trigger language plpgsql security definer set search_path = public as $$
declare
  visit constant service_visits := coalesce(new, old);
  -- Without a record it is where its plan has it.
  planned constant service_visits := (select jsonb_populate_record(visit, jsonb_build_object('worker', worker, 'moved_to', null, 'status', 'planned'))
    from private.service_schedules where id = visit.schedule_id);
  before constant service_visits := case tg_op when 'INSERT' then planned else old end;
  now_known constant service_visits := coalesce(
    (select v from service_visits v where schedule_id = visit.schedule_id and visit_date = visit.visit_date), planned);
begin
  if now_known.status <> 'done' then
    perform wf.tell_visit(visit.schedule_id, before.worker, wf.day_of_visit(before), now_known.worker, wf.day_of_visit(now_known));
  end if;
  return null;
end $$;

-- Whoever gives the task to somebody else, or another day, has done so with its visit. Who is there finishes it.
create or replace function wf.take_visit_along() returns trigger language plpgsql security definer set search_path = public as $$
begin
  insert into service_visits as visit (schedule_id, visit_date, employer, worker, moved_to)
  values (new.schedule_id, new.visit_date, new.employer, new.worker, nullif(coalesce(new.due_date, old.due_date), new.visit_date))
  on conflict (schedule_id, visit_date) do update set worker = excluded.worker, moved_to = excluded.moved_to
  where visit.status = 'planned';
  if found then
    perform wf.tell_visit(new.schedule_id, old.worker, old.due_date, new.worker, coalesce(new.due_date, old.due_date));
  else
    update worker_tasks set worker = old.worker, due_date = old.due_date where id = new.id;
  end if;
  return null;
end $$;

-- A task that somebody deletes doesn't come back for the same visit.
create or replace function wf.unlist_visit() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update private.service_schedules
  set unlisted = array(select day from unnest(unlisted) day where day > current_date - 30) || old.visit_date
  where id = old.schedule_id;
  return null;
end $$;

create or replace function wf.follow_visit() returns trigger language plpgsql security definer set search_path = public as $$
declare
  visit service_visits := coalesce(new, old);
  plan private.service_schedules;
  today constant date := wf.today(visit.employer);
begin
  -- Two people settle two visits of a plan at once. Each visit holds its plan already, as a record that it names.
  select * into plan from private.service_schedules where id = visit.schedule_id for no key update;
  if plan.id is null then return null; end if;
  if tg_op = 'DELETE' then
    visit.status := 'planned';
    visit.moved_to := null;
    visit.worker := plan.worker;
  end if;
  if visit.status = 'done' then
    -- What was done is looked up in the visit's own record.
    update worker_tasks set status = 'done', done_at = coalesce(visit.completed_at, now()), completed_at = visit.completed_at,
      done_by = visit.worker, reviewed_at = now()
    where schedule_id = plan.id and visit_date = visit.visit_date and status <> 'done';
  elsif visit.status = 'skipped' or visit.worker is null then
    delete from worker_tasks where schedule_id = plan.id and visit_date = visit.visit_date and status <> 'done';
  else
    update worker_tasks set worker = visit.worker, due_date = coalesce(visit.moved_to, visit.visit_date),
      status = case status when 'done' then 'open' else status end, done_at = null, completed_at = null, done_by = null,
      completed_signed = null, reviewed_at = null, reviewed_by = null
    where schedule_id = plan.id and visit_date = visit.visit_date and (status = 'done'
      or (worker, due_date) is distinct from (visit.worker, coalesce(visit.moved_to, visit.visit_date)));
    -- Skipped, or given to nobody, it was on no list meanwhile.
    if tg_op <> 'INSERT' and plan.active and (old.status = 'skipped' or old.worker is null) and visit.visit_date <= today + 7 then
      perform wf.list_visit(plan, visit.visit_date, coalesce(visit.moved_to, visit.visit_date), visit.worker);
    end if;
  end if;
  update private.service_schedules set open_since = first_open.day
  from (select greatest(plan.open_since, least(today - 1, min(day))) as day from wf.visit_days(plan, plan.open_since, today) day
    where not exists (select from service_visits v where v.schedule_id = plan.id and v.visit_date = day and v.status in ('done', 'skipped'))
  ) first_open where id = plan.id and open_since <> first_open.day;
  return null;
end $$;

-- Nobody drives to a customer whose plan has ended. Whoever is there finishes.
create or replace function wf.call_off_visits() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from worker_tasks t where schedule_id = new.id and status <> 'done' and not exists (
    select from service_visits v where v.schedule_id = new.id and v.visit_date = t.visit_date and v.status = 'started');
  perform wf.ring_at(goes, new, 'Called off: ' || coalesce(nullif(new.title, ''), 'Service visit')) from (
    select wf.login_of(new.worker) as goes
    union select wf.login_of(worker) from service_visits
    where schedule_id = new.id and status = 'planned' and coalesce(moved_to, visit_date) >= wf.today(new.employer)) crew;
  return null;
end $$;

revoke execute on function wf.settle_visit, wf.take_visit_along, wf.unlist_visit, wf.follow_visit, wf.ring_at, wf.tell_visit, wf.tell_of_visit, wf.call_off_visits
  from public, anon, authenticated;
