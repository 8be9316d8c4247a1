-- What the people who run the platform read of all businesses at once. Asking for each row whether its reader may act for its business
-- takes seconds with thousands of them, so these ask once who is there.
create or replace function wf.for_operators() returns void language plpgsql stable as $$
begin
  if not wf.operator() then
    raise exception 'This is for the people who run the platform.' using errcode = '42501';
  end if;
end $$;

-- The same for what only the platform's owner decides.
create or replace function wf.for_super_admin() returns void language plpgsql stable as $$
begin
  if not wf.super_admin() then
    raise exception 'This is for the owner of the platform.' using errcode = '42501';
  end if;
end $$;

-- What an account is called where businesses stand side by side: their owners may share a name.
create or replace function wf.account_name(account private.profiles) returns text language sql immutable as $$
  select coalesce(nullif(trim(account.business), ''), nullif(trim(account.full_name), ''), left(account.id::text, 8))
$$;

-- Whoever comes to run the platform keeps the business that they had. It has a name, which the accounts of the others have not.
create or replace function wf.has_company_name(business uuid) returns boolean
language plpgsql stable security definer set search_path = public as $$
begin
  return exists (select from client_settings where client_id = business and trim(business_name) <> '');
end $$;
create or replace function wf.is_business(account private.profiles) returns boolean language sql stable as $$
  select account.role = 'client' or wf.runs_platform(account.role) and (trim(account.business) <> '' or wf.has_company_name(account.id)) is true
$$;
-- Who helps with support looks after none of the others who run the platform.
create or replace function wf.looks_after(account private.profiles) returns boolean language sql stable as $$
  select not wf.runs_platform(account.role) or account.id = auth.uid() or wf.admin()
$$;

-- Whose records there may be, the oldest first, and how much waits for an answer.
create or replace function admin_start() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_operators();
  return jsonb_build_object(
    'accounts', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', wf.account_name(p), 'role', role, 'is_business', wf.is_business(p)) order by created_at, id), '[]')
      from private.profiles p where role is distinct from 'worker' and wf.looks_after(p)),
    'people', (select count(*) from private.profiles),
    'contact', (select count(*) from messages where type = 'contact' and status = 'open'),
    'support', (select count(*) from messages where type = 'support' and status = 'open'));
end $$;

