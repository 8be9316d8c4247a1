-- How the platform grows: the first ten contractors, who stays, and where businesses come from. For its owner alone.

-- What the business is called that the platform's owner runs on it. The server writes its setting OWN_BUSINESS here.
create table if not exists wf.own_business (name text primary key);

-- Every business, and whether it counts as a customer like any other. The owner's own never does, nor what their logins hold. Firms that
-- keep the books of others and have billed nobody are none, and stand here only when they are asked for; their people never do.
create or replace function wf.platform_businesses(with_firms boolean default false) returns table (
  client_id uuid, business text, email text, signed_up timestamptz, arms_length boolean, is_own boolean, why text)
language sql stable as $$
  select p.id, nullif(trim(p.business), ''), p.email, p.created_at, not (own.held or own.named) and x.client_id is null,
    own.held or own.named, case when own.held then 'held by an owner login' when own.named then 'the platform''s own business' when x.client_id is not null then 'excluded: ' || coalesce(x.reason, 'by hand')
      else 'a customer like any other' end
  from private.profiles p left join growth_excluded_tenants x on x.client_id = p.id
  cross join lateral (select p.role = 'super_admin' or exists (
    select from owner_accounts a join private.profiles o on o.id = a.owner_user where a.client_id = p.id and o.role = 'super_admin') as held,
    exists (select from wf.own_business o where lower(o.name) in (lower(trim(p.business)),
      (select lower(trim(s.business_name)) from client_settings s where s.client_id = p.id))) as named) own
  where wf.is_business(p) and not wf.only_keeps_books(p) and (with_firms or not p.is_agency or exists (select from invoices where owner = p.id))
$$;

create or replace function admin_set_growth_exclusion(p_client uuid, p_excluded boolean, p_reason text default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  if p_excluded then
    insert into growth_excluded_tenants (client_id, reason) values (p_client, nullif(trim(p_reason), '')) on conflict do nothing;
  else
    delete from growth_excluded_tenants where client_id = p_client;
  end if;
end $$;

-- What a business did last: planned a job, wrote an invoice, or clocked in.
create or replace function wf.last_activity(business uuid) returns timestamptz language sql stable as $$
  select greatest((select max(created_at) from private.jobs where employer = business),
    (select max(created_at) from invoices where owner = business), (select max(clock_in) from time_entries where employer = business))
$$;

-- How far the customers came, and who brought them.
create or replace function wf.production_target() returns jsonb language sql stable as $$
  select jsonb_build_object('target', 10, 'retained_90', count(*) filter (where retained_90),
    'retained_90_affiliate', count(*) filter (where retained_90 and affiliate_id is not null),
    'retained_90_direct', count(*) filter (where retained_90 and affiliate_id is null),
    'affiliates_active', count(distinct affiliate_id),
    'funnel', jsonb_build_object('affiliate_sourced', count(affiliate_id), 'direct_sourced', count(*) - count(affiliate_id), 'signups', count(*),
      'activated', count(*) filter (where activated), 'first_real_job', count(*) filter (where worked), 'first_payment', count(*) filter (where paid),
      'paying', count(*) filter (where paying), 'retained_30', count(*) filter (where retained_30), 'retained_90', count(*) filter (where retained_90)))
    || (select jsonb_build_object('excluded', count(*), 'excluded_auto', count(*) filter (where is_own))
      from wf.platform_businesses() where not arms_length)
  from wf.platform_businesses() join wf.progress using (client_id) left join wf.brought on subject_id = client_id where arms_length
$$;

create or replace function admin_production_target() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.production_target();
end $$;

create or replace function admin_affiliate_funnel() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    select coalesce(jsonb_agg(f order by signups desc, code), '[]') from (
      select p.full_name as affiliate, a.code, count(*) as signups, count(*) filter (where activated) as activated,
        count(*) filter (where paid) as first_payment, count(*) filter (where paying) as paying,
        count(*) filter (where retained_30) as retained_30, count(*) filter (where retained_90) as retained_90,
        (select count(*) from referral_clicks c where c.code = a.code and c.created_at > now() - interval '90 days') as clicks_90d
      from wf.platform_businesses() b join wf.progress using (client_id) join wf.brought on subject_id = client_id
        join affiliate_profiles a on a.user_id = affiliate_id join private.profiles p on p.id = affiliate_id
      where b.arms_length group by p.id, a.user_id) f);
