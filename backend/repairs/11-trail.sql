select wf.once('11-trail', $once$
  -- What the platform's people did to the records of a business stood in their own trail, where the business didn't see it.
  select wf.repair(array(select id from admin_audit where wf.runs_platform(actor_role) and owner = actor
    and wf.business_of_record(target_type, target_id) <> owner), $$
    update admin_audit set owner = wf.business_of_record(target_type, target_id) where id = any ($1)
  $$);
$once$);
