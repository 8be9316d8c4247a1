-- What partners earn. Businesses pay for their subscription through the platform's own card account, which tells of it
-- (backend/functions/subscription-events.ts); every commission follows from what it told, and is worked out here alone.

-- What has happened, each thing once, whenever and however often it was told: a subscription started or ended, a payment was made, and
-- so much of it went back. The id is that of the subscription or of the payment. Amounts are without sales tax.
create table if not exists subscription_events (
  kind text not null check (kind in ('started', 'paid', 'refunded', 'ended')),
  id text not null,
  subscription text not null,
  client_id uuid not null,
  plan text,
  amount numeric check (amount is not null or kind not in ('paid', 'refunded')),
  at timestamptz not null,
  until timestamptz check (until is not null or kind <> 'paid'),
  settled boolean not null default false,
  -- Paid by a coupon: nothing came in, or will.
  free boolean not null default false,
  -- What a month of the subscription costs from now on, in its own currency, and by how much that of a payment was multiplied.
  price numeric,
  rate numeric not null default 1,
  primary key (kind, id)
);
create index if not exists subscription_events_business on subscription_events (client_id, at);
create index if not exists subscription_events_new on subscription_events (at) where not settled;
alter table subscription_events enable row level security;
revoke all on subscription_events from anon, authenticated;
create or replace function wf.note_suspension() returns trigger language plpgsql as $$
begin
  new.suspended := case when new.is_active then old.suspended - tstzmultirange(tstzrange(now(), null))
    else old.suspended + tstzmultirange(tstzrange(now(), null)) end;
  return new;
end $$;

-- The ladder: with so many paying businesses in their fleet, partners earn so many percent of what their own ones pay.
-- Other terms need a day from which they hold, or what was earned before would be worked out anew by them.
create or replace function wf.commission_ladder() returns table (clients int, percent int, rank text) language sql immutable as $$
  values (0, 10, 'Deckhand'), (3, 20, 'Navigator'), (6, 30, 'Captain'), (10, 40, 'Admiral'), (25, 40, 'Commodore'), (50, 40, 'Fleet Admiral')
$$;
create or replace function wf.commission_rung(paying numeric) returns table (percent int, rank text) language sql immutable as $$
  select percent, rank from wf.commission_ladder() where clients <= coalesce(paying, 0) order by clients desc limit 1
$$;
-- So many recruits with a client open the shares of what their clients pay; so many own clients make a Senior Partner.
create or replace function wf.override_min() returns int language sql immutable as 'select 1';
create or replace function wf.senior_min() returns int language sql immutable as 'select 10';

-- The month and the day of something, where the platform is run.
create or replace function wf.platform_zone() returns text language sql immutable as $$ select 'America/Vancouver' $$;
create or replace function wf.platform_month(at timestamptz) returns date language sql stable as $$
  select date_trunc('month', at at time zone wf.platform_zone())::date
$$;
create or replace function wf.platform_day(at timestamptz) returns text language sql stable as $$
  select to_char(at at time zone wf.platform_zone(), 'FMMon FMDD, YYYY')
$$;

-- What was paid, how much of it is left after refunds, and how long it made the business a paying one. The next payment may
-- take a week to come in.
create or replace view wf.subscription_payments as
select p.id, p.client_id, p.at, p.until, p.amount, p.rate, p.amount - coalesce(r.amount, 0) as kept,
  tstzrange(p.at, greatest(p.at, least(p.until + interval '7 days', e.at, case when r.amount >= p.amount then r.at end))) as during
from subscription_events p
left join subscription_events e on e.kind = 'ended' and e.id = p.subscription
left join subscription_events r on r.kind = 'refunded' and r.id = p.id
where p.kind = 'paid' and not p.free;

-- What a month costs after each payment, for plans that have no price of their own. Whoever takes a larger one meanwhile pays the
-- difference for the days that are left: for the whole time it would have been so much more.
create or replace view wf.monthly_prices as
select id, client_id, at, during, rate, round(sum(amount * case when at > begun and at < until
    then extract(epoch from until - (until - months * interval '1 month')) / extract(epoch from until - at) else 1 end)
  over (partition by client_id, until order by at, id) / months, 2) as price
from (
  select *, greatest(1, round(extract(epoch from until - begun) / 2629746)::int) as months
  from (select *, min(at) over (partition by client_id, until) as begun from wf.subscription_payments) payments) payments;

