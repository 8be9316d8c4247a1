-- What the crew's app opens with, and what stands in its views, in parts (`wf.part`) that are read with the caller's own rights.
-- Employers, jobs and tickets of a person are few.

-- Where the office keeps several records of the person, the hours of each are paid by its own terms. Of one that became another the
-- terms of then come first.
create or replace function wf.my_other_pay() returns jsonb language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(pay order by joined desc), '[]') from (
    select jsonb_build_object('record', id, 'pay_type', pay_type, 'pay_rate', pay_rate, 'salary_amount', salary_amount, 'salary_basis', salary_basis,
      'pay_cadence', pay_cadence, 'hire_date', hire_date, 'left_on', left_on, 'earlier_pay', earlier_pay) as pay, false as joined
    from private.profiles where id = any (wf.selves()) and id <> auth.uid()
    union all select jsonb_array_elements(other_pay), true from private.profiles where id = any (wf.selves())) known
$$;

create or replace function wf.crew_profile(employer uuid, today date) returns jsonb language sql stable as $$
  select to_jsonb(p) from (
    select full_name, role, p.employer, active, trade, level, pay_rate, is_lead, supervisor, is_apprentice, is_journeyman, is_master,
      cert_no, cert_expiry, pay_type, salary_amount, salary_basis, pay_cadence, earlier_pay, hire_date,
      wf.my_other_pay() as other_pay, my_agency_role() as firm_role
    from profiles p where id = auth.uid()) p
$$;

-- Under which records the employer keeps them.
create or replace function wf.crew_selves(employer uuid, today date) returns jsonb language sql stable as $$ select to_jsonb(wf.selves()) $$;

create or replace function wf.crew_tickets(employer uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(t), '[]') from (
    select type, is_verified, expiry_date from specialist_endorsements where profile_id = any ((select wf.selves())::uuid[])) t
$$;

-- The person's own and those of their latest hours, with as many others as anybody looks through. The rest is searched.
create or replace function wf.crew_jobs(employer uuid, today date) returns jsonb language sql stable as $$
  -- Whoever is there finishes that day first.
  with days as materialized (select distinct on (job_id) * from wf.own_days() order by job_id, work_done_at desc, scheduled_date desc),
  mine as materialized (select unnest(wf.crew_jobs()) as id),
  known as (
    select id from mine
    union select job_id from time_entries where worker = any ((select wf.selves())::uuid[]) and clock_in > now() - interval '70 days'
    union (select id from jobs j where j.employer = crew_jobs.employer and active order by created_at desc, id limit 101))
  select coalesce(jsonb_agg(to_jsonb(j) - 'own_day' || coalesce(own_day, '{}') order by created_at), '[]') from (
    select id, name, customer_name, address, lat, lng, geofence_radius_m, assigned_to, lead_worker, phase, status,
      scheduled_date, scheduled_start_time, scheduled_end_time, schedule_ack_at, schedule_ack_by, required_specialties, en_route_at,
      en_route_eta_min, arrived_at, work_done_at, client_confirmed_at, report, report_at, photo_before, photo_after, visit_no, created_at,
      trade_key, trade_service_id, began_as_visit, closed or status = 'Completed' as closed, id = any ((select wf.led_jobs())::uuid[]) as led,
      case when scheduled_date < wf.today(a.employer) and work_done_at is null then not wf.is_left(id, wf.today(a.employer)) end as settled,
      (select jsonb_agg(jsonb_build_object('scheduled_date', d.scheduled_date, 'arrived_at', d.arrived_at, 'work_done_at', d.work_done_at)
        || case when d.work_done_at < now() - interval '4 days' then '{}' else jsonb_build_object('report', d.report, 'report_at', d.report_at,
          'photo_before', d.photo_before, 'photo_after', d.photo_after) end) from job_days d
        where d.job_id = a.id and (d.lead_worker = any ((select wf.selves())::uuid[]) or work_done_at is null and d.crew && (select wf.selves()))
          and d.id not in (select id from days)) as days,
      (select to_jsonb(d) - '{id, employer, job_id, crew}'::text[]
        || jsonb_build_object('day_id', id, 'scheduled_start_time', null, 'scheduled_end_time', null, 'settled', null) from days d where job_id = a.id) as own_day
    from jobs a where a.employer = crew_jobs.employer and id in (select id from known) and (active or id in (select job_id from days where work_done_at is null)
      -- Called off while somebody is there, it takes place all the same.
      or arrived_at > now() - interval '1 day' and work_done_at is null and id in (select id from mine))) j
