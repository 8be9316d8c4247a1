-- Whether an expense is billed stands in the book alone. What a release before it called billed, and not on which invoice, stays so.
select wf.once('15-expenses', $once$
  alter table expenses add column if not exists billed boolean;
  insert into billed_items (owner, kind, record)
  select client_id, 'expense', id from expenses e
  where billed and not exists (select from billed_items b where b.kind = 'expense' and b.record = e.id and b.stands);
  alter table expenses drop column billed cascade, drop column if exists billed_invoice cascade;
$once$);
