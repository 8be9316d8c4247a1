-- First columns; rights follow.

create table if not exists chat_channels (
  id uuid primary key default gen_random_uuid(),
  type text not null,
  employer uuid,
  job_id uuid not null,
  name text
);
alter table chat_channels enable row level security;

create table if not exists chat_members (
  channel_id uuid not null,
  user_id uuid not null,
  last_read_at timestamptz
);
alter table chat_members enable row level security;

create table if not exists chat_messages (
  id uuid primary key default gen_random_uuid(),
  channel_id uuid not null,
  sender uuid not null,
  body text,
  media_url text,
  created_at timestamptz default now(),
  deleted_at timestamptz
);
alter table chat_messages enable row level security;

create table if not exists messages (
  id uuid primary key default gen_random_uuid(),
  type text not null,
  client_id uuid,
  from_admin boolean default false,
  name text,
  email text,
  subject text,
  body text,
  status text default 'open',
  created_at timestamptz default now()
);
alter table messages enable row level security;

create table if not exists message_replies (
  id uuid primary key default gen_random_uuid(),
  message_id uuid not null,
  author_id uuid not null,
  from_admin boolean not null default false,
  body text not null,
  created_at timestamptz default now()
);
alter table message_replies enable row level security;

create table if not exists notifications (
  id uuid primary key default gen_random_uuid(),
  recipient uuid not null,
  title text not null,
  body text,
  link text,
  read_at timestamptz,
  created_at timestamptz default now()
);
alter table notifications enable row level security;

create table if not exists push_subscriptions (
  endpoint text not null,
  user_id uuid not null,
  p256dh text not null,
  auth text not null,
  user_agent text
);
alter table push_subscriptions enable row level security;

