-- Repeating visits: their plans, and what happened on each day.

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
  start_date date default current_date,
  price numeric,
  auto_invoice boolean not null default false,
  bill_period text check (bill_period in ('per_visit', 'weekly', 'monthly')),
  active boolean not null default true,
  created_at timestamptz not null default now(),
  -- Days before this one count as settled.
  open_since date not null default current_date - 1,
  -- What was paid ahead on this estimate is taken off the first visits.
  source_estimate_id uuid references estimates on delete set null,
  -- Visits that the office took off the task lists. They are still to be done.
  unlisted date[] not null default '{}',
  unique (id, employer),
  foreign key (customer_id, employer) references private.customers (id, owner) on delete set null (customer_id)
);
create index if not exists service_schedules_newest on private.service_schedules (employer, created_at desc);
create index if not exists service_schedules_worker on private.service_schedules (worker) where active;

select wf.name_steps('give_work', 'know_customer', 'name_customer', 'call_off_visits');
-- Work is given to people under the record that they sign in with.
create or replace trigger before_10_give_work before insert or update of worker on private.service_schedules
  for each row execute function wf.give_work('worker');
-- A name alone means the customer on file.
create or replace trigger before_20_know_customer before insert or update of customer_name on private.service_schedules
  for each row when (new.customer_id is null and new.customer_name <> '') execute function wf.know_customer();
-- What is planned from something older goes by the customer's name of today.
create or replace trigger before_30_name_customer before insert on private.service_schedules for each row
  when (new.customer_id is not null and new.customer_name <> '') execute function wf.name_customer('employer');
-- Nobody drives to a customer whose plan has ended.
create or replace trigger after_10_call_off_visits after update on private.service_schedules for each row
  when (old.active and not new.active) execute function wf.call_off_visits();
create or replace trigger after_20_leave_to_work after update of source_estimate_id on private.service_schedules for each row
  when (old.source_estimate_id is not null and new.source_estimate_id is null) execute function wf.leave_to_work();

alter table private.service_schedules enable row level security;
create policy "The office reads service plans" on private.service_schedules for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on service plans" on private.service_schedules
  using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke delete on private.service_schedules from anon, authenticated;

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
  -- Plans bill their visits by themselves, once. Whoever deletes such an invoice has a reason: the next one is theirs to make.
  billed_by_hand boolean not null default false,
  checklist jsonb,
  price numeric,
  unique (schedule_id, visit_date),
  foreign key (schedule_id, employer) references private.service_schedules (id, employer) on delete cascade
);
create index if not exists service_visits_day on service_visits (employer, visit_date desc);
create index if not exists service_visits_open on service_visits (employer) where status in ('planned', 'started');
create index if not exists service_visits_moved on service_visits (employer, moved_to) where moved_to is not null;

select wf.name_steps('give_work', 'keep_finished', 'keep_place', 'own_visits_only', 'follow_visit', 'plan_again');
-- What somebody did before they left is still recorded.
create or replace trigger before_10_give_work before insert or update of worker on service_visits
  for each row execute function wf.give_work('worker', 'also who has left');
-- What a phone sends late never sets back a finished visit.
create or replace trigger before_20_keep_finished before update on service_visits for each row
  when (current_user = 'authenticated' and old.status = 'done' and new.status <> 'done') execute function wf.keep_finished();
-- On which day it takes place says the office alone.
create or replace trigger before_30_keep_place before insert or update on service_visits for each row
  when (current_user = 'authenticated') execute function wf.keep_place();
-- The crew settles the visits that it has been given.
create or replace trigger before_40_own_visits_only before insert or update or delete on service_visits
  for each row when (current_user = 'authenticated') execute function wf.own_visits_only();
-- Its plan and its task go by what became of it,
create or replace trigger after_10_follow_visit after insert or delete on service_visits for each row execute function wf.follow_visit();
-- each time that changes.
create or replace trigger after_20_follow_visit_on after update on service_visits for each row
  when ((old.status, old.moved_to, old.worker) is distinct from (new.status, new.moved_to, new.worker)) execute function wf.follow_visit();
-- What somebody takes back is planned where the office had put it.
create or replace trigger after_30_plan_again after delete on service_visits
  for each row when (current_user = 'authenticated') execute function wf.plan_again();

create or replace function told.invoiced(visit service_visits) returns boolean language sql stable as $$ select wf.is_billed('visit', visit.id) $$;

alter table service_visits enable row level security;
create policy "The office reads visits" on service_visits for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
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
    elsif tg_op = 'DELETE' and told.invoiced(visit) then
      raise exception 'This visit has been billed and can''t be undone.' using errcode = '42501';
    end if;
  end if;
  return coalesce(new, old);
end $$;

-- What the crew takes back is planned again where the office has put it: on another day, or with somebody else than its plan says. So is
-- what anybody takes back that was moved from a day which counts as settled by now, or it would be on no list any more, and what was ever
-- billed: done again, it is known for the same visit, also when a void invoice is restored.
create or replace function wf.plan_again() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into service_visits (id, schedule_id, visit_date, employer, moved_to, worker)
  select old.id, old.schedule_id, old.visit_date, old.employer, old.moved_to, old.worker from private.service_schedules s
  where id = old.schedule_id and (exists (select from billed_items where kind = 'visit' and record = old.id)
    or old.status <> 'planned' and old.moved_to is not null and old.visit_date < open_since
    or wf.crew_of() = old.employer and (old.moved_to is not null or old.worker is distinct from s.worker));
  return null;
