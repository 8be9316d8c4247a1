-- The book of what was billed: one row says that an invoice asks for a record, or for a part of it. It is the only thing that is stored
-- about that: what was agreed, what is billed and what is left is worked out from here (325-agreements.sql).
create table if not exists billed_items (
  -- none where somebody has only said that something is billed
  invoice_id uuid,
  owner uuid not null references private.profiles on delete cascade,
  -- A job is billed whole when it is a one-time visit, and a project by its draws. A visit is one day of a plan. An estimate is billed by
  -- deposits before there is any work, and whole by the invoice that it is converted to.
  kind text not null check (kind in ('shift', 'expense', 'order_line', 'job', 'visit', 'change_order', 'draw',
    'deposit', 'estimate', 'callback')),
  record uuid not null,
  -- which line of a work order
  line text not null default '',
  -- what the work is worth that the invoice asks for, always without taxes
  amount numeric not null default 0,
  -- not while the invoice is void
  stands boolean not null default true,
  -- The job, estimate, plan or change order whose price the row counts to; none for what was billed on top of everything agreed.
  work uuid,
  -- Money that was asked for ahead of the work, with taxes. An invoice of the work takes it off, and has it below 0 here.
  ahead numeric not null default 0,
  -- what of the amount is charged with the first tax, and with the second
  gst numeric not null default 0,
  pst numeric not null default 0,
  foreign key (invoice_id, owner) references invoices (id, owner) on delete cascade
);
create unique index if not exists billed_items_invoice on billed_items (invoice_id, kind, record, line);
create index if not exists billed_items_record on billed_items (record, kind);
create index if not exists billed_items_work on billed_items (work) where stands;
create index if not exists billed_items_owner on billed_items (owner);
-- What is billed whole stands on one invoice.
create unique index if not exists billed_items_once on billed_items (kind, record, line)
  where stands and kind not in ('deposit', 'draw', 'change_order');

select wf.name_steps('follow_billing');
create or replace trigger after_10_follow_billing after insert on billed_items referencing new table as changed
  for each statement execute function wf.follow_billing();
create or replace trigger after_20_follow_change after update on billed_items referencing new table as changed
  for each statement execute function wf.follow_billing();
create or replace trigger after_30_follow_freed after delete on billed_items referencing old table as changed
  for each statement execute function wf.follow_billing();

alter table billed_items enable row level security;
create policy "Who sees money reads what was billed" on billed_items for select using (owner = any ((select wf.businesses('books'))::uuid[]));
revoke insert, update, delete on billed_items from anon, authenticated;

-- `lines` are those of the invoice that ask for it. What is billed whole a second time, on purpose, is another part of it.
create or replace function wf.bill(invoice invoices, kind text, record uuid, amount numeric, work uuid default null, ahead numeric default 0,
  lines jsonb default '[]')
returns void language sql security definer set search_path = public as $$
  insert into billed_items (invoice_id, owner, kind, record, amount, work, ahead, gst, pst)
  select invoice.id, invoice.owner, case when kind in ('job', 'estimate') and exists (
      select from billed_items b where (b.kind, b.record) = (bill.kind, bill.record) and stands) then 'draw' else kind end,
    record, round(coalesce(bill.amount, 0), 2), work, ahead,
    coalesce(sum(coalesce(line.amount, rate)) filter (where gst), 0), coalesce(sum(coalesce(line.amount, rate)) filter (where pst), 0)
  from jsonb_to_recordset(lines) as line (rate numeric, amount numeric, gst boolean, pst boolean)
$$;

-- Whether a record of a kind that is billed whole is billed, and on which invoice. Whoever is about to bill one holds its row first and asks in
-- the next statement, which then knows what somebody else has billed meanwhile.
create or replace function wf.is_billed(kind text, record uuid) returns boolean language plpgsql stable security definer set search_path = public as $$
begin
  return exists (select from billed_items b where (b.kind, b.record) = (is_billed.kind, is_billed.record) and stands);
end $$;
create or replace function wf.billed_on(kind text, record uuid) returns uuid language plpgsql stable security definer set search_path = public as $$
begin
  return (select invoice_id from billed_items b where (b.kind, b.record) = (billed_on.kind, billed_on.record) and stands);
end $$;
create or replace function told.billed(expense expenses) returns boolean language sql stable as $$ select wf.is_billed('expense', expense.id) $$;
create or replace function told.billed_invoice(expense expenses) returns uuid language sql stable as $$ select wf.billed_on('expense', expense.id) $$;

revoke execute on function wf.bill from public, anon, authenticated;
