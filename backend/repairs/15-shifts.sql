-- Whether a shift is billed stands in the book alone, as with expenses.
select wf.once('15-shifts', $once$
  alter table time_entries add column if not exists billed boolean;
  insert into billed_items (owner, kind, record)
  select employer, 'shift', id from time_entries t
  where billed and employer is not null and not exists (select from billed_items b where b.kind = 'shift' and b.record = t.id and b.stands);
  alter table time_entries drop column billed cascade, drop column if exists billed_invoice cascade;
$once$);
