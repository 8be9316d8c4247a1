-- What reaches people outside the application: push messages to their devices, and texts that they may stop.

-- Stores the device's subscription for whoever is signed in there now. Pages do so at every load. Of one person the ten devices
-- count that were used last.
create or replace function save_push_subscription(p_endpoint text, p_p256dh text, p_auth text, p_ua text) returns void
language plpgsql security definer set search_path = public as $$
declare
  me uuid := (select id from private.profiles where id = wf.person());
begin
  if me is null then raise exception 'Please sign in first.' using errcode = '42501'; end if;
  -- The server writes to this address: to push services, not to machines beside it.
  if p_endpoint !~ '^https://([a-z0-9-]+\.)+[a-z]+/' then raise exception 'This is no address of a push service.'; end if;
  insert into push_subscriptions (endpoint, user_id, p256dh, auth, user_agent)
  values (p_endpoint, me, p_p256dh, p_auth, left(p_ua, 180))
  on conflict (endpoint) do update
    set user_id = excluded.user_id, p256dh = excluded.p256dh, auth = excluded.auth, user_agent = excluded.user_agent, saved_at = now();
  delete from push_subscriptions where endpoint in (
    select endpoint from push_subscriptions where user_id = me order by saved_at desc offset 10);
end $$;

-- A new password signs out the other devices, a lost phone among them. They get no more notices either; those that are
-- still in use subscribe again by themselves.
create or replace function wf.forget_devices() returns trigger language plpgsql security definer set search_path = public as $$
begin
  delete from push_subscriptions where user_id = new.id;
  return null;
end $$;
create or replace trigger forget_devices after update of encrypted_password on auth.users for each row
  when (old.encrypted_password is distinct from new.encrypted_password) execute function wf.forget_devices();

-- Where a notice leads its reader. Most people's console opens the business that it is about; whoever has or keeps several, or runs the
-- platform, is led to that one.
create or replace function wf.link_to(person uuid, business uuid, view text) returns text
language sql stable security definer set search_path = public as $$
  select case when employer = link_to.business then view
      when id = link_to.business and not is_agency and coalesce(role, 'client') = 'client'
        and not exists (select from agency_relationships where bookkeeper_id = person)
        and not exists (select from agency_staff where user_id = person and status = 'active') then view
      else '/app/dashboard.html?as=' || link_to.business || '#' || view end
  from private.profiles where id = person
$$;

-- Rings the bell of those who own a business.
create or replace function wf.tell_owners(business uuid, title text, body text, link text) returns void
language sql security definer set search_path = public as $$
  insert into notifications (recipient, title, body, link)
  select id, title, body, wf.link_to(id, tell_owners.business, link)
  from auth.users
  where id = tell_owners.business or id in (select owner_user from owner_accounts where client_id = tell_owners.business)
$$;

-- And of the people in its office; `of_money` leaves out those who see none. What they hear of has happened, whatever becomes of the bell.
create or replace function wf.tell_office(business uuid, title text, body text, link text, of_money boolean default false) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.tell_owners(business, title, body, link);
  insert into notifications (recipient, title, body, link)
  select p.id, tell_office.title, tell_office.body, tell_office.link from private.profiles p join auth.users using (id)
  where p.employer = tell_office.business and p.role = 'staff' and p.active
    and (not of_money or p.staff_role in ('admin', 'bookkeeper'));
exception when others then
  raise warning 'Nobody in the office of % was told: %', business, sqlerrm;
end $$;

-- Nobody looks under Support for a message that they don't expect. Whoever asked for support gets the answer as a mail. What a business
-- writes back rings for the operator who answered there last, or for all where they began or had closed it without an answer. However
-- much it writes, that is once an hour until they look or answer.
create or replace function wf.tell_of_message() returns trigger language plpgsql security definer set search_path = public as $$
declare
  thread messages;
