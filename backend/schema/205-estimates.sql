-- Quotes with one or more priced options. The row's own lines and totals repeat the first option, for readers that
-- know only one.
create table if not exists estimates (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  number text,
  customer_id uuid references private.customers on delete set null,
  customer_name text,
  customer_email text,
  customer_address text,
  customer_phone text,
  status text,
  issued_on date,
  valid_until date,
  subject text,
  job_id uuid,
  trade_service_id uuid,
  trade_key text,
  classified_by text,
  category_line text,
  customer_notes text,
  terms text,
  terms_conditions text,
  options jsonb default '[]',
  chosen_option integer,
  line_items jsonb default '[]',
  sub_total numeric default 0,
  discount_pct numeric default 0,
  discount_amount numeric default 0,
  gst_pct numeric default 0,
  gst_amount numeric default 0,
  tax_name text,
  tax_2_pct numeric default 0,
  tax_2_amount numeric default 0,
  tax_2_name text,
  tax_total numeric default 0,
  shipping numeric default 0,
  adjustment numeric default 0,
  amount numeric default 0,
  share_token text unique,
  sent_at timestamptz,
  response_name text,
  created_at timestamptz not null default now()
);
-- Photos are references to stored files. The deposit is a percentage of the first option's total.
alter table estimates add column if not exists photos jsonb not null default '[]', add column if not exists deposit_pct numeric,
  add column if not exists response_signature text, add column if not exists responded_at timestamptz,
  -- what was agreed to, whatever the office makes of the estimate later
  add column if not exists response_amount numeric,
  -- "accepted" or "declined", as long as the estimate says what the customer read: its status tells later that it is billed
  add column if not exists response text,
  -- the option that the office goes on with until the customer has chosen one
  add column if not exists working_option integer;
create index if not exists estimates_newest on estimates (owner, created_at desc);
create index if not exists estimates_number on estimates (owner, number);
create index if not exists estimates_customer on estimates (customer_id);
create index if not exists estimates_job on estimates (job_id);

alter table estimates enable row level security;
drop policy if exists "Who sees money reads estimates" on estimates;
create policy "Who sees money reads estimates" on estimates for select using (owner = any ((select wf.businesses('books'))::uuid[]));
drop policy if exists "Who keeps the books writes estimates" on estimates;
create policy "Who keeps the books writes estimates" on estimates using (owner = any ((select wf.businesses('money'))::uuid[]));

create or replace trigger keep_new_number_free before insert on estimates for each row
  when (new.number <> '' and auth.uid() is not null) execute function wf.keep_number_free();
create or replace trigger keep_number_free before update of number on estimates for each row
  when (new.number <> '' and new.number is distinct from old.number) execute function wf.keep_number_free();
create or replace trigger freeze_category before insert or update of status on estimates for each row
  when (new.status <> 'draft' and new.category_line is null and new.trade_service_id is not null)
  execute function wf.freeze_category();
