-- How the owner of the platform looks after partners: who applied, who they are, what is written to them and what they are paid.

-- What the menu counts: people who wait for an answer, and discounts that are due.
create or replace function admin_partners_waiting() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return jsonb_build_object(
    'applications', (select count(*) from affiliate_applications where coalesce(status, '') in ('', 'new', 'pending')),
    'checks', (select count(*) from affiliate_profiles where kyc_status = 'submitted'),
    'messages', (select count(*) from affiliate_messages where sender = 'affiliate' and read_at is null),
    'discounts', (select count(*) from client_referrals join subscriptions on user_id = referred_client_id
      where credited_at is null and status = 'active'));
end $$;

-- Whoever signs in with the address has confirmed it. That holds for the application that made them a partner: anybody can write another
-- with their address.
create or replace function admin_list_affiliate_applications(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select id, created_at, full_name, email, coalesce(email_confirmed, false) or status = 'approved' and exists (
        select from affiliate_profiles p join auth.users u on u.id = p.user_id where lower(u.email) = lower(trim(a.email)) and u.email_confirmed_at is not null) as email_confirmed,
      address, postal_code, country, region, background, resume_url, photo_url, invited_by_code, case when coalesce(status, '') in ('', 'pending') then 'new' else status end as state,
      concat_ws(', ', nullif(trim(city), ''), nullif(trim(state_region), ''), nullif(trim(country), '')) as place,
      wf.words(full_name, email, city, state_region, country, region, invited_by_code) as words
    from affiliate_applications a
  $list$, '{created_at, full_name}', '{id}', p_owner, p_today, p_asked);
end $$;

-- Every partner who has shown who they are.
create or replace function admin_list_affiliate_kyc(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select user_id as id, user_id as affiliate_id, code as affiliate_code, coalesce(p.email, a.email) as email, kyc_status, kyc_notes, kyc_submitted_at,
      kyc_legal_name, kyc_dob, kyc_country, kyc_id1_type, kyc_id1_path, kyc_id2_type, kyc_id2_path, kyc_video_path, kyc_status as state,
      wf.words(code, kyc_legal_name, p.full_name, p.email, a.email) as words
    from affiliate_profiles a join private.profiles p on p.id = user_id where kyc_submitted_at is not null
  $list$, '{kyc_submitted_at, affiliate_code}', '{id}', p_owner, p_today, p_asked);
end $$;

-- `p_submitted` names the papers that were looked at: others may have come since.
create or replace function review_affiliate_kyc(p_affiliate_id uuid, p_status text, p_notes text default null, p_submitted timestamptz default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  if p_status is null or p_status not in ('verified', 'rejected') then raise exception 'There is no such decision.'; end if;
  if p_status = 'rejected' and coalesce(trim(p_notes), '') = '' then raise exception 'Say why, so that they can send better papers.'; end if;
  update affiliate_profiles set kyc_status = p_status, kyc_notes = nullif(trim(p_notes), '')
  where user_id = p_affiliate_id and kyc_status in ('submitted', p_status) and kyc_submitted_at = coalesce(p_submitted, kyc_submitted_at);
  if not found then raise exception 'Their papers are decided already, or they have sent others since. Look at the list again.'; end if;
end $$;

-- With the decision goes all that they ever sent, also what a try that failed left behind.
create or replace function wf.drop_partner_papers() returns trigger language plpgsql as $$
begin
  perform wf.drop_papers('kyc-docs', variadic array(
    select name from storage.objects where bucket_id = 'kyc-docs' and name like new.user_id || '/%'));
  return null;
end $$;
revoke execute on function wf.drop_partner_papers from public, anon, authenticated;

create or replace function wf.tell_partner_judged() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.tell_judged(new.user_id, new.kyc_status = 'verified', 'Your identity is verified', 'Your links are open, and what you earn is paid out.',
    new.kyc_notes, '/app/affiliate-kyc.html');
  return null;
end $$;
revoke execute on function wf.tell_partner_judged from public, anon, authenticated;

-- All partners with how they stand. The code, the tier and the figures are those on their own pages.
create or replace function admin_list_affiliate_status(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select user_id as id, user_id as affiliate_id, code as affiliate_code, coalesce(p.email, a.email) as email, joined_at, rank as tier, percent as commission_pct,
      referred as total_referred, s.own as active_clients, is_active, takes_news,
      concat_ws(' ', case when is_active then 'active' else 'suspended' end, case when referred > 0 then 'referring' end) as state,
      wf.words(code, p.full_name, p.business, p.email, a.email) as words
    from affiliate_profiles a join private.profiles p on p.id = user_id join wf.partner_standing s on s.partner = user_id
    cross join wf.commission_rung(s.fleet)
    cross join lateral (select count(*) as referred from affiliate_referrals where affiliate_id = user_id) r
  $list$, '{joined_at, affiliate_code, total_referred, active_clients}', '{id}', p_owner, p_today, p_asked);
end $$;

create or replace function admin_affiliate_counts() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (select jsonb_build_object('affiliates', count(*), 'active', count(*) filter (where is_active), 'suspended', count(*) filter (where not is_active),
    'referred', (select count(*) from affiliate_referrals)) from affiliate_profiles);
end $$;

create or replace function admin_set_affiliate_active(p_affiliate_id uuid, p_active boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  update affiliate_profiles set is_active = coalesce(p_active, false) where user_id = p_affiliate_id;
  if not found then raise exception 'This partner is gone. Reload the page.'; end if;
end $$;

-- Whom a partner brought, by the partner's code or address, as the partner sees it.
create or replace function admin_affiliate_referrals(p_affiliate text) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    select coalesce(jsonb_agg(r order by r.referred_at desc, r.subject_id), '[]')
    from affiliate_profiles a join private.profiles p on p.id = user_id cross join lateral wf.referrals_of(user_id) r
    where lower(trim(p_affiliate)) in (lower(code), lower(a.email), lower(p.email)));
end $$;

-- Businesses that came through a partner and have never paid, the latest first.
create or replace function admin_unactivated_referrals() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    select coalesce(jsonb_agg(jsonb_build_object('client_name', wf.account_name(c), 'client_email', c.email, 'affiliate_name', wf.account_name(p),
      'affiliate_code', a.code, 'referred_at', b.created_at) order by b.created_at desc, c.id), '[]')
    from wf.brought b join private.profiles c on c.id = b.subject_id join affiliate_profiles a on a.user_id = b.affiliate_id
    join private.profiles p on p.id = a.user_id left join wf.subscribers s on s.client_id = b.subject_id
    where b.subject_type = 'client' and s.first_at is null);
