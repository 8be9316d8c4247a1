create table if not exists time_entries (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  worker uuid not null,
  job_id uuid,
  cost_category text,
  clock_in timestamptz not null,
  clock_out timestamptz,
  in_lat numeric,
  in_lng numeric,
  geo_distance numeric,
  geo_flag boolean default false,
  note text,
  breaks jsonb default '[]',
  active_break_start timestamptz,
  approved boolean default false,
  flagged_review boolean default false,
  correction_notes text,
  task_notes text,
  edited_by uuid,
  edited_at timestamptz,
  out_lat numeric,
  out_lng numeric,
  breaks_taken boolean,
  injured boolean,
  hours_accurate boolean,
  approved_by uuid,
  approved_at timestamptz,
  attested_at timestamptz,
  task_id uuid,
  worker_added boolean default false,
  attest_signature text,
  billed boolean default false,
  billed_invoice uuid
);
alter table time_entries enable row level security;
drop policy if exists "The office works with time entries" on time_entries;
create policy "The office works with time entries" on time_entries
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists worker_payments (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  worker uuid not null,
  amount numeric not null,
  method text,
  note text,
  paid_on date default current_date,
  recorded_by uuid,
  period_start date,
  period_end date,
  worker_confirmed_at timestamptz,
  return_requested_at timestamptz,
  return_reason text,
  return_confirmed_at timestamptz,
  voided boolean default false,
  voided_at timestamptz,
  voided_by uuid,
  void_reason text
);
alter table worker_payments enable row level security;
drop policy if exists "The office works with worker payments" on worker_payments;
create policy "The office works with worker payments" on worker_payments
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists rate_cards (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  trade text,
  level text not null,
  rate numeric default 0
);
alter table rate_cards enable row level security;
drop policy if exists "The office works with rate cards" on rate_cards;
create policy "The office works with rate cards" on rate_cards
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists pay_records (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null
);
alter table pay_records enable row level security;
drop policy if exists "The office works with pay records" on pay_records;
create policy "The office works with pay records" on pay_records
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists payroll_runs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null
);
alter table payroll_runs enable row level security;
drop policy if exists "The office works with payroll runs" on payroll_runs;
create policy "The office works with payroll runs" on payroll_runs
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists worker_tasks (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  worker uuid,
  job_id uuid,
  title text not null,
  description text,
  priority text,
  category text,
  steps jsonb,
  status text not null default 'open',
  due_date date,
  done_at timestamptz,
  completed_at timestamptz,
  reviewed_at timestamptz,
  recurrence_rule text,
  required_specialty text,
  created_by uuid,
  origin text,
  created_at timestamptz default now(),
  assigned_by uuid,
  client_name text,
  client_email text,
  client_notes text,
  request_token text unique,
  location text,
  doc_path text,
  doc_name text,
  photo_before text,
  photo_after text,
  done_by uuid,
  completion_notes text,
  completed_signed boolean,
  actual_hours numeric,
  budget_hours numeric,
  reviewed_by uuid
);
alter table worker_tasks enable row level security;
drop policy if exists "The office works with worker tasks" on worker_tasks;
create policy "The office works with worker tasks" on worker_tasks
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists worker_certs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  name text not null,
  expires_on date,
  worker uuid not null,
  number text,
  issued_on date,
  photo text
);
alter table worker_certs enable row level security;
drop policy if exists "The office works with worker certs" on worker_certs;
create policy "The office works with worker certs" on worker_certs
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create table if not exists mileage_logs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references profiles on delete cascade,
  worker uuid not null,
  log_date date not null,
  from_label text,
  to_label text,
  km numeric not null,
  purpose text,
  job_id uuid,
  amount numeric,
  reimbursed_at timestamptz
);
alter table mileage_logs enable row level security;
drop policy if exists "The office works with mileage logs" on mileage_logs;
create policy "The office works with mileage logs" on mileage_logs
  using (employer = any ((select wf.businesses('read'))::uuid[]));
