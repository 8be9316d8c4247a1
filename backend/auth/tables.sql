-- What the sign-in service keeps beside the users.

create table if not exists auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  -- Counts the refresh tokens given out; only the newest is good.
  generation int not null default 0,
  created_at timestamptz not null default now(),
  refreshed_at timestamptz not null default now()
);
create index if not exists sessions_user on auth.sessions (user_id);
-- Servers remember for a moment that a session is open.
create or replace function auth.tell_end() returns trigger language plpgsql as $$
begin
  perform pg_notify('sessions', '');
  return null;
end $$;
create or replace trigger tell_end after delete on auth.sessions for each statement execute function auth.tell_end();

-- What works once: mailed links, and the codes that a page exchanges for a session. The token itself is not kept.
create table if not exists auth.links (
  token_hash text primary key,
  purpose text not null,
  user_id uuid not null references auth.users on delete cascade,
  -- The new address of an e-mail change.
  email text,
  -- The password chosen at sign-up. It becomes the user's with the confirmation, so whoever signed up first
  -- with a foreign address has no way in after its owner confirmed.
  encrypted_password text,
  code_challenge text,
  created_at timestamptz not null default now(),
  expires_at timestamptz not null
);
create index if not exists links_user on auth.links (user_id, purpose);
-- "undo": the way back that the old address gets after a change of address or password.
alter table auth.links drop constraint if exists links_purpose_check;
alter table auth.links add constraint links_purpose_check
  check (purpose in ('signup', 'invite', 'recovery', 'email_change', 'undo', 'code'));
-- The session that began an e-mail change.
alter table auth.links add column if not exists session_id uuid;
-- What was said at this sign-up, the business and the invitation among it. Like the password it counts from the
-- confirmation on, or whoever signed up first with a foreign address could draw its owner into their own business.
alter table auth.links add column if not exists user_data jsonb;
-- How the person came in: a mailed link and a fresh sign-in prove more than a session that has been open for days.
alter table auth.sessions add column if not exists opened_by text check (opened_by in ('password', 'google', 'link'));
-- The same of the session that a code will open.
alter table auth.links add column if not exists opened_by text;
