select wf.once('06-partners', $once$
  -- Businesses that a channel brought before it was noted under their own id.
  select wf.repair(array(select client_id from acquisition_ledger where channel in ('affiliate', 'client_referral', 'homeowner_stage1')
    group by client_id having count(*) = 1), $$
    update acquisition_ledger set id = client_id
    where client_id = any ($1) and channel in ('affiliate', 'client_referral', 'homeowner_stage1') and id <> client_id
  $$);

  select wf.repair(array(select id from cohort_targets where client_id is null), $$
    update cohort_targets t set client_id = (
      select id from private.profiles p where lower(p.email) = lower(t.email) and role = 'client' order by created_at limit 1)
    where id = any ($1)
  $$);
$once$);