end $$;

-- Finished visits that are on no invoice yet, for whoever sees money.
create or replace function visits_to_bill(p_business uuid) returns setof service_visits
language sql stable security definer set search_path = public as $$
  select * from service_visits v
  where employer = p_business and status = 'done' and wf.may(p_business, 'books')
    and not exists (select from billed_items b where (b.owner, b.kind, b.record) = (p_business, 'visit', v.id) and stands) order by visit_date, id
$$;

-- What finished visits that are on no invoice ask for, each line of `draft` for the visit at its place in `visits`: its own lines and their
-- sum with taxes. What was asked for ahead of them, by deposits of a plan's estimate or by its invoice, is `taken` off the first ones.
create or replace function wf.price_visits(draft invoices, visits uuid[])
returns table (place bigint, id uuid, work uuid, worth numeric, lines jsonb, total numeric, taken numeric, counted numeric)
language sql stable security definer set search_path = public as $$
  with visit as (
    select place, v.id, coalesce(e.id, s.id) as work, worth, lines, (
        select sum(coalesce(own ->> 'amount', own ->> 'rate')::numeric * (1 + case when coalesce((own ->> 'gst')::boolean, charged) then gst / 100 else 0 end
          + case when coalesce((own ->> 'pst')::boolean, doubled) then pst / 100 else 0 end)) from jsonb_array_elements(lines) own) as total
    from wf.taxes(draft.owner, draft.customer_id), jsonb_array_elements(draft.line_items) with ordinality given (line, place)
    join service_visits v on v.id = visits[place] join private.service_schedules s on s.id = schedule_id
    left join estimates e on e.id = source_estimate_id
    cross join lateral (select coalesce((line ->> 'amount')::numeric, 0) as worth) asked_for
    cross join lateral (select case when e.id is null then jsonb_build_array(line - 'tax') else wf.agreed_lines(e, line ->> 'desc', worth) end as lines) own
    where v.employer = draft.owner and v.status = 'done'
      and not exists (select from billed_items b where (b.kind, b.record) = ('visit', v.id) and stands)),
  known as (
    select a.work, ahead + converted * coalesce(ratio, 1) as ahead, case when agreed > 0 then greatest(agreed - billed, 0) end as due
    from (select work, sum(total) / nullif(sum(worth), 0) as ratio from visit group by work) v join wf.accounts(array(select work from visit)) a using (work)
    cross join lateral (select coalesce(sum(amount), 0) as converted from billed_items b where b.work = a.work and kind = 'estimate' and stands) own)
  select place, id, work, worth, lines, total, least(greatest(ahead - sum(total) over earlier + total, 0), total),
    coalesce(least(greatest(due - sum(worth) over earlier + worth, 0), worth), worth)
  from visit join known using (work) window earlier as (partition by work order by place)
$$;

-- What somebody reads before they have that invoice written, as `billing_of` tells it of other work: billed is what comes off.
create or replace function billing_of_visits(p_invoice jsonb, p_visits uuid[]) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('agreed', wf.with_taxes(worth, rate), 'billed', wf.with_taxes(taken / rate, rate),
    'left', wf.with_taxes(worth - taken / rate, rate), 'offered', wf.with_taxes(worth - taken / rate, rate),
    'invoices', (select coalesce(jsonb_agg(i order by issued_on desc, created_at desc), '[]') from (
      select id, number, status, issued_on, amount, created_at from invoices where taken > 0 and id in (
        select invoice_id from billed_items b where b.work = any (works) and stands and (ahead > 0 or kind = 'estimate'))) i))
  from jsonb_populate_record(null::invoices, p_invoice) draft cross join lateral (
    select sum(worth) as worth, sum(taken) as taken, coalesce(sum(total) / nullif(sum(worth), 0), 1) as rate, array_agg(work) as works
    from wf.price_visits(draft, p_visits)) own
  where wf.may(draft.owner, 'books') and worth > 0
$$;

-- The draft invoice for finished visits, in one step with what it bills: only those that nobody has billed by now. Each line of
-- `p_invoice` is for the visit at its place in `p_visits`. The page's own id keeps it the only one when it is sent again after a lost
-- answer. Answers nothing when no visit is left.
create or replace function bill_visits(p_invoice jsonb, p_visits uuid[]) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  draft invoices := jsonb_populate_record(null::invoices, p_invoice - '{number, amount}'::text[]);
  made invoices;
  booked jsonb;
  less numeric;
begin
  perform wf.require(draft.owner, 'money');
  select * into made from invoices where id = draft.id and owner = draft.owner;
  if made.id is null then
    perform from service_visits where id = any (p_visits) and employer = draft.owner order by id for update;
    perform wf.hold_agreement(array(
      select source_estimate_id from service_visits v join private.service_schedules s on s.id = schedule_id
      where v.id = any (p_visits) and v.employer = draft.owner));
    select jsonb_agg(jsonb_build_object('record', id, 'work', work, 'amount', counted, 'ahead', -round(taken, 2),
        'gst', (select sum((own ->> 'rate')::numeric) from jsonb_array_elements(lines) own where counted > 0 and (own ->> 'gst')::boolean),
        'pst', (select sum((own ->> 'rate')::numeric) from jsonb_array_elements(lines) own where counted > 0 and (own ->> 'pst')::boolean))), round(sum(taken), 2),
      jsonb_path_query_array(jsonb_agg(lines order by place), '$[*][*]')
    into booked, less, draft.line_items from wf.price_visits(draft, p_visits);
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
