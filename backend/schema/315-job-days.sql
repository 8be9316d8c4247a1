-- Work that takes more than one day. A job knows the day that is planned for it and how far that has come; the days before, which were
-- finished, are kept here.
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
  work_done_at timestamptz not null,
  report jsonb,
  report_at timestamptz,
  report_by uuid,
  photo_before text,
  photo_after text,
  -- Whoever deletes the job would delete the record of its days.
  foreign key (job_id, employer) references private.jobs (id, employer)
);
create index if not exists job_days_job on job_days (job_id, work_done_at);
create index if not exists job_days_employer on job_days (employer);

alter table job_days enable row level security;
create policy "The office reads the days of a job" on job_days for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The crew reads the days of its jobs" on job_days for select using (job_id = any ((select wf.crew_jobs())::uuid[]));
create policy "The office corrects reports" on job_days for update using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke insert, update, delete on job_days from anon, authenticated;
grant update (report, report_at) on job_days to authenticated;

-- A later day begins anew: whoever goes hears of it and has its steps to take. Taken off the schedule, or put back, before anybody
-- went, the job is on the day that was done last.
create or replace function wf.begin_day() returns trigger language plpgsql security definer set search_path = public as $$
declare
  last constant job_days := (select d from job_days d where job_id = new.id order by work_done_at desc limit 1);
  went constant timestamptz := coalesce(old.arrived_at, old.work_done_at);
  day job_days;
begin
  -- Whoever was there when it was moved has finished that day, and the planned one is still to come.
  if new.scheduled_date is not distinct from old.scheduled_date then
    if new.scheduled_date is null then
      new.scheduled_date := old.there_on;
      new.there_on := null;
      return new;
    end if;
    insert into job_days select (jsonb_populate_record(null::job_days, to_jsonb(new) || jsonb_build_object('id', gen_random_uuid(), 'job_id', old.id,
      'scheduled_date', old.there_on))).*;
  elsif new.scheduled_date > greatest(old.scheduled_date, wf.day_of(went, new.employer)) and new.work_done_at is not distinct from old.work_done_at
    and (old.work_done_at is not null or wf.day_of(old.arrived_at, new.employer) < wf.today(new.employer))
  then
    insert into job_days select (jsonb_populate_record(null::job_days, to_jsonb(old) || jsonb_build_object('id', gen_random_uuid(), 'job_id', old.id,
      'scheduled_date', coalesce(old.there_on, old.scheduled_date, wf.day_of(went, new.employer)), 'work_done_at', coalesce(old.work_done_at, old.report_at, went)))).*;
  elsif went is null and last.id is not null and (new.scheduled_date is null or new.scheduled_date <= last.scheduled_date) then
    delete from job_days where id = last.id returning * into day;
    new.scheduled_date := coalesce(new.scheduled_date, day.scheduled_date);
  else
    -- Whoever is there today goes on, whatever is planned.
    new.there_on := case when old.arrived_at is not null and old.work_done_at is null
      and coalesce(new.scheduled_date, 'infinity') > wf.day_of(old.arrived_at, new.employer) then wf.day_of(old.arrived_at, new.employer) end;
    return new;
  end if;
  new.there_on := null;
  new.client_confirmed_at := day.client_confirmed_at; new.client_confirmed_by := day.client_confirmed_by;
  new.en_route_at := day.en_route_at; new.en_route_eta_min := day.en_route_eta_min;
  new.arrived_at := day.arrived_at; new.work_done_at := day.work_done_at;
  new.report := day.report; new.report_at := day.report_at; new.report_by := day.report_by;
  new.photo_before := day.photo_before; new.photo_after := day.photo_after;
  return new;
end $$;

-- What the crew has reported of a visit isn't deleted with it.
create or replace function wf.keep_report() returns trigger language plpgsql as $$
begin
  raise exception 'This work is still referenced by what the crew has reported of it.' using errcode = '23503';
end $$;
revoke execute on function wf.begin_day from public, anon, authenticated;
