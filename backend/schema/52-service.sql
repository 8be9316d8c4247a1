-- First columns; rights follow.

create table if not exists service_schedules (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  title text,
  worker uuid,
  start_date date,
  weekday integer,
  day_of_month integer default 1,
  auto_invoice boolean default false,
  bill_period text,
  customer_name text not null,
  address text,
  customer_id uuid,
  lat numeric,
  lng numeric,
  notes text,
  frequency text not null,
  active boolean not null default true,
  price numeric,
  created_at timestamptz not null default now()
);
alter table service_schedules enable row level security;

create table if not exists service_visits (
  id uuid primary key default gen_random_uuid(),
  schedule_id uuid not null,
  visit_date date not null,
  checklist jsonb,
  invoiced boolean not null default false,
  employer uuid not null,
  status text not null default 'planned',
  started_at timestamptz,
  completed_at timestamptz,
  price numeric,
  lat numeric,
  lng numeric,
  notes text,
  photo text,
  photo_before text,
  moved_to date,
  worker uuid,
  start_lat numeric,
  start_lng numeric
);
alter table service_visits enable row level security;

create table if not exists equipment (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  name text not null,
  status text not null default 'available',
  next_service date,
  category text,
  identifier text,
  location text,
  purchase_cost numeric,
  notes text,
  assigned_to uuid,
  assigned_job uuid,
  created_by uuid
);
alter table equipment enable row level security;

create table if not exists equipment_log (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  equipment_id uuid not null,
  action text not null,
  at timestamptz not null default now(),
  by_uid uuid,
  worker uuid,
  job_id uuid,
  note text
);
alter table equipment_log enable row level security;

create table if not exists warranties (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  item text not null,
  expiry_date date,
  status text not null default 'active',
  customer_name text,
  job_id uuid,
  start_date date,
  coverage text,
  terms text,
  created_by uuid,
  created_at timestamptz not null default now(),
  category_line text,
  trade_key text,
  trade_service_id text
);
alter table warranties enable row level security;

create table if not exists callbacks (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  title text not null,
  status text not null default 'open',
  reported_on date,
  customer_name text,
  warranty_id uuid,
  job_id uuid,
  assigned_to uuid,
  billable boolean not null default false,
  description text,
  resolution text,
  resolved_on date,
  invoice_id uuid,
  created_by uuid
);
alter table callbacks enable row level security;

