-- Who did what.

-- Every significant change leaves one row, written by the page that made it. Rows are never changed or deleted.
create table if not exists admin_audit (
  id uuid primary key default gen_random_uuid(),
  actor uuid,
  actor_name text,
  actor_role text,
  action text not null,
  module text,
  target_type text,
  target_id text,
  target_label text,
  detail jsonb,
  owner uuid,
  created_at timestamptz not null default now()
);
create index if not exists admin_audit_newest on admin_audit (created_at desc);
create index if not exists admin_audit_owner on admin_audit (owner, created_at desc);
create index if not exists admin_audit_target on admin_audit (target_id, created_at desc);
create index if not exists admin_audit_operators on admin_audit (created_at desc) where wf.runs_platform(actor_role);

select wf.name_steps('sign_trail');
create or replace trigger before_10_audit_actor before insert on admin_audit for each row execute function wf.sign_trail();

alter table admin_audit enable row level security;
create policy "Who sees money reads the trail of the business" on admin_audit for select
  using (owner = any ((select wf.businesses('books'))::uuid[]));
create policy "The office reads the trail of everything but money" on admin_audit for select
  using (owner = any ((select wf.businesses('read'))::uuid[]) and coalesce(module, target_type, '') not in
    ('invoice', 'estimate', 'receipt', 'expense', 'payment', 'payroll', 'change_order', 'recurring', 'item'));
create policy "Administrators read every trail" on admin_audit for select using ((select wf.admin()));
-- Whoever only looks leaves one, too, of what they export.
create policy "People leave a trail where they work" on admin_audit for insert
  with check (owner = any ((select wf.businesses('read'))::uuid[]) or owner = (select wf.crew_of()));

-- Whose record somebody names who runs the platform. What they do to no business's record stays with them.
create or replace function wf.business_of_record(kind text, id text) returns uuid
language plpgsql stable security definer set search_path = public as $$
declare
  held_in constant regclass := (select name from (values
    ('invoice', 'public.invoices'), ('estimate', 'public.estimates'), ('receipt', 'public.sales_receipts'), ('expense', 'public.expenses'),
    ('customer', 'private.customers'), ('item', 'public.items'), ('job', 'private.jobs'), ('project', 'private.jobs'),
    ('payroll', 'public.worker_payments'), ('incident', 'public.incidents'), ('marketplace_connection', 'public.marketplace_connections'),
    ('purchase_order', 'public.purchase_orders'), ('material_order', 'public.purchase_orders'), ('work_order', 'public.work_orders'),
    ('change_order', 'private.change_orders'), ('callback', 'public.callbacks'), ('service_visit', 'public.service_visits')
  ) known (kind, name) where known.kind = business_of_record.kind);
  business uuid;
begin
  if held_in is not null then
    execute format('select %I from %s where id = $1', wf.business_column(held_in), held_in) into business using wf.as_id(id);
  end if;
  -- What is done to pay is about a payment or about a person.
  return coalesce(business, case when kind in ('client', 'account', 'payroll') then wf.employer_of(id) end);
end $$;

-- The trail names who is signed in, whatever the page said, and belongs to the business whose record was changed.
create or replace function wf.sign_trail() returns trigger language plpgsql security definer set search_path = public as $$
declare
  person private.profiles;
begin
  if auth.uid() is null then return new; end if;
  select * into person from private.profiles where id = auth.uid();
  new.actor := auth.uid();
  new.actor_name := coalesce(nullif(person.full_name, ''), nullif(person.business, ''), auth.email());
  new.owner := coalesce(new.owner, wf.acting_business());
  if wf.runs_platform(person.role) and new.owner = person.id and wf.asked_business() is null then
    new.owner := coalesce(wf.business_of_record(new.target_type, new.target_id), new.owner);
  end if;
  new.actor_role := case
    when person.role = 'client' and new.owner <> person.id
      and not exists (select from owner_accounts where owner_user = person.id and client_id = new.owner) then 'agency'
    -- In their own business they are its owner like any other.
    when wf.runs_platform(person.role) and wf.asked_business() = new.owner and wf.works_for(person.id, new.owner) then 'client'
    else person.role end;
  new.created_at := now();
  return new;
end $$;

-- What the people who run the platform did, the latest first. An account is named by what it is called where the page named its id alone.
create or replace function operators_trail() returns table (created_at timestamptz, actor_name text, action text, target text)
language plpgsql stable security definer set search_path = public as $$
begin
  if not wf.admin() then raise exception 'This is for administrators.' using errcode = '42501'; end if;
  return query select a.created_at, a.actor_name, a.action, coalesce(nullif(a.target_label, ''), wf.account_name(p), a.target_type)
    from (select * from admin_audit where wf.runs_platform(actor_role) order by admin_audit.created_at desc limit 500) a
    left join private.profiles p on p.id = wf.as_id(a.target_id)
    order by a.created_at desc;
end $$;

-- What signed-in people do in each business, for the platform's owner.
create table if not exists tenant_activity_log (
  id bigint generated always as identity primary key,
  created_at timestamptz not null default now(),
  tenant_id uuid,
  actor_name text,
  actor_role text,
  module text,
  description text
);
create index if not exists tenant_activity_log_newest on tenant_activity_log (created_at desc);
create index if not exists tenant_activity_log_tenant on tenant_activity_log (tenant_id, created_at desc);

alter table tenant_activity_log enable row level security;
create policy "The super-admin reads all activity" on tenant_activity_log for select using ((select wf.super_admin()));
revoke insert, update, delete on tenant_activity_log from anon, authenticated;

-- Arguments: the fields of the business and of the record's name, and what a record is called.
create or replace function wf.log_activity() returns trigger language plpgsql security definer set search_path = public as $$
declare
  record jsonb := to_jsonb(case tg_op when 'DELETE' then old else new end);
begin
  insert into tenant_activity_log (tenant_id, actor_name, actor_role, module, description)
  select (record ->> tg_argv[0])::uuid, coalesce(nullif(full_name, ''), nullif(business, ''), email), role, tg_table_name,
    concat_ws(' ', tg_argv[2], record ->> tg_argv[1], case tg_op when 'INSERT' then 'added' when 'DELETE' then 'deleted' else 'changed' end)
  from private.profiles where id = auth.uid();
  return null;
end $$;
