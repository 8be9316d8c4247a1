select wf.once('13-warehouse-hours', $once$
  -- Nobody ended these in time, or at all. They counted in full; now they wait until the office says when the work was over.
  select wf.repair(array(select s.id from warehouse_shifts s left join private.profiles p on p.id = person_id
    where payroll_action is distinct from 'include' and (clock_out > clock_in + interval '16 hours'
      or clock_out = clock_in + interval '12 hours' and not p.active)), $$
    update warehouse_shifts set forgotten = true where id = any ($1)
  $$);
$once$);
