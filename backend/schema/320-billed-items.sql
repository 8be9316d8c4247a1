-- The book of what was billed: one row says that an invoice asks for a record, or for a part of it. It is the only thing that is stored
-- about that: what is left is worked out from here (325-agreements.sql).
create table if not exists billed_items (
  -- none where somebody has only said that something is billed
  invoice_id uuid,
  owner uuid not null references private.profiles on delete cascade,
  -- A `job` is a visit on its own invoice, a `part` what somebody writes by hand for one, a `draw` what was done of a project. A `visit` is
  -- one day of a plan. A `deposit` is money for the work of an estimate, and no price.
  kind text not null check (kind in ('shift', 'expense', 'order_line', 'job', 'part', 'draw', 'visit', 'change_order',
    'deposit', 'estimate', 'callback', 'drive')),
  record uuid not null,
  -- which line of a work order
  line text not null default '',
  -- what the work is worth that the invoice asks for, always without taxes
  amount numeric not null default 0,
  -- The estimate that this carries out, and the taxes that come with the amount by its terms.
  estimate uuid,
  gst numeric not null default 0,
  pst numeric not null default 0,
  -- Money that was asked for ahead of the work, with taxes, and below 0 where an invoice takes it off.
  ahead numeric not null default 0,
  -- not while the invoice is void
  stands boolean not null default true,
  foreign key (invoice_id, owner) references invoices (id, owner) on delete cascade
);
create unique index if not exists billed_items_invoice on billed_items (invoice_id, kind, record, line);
create index if not exists billed_items_record on billed_items (record, kind);
create index if not exists billed_items_estimate on billed_items (estimate) where stands;
create index if not exists billed_items_owner on billed_items (owner);
-- What is billed whole stands on one invoice.
create unique index if not exists billed_items_once on billed_items (kind, record, line)
  where stands and kind in ('shift', 'expense', 'order_line', 'visit', 'callback', 'drive');

select wf.name_steps('follow_billing');
-- Whether an estimate counts as invoiced follows from the book.
create or replace trigger after_10_follow_billing after insert on billed_items referencing new table as changed
  for each statement execute function wf.follow_billing();
-- A changed item may leave its estimate something to bill, or nothing.
create or replace trigger after_20_follow_change after update on billed_items referencing new table as changed
  for each statement execute function wf.follow_billing();
-- What is free again is still to be billed.
create or replace trigger after_30_follow_freed after delete on billed_items referencing old table as changed
  for each statement execute function wf.follow_billing();

alter table billed_items enable row level security;
create policy "Who sees money reads what was billed" on billed_items for select using (owner = any ((select wf.businesses('books'))::uuid[]));
revoke insert, update, delete on billed_items from anon, authenticated;

create or replace function wf.bill(invoice invoices, kind text, record uuid, amount numeric, estimate uuid default null, gst numeric default 0,
  pst numeric default 0, ahead numeric default 0)
returns void language sql security definer set search_path = public as $$
  insert into billed_items (invoice_id, owner, kind, record, amount, estimate, gst, pst, ahead, stands)
  values (invoice.id, invoice.owner, kind, record, round(bill.amount, 2), bill.estimate, coalesce(bill.gst, 0), coalesce(bill.pst, 0), bill.ahead,
    invoice.status not in ('void', 'cancelled'))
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
