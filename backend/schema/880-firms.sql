-- Bookkeeping firms: their clients and people, the papers that show who they are, their brand. What each of them may do in a
-- client's books stands in wf.places().

-- The firms that somebody belongs to, each with the person's role there.
create or replace function wf.firms() returns table (firm uuid, role text, staff uuid)
language sql stable security definer set search_path = public as $$
  select id, 'owner', null::uuid from private.profiles where id = wf.person() and is_agency
  union all select agency_user_id, case when wf.super_admin() then 'owner' else s.role end, s.id
    from agency_staff s join private.profiles firm on firm.id = agency_user_id and firm.active
    where user_id = wf.person() and status = 'active'
$$;

-- The firm that somebody owns, if any.
create or replace function wf.firm_owned() returns uuid language sql stable as $$
  select firm from wf.firms() where role = 'owner' order by staff is not null, firm limit 1
$$;

-- The same. Its people and everybody else are refused.
create or replace function wf.own_firm() returns uuid language plpgsql stable as $$
declare
  own constant uuid := wf.firm_owned();
begin
  if own is null then raise exception 'This is for the owner of a bookkeeping firm.' using errcode = '42501'; end if;
  return own;
end $$;

-- The clients whose books the caller keeps for a firm, each once.
create or replace function wf.clients() returns setof agency_relationships
language sql stable security definer set search_path = public as $$
  select distinct on (r.client_id) r.*
  from wf.firms() f join agency_relationships r on r.bookkeeper_id = f.firm
  where f.role in ('owner', 'manager') or exists (
    select from agency_staff_clients a where a.staff_id = f.staff and a.client_id = r.client_id)
  order by r.client_id, r.created_at
$$;

-- The caller's clients, with what waits there. `own`: of the firm that they own, whose people may be given them.
create function my_agency_clients() returns table (
  client_id uuid, business_name text, owner_name text, onboarding_status text, client_active boolean, outstanding numeric,
  currency text, open_clockins bigint, open_material bigint, pending_workorders bigint, uncat_expenses bigint, own boolean, overdue numeric
) language sql stable security definer set search_path = public as $$
  with clients as materialized (select client_id as id, onboarding_status from wf.clients())
  select p.id, coalesce(nullif(trim(p.business), ''), nullif(trim(s.business_name), '')), nullif(trim(p.full_name), ''), c.onboarding_status, p.active,
    (select coalesce(sum(balance), 0) from wf.asked i where i.owner = c.id and open and balance > 0),
    wf.currency(c.id),
    (select count(*) from time_entries t where t.employer = c.id and t.clock_out is null and t.clock_in < now() - interval '16 hours'),
    (select count(*) from purchase_orders o where o.employer = c.id and o.status = 'pending_office'),
    (select count(*) from work_orders w where w.employer = c.id and w.status = 'pending_review'
      and not exists (select from billed_items b where b.kind = 'order_line' and b.record = w.id and b.stands)),
    (select count(*) from expenses e where e.client_id = c.id and coalesce(trim(e.category), '') = ''),
    exists (select from agency_relationships r where r.client_id = c.id and r.bookkeeper_id = (select wf.firm_owned())),
    (select coalesce(sum(balance), 0) from wf.asked i where i.owner = c.id and open and balance > 0
      and wf.invoice_state(status, due_on, wf.today(c.id)) = 'overdue')
  from clients c join private.profiles p on p.id = c.id left join client_settings s on s.client_id = c.id
  order by lower(coalesce(nullif(trim(p.business), ''), nullif(trim(s.business_name), ''), p.full_name)), p.id
$$;

-- How far the firm has come with a client. True: it is now so.
create or replace function set_client_onboarding(p_client uuid, p_status text) returns boolean
language plpgsql security definer set search_path = public as $$
begin
  if p_status not in ('setup', 'cleanup', 'live') then return false; end if;
  update agency_relationships set onboarding_status = p_status
  where client_id = p_client and bookkeeper_id in (select firm from wf.firms() where role in ('owner', 'manager'));
  return found;
end $$;

-- The people of the firm.
create or replace function my_agency_staff() returns table (id uuid, email text, role text, client_ids uuid[], status text)
language sql stable security definer set search_path = public as $$
  select s.id, s.email, s.role, array(select client_id from agency_staff_clients where staff_id = s.id),
    coalesce(s.answer, s.status)
  from agency_staff s where agency_user_id = wf.own_firm() order by created_at, s.id
