-- Homeowners' jobs, the businesses that answer them, and what an introduction costs. Apart from the lists of trades
-- and services everything goes through procedures.

create table if not exists marketplace_trades (
  key text primary key,
  label_en text not null,
  label_fr text,
  active boolean not null default true,
  sort integer,
  pack text
);
alter table marketplace_trades enable row level security;
create policy "Everybody reads the trades in use" on marketplace_trades for select using (active);
create policy "Administrators keep the trades" on marketplace_trades using ((select wf.admin()));

-- Kinds of work within a trade. Those without a business are the platform's own list.
create table if not exists trade_services (
  id uuid primary key default gen_random_uuid(),
  trade_key text not null references marketplace_trades on update cascade,
  key text not null,
  label_en text not null,
  label_fr text,
  client_id uuid references private.profiles on delete cascade,
  active boolean not null default true,
  sort integer,
  unique nulls not distinct (client_id, trade_key, key)
);
create index if not exists trade_services_trade on trade_services (trade_key, sort);

alter table trade_services enable row level security;
create policy "Signed-in people read the platform's services" on trade_services for select
  using (client_id is null and (select wf.person()) is not null);
create policy "People read the services of their business" on trade_services for select
  using (client_id = any ((select wf.businesses('read'))::uuid[]) or client_id = (select wf.crew_of()));
create policy "Administrators keep the platform's services" on trade_services
  using (client_id is null and (select wf.admin()));

-- Fees are published as versions and never edited: a business pays by the one it accepted.
create table if not exists marketplace_fee_schedules (
  version integer primary key,
  enabled boolean not null default false,
  currency text not null default 'CAD',
  bands jsonb not null,
  terms_version text not null default 'mkt-v0-draft',
  note text,
  published_by uuid references private.profiles on delete set null,
  published_at timestamptz not null default now()
);
alter table marketplace_fee_schedules enable row level security;
revoke all on marketplace_fee_schedules from anon, authenticated;
insert into marketplace_fee_schedules (version, bands, note)
select 1, '[{"key": "small", "label": "Under $500", "fee": 0}, {"key": "medium", "label": "$500 to $2,500", "fee": 0},
  {"key": "large", "label": "$2,500 to $10,000", "fee": 0}, {"key": "project", "label": "Over $10,000", "fee": 0}]',
  'Nothing is charged yet'
where not exists (select from marketplace_fee_schedules);

create table if not exists marketplace_acceptances (
  id uuid primary key default gen_random_uuid(),
  client_id uuid not null references private.profiles on delete cascade,
  accepted_by uuid references private.profiles on delete set null,
  accepted_at timestamptz not null default now(),
  terms_version text not null,
  fee_schedule_version integer not null references marketplace_fee_schedules,
  metadata jsonb,
  withdrawn_at timestamptz
);
create unique index if not exists marketplace_acceptances_valid on marketplace_acceptances (client_id) where withdrawn_at is null;
alter table marketplace_acceptances enable row level security;
revoke all on marketplace_acceptances from anon, authenticated;

create table if not exists marketplace_homeowners (
  id uuid primary key default gen_random_uuid(),
  name text,
  email text,
  phone text,
  verified_at timestamptz,
  created_at timestamptz not null default now()
);
create index if not exists marketplace_homeowners_email on marketplace_homeowners (lower(email));
alter table marketplace_homeowners enable row level security;
revoke all on marketplace_homeowners from anon, authenticated;

create table if not exists marketplace_jobs (
  id uuid primary key default gen_random_uuid(),
  homeowner_id uuid not null references marketplace_homeowners on delete cascade,
  status text not null default 'open' check (status in ('open', 'connected', 'hired', 'closed', 'expired')),
  title text not null,
  trade_key text not null references marketplace_trades on update cascade,
  service_id uuid references trade_services on delete set null,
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
  photos text[],
  created_at timestamptz not null default now(),
  expires_at timestamptz,
  -- The page of the job on the homeowners' site, to which mails to them lead.
  link text
);
create index if not exists marketplace_jobs_listed on marketplace_jobs (trade_key, created_at desc) where status in ('open', 'connected');
create index if not exists marketplace_jobs_homeowner on marketplace_jobs (homeowner_id);
create index if not exists marketplace_jobs_newest on marketplace_jobs (created_at desc, id desc);
alter table marketplace_jobs enable row level security;
revoke all on marketplace_jobs from anon, authenticated;

-- The businesses that a job was shown to.
create table if not exists marketplace_job_matches (
  job_id uuid not null references marketplace_jobs on delete cascade,
  client_id uuid not null references private.profiles on delete cascade,
  opened_at timestamptz,
  primary key (job_id, client_id)
);
create index if not exists marketplace_job_matches_business on marketplace_job_matches (client_id);
alter table marketplace_job_matches enable row level security;
revoke all on marketplace_job_matches from anon, authenticated;

