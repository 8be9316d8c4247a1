create table if not exists jobs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  name text not null,
  customer_name text,
  active boolean not null default true,
  status text,
  scheduled_date date,
  lead_worker uuid,
  budget_by_code jsonb,
  budget_hours numeric,
  customer_id uuid,
  homeowner_code text,
  trade_service_id uuid,
  trade_key text,
  created_at timestamptz not null default now(),
  address text,
  lat numeric,
  lng numeric,
  geofence_radius_m numeric,
  assigned_to uuid,
  contract_value numeric default 0,
  drawn_amount numeric default 0,
  phase integer,
  progress numeric,
  start_date date,
  target_completion_date date,
  notes text,
  classified_by text,
  closed boolean default false,
  warranty_start date,
  warranty_months integer,
  required_specialties text[],
  progress_token text default replace(gen_random_uuid()::text, '-', '') unique,
  weekly_update_email text,
  scheduled_start_time text,
  scheduled_end_time text,
  schedule_ack_at timestamptz,
  schedule_ack_by uuid,
  client_confirmed_at timestamptz,
  client_confirmed_by uuid,
  en_route_at timestamptz,
  en_route_eta_min integer,
  arrived_at timestamptz,
  work_done_at timestamptz,
  report jsonb,
  report_at timestamptz,
  report_by uuid,
  photo_before text,
  photo_after text,
  visit_no text,
  source_estimate_id uuid,
  source_quote_id uuid
);
alter table jobs enable row level security;
drop policy if exists "The office works with jobs" on jobs;
create policy "The office works with jobs" on jobs
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists job_crew (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  job_id uuid not null,
  worker uuid not null
);
alter table job_crew enable row level security;
drop policy if exists "The office works with job crew" on job_crew;
create policy "The office works with job crew" on job_crew
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists change_orders (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  title text not null,
  status text,
  amount numeric default 0,
  signer_name text,
  decided_at timestamptz,
  created_at timestamptz default now(),
  customer_name text,
  job_id uuid,
  description text,
  requested_by text,
  est_hours numeric,
  est_materials text,
  work_stalled boolean default false,
  photos text[],
  share_token text unique,
  signed_at timestamptz,
  created_by uuid
);
alter table change_orders enable row level security;
drop policy if exists "The office works with change orders" on change_orders;
create policy "The office works with change orders" on change_orders
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists permits (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  job_id uuid,
  permit_type text,
  permit_number text,
  authority text,
  pulled_by uuid,
  issued_date date,
  expiry_date date,
  status text default 'draft',
  created_by uuid,
  created_at timestamptz default now()
);
alter table permits enable row level security;
drop policy if exists "The office works with permits" on permits;
create policy "The office works with permits" on permits
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists submittals (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  job_id uuid not null,
  title text not null,
  status text default 'submitted',
  spec_section text,
  created_at timestamptz default now()
);
alter table submittals enable row level security;
drop policy if exists "The office works with submittals" on submittals;
create policy "The office works with submittals" on submittals
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists punch_items (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  job_id uuid not null,
  title text not null,
  description text,
  assigned_to uuid,
  status text default 'open',
  done_at timestamptz,
  done_by uuid,
  done_photo text,
  reviewed_at timestamptz,
  reviewed_by uuid,
  created_at timestamptz default now()
);
alter table punch_items enable row level security;
drop policy if exists "The office works with punch items" on punch_items;
create policy "The office works with punch items" on punch_items
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists project_docs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  job_id uuid not null,
  kind text not null,
  file_path text,
  file_name text,
  title text,
  note text,
  created_at timestamptz default now()
);
alter table project_docs enable row level security;
drop policy if exists "The office works with project docs" on project_docs;
create policy "The office works with project docs" on project_docs
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists site_logs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  job_id uuid,
  log_date date default current_date,
  created_by uuid,
  source text,
  weather text,
  work_done text,
  labor jsonb,
  photos text[],
  material_delay boolean default false,
  safety_incident boolean default false,
  inspection_passed boolean default false,
  change_request boolean default false,
  delay_detail text,
  delays text,
  incident_detail text,
  hazards text
);
alter table site_logs enable row level security;
drop policy if exists "The office works with site logs" on site_logs;
create policy "The office works with site logs" on site_logs
  using (employer = any ((select wf.businesses('read'))::uuid[]));
