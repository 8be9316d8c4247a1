-- What everybody draws on: mails, texts and questions to the language model go out under the platform's name and at its cost, and
-- files fill its disk. Anybody can make an account, and another one, so each begins with little. Trust takes time, and paid work; yet
-- who signs up in the morning and takes the customers over sends the month's invoices in the afternoon.

-- Who answers for a business: its owner for all of theirs, since they could make as many as they like. As long as the owner has
-- never come, it is the firm that made it.
create or replace function wf.account_of(business uuid) returns uuid
language sql stable security definer set search_path = public as $$
  select coalesce((
    select bookkeeper_id from agency_relationships
    where client_id = owner and not exists (select from auth.users where id = owner and email_confirmed_at is not null)
    order by created_at limit 1), owner)
  from wf.owner_of(business) owner
$$;

-- From 0 for a newcomer to 1 after eight days, or after four with an invoice paid for each hour.
create or replace function wf.trust(business uuid) returns float
language plpgsql stable security definer set search_path = public as $$
declare
  account constant uuid := wf.account_of(business);
  hours constant integer := floor(extract(epoch from now() - (select created_at from private.profiles where id = account)) / 3600);
begin
  if hours >= 192 then return 1; end if;
  return coalesce(least(1, (hours + least(hours, (select count(*) from invoices where owner = account and status = 'paid'))) / 192.0), 0);
end $$;

-- What was used in the last day, by an account or by the newcomers of a place.
create table if not exists wf.spent (
  who text not null,
  what text not null,
  amount bigint not null default 1,
  at timestamptz not null default now()
);
create index if not exists spent_by on wf.spent (who, what, at) include (amount);
create index if not exists spent_at on wf.spent (at);

-- The network address that a request comes from, as the server has seen it; none where everybody may come from it.
create or replace function wf.place() returns text language sql stable as $$
  select nullif(nullif(current_setting('request.headers', true), '')::json ->> 'x-wf-place', '')
$$;

create or replace function wf.used(who text, what text) returns bigint
language sql stable security definer set search_path = public as $$
  select coalesce(sum(amount), 0)::bigint from wf.spent s where s.who = used.who and s.what = used.what and at > now() - interval '1 day'
$$;

create or replace function wf.note_used(who text[], what text, amount bigint) returns void
language sql security definer set search_path = public as $$
  delete from wf.spent where ctid = any (array(
    select ctid from wf.spent where at < now() - interval '1 day' order by at limit 100 for update skip locked));
  insert into wf.spent (who, what, amount) select one, note_used.what, note_used.amount from unnest(who) one where one is not null;
$$;

-- Counts one more message or question of a business. Answers null, or how many it has in a day for now, and counts nothing then.
create or replace function wf.spend(business uuid, what text, place text default wf.place()) returns integer
language plpgsql security definer set search_path = public as $$
declare
  account constant text := wf.account_of(business);
  trust constant float := wf.trust(business);
  newcomers constant text := case when trust < 1 then place end;
  -- What an account has at first, what it has once it is trusted, and what the newcomers of a place have together.
  known constant integer[] := case what
    when 'emails' then '{40, 2000, 400}'
    when 'texts' then '{20, 1000, 100}'
    when 'texts to the crew' then '{100, 2000, 300}'
    when 'questions' then '{100, 2000, 500}' -- to the language model
    when 'alarms' then '{100, 2000, 300}' end; -- as texts, besides the mails and the bell
  most constant integer := known[1] + trunc((known[2] - known[1]) * trust);
begin
  -- What is asked at once is counted one after the other. A trigger doesn't wait: whoever is before it may wait for what it holds.
  if pg_trigger_depth() = 0 then
    perform pg_advisory_xact_lock(hashtextextended(what || ' of ' || one, 0)) from unnest(array[account, newcomers]) one where one is not null;
  end if;
  if wf.used(account, what) >= most or wf.used(newcomers, what) >= known[3] then return most; end if;
  perform wf.note_used(array[account, newcomers], what, 1);
  return null;
end $$;
revoke execute on function wf.account_of, wf.trust, wf.used, wf.note_used, wf.spend from public, anon, authenticated;
