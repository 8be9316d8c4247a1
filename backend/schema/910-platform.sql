-- How the platform as a whole is doing, for its owner.

-- The work that this backend does by itself, and how it went the last time (backend/scheduled-work.ts).
create table if not exists wf.repeated_work (
  name text primary key,
  schedule text not null,
  last_start timestamptz,
  failure text
);

-- With what a database's own scheduler does, where it has one. Of the mail for Mondays the latest that went out counts, and no look at
-- whether one is due.
create or replace function admin_cron_health() returns table (
  jobname text, schedule text, active boolean, last_start timestamptz, last_status text, last_msg text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return query select w.name, w.schedule, true,
    case when w.name = 'owner_digest' and w.failure is null then (select nullif(max(sent_at), '-infinity') from wf.owner_digests) else w.last_start end,
    case when w.failure is null then 'succeeded' else 'failed' end, w.failure
    from wf.repeated_work w order by w.name;
  if to_regclass('cron.job') is null then return; end if;
  return query execute $runs$
    select j.jobname::text, j.schedule::text, j.active, r.start_time, r.status::text, r.return_message::text
    from cron.job j left join lateral (
      select start_time, status, return_message from cron.job_run_details d where d.jobid = j.jobid order by start_time desc limit 1) r on true
    order by 1 $runs$;
end $$;

-- How many there are of whom, what waits for a decision, and what came in from each service outside.
create or replace function admin_platform_kpis() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    select jsonb_build_object(
      'clients_total', count(*) filter (where wf.is_business(p)),
      'clients_7d', count(*) filter (where wf.is_business(p) and created_at > now() - interval '7 days'),
      'clients_30d', count(*) filter (where wf.is_business(p) and created_at > now() - interval '30 days'),
      -- Firms and their people keep the books of others and bill nobody here.
      'no_invoice_14d', count(*) filter (where wf.is_business(p) and is_agency is not true and not wf.only_keeps_books(p) and created_at < now() - interval '14 days'
        and not exists (select from invoices where owner = p.id)),
      'workers_total', count(*) filter (where role in ('worker', 'staff')),
      'agencies_active', count(*) filter (where is_agency and active is not false),
      'reviews_due', count(*) filter (where wf.is_business(p) and review_status = 'pending'))
    from private.profiles p) || (
    select jsonb_build_object('active_checkins', count(*), 'overdue_checkins', count(*) filter (where status = 'overdue'),
      'overdue_at', (array_agg(employer order by due_at) filter (where status = 'overdue'))[1])
    from safety_checkins where status <> 'ended') || jsonb_build_object(
    'as_of', now(),
    'waiting', jsonb_build_object(
      'applications', (select count(*) from affiliate_applications where coalesce(status, '') in ('', 'new', 'pending')),
      'partner_checks', (select count(*) from affiliate_profiles where kyc_status = 'submitted'),
      'agency_checks', (select count(*) from agency_accounts where kyc_status = 'submitted'),
      'agency_applications', (select count(*) from agency_applications where status = 'pending'),
      'industry_changes', (select count(*) from vertical_change_requests where status = 'pending'),
      'promotions', (select count(*) from agent_promotion_requests where status = 'pending'),
      'reviews', (select count(*) from reviews where coalesce(status, '') in ('', 'pending'))),
    'webhooks', (select coalesce(jsonb_agg(s order by source), '[]') from (
      select source, max(created_at) as last_at, count(*) filter (where created_at > now() - interval '7 days') as n7
      from webhook_events group by source) s));
end $$;

-- The accounts of all businesses, and their money in each currency, most of it first.
create or replace function platform_overview() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    select jsonb_build_object(
      'clients', count(*) filter (where wf.is_business(p)),
      'workers', count(*) filter (where role = 'worker'),
      'staff', count(*) filter (where role = 'staff'),
      'suspended', count(*) filter (where wf.is_business(p) and not active))
    from private.profiles p) || jsonb_build_object(
    'sums', (select coalesce(jsonb_agg(s order by billed desc), '[]') from (
      select wf.currency(s) as currency, sum(billed) as billed, sum(collected) as collected, sum(outstanding) as outstanding
      from (
        select owner, sum(amount) as billed, sum(amount_paid + case status when 'paid' then greatest(balance, 0) else 0 end) as collected,
          coalesce(sum(balance) filter (where open), 0) as outstanding
        from wf.asked group by owner) each left join client_settings s on client_id = owner
      group by 1) s),
    'on_clock', (select count(*) from time_entries where clock_out is null),
    'recent', (select jsonb_agg(r) from (
      select id, wf.account_name(p) as name, role, created_at from private.profiles p order by created_at desc, id desc limit 8) r));
end $$;

-- Every business with what it has billed, the latest first.
create or replace function list_platform_accounts(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select p.id, wf.account_name(p) as name, p.role, p.email, p.created_at, p.active is not false as active, p.reviewed_at, s.industry_pack, wf.currency(p.id) as currency,
      coalesce(nullif(p.review_status, ''), 'approved') as review,
      concat_ws(' ', coalesce(nullif(p.review_status, ''), 'approved'), case when not p.active then 'suspended' end) as state,
      (select wf.account_name(o) from owner_accounts a join private.profiles o on o.id = a.owner_user where a.client_id = p.id limit 1) as owner_name,
      (select count(*) from private.profiles w where w.employer = p.id and w.role = 'worker') as workers,
      (select jsonb_build_object('last_at', (select max(created_at) from invoices where owner = p.id), 'billed', coalesce(sum(amount), 0),
          'outstanding', coalesce(sum(balance) filter (where open), 0))
        from wf.asked where owner = p.id) as invoices,
      wf.words(p.business, p.full_name, p.email) as words
    from private.profiles p left join client_settings s on s.client_id = p.id where wf.is_business(p)
  $list$, '{created_at, name}', '{id}', p_owner, p_today, p_asked);
