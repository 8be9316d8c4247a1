select wf.once('05-service-and-stock', $once$
  select wf.repair(array(select id from private.service_schedules where start_date is null), $$
    update private.service_schedules set start_date = created_at::date where id = any ($1)
  $$);

  -- Tasks from before they knew their visits.
  select wf.repair(array(select id from worker_tasks where origin = 'service' and schedule_id is null and status <> 'done' and due_date is not null), $$
    update worker_tasks t set schedule_id = visit.plan, visit_date = t.due_date
    from (select distinct on (s.id, due_date) t.id, s.id as plan
      from worker_tasks t join private.service_schedules s on s.employer = t.employer and wf.visit_task(s) = t.title
      where t.id = any ($1) and not exists (select from worker_tasks known where known.schedule_id = s.id and known.visit_date = t.due_date)
      order by s.id, due_date, t.created_at) visit
    where t.id = visit.id
  $$);

  -- Extra work on a visit makes a project of it.
  select wf.repair(array(select id from private.jobs where not wf.is_project(visit_no, status)
    and (phase is not null or progress > 0 or id in (select job_id from private.change_orders))), $$
    update private.jobs set status = 'Active' where id = any ($1)
  $$);

  -- Goods that were used before anybody knew their cost, and never got one since.
  select wf.repair(array(select id from stock_movements where job_id is not null and unit_cost is null), $$
    update stock_movements s set unit_cost = m.avg_cost from private.materials m
    where m.id = s.material_id and m.avg_cost is not null and s.id = any ($1)
  $$);
$once$);