begin
  select * into thread from messages where id = coalesce(to_jsonb(new) ->> 'message_id', new.id::text)::uuid;
  if not new.from_admin then
    with operators as (select id from private.profiles p join auth.users using (id) where wf.runs_platform(p.role) and p.active is not false),
      latest as (select author_id, created_at from message_replies join operators o on o.id = author_id
        where message_id = thread.id and from_admin order by created_at desc limit 1)
    insert into notifications (recipient, title, body, link, message_id)
    select id, 'Reply from ' || coalesce(wf.company(thread.client_id) ->> 'business_name', 'Client'), thread.subject, '/app/admin.html#view-support', thread.id
    from operators o
    where (id in (select author_id from latest) or (thread.from_admin or thread.status = 'closed') and not exists (select from latest))
      and not exists (select from notifications n
        where recipient = o.id and n.message_id = thread.id and read_at is null
          and n.created_at > greatest(now() - interval '1 hour', (select created_at from latest)));
  elsif thread.from_admin and thread.client_id is not null then
    perform wf.tell_office(thread.client_id, 'Message from Wrenfold', thread.subject, 'view-support');
  end if;
  return null;
end $$;

-- Those same people, for what can't wait until somebody looks at the bell.
create or replace function wf.office_of(business uuid) returns uuid[]
language sql stable security definer set search_path = public as $$
  select array(select owner_user from owner_accounts where client_id = office_of.business
    union select id from private.profiles where id = office_of.business or employer = office_of.business and role = 'staff' and active)
$$;

-- What the bell shows also goes to the person's devices, unless they are suspended; a tap there leads to the view it is about.
-- Who agreed to texts about their work gets shifts and tasks as one, too. Of service requests only the urgent ones
-- are: anybody can write them, and texts cost money.
create or replace function wf.push_notification() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  person private.profiles;
begin
  -- A push service refuses more than 4,000 bytes.
  new.title := left(new.title, 200);
  new.body := left(new.body, 500);
  insert into local.outbox (kind, recipient, sender, language, subject, body, state, due_at)
  select 'push', endpoint, auth.uid(), wf.reads(p), new.title, jsonb_build_object('title', new.title, 'body', coalesce(new.body, ''), 'tag', new.id, 'url',
    case when new.link ~ '^(/|https?://)' then new.link else '/app/' || case p.role
      when 'worker' then 'worker' when 'super_admin' then 'admin' when 'admin' then 'admin' when 'worker_admin' then 'admin'
      else 'dashboard' end || '.html' || coalesce('?goto=' || new.link, '') end)::text, 'waiting', now()
  from push_subscriptions join private.profiles p on p.id = user_id where user_id = new.recipient and p.active is not false;
  select * into person from private.profiles
  where id = new.recipient and new.link in ('view-schedule', 'view-tasks', 'view-team-tasks')
    and new.title not like 'New service request: %' and active is not false and sms_consent and trim(phone) <> ''
    and exists (select from app_settings where id = 1 and sms_enabled)
    and not exists (select from wf.text_stops s where s.phone = wf.phone_key(profiles.phone));
  if found and wf.spend(coalesce(person.employer, person.id), 'texts to the crew') is null then
    insert into local.outbox (kind, recipient, language, body, state, due_at)
    values ('text', trim(person.phone), wf.reads(person), concat_ws(E'\n', new.title, new.body), 'waiting', now());
  end if;
  return null;
exception when others then
  return null; -- what was filed stays filed, whatever becomes of its push message
end $$;

-- Numbers whose owner answered STOP, by their last ten digits. Nobody texts them until they answer START.
create table if not exists wf.text_stops (
  phone text primary key,
  stopped_at timestamptz not null default now()
);

create or replace function wf.phone_key(phone text) returns text language sql immutable as $$
  select right(regexp_replace(phone, '\D', '', 'g'), 10)
$$;

-- Their consent ends with it wherever it was noted; START lets texts through again and gives no new consent.
create or replace function wf.stop_texts(phone text, stopped boolean) returns void
language plpgsql security definer set search_path = public as $$
declare
  key text := wf.phone_key(phone);
begin
  if length(key) < 7 then return; end if;
  if not stopped then
    delete from wf.text_stops s where s.phone = key;
    return;
  end if;
  insert into wf.text_stops values (key) on conflict do nothing;
  update customers c set sms_consent = false where c.sms_consent and key in (wf.phone_key(c.phone), wf.phone_key(c.mobile));
  update private.profiles p set sms_consent = false where p.sms_consent and wf.phone_key(p.phone) = key;
end $$;
revoke execute on function wf.forget_devices, wf.link_to, wf.tell_owners, wf.tell_office, wf.tell_of_message, wf.office_of, wf.push_notification, wf.stop_texts from public, anon, authenticated;
