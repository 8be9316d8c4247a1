select wf.once('09-answers', $once$
  -- What a customer answered stood in the status alone, until the estimate was billed.
  select wf.repair(array(select id from estimates
    where status in ('accepted', 'declined') or status = 'invoiced' and (responded_at is not null or response_name <> '')), $$
    update estimates e set response = case when status <> 'invoiced' then status
      when responded_at is null or response_amount = wf.agreed_price(e) then 'accepted' when response_amount is null then 'declined' end
    where id = any ($1)
  $$);
$once$);
