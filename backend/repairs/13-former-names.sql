select wf.once('13-former-names', $once$
  -- Of customers who were deleted before, the trail of their business knows the name.
  insert into private.former_names (owner, name, customer, until)
  select tenant_id, name, gen_random_uuid(), max(l.created_at)
  from tenant_activity_log l join private.profiles p on p.id = tenant_id, wf.as_sought(substring(description from '^Customer (.+) deleted$')) name
  where module = 'customers' and name is not null group by tenant_id, name;
$once$);
