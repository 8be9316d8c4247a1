-- The mails and texts that would have been sent.
create table if not exists local.outbox (
  id bigint generated always as identity primary key,
  kind text not null check (kind in ('mail', 'text')),
  recipient text not null,
  reply_to text,
  subject text,
  body text not null,
  created_at timestamptz not null default now()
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
  created_at timestamptz not null default now()
);
