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
  -- for each visit, and none where that is the price of its estimate: it follows that
  price numeric,
  auto_invoice boolean not null default false,
  bill_period text check (bill_period in ('per_visit', 'weekly', 'monthly')),
  active boolean not null default true,
  created_at timestamptz not null default now(),
  -- Days before this one count as settled. In a Canadian evening the database's day is tomorrow, and yesterday is still open.
  open_since date not null default current_date - 2,
  -- What was asked for ahead on this estimate is taken off the first visits, also when somebody has deleted it.
  source_estimate_id uuid,
  -- Visits that the office took off the task lists. They are still to be done.
  unlisted date[] not null default '{}',
  unique (id, employer),
  foreign key (customer_id, employer) references private.customers (id, owner) on delete set null (customer_id)
);
alter table private.service_schedules alter column open_since set default current_date - 2;
create index if not exists service_schedules_newest on private.service_schedules (employer, created_at desc);
create index if not exists service_schedules_worker on private.service_schedules (worker) where active;
create index if not exists service_schedules_estimate on private.service_schedules (source_estimate_id);

select wf.name_steps('give_work', 'know_customer', 'name_customer', 'keep_typed_day', 'call_off_visits');
create or replace trigger before_10_give_work before insert or update of worker on private.service_schedules
  for each row execute function wf.give_work('worker');
create or replace trigger before_20_know_customer before insert or update of customer_name on private.service_schedules
  for each row when (new.customer_id is null and new.customer_name <> '') execute function wf.know_customer();
create or replace trigger before_30_name_customer before insert on private.service_schedules for each row
  when (new.customer_id is not null and new.customer_name <> '') execute function wf.name_customer('employer');
-- A price that somebody types holds for each day, whatever the estimate becomes.
create or replace trigger before_40_keep_typed_day before insert or update of price on private.service_schedules for each row
  when (new.source_estimate_id is not null) execute function wf.keep_typed_day();
create or replace trigger after_10_call_off_visits after update on private.service_schedules for each row
  when (old.active and not new.active) execute function wf.call_off_visits();
-- Whoever it is taken from may be there.
create or replace trigger after_20_leave_work after update on private.service_schedules for each row
  when (old.worker is distinct from new.worker) execute function wf.leave_work('id', 'worker');

alter table private.service_schedules enable row level security;
create policy "The office reads service plans" on private.service_schedules for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on service plans" on private.service_schedules
  using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke delete on private.service_schedules from anon, authenticated;

create policy "The crew reads the plans in force" on private.service_schedules for select
  using (employer = (select wf.crew_of()) and active);

-- A plan without a price asks for nothing, whatever its estimate says.
create or replace function wf.keep_typed_day() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.price := nullif(coalesce(new.price, 0), wf.agreed_net(wf.estimate(new.source_estimate_id)));
  return new;
end $$;
create or replace function told.price(plan private.service_schedules) returns numeric language sql stable security definer set search_path = public as $$
  select coalesce(plan.price, wf.agreed_net(wf.estimate(plan.source_estimate_id)))
$$;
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

select wf.name_steps('give_work', 'keep_finished', 'keep_place', 'own_visits_only', 'follow_visit', 'plan_again', 'tell_of_visit', 'price_visit');
-- What somebody did before they left is still recorded.
create or replace trigger before_10_give_work before insert or update of worker on service_visits
  for each row execute function wf.give_work('worker', 'also who has left');
create or replace trigger before_20_keep_finished before update on service_visits for each row
  when (current_user = 'authenticated' and old.status = 'done' and new.status <> 'done') execute function wf.keep_finished();
create or replace trigger before_30_keep_place before insert or update on service_visits for each row
  when (current_user = 'authenticated') execute function wf.keep_place();
-- The crew settles the visits that it has been given.
create or replace trigger before_40_own_visits_only before insert or update or delete on service_visits
  for each row when (current_user = 'authenticated') execute function wf.own_visits_only();
-- What it costs says its plan by then, not the page on which somebody marks it.
create or replace trigger before_50_price_visit before insert or update of price on service_visits for each row
  when (current_user = 'authenticated' and new.price is not null) execute function wf.price_visit();
