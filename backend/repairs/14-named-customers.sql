select wf.once('14-named-customers', $once$
  -- Work said its customer's name alone, which is nobody's any more once they are renamed.
  select wf.repair(array(select id from private.jobs where customer_id is null and customer_name <> ''), $$
    update private.jobs set customer_id = wf.customer_meant(employer, customer_name, created_at) where id = any ($1)
  $$);
  select wf.repair(array(select id from private.service_schedules where customer_id is null and customer_name <> ''), $$
    update private.service_schedules set customer_id = wf.customer_meant(employer, customer_name, created_at) where id = any ($1)
  $$);
  select wf.repair(array(select id from warranties where customer_id is null and customer_name <> ''), $$
    update warranties set customer_id = wf.customer_meant(employer, customer_name, created_at) where id = any ($1)
  $$);
  select wf.repair(array(select id from callbacks where customer_id is null and customer_name <> ''), $$
    update callbacks set customer_id = wf.customer_meant(employer, customer_name, reported_on) where id = any ($1)
  $$);
  select wf.repair(array(select id from work_orders where customer_id is null and customer_name <> ''), $$
    update work_orders set customer_id = wf.customer_meant(employer, customer_name, created_at) where id = any ($1)
  $$);
$once$);