$$;

create or replace function wf.crew_on_jobs(employer uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(distinct job_id), '[]') from (
    select job_id from job_crew where worker = any ((select wf.selves())::uuid[]) union select wf.left_jobs()) mine
$$;

-- Phones ask for the hours in the warehouse where any count, be it only those from before they left payroll.
create or replace function wf.crew_settings(employer uuid, today date) returns jsonb language sql stable as $$
  select my_employer_settings() || coalesce((
    select jsonb_build_object('payroll_warehouse_from', min(clock_in)::date)
    from jsonb_to_recordset(my_warehouse_sessions()) counted (clock_in timestamptz) having count(*) > 0), '{}')
$$;

create or replace function wf.crew_platform(employer uuid, today date) returns jsonb language sql stable as $$
  select to_jsonb(s) from app_settings s where id = 1
$$;

create or replace function wf.crew_brand(employer uuid, today date) returns jsonb language sql stable as $$
  select referrer_brand(employer)
$$;

create or replace function wf.crew_time(employer uuid, today date) returns jsonb language sql stable as $$
  select to_jsonb(office_time())
$$;

create or replace function wf.crew_hours(employer uuid, since date) returns jsonb language sql stable as $$
  select my_time_entries(since) where since is not null
$$;

-- With the person's hours since a day, when the app is just being opened.
create or replace function crew_start(p_since date default null) returns jsonb language sql stable as $$
  select jsonb_object_agg(name, wf.part('crew_' || name, (select employer from profiles where id = auth.uid()), p_since))
  from unnest('{profile, selves, tickets, jobs, on_jobs, settings, platform, brand, time, hours}'::text[]) name
$$;

-- What stands in the views of the crew's app, of which a phone asks for all at once: each question costs it more than the answer.

create or replace function wf.crew_tasks(employer uuid, today date) returns jsonb language sql stable as $$ select my_worker_tasks() $$;
create or replace function wf.crew_payments(employer uuid, today date) returns jsonb language sql stable as $$ select my_worker_payments() $$;

-- Where the person goes again and again: the plans, and what happened to their visits ahead and to those left open.
create or replace function wf.crew_round(employer uuid, today date) returns jsonb language sql stable as $$
  with plans as (select * from my_service_schedules())
  select jsonb_build_object(
    'plans', (select coalesce(jsonb_agg(p), '[]') from plans p),
    'visits', (select coalesce(jsonb_agg(v), '[]') from crew_service_visits v where schedule_id in (select id from plans)
      and (visit_date >= (select min(open_since) from plans) or moved_to >= today or status in ('planned', 'started'))))
$$;

