-- What partners do on their own pages: agree to the terms, show who they are, give themselves a brand, talk to the operator and ask
-- to keep books, too.

-- The first acceptance counts. True: it stands.
create or replace function accept_affiliate_agreement(p_version text) returns boolean
language plpgsql security definer set search_path = public as $$
begin
  update affiliate_profiles set agreement_version = p_version, agreement_accepted_at = now()
  where user_id = wf.partner() and agreement_accepted_at is null and p_version = 'v1';
  return exists (select from affiliate_profiles where user_id = wf.partner() and agreement_accepted_at is not null);
end $$;

-- Sends the partner's papers for review. They lie in the partner's own folder of the bucket.
create or replace function submit_affiliate_kyc(p_legal_name text, p_dob date, p_country text, p_id1_type text, p_id1_path text,
  p_id2_type text, p_id2_path text, p_video_path text) returns void
language plpgsql security definer set search_path = public as $$
declare
  me constant uuid := wf.partner();
  papers constant text[] := array[p_id1_path, p_id2_path, p_video_path];
begin
  if me is null then raise exception 'This is for partners.' using errcode = '42501'; end if;
  if coalesce(trim(p_legal_name), '') = '' then raise exception 'Enter your legal full name.'; end if;
  if p_dob is null or p_dob not between current_date - interval '120 years' and current_date then
    raise exception 'Enter your date of birth.';
  end if;
  if coalesce(trim(p_country), '') = '' then raise exception 'Enter your country of residence.'; end if;
  if not array['Passport', 'Driver''s licence', 'National ID card'] @> array[p_id1_type, p_id2_type] then
    raise exception 'Choose what kind of ID each one is.';
  end if;
  if (select count(*) from storage.objects where bucket_id = 'kyc-docs' and name = any (papers) and name like me || '/%') < 3 then
    raise exception 'Please attach both IDs and the video once more.';
  end if;
  update affiliate_profiles set kyc_status = 'submitted', kyc_submitted_at = now(), kyc_notes = null,
    kyc_legal_name = left(trim(p_legal_name), 200), kyc_dob = p_dob, kyc_country = left(trim(p_country), 100),
    kyc_id1_type = p_id1_type, kyc_id1_path = p_id1_path, kyc_id2_type = p_id2_type, kyc_id2_path = p_id2_path, kyc_video_path = p_video_path
  where user_id = me and kyc_status <> 'verified';
  if not found then raise exception 'Your identity is verified already.'; end if;
end $$;

-- Papers of partners and firms that wait for nobody's decision: of tries that failed, and of people who gave up halfway.
create or replace function wf.drop_left_papers() returns void language sql security definer set search_path = public as $$
  delete from storage.objects o where bucket_id in ('kyc-docs', 'agency-docs') and coalesce(updated_at, created_at) < now() - interval '1 day'
    and not exists (select from affiliate_profiles where bucket_id = 'kyc-docs' and kyc_status = 'submitted' and o.name like user_id || '/%')
    and not exists (select from agency_accounts where kyc_status = 'submitted'
      and o.name in (biz_doc_path, proof_doc_path, owner_id_path, owner_photo_path))
    and not exists (select from agency_applications where status in ('pending', 'reviewing')
      and o.name in (biz_doc_path, proof_doc_path, owner_id_path, owner_photo_path))
$$;
revoke execute on function wf.drop_left_papers from public, anon, authenticated;

-- The brand that the businesses of a partner see while they have none themselves. What isn't given stays.
create or replace function set_affiliate_brand(p_name text default null, p_logo text default null, p_color text default null) returns void
language plpgsql security definer set search_path = public as $$
begin
  if wf.partner() is null then raise exception 'This is for partners.' using errcode = '42501'; end if;
  if length(trim(p_name)) > 60 then raise exception 'The name is too long: 60 characters at most.'; end if;
  if trim(p_logo) !~* '^(https://[^\s"''<>]+)?$' or length(p_logo) > 2000 then raise exception 'The address of the logo has to begin with https://.'; end if;
  if p_color !~* '^#[0-9a-f]{6}$' then raise exception 'Choose a colour.'; end if;
  update affiliate_profiles set brand_name = nullif(coalesce(trim(p_name), brand_name), ''),
    brand_logo_url = nullif(coalesce(trim(p_logo), brand_logo_url), ''), brand_color = coalesce(p_color, brand_color)
  where user_id = wf.partner();
end $$;

create or replace function affiliate_mark_messages_read() returns void language sql security definer set search_path = public as $$
  update affiliate_messages set read_at = now() where affiliate_user_id = wf.partner() and sender = 'admin' and read_at is null
$$;

-- Where the caller stands in the partner programme. Everybody may ask: sign-in does, to find the right console.
create or replace function my_agent_promotion() returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object(
    'is_affiliate', me.partner is not null,
    'is_affiliate_agent', exists (select from agency_accounts join private.profiles p on p.id = user_id
      where p.id = wf.person() and is_agency and agent_type = 'affiliate'),
    'pending', exists (select from agent_promotion_requests where affiliate_id = me.partner and status = 'pending'),
    'eligible', false)
    || case when me.partner is null then '{}' else (
      select jsonb_build_object('eligible', percent = top.share, 'rate_pct', percent, 'clients_needed', greatest(top.clients - s.fleet, 0))
      from wf.partner_standing s cross join wf.commission_rung(s.fleet)
      cross join (select percent as share, min(clients) as clients from wf.commission_ladder() group by percent order by percent desc limit 1) top
      where s.partner = me.partner) end
  from (select wf.partner() as partner) me
$$;

create or replace function request_agent_promotion(p_note text default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  standing constant jsonb := my_agent_promotion();
begin
  if not (standing -> 'is_affiliate')::boolean then raise exception 'This is for partners.' using errcode = '42501'; end if;
  if (standing -> 'is_affiliate_agent')::boolean then raise exception 'You are an agent already.'; end if;
  if not (standing -> 'eligible')::boolean then raise exception 'This opens with the 40%% commission rate.'; end if;
  insert into agent_promotion_requests (affiliate_id, note) values (wf.partner(), nullif(left(trim(p_note), 2000), ''))
  on conflict do nothing;
  if not found then raise exception 'Your request is waiting for an answer already.'; end if;
end $$;
