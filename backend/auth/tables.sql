-- What the sign-in service keeps beside the users.

create table if not exists auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  -- Counts the refresh tokens given out; only the newest is good.
  generation int not null default 0,
  created_at timestamptz not null default now(),
  refreshed_at timestamptz not null default now(),
  -- How the person came in: a mailed link and a fresh sign-in prove more than a session that has been open for days.
  opened_by text check (opened_by in ('password', 'google', 'link'))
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
  -- "undo": the way back that the old address gets after a change of address or password.
  purpose text not null check (purpose in ('signup', 'invite', 'recovery', 'email_change', 'undo', 'code')),
  user_id uuid not null references auth.users on delete cascade,
  -- The new address of an e-mail change.
  email text,
  -- The password chosen at sign-up. It becomes the user's with the confirmation, so whoever signed up first
  -- with a foreign address has no way in after its owner confirmed.
  encrypted_password text,
  code_challenge text,
  created_at timestamptz not null default now(),
  expires_at timestamptz not null,
  -- The session that began an e-mail change.
  session_id uuid,
  -- What was said at this sign-up, the business and the invitation among it. Like the password it counts from the
  -- confirmation on, or whoever signed up first with a foreign address could draw its owner into their own business.
  user_data jsonb,
  -- How the person came in, of the session that a code will open.
  opened_by text
);
create index if not exists links_user on auth.links (user_id, purpose);