end $$;

-- What the channels brought, from the ledger that all of them write. An entry about a business itself brought what that pays the platform.
create or replace function admin_acquisition_overview() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    with known as materialized (
      select b.*, s.status, p.activated, p.paying
      from wf.platform_businesses(with_firms => true) b join wf.progress p using (client_id) left join wf.subscribers s using (client_id)
      where b.client_id in (select client_id from acquisition_ledger)),
    paid as (select client_id, sum(kept) as amount from wf.subscription_payments group by 1),
    brought as (
      select channel, client_id, min(attributed_at) as since, sum(fee_accrued) as fees, sum(reward_accrued) as rewards,
        sum(case when id = client_id then coalesce(paid.amount, 0) else revenue_attributed end) as revenue,
        count(*) as connections, count(*) filter (where status = 'hired') as hires
      from acquisition_ledger left join paid using (client_id) group by 1, 2)
    select jsonb_build_object(
      'channels', (select coalesce(jsonb_agg(c order by attributed desc, channel), '[]') from (
        select channel, count(*) as attributed, count(*) filter (where since > now() - interval '30 days') as attributed_30d,
          count(*) filter (where activated) as activated, count(*) filter (where paying) as paying_now,
          sum(connections) as connections, sum(hires) as hires, sum(revenue) as revenue, sum(fees) as fees, sum(rewards) as rewards
        from brought join known using (client_id) group by channel) c),
      'tenants', (select coalesce(jsonb_agg(to_jsonb(t) - 'since' order by since desc, id), '[]') from (
        select k.client_id as id, k.business, k.email, not k.arms_length as excluded, first.channel as first_touch, first.source_code as code,
          first.attributed_at as since, wf.platform_day(first.attributed_at) as first_touch_at, wf.platform_day(k.signed_up) as signed_up,
          k.status as subscription_status, coalesce(s.stripe_charges_enabled, false) as stripe,
          (select count(*) from acquisition_ledger where client_id = k.client_id) as events,
          (select coalesce(sum(amount_paid), 0) from invoices where owner = k.client_id and amount_paid > 0) as paid_total,
          wf.currency(k.client_id) as currency
        from known k left join client_settings s on s.client_id = k.client_id
        cross join lateral (select * from acquisition_ledger where client_id = k.client_id order by attributed_at, id limit 1) first) t)));
end $$;
create or replace function wf.tie_target() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.client_id := (select id from private.profiles where lower(email) = lower(new.email) and role = 'client' order by created_at limit 1);
  return new;
end $$;

create or replace function wf.tie_business() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update cohort_targets set client_id = new.id where client_id is null and lower(email) = lower(new.email);
  return null;
end $$;

create or replace function wf.cohort() returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(to_jsonb(c) - 'created_at' order by c.created_at, c.id), '[]') from (
    select t.*, coalesce(not b.arms_length, false) as excluded, b.business as tenant_business, b.signed_up as account_at,
      coalesce(s.stripe_charges_enabled, false) as stripe_connected, j.first_job_at, j.jobs, i.first_paid_at, i.paid_total,
      wf.currency(t.client_id) as currency, wf.last_activity(t.client_id) as last_activity_at
    from cohort_targets t left join wf.platform_businesses() b on b.client_id = t.client_id
    left join client_settings s on s.client_id = t.client_id
    cross join lateral (select min(created_at) as first_job_at, count(*) as jobs from private.jobs where employer = t.client_id) j
    cross join lateral (
      select min(coalesce(paid_on, issued_on)) filter (where status = 'paid' and amount_paid > 0) as first_paid_at, coalesce(sum(amount_paid), 0) as paid_total
      from invoices where owner = t.client_id) i) c
$$;

create or replace function admin_cohort_board() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return jsonb_build_object('targets', wf.cohort());
end $$;

-- One date of a form, as the database keeps it, if the form has it.
create or replace function wf.typed_day(entered jsonb, field text, label text) returns jsonb language plpgsql immutable as $$
declare
  entry constant text := entered ->> field;
begin
  if not entered ? field then return '{}'; end if;
  if entry !~ '^\d{4}-\d\d?-\d\d?$' then raise invalid_datetime_format; end if;
  return jsonb_build_object(field, entry::date);
exception when others then
  raise exception '%: "%" is no date. Write it as YYYY-MM-DD.', label, entry using errcode = '22007';
end $$;

