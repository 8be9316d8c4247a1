create table if not exists expenses (
  id uuid primary key default gen_random_uuid(),
  client_id uuid not null references profiles on delete cascade,
  amount numeric not null default 0,
  spent_on date not null,
  category text,
  job_id uuid,
  approved boolean default true,
  created_at timestamptz default now(),
  vendor text,
  tax_amount numeric default 0,
  note text,
  receipt_path text,
  receipt_data text,
  billable boolean default false,
  billed boolean default false,
  billed_invoice uuid,
  customer_name text,
  customer_id uuid,
  purchase_order_id uuid unique,
  created_by uuid,
  edited_by uuid,
  edited_at timestamptz
);
alter table expenses enable row level security;
drop policy if exists "The office works with expenses" on expenses;
create policy "The office works with expenses" on expenses
  using (client_id = any ((select wf.businesses('money'))::uuid[]));
