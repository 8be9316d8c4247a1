-- A piece of work for one person: from the office, a crew lead, a recurring service or a customer's request, which
-- waits as `triage` until somebody is sent.
create table if not exists worker_tasks (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  worker uuid references private.profiles on delete set null,
  job_id uuid,
  title text not null,
  description text,
  priority text,
  category text,
  status text not null default 'open' check (status in ('triage', 'open', 'in_progress', 'done')),
  origin text,
  due_date date,
  recurrence_rule text,
  required_specialty text,
  steps jsonb,
  doc_path text,
  doc_name text,
  budget_hours numeric,
  actual_hours numeric,
  location text,
  client_name text,
  client_email text,
  client_notes text,
  request_token text unique,
  photo_before text,
  photo_after text,
  completion_notes text,
  completed_signed boolean,
  done_at timestamptz,
  completed_at timestamptz,
  done_by uuid,
  reviewed_at timestamptz,
  reviewed_by uuid,
  assigned_by uuid,
  created_by uuid,
  created_at timestamptz not null default now(),
  -- When the crew last said that it is done. A phone says so again after a lost answer, perhaps hours later: what was given back to it
  -- meanwhile stays open.
  last_done timestamptz,
  -- The task that puts a visit on somebody's list.
  schedule_id uuid,
  visit_date date,
  foreign key (job_id, employer) references private.jobs (id, employer) on delete set null (job_id)
);
create index if not exists worker_tasks_newest on worker_tasks (employer, created_at desc);
create index if not exists worker_tasks_worker on worker_tasks (worker, created_at desc);
create index if not exists worker_tasks_job on worker_tasks (job_id);
create index if not exists worker_tasks_open on worker_tasks (employer, due_date) where status <> 'done';
create unique index if not exists worker_tasks_visit on worker_tasks (schedule_id, visit_date);

select wf.name_steps('give_work', 'guard_task', 'keep_visit', 'settle_visit', 'take_visit_along', 'tell_worker', 'unlist_visit');
create or replace trigger before_10_give_work before insert or update of worker on worker_tasks
  for each row execute function wf.give_work('worker');
create or replace trigger before_20_guard before update on worker_tasks for each row
  when (current_user = 'authenticated') execute function wf.guard_task();
create or replace trigger before_30_keep_visit before insert or update of schedule_id, visit_date on worker_tasks for each row
  when (current_user in ('anon', 'authenticated')) execute function wf.keep_visit();
create or replace trigger after_10_settle_visit after update on worker_tasks for each row
  when (new.schedule_id is not null and (new.status = 'done') <> (old.status = 'done')) execute function wf.settle_visit();
-- Its visit goes along, which is open by now where somebody has opened the task again.
create or replace trigger after_20_take_visit_along after update on worker_tasks for each row
  when (current_user = 'authenticated' and new.schedule_id is not null and new.status <> 'done'
    and (new.worker, new.due_date) is distinct from (old.worker, old.due_date)) execute function wf.take_visit_along();
-- A visit rings by itself.
create or replace trigger after_30_tell_next_worker after update on worker_tasks for each row
  when (new.schedule_id is null and new.worker is distinct from old.worker and new.worker is distinct from wf.login_of(old.worker)
    and new.status in ('open', 'in_progress'))
  execute function wf.tell_worker();
create or replace trigger after_40_tell_worker after insert on worker_tasks for each row
  when (new.status in ('open', 'in_progress')) execute function wf.tell_worker();
create or replace trigger after_50_unlist_visit after delete on worker_tasks for each row
  when (current_user = 'authenticated' and old.schedule_id is not null and old.status <> 'done') execute function wf.unlist_visit();

alter table worker_tasks enable row level security;
create policy "The office reads tasks" on worker_tasks for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office gives out tasks" on worker_tasks using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew does its tasks" on worker_tasks for select using (worker = any ((select wf.selves())::uuid[]));
create policy "The crew finishes its tasks" on worker_tasks for update
  using (employer = (select wf.crew_of()) and worker = any ((select wf.selves())::uuid[]));
create policy "The crew makes the next of a recurring task" on worker_tasks for insert
  with check (employer = (select wf.crew_of()) and worker = any ((select wf.selves())::uuid[]) and status = 'open' and reviewed_at is null);
create policy "Crew leads read the tasks of their jobs and people" on worker_tasks for select
  using (employer = (select wf.crew_of()) and (worker = any ((select wf.led_crew())::uuid[]) or job_id = any ((select wf.led_jobs())::uuid[])));
create policy "Crew leads send out and verify tasks" on worker_tasks for update
  using (employer = (select wf.crew_of()) and (worker = any ((select wf.led_crew())::uuid[])
    or worker is null and job_id = any ((select wf.led_jobs())::uuid[])));
create policy "Crew leads give tasks to their people" on worker_tasks for insert
  with check (employer = (select wf.crew_of()) and created_by = (select wf.person()) and worker = any ((select wf.led_crew())::uuid[])
    and (job_id is null or job_id = any ((select wf.led_jobs())::uuid[])));

