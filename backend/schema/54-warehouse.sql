-- First columns; rights follow.

create table if not exists suppliers (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  name text not null,
  email text,
  phone text,
  account_number text,
  active boolean not null default true
);
alter table suppliers enable row level security;

create table if not exists materials (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  qty_on_hand numeric default 0,
  reorder_level numeric default 0,
  name text not null,
  unit text,
  avg_cost numeric,
  active boolean not null default true,
  category text,
  barcode text,
  preferred_supplier_id uuid
);
alter table materials enable row level security;

create table if not exists stock_locations (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  name text not null,
  kind text not null,
  job_id uuid,
  lat numeric,
  lng numeric
);
alter table stock_locations enable row level security;

create table if not exists stock_levels (
  location_id uuid not null,
  material_id uuid not null,
  employer uuid not null,
  on_hand numeric not null default 0,
  reorder_level numeric
);
alter table stock_levels enable row level security;

create table if not exists stock_movements (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  material_id uuid not null,
  delta numeric not null,
  kind text not null,
  job_id uuid,
  note text,
  created_at timestamptz not null default now(),
  location_id uuid,
  to_location_id uuid,
  created_by uuid,
  unit_cost numeric,
  reviewed_at timestamptz,
  reviewed_by uuid
);
alter table stock_movements enable row level security;

create table if not exists purchase_orders (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  status text not null,
  created_at timestamptz not null default now(),
  job_id uuid,
  items jsonb default '[]',
  amount numeric default 0,
  vendor text,
  description text,
  decided_by_name text,
  decided_at timestamptz,
  received_at timestamptz,
  expense_id uuid,
  receipt_path text,
  po_number text,
  ordered_at timestamptz,
  expected_date date,
  notes text,
  supplier_id uuid,
  created_by uuid
);
alter table purchase_orders enable row level security;

create table if not exists purchase_order_lines (
  id uuid primary key default gen_random_uuid(),
  po_id uuid not null,
  employer uuid not null,
  material_id uuid,
  name text not null,
  unit text,
  qty numeric not null default 0,
  unit_cost numeric not null default 0,
  qty_received numeric not null default 0,
  fulfilment text,
  confirmed_qty numeric,
  confirmed_unit_cost numeric,
  confirmed_at timestamptz,
  created_at timestamptz not null default clock_timestamp()
);
alter table purchase_order_lines enable row level security;

create table if not exists warehouse_staff (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  user_id uuid not null,
  role text not null,
  active boolean not null default true,
  name text not null,
  location_id uuid,
  pay_rate numeric default 0
);
alter table warehouse_staff enable row level security;

create table if not exists warehouse_shifts (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  staff_id uuid not null,
  person_id uuid,
  location_id uuid,
  clock_in timestamptz not null,
  clock_out timestamptz,
  in_lat numeric,
  in_lng numeric,
  out_lat numeric,
  out_lng numeric,
  off_site boolean default false,
  payroll_action text,
  payroll_note text
);
alter table warehouse_shifts enable row level security;

create table if not exists deliveries (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  ref text not null,
  status text not null default 'pending',
  dest_type text not null,
  job_id uuid,
  customer_id uuid,
  customer_name text,
  address text,
  dest_lat numeric,
  dest_lng numeric,
  source_location_id uuid not null,
  driver_staff_id uuid,
  proof_required text,
  notes text,
  dispatched_at timestamptz,
  delivered_at timestamptz,
  failed_reason text,
  proof_photo text,
  proof_signature text,
  proof_note text,
  created_at timestamptz not null default now()
);
alter table deliveries enable row level security;

create table if not exists delivery_items (
  id uuid primary key default gen_random_uuid(),
  delivery_id uuid not null,
  material_id uuid not null,
  qty numeric not null,
  picked_qty numeric not null default 0,
  packed boolean not null default false,
  short_from_qty numeric,
  short_reason text,
  short_by uuid,
  line_no integer not null
);
alter table delivery_items enable row level security;

create table if not exists work_orders (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  job_id uuid,
  created_by uuid,
  customer_name text,
  title text,
  line_items jsonb default '[]',
  note text,
  status text not null default 'pending_review',
  source_estimate_id uuid,
  created_at timestamptz not null default now(),
  completed_at timestamptz,
  photo text,
  photo_path text,
  photo_after text,
  photos jsonb,
  client_signature text,
  client_name text,
  client_signed_at timestamptz,
  decided_by_name text,
  decided_at timestamptz
);
alter table work_orders enable row level security;

create table if not exists cost_requests (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  job_id uuid not null,
  movement_id uuid,
  vendor text,
  amount numeric not null,
  note text,
  receipt text,
  status text not null default 'waiting',
  decided_by uuid,
  decided_at timestamptz,
  expense_id uuid,
  created_at timestamptz not null default now()
);
alter table cost_requests enable row level security;

create table if not exists scan_log (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  barcode text not null,
  matched boolean not null,
  scanned_by uuid,
  created_at timestamptz not null default now(),
  client_id uuid
);
alter table scan_log enable row level security;

create table if not exists global_skus (
  id uuid primary key default gen_random_uuid(),
  barcode text not null,
  name text not null,
  category text
);
alter table global_skus enable row level security;