-- How each business stands with the platform by now, and what a month of its plan costs it. A month that a coupon pays for is part of
-- the trial, unless the business has paid before.
create or replace view wf.subscribers as
select s.client_id, s.plan, coalesce(round(s.price * p.rate, 2), p.price) as price, p.first_at,
  case when not stays then p.left_at end as left_at,
  case when stays then 'active' when s.ended then 'canceled' when s.free or s.trial_until > now() then 'trialing' else 'past_due' end as status
from (
  select client_id, bool_and(ended) as ended, bool_or(free and not ended) as free, max(trial_until) as trial_until,
    (array_agg(plan order by begun desc))[1] as plan,
    case when bool_and(ended or price is not null) then sum(price) filter (where not ended) end as price
  from (
    select client_id, bool_or(kind = 'ended') as ended, max(until) filter (where kind = 'started') as trial_until, max(at) as begun,
      max(plan) as plan, max(price) as price, bool_or(free and until + interval '7 days' > now()) as free
    from subscription_events group by client_id, subscription) each
  group by client_id) s
left join (
  select client_id, bool_or(during @> now()) as paying, max(upper(during)) as left_at, min(at) as first_at,
    (array_agg(price order by at desc, id desc))[1] as price, (array_agg(rate order by at desc, id desc))[1] as rate
  from wf.monthly_prices group by client_id) p on p.client_id = s.client_id
cross join lateral (select coalesce(p.paying, false) or s.free and p.first_at is not null as stays) stands;

-- Who brought a business: one partner, though it may have come as a firm, too.
create or replace view wf.brought as
select distinct on (subject_id) subject_id, subject_type, affiliate_id, code, created_at from affiliate_referrals order by subject_id, created_at, id;

-- How far each business came: a job planned, one that the crew clocked in on, the subscription paid for, running, and kept so long.
create or replace view wf.progress as
select p.id as client_id, exists (select from private.jobs where employer = p.id) as activated,
  exists (select from time_entries where employer = p.id and job_id is not null) as worked,
  s.first_at is not null as paid, coalesce(s.status = 'active', false) as paying,
  coalesce(s.status = 'active' and s.first_at < now() - interval '30 days', false) as retained_30,
  coalesce(s.status = 'active' and s.first_at < now() - interval '90 days', false) as retained_90
from private.profiles p left join wf.subscribers s on s.client_id = p.id;

-- A partner's fleet: themselves at level 0, and whom they recruited, three levels down.
create or replace view wf.fleet as
with recursive fleet as (
  select user_id as partner, user_id as member, 0 as level from affiliate_profiles
  union all
  select partner, user_id, level + 1 from fleet join affiliate_profiles on sponsor_id = member where level < 3)
select * from fleet;

-- All that the payments since a moment earn these partners. The share on own clients goes by how many businesses of the fleet
-- were paying at that moment, so what a partner has seen doesn't change when others leave. What partners pay themselves earns them
-- nothing, also when it was their recruit who brought them.
create or replace function wf.commissions_due(since timestamptz, partners uuid[]) returns table (
  affiliate_id uuid, period date, source text, subject_type text, subject_id uuid, payment text, amount numeric)
language sql stable as $$
  with fleet as materialized (select * from wf.fleet where partner = any (partners)),
  brought as materialized (select * from wf.brought where affiliate_id in (select member from fleet)),
  paid as materialized (select * from wf.subscription_payments where client_id in (select subject_id from brought)),
  shares as materialized (
    select p.id, p.client_id, p.at, p.kept, b.subject_type, f.partner, f.level
    from paid p join brought b on b.subject_id = p.client_id and b.created_at <= p.at
    join fleet f on f.member = b.affiliate_id and f.level < 3 and f.partner <> wf.owner_of(p.client_id)
    join affiliate_profiles a on a.user_id = f.partner and not a.suspended @> p.at
    where p.kept > 0 and p.at >= since),
  -- From when to when each business was a paying one, counted up and down along the time, with the payments in between
  counted as (
    select id, partner, sum(step) over (partition by partner order by at) as fleet,
      sum(case when level = 0 then step end) over (partition by partner order by at) as own
    from (
      select null as id, f.partner, f.level, change.at, change.step
      from (select client_id, unnest(range_agg(during)) as during from paid where upper(during) >= since group by client_id) p
      join brought b on b.subject_id = p.client_id and b.created_at < upper(p.during) join fleet f on f.member = b.affiliate_id
      cross join lateral (values (greatest(lower(p.during), b.created_at), 1), (upper(p.during), -1)) change (at, step)
      union all
      select id, partner, null, at, 0 from shares) moments),
  firsts as (
    select distinct on (b.affiliate_id) p.id from paid p join brought b on b.subject_id = p.client_id and b.created_at <= p.at
    where p.kept > 0 order by b.affiliate_id, p.at, p.id)
  select s.partner, wf.platform_month(s.at), earned.source, s.subject_type, s.client_id, s.id, round(s.kept * earned.percent / 100, 2)
  from shares s join counted c on c.id = s.id and c.partner = s.partner left join firsts on firsts.id = s.id
  cross join lateral (values
    ('L1', case s.level when 0 then (select percent from wf.commission_rung(c.fleet)) end),
    ('L2', case s.level when 1 then 5 end),
    ('L3', case s.level when 2 then 3 end),
    -- With it, Senior Partners come to 10 and 5 percent of what their team's clients pay.
    ('base', case when c.own >= wf.senior_min() then case s.level when 1 then 5 when 2 then 2 end end),
    -- The first client that somebody's recruit lands
    ('L0', case when s.level = 1 and firsts.id is not null then 20 end)) earned (source, percent)
  where earned.percent is not null
