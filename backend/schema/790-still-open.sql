-- What may have been open too long, each kind by itself. Which of it has, and how that is told, the console decides.

create or replace function wf.open_invoices(business uuid, today date) returns jsonb language sql stable as $$
  select invoice_sums(business, today) -> 'overdue'
$$;

create or replace function wf.open_changes(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(c order by id), '[]') from (
    select id, job_id, title, status, greatest(0, wf.left_of_extra(c.id)) as due, signer_name, decided_at, created_at
    from private.change_orders c where employer = business and told.status(c) <> 'invoiced') c
$$;

create or replace function wf.open_incidents(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(i), '[]') from (select status, occurred_at from incidents where employer = business order by id) i
$$;

-- Many are never answered. The list has room for the eight that wait longest, and counts the others.
create or replace function wf.open_estimates(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(e), '[]') from (
    select id, number, issued_on, wf.estimate_state(status, valid_until, today) = 'expired' as expired, count(*) over () as waiting
    from estimates where owner = business and status = 'sent' and issued_on <= today - 7 order by issued_on, id limit 8) e
$$;

create or replace function wf.open_time(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(t), '[]') from (
    select clock_out from time_entries where employer = business and not approved and clock_out is not null) t
$$;

create or replace function wf.open_requests(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(p), '[]') from (
    select created_at from purchase_orders where employer = business and status = 'pending_office') p
$$;

create or replace function wf.open_tasks(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(t), '[]') from (
    select status, due_date from worker_tasks
    where employer = business and status <> 'done' and due_date is not null and worker is not null) t
$$;

create or replace function wf.open_reviews(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(t), '[]') from (
    select done_at, completed_at from worker_tasks
    where employer = business and status = 'done' and reviewed_at is null and worker is not null) t
$$;

create or replace function wf.open_callbacks(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(c), '[]') from (select status, reported_on from callbacks where employer = business) c
$$;

create or replace function wf.open_services(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(e), '[]') from (
    select next_service from equipment where employer = business and status <> 'retired') e
$$;

-- When the tools in use were last taken out.
create or replace function wf.open_checkouts(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(l), '[]') from (
    select equipment_id, max(at) as at from equipment_log
    where employer = business and action = 'checkout'
      and equipment_id in (select id from equipment where employer = business and status = 'in_use')
    group by equipment_id) l
$$;

create or replace function wf.open_warranties(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(w), '[]') from (
    select expiry_date from warranties where employer = business and status <> 'void') w
$$;

create or replace function wf.open_receipts(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(e), '[]') from (select created_at from expenses where client_id = business and not approved) e
$$;

create or replace function wf.open_checkins(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(c), '[]') from (select id from safety_checkins where employer = business and status = 'overdue') c
$$;

-- Nobody renews those of somebody who has left.
create or replace function wf.open_certificates(business uuid, today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(c), '[]') from (
    select expires_on from worker_certs where employer = business and expires_on is not null
      and not exists (select from profiles where id = worker and not active)) c
$$;

-- In one answer, because a phone waits longer for each question than for what it brings. A part that can't be read is missing.
create or replace function open_work(p_business uuid, p_parts text[], p_today date) returns jsonb language sql stable as $$
  select coalesce(jsonb_object_agg(name, wf.part('open_' || name, p_business, p_today)), '{}')
  from unnest('{invoices, changes, incidents, estimates, time, requests, tasks, reviews, callbacks, services, checkouts,
    warranties, receipts, checkins, certificates}'::text[]) name
  where name = any (p_parts)
$$;
