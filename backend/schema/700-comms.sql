-- Team chat, the bell, push messages and the support desk.

create table if not exists chat_channels (
  id uuid primary key default gen_random_uuid(),
  type text not null,
  employer uuid references private.profiles on delete cascade,
  job_id uuid references private.jobs on delete cascade,
  name text
);
create unique index if not exists chat_channels_job on chat_channels (job_id);
create unique index if not exists chat_channels_announce on chat_channels (employer) where type = 'announce';
create index if not exists chat_channels_business on chat_channels (employer);
alter table chat_channels enable row level security;
revoke all on chat_channels from anon, authenticated;

create table if not exists chat_members (
  channel_id uuid not null references chat_channels on delete cascade,
  user_id uuid not null references private.profiles on delete cascade,
  last_read_at timestamptz,
  primary key (channel_id, user_id)
);
create index if not exists chat_members_user on chat_members (user_id);

-- The channels that the signed-in person is a member of. Whoever left a business, or was taken off a job, reads nothing more
-- of it, though their place in its channels was never cleared.
create or replace function wf.chats() returns uuid[]
language plpgsql stable security definer set search_path = public as $$
declare
  me uuid := wf.person();
  crew uuid := wf.crew_of();
begin
  if crew is not null then
    return array(select c.id from chat_members m join chat_channels c on c.id = m.channel_id
      where m.user_id = me and coalesce(c.employer, crew) = crew and (c.job_id is null or c.job_id = any ((select wf.own_jobs())::uuid[])));
  end if;
  return array(select c.id from chat_members m join chat_channels c on c.id = m.channel_id
    where m.user_id = me and (c.employer is null or c.employer in (select business from wf.places() where 'read' = any (rights))));
end $$;
grant execute on function wf.chats to anon, authenticated, service_role;

alter table chat_members enable row level security;
create policy "Members see who else is in their channels" on chat_members for select
  using (channel_id = any ((select wf.chats())::uuid[]));
revoke insert, update, delete on chat_members from anon, authenticated;

-- A deleted message stays readable for members, so that the live feed can tell them that it is gone.
create table if not exists chat_messages (
  id uuid primary key default gen_random_uuid(),
  channel_id uuid not null references chat_channels on delete cascade,
  sender uuid not null references private.profiles on delete cascade,
  body text,
  media_url text,
  created_at timestamptz not null default clock_timestamp(),
  deleted_at timestamptz,
  edited_at timestamptz,
  -- When somebody wrote it who had no signal then. It is new to all others from the moment it was sent.
  written_at timestamptz
);
create index if not exists chat_messages_newest on chat_messages (channel_id, created_at desc);

alter table chat_messages enable row level security;
create policy "Members read the messages of their channels" on chat_messages for select
  using (channel_id = any ((select wf.chats())::uuid[]));
revoke insert, update, delete on chat_messages from anon, authenticated;

-- What the bell shows. The backend files it; its reader only marks it read.
create table if not exists notifications (
  id uuid primary key default gen_random_uuid(),
  recipient uuid not null references private.profiles on delete cascade,
  title text not null,
  body text,
  link text,
  read_at timestamptz,
  created_at timestamptz not null default now()
);
-- The thread with a business that it tells of.
alter table notifications add column if not exists message_id uuid;
create index if not exists notifications_newest on notifications (recipient, created_at desc);
create index if not exists notifications_unread on notifications (recipient) where read_at is null;

select wf.name_steps('push_notification');
create or replace trigger after_10_push_notification after insert on notifications for each row execute function wf.push_notification();

alter table notifications enable row level security;
create policy "People read their own notifications" on notifications for select using (recipient = (select wf.person()));
create policy "People mark their own notifications read" on notifications for update using (recipient = (select wf.person()));
revoke insert, update, delete on notifications from anon, authenticated;
grant update (read_at) on notifications to authenticated;

create table if not exists push_subscriptions (
  endpoint text primary key,
  user_id uuid not null references private.profiles on delete cascade,
  p256dh text not null,
  auth text not null,
  user_agent text check (length(user_agent) <= 180),
  saved_at timestamptz not null default now()
);
create index if not exists push_subscriptions_user on push_subscriptions (user_id);
alter table push_subscriptions enable row level security;
revoke all on push_subscriptions from anon, authenticated;

-- Heads of the threads between a business, or a visitor of the website, and the people who run the platform.
create table if not exists messages (
  id uuid primary key default gen_random_uuid(),
  type text not null check (type in ('support', 'contact')),
  client_id uuid references private.profiles on delete cascade,
  from_admin boolean not null default false,
  name text,
  email text,
  subject text,
  body text,
  status text not null default 'open' check (status in ('open', 'closed')),
  created_at timestamptz not null default now()
);
create index if not exists messages_newest on messages (type, created_at desc);
create index if not exists messages_business on messages (client_id, created_at desc);

select wf.name_steps('tell_of_message');
create or replace trigger after_10_tell_of_message after insert on messages for each row when (new.from_admin) execute function wf.tell_of_message();

alter table messages enable row level security;
create policy "Businesses read their support threads" on messages for select
  using (client_id = any ((select wf.businesses('read'))::uuid[]));
create policy "Businesses ask for support" on messages for insert
  with check (client_id = any ((select wf.businesses('work'))::uuid[])
    and type = 'support' and not from_admin and status = 'open');
create policy "Operators work on every thread" on messages using ((select wf.operator()));
revoke update, delete on messages from anon, authenticated;
grant update (status) on messages to authenticated;

create table if not exists message_replies (
  id uuid primary key default gen_random_uuid(),
  message_id uuid not null references messages on delete cascade,
  author_id uuid not null references private.profiles on delete cascade,
  from_admin boolean not null default false,
  body text not null,
  created_at timestamptz not null default clock_timestamp()
);
create index if not exists message_replies_thread on message_replies (message_id, created_at);

select wf.name_steps('tell_of_message');
create or replace trigger after_10_tell_of_message after insert on message_replies for each row execute function wf.tell_of_message();

alter table message_replies enable row level security;
create policy "Who reads a thread reads its replies" on message_replies for select
  using (exists (select from messages where messages.id = message_id));
create policy "Businesses reply in their threads" on message_replies for insert
  with check (author_id = (select wf.person()) and not from_admin and exists (
    select from messages where messages.id = message_id and client_id = any ((select wf.businesses('work'))::uuid[])));
create policy "Operators reply in every thread" on message_replies for insert
  with check (author_id = (select wf.person()) and (select wf.operator()));
revoke update, delete on message_replies from anon, authenticated;
