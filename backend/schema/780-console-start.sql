-- What the office's console opens with, in one answer. Of what a business has by the thousand it holds sums and the first few,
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

create or replace function wf.start_invoices(business uuid, today date) returns jsonb language sql stable as $$
  with unsettled as (select * from wf.unsettled where owner = business),
  late as (select * from unsettled where open and due_on < today and balance > 0.005)
  select jsonb_build_object(
    'outstanding', coalesce(sum(greatest(balance, 0)) filter (where open), 0),
    'unpaid', count(*) filter (where open),
    'paid_this_month', wf.settled_since(business, date_trunc('month', today)::date) -> 'total',
    'owed', coalesce(sum(balance) filter (where balance > 0.005), 0),
    'owing', count(*) filter (where balance > 0.005),
    'received', wf.collected(business) + wf.sold_on_the_spot(business),
    'late', (select count(*) from late),
    'first', (select coalesce(jsonb_agg(f), '[]') from (select number, customer_name, balance, due_on from late order by due_on, id limit 5) f))
  from unsettled
$$;

create or replace function wf.start_expenses(business uuid, today date) returns jsonb language sql stable as $$
  select to_jsonb(coalesce(sum(amount), 0)) from expenses where client_id = business and approved is distinct from false
$$;

-- The numbers beside them in the menu.
create or replace function wf.start_papers(business uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object(
    'invoices', (select count(*) from invoices where owner = business and status <> 'paid'),
    'estimates', (select count(*) from estimates where owner = business and status = 'sent'))
$$;

create or replace function wf.start_reports(business uuid, today date) returns jsonb language sql stable as $$
  select to_jsonb(count(*)) from reports where owner = business
$$;

-- Somebody still has to be found for a stop whose crew member has left the team.
create or replace function wf.start_jobs(business uuid, today date) returns jsonb language sql stable as $$
  with due as materialized (
    select stop.*, not done and (worker is null or exists (select from profiles p where p.id = worker and not p.active)) as unassigned
    from wf.stops_on(business, today) stop)
  select jsonb_build_object('count', count(*), 'unassigned', count(*) filter (where unassigned), 'first', (
    select coalesce(jsonb_agg(f), '[]') from (
      select name, customer_name from due where unassigned order by starts, id limit 5) f))
  from due
$$;

create or replace function wf.start_requests(business uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object('count', count(*), 'first', (
    select coalesce(jsonb_agg(f), '[]') from (
      select service, customer_name, created_at from quote_requests
      where owner = business and status = 'new' order by created_at, id limit 5) f))
  from quote_requests where owner = business and status = 'new'
$$;

-- Estimates whose customers may still be written to.
create or replace function wf.start_estimates(business uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_object('count', count(*), 'first', (
    select coalesce(jsonb_agg(f), '[]') from (
      select id, number, customer_name, issued_on from estimates
      where owner = business and wf.estimate_state(status, valid_until, today) = 'sent' order by issued_on, id limit 5) f))
  from estimates where owner = business and wf.estimate_state(status, valid_until, today) = 'sent'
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
  from unnest('{invoices, expenses, papers, reports, jobs, requests, estimates, working, steps}'::text[]) name
$$;

-- What a business sold and spent: in all, in each of the last twelve months, and what for above all.
create or replace function sales_and_expenses(p_business uuid, p_today date) returns jsonb language sql stable as $$
  with sold as (
    select date_trunc('month', day::timestamp) as month, sum(amount) as amount, sum(received) as received from (
      select issued_on as day, case when status not in ('void', 'cancelled') then amount end as amount, amount_paid as received
      from invoices where owner = p_business
      union all
      select received_on, amount, amount from sales_receipts where owner = p_business and source_invoice_id is null) sales
    group by 1),
  spent as (
    select date_trunc('month', spent_on::timestamp) as month, sum(amount) as amount,
      coalesce(nullif(btrim(category, e' \t\r\n'), ''), 'Uncategorized') as name
    from expenses where client_id = p_business and approved is distinct from false group by 1, 3)
  select jsonb_build_object(
    'sales', (select coalesce(sum(amount), 0) from sold),
    'receipts', (select coalesce(sum(received), 0) from sold),
    'expenses', (select coalesce(sum(amount), 0) from spent),
    'months', (
      select jsonb_agg(jsonb_build_object('month', to_char(m, 'YYYY-MM'),
        'sales', coalesce((select amount from sold where month = m), 0),
        'expenses', coalesce((select sum(amount) from spent where month = m), 0)) order by m)
      from generate_series(date_trunc('month', p_today::timestamp) - interval '11 months', p_today, interval '1 month') m),
    'categories', (select coalesce(jsonb_agg(c), '[]') from (
      select name, sum(amount) as amount from spent group by name order by amount desc, name limit 8) c))
$$;

-- The jobs under way whose hours have a budget.
create or replace function budgeted_jobs(p_employer uuid) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(j), '[]') from (
    select id, name, budget_hours, budget_by_code from jobs
    where employer = p_employer and active and (budget_hours > 0 or budget_by_code <> '{}') order by id) j
$$;

-- Who the caller is, and how the business stands that the console will most likely show. Without knowing the person
-- nobody can say whose business that is, so this part is never left out.
create or replace function console_start(p_today date) returns jsonb language plpgsql stable as $$
declare
  me uuid := auth.uid();
  shown uuid := wf.acting_business();
  firm_role text := my_agency_role();
  clients uuid[] := array(select client_id from (
    select client_id, created_at from agency_relationships where bookkeeper_id = me
    union select client_id, created_at from wf.clients()) kept
    group by client_id order by min(created_at), client_id);
begin
  return jsonb_build_object(
    'profile', (select to_jsonb(p) from (
      select full_name, business, role, managed, employer, staff_role, active from profiles where id = me) p),
    'firm_role', firm_role,
    'clients', clients,
    'businesses', (select coalesce(jsonb_agg(a), '[]') from my_owner_accounts() a),
    'business', coalesce(shown, wf.asked_business()),
    'only_looks', not wf.may(shown, 'work'),
    'manages', wf.may(shown, 'manage'),
    'settings', wf.part('start_settings', shown, p_today),
    'today', business_today(shown, p_today));
end $$;