-- Nobody verifies the own work, and an apprentice's waits for somebody's signature.
create or replace function wf.guard_task() returns trigger language plpgsql as $$
begin
  if wf.crew_of() is null or old.worker is null or old.worker <> all (wf.selves()) then return new; end if;
  -- A lead who verifies all of a crew's work at once passes over the own.
  if new.status = old.status and (new.reviewed_at, new.reviewed_by) is distinct from (old.reviewed_at, old.reviewed_by) then
    return null;
  end if;
  if new.status = 'done' and old.status <> 'done' and new.done_at <= old.last_done then return old; end if;
  if new.status = 'done' and new.completed_signed is distinct from false
    and exists (select from profiles where id = auth.uid() and is_apprentice)
  then
    new.completed_signed := false;
  end if;
  if exists (
    select from jsonb_each(to_jsonb(new)) where value is distinct from to_jsonb(old) -> key
      and key <> all ('{steps, status, done_at, completed_at, done_by, completion_notes, completed_signed, photo_before,
        photo_after, actual_hours, recurrence_rule}'))
  then
    raise exception 'Only the office or your crew lead can change this in your own task.' using errcode = '42501';
  end if;
  if new.status = 'done' then new.last_done := greatest(new.last_done, new.done_at); end if;
  return new;
end $$;

-- Whoever is given a task hears of it, and for which day if that isn't today: the visits of a plan are called alike. Of a visit that
-- somebody has given or moved they have heard.
create or replace function wf.tell_worker() returns trigger language plpgsql security definer set search_path = public as $$
declare
  worker uuid := wf.login_of(new.worker);
begin
  if new.schedule_id is not null
    and (pg_trigger_depth() > 1 or exists (select from service_visits where schedule_id = new.schedule_id and visit_date = new.visit_date))
  then
    return null;
  end if;
  if worker is not null and worker is distinct from auth.uid() then
    insert into notifications (recipient, title, body, link) values (worker, 'New task', concat_ws(' · ', new.title,
      case when new.due_date > wf.today(new.employer) then to_char(new.due_date, 'FMDay, Mon FMDD') end),
      wf.link_to(worker, new.employer, case when exists (select from private.profiles where id = worker and role = 'worker')
        then 'view-tasks' else 'view-team-tasks' end));
  end if;
  return null;
end $$;

-- Photos lie inside the tasks: a list of hundreds says which there are and leaves them behind.
create or replace view listed_tasks with (security_invoker = true) as
  select id, employer, worker, job_id, title, description, priority, category, status, origin, due_date, recurrence_rule,
    required_specialty, steps, doc_path, doc_name, budget_hours, actual_hours, location, client_name, client_email, client_notes,
    completion_notes, completed_signed, done_at, completed_at, done_by, reviewed_at, reviewed_by, assigned_by, created_by, created_at,
    photo_before is not null as has_photo_before, photo_after is not null as has_photo_after
  from worker_tasks;
revoke all on listed_tasks from anon, authenticated;
grant select on listed_tasks to authenticated;

-- The tasks of the signed-in crew member, the newest 500. What a customer reported can be seen without signal, too, until
-- the work is done.
create or replace function my_worker_tasks() returns jsonb
language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(to_jsonb(listed) order by created_at desc), '[]') from (
    select l.*, case when l.status <> 'done' then t.photo_before end as photo_before
    from listed_tasks l join worker_tasks t using (id)
    where l.worker = any ((select wf.selves())::uuid[]) order by l.created_at desc limit 500) listed
$$;

-- The next one takes over the rule of a task that is done, in one step: asked for twice, there is still one. `p_due` is its day
-- by the calendar of whoever did the work. Answers the new task, or nothing where there is none to make.
create or replace function repeat_task(p_task uuid, p_due date) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  finished worker_tasks;
  successor uuid;
begin
  select * into finished from worker_tasks
  where id = p_task and status = 'done' and recurrence_rule is not null
    and (employer = wf.crew_of() and worker = any (wf.selves()) or wf.may(employer, 'work'))
  for update;
  if not found then return null; end if;
  insert into worker_tasks (employer, worker, job_id, title, priority, category, description, steps, created_by, recurrence_rule,
    required_specialty, due_date, status)
  values (finished.employer, finished.worker, finished.job_id, finished.title, coalesce(finished.priority, 'low'), finished.category,
    finished.description,
    (select jsonb_agg(jsonb_build_object('t', step -> 't', 'd', false) order by place)
      from jsonb_array_elements(case jsonb_typeof(finished.steps) when 'array' then finished.steps end) with ordinality s (step, place)),
    -- Whoever gave it may have left the business.
    case when wf.known_to(finished.created_by, finished.employer) then finished.created_by end,
    finished.recurrence_rule, finished.required_specialty, p_due, 'open')
  returning id into successor;
  update worker_tasks set recurrence_rule = null where id = p_task;
  return successor;
end $$;
