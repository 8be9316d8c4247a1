-- Referral codes: who sent a business. Partners, businesses and homeowners share links that carry one; it is attached
-- once, when the business is new.

-- A code that nobody has yet. They all share one space, and those of homeowners begin with HM.
create or replace function wf.new_referral_code() returns text language plpgsql security definer set search_path = public as $$
declare
  new_code text;
begin
  loop
    new_code := chr(65 + floor(random() * 26)::int) || chr(65 + floor(random() * 26)::int) || lpad(floor(random() * 1000000)::text, 6, '0');
    if new_code !~ '^HM' and not exists (select from client_settings where referral_code = new_code)
      and not exists (select from affiliate_profiles where code = new_code)
    then
      return new_code;
    end if;
  end loop;
end $$;

-- Every business can refer others from its first day.
create or replace function wf.give_referral_code() returns trigger language plpgsql as $$
begin
  new.referral_code := coalesce(new.referral_code, wf.new_referral_code());
  return new;
end $$;

-- Visits through a link. Anybody may call these, so unknown codes and floods leave nothing behind.
create or replace function log_referral_click(p_code text, p_path text default null, p_source text default null) returns void
language sql security definer set search_path = public as $$
  insert into referral_clicks (code, path, source)
  select p_code, left(p_path, 300), case p_source when 'app' then 'app' else 'site' end
  where (exists (select from affiliate_profiles where code = p_code) or exists (select from client_settings where referral_code = p_code))
    and (select count(*) from referral_clicks where code = p_code and created_at > now() - interval '1 minute') < 60
$$;

create or replace function log_homeowner_link_open(p_code text, p_path text default null, p_source text default null) returns void
language sql security definer set search_path = public as $$
  insert into homeowner_link_opens (code)
  select p_code
  where exists (select from homeowner_referrers where code = p_code)
    and (select count(*) from homeowner_link_opens where code = p_code and created_at > now() - interval '1 minute') < 60
$$;

-- The caller's own business while it may still be credited to somebody: it has settings, no referrer, and signed up
-- within the partner programme's window. Locked, so that two devices cannot both attach a code.
create or replace function wf.business_to_refer() returns uuid
language sql security definer set search_path = public as $$
  select s.client_id from client_settings s join private.profiles p on p.id = s.client_id
  where s.client_id = (select wf.acting_business()) and (select wf.may(wf.acting_business(), 'own'))
    and s.referred_by_code is null and wf.is_newcomer(s.client_id) and not wf.only_keeps_books(p)
  for update of s
$$;

create or replace function wf.credit_referrer(business uuid, new_channel text, referrer uuid, given_code text) returns void
language sql security definer set search_path = public as $$
  update client_settings set referred_by_code = given_code where client_id = business;
  select wf.note_acquisition(new_channel, business, business, referrer => referrer, code => given_code);
$$;
revoke execute on function wf.business_to_refer(), wf.credit_referrer(uuid, text, uuid, text) from public, anon, authenticated;

-- The three kinds of code, tried in this order. True: the code was that kind's, and the business is now attached. Nobody refers a
-- business of their own.
create or replace function attach_referral(p_code text, p_source text default null) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  own_business uuid := wf.business_to_refer();
  partner uuid := (select user_id from affiliate_profiles where code = p_code and is_active and user_id <> wf.owner_of(own_business));
begin
  if own_business is null or partner is null then return false; end if;
  insert into affiliate_referrals (affiliate_id, subject_type, subject_id, code, source)
  values (partner, 'client', own_business, p_code, left(p_source, 40)) on conflict do nothing;
  if not found then return false; end if;
  perform wf.credit_referrer(own_business, 'affiliate', partner, p_code);
  return true;
end $$;

create or replace function attach_client_referral(p_code text, p_source text default null) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  own_business uuid := wf.business_to_refer();
  referrer uuid := (select client_id from client_settings where referral_code = p_code
    and wf.owner_of(client_id) <> wf.owner_of(own_business));
begin
  if own_business is null or referrer is null then return false; end if;
  insert into client_referrals (referrer_client_id, referred_client_id, code) values (referrer, own_business, p_code)
  on conflict do nothing;
  if not found then return false; end if;
  perform wf.credit_referrer(own_business, 'client_referral', referrer, p_code);
  return true;
end $$;

create or replace function attach_homeowner_referral(p_code text, p_source text default null) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  own_business uuid := wf.business_to_refer();
  homeowner uuid := (select id from homeowner_referrers where code = p_code);
begin
  if own_business is null or homeowner is null then return false; end if;
  -- The homeowner may have said beforehand which business they told.
  update homeowner_referrals set linked_client_id = own_business, linked_at = now()
  where id = (select r.id from homeowner_referrals r join private.profiles p on p.id = own_business
    where r.referrer_id = homeowner and r.linked_client_id is null and lower(trim(r.contractor_email)) = lower(p.email) limit 1);
  if not found then
    insert into homeowner_referrals (referrer_id, linked_client_id, linked_at) values (homeowner, own_business, now());
  end if;
  perform wf.credit_referrer(own_business, 'homeowner_stage1', homeowner, p_code);
  return true;
end $$;

-- Whom the business has sent, and the code that it does so with. Only its owner takes part.
create or replace function my_client_referrals() returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  own_business constant uuid := wf.acting_business();
begin
  if not wf.may(own_business, 'own') then return '{"ok": false}'; end if;
  return (
    select jsonb_build_object('ok', true, 'code', referral_code, 'allow_worker_referrals', coalesce(allow_worker_referrals, false),
      'referrals', (select coalesce(jsonb_agg(r order by created_at desc), '[]') from (
        select wf.account_name(p) as business, r.created_at, case when r.credited_at is not null then 'credited'
          when exists (select from subscriptions where user_id = p.id and status = 'active') then 'active' else 'pending' end as status
        from client_referrals r join private.profiles p on p.id = r.referred_client_id where r.referrer_client_id = own_business) r))
    from client_settings where client_id = own_business);
end $$;

create or replace function my_referral_code() returns text language sql stable security definer set search_path = public as $$
  select referral_code from client_settings where client_id = wf.acting_business() and wf.may(client_id, 'own')
$$;

create or replace function set_allow_worker_referrals(p_allow boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'own');
  update client_settings set allow_worker_referrals = coalesce(p_allow, false) where client_id = wf.acting_business();
end $$;

-- The link that crew members may share for their employer, while the employer allows it.
create or replace function my_employer_referral() returns jsonb
language sql stable security definer set search_path = public as $$
  select coalesce(
    (select jsonb_build_object('ok', true, 'allowed', coalesce(allow_worker_referrals, false),
      'code', case when allow_worker_referrals then referral_code end)
     from client_settings where client_id = wf.crew_of()),
    '{"ok": false, "allowed": false, "code": null}')
$$;
