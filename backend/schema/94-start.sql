-- What the consoles open with, each in one answer. Of what a business has by the thousand it holds sums and the first few,
-- never lists. All of it is read with the caller's own rights.

-- One part of such an answer. When it can't be read, it alone is missing.
create or replace function wf.part(name text, business uuid, today date) returns jsonb language plpgsql stable as $$
declare
  answer jsonb;
begin
  execute format('select wf.%I($1, $2)', name) into answer using business, today;
  return answer;
exception when others then
  raise warning '% could not be read: %', name, sqlerrm;
  return null;
end $$;

-- Two questions about the same invoices: what is asked of customers now (`open`: nobody has settled it), and what they still
-- owe to the cent, whatever the invoice says of itself. src/business/owed.ts answers alike.
create or replace function wf.start_invoices(business uuid, today date) returns jsonb language sql stable as $$
  with sent as (
    select id, number, customer_name, due_on, paid_on, status, amount, coalesce(amount_paid, 0) as received,
      coalesce(amount, 0) - coalesce(amount_paid, 0) as balance, status not in ('paid', 'void', 'cancelled') as open
    from invoices where owner = business and status <> 'draft'),
  late as (select * from sent where open and due_on < today)
  select jsonb_build_object(
    'outstanding', coalesce(sum(greatest(balance, 0)) filter (where open), 0),
    'unpaid', count(*) filter (where open),
    'paid_this_month', coalesce(sum(coalesce(nullif(received, 0), amount)) filter (where status = 'paid' and paid_on >= date_trunc('month', today)::date), 0),
    'owed', coalesce(sum(balance) filter (where balance > 0.005 and status not in ('void', 'cancelled')), 0),
    'owing', count(*) filter (where balance > 0.005 and status not in ('void', 'cancelled')),
    'received', coalesce(sum(received), 0),
    'late', (select count(*) from late),
    'first', (select coalesce(jsonb_agg(f), '[]') from (select number, customer_name, balance, due_on from late order by due_on, id limit 5) f))
  from sent
$$;

create or replace function wf.start_expenses(business uuid, today date) returns jsonb language sql stable as $$
  select to_jsonb(coalesce(sum(amount), 0)) from expenses where client_id = business and approved is distinct from false
$$;

create or replace function wf.start_reports(business uuid, today date) returns jsonb language sql stable as $$
  select to_jsonb(count(*)) from reports where owner = business
$$;

create or replace function wf.start_jobs(business uuid, today date) returns jsonb language sql stable as $$
  with due as (
    select id, name, customer_name, lead_worker, scheduled_start_time from jobs
    where employer = business and active and scheduled_date = today)
  select jsonb_build_object('count', count(*), 'unassigned', count(*) filter (where lead_worker is null), 'first', (
    select coalesce(jsonb_agg(f), '[]') from (
      select name, customer_name from due where lead_worker is null order by scheduled_start_time, id limit 5) f))
  from due
$$;

create or replace function wf.start_requests(business uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object('count', count(*), 'first', (
    select coalesce(jsonb_agg(f), '[]') from (
      select service, customer_name, created_at from quote_requests
      where owner = business and status = 'new' order by created_at, id limit 5) f))
  from quote_requests where owner = business and status = 'new'
$$;

create or replace function wf.start_estimates(business uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object('count', count(*), 'first', (
    select coalesce(jsonb_agg(f), '[]') from (
      select number, customer_name, issued_on from estimates
      where owner = business and status in ('sent', 'viewed') order by issued_on, id limit 5) f))
  from estimates where owner = business and status in ('sent', 'viewed')
$$;

create or replace function wf.start_working(business uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object('count', count(*), 'first', (
    select coalesce(jsonb_agg(f), '[]') from (
      select coalesce(nullif(p.full_name, ''), nullif(p.business, ''), 'Worker') as name, j.name as job
      from time_entries t left join profiles p on p.id = t.worker left join jobs j on j.id = t.job_id
      where t.employer = start_working.business and t.clock_out is null order by t.id limit 8) f))
  from time_entries where employer = business and clock_out is null
$$;

create or replace function wf.start_settings(business uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object('row', (select to_jsonb(s) from client_settings s where client_id = business))
$$;

-- How a business stands today. `p_today` is the day on the device that shows it.
create or replace function business_today(p_business uuid, p_today date) returns jsonb language sql stable as $$
  select jsonb_object_agg(name, wf.part('start_' || name, p_business, p_today))
  from unnest('{invoices, expenses, reports, jobs, requests, estimates, working}'::text[]) name
$$;

-- Who the caller is, and how the business stands that the console will most likely show. Without knowing the person
-- nobody can say whose business that is, so this part is never left out.
create or replace function console_start(p_today date) returns jsonb language plpgsql stable as $$
declare
  me uuid := auth.uid();
  shown uuid := wf.acting_business();
  firm_role text := my_agency_role();
  clients uuid[] := array(select client_id from agency_relationships where bookkeeper_id = me order by created_at);
begin
  if clients = '{}' and firm_role <> 'owner' then clients := array(select client_id from my_agency_clients()); end if;
  return jsonb_build_object(
    'profile', (select to_jsonb(p) from (
      select full_name, business, role, managed, employer, staff_role, active from profiles where id = me) p),
    'firm_role', firm_role,
    'clients', clients,
    'businesses', (select coalesce(jsonb_agg(a), '[]') from my_owner_accounts() a),
    'business', shown,
    'settings', wf.part('start_settings', shown, p_today),
    'today', business_today(shown, p_today));
end $$;

-- What the crew's app opens with, beside the person's hours. Employers, jobs and tickets of a person are few.
create or replace function wf.crew_profile(employer uuid, today date) returns jsonb language sql stable as $$
  select to_jsonb(p) from (
    select full_name, role, p.employer, active, trade, level, pay_rate, is_lead, supervisor, is_apprentice, is_journeyman, is_master,
      cert_no, cert_expiry, pay_type, salary_amount, salary_basis, pay_cadence, earlier_pay, hire_date
    from profiles p where id = auth.uid()) p
$$;

create or replace function wf.crew_tickets(employer uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(t), '[]') from (
    select type, is_verified, expiry_date from specialist_endorsements where profile_id = auth.uid()) t
$$;

create or replace function wf.crew_jobs(employer uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(j order by created_at), '[]') from (
    select id, name, customer_name, address, lat, lng, geofence_radius_m, assigned_to, lead_worker, phase, scheduled_date,
      scheduled_start_time, scheduled_end_time, schedule_ack_at, schedule_ack_by, required_specialties, en_route_at,
      en_route_eta_min, arrived_at, work_done_at, client_confirmed_at, report, report_at, photo_before, photo_after, visit_no, created_at,
      id = any ((select wf.led_jobs())::uuid[]) as led
    from jobs j where j.employer = crew_jobs.employer and active) j
$$;

create or replace function wf.crew_on_jobs(employer uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(job_id), '[]') from job_crew where worker = auth.uid()
$$;

create or replace function wf.crew_settings(employer uuid, today date) returns jsonb language sql stable as $$
  select my_employer_settings()
$$;

create or replace function crew_start() returns jsonb language sql stable as $$
  select jsonb_object_agg(name, wf.part('crew_' || name, (select employer from profiles where id = auth.uid()), null))
  from unnest('{profile, tickets, jobs, on_jobs, settings}'::text[]) name
$$;
