-- What a business spends. A receipt from the field waits with `approved` false and counts nowhere until the office agrees.
create table if not exists expenses (
  id uuid primary key default gen_random_uuid(),
  client_id uuid not null references private.profiles on delete cascade,
  vendor text,
  category text,
  amount numeric not null default 0,
  tax_amount numeric default 0,
  spent_on date not null,
  note text,
  approved boolean default true,
  job_id uuid,
  receipt_path text,
  receipt_data text,
  billable boolean default false,
  customer_id uuid references private.customers on delete set null,
  customer_name text,
  -- the order whose cost this is; one expense an order
  purchase_order_id uuid unique,
  created_by uuid,
  created_at timestamptz not null default now(),
  edited_by uuid,
  edited_at timestamptz
);
create index if not exists expenses_newest on expenses (client_id, spent_on desc);
create index if not exists expenses_creator on expenses (created_by, created_at desc);
create index if not exists expenses_job on expenses (job_id);
create index if not exists expenses_customer on expenses (customer_id);

alter table expenses enable row level security;
drop policy if exists "Who sees money reads expenses" on expenses;
create policy "Who sees money reads expenses" on expenses for select using (client_id = any ((select wf.businesses('books'))::uuid[]));
drop policy if exists "Who keeps the books writes expenses" on expenses;
create policy "Who keeps the books writes expenses" on expenses using (client_id = any ((select wf.businesses('money'))::uuid[]));
drop policy if exists "The office sees what its orders cost" on expenses;
create policy "The office sees what its orders cost" on expenses for select
  using (purchase_order_id is not null and client_id = any ((select wf.businesses('read'))::uuid[]));
drop policy if exists "The crew sees its receipts" on expenses;
create policy "The crew sees its receipts" on expenses for select
  using (created_by = (select wf.person()) and client_id = (select wf.crew_of()));
drop policy if exists "The crew hands in receipts" on expenses;
-- The photo lies in the row: a file of the office's would go when the receipt is refused.
create policy "The crew hands in receipts" on expenses for insert
  with check (created_by = (select wf.person()) and client_id = (select wf.crew_of())
    and not approved and not billable and purchase_order_id is null and receipt_path is null);

create or replace trigger keep_books_locked before insert or update or delete on expenses for each row when (pg_trigger_depth() = 0)
  execute function wf.keep_books_locked('client_id', 'spent_on', 'approved', 'paid_by', 'reimbursed_at');

-- Moved to another business, an expense leaves behind what only the one before knows. Whoever moves it has recorded it there.
create or replace function wf.leave_business() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from billed_items where kind = 'expense' and record = old.id;
  new.job_id := null;
  new.customer_id := null;
  new.customer_name := null;
  new.purchase_order_id := null;
  new.created_by := auth.uid();
  new.paid_by := null;
  return new;
end $$;
create or replace trigger leave_business before update of client_id on expenses for each row when (old.client_id <> new.client_id)
  execute function wf.leave_business();

-- The receipt's file goes with the expense, or when another takes its place; only one that lies in the business's own folder.
create or replace function wf.drop_receipt() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from storage.objects where bucket_id = 'documents' and name = old.receipt_path;
  return null;
exception when others then
  return null; -- a hosted service may forbid it: the file stays, the expense is gone
end $$;
create or replace trigger drop_receipt after delete on expenses for each row
  when (starts_with(old.receipt_path, old.client_id || '/')) execute function wf.drop_receipt();
create or replace trigger drop_replaced_receipt after update of receipt_path on expenses for each row
  when (old.receipt_path is distinct from new.receipt_path and starts_with(old.receipt_path, old.client_id || '/'))
  execute function wf.drop_receipt();