end $$;

create or replace function set_account_review(p_client uuid, p_status text) returns void
language plpgsql security definer set search_path = public as $$
begin
  if not wf.admin() then raise exception 'This is for administrators.' using errcode = '42501'; end if;
  if coalesce(p_status, '') not in ('approved', 'flagged') then raise exception 'An account is approved or flagged.' using errcode = '22023'; end if;
  update private.profiles p set review_status = p_status, reviewed_at = now() where id = p_client and wf.is_business(p);
  if not found then raise exception 'This account is gone, or no business any more. Reload the page.'; end if;
end $$;

-- The stock of all businesses, worth so much in each currency. What a warehouse is short of, `stock_by_location` says for each.
create or replace function platform_warehouse_audit() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    with kept as (
      select employer, sum(qty_on_hand * avg_cost) as value, bool_or(qty_on_hand > 0) as stocked,
        count(*) filter (where active and reorder_level > 0 and (material_id is null or least <= reorder_level)) as low
      from private.materials left join (
        select material_id, min(on_hand) filter (where kind = 'warehouse') as least
        from stock_levels join stock_locations p on p.id = location_id group by material_id) shelves on material_id = materials.id
      group by employer)
    select jsonb_build_object(
      'inventory_value', (select coalesce(jsonb_agg(v order by value desc), '[]') from (
        select wf.currency(employer) as currency, round(sum(value), 2) as value from kept where value is not null group by 1) v),
      'businesses_with_stock', (select count(*) from kept where stocked),
      'low_stock', (select coalesce(sum(low), 0) from kept),
      'locations', (select count(*) from stock_locations),
      'movements', (select count(*) from stock_movements),
      'deliveries', (select count(*) from deliveries),
      'suppliers', (select count(*) from suppliers where active),
      'warehouse_staff', (select count(*) from warehouse_staff where active),
      'global_skus', (select count(*) from global_skus)));
end $$;

create or replace function list_global_skus() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (select coalesce(jsonb_agg(s order by name, barcode), '[]') from global_skus s);
end $$;

create or replace function upsert_global_sku(p_barcode text, p_name text, p_category text default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  if coalesce(trim(p_barcode), '') = '' or coalesce(trim(p_name), '') = '' then
    raise exception 'Barcode and part name are required.' using errcode = '22023';
  end if;
  insert into global_skus (barcode, name, category) values (trim(p_barcode), trim(p_name), nullif(trim(p_category), ''))
  on conflict (barcode) do update set name = excluded.name, category = excluded.category;
end $$;

create or replace function delete_global_sku(p_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  delete from global_skus where id = p_id;
end $$;

-- Codes that were scanned and that nothing carries, until the dictionary knows them, and what the services outside reported.
create or replace function platform_error_dispatch() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    with misses as (
      select barcode, created_at from scan_log
      where not matched and created_at > now() - interval '30 days' and not exists (select from global_skus k where k.barcode = trim(scan_log.barcode)))
    select jsonb_build_object(
      'scan_miss_24h', count(*) filter (where created_at > now() - interval '24 hours'),
      'scan_miss_7d', count(*) filter (where created_at > now() - interval '7 days'),
      'recent_misses', (select coalesce(jsonb_agg(m), '[]') from (
        select barcode, count(*) as count, max(created_at) as last from misses group by barcode order by last desc limit 50) m))
    from misses) || (
    select jsonb_build_object('webhook_24h', count(*), 'webhook_fail_24h', count(*) filter (where status is distinct from 'received'))
    from webhook_events where created_at > now() - interval '24 hours') || jsonb_build_object(
    'recent_webhook', (select coalesce(jsonb_agg(e), '[]') from (
      select created_at as at, type, status, detail from webhook_events order by created_at desc limit 50) e));
end $$;

-- The industry decides what a business calls things, and which views it has. Its own people find it changed when they next come.
create or replace function admin_set_client_vertical(p_client uuid, p_pack text) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  if not exists (select from private.profiles p where id = p_client and wf.is_business(p)) then
    raise exception 'This account is gone, or no business any more. Reload the page.';
  end if;
  if coalesce(trim(p_pack), '') = '' then raise exception 'Choose a work type.' using errcode = '22023'; end if;
  insert into client_settings (client_id, industry_pack, updated_at) values (p_client, trim(p_pack), now())
  on conflict (client_id) do update set industry_pack = excluded.industry_pack, updated_at = excluded.updated_at;
end $$;

-- The latest hundred things that people did, everywhere or in one business, and of one kind or all.
create or replace function platform_activity(p_client uuid default null, p_module text default null) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    select coalesce(jsonb_agg(to_jsonb(l) || jsonb_build_object('client', wf.account_name(p)) order by l.created_at desc, l.id desc), '[]')
    from (
      select * from tenant_activity_log
      where (p_client is null or tenant_id = p_client) and (p_module is null or module = p_module)
      order by created_at desc, id desc limit 100) l
    left join private.profiles p on p.id = l.tenant_id);
end $$;