-- What isn't in `p` stays as it was, and an empty text takes it away. A page names the id of a new one, too: sent again after a lost
-- answer, it is one contractor.
create or replace function admin_cohort_upsert(p jsonb) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  target cohort_targets;
  entered jsonb;
begin
  perform wf.for_super_admin();
  select coalesce(jsonb_object_agg(key, nullif(trim(value), '')), '{}') into entered from jsonb_each_text(p);
  select * into target from cohort_targets where id = (entered ->> 'id')::uuid for update;
  target.id := coalesce(target.id, (entered ->> 'id')::uuid, gen_random_uuid());
  target.created_at := coalesce(target.created_at, now());
  entered := entered - '{id, client_id, created_at}'::text[]
    || wf.typed_day(entered, 'contacted_at', 'Contacted') || wf.typed_day(entered, 'demo_at', 'Demo');
  if exists (
    select from jsonb_each_text(p -> 'known') known join jsonb_each_text(entered) new using (key)
    where coalesce(to_jsonb(target) ->> key, '') not in (known.value, coalesce(new.value, ''))) then
    raise exception 'Not saved: this has been changed on another page meanwhile. Look at it again first.';
  end if;
  target := jsonb_populate_record(target, entered);
  target.status := lower(coalesce(target.status, 'open'));
  if target.name is null then raise exception 'Enter the contractor''s name.' using errcode = '22023'; end if;
  if target.email !~ '^[^@\s]+@[^@\s]+\.[^@\s]+$' then
    raise exception '"%" is no email address.', target.email using errcode = '22023';
  end if;
  if target.status not in ('open', 'won', 'lost', 'parked') then
    raise exception 'The status is open, won, lost or parked, not "%".', target.status using errcode = '22023';
  end if;
  insert into cohort_targets select target.* on conflict (id) do update set
    (name, business, trade, city, region, email, phone, source, contacted_at, demo_at, status, lost_reason, note)
    = (excluded.name, excluded.business, excluded.trade, excluded.city, excluded.region, excluded.email, excluded.phone, excluded.source,
      excluded.contacted_at, excluded.demo_at, excluded.status, excluded.lost_reason, excluded.note);
  return target.id;
end $$;

-- The board as a mail to the owner: on Mondays at six where the platform is run, and whenever they ask for it. The backend writes it
-- (backend/owner-digest.ts).
create table if not exists wf.owner_digests (
  due_at timestamptz primary key,
  sent_at timestamptz
);
create or replace function wf.latest_monday() returns timestamptz language sql stable as $$
  select (date_trunc('week', now() at time zone wf.platform_zone() - interval '6 hours') + interval '6 hours') at time zone wf.platform_zone()
$$;
-- A new platform has nothing to tell of the week before.
insert into wf.owner_digests select wf.latest_monday(), '-infinity' where not exists (select from wf.owner_digests);

create or replace function wf.owner_inboxes() returns text[] language sql stable as $$
  select array(select distinct lower(email) from private.profiles where role = 'super_admin' and email <> '' order by 1)
$$;

create or replace function admin_send_owner_digest() returns int
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  insert into wf.owner_digests select now() where not exists (select from wf.owner_digests where sent_at is null);
  return cardinality(wf.owner_inboxes());
end $$;

-- Month by month, of the customers and of all. Money counts as their own reports have it: on the day it came in. A job is verified when
-- the crew clocked in on it and an invoice of it was paid, and counts once, in the month in which the first payment was recorded. An
-- invoice that was only marked as paid has no payment on record; its day stands in. `invoices_received` holds all that is added up, so that
-- half a million invoices needn't be read.
create or replace function wf.growth_months(first date) returns table (
  month text, jobs_verified numeric, gmv numeric, signups numeric, jobs_verified_all numeric, gmv_all numeric) language sql stable as $$
  with customers as materialized (select client_id, signed_up from wf.platform_businesses() where arms_length),
  paid_jobs as (
    select i.owner, job_id, least(min(p.created_at),
      min((coalesce(i.paid_on, issued_on) + time '12:00') at time zone wf.platform_zone()) filter (where p.id is null)) as recorded_at
    from invoices i left join invoice_payments p on p.invoice_id = i.id where amount_paid > 0 and job_id is not null group by i.owner, job_id),
  days (day, jobs, gmv, signups, jobs_all, gmv_all) as (
    select first + make_interval(months => ahead), 0, 0, 0, 0, 0 from generate_series(0, 11) ahead
    union all
    select (recorded_at at time zone wf.platform_zone())::date, count(*) filter (where owner in (select client_id from customers)), 0, 0,
      count(*), 0
    from paid_jobs where job_id in (select t.job_id from time_entries t) group by 1
    union all
    select received_on, 0, sum(amount) filter (where owner in (select client_id from customers)), 0, 0, sum(amount) from wf.received group by 1
    union all
    select wf.platform_month(signed_up), 0, 0, count(*), 0, 0 from customers group by 1)
  select to_char(day, 'YYYY-MM'), sum(jobs), coalesce(sum(d.gmv), 0), sum(d.signups), sum(jobs_all), sum(d.gmv_all)
  from days d where day >= first and day < first + interval '1 year' group by 1
