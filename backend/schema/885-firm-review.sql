-- How the owner of the platform decides on bookkeeping firms: who applied, who shows their papers, which partners want to keep
-- books, too.

-- The address with which a firm signs in is confirmed, too, in the application that gave it its login.
create or replace function admin_list_agency_applications(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select id, created_at, firm_name, is_invited, contact_name, email, email_confirmed or exists (
        select from auth.users u where u.id = a.user_id and lower(u.email) = lower(trim(a.email)) and u.email_confirmed_at is not null) as email_confirmed,
      phone, website, message, est_clients, status,
      biz_doc_path, proof_doc_path, owner_id_path, owner_photo_path, status as state, concat_ws(', ', nullif(trim(city), ''), nullif(trim(a.state), ''), nullif(trim(country), '')) as location,
      wf.words(firm_name, contact_name, email, city, a.state, country) as words
    from agency_applications a
  $list$, '{created_at, firm_name}', '{id}', p_owner, p_today, p_asked);
end $$;

-- Only the function that sends the mails approves; what was decided stays.
create or replace function set_agency_status(p_id uuid, p_status text) returns void
language plpgsql security definer set search_path = public as $$
declare
  known agency_applications;
begin
  perform wf.for_super_admin();
  if p_status is null or p_status not in ('reviewing', 'rejected') then raise exception 'There is no such status.'; end if;
  select * into known from agency_applications where id = p_id for update;
  if known.status in ('approved', 'rejected') and known.status <> p_status then raise exception 'That application is decided already.'; end if;
  update agency_applications set status = p_status where id = p_id;
end $$;

-- Papers that show who somebody is are kept until the decision, and no longer.
create or replace function wf.drop_papers(bucket text, variadic papers text[]) returns void
language sql security definer set search_path = public as $$
  delete from storage.objects where bucket_id = bucket and name = any (papers)
$$;
create or replace function wf.drop_decided() returns trigger language plpgsql as $$
begin
  perform wf.drop_papers('agency-docs', new.biz_doc_path, new.proof_doc_path, new.owner_id_path, new.owner_photo_path);
  return null;
end $$;
revoke execute on function wf.drop_papers, wf.drop_decided from public, anon, authenticated;

-- Whoever sent papers hears by the bell how they were judged.
create or replace function wf.tell_judged(person uuid, verified boolean, title text, body text, notes text, link text) returns void
language sql security definer set search_path = public as $$
  insert into notifications (recipient, title, body, link)
  select person, case when verified then title else 'Your verification didn''t pass' end,
    case when verified then body else concat_ws(' ', notes, 'Send your documents once more.') end, link
$$;
create or replace function wf.tell_firm() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.tell_judged(new.user_id, new.kyc_status = 'verified', 'Your business is verified',
    'Your firm can be paid now, and listed in the partner directory.', new.kyc_notes,
    case new.agent_type when 'affiliate' then '/app/affiliateagent.html' else '/app/agency.html' end || '#view-verify');
  return null;
end $$;
revoke execute on function wf.tell_judged, wf.tell_firm from public, anon, authenticated;

-- Every firm that has sent its papers.
create or replace function admin_list_agency_kyc(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select user_id as id, user_id as agency_user_id, coalesce(a.firm_name, wf.account_name(p)) as firm_name, p.email, kyc_status, kyc_notes,
      kyc_submitted_at, biz_doc_path, proof_doc_path, owner_id_path, owner_photo_path, kyc_status as state,
      wf.words(a.firm_name, p.business, p.email) as words
    from agency_accounts a join private.profiles p on p.id = user_id where kyc_submitted_at is not null
  $list$, '{kyc_submitted_at, firm_name}', '{id}', p_owner, p_today, p_asked);
end $$;

-- `p_submitted` names the papers that were looked at: others may have come since.
create or replace function review_agency_kyc(p_agency_user uuid, p_status text, p_notes text default null, p_submitted timestamptz default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  if p_status is null or p_status not in ('verified', 'rejected') then raise exception 'There is no such decision.'; end if;
  if p_status = 'rejected' and coalesce(trim(p_notes), '') = '' then raise exception 'Say why, so that they can send better papers.'; end if;
  update agency_accounts set kyc_status = p_status, kyc_notes = nullif(trim(p_notes), '')
  where user_id = p_agency_user and kyc_status in ('submitted', p_status) and kyc_submitted_at = coalesce(p_submitted, kyc_submitted_at);
  if not found then raise exception 'Their papers are decided already, or they have sent others since. Look at the list again.'; end if;
end $$;

-- Partners who want to keep books, too, and wait for an answer.
create or replace function admin_list_agent_promotions() returns table (id uuid, created_at timestamptz, affiliate_code text, note text, status text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return query select r.id, r.created_at, a.code, r.note, r.status
    from agent_promotion_requests r join affiliate_profiles a on a.user_id = r.affiliate_id where r.status = 'pending' order by r.created_at;
end $$;

create or replace function admin_decide_agent_promotion(p_id uuid, p_approve boolean, p_note text default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  asked agent_promotion_requests;
begin
  perform wf.for_super_admin();
  update agent_promotion_requests set status = case when p_approve then 'approved' else 'rejected' end, decided_by = auth.uid(), decided_at = now()
  where id = p_id and status = 'pending' returning * into asked;
  if asked.id is null then raise exception 'That request is decided already.'; end if;
  if not p_approve then return; end if;
  update private.profiles set is_agency = true where id = asked.affiliate_id;
  insert into agency_accounts (user_id, agent_type, firm_name)
  select p.id, 'affiliate', wf.account_name(p) from private.profiles p where p.id = asked.affiliate_id
  on conflict (user_id) do update set agent_type = 'affiliate';
end $$;

-- Everybody who may keep books or have them kept: all but the crews.
create or replace function list_accounts(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select p.id, wf.account_name(p) as name, role, email, null::text as state, created_at, wf.words(business, full_name, email) as words
    from private.profiles p where role is distinct from 'worker'
  $list$, '{created_at, name}', '{id}', p_owner, p_today, '{"up": true}'::jsonb || p_asked);
end $$;

-- Who keeps the books of how many businesses.
create or replace function admin_agents() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return jsonb_build_object(
    'agents', (select coalesce(jsonb_agg(a), '[]') from (
      select p.id, wf.account_name(p) as name, (select count(*) from agency_relationships where bookkeeper_id = p.id) as clients
      from private.profiles p where is_agency order by created_at, p.id) a),
    'links', (select coalesce(jsonb_agg(l), '[]') from (
      select r.id, wf.account_name(b) as bookkeeper, wf.account_name(c) as client
      from agency_relationships r join private.profiles b on b.id = r.bookkeeper_id join private.profiles c on c.id = r.client_id
      order by r.created_at desc, r.id) l));
end $$;

-- Takes the agent's console from an account, and the books of its clients with it if that is wanted.
create or replace function admin_remove_agent(p_agent uuid, p_unlink boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  update private.profiles set is_agency = false where id = p_agent;
  if p_unlink then delete from agency_relationships where bookkeeper_id = p_agent; end if;
end $$;
