-- What the chat does. Pages read and write its tables through these procedures only; the live feed shows members what
-- changed.

create or replace function wf.require_chat(channel uuid) returns void language plpgsql stable as $$
begin
  if not coalesce(channel = any (wf.chats()), false) then
    raise exception 'You are not in this conversation.' using errcode = '42501';
  end if;
end $$;

create or replace function wf.chat_name(person uuid) returns text
language sql stable security definer set search_path = public as $$
  select coalesce(nullif(full_name, ''), nullif(business, ''), 'Somebody') from private.profiles where id = person
$$;

create or replace function chat_ensure_announce(p_emp uuid) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  me uuid := wf.person();
  channel uuid;
begin
  if not (wf.works_for(me, p_emp) and (wf.may(p_emp, 'read') or coalesce(p_emp = wf.crew_of(), false))) then
    raise exception 'You don''t work for this business.' using errcode = '42501';
  end if;
  insert into chat_channels (type, employer) values ('announce', p_emp) on conflict do nothing;
  select id into channel from chat_channels where type = 'announce' and employer = p_emp;
  insert into chat_members (channel_id, user_id) values (channel, me) on conflict do nothing;
  return channel;
end $$;

-- Brings the members of a job's channel up to date: the office, and whoever is on the job by now.
create or replace function wf.gather_crew(channel uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  job private.jobs;
  crew uuid[];
begin
  select j.* into job from private.jobs j join chat_channels c on c.job_id = j.id where c.id = channel;
  crew := array(
    select wf.login_of(person)
    from unnest(array[job.lead_worker, job.assigned_to] || array(select worker from job_crew where job_id = job.id)) person
    where person is not null);
  insert into chat_members (channel_id, user_id)
  select channel, p.id from private.profiles p join auth.users using (id)
  where p.id = job.employer or p.id in (select owner_user from owner_accounts where client_id = job.employer)
    or (p.employer = job.employer and p.active is not false and (p.role = 'staff' or p.id = any (crew)))
  on conflict do nothing;
  delete from chat_members m using private.profiles p
  where m.channel_id = channel and p.id = m.user_id and p.role = 'worker' and p.id <> all (crew);
end $$;

-- The jobs whose conversation the caller may open, newest first. Visits that are done leave the choice, or it would grow
-- with every day. A project goes on after a day's work is done.
create or replace function chat_jobs() returns table (id uuid, name text)
language sql stable security definer set search_path = public as $$
  select id, name from private.jobs
  where employer = (select wf.acting_business()) and active and (work_done_at is null or wf.is_project(visit_no, status))
    and (employer = any ((select wf.businesses('read'))::uuid[]) or id = any ((select wf.own_jobs())::uuid[]))
  order by created_at desc, id
$$;

create or replace function chat_ensure_job_channel(p_job uuid) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  business uuid := (select employer from private.jobs where id = p_job);
  channel uuid;
begin
  if not (wf.may(business, 'read') or coalesce(p_job = any (wf.own_jobs()), false)) then
    raise exception 'You are not on this job.' using errcode = '42501';
  end if;
  insert into chat_channels (type, employer, job_id) values ('job', business, p_job) on conflict do nothing;
  select id into channel from chat_channels where job_id = p_job;
  perform wf.gather_crew(channel);
  insert into chat_members (channel_id, user_id) values (channel, wf.person()) on conflict do nothing;
  return channel;
end $$;

-- The people of the caller's business who can sign in.
create or replace function chat_dm_candidates() returns table (id uuid, name text, role text)
language plpgsql stable security definer set search_path = public as $$
declare
  me uuid := wf.person();
  firm uuid := wf.acting_business();
begin
  return query
    select p.id, wf.chat_name(p.id), case when p.employer is null then 'Owner' when p.role = 'staff' then 'Office' else coalesce(nullif(p.trade, ''), 'Crew') end
    from private.profiles p join auth.users u on u.id = p.id
    where p.active is not false and p.id <> me
      and (p.id = firm or p.employer = firm or p.id in (select owner_user from owner_accounts where client_id = firm))
    order by 2, 1;
end $$;

create or replace function chat_start_dm(p_other uuid) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  me uuid := wf.person();
  firm uuid := wf.acting_business();
  channel uuid;
begin
  p_other := wf.login_of(p_other);
  if not exists (select from chat_dm_candidates() c where c.id = p_other) then
    if exists (select from private.profiles where id = p_other and employer = firm) then
      raise exception '% doesn''t sign in to Wrenfold, so no message gets there.', wf.chat_name(p_other);
    end if;
    raise exception 'You can''t message this person.' using errcode = '42501';
  end if;
  perform pg_advisory_xact_lock(hashtextextended('chat ' || least(me, p_other) || greatest(me, p_other), 0));
  select c.id into channel from chat_channels c
  join chat_members mine on mine.channel_id = c.id and mine.user_id = me
  join chat_members theirs on theirs.channel_id = c.id and theirs.user_id = p_other
  where c.type = 'direct' and c.employer = firm limit 1;
  if channel is null then
    insert into chat_channels (type, employer) values ('direct', firm) returning id into channel;
    insert into chat_members (channel_id, user_id) values (channel, me), (channel, p_other);
  end if;
  return channel;
end $$;

create or replace function chat_my_overview() returns table (id uuid, type text, display_name text, last_body text, unread integer)
language plpgsql stable security definer set search_path = public as $$
declare
  me uuid := wf.person();
  mine uuid[] := wf.chats();
  firm uuid := wf.acting_business();
begin
  return query
    select c.id, c.type,
      case c.type when 'announce' then 'Announcements' || case when c.employer = firm then '' else
          coalesce(' · ' || (select nullif(p.business, '') from private.profiles p where p.id = c.employer), '') end
        when 'job' then (select coalesce(j.name, 'Job') from private.jobs j where j.id = c.job_id)
        when 'direct' then coalesce((select wf.chat_name(o.user_id) from chat_members o where o.channel_id = c.id and o.user_id <> me limit 1), 'Somebody')
        else coalesce(c.name, 'Group') end,
      coalesce(nullif(last.body, ''), case when last.media_url <> '' then '📷 Photo' end, ''),
      (select count(*)::integer from chat_messages u
        where u.channel_id = c.id and u.sender <> me and u.deleted_at is null and u.created_at > coalesce(m.last_read_at, '-infinity'))
    from chat_channels c
    join chat_members m on m.channel_id = c.id and m.user_id = me
    left join lateral (
      select l.body, left(l.media_url, 1) as media_url, l.created_at from chat_messages l
      where l.channel_id = c.id and l.deleted_at is null order by l.created_at desc limit 1) last on true
    where c.id = any (mine)
    order by last.created_at desc nulls last, 3, 1;
end $$;

-- What the chat opens with. Agents and operators look after businesses whose announcements are not for them. A contractor has them before
-- the first hire; firms and partners, who hire no crew, once there is somebody to write to.
create or replace function chat_start(p_business uuid default null) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  me private.profiles;
  firm uuid;
begin
  select * into me from private.profiles where id = wf.person();
  firm := coalesce(p_business, me.employer, me.id);
  if wf.works_for(me.id, firm) and (exists (select from chat_dm_candidates()) or exists (
    select from private.profiles p where id = firm and wf.is_business(p) and not is_agency and not wf.only_keeps_books(p)))
  then
    perform chat_ensure_announce(firm);
  end if;
  return jsonb_build_object(
    'may_announce', coalesce(me.role in ('client', 'staff', 'super_admin') or firm = me.id, false),
    'channels', (select coalesce(jsonb_agg(c), '[]') from chat_my_overview() c));
end $$;

create or replace function chat_thread(p_channel uuid, p_limit integer) returns table (
  id uuid, sender uuid, sender_name text, body text, media_url text, created_at timestamptz, edited_at timestamptz, mine boolean,
  written_at timestamptz)
language plpgsql stable security definer set search_path = public as $$
declare
  me uuid := wf.person();
begin
  if not coalesce(p_channel = any (wf.chats()), false) then return; end if;
  return query
    select newest.id, newest.sender, wf.chat_name(newest.sender), newest.body, newest.media_url, newest.created_at, newest.edited_at,
      newest.sender = me, newest.written_at
    from (select * from chat_messages m where m.channel_id = p_channel and m.deleted_at is null
      order by m.created_at desc limit least(greatest(p_limit, 0), 500)) newest
    order by newest.created_at, newest.id;
end $$;

-- Seen in the chat is seen in the bell. Who was up to date stays as they were: every change here is told to all members.
create or replace function chat_mark_read(p_channel uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  me uuid := wf.person();
begin
  perform wf.require_chat(p_channel);
  update chat_members m set last_read_at = clock_timestamp()
  where channel_id = p_channel and user_id = me and (last_read_at is null or exists (
    select from chat_messages where channel_id = p_channel and sender <> me and created_at > m.last_read_at));
  update notifications set read_at = now()
  where recipient = me and read_at is null and link like 'view-messages/' || p_channel || '%';
end $$;

-- Pages make the id, so that a message sent again after a lost answer is stored once. It rings for members who still belong
-- to the business.
create or replace function chat_send(
  p_channel uuid, p_body text, p_media_url text default null, p_id uuid default null, p_at timestamptz default null
) returns void
language plpgsql security definer set search_path = public as $$
declare
  me uuid := wf.person();
  said constant text := trim(coalesce(p_body, ''));
  channel chat_channels;
  stored uuid;
begin
  select * into channel from chat_channels where id = p_channel;
  if channel.type = 'job' then perform wf.gather_crew(p_channel); end if;
  perform wf.require_chat(p_channel);
  if channel.type = 'announce' and coalesce(wf.role(), '') <> all ('{client, staff, super_admin}') then
    raise exception 'Only the office can post announcements.' using errcode = '42501';
  end if;
  if p_media_url !~ '^data:image/(jpeg|png|webp);base64,[A-Za-z0-9+/=]+$' then
    raise exception 'This is no photo.';
  end if;
  if said = '' and p_media_url is null then raise exception 'There is nothing to send.'; end if;
  if length(said) > 10000 or length(p_media_url) > 5000000 then raise exception 'This is too long for a message.'; end if;
  insert into chat_messages (id, channel_id, sender, body, media_url, written_at)
  values (coalesce(p_id, gen_random_uuid()), p_channel, me, said, p_media_url,
    case when p_at between now() - interval '30 days' and now() - interval '2 minutes' then p_at end)
  on conflict (id) do nothing returning id into stored;
  if stored is null then return; end if;
  insert into notifications (recipient, title, body, link)
  select user_id, wf.chat_name(me), coalesce(nullif(left(said, 200), ''), '📷 Photo'), 'view-messages/' || p_channel || '/' || stored
  from chat_members where channel_id = p_channel and user_id <> me
    and (channel.employer is null or wf.known_to(user_id, channel.employer));
end $$;

create or replace function chat_edit_message(p_id uuid, p_body text) returns void
language plpgsql security definer set search_path = public as $$
begin
  if trim(coalesce(p_body, '')) = '' then raise exception 'There is nothing to send.'; end if;
  if length(p_body) > 10000 then raise exception 'This is too long for a message.'; end if;
  update chat_messages set body = trim(p_body), edited_at = now()
  where id = p_id and sender = wf.person() and channel_id = any (wf.chats()) and deleted_at is null;
  if not found then raise exception 'You can only change your own messages.' using errcode = '42501'; end if;
end $$;

-- Nobody finds it in the bell any more either.
create or replace function chat_delete_message(p_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  channel uuid;
begin
  update chat_messages set deleted_at = coalesce(deleted_at, now()) where id = p_id and sender = wf.person()
  returning channel_id into channel;
  if not found then raise exception 'You can only delete your own messages.' using errcode = '42501'; end if;
  delete from notifications
  where recipient in (select user_id from chat_members where channel_id = channel)
    and link = 'view-messages/' || channel || '/' || p_id;
end $$;

revoke execute on function wf.chat_name, wf.gather_crew from public, anon, authenticated;
