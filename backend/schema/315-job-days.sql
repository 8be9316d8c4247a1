-- Work that takes more than one day. A job knows the day that is planned for it and how far that has come; here are the days on which
-- somebody was there before, or still is: whoever has begun finishes that day, and the planned one is open.
create table if not exists job_days (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid not null,
  scheduled_date date,
  lead_worker uuid references private.profiles on delete set null,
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
  -- everybody who was on the job then
  crew uuid[] not null default '{}',
  -- Whoever deletes the job would delete the record of its days.
  foreign key (job_id, employer) references private.jobs (id, employer)
);
create index if not exists job_days_job on job_days (job_id, work_done_at);
create index if not exists job_days_employer on job_days (employer, work_done_at);

select wf.name_steps('end_day');
-- A job that was called off or taken off the schedule meanwhile has nothing more to come: it is on the day that was done.
create or replace trigger after_10_end_day after update of work_done_at on job_days for each row
  when (old.work_done_at is null and new.work_done_at is not null) execute function wf.end_day();

-- The days on which the caller is there still, though the job is planned otherwise by now, and those of these days at jobs that aren't theirs any more.
-- Once they are to go there again, they have only forgotten to say that they had finished.
create or replace function wf.own_days() returns setof job_days language plpgsql stable security definer set search_path = public as $$
declare
  me constant uuid[] := wf.selves();
begin
  return query select d.* from job_days d join private.jobs j on j.id = d.job_id
    where d.employer = wf.crew_of() and (d.crew || d.lead_worker) && me and case when d.work_done_at is null
      then (j.active and d.scheduled_date < j.scheduled_date and j.scheduled_date <= wf.today(j.employer) and wf.crew_on(j) && me) is not true
      else d.work_done_at > now() - interval '4 days' and not wf.crew_on(j) && me end;
end $$;
create or replace function wf.left_jobs() returns setof uuid language plpgsql stable security definer set search_path = public as $$
declare
  me constant uuid[] := wf.selves();
begin
  return query select job_id from wf.own_days()
    union select id from wf.taken_off join private.jobs on id = work
    where worker = any (me) and at > now() - interval '4 days' and at >= arrived_at and employer = wf.crew_of();
end $$;

alter table job_days enable row level security;
create policy "The office reads the days of a job" on job_days for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The crew reads the days of its jobs" on job_days for select using (job_id = any ((select wf.crew_jobs())::uuid[]));
create policy "The office corrects reports, and says what is done" on job_days for update using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke insert, update, delete on job_days from anon, authenticated;
grant update (report, report_at, work_done_at) on job_days to authenticated;

-- A later day begins anew: whoever goes hears of it and has its steps to take. So does a visit that is given to somebody else while its
-- crew is there. Any other change puts right when or by whom it was done. What was done leaves no schedule: a job that is taken off it is on
-- the last day that somebody was there. Planned again as it was on one of its days, it is as they left it. Who leads a project doesn't follow
-- from who was there.
create or replace function wf.begin_day() returns trigger language plpgsql security definer set search_path = public as $$
declare
  went constant timestamptz := least(old.arrived_at, old.work_done_at);
  went_on constant date := wf.day_of(went, new.employer);
  day job_days;
begin
  if went is not null then
    new.scheduled_date := coalesce(new.scheduled_date, old.scheduled_date);
    if not (new.scheduled_date is distinct from old.scheduled_date and new.scheduled_date > went_on
      -- Whoever was there with the lead goes on.
      or old.work_done_at is null and old.lead_worker is not null and (new.lead_worker = any (wf.crew_on(old))) is not true)
    then return new; end if;
    insert into job_days select (jsonb_populate_record(null::job_days, to_jsonb(old) || jsonb_build_object('id', gen_random_uuid(), 'job_id', old.id,
      'scheduled_date', coalesce(old.scheduled_date, went_on), 'crew', wf.crew_on(old),
      -- Where the work goes on, somebody forgot to say that they had finished an earlier day.
      'work_done_at', coalesce(old.work_done_at, case when went_on < wf.today(new.employer) then coalesce(old.report_at, went) end)))).*;
  end if;
  delete from job_days where id = (select id from job_days where job_id = new.id
    and (scheduled_date = new.scheduled_date or new.scheduled_date is null)
    and (lead_worker is not distinct from new.lead_worker or new.scheduled_date is null and not wf.is_project(new.visit_no, new.status))
    order by work_done_at desc limit 1) returning * into day;
  if found then
    new.scheduled_date := day.scheduled_date;
    new.lead_worker := day.lead_worker;
  elsif went is null then
    return new;
  end if;
  new.client_confirmed_at := day.client_confirmed_at; new.client_confirmed_by := day.client_confirmed_by;
  new.en_route_at := day.en_route_at; new.en_route_eta_min := day.en_route_eta_min;
  new.arrived_at := day.arrived_at; new.work_done_at := day.work_done_at;
  new.report := day.report; new.report_at := day.report_at; new.report_by := day.report_by;
  new.photo_before := day.photo_before; new.photo_after := day.photo_after;
  return new;
end $$;

create or replace function wf.end_day() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update private.jobs set scheduled_date = new.scheduled_date, lead_worker = new.lead_worker, work_done_at = null
  where id = new.job_id and (scheduled_date is null or not active) and coalesce(arrived_at, work_done_at) is null
    and (lead_worker is not distinct from new.lead_worker or not wf.is_project(visit_no, status));
  return null;
end $$;

-- What the crew has reported of a visit isn't deleted with it.
create or replace function wf.keep_report() returns trigger language plpgsql as $$
begin
  raise exception 'This work is still referenced by what the crew has reported of it.' using errcode = '23503';
end $$;
revoke execute on function wf.begin_day, wf.end_day from public, anon, authenticated;