$$;

-- Asked a second time for the same person, it answers with the same invitation, in the role that was asked for last.
create or replace function invite_agency_staff(p_email text, p_role text) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  own_firm constant uuid := wf.own_firm();
  invited constant text := lower(trim(p_email));
  member agency_staff;
begin
  if invited !~ '^[^\s@]+@[^\s@]+\.[^\s@]+$' then return '{"ok": false, "error": "That isn’t an email address."}'; end if;
  if p_role is null or p_role not in ('manager', 'bookkeeper', 'viewer') then return '{"ok": false, "error": "Choose a role."}'; end if;
  if exists (select from private.profiles where id = own_firm and lower(email) = invited) then
    return '{"ok": false, "error": "That’s your own address."}';
  end if;
  insert into agency_staff (agency_user_id, email, role) values (own_firm, invited, p_role)
  on conflict (agency_user_id, lower(email)) do update set role = excluded.role, answer = null where agency_staff.status <> 'active'
  returning * into member;
  if member.id is null then return '{"ok": false, "error": "They are on your team already."}'; end if;
  return jsonb_build_object('ok', true, 'staff_id', member.id, 'error', null);
end $$;

-- Whoever is removed is out at once, on every device.
create or replace function remove_agency_staff(p_staff_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  member uuid;
begin
  delete from agency_staff where id = p_staff_id and agency_user_id = wf.own_firm() returning user_id into member;
  delete from auth.sessions where user_id = member;
end $$;

-- Which clients somebody may open, in place of those before. Whoever loses one is out, too: an open page would take it for an
-- empty business.
create or replace function set_staff_clients(p_staff_id uuid, p_client_ids uuid[]) returns void
language plpgsql security definer set search_path = public as $$
declare
  own_firm constant uuid := wf.own_firm();
  member agency_staff;
begin
  select * into member from agency_staff where id = p_staff_id and agency_user_id = own_firm for update;
  if not found then raise exception 'They are no longer on your team.'; end if;
  delete from agency_staff_clients where staff_id = p_staff_id and client_id <> all (coalesce(p_client_ids, '{}'));
  if found then delete from auth.sessions where user_id = member.user_id; end if;
  insert into agency_staff_clients (staff_id, client_id)
  select p_staff_id, client_id from agency_relationships where bookkeeper_id = own_firm and client_id = any (p_client_ids)
  on conflict do nothing;
end $$;

-- The same for everybody in a firm that a client leaves.
create or replace function wf.close_books() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from auth.sessions where user_id = old.bookkeeper_id or user_id in (
    select s.user_id from agency_staff s left join agency_staff_clients c on c.staff_id = s.id and c.client_id = old.client_id
    where s.agency_user_id = old.bookkeeper_id and (s.role = 'manager' or c.client_id is not null));
  return null;
end $$;

-- Sends the firm's papers for review. They lie in the owner's own folder of the bucket.
create or replace function submit_agency_kyc(p_biz text, p_proof text, p_owner_id text, p_owner_photo text) returns void
language plpgsql security definer set search_path = public as $$
declare
  own_firm constant uuid := wf.own_firm();
  papers constant text[] := array[p_biz, p_proof, p_owner_id, p_owner_photo];
begin
  if (select count(*) from storage.objects where bucket_id = 'agency-docs' and name = any (papers) and name like own_firm || '/%') < 4 then
    raise exception 'Please attach all four documents.';
  end if;
  insert into agency_accounts as known (user_id, firm_name, kyc_status, kyc_submitted_at, biz_doc_path, proof_doc_path, owner_id_path, owner_photo_path)
  values (own_firm, (select business from private.profiles where id = own_firm), 'submitted', now(), p_biz, p_proof, p_owner_id, p_owner_photo)
  on conflict (user_id) do update set kyc_status = 'submitted', kyc_submitted_at = now(), kyc_notes = null, biz_doc_path = p_biz,
    proof_doc_path = p_proof, owner_id_path = p_owner_id, owner_photo_path = p_owner_photo
  where known.kyc_status <> 'verified';
  if not found then raise exception 'Your business is verified already.'; end if;
end $$;

-- The brand of the firm that somebody works in. Without one its parts are empty; whoever has no firm gets no answer.
create or replace function my_agency_brand() returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('name', coalesce(a.brand_name, ''), 'logo', coalesce(a.brand_logo, ''), 'color', coalesce(a.brand_color, ''))
  from wf.firms() f left join agency_accounts a on a.user_id = f.firm order by f.role <> 'owner', f.firm limit 1
$$;

-- Of the brand as of the firm's place in the directory, what isn't given stays, and an empty text clears.
create or replace function set_agency_brand(p_name text default null, p_logo text default null, p_color text default null) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  own_firm constant uuid := wf.own_firm();
  new_name constant text := nullif(trim(p_name), '');
  new_logo constant text := nullif(p_logo, '');
  new_color constant text := nullif(trim(p_color), '');
begin
  if length(new_name) > 60 then return '{"ok": false, "error": "The name is too long: 60 characters at most."}'; end if;
  if new_color !~* '^#[0-9a-f]{3,8}$' then return '{"ok": false, "error": "Choose a colour."}'; end if;
  if new_logo !~ '^data:image/(png|jpeg|webp|gif|svg\+xml);base64,[A-Za-z0-9+/=]+$' then return '{"ok": false, "error": "The logo has to be a picture."}'; end if;
  if length(new_logo) > 700000 then return '{"ok": false, "error": "The logo is too large: half a megabyte at most."}'; end if;
  insert into agency_accounts (user_id, firm_name) values (own_firm, (select business from private.profiles where id = own_firm))
  on conflict do nothing;
  update agency_accounts set brand_name = case when p_name is null then brand_name else new_name end,
    brand_logo = case when p_logo is null then brand_logo else new_logo end,
    brand_color = case when p_color is null then brand_color else new_color end
  where user_id = own_firm;
  return '{"ok": true, "error": null}';
end $$;

-- How the firm stands in the public directory, once it is verified.
create or replace function my_directory_profile() returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('opt_in', coalesce(a.dir_opt_in, false), 'region', a.dir_region, 'website', a.dir_website,
    'specialties', a.dir_specialties, 'bio', a.dir_bio, 'verified', coalesce(a.kyc_status = 'verified', false))
  from (select wf.own_firm() as id) f left join agency_accounts a on a.user_id = f.id
$$;

create or replace function set_my_directory_profile(
  p_opt_in boolean default null, p_region text default null, p_website text default null, p_bio text default null, p_specialties text default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  own_firm constant uuid := wf.own_firm();
begin
  if length(p_bio) > 400 then raise exception 'The bio is too long: 400 characters at most.'; end if;
  insert into agency_accounts (user_id, firm_name) values (own_firm, (select business from private.profiles where id = own_firm))
  on conflict do nothing;
  update agency_accounts set dir_opt_in = coalesce(p_opt_in, dir_opt_in), dir_region = nullif(coalesce(left(p_region, 200), dir_region), ''),
    dir_website = nullif(coalesce(left(p_website, 300), dir_website), ''), dir_bio = nullif(coalesce(p_bio, dir_bio), ''),
    dir_specialties = nullif(coalesce(left(p_specialties, 300), dir_specialties), '')
  where user_id = own_firm;
end $$;

-- Whether somebody signed up within the partner programme's window: whoever was here before was brought by nobody.
create or replace function wf.is_newcomer(account uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from private.profiles where id = account and created_at > now() - interval '90 days')
$$;

-- Credits the partner whose code brought the firm: the first one, once. It may have named one in its own settings before, as any business,
-- and can name none there afterwards.
create or replace function attach_agency_referral(p_code text) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  own_firm uuid;
  partner uuid;
begin
  if my_agency_role() is distinct from 'owner' then return false; end if;
  own_firm := wf.own_firm();
  select user_id into partner from affiliate_profiles where code = p_code and is_active and user_id <> own_firm;
  if partner is null or not wf.is_newcomer(own_firm) then return false; end if;
  insert into client_settings (client_id) values (own_firm) on conflict do nothing;
  perform from client_settings where client_id = own_firm and referred_by_code is null for update;
  if not found then return false; end if;
  insert into affiliate_referrals (affiliate_id, subject_type, subject_id, code, source) values (partner, 'agency', own_firm, p_code, 'agency')
  on conflict do nothing;
  if not found then return false; end if;
  insert into agency_accounts (user_id, firm_name, referred_by_code)
  values (own_firm, (select business from private.profiles where id = own_firm), p_code)
  on conflict (user_id) do update set referred_by_code = excluded.referred_by_code;
  perform wf.credit_referrer(own_firm, 'affiliate', partner, p_code);
  return true;
end $$;