create table if not exists marketplace_interests (
  job_id uuid not null references marketplace_jobs on delete cascade,
  client_id uuid not null references private.profiles on delete cascade,
  message text,
  quote_low numeric,
  quote_high numeric,
  created_at timestamptz not null default now(),
  withdrawn_at timestamptz,
  primary key (job_id, client_id)
);
create index if not exists marketplace_interests_business on marketplace_interests (client_id);
alter table marketplace_interests enable row level security;
revoke all on marketplace_interests from anon, authenticated;

-- The homeowner chose a business: once the fee is settled it sees whom to call.
create table if not exists marketplace_connections (
  id uuid primary key default gen_random_uuid(),
  job_id uuid not null references marketplace_jobs on delete cascade,
  client_id uuid not null references private.profiles on delete cascade,
  fee_amount numeric not null default 0,
  fee_schedule_version integer references marketplace_fee_schedules,
  fee_status text not null check (fee_status in ('due', 'paid', 'waived')),
  unlocked boolean not null default false,
  outcome text check (outcome in ('', 'quoted', 'hired', 'lost')),
  outcome_note text,
  paid_reference text,
  paid_at timestamptz,
  created_at timestamptz not null default now(),
  withdrawn_at timestamptz,
  unique (job_id, client_id)
);
create index if not exists marketplace_connections_business on marketplace_connections (client_id, created_at desc);
create index if not exists marketplace_connections_newest on marketplace_connections (created_at desc, id desc);

select wf.name_steps('enter_connection');
create or replace trigger after_10_enter_connection after insert or update of outcome, fee_status on marketplace_connections
  for each row execute function wf.enter_connection();
alter table marketplace_connections enable row level security;
revoke all on marketplace_connections from anon, authenticated;

create table if not exists marketplace_messages (
  id uuid primary key default gen_random_uuid(),
  connection_id uuid not null references marketplace_connections on delete cascade,
  sender text not null check (sender in ('contractor', 'homeowner')),
  body text not null,
  created_at timestamptz not null default clock_timestamp()
);
create index if not exists marketplace_messages_thread on marketplace_messages (connection_id, created_at);
alter table marketplace_messages enable row level security;
revoke all on marketplace_messages from anon, authenticated;

create table if not exists marketplace_outbox (
  id uuid primary key default gen_random_uuid(),
  event text not null,
  to_email text not null,
  payload jsonb,
  status text not null default 'pending' check (status in ('pending', 'sent', 'failed')),
  attempts integer not null default 0,
  error text,
  created_at timestamptz not null default now(),
  -- A mail about a job goes out once for each business that it is about. Whoever writes it (backend/marketplace-mails.ts) files it in the
  -- outbox, which tells here what became of it.
  job_id uuid references marketplace_jobs on delete cascade,
  client_id uuid references private.profiles on delete cascade,
  mail bigint
);
create index if not exists marketplace_outbox_waiting on marketplace_outbox (created_at) where status = 'pending';
create unique index if not exists marketplace_outbox_once on marketplace_outbox (job_id, client_id, event);
create index if not exists marketplace_outbox_mail on marketplace_outbox (mail);
create index if not exists marketplace_outbox_business on marketplace_outbox (client_id, created_at);
alter table marketplace_outbox enable row level security;
revoke all on marketplace_outbox from anon, authenticated;

-- The work that a business does, as it ticked it for the marketplace.
create table if not exists marketplace_services (
  client_id uuid not null references private.profiles on delete cascade,
  service_id uuid not null references trade_services on delete cascade,
  primary key (client_id, service_id)
);
create index if not exists marketplace_services_service on marketplace_services (service_id);
alter table marketplace_services enable row level security;
revoke all on marketplace_services from anon, authenticated;

-- Licence, insurance and workers' compensation, with their private photos.
create table if not exists business_credentials (
  client_id uuid not null references private.profiles on delete cascade,
  kind text not null check (kind in ('licence', 'insurance', 'wcb')),
  number text check (length(number) <= 80),
  photo text,
  verified_status text,
  note text,
  updated_at timestamptz not null default now(),
  primary key (client_id, kind)
);
alter table business_credentials enable row level security;
revoke all on business_credentials from anon, authenticated;

-- What a contractor answers about being short of hands.
create table if not exists contractor_labour_signals (
  client_id uuid primary key references private.profiles on delete cascade,
  last_gap text,
  gap_frequency text,
  gap_cost text,
  trade text,
  notes text check (length(notes) <= 500),
  updated_at timestamptz default now()
);
alter table contractor_labour_signals enable row level security;
create policy "People keep their own answers" on contractor_labour_signals using (client_id = (select wf.person()));
revoke delete on contractor_labour_signals from anon, authenticated;

-- A business's customer who keeps a home file.
create table if not exists home_links (
  id uuid primary key default gen_random_uuid(),
  client_id uuid not null references private.profiles on delete cascade,
  homeowner_id uuid not null references marketplace_homeowners on delete cascade,
  customer_id uuid,
  created_at timestamptz not null default now(),
  unique (client_id, homeowner_id),
  foreign key (customer_id, client_id) references private.customers (id, owner) on delete set null (customer_id)
);
create index if not exists home_links_homeowner on home_links (homeowner_id);
alter table home_links enable row level security;
revoke all on home_links from anon, authenticated;
