-- Tasks as lists need them, and the next one of a task that repeats.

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
