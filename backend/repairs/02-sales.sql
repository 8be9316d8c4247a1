select wf.once('02-sales', $once$
  -- Repeated invoices said a name only.
  select wf.repair(array(select id from recurring_invoices where customer_id is null and trim(customer_name) <> ''), $$
    update recurring_invoices r set customer_id = (
      select id from private.customers c where c.owner = r.owner and lower(name) = lower(trim(customer_name)) order by created_at limit 1)
    where id = any ($1)
  $$);

  -- What was left after a payment follows from the ledger.
  select wf.repair(array(select id from invoice_payments where balance_after is null), $$
    update invoice_payments p set invoice_amount = i.amount, balance_after = i.amount - (
      select sum(amount) from invoice_payments earlier where earlier.invoice_id = p.invoice_id and earlier.created_at <= p.created_at)
    from invoices i where i.id = p.invoice_id and p.id = any ($1)
  $$);

  -- Estimates that nobody was ever given a link to were called sent, too.
  select wf.repair(array(select id from estimates where status = 'sent' and sent_at is null and responded_at is null
    and not exists (select from document_shares where doc_id = estimates.id)), $$
    update estimates set status = 'draft' where id = any ($1)
  $$);

  -- What an invoice had taken off stood in its note alone.
  select wf.repair(array(select id from invoices
    where less_billed is null and customer_notes like '%Less deposit/progress already billed: -%'), $$
    update invoices set less_billed = coalesce(
      replace(substring(customer_notes from 'Less deposit/progress already billed: -[^\d\n]*([\d,]+\.\d\d)'), ',', '')::numeric, 0)
    where id = any ($1)
  $$);
$once$);
