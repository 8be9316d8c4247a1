-- What the platform's owner does besides looking after businesses: the people who help, the website, requests for another industry,
-- and a business to show around.

-- Those who run the platform, the oldest first.
create or replace function list_operators() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'role', role,
      'name', coalesce(nullif(trim(full_name), ''), nullif(trim(business), ''), left(id::text, 8))) order by created_at, id), '[]')
    from private.profiles where wf.runs_platform(role));
end $$;

-- Owners of businesses who could help. A business without a sign-in of its own can't.
create or replace function list_promotable(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select p.id, coalesce(nullif(trim(full_name), ''), nullif(trim(business), ''), left(p.id::text, 8)) as name, business, p.email,
      p.created_at, null::text as state, wf.words(full_name, business, p.email) as words
    from private.profiles p join auth.users u on u.id = p.id where p.role = 'client'
  $list$, '{created_at}', '{id}', p_owner, p_today, '{"up": true}' || p_asked);
end $$;

-- Whether somebody who signed up has yet to confirm their address; nothing where nobody did.
create or replace function awaits_confirmation(p_email text) returns boolean
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (select email_confirmed_at is null from auth.users where lower(email) = lower(trim(p_email)));
end $$;

-- What visitors of the website think: those that wait first, then those that it shows.
create or replace function list_reviews(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select id, name, company, trade, city, email, rating, quote, status, featured, created_at, null::text as state,
      case status when 'approved' then 2 when 'rejected' then 1 else 3 end as place,
      wf.words(name, company, trade, city, email, quote) as words
    from reviews
  $list$, '{place}', '{created_at, id}', p_owner, p_today, p_asked);
end $$;

-- Who decided a review and when is the database's to tell. The website pins none that it doesn't show.
create or replace function wf.sign_review() returns trigger language plpgsql as $$
begin
  if new.status is distinct from old.status then
    new.reviewed_at := now();
    new.reviewed_by := auth.uid();
  end if;
  new.featured := new.featured and new.status = 'approved';
  return new;
end $$;

-- The texts that the website lets its owner change. An empty one leaves the website its own.
insert into site_content (key)
select key from unnest('{hero_eyebrow, hero_lead, founder_quote, founder_name, announce_text, announce_cta, pricing_title, pricing_lead,
  gc_title, gc_lead, plumbing_title, plumbing_lead, mechanical_title, mechanical_lead, cleaning_title, cleaning_lead,
  homecare_title, homecare_lead, landscaping_title, landscaping_lead, delivery_title, delivery_lead, security_title, security_lead,
  footer_tagline}'::text[]) key
on conflict do nothing;

-- Asks the platform to put a business into another industry. Asking for something else takes the place of what was asked before. Owners
-- who change it in their settings need no answer.
create or replace function request_vertical_change(p_client uuid, p_pack text) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  asked uuid;
begin
  perform wf.require(p_client, 'manage');
  if coalesce(trim(p_pack), '') = '' then raise exception 'Choose an industry.' using errcode = '22023'; end if;
  perform from private.profiles where id = p_client for update;
  delete from vertical_change_requests where client_id = p_client and status = 'pending';
  insert into vertical_change_requests (client_id, from_pack, to_pack, requester_id)
  values (p_client, (select nullif(industry_pack, '') from client_settings where client_id = p_client), trim(p_pack), auth.uid())
  returning id into asked;
  return asked;
end $$;

create or replace function admin_list_vertical_requests() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', r.id, 'created_at', r.created_at, 'client_name', wf.account_name(p),
      'from_pack', from_pack, 'to_pack', to_pack, 'status', status,
      'requester_name', coalesce(nullif(trim(who.full_name), ''), wf.account_name(who))) order by r.created_at, r.id), '[]')
    from vertical_change_requests r join private.profiles p on p.id = r.client_id left join private.profiles who on who.id = requester_id
    where status = 'pending');
end $$;

create or replace function admin_decide_vertical_change(p_id uuid, p_approve boolean, p_note text default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  asked vertical_change_requests;
begin
  perform wf.for_super_admin();
  update vertical_change_requests set status = case when p_approve then 'approved' else 'rejected' end,
    note = coalesce(nullif(trim(p_note), ''), note), decided_at = now()
  where id = p_id and status = 'pending' returning * into asked;
  if asked.id is null then raise exception 'This request has been decided or withdrawn. Reload the page to see what waits.'; end if;
  if not p_approve then return; end if;
  insert into client_settings (client_id, industry_pack) values (asked.client_id, asked.to_pack)
  on conflict (client_id) do update set industry_pack = excluded.industry_pack;
end $$;

-- What a business has chosen since is newer than what it asked for, also when it chose to stay what it is.
create or replace function wf.withdraw_vertical_request() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'INSERT' and new.industry_pack is null then return null; end if;
  delete from vertical_change_requests where client_id = new.client_id and status = 'pending';
  return null;
end $$;