end $$;

create or replace function admin_list_affiliate_balances(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select user_id as id, user_id as affiliate_id, wf.account_name(p) as name, code, payout_method, payout_email, payout_note, kyc_status as kyc,
      coalesce(e.unpaid, 0) as unpaid, coalesce(e.lifetime, 0) as lifetime, wf.paid_to(user_id) as paid_total, null::text as state,
      wf.words(code, p.full_name, p.business, p.email, payout_email) as words
    from affiliate_profiles a join private.profiles p on p.id = user_id left join wf.partner_earnings e on e.partner = user_id
  $list$, '{unpaid, name, paid_total, lifetime}', '{id}', p_owner, p_today, p_asked);
end $$;

create or replace function wf.paid_to(partner uuid) returns numeric language sql stable set search_path = public as $$
  select coalesce(sum(amount), 0) from affiliate_payouts where affiliate_id = partner
$$;

-- Records that a partner was paid the amount that stood on the page: `p_paid` is what stood there as paid to date, so that no payout
-- is recorded twice. What was earned since stays owed. Every commission names its payout; one that is paid in part becomes two.
create or replace function admin_mark_affiliate_paid(p_affiliate_id uuid, p_reference text default null, p_amount numeric default null,
  p_paid numeric default null, p_unverified boolean default false) returns numeric
language plpgsql security definer set search_path = public as $$
declare
  partner affiliate_profiles;
  owed numeric;
  paying numeric;
  payout uuid;
