select wf.once('13-former-names', $once$
  -- Of customers who were deleted before, the trail of their business knows the name. Where another record had it at the time, the same
  -- customer had been entered twice, as a rule: the name goes on to mean whoever is left.
  insert into private.former_names (owner, name, customer, until)
  select tenant_id, called, gen_random_uuid(), max(l.created_at)
  from tenant_activity_log l join private.profiles p on p.id = tenant_id, wf.as_sought(substring(description from '^Customer (.+) deleted$')) called
  where module = 'customers' and called is not null and not exists (
    select from private.customers c where c.owner = tenant_id and wf.as_sought(c.name) = called and c.created_at < l.created_at)
  group by tenant_id, called;
$once$);
