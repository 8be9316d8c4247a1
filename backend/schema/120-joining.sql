-- How a login comes to belong to a business, as its crew or its office, or to a bookkeeping firm: by an invitation. Anybody can
-- invite any address. So a login that is there already moves by the invitation's own link alone, after its owner has read what
-- changes and said yes; at a sign-in nothing happens.

-- All that wait, of every kind.
create view wf.invitations as
  select id, employer as business, lower(trim(email)) as email, 'crew' as kind, null as tier, trade, level, pay_rate, person, created_at
  from worker_invites
  union all
  select id, employer, lower(trim(email)), 'office', staff_role, null, null, null, null, created_at from staff_invites
  union all
  select id, agency_user_id, lower(trim(email)), 'firm', role, null, null, null, null, created_at from agency_staff where user_id is null;

create or replace function wf.called(business uuid) returns text language plpgsql stable security definer set search_path = public as $$
begin
  return (select coalesce(nullif(trim(a.brand_name), ''), nullif(trim(s.business_name), ''), nullif(trim(p.business), ''), nullif(trim(p.full_name), ''))
    from private.profiles p left join client_settings s on s.client_id = p.id left join agency_accounts a on a.user_id = p.id and p.is_agency
    where p.id = called.business);
end $$;

-- Whom an invitation is for and from whom, for the page that its link leads to. Only who has the link knows its id.
create or replace function invitation_to(p_id uuid) returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('email', email, 'business', wf.called(business), 'kind', kind) from wf.invitations where id = p_id
$$;

-- Whether an account is a business in name only: nobody named it, and no record is kept under it. What a console makes by itself
-- for whoever looks around there is none. Whoever works for a firm or is a partner has more to lose than a business.
create or replace function wf.never_used(account uuid) returns boolean
language plpgsql stable security definer set search_path = public as $$
declare
  place record;
  used boolean;
begin
  if not exists (
    select from private.profiles p left join client_settings s on s.client_id = p.id
    where p.id = account and p.employer is null and not p.is_agency and coalesce(p.role, 'client') = 'client'
      and coalesce(trim(p.business), '') = '' and coalesce(trim(s.business_name), '') = '')
    or exists (select from agency_staff where user_id = account)
    or exists (select from affiliate_profiles where user_id = account)
    or exists (select from owner_accounts where owner_user = account)
  then
    return false;
  end if;
  for place in
    select conrelid::regclass as held_in, attname from pg_constraint
    join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where contype = 'f' and confrelid = 'private.profiles'::regclass and conrelid <> all ('{client_settings, business_setups, chat_channels, stock_locations}'::regclass[])
      and attname = wf.business_column(conrelid)
  loop
    execute format('select exists (select from %s where %I = $1)', place.held_in, place.attname) into used using account;
    if used then return false; end if;
  end loop;
  return true;
end $$;

-- What an invitation means to somebody with a login. They may join: "new" where there was nothing, "left" as whoever has left their
-- last employer, "back" where they were before, "moves" between crew and office, "beside" what they are. They are "there" already. Or
-- the login is taken: it is "employed" elsewhere, "owner" of something, or "locked".
create or replace function wf.way_in(me private.profiles, business uuid, kind text) returns text
language plpgsql stable security definer set search_path = public as $$
begin
  if me.id is null then return 'new'; end if;
  if kind <> 'firm' and me.employer = business then
    return case when me.active is false then 'back' when me.role = case kind when 'crew' then 'worker' else 'staff' end then 'there' else 'moves' end;
  end if;
  if me.active is false then return case when me.employer is null then 'locked' else 'left' end; end if;
  if kind = 'firm' then return case when me.id = business then 'owner' else 'beside' end; end if;
  if me.employer is not null then return 'employed'; end if;
  return case when wf.never_used(me.id) then 'new' else 'owner' end;
end $$;

-- Puts one record of a person over another, all but what is kept.
create or replace function wf.overwrite_profile(person uuid, shown private.profiles) returns void
language plpgsql security definer set search_path = public as $$
declare
  columns text := (select string_agg(quote_ident(attname), ', ') from pg_attribute
    where attrelid = 'private.profiles'::regclass and attnum > 0 and not attisdropped and attname <> 'id');
begin
  execute format('update private.profiles set (%1$s) = (select %1$s from (select ($1).*) given) where id = $2', columns) using shown, person;
end $$;

-- What people say of themselves goes with them from one employer to the next.
create or replace function wf.own_details(person private.profiles) returns jsonb language sql stable as $$
  select jsonb_object_agg(key, value) from jsonb_each(to_jsonb(person))
  where key in ('id', 'created_at', 'email', 'full_name', 'phone', 'dob', 'avatar_url', 'sms_consent', 'country') and value <> 'null'
$$;

