-- How a business is doing, on one screen: a few sums of all that there ever was, however much that is.

-- The four jobs that brought most, and after them the one that lost most.
create or replace function wf.best_and_worst_jobs(business uuid) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(jsonb_build_object('name', name, 'margin', margin) order by place), '[]') from (
    select name, margin, row_number() over (order by margin desc, name) as place, count(*) over () as jobs
    from wf.job_results(business) cross join lateral (select invoiced - labour - materials as margin) own
    where invoiced > 0 or margin <> 0) listed
  where place <= 4 or place = jobs and margin < 0
$$;

-- Hours and what they cost follow from the rules of payroll, which the page knows: it gets the shifts that began since a moment or still run.
create or replace function command_center(p_owner uuid, p_today date, p_since timestamptz) returns jsonb language plpgsql stable as $$
declare
  this_month constant date := date_trunc('month', p_today);
begin
  perform wf.require(p_owner, 'books');
  return (
    with shifts as materialized (
      select t.worker, t.worked_as, j.name as job, t.clock_in, t.clock_out, t.breaks, t.geo_flag, t.approved, t.worker_added
      from time_entries t left join jobs j on j.id = t.job_id
      where t.employer = p_owner and (t.clock_out is null or t.clock_in >= p_since) order by t.clock_in, t.id)
    select jsonb_build_object(
      'collected', (select coalesce(jsonb_object_agg(month, total), '{}') from (
        select to_char(received_on, 'YYYY-MM') as month, sum(amount) as total from wf.came_in(p_owner)
        where received_on >= this_month - interval '5 months' group by 1) m),
      'spent', (select coalesce(jsonb_object_agg(month, total), '{}') from (
        select to_char(spent_on, 'YYYY-MM') as month, sum(amount) as total from expenses
        where client_id = p_owner and approved is distinct from false and spent_on >= this_month - interval '1 month' group by 1) m),
      'owed', (select jsonb_build_object('total', coalesce(sum(balance), 0), 'late', coalesce(sum(balance) filter (where due_on < p_today), 0),
        'late_count', count(*) filter (where due_on < p_today)) from wf.unsettled where owner = p_owner and open and balance > 0),
      'quotes', (select jsonb_build_object('total', coalesce(sum(wf.agreed_price(e)), 0), 'count', count(*)) from estimates e where owner = p_owner and status = 'sent'),
      'jobs', wf.best_and_worst_jobs(p_owner),
      'shifts', (select coalesce(jsonb_agg(s), '[]') from shifts s),
      'people', (select coalesce(jsonb_agg(p), '[]') from (
        select id, full_name, business, managed, pay_type, pay_rate, salary_amount, salary_basis, earlier_pay, other_pay
        from profiles where employer = p_owner and id in (select worker from shifts)) p)));
end $$;
