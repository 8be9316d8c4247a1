select wf.once('08-customers', $once$
  -- Claims and work orders said a name alone. The one customer whom it means is theirs from now on, whatever they are called next.
  select wf.repair(array(select id from warranties where customer_id is null and customer_name <> ''), $$
    update warranties set customer_name = customer_name where id = any ($1)
  $$);
  select wf.repair(array(select id from callbacks where customer_id is null and customer_name <> ''), $$
    update callbacks set customer_name = customer_name where id = any ($1)
  $$);
  select wf.repair(array(select id from work_orders where customer_id is null and customer_name <> ''), $$
    update work_orders set customer_name = customer_name where id = any ($1)
  $$);
$once$);
