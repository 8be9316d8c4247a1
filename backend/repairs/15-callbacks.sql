-- Whether a callback is billed stands in the book alone.
select wf.once('15-callbacks', $once$
  insert into billed_items (invoice_id, owner, kind, record)
  select i.id, employer, 'callback', c.id from callbacks c join invoices i on i.id = (to_jsonb(c) ->> 'invoice_id')::uuid and owner = employer
  where i.status not in ('void', 'cancelled') and not exists (select from billed_items where kind = 'callback' and record = c.id and stands);
  alter table callbacks drop column if exists invoice_id cascade;
$once$);
