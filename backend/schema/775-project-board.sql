-- Everything that the board and the list of projects are drawn from, in one answer: a contractor has hundreds of them. Who may not
-- read a part gets none of it.
create or replace function list_projects(p_employer uuid) returns json language sql stable as $$
  with project as materialized (
    select id, name, address, active, lat, lng, lead_worker, phase, progress, contract_value, customer_id, customer_name,
      warranty_start, warranty_months, closed, required_specialties, progress_token, budget_hours, status, created_at,
      target_completion_date, notes
    from jobs where employer = p_employer and wf.is_project(visit_no, status))
  select json_build_object(
    'jobs', (select coalesce(json_agg(p order by created_at, id), '[]') from project p),
    'people', (select coalesce(json_agg(p order by active desc, full_name, id), '[]') from (
      select id, full_name, business, email, active, trade, bill_rate, is_journeyman, is_master, is_apprentice, mentor_id
      from profiles where employer = p_employer) p),
    'crew', (select coalesce(json_agg(c), '[]') from (select id, job_id, worker from job_crew where employer = p_employer order by id) c),
    'tickets', (select coalesce(json_agg(t), '[]') from (
      select profile_id, type, is_verified, expiry_date from specialist_endorsements where employer_id = p_employer) t),
    'work', (select coalesce(json_agg(w), '[]') from wf.job_work(p_employer) w where job_id in (select id from project)),
    'clocked', (select coalesce(json_agg(t), '[]') from (
      select distinct job_id, clock_in from time_entries
      where employer = p_employer and clock_in > now() - interval '2 days' and job_id is not null) t),
    'logs', (select coalesce(json_agg(l), '[]') from (
      select distinct job_id, log_date from site_logs where employer = p_employer and log_date >= current_date - 1) l),
    'assessments', (select coalesce(json_agg(a), '[]') from (
      select job_id, assessment_date as day, created_at from flha
      where employer = p_employer and (assessment_date >= current_date - 1 or created_at > now() - interval '2 days')) a),
    'talks', (select coalesce(json_agg(i), '[]') from (
      select job_id, topic_date as day, created_at from safety_items
      where employer = p_employer and active and (topic_date >= current_date - 1 or created_at > now() - interval '2 days')) i),
    'punch', (select coalesce(json_agg(p), '[]') from (
      select job_id, count(*) as n from punch_items where employer = p_employer and status <> 'done' group by job_id) p),
    'permits', (select coalesce(json_agg(p), '[]') from (
      select job_id, min(expiry_date) as expiry_date from permits
      where employer = p_employer and status <> 'closed' and job_id is not null and expiry_date is not null group by job_id) p),
    'stalled', (select coalesce(json_agg(c), '[]') from (
      select job_id, count(*) as n from change_orders
      where employer = p_employer and work_stalled and status not in ('approved', 'rejected', 'invoiced') and job_id is not null
      group by job_id) c),
    'work_orders', (select coalesce(json_agg(w), '[]') from (
      select job_id, open.status, told.line_items(o) as line_items, created_at
      from wf.open_orders(p_employer) open join work_orders o using (id) where job_id is not null order by created_at) w),
    'materials', (select coalesce(json_agg(o), '[]') from (
      select job_id, count(*) as n, min(created_at) as oldest from purchase_orders
      where employer = p_employer and status = 'pending_office' and job_id is not null group by job_id) o),
    'tasks', (select coalesce(json_agg(t), '[]') from (
      select job_id, priority, due_date from worker_tasks
      where employer = p_employer and status not in ('done', 'triage') and job_id is not null
        and (priority = 'critical' or due_date <= current_date)) t),
    'billed', (select coalesce(json_agg(b), '[]') from (
      select c.job as job_id, coalesce(sum(s.amount), 0) as amount, coalesce(sum(s.collected), 0) as collected, c.to_draw, c.unbilled, c.drawn
      from wf.contracts(array(select id from project)) c left join wf.job_sales(p_employer) s on s.job_id = c.job
      where wf.may(p_employer, 'books') group by c.job, c.to_draw, c.unbilled, c.drawn) b))
$$;
