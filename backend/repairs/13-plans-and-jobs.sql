select wf.once('13-plans-and-jobs', $once$
  -- Plans and jobs, too, said a name alone, which is no customer's any more once that one is renamed.
  select wf.repair(array(select id from private.service_schedules where customer_id is null and customer_name <> ''), $$
    update private.service_schedules set customer_name = customer_name where id = any ($1)
  $$);
  select wf.repair(array(select id from private.jobs where customer_id is null and customer_name <> ''), $$
    update private.jobs set customer_name = customer_name where id = any ($1)
  $$);
$once$);
