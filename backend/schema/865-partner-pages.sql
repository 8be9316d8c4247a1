-- What partners see on their own pages: names of businesses, never people, addresses or the money of their customers.

-- The signed-in partner. A suspended one has none of it.
create or replace function wf.partner() returns uuid language sql stable security definer set search_path = public as $$
  select user_id from affiliate_profiles where user_id = wf.person() and is_active
$$;

-- How many businesses pay by now, the partner's own and those of the whole fleet, and how many recruits have landed one.
create or replace view wf.partner_standing as
select f.partner, count(*) filter (where f.level = 0 and s.status = 'active') as own, count(*) filter (where s.status = 'active') as fleet,
  count(distinct f.member) filter (where f.level > 0) as recruits,
  count(distinct f.member) filter (where f.level > 0 and s.first_at is not null) as producing
from wf.fleet f left join wf.brought b on b.affiliate_id = f.member left join wf.subscribers s on s.client_id = b.subject_id
group by f.partner;

-- What partners have earned, and what of it they are owed.
create or replace view wf.partner_earnings as
select affiliate_id as partner, sum(amount) as lifetime, coalesce(sum(amount) filter (where period = wf.platform_month(now())), 0) as month,
  coalesce(sum(amount) filter (where payout_id is null), 0) as unpaid
from affiliate_commissions group by affiliate_id;

create or replace function my_affiliate_dashboard() returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('code', a.code, 'sponsor_code', (select code from affiliate_profiles where user_id = a.sponsor_id),
    'agreement_accepted_at', a.agreement_accepted_at, 'kyc_status', a.kyc_status, 'kyc_legal_name', a.kyc_legal_name, 'brand_name', a.brand_name,
    'unread_messages', (select count(*) from affiliate_messages where affiliate_user_id = a.user_id and sender = 'admin' and read_at is null),
    -- Their pages lead on to the console in which they keep books as agents, or else to the business that they run or work for, or to those
    -- whose books they keep.
    'is_agent', p.is_agent, 'own_business', p.own_business, 'has_business', not p.is_agent
      and (p.own_business is not null or p.role in ('affiliate', 'client') and exists (select from wf.places() where business <> a.user_id)),
    'own_active_clients', s.own, 'network_active_clients', s.fleet, 'crew_active_clients', s.fleet - s.own,
    'producing_recruits', s.producing, 'override_min', wf.override_min(), 'qualified_overrides', s.producing >= wf.override_min(),
    'fulltime_min', wf.senior_min(), 'is_fulltime', s.own >= wf.senior_min(),
    'earned_this_month', coalesce(e.month, 0), 'earned_lifetime', coalesce(e.lifetime, 0), 'unpaid_total', coalesce(e.unpaid, 0),
    'by_level', (select coalesce(jsonb_object_agg(source, total), '{}') from (
      select source, sum(amount) as total from affiliate_commissions
      where affiliate_id = a.user_id and period = wf.platform_month(now()) group by source) sources),
    'months', (select coalesce(jsonb_agg(jsonb_build_object('month', to_char(period, 'FMMonth YYYY'), 'total', total) order by period desc), '[]') from (
      select period, sum(amount) as total from affiliate_commissions where affiliate_id = a.user_id group by period) months),
    'ladder', (select jsonb_agg(l order by l.clients) from wf.commission_ladder() l))
  from affiliate_profiles a join wf.partner_standing s on s.partner = a.user_id left join wf.partner_earnings e on e.partner = a.user_id
  cross join lateral (select role, is_agency and exists (select from agency_accounts where user_id = p.id) as is_agent,
      case when role in ('client', 'staff') and not wf.only_keeps_books(p) then coalesce(employer, id) end as own_business
    from private.profiles p where p.id = a.user_id) p
  where a.user_id = wf.partner()
$$;

create or replace function my_affiliate_network() returns table (
  network_active_clients bigint, crew_active_clients bigint, producing_recruits bigint)
language sql stable security definer set search_path = public as $$
  select fleet, fleet - own, producing from wf.partner_standing where partner = wf.partner()
$$;

-- Whom the partner recruited, and whom they did. What they earned is their own.
create or replace function my_affiliate_team() returns table (
  code text, level int, joined text, kyc_status text, active boolean, producing boolean, active_clients bigint, earned_month numeric, earned_lifetime numeric)
language sql stable security definer set search_path = public as $$
  select a.code, f.level, wf.platform_day(a.joined_at), a.kyc_status, a.is_active, s.landed > 0, s.own,
    coalesce(e.month, 0), coalesce(e.lifetime, 0)
  from wf.fleet f join affiliate_profiles a on a.user_id = f.member
  cross join lateral (select count(*) filter (where status = 'active') as own, count(first_at) as landed
    from wf.brought b join wf.subscribers c on c.client_id = b.subject_id where b.affiliate_id = a.user_id) s
  left join wf.partner_earnings e on e.partner = a.user_id
  where f.partner = wf.partner() and f.level > 0 order by f.level, a.joined_at
$$;