-- Somebody who has left a business joins another with the same login. What the first one keeps of them, hours and pay among it, stays
-- there under a record of its own, and the next employer learns only what the person says of themselves.
create or replace function wf.part_from_employer(person uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  before private.profiles;
  fresh private.profiles;
begin
  select * into before from private.profiles where id = person for update;
  fresh := jsonb_populate_record(null::private.profiles,
    '{"is_agency": false, "active": true, "managed": false, "earlier_pay": [], "other_pay": []}' || wf.own_details(before));
  before.id := gen_random_uuid();
  before.managed := true;
  before.email := null;
  before.left_with := person;
  insert into private.profiles select before.*;
  perform wf.replace_person(before.employer, person, before.id, true);
  perform wf.overwrite_profile(person, fresh);
end $$;

-- The other way round: somebody whom a business kept without a login has one now. Their hours, pay, terms and work are the login's from
-- then on. Pages that still name the old record reach them by its address.
create or replace function wf.resume_record(kept uuid, login uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  me private.profiles;
  resumed private.profiles;
begin
  -- A salary begins again as when the office restores somebody.
  update private.profiles set active = true where id = kept and active is not true;
  select * into me from private.profiles where id = login;
  select * into resumed from private.profiles where id = kept for update;
  resumed := jsonb_populate_record(resumed, wf.own_details(me)
    || jsonb_build_object('full_name', coalesce(resumed.full_name, me.full_name), 'role', me.role, 'staff_role', me.staff_role, 'managed', false, 'left_with', null));
  perform wf.overwrite_profile(login, resumed);
  perform wf.replace_person(me.employer, kept, login, true);
  perform wf.retire_record(kept);
  update private.profiles set managed = true, left_with = null, email = me.email where id = kept;
end $$;

-- Whoever is in no business has one of their own.
create or replace function wf.found_business(person auth.users, review text) returns void
language plpgsql security definer set search_path = public as $$
declare
  given jsonb := coalesce(person.raw_user_meta_data, '{}');
  business text := left(nullif(trim(given ->> 'business'), ''), 200);
  country text := left(coalesce(nullif(trim(given ->> 'country'), ''), 'Canada'), 100);
begin
  insert into private.profiles (id, role, email, full_name, business, country, review_status)
  values (person.id, 'client', person.email, left(nullif(trim(coalesce(given ->> 'full_name', given ->> 'name')), ''), 200), business, country, review)
  on conflict (id) do update set role = 'client';
  insert into client_settings (client_id, business_name, country, province, currency)
  values (person.id, business, country, left(nullif(trim(given ->> 'province'), ''), 100), wf.currency_of(country))
  on conflict do nothing;
end $$;

-- Takes somebody into the business or firm that has invited them, if their login may go there, and answers whether it does. Role,
-- employer and pay come from the invitation and never from what people say of themselves.
create or replace function wf.take_in(person auth.users, invitation uuid) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  given jsonb := coalesce(person.raw_user_meta_data, '{}');
  me private.profiles;
  invited record;
  way text;
  kept uuid;
begin
  select * into me from private.profiles where id = person.id for update;
  select * into invited from wf.invitations where id = invitation;
  way := wf.way_in(me, invited.business, invited.kind);
  if way is null or way in ('employed', 'owner', 'locked') then return false; end if;
  if way = 'left' then perform wf.part_from_employer(person.id); end if;

  if invited.kind = 'firm' then
    if way <> 'beside' then perform wf.found_business(person, null); end if;
    update agency_staff set user_id = person.id, status = 'active', answer = null where id = invitation;
    return true;
  end if;

  delete from client_settings where client_id = person.id;
  insert into private.profiles (id, role, employer, staff_role, email, full_name, country)
  values (person.id, case invited.kind when 'crew' then 'worker' else 'staff' end, invited.business, invited.tier, person.email,
    left(nullif(trim(coalesce(given ->> 'full_name', given ->> 'name')), ''), 200), left(coalesce(nullif(trim(given ->> 'country'), ''), 'Canada'), 100))
  on conflict (id) do update set role = excluded.role, employer = excluded.employer, staff_role = excluded.staff_role, active = true,
    review_status = null, full_name = coalesce(profiles.full_name, excluded.full_name);

  select id into kept from private.profiles
  where employer = invited.business and managed and wf.login_of(id) in (id, person.id)
    and (id = invited.person or left_with = person.id or lower(trim(email)) = invited.email)
  order by id = invited.person desc nulls last, left_on desc nulls first limit 1;
  if way in ('new', 'left') and kept is not null then
    begin
      perform wf.resume_record(kept, person.id);
    exception when others then
      -- They join all the same. The office can connect or merge the two.
      raise warning 'The record % stays apart from the login %: %', kept, person.id, sqlerrm;
    end;
  else
    -- Both have hours and terms of their own. The address ties them together.
    update private.profiles set email = person.email, left_with = null where id = kept;
  end if;
  if way <> 'there' then
    update private.profiles p set trade = coalesce(nullif(invited.trade, ''), trade), level = coalesce(nullif(invited.level, ''), level),
      -- Filled in from their own terms it changes none, also where a raise is planned or has come since.
      pay_rate = case when invited.pay_rate = wf.rate_on(p, wf.day_of(invited.created_at, employer)) then pay_rate else coalesce(invited.pay_rate, pay_rate) end
    where id = person.id;
  end if;
  delete from worker_invites where employer = invited.business and lower(trim(email)) = invited.email;
  delete from staff_invites where employer = invited.business and lower(trim(email)) = invited.email;
  return true;
end $$;

-- The invitation that a new account takes up: the one whose link the person came by. Who typed the address of their door is found
-- without, as long as a single business invites them, and who was made an account with an invitation to a firm. Whoever signs up as
-- the owner of a firm, at the owners' door, which asks for its name, or through Google, is nobody else's.
create or replace function wf.invitation_of(person auth.users) returns uuid
language sql stable security definer set search_path = public as $$
  with waiting as (
    select *, id::text is not distinct from person.raw_user_meta_data ->> 'invitation' as named
    from wf.invitations where email = lower(person.email)
      and (kind <> 'firm' or person.invited_at is not null or id::text = person.raw_user_meta_data ->> 'invitation'))
  select id from waiting
  where named or not coalesce(person.raw_user_meta_data ? 'business', false)
    and coalesce(person.raw_app_meta_data ->> 'provider', 'email') = 'email'
    and (select count(distinct w.business) from waiting w) = 1
  order by named desc, kind = 'crew' desc, created_at desc limit 1
$$;

-- Gives a new person with a confirmed address their profile: as invited crew or office of a business, else as the owner of a new one.
-- Runs again at each sign-in, so that nobody stays without; it must never stand in the way of signing up or in.
create or replace function wf.welcome() returns trigger language plpgsql security definer set search_path = public as $$
declare
  invitation uuid;
begin
  if new.email_confirmed_at is null then return null; end if;
  if exists (select from private.profiles where id = new.id) then
    if tg_op = 'UPDATE' and new.email is distinct from old.email then
      update private.profiles set email = new.email where id = new.id;
    end if;
    return null;
  end if;
  invitation := wf.invitation_of(new);
  if invitation is null then perform wf.found_business(new, 'pending'); else perform wf.take_in(new, invitation); end if;
  return null;
exception when others then
  raise warning 'No profile for user %: %', new.id, sqlerrm;
  return null;
end $$;
create or replace trigger welcome after insert or update of email, email_confirmed_at, last_sign_in_at, raw_user_meta_data
  on auth.users for each row execute function wf.welcome();

-- What the invitation by whose link somebody came means to them: whose it is, if it isn't theirs; that it is gone; that they have
-- joined; or what changes if they do, and what keeps their login from it. The business that invites hears of the last.
create or replace function open_invitation(p_id uuid) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  person auth.users;
  me private.profiles;
  invited record;
  way text;
  is_taken boolean;
begin
  select * into person from auth.users where id = auth.uid() and email_confirmed_at is not null;
  if not found then raise exception 'Sign in first.' using errcode = '42501'; end if;
  select * into invited from wf.invitations where id = p_id;
  if not found then
    return case when person.raw_user_meta_data ->> 'invitation' = p_id::text
      then jsonb_build_object('state', 'joined', 'kind', case when exists (select from agency_staff where id = p_id) then 'firm' end)
      else '{"state": "gone"}' end;
  end if;
  if invited.email <> lower(person.email) then
    return jsonb_build_object('state', 'other', 'email', invited.email);
  end if;
  select * into me from private.profiles where id = person.id;
  way := wf.way_in(me, invited.business, invited.kind);
  if way = 'there' then return answer_invitation(p_id, true); end if;
  is_taken := way in ('employed', 'owner', 'locked');
  perform wf.note_answer(p_id, case when is_taken then 'unable' end);
  return jsonb_build_object('state', case when is_taken then 'taken' else 'open' end, 'way', way, 'kind', invited.kind,
    'business', wf.called(invited.business), 'now', wf.called(coalesce(me.employer, me.id)));
end $$;

-- Yes or no. Asked again after a lost answer it says the same.
create or replace function answer_invitation(p_id uuid, p_join boolean) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  person auth.users;
begin
  -- Two tabs may say yes at once, to two businesses.
  select * into person from auth.users where id = auth.uid() and email_confirmed_at is not null for update;
  if not exists (select from wf.invitations where id = p_id and email = lower(person.email)) then return open_invitation(p_id); end if;
  if not p_join then
    perform wf.note_answer(p_id, 'declined');
    return '{"state": "declined"}';
  end if;
  if not wf.take_in(person, p_id) then return open_invitation(p_id); end if;
  update auth.users set raw_user_meta_data = raw_user_meta_data || jsonb_build_object('invitation', p_id) where id = person.id;
  return jsonb_build_object('state', 'joined', 'kind', case when exists (select from agency_staff where id = p_id) then 'firm' end);
end $$;

create or replace function wf.note_answer(invitation uuid, said text) returns void language sql security definer set search_path = public as $$
  update worker_invites set answer = said where id = invitation and answer is distinct from said;
  update staff_invites set answer = said where id = invitation and answer is distinct from said;
  update agency_staff set answer = said where id = invitation and answer is distinct from said;
$$;

revoke execute on function wf.called, wf.never_used, wf.way_in, wf.overwrite_profile, wf.part_from_employer, wf.resume_record, wf.found_business,
  wf.take_in, wf.invitation_of, wf.note_answer from public, anon, authenticated;