$$;

-- Whoever writes commissions or pays them out goes through here first, one after the other.
create or replace function wf.hold_commissions() returns void language sql as $$
  select pg_advisory_xact_lock(hashtext('wf.commissions'))
$$;

-- What the ledger holds of the same.
create or replace function wf.commissions_known(since timestamptz, partners uuid[]) returns setof affiliate_commissions
language sql stable as $$
  select c.* from affiliate_commissions c join subscription_events p on p.kind = 'paid' and p.id = c.payment and p.at >= since
  where c.affiliate_id = any (partners) and c.period >= wf.platform_month(since)
$$;

-- Takes what is new into the ledger: for the partners in whose fleets it happened, from the first payment that it changes. It may run
-- at any time, twice or after a long while: what hasn't been paid out yet is written anew, and what has been stands, with the
-- difference beside it.
create or replace function wf.run_commissions() returns void
language plpgsql security definer set search_path = public as $$
declare
  since timestamptz;
  businesses uuid[];
  partners uuid[];
begin
  perform wf.hold_commissions();
  -- What comes in from here on waits for the next run.
  with taken as (update subscription_events set settled = true where not settled returning kind, id, client_id, at)
  select min(coalesce(p.at, taken.at)), array_agg(distinct taken.client_id) into since, businesses
  from taken left join subscription_events p on taken.kind = 'refunded' and p.kind = 'paid' and p.id = taken.id
  where taken.kind <> 'started';
  if since is null then return; end if;
  partners := array(select distinct partner from wf.fleet join wf.brought on affiliate_id = member where subject_id = any (businesses));
  delete from affiliate_commissions where id in (select id from wf.commissions_known(since, partners) where payout_id is null);
  insert into affiliate_commissions (affiliate_id, period, source, subject_type, subject_id, payment, amount)
  select affiliate_id, period, source, subject_type, subject_id, payment, sum(amount) from (
    select * from wf.commissions_due(since, partners)
    union all
    select affiliate_id, period, source, subject_type, subject_id, payment, -amount from wf.commissions_known(since, partners)) each
  group by affiliate_id, period, source, subject_type, subject_id, payment having sum(amount) <> 0;
  businesses := businesses || array(select distinct subject_id from wf.commissions_known(since, partners));
  perform wf.note_acquisition('affiliate', b.subject_id, b.subject_id, referrer => b.affiliate_id, code => b.code,
    status => case when c.reward > 0 then 'earning' end, reward => coalesce(c.reward, 0))
  from wf.brought b join private.profiles on id = b.subject_id
  left join (select subject_id, sum(amount) as reward from affiliate_commissions where subject_id = any (businesses) group by subject_id) c
    on c.subject_id = b.subject_id
  where b.subject_id = any (businesses);
end $$;

-- Takes up how businesses stand for those who ask the table: one that something was told of, or all, because some of it changes only as
-- time goes by.
create or replace function wf.run_subscriptions(business uuid default null) returns void
language plpgsql security definer set search_path = public set plan_cache_mode = force_custom_plan as $$
begin
  insert into subscriptions as known (user_id, status)
  select s.client_id, s.status from wf.subscribers s join private.profiles p on p.id = s.client_id
  where (run_subscriptions.business is null or s.client_id = run_subscriptions.business)
    and not exists (select from subscriptions k where k.user_id = s.client_id and k.status = s.status)
  on conflict (user_id) do update set status = excluded.status, updated_at = now();
  perform wf.run_commissions();
end $$;

revoke execute on function wf.commissions_known, wf.hold_commissions, wf.run_commissions, wf.run_subscriptions from public, anon, authenticated;
