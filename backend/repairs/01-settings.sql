select wf.once('01-settings', $once$
  select wf.repair(array(select client_id from client_settings where time_zone is null), $$
    update client_settings set time_zone = wf.zone_at(country, province)
    where client_id = any ($1) and wf.zone_at(country, province) is not null
  $$);

  -- Some took an address that passes mail on for their contact address, and nobody received what came there.
  select wf.repair(array(select client_id from client_settings where wf.alias_domain() is null), $$
    update client_settings set contact_email = null where client_id = any ($1) and contact_email in (select alias from wf.mail_aliases)
  $$);

  -- Every business can refer others.
  select wf.repair(array(select client_id from client_settings where referral_code is null), $$
    update client_settings set referral_code = wf.new_referral_code() where client_id = any ($1)
  $$);
$once$);