begin
  perform wf.for_super_admin();
  -- A refund that has just been told counts already.
  perform wf.run_commissions();
  select * into partner from affiliate_profiles where user_id = p_affiliate_id;
  if partner.user_id is null then raise exception 'This partner is gone. Reload the page.'; end if;
  if p_paid <> wf.paid_to(p_affiliate_id) then
    raise exception 'A payout to them has been recorded since this page was read. Nothing was recorded now.';
  end if;
  select coalesce(sum(amount), 0) into owed from affiliate_commissions where affiliate_id = p_affiliate_id and payout_id is null;
  paying := coalesce(p_amount, owed);
  if paying > owed then
    raise exception 'They are owed $% by now, not $%. Nothing was recorded.', round(owed, 2), round(paying, 2);
  end if;
  if paying <= 0 then raise exception 'Nothing is owed to them.'; end if;
  if partner.kyc_status <> 'verified' and p_unverified is not true then
    raise exception 'They haven''t passed the identity check. Nothing was recorded.';
  end if;
  insert into affiliate_payouts (affiliate_id, amount, method, reference, recorded_by)
  values (p_affiliate_id, paying, partner.payout_method, nullif(left(trim(p_reference), 200), ''), wf.person()) returning id into payout;
  -- What was taken back counts first, then what they earned, the oldest before.
  with owing as materialized (
    select *, sum(amount) over (order by amount > 0, period, created_at, id) as total
    from affiliate_commissions where affiliate_id = p_affiliate_id and payout_id is null),
  rest as (
    insert into affiliate_commissions (affiliate_id, period, source, subject_type, subject_id, payment, amount)
    select affiliate_id, period, source, subject_type, subject_id, payment, total - paying from owing
    where total > paying and total - amount < paying)
  update affiliate_commissions c set payout_id = payout, amount = c.amount - greatest(o.total - paying, 0)
  from owing o where o.id = c.id and o.total - o.amount < paying;
  -- Here and not on the page, which may never hear that it was recorded.
  insert into admin_audit (owner, action, module, target_type, target_id, target_label)
  select wf.person(), 'affiliate_payout', 'affiliate', 'affiliate', p_affiliate_id, concat_ws(' ref ', '$' || round(amount, 2), reference)
  from affiliate_payouts where id = payout;
  return paying;
end $$;

-- One thread for each partner who has written or been written to, the latest first. Those with something unread stand above: a message
-- to all would bury them.
create or replace function admin_list_affiliate_message_threads(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select user_id as id, user_id as affiliate_user_id, code as affiliate_code, coalesce(p.email, a.email) as email, last_at, last_sender, last_body, null::text as state,
      unread_count, unread_count > 0 as waits,
      wf.words(code, p.full_name, p.business, p.email, a.email) as words
    from affiliate_profiles a join private.profiles p on p.id = user_id
    cross join lateral (select created_at as last_at, sender as last_sender, left(body, 300) as last_body
      from affiliate_messages where affiliate_user_id = user_id order by created_at desc limit 1) m
    cross join lateral (select count(*) as unread_count
      from affiliate_messages where affiliate_user_id = user_id and sender = 'affiliate' and read_at is null) u
  $list$, '{waits}', '{last_at, id}', p_owner, p_today, p_asked);
end $$;

create or replace function admin_mark_affiliate_thread_read(p_affiliate_user_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  update affiliate_messages set read_at = now() where affiliate_user_id = p_affiliate_user_id and sender = 'affiliate' and read_at is null;
end $$;

-- Writes the same to many partners in one step, and answers who has it. Sent again, it reaches only those who haven't.
create or replace function admin_write_to_affiliates(p_broadcast uuid, p_body text, p_affiliates uuid[]) returns uuid[]
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  insert into affiliate_messages (affiliate_user_id, sender, body, broadcast)
  select user_id, 'admin', trim(p_body), p_broadcast from affiliate_profiles where user_id = any (p_affiliates) and is_active
  on conflict (broadcast, affiliate_user_id) do nothing;
  return array(select affiliate_user_id from affiliate_messages where broadcast = p_broadcast);
end $$;

-- What the operator writes rings the partner's bell.
create or replace function wf.tell_partner() returns trigger language plpgsql security definer set search_path = public as $$
begin
  insert into notifications (recipient, title, body, link)
  values (new.affiliate_user_id, 'Message from Wrenfold', left(new.body, 200), '/app/affiliate-settings.html');
  return null;
end $$;
revoke execute on function wf.tell_partner from public, anon, authenticated;

-- Businesses that told each other.
create or replace function admin_list_client_referrals(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select referred_client_id as id, r.id as referral_id, wf.account_name(a) as referrer_business, a.email as referrer_email, wf.account_name(b) as referred_business, code,
      r.created_at, s.status as referred_status, credited_at,
      case when credited_at is not null then 'credited' when s.status = 'active' then 'active' else 'pending' end as state,
      wf.words(a.business, a.full_name, a.email, b.business, b.full_name, code) as words
    from client_referrals r join private.profiles a on a.id = referrer_client_id join private.profiles b on b.id = referred_client_id
    left join subscriptions s on s.user_id = referred_client_id
  $list$, '{created_at, referrer_business, referred_business}', '{id}', p_owner, p_today, p_asked);
end $$;

create or replace function admin_credit_client_referral(p_referral_id bigint) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  update client_referrals set credited_at = now() where id = p_referral_id and credited_at is null
    and exists (select from subscriptions where user_id = referred_client_id and status = 'active');
  if not found then raise exception 'This referral is credited already, or the business isn''t active.'; end if;
end $$;
