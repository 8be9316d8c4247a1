-- First columns; rights follow.

create table if not exists flha (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  job_id uuid,
  assessment_date date,
  created_at timestamptz default now(),
  created_by uuid not null,
  risks text[],
  control_measures text,
  status text,
  gps_lat numeric,
  gps_lng numeric,
  site_label text,
  submitted_at timestamptz,
  submitted_by uuid
);
alter table flha enable row level security;

create table if not exists flha_ack (
  flha_id uuid not null,
  worker uuid not null,
  signed_at timestamptz,
  signature text,
  employer uuid not null,
  read_at timestamptz
);
alter table flha_ack enable row level security;

create table if not exists incidents (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  status text,
  occurred_at timestamptz,
  job_id uuid,
  worker uuid,
  reported_by uuid,
  kind text,
  category text,
  severity text,
  lost_time boolean,
  description text,
  corrective_action text,
  resolved_at timestamptz,
  photo text
);
alter table incidents enable row level security;

create table if not exists safety_items (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  active boolean default true,
  topic_date date,
  job_id uuid,
  title text not null,
  kind text default 'toolbox',
  presented_by text,
  status text,
  hazards text,
  body text,
  ppe text[],
  actions text,
  created_at timestamptz default now(),
  submitted_at timestamptz,
  submitted_by uuid
);
alter table safety_items enable row level security;

create table if not exists safety_ack (
  safety_item uuid not null,
  worker uuid not null,
  signed_at timestamptz,
  signature text,
  ppe_confirmed boolean,
  employer uuid not null,
  read_at timestamptz
);
alter table safety_ack enable row level security;

create table if not exists safety_checkins (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null,
  due_at timestamptz not null,
  status text not null,
  worker uuid not null,
  interval_min integer default 60,
  last_ok_at timestamptz,
  started_at timestamptz default now(),
  ended_at timestamptz,
  lat numeric,
  lng numeric
);
alter table safety_checkins enable row level security;