$$;

-- Those who signed up in the same month, and how far they came: a job planned, one or two on which the crew clocked in, an invoice
-- that left the drafts, and something done so many days later or after that. Until the last of them has been there that long, nobody
-- can tell.
create or replace function wf.growth_cohorts(first date) returns jsonb language sql stable as $$
  with joined as materialized (
    select b.*, wf.last_activity(client_id) - signed_up as stayed, exists (select from private.jobs where employer = client_id) as activated,
      exists (select from invoices where owner = client_id and status <> 'draft') as invoiced, (
        select count(*) from (select from private.jobs j where employer = client_id
          and exists (select from time_entries where job_id = j.id) limit 2) first_two) as worked
    from wf.platform_businesses() b where arms_length and wf.platform_month(signed_up) >= first)
  select coalesce(jsonb_agg(c order by signup_month), '[]') from (
    select to_char(wf.platform_month(signed_up), 'YYYY-MM') as signup_month, count(*) as signups, count(*) filter (where activated) as activated,
      count(*) filter (where worked > 0) as first_job, count(*) filter (where invoiced) as first_invoice,
      count(*) filter (where worked > 1) as second_job,
      case when max(signed_up) < now() - interval '30 days' then count(*) filter (where stayed >= interval '30 days') end as active_30,
      case when max(signed_up) < now() - interval '60 days' then count(*) filter (where stayed >= interval '60 days') end as active_60,
      case when max(signed_up) < now() - interval '90 days' then count(*) filter (where stayed >= interval '90 days') end as active_90
    from joined group by 1) c
$$;

-- Compiling its queries would take longer than they do.
create or replace function admin_growth_metrics() returns jsonb
language plpgsql stable security definer set search_path = public set jit = off as $$
declare
  first constant date := wf.platform_month(now()) - interval '11 months';
  months jsonb;
begin
  perform wf.for_super_admin();
  select jsonb_agg(m order by month) into months from wf.growth_months(first) m;
  return jsonb_build_object('generated_at', now(), 'months', months, 'cohorts', wf.growth_cohorts(first),
    'trailing12', (select jsonb_build_object('jobs_verified', sum(jobs_verified), 'gmv', sum(gmv), 'jobs_verified_all', sum(jobs_verified_all),
      'gmv_all', sum(gmv_all)) from jsonb_to_recordset(months) m (jobs_verified int, gmv numeric, jobs_verified_all int, gmv_all numeric))) || (
    select jsonb_build_object(
      'basis', jsonb_build_object('tenants_arms_length', count(*) filter (where arms_length), 'tenants_total', count(*),
        'arms_length_rule', 'every business except the platform''s own, those of the owner''s logins and those excluded by hand'),
      'tenants', coalesce(jsonb_agg(to_jsonb(b) - 'is_own' order by signed_up desc, client_id), '[]'))
    from wf.platform_businesses() b);
end $$;

-- What contractors answered about being short of hands, the newest answer first.
create or replace function admin_list_labour_signals() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    select coalesce(jsonb_agg(a order by answered_at desc), '[]') from (
      select s.updated_at as answered_at, wf.account_name(p) as business, p.email, s.last_gap, s.gap_frequency, s.gap_cost, s.trade, s.notes
      from contractor_labour_signals s join private.profiles p on p.id = s.client_id) a);
end $$;

-- They read everything, so only the procedures above ask them.
revoke execute on function wf.platform_businesses, wf.last_activity, wf.cohort, wf.production_target, wf.growth_months,
  wf.growth_cohorts, wf.owner_inboxes from public, anon, authenticated;