-- The businesses with their crews, the oldest first.
create or replace function list_clients(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_operators();
  return wf.portion($list$
    select p.id, wf.account_name(p) as name, role, managed, active is not false as active, created_at,
      case when active is not false then 'active' else 'locked' end as state,
      (select count(*) from private.profiles w where w.employer = p.id and w.role = 'worker' and w.active is not false) as crew,
      (select count(*) from worker_invites where employer = p.id) as invited,
      (select count(*) from time_entries where employer = p.id and clock_out is null) as working,
      wf.words(business, full_name, email) as words
    from private.profiles p where wf.is_business(p) and wf.looks_after(p)
  $list$, '{created_at, name}', '{id}', p_owner, p_today, case when p_asked ? 'sort' then '{}' else '{"up": true}'::jsonb end || p_asked);
end $$;

-- Everybody who works in a crew, and after them who was invited and hasn't signed up.
create or replace function list_all_workers(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_operators();
  return wf.portion($list$
    select w.*, wf.account_name(e) as employer_name, wf.words(w.name, wf.account_name(e), w.trade, w.level) as words
    from (
      select id, coalesce(nullif(trim(business), ''), nullif(trim(full_name), ''), 'Worker') as name, employer, trade, level, wf.rate_on(p) as pay_rate,
        'active' as state, 2 as place, created_at from private.profiles p where role = 'worker'
      union all
      select id, email, employer, trade, level, pay_rate, 'invited', 1, created_at from worker_invites) w
    left join private.profiles e on e.id = w.employer
  $list$, '{place, name}', '{created_at, id}', p_owner, p_today, p_asked);
end $$;

-- By what somebody finds an invoice among those of all businesses. The index holds it, so whoever changes it makes a new one.
create or replace function wf.invoice_text(number text, customer text, amount numeric) returns text language sql immutable as $$
  select left(coalesce(number, ''), 5000) || ' ' || left(coalesce(customer, ''), 5000) || ' ' || coalesce(amount::text, '')
$$;

-- The invoices of a business, or without one those of all. The index holds 1086.5 where the list shows 1,086.50.
create or replace function list_all_invoices(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  wanted constant text := wf.holding(p_asked ->> 'search');
  amount constant numeric := case when p_asked ->> 'search' ~ '^-?[0-9][0-9.,\s\u00a0\u202f]*[.,][0-9]{2}$'
    then regexp_replace(p_asked ->> 'search', '[^-0-9]', '', 'g')::numeric / 100 end;
begin
  perform wf.for_operators();
  return wf.portion(format($list$
    select i.id, i.number, i.owner, wf.account_name(p) as client, i.customer_name, i.amount, i.amount_paid, i.status, i.due_on, i.issued_on,
      i.payment_method, i.created_at, wf.invoice_state(i.status, i.due_on, $2) as state, wf.currency(i.owner) as currency, null::text as words
    from invoices i left join private.profiles p on p.id = i.owner where %s and %s
  $list$, case when p_owner is null then 'true' else 'i.owner = $1' end,
    case when wanted is null then 'true' else format('(wf.invoice_text(i.number, i.customer_name, i.amount) ilike %L or i.owner = any (%L)
        or wf.invoice_text(i.number, i.customer_name, i.amount) ilike %L and i.amount = %L)',
      wanted, array(select id from private.profiles where left(business, 5000) ilike wanted or left(full_name, 5000) ilike wanted),
      '% ' || trim_scale(amount) || '%', amount) end),
    '{issued_on, amount, number}', '{created_at, id}', p_owner, p_today, p_asked - 'search');
end $$;

-- What all businesses together have billed in each currency, most of it first. Drafts and what was called off count nowhere.
create or replace function platform_invoice_sums(p_today date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  if not wf.admin() then raise exception 'This is for administrators.' using errcode = '42501'; end if;
  return (
    select coalesce(jsonb_agg(s order by billed desc), '[]') from (
      select wf.currency(s) as currency, sum(billed) as billed, sum(billed - open) as paid, sum(overdue) as overdue, sum(open - overdue) as unpaid,
        sum(late) as late, sum(waiting) as waiting
      from (
        select owner, sum(amount) as billed, 0 as open, 0 as overdue, 0 as late, 0 as waiting from wf.asked group by owner
        union all
        select owner, 0, sum(amount), coalesce(sum(amount) filter (where is_late), 0), count(*) filter (where is_late), count(*) filter (where not is_late)
        from wf.unsettled cross join lateral (select wf.invoice_state(status, due_on, p_today) = 'overdue' as is_late) state
        where open group by owner) each left join client_settings s on client_id = owner
      group by 1) s);
end $$;

-- A rare word is found by the three signs that follow each other in it. Without the extension a search reads all there is.
do $$ begin
  if not exists (select from pg_available_extensions where name = 'pg_trgm') then return; end if;
  create schema if not exists extensions;
  create extension if not exists pg_trgm schema extensions;
  execute format('create index if not exists invoices_text on invoices using gin (wf.invoice_text(number, customer_name, amount) %1$I.gin_trgm_ops);
    create index if not exists customers_text on private.customers using gin (left(name, 5000) %1$I.gin_trgm_ops)',
    (select extnamespace::regnamespace from pg_extension where extname = 'pg_trgm'));
exception when insufficient_privilege then raise notice 'Searches are slower than they could be: %', sqlerrm;
end $$;

-- At most twenty accounts, invoices and customers that hold a text, as it stands. How rare it is decides how they are found, so each
-- search is planned for itself.
create or replace function search_platform(p_text text, p_today date) returns jsonb
language plpgsql stable security definer set search_path = public set plan_cache_mode = force_custom_plan as $$
declare
  wanted constant text := wf.holding(p_text);
begin
  perform wf.for_operators();
  if length(trim(p_text)) < 2 then raise exception 'Type at least 2 characters.'; end if;
  return jsonb_build_object(
    'accounts', (select coalesce(jsonb_agg(a), '[]') from (
      select id, full_name, business, role, active is not false as active, wf.runs_platform(role) as runs_platform from private.profiles p
      where (left(full_name, 5000) ilike wanted or left(business, 5000) ilike wanted) and wf.looks_after(p) limit 20) a),
    'invoices', (select coalesce(jsonb_agg(i), '[]') from (
      select id, number, customer_name, owner, amount, wf.currency(owner) as currency, wf.invoice_state(status, due_on, p_today) as state from invoices
      where wf.invoice_text(number, customer_name, amount) ilike wanted limit 20) i),
    'customers', (select coalesce(jsonb_agg(c), '[]') from (
      select id, name, owner, email from customers where left(name, 5000) ilike wanted limit 20) c));
end $$;

-- The documents that were filed for a business, or for all, the latest first.
create or replace function list_filed(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_operators();
  return wf.portion(format($list$
    select r.id, r.title, r.period, r.file_url, r.file_path, r.created_at, wf.account_name(p) as client, null::text as state,
      wf.words(r.title, r.period, p.business, p.full_name) as words
    from reports r left join private.profiles p on p.id = r.owner where %s
  $list$, case when p_owner is null then 'true' else 'r.owner = $1' end), '{created_at, title}', '{id}', p_owner, p_today, p_asked);
end $$;

-- The latest thousand shifts of all crews, between two moments if they are given.
create or replace function platform_shifts(p_from timestamptz default null, p_to timestamptz default null) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_operators();
  return jsonb_build_object(
    'workers', (select count(*) from private.profiles where role = 'worker'),
    'shifts', (select coalesce(jsonb_agg(to_jsonb(t) || jsonb_build_object('worker_name', wf.account_name(w), 'client', wf.account_name(e), 'job', j.name)
        order by t.clock_in desc), '[]')
      from (select * from time_entries where (p_from is null or clock_in >= p_from) and (p_to is null or clock_in <= p_to)
        order by clock_in desc limit 1000) t
      left join private.profiles w on w.id = t.worker left join private.profiles e on e.id = t.employer
      left join private.jobs j on j.id = t.job_id));
end $$;

-- Who helps with support sees what was done in the business they act for, and not what was done everywhere.
create policy "Support reads the trail of one business at a time" on admin_audit as restrictive for select
  using ((select wf.role()) is distinct from 'worker_admin' or owner = (select wf.asked_business()));

revoke execute on function wf.for_operators, wf.for_super_admin from public, anon;