-- Its plan and its task go by what became of it.
create or replace trigger after_10_follow_visit after insert or delete on service_visits for each row execute function wf.follow_visit();
-- Each further step of a visit reaches its plan and its task.
create or replace trigger after_20_follow_visit_on after update on service_visits for each row
  when ((old.status, old.moved_to, old.worker) is distinct from (new.status, new.moved_to, new.worker)) execute function wf.follow_visit();
create or replace trigger after_30_plan_again after delete on service_visits
  for each row when (current_user = 'authenticated') execute function wf.plan_again();
-- Whoever goes there on another day hears of it, and whoever needn't go any more. What the database puts right itself is no news.
create or replace trigger after_40_tell_of_visit after insert or update or delete on service_visits
  for each row when (pg_trigger_depth() = 0) execute function wf.tell_of_visit();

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
  happened constant timestamptz := case when tg_op <> 'DELETE' then coalesce(new.started_at, new.completed_at) end;
  holder uuid;
  is_begun boolean;
begin
  if wf.crew_of() = visit.employer then
    select case when v.status = 'planned' then v.worker else coalesce(v.worker, s.worker) end, v.status in ('started', 'done') into holder, is_begun
    from service_schedules s left join service_visits v on v.schedule_id = s.id and v.visit_date = visit.visit_date
    where s.id = visit.schedule_id;
    if holder is null or holder <> all (wf.selves()) then
      -- What was done without signal has happened, whoever was to go by then.
      if is_begun is not true and happened < now() - interval '1 minute' and wf.was_on(visit.schedule_id) then
        new.moved_to := nullif(wf.day_of(happened, new.employer), new.visit_date);
        return new;
      end if;
      raise exception 'This visit is somebody else''s.' using errcode = '42501';
    elsif tg_op = 'DELETE' and told.invoiced(visit) then
      raise exception 'This visit has been billed and can''t be undone.' using errcode = '42501';
    end if;
  end if;
  return coalesce(new, old);
end $$;

create or replace function wf.price_visit() returns trigger language plpgsql security definer set search_path = public as $$
begin
  select told.price(s) into new.price from private.service_schedules s where id = new.schedule_id;
  return new;
end $$;
revoke execute on function wf.price_visit from public, anon, authenticated;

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

-- What a day of a plan costs. A visit that the office marks as done keeps what its plan said then, but for a price that follows an estimate.
create or replace function wf.price_of(visit service_visits) returns numeric language sql stable security definer set search_path = public as $$
  select coalesce(case when plan.price is null then told.price(plan) end, visit.price, plan.price, 0)
  from private.service_schedules plan where id = visit.schedule_id
$$;

-- Finished visits that are on no invoice yet, for whoever sees money, each with its price.
create or replace function visits_to_bill(p_business uuid) returns setof service_visits
language sql stable security definer set search_path = public as $$
  select priced.* from service_visits v cross join lateral jsonb_populate_record(v, jsonb_build_object('price', wf.price_of(v))) priced
  where v.employer = p_business and v.status = 'done' and wf.may(p_business, 'books')
    and not exists (select from billed_items b where (b.owner, b.kind, b.record) = (p_business, 'visit', v.id) and stands) order by v.visit_date, v.id
$$;

-- Those of some finished visits that are on no invoice yet, each with its price under the words of its line in `draft`, or with that part of its estimate.
create or replace function wf.days_to_bill(draft invoices, visits uuid[]) returns table (id uuid, line jsonb, estimate uuid, part invoices)
language sql stable security definer set search_path = public as $$
  select v.id, said || jsonb_build_object('rate', cost), e.id, wf.part_of(e, said, cost)
  from jsonb_array_elements(draft.line_items) with ordinality given (line, place)
    cross join lateral (select jsonb_build_object('desc', line -> 'desc') as said) words
    join service_visits v on v.id = visits[place] join private.service_schedules s on s.id = schedule_id
    cross join lateral (select round(wf.price_of(v), 2) as cost) priced
    left join lateral wf.estimate(s.source_estimate_id) e on e.id is not null
  where v.employer = draft.owner and v.status = 'done' and not wf.is_billed('visit', v.id) order by place