-- Everybody whom a partner brought, with what they bring a month as things stand.
create or replace function wf.referrals_of(partner uuid) returns table (
  name text, type text, plan text, status text, is_active boolean, churned_at timestamptz, churn_reason text, winback_status text, winback_note text,
  subject_id uuid, monthly_commission numeric, referred_at timestamptz)
language sql stable set search_path = public as $$
  select coalesce(nullif(trim(p.business), ''), (select firm_name from agency_accounts where user_id = r.subject_id),
      (select business_name from client_settings where client_id = r.subject_id), '—'),
    r.subject_type, s.plan, coalesce(s.status, 'none'), coalesce(s.status = 'active', false), s.left_at,
    case when s.status <> 'active' then r.churn_reason end, r.winback_status, r.winback_note, r.subject_id,
    case when s.status = 'active' and b.affiliate_id is not null then round(s.price * rung.percent / 100, 2) else 0 end, r.created_at
  from affiliate_referrals r
  left join wf.brought b on b.subject_id = r.subject_id and b.subject_type = r.subject_type
  left join private.profiles p on p.id = r.subject_id left join wf.subscribers s on s.client_id = r.subject_id
  cross join wf.commission_rung((select fleet from wf.partner_standing t where t.partner = referrals_of.partner)) rung
  where r.affiliate_id = referrals_of.partner and wf.only_keeps_books(p) is not true order by r.created_at desc, r.id
$$;

create or replace function my_affiliate_referrals() returns table (
  name text, type text, plan text, status text, is_active boolean, churned_at timestamptz, churn_reason text, winback_status text, subject_id uuid,
  monthly_commission numeric)
language sql stable security definer set search_path = public as $$
  select name, type, plan, status, is_active, churned_at, churn_reason, winback_status, subject_id, monthly_commission from wf.referrals_of(wf.partner())
$$;

create or replace function set_winback(p_subject_type text, p_subject_id uuid, p_status text, p_note text default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  update affiliate_referrals set winback_status = p_status, winback_note = coalesce(nullif(trim(p_note), ''), winback_note)
  where affiliate_id = wf.partner() and subject_type = p_subject_type and subject_id = p_subject_id;
  if not found then raise exception 'This referral isn''t yours.' using errcode = '42501'; end if;
end $$;

-- How far the businesses of each partner got.
create or replace view wf.partner_funnel as
select affiliate_id as partner, count(*) as signups, count(*) filter (where activated) as activated, count(*) filter (where paid) as first_payment,
  count(*) filter (where paying) as paying, count(*) filter (where retained_30) as retained_30, count(*) filter (where retained_90) as retained_90
from affiliate_referrals join wf.progress on client_id = subject_id join private.profiles p on p.id = subject_id
where wf.only_keeps_books(p) is not true group by affiliate_id;

create or replace function my_affiliate_funnel() returns jsonb language sql stable security definer set search_path = public as $$
  select coalesce((select to_jsonb(f) - 'partner' from wf.partner_funnel f where partner = a.user_id),
    '{"signups": 0, "activated": 0, "first_payment": 0, "paying": 0, "retained_30": 0, "retained_90": 0}')
  from affiliate_profiles a where user_id = wf.partner()
$$;

create or replace function my_affiliate_clicks(p_days int default 90) returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('ok', true, 'clicks', c.clicks, 'last_click', c.latest, 'window_days', 90,
    'signups', coalesce(f.signups, 0), 'active', coalesce(f.paying, 0))
  from affiliate_profiles a left join wf.partner_funnel f on f.partner = a.user_id
  cross join lateral (select count(*) as clicks, max(created_at) as latest from referral_clicks
    where code = a.code and created_at > now() - make_interval(days => least(greatest(p_days, 1), 3650))) c
  where a.user_id = wf.partner()
$$;

create or replace function my_affiliate_agreement_status() returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('accepted_at', agreement_accepted_at) from affiliate_profiles where user_id = wf.partner()
$$;

create or replace function my_affiliate_kyc_reason() returns text language sql stable security definer set search_path = public as $$
  select kyc_notes from affiliate_profiles where user_id = wf.partner() and kyc_status = 'rejected'
$$;

-- How partners are paid.
create or replace function my_payout_info() returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('method', payout_method, 'email', payout_email, 'note', payout_note,
    'paid_total', (select coalesce(sum(amount), 0) from affiliate_payouts where affiliate_id = user_id))
  from affiliate_profiles where user_id = wf.partner()
$$;

create or replace function set_my_payout_method(p_method text, p_email text default null, p_note text default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  address text := nullif(trim(p_email), '');
begin
  if wf.partner() is null then raise exception 'This is for partners.' using errcode = '42501'; end if;
  if coalesce(p_method, '') not in ('e_transfer', 'paypal', 'bank') then raise exception 'Choose a payout method.'; end if;
  if p_method <> 'bank' and address is null then raise exception 'Enter the email address that the money goes to.'; end if;
  if address !~ '^[^@\s]+@[^@\s]+\.[^@\s]+$' then raise exception 'This email address can''t be right.'; end if;
  update affiliate_profiles set payout_method = p_method, payout_email = address, payout_note = nullif(trim(p_note), '') where user_id = wf.partner();
end $$;
