-- First columns; rights follow.

create table if not exists cohort_targets (
  id uuid primary key default gen_random_uuid(),
  name text,
  business text,
  trade text,
  city text,
  region text,
  email text,
  phone text,
  source text,
  contacted_at date,
  demo_at date,
  status text default 'open',
  lost_reason text,
  note text,
  created_at timestamptz default now()
);
alter table cohort_targets enable row level security;

create table if not exists growth_excluded_tenants (
  client_id uuid not null,
  reason text,
  created_at timestamptz default now()
);
alter table growth_excluded_tenants enable row level security;

create table if not exists page_views (
  page text not null,
  visitor text not null,
  day date not null
);
alter table page_views enable row level security;

create table if not exists reviews (
  id uuid primary key default gen_random_uuid(),
  name text,
  company text,
  trade text,
  city text,
  email text,
  rating integer,
  quote text,
  status text default 'pending',
  featured boolean default false,
  created_at timestamptz default now(),
  reviewed_at timestamptz,
  reviewed_by uuid
);
alter table reviews enable row level security;

create table if not exists site_content (
  key text not null,
  value text,
  updated_at timestamptz,
  updated_by uuid
);
alter table site_content enable row level security;

create table if not exists webhook_events (
  id bigint primary key,
  source text,
  type text,
  status text,
  detail text,
  created_at timestamptz default now()
);
alter table webhook_events enable row level security;

create table if not exists specialist_endorsements (
  id uuid primary key default gen_random_uuid(),
  profile_id uuid not null,
  type text not null,
  is_verified boolean default true,
  expiry_date date,
  employer_id uuid not null,
  ticket_number text
);
alter table specialist_endorsements enable row level security;

