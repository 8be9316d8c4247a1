select wf.once('10-notices', $once$
  -- The office has its tasks elsewhere than the crew, and who keeps several businesses was led to another than their own.
  select wf.repair(array(select n.id from notifications n join private.profiles p on p.id = recipient
    where link like 'view-%' and link not like 'view-messages%' and (p.role = 'client' and p.employer is null or link = 'view-tasks' and p.role = 'staff')), $$
    update notifications set link = wf.link_to(recipient, coalesce(employer, p.id), replace(link, 'view-tasks', 'view-team-tasks'))
    from private.profiles p where p.id = recipient and notifications.id = any ($1)
  $$);
$once$);