$$;
-- What comes off those days since it was asked for ahead. What the own invoice of their estimate asked for comes off before taxes, which that has named:
-- it is a part of the estimate below zero, taxed as the days are. What is left is paid from deposits.
create or replace function wf.ahead_of_days(draft invoices, visits uuid[]) returns table (kind text, estimate uuid, ahead numeric, part invoices)
language sql stable security definer set search_path = public as $$
  select what, days.estimate, taken, season
  from (select d.estimate, sum((part).sub_total) as net, sum((part).gst_amount) as gst, sum((part).tax_2_amount) as pst, sum((part).amount) as total
    from wf.days_to_bill(draft, visits) d where d.estimate is not null group by d.estimate) days
    cross join lateral (select least(net, wf.paid_ahead(array[days.estimate], 'estimate')) as off) own
    cross join lateral (select coalesce(off / nullif(net, 0), 0) as share) covered
    cross join lateral (select round(gst * share, 2) as gst_off, round(pst * share, 2) as pst_off) taxes
    cross join lateral (select off + gst_off + pst_off as all_off) sums
    cross join lateral (values ('deposit', least(wf.paid_ahead(array[days.estimate]), total - all_off), null), ('estimate', all_off,
      jsonb_populate_record(wf.part_of(wf.estimate(days.estimate), '{"desc": "Billed before"}', -off), jsonb_build_object(
        'sub_total', -off, 'gst_amount', -gst_off, 'tax_2_amount', -pst_off, 'amount', -all_off)))) each (what, taken, season)
  where taken > 0
$$;
-- The draft invoice for finished visits, in one step with what it bills: only those that nobody has billed by now. Each line of
-- `p_invoice` is for the visit at its place in `p_visits`. The page's own id keeps it the only one when it is sent again after a lost
-- answer. Answers nothing when no visit is left. What deposits on the estimate of a plan or its own invoice asked for ahead comes off its first days.
create or replace function bill_visits(p_invoice jsonb, p_visits uuid[], p_shown numeric default null) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  asked constant invoices := jsonb_populate_record(null::invoices, p_invoice - '{number, amount}'::text[]);
  draft invoices := jsonb_populate_record(asked, '{"line_items": []}');
  made invoices;
  day record;
  off record;
  less numeric := 0;
  more jsonb := '[]';
begin
  perform wf.require(asked.owner, 'money');
  select * into made from invoices where id = asked.id and owner = asked.owner;
  if made.id is null then
    perform from service_visits where id = any (p_visits) and employer = asked.owner order by id for update;
    perform wf.hold(array(
      select source_estimate_id from service_visits v join private.service_schedules s on s.id = schedule_id
      where v.id = any (p_visits) and v.employer = asked.owner));
    perform wf.require_shown(p_shown, sum((d.line ->> 'rate')::numeric), asked.owner) from wf.days_to_bill(asked, p_visits) d;
    for day in select * from wf.days_to_bill(asked, p_visits) loop
      draft := wf.with_part(draft, day.part);
      if day.estimate is null then more := more || day.line; end if;
    end loop;
    if not found then return null; end if;
    for off in select * from wf.ahead_of_days(asked, p_visits) loop
      draft := wf.with_part(draft, off.part);
      if off.part is null then less := less + off.ahead; end if;
    end loop;
    made := wf.make_invoice(draft, less, more);
    -- What its invoice asked for was counted to the estimate by that.
    perform wf.bill(made, kind, id, net, estimate, (part).gst_amount, (part).tax_2_amount, -ahead) from (
      select 'visit' as kind, id, coalesce((part).sub_total, (line ->> 'rate')::numeric) as net, estimate, part, 0 as ahead from wf.days_to_bill(asked, p_visits)
      union all select kind, estimate, coalesce((part).sub_total, 0), estimate, part, ahead from wf.ahead_of_days(asked, p_visits)) billed;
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
    select d.scheduled_date, j.name, d.report ->> 'notes', '', case when d.work_done_at is null then 'started' else 'done' end
    from job_days d join private.jobs j on j.id = d.job_id where j.customer_id = visits_to.customer
    union all
    select coalesce(v.moved_to, v.visit_date), s.title, v.notes, '', v.status
    from service_visits v join private.service_schedules s on s.id = v.schedule_id
    where s.customer_id = visits_to.customer and v.status <> 'skipped'
    order by day desc, hours desc limit 200) listed
$$;
revoke execute on function wf.visits_to from public, anon, authenticated;