-- What the menu counts and the phone doesn't carry along.
create or replace function wf.crew_counts(employer uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object(
    'gear', (select count(*) from equipment e where e.employer = crew_counts.employer and status = 'in_use' and assigned_to = any ((select wf.selves())::uuid[])),
    'callbacks', (select count(*) from callbacks c
      where c.employer = crew_counts.employer and assigned_to = any ((select wf.selves())::uuid[]) and status not in ('resolved', 'closed')))
$$;

-- Nothing for whoever isn't on the warehouse's crew.
create or replace function wf.crew_warehouse(employer uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object('me', me, 'locations', case when me is null then '[]' else wh_my_locations() end) from my_warehouse_staff() me
$$;

create or replace function wf.crew_equipment(employer uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(e order by name, id), '[]') from equipment e where e.employer = crew_equipment.employer
$$;

-- With what they are covered by.
create or replace function wf.crew_callbacks(employer uuid, today date) returns jsonb language sql stable as $$
  with mine as (select * from callbacks c where c.employer = crew_callbacks.employer and assigned_to = any ((select wf.selves())::uuid[]))
  select jsonb_build_object(
    'callbacks', (select coalesce(jsonb_agg(m order by reported_on desc, id), '[]') from mine m),
    'warranties', (select coalesce(jsonb_agg(w), '[]') from (
      select id, item, coverage from warranties where id in (select warranty_id from mine)) w))
$$;

create or replace function wf.crew_orders(employer uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(o), '[]') from (
    select id, job_id, vendor, items, amount, status, created_at, site_received_at, receipt_path is not null as "hasSlip"
    from purchase_orders where created_by = any ((select wf.selves())::uuid[]) order by created_at desc limit 50) o
$$;

create or replace function wf.crew_extra_work(employer uuid, today date) returns jsonb language sql stable as $$
  -- How much is billed is worked out for these alone.
  select coalesce(jsonb_agg(o order by o.created_at desc), '[]') from (
    select id from crew_work_orders where created_by = any ((select wf.selves())::uuid[]) or from_office order by created_at desc limit 50) latest
  cross join lateral (
    select id, job_id, title, customer_name, line_items, status, created_at, from_office from crew_work_orders c where c.id = latest.id offset 0) o
$$;

-- The papers to sign, with who has got how far. A briefing of last season isn't signed any more.
create or replace function wf.crew_talks(employer uuid, today date) returns jsonb language sql stable as $$
  with latest as (
    select * from safety_items s where s.employer = crew_talks.employer and active order by created_at desc limit 100)
  select jsonb_build_object(
    'papers', (select coalesce(jsonb_agg(l order by created_at desc), '[]') from latest l),
    'acks', (select coalesce(jsonb_agg(a), '[]') from (
      select safety_item, worker, read_at, signed_at from safety_ack where safety_item in (select id from latest)) a))
$$;

create or replace function wf.crew_assessments(employer uuid, today date) returns jsonb language sql stable as $$
  with mine as (
    select id from jobs j where j.employer = crew_assessments.employer and active and id = any ((select wf.crew_jobs())::uuid[])),
  latest as (
    select * from flha where job_id in (select id from mine) or job_id is null and created_by = any ((select wf.selves())::uuid[]) order by created_at desc limit 80)
  select jsonb_build_object(
    'papers', (select coalesce(jsonb_agg(l order by created_at desc), '[]') from latest l),
    'acks', (select coalesce(jsonb_agg(a), '[]') from (
      select flha_id, worker, read_at, signed_at from flha_ack where flha_id in (select id from latest)) a))
$$;

create or replace function wf.active_led_jobs() returns uuid[] language sql stable as $$
  select array(select id from jobs where active and id = any ((select wf.led_jobs())::uuid[]))
$$;

-- Whether somebody can open the app: who has no login signs on paper.
create or replace function wf.uses_app(person uuid) returns boolean language sql stable security definer set search_path = public as $$
  select exists (select from auth.users where id = person)
$$;

-- Who works on the jobs that the person leads, and whose signatures they collect there: people sign under the record they sign in
-- with, and whoever has left never will.
create or replace function wf.crew_crews(employer uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object(
    'places', (select coalesce(jsonb_agg(c), '[]') from (
      select distinct job_id, signer as worker, wf.uses_app(signer) as signs from job_crew, wf.login_of(worker) signer
      where job_id = any (led) and wf.name_of_leaver(signer) is null) c),
    'people', (select coalesce(jsonb_agg(to_jsonb(m) || jsonb_build_object('id', wf.login_of(id))), '[]') from crew_members(led) m))
  from wf.active_led_jobs() led
$$;

-- What a lead looks after. Of the shifts at least those of this week, whose hours are added up.
create or replace function wf.crew_led(employer uuid, today date) returns jsonb language plpgsql stable as $$
declare
  led uuid[] := wf.active_led_jobs();
  workers uuid[] := array(select distinct worker from job_crew where job_id = any (led));
begin
  return jsonb_build_object(
    'places', (select coalesce(jsonb_agg(c), '[]') from (select job_id, worker from job_crew where job_id = any (led) order by id) c),
    'people', (select coalesce(jsonb_agg(m), '[]') from crew_members(led) m),
    'docs', (select coalesce(jsonb_agg(d), '[]') from (
      select id, job_id, kind, title, note, file_path, file_name from project_docs where job_id = any (led) order by created_at desc) d),
    'punchItems', (select coalesce(jsonb_agg(p), '[]') from (
      select id, job_id, title, status, done_at, reviewed_at from punch_items where job_id = any (led) order by created_at desc) p),
    'changes', (select coalesce(jsonb_agg(c), '[]') from (
      select id, job_id, title, status, work_stalled from change_orders where job_id = any (led) order by created_at desc) c),
    'logs', (select coalesce(jsonb_agg(l), '[]') from (
      select id, job_id, log_date, weather, work_done, material_delay, safety_incident, source
      from site_logs where job_id = any (led) order by log_date desc limit 80) l),
    'requests', (select coalesce(jsonb_agg(t order by created_at desc), '[]') from worker_tasks t
      where job_id = any (led) and status = 'triage' and origin = 'client'),
    'tasks', (select coalesce(jsonb_agg(t), '[]') from (
      select id, job_id, worker, title, priority, status, due_date, origin, created_at, done_at, completed_at, reviewed_at
      from worker_tasks where worker = any (workers) order by status = 'done', created_at desc limit 300) t),
    'shifts', (select coalesce(jsonb_agg(s), '[]') from (
      select id, worker, job_id, clock_in, clock_out, breaks, active_break_start, punched_until, approved, flagged_review, injured,
        hours_accurate, breaks_taken, note, task_notes, correction_notes, attested_at, unsigned_at, worker_added, in_lat, in_lng, geo_distance,
        geo_flag
      from time_entries where worker = any (workers) order by clock_in desc, id
      limit greatest(200, (select count(*) from time_entries where worker = any (workers) and clock_in >= today - 8))) s));
end $$;

-- What the office keeps with the person's jobs for the crew, the notes first, and what customers wrote when they asked for the work. A job's
-- own notes are the office's. The app shows nothing of what was done earlier.
create or replace function wf.crew_papers(employer uuid, today date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  own constant uuid[] := array(select id from private.jobs where id = any (wf.own_jobs())
    and (active or arrived_at > now() - interval '1 day' or id in (select job_id from wf.own_days()))
    and (work_done_at is null or work_done_at > now() - interval '4 days'));
begin
  return (select coalesce(jsonb_agg(jsonb_strip_nulls(to_jsonb(p) - 'created_at') order by file_path is not null, created_at desc), '[]') from (
    select job_id, title, note, file_name, file_path, created_at from project_docs where job_id = any (own)
    union all
    select j.id, j.customer_name, coalesce(r.message, m.details), null, null, coalesce(r.created_at, m.created_at)
    from private.jobs j left join quote_requests r on r.id = j.source_quote_id
    left join marketplace_connections c on c.id = j.source_connection_id left join marketplace_jobs m on m.id = c.job_id
    where j.id = any (own) and coalesce(r.message, m.details) <> '') p);
end $$;

create or replace function crew_views(p_parts text[], p_today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_object_agg(name, wf.part('crew_' || name, (select employer from profiles where id = auth.uid()), p_today)), '{}')
  from unnest('{tasks, papers, round, counts, payments, tickets, warehouse, equipment, callbacks, orders, extra_work, talks, assessments, crews, led}'::text[]) name
  where name = any (p_parts)
$$;
