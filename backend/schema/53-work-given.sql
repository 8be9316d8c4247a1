-- Who works for a business, under each record that it keeps of them. Work is given to people under the one that reaches them.
create or replace function people_of(p_business uuid)
returns table (id uuid, full_name text, business text, role text, active boolean, reached_by uuid)
language sql stable security definer set search_path = public as $$
  select p.id, p.full_name, p.business, p.role, p.active, wf.login_of(p.id)
  from private.profiles p where p.employer = p_business and p_business = any (wf.businesses('read'))
  order by p.full_name, p.id
$$;

create or replace function wf.name_of_leaver(person uuid) returns text
language sql stable security definer set search_path = public as $$
  select coalesce(full_name, 'This person') from private.profiles where id = person and not active
$$;

-- Work that is given to an older record of somebody is theirs under the record they sign in with, where their app shows it.
-- Nobody who has left is given new work by hand: it would be done by no one. The column that names the person is the argument.
create or replace function wf.give_work() returns trigger language plpgsql as $$
declare
  person uuid := to_jsonb(new) ->> tg_argv[0];
  reached uuid;
  leaver text;
begin
  if person is null or (tg_op = 'UPDATE' and person::text = to_jsonb(old) ->> tg_argv[0]) then return new; end if;
  reached := wf.login_of(person);
  if current_user = 'authenticated' and tg_nargs = 1 then
    leaver := wf.name_of_leaver(reached);
    if leaver is not null then
      raise exception '% is archived and wouldn''t see this. Choose somebody else.', leaver;
    end if;
  end if;
  if reached = person then return new; end if;
  return jsonb_populate_record(new, jsonb_build_object(tg_argv[0], reached));
end $$;

-- Triggers go by their names: the others see who has the work.
create or replace trigger a_give_work before insert or update of lead_worker on private.jobs
  for each row execute function wf.give_work('lead_worker');
create or replace trigger a_give_work_too before insert or update of assigned_to on private.jobs
  for each row execute function wf.give_work('assigned_to');
create or replace trigger a_give_work before insert or update of worker on job_crew
  for each row execute function wf.give_work('worker');
create or replace trigger a_give_work before insert or update of worker on worker_tasks
  for each row execute function wf.give_work('worker');
create or replace trigger a_give_work before insert or update of worker on private.service_schedules
  for each row execute function wf.give_work('worker');
create or replace trigger a_give_work before insert or update of assigned_to on callbacks
  for each row execute function wf.give_work('assigned_to');
-- What somebody did before they left is still recorded.
create or replace trigger a_give_work before insert or update of worker on service_visits
  for each row execute function wf.give_work('worker', 'also who has left');

-- Whoever worked here before they had a login takes their places and tasks along to it: there their crew lead looks for them.
create or replace function wf.take_work_along() returns trigger language plpgsql security definer set search_path = public as $$
declare
  known record;
begin
  for known in
    select id as before, wf.login_of(id) as reached from private.profiles
    where employer = new.employer and managed and lower(trim(email)) = lower(trim(new.email))
  loop
    continue when known.reached = known.before;
    delete from job_crew j where worker = known.before and exists (select from job_crew where job_id = j.job_id and worker = known.reached);
    update job_crew set worker = known.reached where worker = known.before;
    update worker_tasks set worker = known.reached where worker = known.before;
  end loop;
  return null;
end $$;
create or replace trigger take_work_along after insert or update of email, employer on private.profiles for each row
  when (new.employer is not null and new.email is not null) execute function wf.take_work_along();
revoke execute on function wf.take_work_along from public, anon, authenticated;
