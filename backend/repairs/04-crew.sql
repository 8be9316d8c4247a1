select wf.once('04-crew', $once$
  -- Breaks that can't be read as times count as none.
  select wf.repair(array(select id from time_entries where not wf.are_breaks(breaks)), $$
    update time_entries set breaks = case when jsonb_typeof(breaks) = 'array' then (
      select jsonb_agg(case when wf.are_breaks(jsonb_build_array(b)) then b else '{}' end) from jsonb_array_elements(breaks) b) else '[]' end
    where id = any ($1)
  $$);

  -- Whoever was archived before that ended their shift can't clock out any more.
  select wf.repair(array(select t.id from time_entries t join private.profiles p on p.id = worker where not p.active and clock_out is null), $$
    update time_entries t set clock_out = least(now(), wf.end_of(t)), flagged_review = true where id = any ($1)
  $$);
  select wf.repair(array(select s.id from warehouse_shifts s join private.profiles p on p.id = person_id
    where not p.active and clock_out is null), $$
    update warehouse_shifts set clock_out = least(now(), clock_in + interval '12 hours') where id = any ($1)
  $$);

  -- Who had a login already when the office kept another record of them takes its work along.
  select wf.repair(array(select id from private.profiles p where managed and email is not null
    and (exists (select from job_crew where worker = p.id) or exists (select from worker_tasks where worker = p.id))), $$
    update private.profiles set email = email where id = any ($1) and wf.login_of(id) <> id
  $$);

  -- Of the receipts approved earlier nobody knows which came with the pay.
  select wf.repair(array(select e.id from expenses e join private.profiles p
    on p.id = created_by and p.employer = client_id and p.role = 'worker' where paid_by is null and not approved), $$
    update expenses set paid_by = created_by where id = any ($1)
  $$);
$once$);
