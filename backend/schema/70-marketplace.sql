-- First columns; rights follow.

create table if not exists marketplace_trades (
  key text primary key,
  label_en text not null,
  label_fr text,
  active boolean default true,
  sort integer,
  pack text
);
alter table marketplace_trades enable row level security;

create table if not exists trade_services (
  id uuid primary key default gen_random_uuid(),
  trade_key text not null,
  key text not null,
  label_en text not null,
  label_fr text,
  client_id uuid,
  active boolean default true,
  sort integer
);
alter table trade_services enable row level security;

create table if not exists marketplace_fee_schedules (
  version integer not null,
  enabled boolean default false,
  currency text default 'CAD',
  bands jsonb not null,
  terms_version text default 'mkt-v0-draft',
  note text,
  published_by uuid,
  published_at timestamptz default now()
);
alter table marketplace_fee_schedules enable row level security;

create table if not exists marketplace_acceptances (
  id uuid primary key default gen_random_uuid(),
  client_id uuid not null,
  accepted_by uuid,
  accepted_at timestamptz default now(),
  terms_version text not null,
  fee_schedule_version integer not null,
  metadata jsonb,
  withdrawn_at timestamptz
);
alter table marketplace_acceptances enable row level security;

create table if not exists marketplace_homeowners (
  id uuid primary key default gen_random_uuid(),
  name text,
  email text,
  phone text,
  verified_at timestamptz,
  created_at timestamptz default now()
);
alter table marketplace_homeowners enable row level security;

create table if not exists marketplace_jobs (
  id uuid primary key default gen_random_uuid(),
  created_at timestamptz default now(),
  expires_at timestamptz,
  status text default 'open',
  homeowner_id uuid not null,
  title text not null,
  trade_key text not null,
  service_id uuid,
  fixture text,
  issues jsonb,
  issue_other text,
  budget_band text,
  timing text,
  preferred_date text,
  city text,
  region text,
  country text,
  address text,
  postal text,
  details text,
  photos text[]
);
alter table marketplace_jobs enable row level security;

create table if not exists marketplace_job_matches (
  job_id uuid not null,
  client_id uuid not null,
  opened_at timestamptz
);
alter table marketplace_job_matches enable row level security;

create table if not exists marketplace_interests (
  job_id uuid not null,
  client_id uuid not null,
  message text,
  quote_low numeric,
  quote_high numeric,
  created_at timestamptz default now(),
  withdrawn_at timestamptz
);
alter table marketplace_interests enable row level security;

create table if not exists marketplace_connections (
  id uuid primary key default gen_random_uuid(),
  job_id uuid not null,
  client_id uuid not null,
  created_at timestamptz default now(),
  fee_amount numeric default 0,
  fee_schedule_version integer,
  fee_status text not null,
  unlocked boolean default false,
  outcome text,
  outcome_note text,
  paid_reference text,
  paid_at timestamptz,
  withdrawn_at timestamptz
);
alter table marketplace_connections enable row level security;

create table if not exists marketplace_messages (
  id uuid primary key default gen_random_uuid(),
  connection_id uuid not null,
  sender text not null,
  body text not null,
  created_at timestamptz default now()
);
alter table marketplace_messages enable row level security;

create table if not exists marketplace_outbox (
  id uuid primary key default gen_random_uuid(),
  created_at timestamptz default now(),
  event text not null,
  to_email text not null,
  payload jsonb,
  status text default 'pending',
  attempts integer default 0,
  error text
);
alter table marketplace_outbox enable row level security;

create table if not exists marketplace_services (
  client_id uuid not null,
  service_id uuid not null
);
alter table marketplace_services enable row level security;

create table if not exists connection_fee_schedules (
  version integer not null,
  enabled boolean default false,
  tiers jsonb not null,
  fee_cap numeric default 0,
  window_days integer default 90,
  cooling_days integer default 14,
  cashout_min numeric default 25,
  terms_version text default 'v0-draft',
  note text,
  published_by uuid,
  published_at timestamptz default now()
);
alter table connection_fee_schedules enable row level security;

create table if not exists acquisition_ledger (
  id uuid primary key default gen_random_uuid(),
  client_id uuid,
  status text,
  revenue_attributed numeric,
  fee_accrued numeric,
  job_id uuid,
  new_customer boolean,
  channel text not null,
  referrer_id uuid,
  source_code text,
  trade text,
  service text,
  consented boolean,
  reward_accrued numeric,
  flags text[],
  fee_schedule_version integer,
  attributed_at timestamptz default now(),
  expires_at timestamptz
);
alter table acquisition_ledger enable row level security;

create table if not exists homeowner_connection_acceptances (
  id uuid primary key default gen_random_uuid(),
  client_id uuid not null,
  accepted_by uuid,
  accepted_at timestamptz default now(),
  terms_version text not null,
  fee_schedule_version integer not null,
  metadata jsonb,
  withdrawn_at timestamptz
);
alter table homeowner_connection_acceptances enable row level security;

create table if not exists homeowner_link_opens (
  id bigint primary key,
  code text not null,
  created_at timestamptz default now()
);
alter table homeowner_link_opens enable row level security;

create table if not exists homeowner_referrers (
  id uuid primary key default gen_random_uuid(),
  code text not null,
  name text,
  email text,
  payout_method text,
  payout_email text,
  created_at timestamptz default now()
);
alter table homeowner_referrers enable row level security;

create table if not exists homeowner_payouts (
  id uuid primary key default gen_random_uuid(),
  referrer_id uuid not null,
  amount numeric not null,
  method text,
  reference text,
  recorded_by uuid,
  created_at timestamptz default now()
);
alter table homeowner_payouts enable row level security;

create table if not exists homeowner_referrals (
  id uuid primary key default gen_random_uuid(),
  referrer_id uuid not null,
  contractor_name text,
  contractor_email text,
  note text,
  logged_at timestamptz,
  linked_client_id uuid,
  linked_at timestamptz
);
alter table homeowner_referrals enable row level security;

create table if not exists homeowner_rewards (
  id uuid primary key default gen_random_uuid(),
  referrer_id uuid not null,
  ledger_id uuid not null,
  amount numeric not null,
  status text default 'pending',
  available_at timestamptz,
  payout_id uuid
);
alter table homeowner_rewards enable row level security;

create table if not exists home_links (
  id uuid primary key default gen_random_uuid(),
  client_id uuid not null,
  homeowner_id uuid not null,
  customer_id uuid,
  created_at timestamptz default now()
);
alter table home_links enable row level security;

create table if not exists business_credentials (
  client_id uuid not null,
  kind text not null,
  number text,
  photo text,
  verified_status text,
  note text,
  updated_at timestamptz default now()
);
alter table business_credentials enable row level security;

create table if not exists contractor_labour_signals (
  client_id uuid not null,
  last_gap text,
  gap_frequency text,
  gap_cost text,
  trade text,
  notes text,
  updated_at timestamptz
);
alter table contractor_labour_signals enable row level security;

