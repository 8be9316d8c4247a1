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
  edited_at timestamptz,
  -- What somebody of the crew bought for the business with their own money. Approved, it is owed to them, like their drives.
  reimbursed_at timestamptz,
  paid_by uuid references private.profiles on delete set null
);
create index if not exists expenses_newest on expenses (client_id, spent_on desc);
create index if not exists expenses_creator on expenses (created_by, created_at desc);
create index if not exists expenses_job on expenses (job_id);
create index if not exists expenses_customer on expenses (customer_id);
create index if not exists expenses_owed on expenses (client_id, paid_by) where paid_by is not null and reimbursed_at is null;
-- What waits in the books of a client is counted for firms with hundreds of them.
create index if not exists expenses_uncategorised on expenses (client_id) where coalesce(trim(category), '') = '';
create index if not exists expenses_latest on expenses (spent_on desc, created_at desc, id desc);

select wf.name_steps('keep_paid_back', 'leave_business', 'note_buyer', 'drop_receipt', 'log_activity');
-- Locked books keep what was spent.
create or replace trigger before_10_keep_books_locked before insert or update or delete on expenses for each row when (pg_trigger_depth() = 0)
  execute function wf.keep_books_locked('client_id', 'spent_on', 'approved', 'paid_by', 'reimbursed_at');
create or replace trigger before_20_keep_paid_back before update or delete on expenses for each row
  when (old.reimbursed_at is not null and current_user in ('anon', 'authenticated')) execute function wf.keep_paid_back();
create or replace trigger before_30_leave_business before update of client_id on expenses for each row when (old.client_id <> new.client_id)
  execute function wf.leave_business();
create or replace trigger before_40_note_buyer before insert on expenses for each row when (current_user = 'authenticated')
  execute function wf.note_buyer();
create or replace trigger after_10_drop_receipt after delete on expenses for each row
  when (starts_with(old.receipt_path, old.client_id || '/')) execute function wf.drop_receipt();
create or replace trigger after_20_drop_replaced_receipt after update of receipt_path on expenses for each row
  when (old.receipt_path is distinct from new.receipt_path and starts_with(old.receipt_path, old.client_id || '/'))
  execute function wf.drop_receipt();
-- The office reads in the trail who it was.
create or replace trigger after_30_log_activity after insert or update or delete on expenses for each row when (auth.uid() is not null)
  execute function wf.log_activity('client_id', 'vendor', 'Expense');

alter table expenses enable row level security;
create policy "Who sees money reads expenses" on expenses for select using (client_id = any ((select wf.businesses('books'))::uuid[]));
create policy "Who keeps the books writes expenses" on expenses using (client_id = any ((select wf.businesses('money'))::uuid[]));
create policy "The office sees what its orders cost" on expenses for select
  using (purchase_order_id is not null and client_id = any ((select wf.businesses('read'))::uuid[]));
create policy "The crew sees its receipts" on expenses for select
  using (created_by = (select wf.person()) and client_id = (select wf.crew_of()));
-- The photo lies in the row: a file of the office's would go when the receipt is refused.
create policy "The crew hands in receipts" on expenses for insert
  with check (created_by = (select wf.person()) and client_id = (select wf.crew_of())
    and not approved and not billable and purchase_order_id is null and receipt_path is null);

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

-- The receipt's file goes with the expense, or when another takes its place; only one that lies in the business's own folder.
create or replace function wf.drop_receipt() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from storage.objects where bucket_id = 'documents' and name = old.receipt_path;
  return null;
exception when others then
  return null; -- a hosted service may forbid it: the file stays, the expense is gone
end $$;
