-- Every mail, text and push message that left or is to leave, and the tries to send it.
create table if not exists local.outbox (
  id bigint generated always as identity primary key,
  kind text not null check (kind in ('mail', 'text', 'push')),
  recipient text not null,
  reply_to text,
  subject text,
  body text not null,
  created_at timestamptz not null default now(),
  -- The name it is sent under, and whose it is: they hear of a mail or text that can't be delivered, and theirs wait for each other.
  sent_as text,
  sender uuid,
  -- Texts and push messages say what the bell says, in the language of whoever gets them.
  language text,
  -- "kept": no service is connected, so it stays here. "unclear": the service took it and never answered.
  state text not null default 'kept' check (state in ('kept', 'waiting', 'sending', 'sent', 'refused', 'unclear')),
  service text,
  tries int not null default 0,
  -- While it waits: when to try again. While it is being sent: when that has taken too long to be still going on.
  due_at timestamptz,
  -- The service's name for it, or its reason to refuse it.
  receipt text,
  reason text
);
create index if not exists outbox_next on local.outbox (recipient, coalesce(sender::text, ''), state, due_at) where state in ('waiting', 'sending');
create index if not exists outbox_sending on local.outbox (due_at) where state = 'sending';
create index if not exists outbox_ended on local.outbox (id) where state not in ('waiting', 'sending');

-- Keys of the services outside, each sealed under the server's own secret.
create table if not exists local.secrets (
  name text primary key,
  sealed text not null,
  changed_at timestamptz not null default now()
);

-- What the card provider would know of the payments that were begun with it.
create table if not exists local.checkouts (
  id text primary key,
  account text not null,
  business text not null,
  purpose text not null,
  amount numeric not null,
  paid_address text not null,
  cancel_address text not null,
  state text not null default 'open' check (state in ('open', 'paid', 'ended')),
  created_at timestamptz not null default now(),
  currency text
);

-- The accounts that businesses would have with it, and where its questions lead back to.
create table if not exists local.card_accounts (
  id text primary key,
  enabled boolean not null default false,
  back text
);
