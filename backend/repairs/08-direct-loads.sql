select wf.once('08-direct-loads', $once$
  -- What went straight to a job came in one load.
  select wf.repair(array(select id from purchase_order_lines where confirmed_at is not null and arrivals = '[]'), $$
    update purchase_order_lines set arrivals = jsonb_build_array(
      jsonb_build_object('at', confirmed_at, 'qty', confirmed_qty, 'cost', confirmed_unit_cost))
    where id = any ($1)
  $$);
$once$);
