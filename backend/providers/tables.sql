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
