create table if not exists customers (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references profiles on delete cascade,
  name text not null,
  email text,
  phone text,
  address text,
  sms_consent boolean default false,
  payment_method text,
  mobile text,
  city text,
  province text,
  postal_code text,
  ship_address text,
  ship_city text,
  ship_province text,
  ship_postal text,
  sms_consent_at timestamptz,
  country text,
  portal_token text unique,
  customer_type text default 'business',
  salutation text,
  first_name text,
  last_name text,
  company text,
  job_title text,
  website text,
  ship_country text,
  currency text,
  payment_terms text,
  gst_number text,
  tax_exempt boolean default false,
  opening_balance numeric,
  credit_limit numeric,
  customer_ref text,
  industry text,
  source text,
  notes text,
  created_at timestamptz default now()
);
alter table customers enable row level security;
drop policy if exists "The office works with customers" on customers;
create policy "The office works with customers" on customers
  using (owner = any ((select wf.businesses('read'))::uuid[]));
create table if not exists items (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references profiles on delete cascade,
  name text not null,
  rate numeric default 0,
  tax_pct numeric default 0,
  is_gst_eligible boolean default true,
  is_pst_eligible boolean default true,
  tax_mode text default 'standard',
  sku text,
  category text,
  description text,
  unit text,
  is_active boolean default true,
  cost_price numeric,
  track_inventory boolean default false,
  material_id uuid,
  item_type text,
  bundle_items jsonb
);
alter table items enable row level security;
drop policy if exists "The office works with items" on items;
create policy "The office works with items" on items
  using (owner = any ((select wf.businesses('read'))::uuid[]));
create table if not exists invoices (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references profiles on delete cascade,
  number text,
  customer_id uuid,
  customer_name text,
  customer_email text,
  subject text,
  description text,
  status text default 'draft',
  issued_on date,
  due_on date,
  paid_on date,
  job_id uuid,
  line_items jsonb not null default '[]',
  sub_total numeric default 0,
  tax_total numeric default 0,
  gst_pct numeric default 0,
  gst_amount numeric default 0,
  tax_name text,
  discount_pct numeric default 0,
  discount_amount numeric default 0,
  shipping numeric default 0,
  adjustment numeric default 0,
  amount numeric not null default 0,
  amount_paid numeric not null default 0,
  share_token text unique,
  sent_at timestamptz,
  customer_address text,
  customer_phone text,
  order_number text,
  terms text,
  salesperson text,
  trade_service_id uuid,
  trade_key text,
  classified_by text,
  category_line text,
  customer_notes text,
  terms_conditions text,
  tax_2_pct numeric default 0,
  tax_2_amount numeric default 0,
  tax_2_name text,
  payment_method text,
  pay_url text,
  attachments jsonb default '[]',
  reminded_at timestamptz,
  created_at timestamptz default now()
);
alter table invoices enable row level security;
drop policy if exists "The office works with invoices" on invoices;
create policy "The office works with invoices" on invoices
  using (owner = any ((select wf.businesses('money'))::uuid[]));
create table if not exists invoice_payments (
  id uuid primary key default gen_random_uuid(),
  invoice_id uuid not null,
  owner uuid not null references profiles on delete cascade,
  amount numeric not null,
  paid_on date,
  created_at timestamptz default now(),
  method text,
  recorded_by uuid,
  note text
);
alter table invoice_payments enable row level security;
drop policy if exists "The office works with invoice payments" on invoice_payments;
create policy "The office works with invoice payments" on invoice_payments
  using (owner = any ((select wf.businesses('money'))::uuid[]));
create table if not exists sales_receipts (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references profiles on delete cascade,
  customer_name text,
  customer_id uuid,
  amount numeric not null,
  received_on date,
  method text,
  number text,
  note text,
  source_invoice_id uuid unique,
  sub_total numeric,
  gst_pct numeric,
  gst_amount numeric,
  pst_pct numeric,
  tax_2_amount numeric,
  tax_mode text
);
alter table sales_receipts enable row level security;
drop policy if exists "The office works with sales receipts" on sales_receipts;
create policy "The office works with sales receipts" on sales_receipts
  using (owner = any ((select wf.businesses('money'))::uuid[]));
create table if not exists recurring_invoices (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references profiles on delete cascade,
  customer_name text,
  category text,
  subject text,
  amount numeric,
  gst_pct numeric,
  pst_pct numeric,
  frequency text,
  next_run date,
  last_created date,
  active boolean,
  line_items jsonb
);
alter table recurring_invoices enable row level security;
drop policy if exists "The office works with recurring invoices" on recurring_invoices;
create policy "The office works with recurring invoices" on recurring_invoices
  using (owner = any ((select wf.businesses('money'))::uuid[]));
create table if not exists document_shares (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references profiles on delete cascade,
  doc_type text not null,
  doc_id uuid,
  doc_number text,
  recipient_name text,
  recipient_email text,
  share_token text not null,
  created_by uuid,
  shared_at timestamptz default now(),
  viewed_at timestamptz,
  view_count integer default 0
);
alter table document_shares enable row level security;
drop policy if exists "The office works with document shares" on document_shares;
create policy "The office works with document shares" on document_shares
  using (owner = any ((select wf.businesses('read'))::uuid[]));
create table if not exists quote_requests (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references profiles on delete cascade,
  created_at timestamptz not null default now(),
  customer_name text not null,
  email text not null,
  phone text,
  address text,
  service text not null,
  message text,
  homeowner_code text,
  trade_key text,
  trade_service_id uuid,
  status text not null default 'new'
);
alter table quote_requests enable row level security;
drop policy if exists "The office works with quote requests" on quote_requests;
create policy "The office works with quote requests" on quote_requests
  using (owner = any ((select wf.businesses('read'))::uuid[]));
create table if not exists reports (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references profiles on delete cascade,
  title text not null,
  period text,
  file_path text,
  file_url text,
  created_at timestamptz default now()
);
alter table reports enable row level security;
drop policy if exists "The office works with reports" on reports;
create policy "The office works with reports" on reports
  using (owner = any ((select wf.businesses('books'))::uuid[]));
