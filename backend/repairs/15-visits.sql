-- Whether a visit is billed stands in the book alone. Earlier releases marked many without saying on which invoice.
select wf.once('15-visits', $once$
  insert into billed_items (owner, kind, record)
  select employer, 'visit', id from service_visits v
  where (to_jsonb(v) ->> 'invoiced')::boolean and not exists (select from billed_items where kind = 'visit' and record = v.id and stands);
  alter table service_visits drop column if exists invoiced cascade;
$once$);
