create table if not exists admin_audit (
  id uuid primary key default gen_random_uuid(),
  actor uuid,
  actor_name text,
  actor_role text,
  action text not null,
  target_type text,
  target_id text,
  target_label text,
  detail jsonb,
  module text,
  owner uuid references profiles on delete cascade,
  created_at timestamptz default now()
);
alter table admin_audit enable row level security;
drop policy if exists "The office works with admin audit" on admin_audit;
create policy "The office works with admin audit" on admin_audit
  using (owner = any ((select wf.businesses('read'))::uuid[]));
create table if not exists tenant_activity_log (
  id uuid primary key default gen_random_uuid(),
  created_at timestamptz default now(),
  tenant_id uuid,
  actor_name text,
  actor_role text,
  module text,
  description text
);
alter table tenant_activity_log enable row level security;
