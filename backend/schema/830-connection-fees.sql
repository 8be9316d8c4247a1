-- A homeowner sends a business a job through the platform. Once that job is paid by card, a published fee is taken out of the payment, and
-- part of it is the homeowner's.

-- Fees are published as versions and never edited: an introduction costs what the business had agreed to by then.
create table if not exists connection_fee_schedules (
  version integer primary key,
  enabled boolean not null default false,
  tiers jsonb not null,
  fee_cap numeric not null default 0,
  window_days integer not null default 90,
  cooling_days integer not null default 14,
  cashout_min numeric not null default 25,
  terms_version text not null default 'v0-draft',
  note text,
  published_by uuid references private.profiles on delete set null,
  published_at timestamptz not null default now()
);
alter table connection_fee_schedules enable row level security;
revoke all on connection_fee_schedules from anon, authenticated;
insert into connection_fee_schedules (version, tiers, note)
select 1, '[{"min": 0, "max": 500, "fee": 0, "reward": 0}, {"min": 500, "max": 2000, "fee": 0, "reward": 0},
  {"min": 2000, "max": null, "fee": 0, "reward": 0}]', 'Nothing is charged yet'
where not exists (select from connection_fee_schedules);

create or replace function connection_fee_schedule() returns jsonb
language sql stable security definer set search_path = public as $$
  select to_jsonb(s) - '{published_by, published_at}'::text[]
  from connection_fee_schedules s where wf.person() is not null order by version desc limit 1
$$;

create table if not exists homeowner_connection_acceptances (
  id uuid primary key default gen_random_uuid(),
  client_id uuid not null references private.profiles on delete cascade,
  accepted_by uuid references private.profiles on delete set null,
  accepted_at timestamptz not null default now(),
  terms_version text not null,
  fee_schedule_version integer not null references connection_fee_schedules,
  metadata jsonb,
  withdrawn_at timestamptz
);
create unique index if not exists homeowner_connection_acceptances_valid
  on homeowner_connection_acceptances (client_id) where withdrawn_at is null;
alter table homeowner_connection_acceptances enable row level security;
revoke all on homeowner_connection_acceptances from anon, authenticated;

-- While the latest prices ask for nothing, nobody pays anything.
create or replace function wf.charges_connections() returns boolean
language sql stable security definer set search_path = public as $$
  select enabled and tiers @? '$[*] ? (@.fee > 0)' from connection_fee_schedules order by version desc limit 1
$$;

-- What a business has agreed to and not withdrawn from; nothing when it hasn't. `holds` are the prices of new introductions until it accepts
-- those that were published since.
create or replace function homeowner_connections_acceptance(p_client uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('id', a.id, 'accepted_at', a.accepted_at, 'terms_version', a.terms_version, 'fee_schedule_version', a.fee_schedule_version,
    'holds', (select case when enabled then tiers else (select jsonb_agg(t || '{"fee": 0, "reward": 0}') from jsonb_array_elements(tiers) t) end
      from connection_fee_schedules agreed where version = a.fee_schedule_version and wf.charges_connections()
        and version <> (select max(version) from connection_fee_schedules)))
  from homeowner_connection_acceptances a where a.client_id = p_client and a.withdrawn_at is null and wf.may(p_client, 'read')
$$;

-- The business agrees to the prices of today. The page says which it showed: nobody agrees to a list that they haven't seen.
create or replace function accept_homeowner_connections(p_metadata jsonb) returns void
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  prices connection_fee_schedules;
begin
  perform wf.require(business, 'manage');
  if not exists (select from client_settings where client_id = business and stripe_charges_enabled) then
    raise exception 'Connect your card payments first: the fee is only ever taken out of those.';
  end if;
  select * into prices from connection_fee_schedules order by version desc limit 1;
  if p_metadata ->> 'schedule' <> prices.version::text then
    raise exception 'Other fees were published meanwhile. Read them before you accept.';
  end if;
  update homeowner_connection_acceptances set withdrawn_at = now()
  where client_id = business and withdrawn_at is null and (terms_version, fee_schedule_version) <> (prices.terms_version, prices.version);
  insert into homeowner_connection_acceptances (client_id, accepted_by, terms_version, fee_schedule_version, metadata)
  values (business, wf.person(), prices.terms_version, prices.version, jsonb_build_object(
    'ua', left(p_metadata ->> 'ua', 200), 'page', left(p_metadata ->> 'page', 200), 'at', left(p_metadata ->> 'at', 40)))
  on conflict (client_id) where withdrawn_at is null do nothing;
end $$;

create or replace function withdraw_homeowner_connections() returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(wf.acting_business(), 'manage');
  update homeowner_connection_acceptances set withdrawn_at = now() where client_id = wf.acting_business() and withdrawn_at is null;
end $$;

-- Who brought which customer to which business, over every channel; written by the backend only.
create table if not exists acquisition_ledger (
  id uuid primary key default gen_random_uuid(),
  channel text not null,
  client_id uuid references private.profiles on delete cascade,
  referrer_id uuid,
  source_code text,
  job_id uuid references private.jobs on delete set null,
  trade text,
  service text,
  status text,
  new_customer boolean,
  consented boolean,
  revenue_attributed numeric,
  fee_accrued numeric,
  reward_accrued numeric,
  flags text[],
  fee_schedule_version integer references connection_fee_schedules,
  attributed_at timestamptz not null default now(),
  expires_at timestamptz
);
create index if not exists acquisition_ledger_business on acquisition_ledger (client_id, attributed_at desc);
create index if not exists acquisition_ledger_newest on acquisition_ledger (attributed_at desc);
create index if not exists acquisition_ledger_job on acquisition_ledger (job_id) where job_id is not null;
select wf.tie('card_checkouts', 'card_checkouts_introduction', 'foreign key (introduction) references acquisition_ledger on delete set null');

alter table acquisition_ledger enable row level security;
create policy "Businesses read their homeowner connections" on acquisition_ledger for select
  using (channel = 'homeowner' and client_id = any ((select wf.businesses('books'))::uuid[]));
create policy "The super-admin reads the ledger" on acquisition_ledger for select using ((select wf.super_admin()));
revoke insert, update, delete on acquisition_ledger from anon, authenticated;

-- The one way into the ledger, for every channel: what it brought, and later what came of it. `entry` is the id of the record that this
-- is about: a homeowner's request or connection, or the business itself where the channel brought that. So it stands there once, however
-- often it is told. Sums are those so far, and what isn't said stays as it was.
--   perform wf.note_acquisition('affiliate', business, business, referrer => partner, code => 'RHYS7');
--   perform wf.note_acquisition('affiliate', business, business, reward => 15.8);
create or replace function wf.note_acquisition(channel text, entry uuid, business uuid, referrer uuid default null, code text default null,
  job uuid default null, trade text default null, service text default null, status text default null, new_customer boolean default null,
  consented boolean default null, revenue numeric default null, fee numeric default null, reward numeric default null) returns void
language sql security definer set search_path = public as $$
  insert into acquisition_ledger as known (id, channel, client_id, referrer_id, source_code, job_id, trade, service, status, new_customer,
    consented, revenue_attributed, fee_accrued, reward_accrued)
  values (entry, channel, business, referrer, code, job, trade, service, coalesce(status, 'attributed'), new_customer,
    consented, coalesce(revenue, 0), coalesce(fee, 0), coalesce(reward, 0))
  on conflict (id) do update set
    referrer_id = coalesce(referrer, known.referrer_id), source_code = coalesce(code, known.source_code),
    job_id = coalesce(job, known.job_id), trade = coalesce(excluded.trade, known.trade), service = coalesce(excluded.service, known.service),
    status = coalesce(note_acquisition.status, known.status), new_customer = coalesce(excluded.new_customer, known.new_customer),
    consented = coalesce(excluded.consented, known.consented), revenue_attributed = coalesce(revenue, known.revenue_attributed),
    fee_accrued = coalesce(fee, known.fee_accrued), reward_accrued = coalesce(reward, known.reward_accrued)
$$;
revoke execute on function wf.note_acquisition from public, anon, authenticated;

-- A request that carries a homeowner's code is an introduction, whether or not it will ever cost anything. Whether its sender is a new
-- customer is decided now, before the office adds them.
create or replace function wf.introduce() returns trigger language plpgsql security definer set search_path = public as $$
declare
  homeowner homeowner_referrers;
  agreed integer := (select fee_schedule_version from homeowner_connection_acceptances where client_id = new.owner and withdrawn_at is null);
  -- Nobody pays for an introduction to somebody whom they may know.
  known boolean := coalesce(wf.known_customer(new.owner, new.customer_name, new.email, new.phone),
    wf.known_customer(new.owner, new.customer_name, null, null)) is not null;
begin
  select * into homeowner from homeowner_referrers where code = new.homeowner_code;
  perform wf.note_acquisition('homeowner', new.id, new.owner, referrer => homeowner.id, code => new.homeowner_code,
    service => new.service, new_customer => not known, consented => agreed is not null);
  update acquisition_ledger l set fee_schedule_version = s.version, attributed_at = new.created_at,
    expires_at = new.created_at + s.window_days * interval '1 day',
    flags = array_remove(array[
      case when known then 'existing_customer' end,
      case when exists (select from private.profiles where new.owner in (id, employer) and lower(email) = lower(homeowner.email))
        then 'self_referral' end,
      case when exists (select from quote_requests where owner = new.owner and id <> new.id and lower(email) = lower(new.email)
        and homeowner_code is not null) then 'duplicate' end], null)
  from connection_fee_schedules s
  where l.id = new.id and s.version = coalesce(agreed, (select max(version) from connection_fee_schedules));
  return null;
end $$;

-- The request becomes a job. Of several by the same customer only the first is one of a new customer.
create or replace function wf.follow_introduced() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.note_acquisition('homeowner', new.source_quote_id, new.employer, job => new.id, trade => new.trade_key,
    new_customer => case when exists (select from private.jobs where customer_id = new.customer_id and id <> new.id) then false end);
  return null;
end $$;

create or replace function wf.job_of_invoice(invoice uuid) returns uuid
language sql stable security definer set search_path = public as $$
  select coalesce(i.job_id, (select j.id from billed_items b join private.jobs j on b.record in (j.id, j.source_estimate_id)
    where b.invoice_id = i.id order by j.created_at limit 1))
  from invoices i where i.id = invoice
$$;

-- What a card payment of an invoice costs its business, and the homeowner's part of that. A job costs one fee, by what was paid for it
-- altogether: what earlier payments left of it is taken now. Only a new customer costs one, within the time that was published, and only
-- a business that agreed and hasn't withdrawn. The prices are in dollars. Other payments of the same job wait here. A payment page that
-- somebody opened and left counts for nothing, so the fee is worked out again once its `checkout` is paid.
create or replace function wf.fee_of_payment(invoice uuid, payment numeric, checkout text default null, out introduction uuid, out fee numeric,
  out reward numeric) language plpgsql security definer set search_path = public as $$
declare
  brought acquisition_ledger;
  prices connection_fee_schedules;
  before record;
begin
  fee := 0;
  reward := 0;
  select * into brought from acquisition_ledger where channel = 'homeowner' and job_id = wf.job_of_invoice(invoice) limit 1 for update;
  introduction := brought.id;
  select * into prices from connection_fee_schedules where version = brought.fee_schedule_version and enabled;
  if prices.version is null or (brought.new_customer and brought.consented and brought.expires_at > now()) is not true
    or wf.money(0, brought.client_id) not like '$%'
    or not wf.charges_connections()
    or not exists (select from homeowner_connection_acceptances where client_id = brought.client_id and withdrawn_at is null)
  then return; end if;
  select coalesce(sum(c.received - c.refunded - c.disputed), 0) as paid, coalesce(sum(c.connection_fee * (1 - c.gone_back)), 0) as fee,
    coalesce(sum(c.reward * (1 - c.gone_back)), 0) as reward
  into before from card_checkouts c
  where c.introduction = brought.id and c.payment_id is not null and c.id is distinct from checkout;
  select round(greatest(0, least(payment, prices.fee_cap - before.fee, tier.fee - before.fee)), 2), round(greatest(0, tier.reward - before.reward), 2)
  into fee, reward
  from jsonb_to_recordset(prices.tiers) tier (min numeric, max numeric, fee numeric, reward numeric)
  where before.paid + payment >= tier.min and (tier.max is null or before.paid + payment < tier.max);
  reward := least(reward, fee);
end $$;

-- What came of an introduction follows from the card payments of its job.
create or replace function wf.follow_introduction(introduction uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  brought acquisition_ledger;
  prices connection_fee_schedules;
  earned record;
  change numeric;
begin
  select * into brought from acquisition_ledger where id = introduction for update;
  if not found then return; end if;
  select * into prices from connection_fee_schedules where version = brought.fee_schedule_version;
  update invoice_payments p set connection_fee = round(c.connection_fee * (1 - c.gone_back), 2)
  from card_checkouts c where c.introduction = brought.id and p.id = c.payment_id and c.connection_fee > 0;
  select coalesce(sum(c.received - c.refunded - c.disputed), 0) as revenue,
    coalesce(sum(round(c.connection_fee * (1 - c.gone_back), 2)), 0) as fee, coalesce(sum(round(c.reward * (1 - c.gone_back), 2)), 0) as reward
  into earned from card_checkouts c where c.introduction = brought.id and c.payment_id is not null;
  perform wf.note_acquisition('homeowner', brought.id, brought.client_id, revenue => earned.revenue, fee => earned.fee, reward => earned.reward,
    status => case when earned.fee > 0 and earned.fee >= prices.fee_cap then 'capped' when earned.revenue > 0 then 'earning' else 'attributed' end);

  select earned.reward - coalesce(sum(amount), 0) into change from homeowner_rewards where ledger_id = brought.id;
  if change = 0 then return; end if;
  insert into homeowner_rewards (referrer_id, ledger_id, amount, available_at)
  select id, brought.id, change, case when change > 0 then now() + prices.cooling_days * interval '1 day'
    -- Taken off what isn't paid out yet, or off what the homeowner earns next.
    else coalesce((select min(available_at) from homeowner_rewards where ledger_id = brought.id and payout_id is null), now()) end
  from homeowner_referrers where id = brought.referrer_id;
end $$;

-- What its homeowner connections brought a business.
create or replace function homeowner_connection_sums(p_client uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('introductions', count(*), 'jobs', count(job_id), 'paid', coalesce(sum(revenue_attributed), 0),
    'fees', coalesce(sum(fee_accrued), 0))
  from acquisition_ledger where client_id = p_client and channel = 'homeowner' and wf.may(p_client, 'books')
$$;

create table if not exists homeowner_payouts (
  id uuid primary key default gen_random_uuid(),
  referrer_id uuid not null references homeowner_referrers,
  amount numeric not null,
  method text,
  reference text,
  recorded_by uuid references private.profiles on delete set null,
  created_at timestamptz not null default now()
);
create index if not exists homeowner_payouts_referrer on homeowner_payouts (referrer_id);
alter table homeowner_payouts enable row level security;
revoke all on homeowner_payouts from anon, authenticated;

-- Whether a reward is cooling, available or paid is told by its dates.
create table if not exists homeowner_rewards (
  id uuid primary key default gen_random_uuid(),
  referrer_id uuid not null references homeowner_referrers,
  ledger_id uuid not null references acquisition_ledger on delete cascade,
  amount numeric not null,
  available_at timestamptz not null,
  payout_id uuid references homeowner_payouts
);
create index if not exists homeowner_rewards_homeowner on homeowner_rewards (referrer_id);
create index if not exists homeowner_rewards_ledger on homeowner_rewards (ledger_id);
alter table homeowner_rewards enable row level security;
revoke all on homeowner_rewards from anon, authenticated;

-- The owner of the platform publishes fees, pays homeowners and follows what the introductions bring.

-- Published once more as they are, they stay the same version.
create or replace function admin_set_connection_fee_schedule(p_enabled boolean, p_tiers jsonb, p_fee_cap numeric, p_window_days integer,
  p_cooling_days integer, p_cashout_min numeric, p_terms_version text, p_note text) returns integer
language plpgsql security definer set search_path = public as $$
declare
  known connection_fee_schedules;
  tier record;
  reached numeric := 0;
  wanted jsonb := '[]';
begin
  perform wf.for_super_admin();
  if not coalesce(jsonb_typeof(p_tiers) = 'array' and p_tiers <> '[]' and not p_tiers @? '$[*] ? (@.type() != "object")', false) then
    raise exception 'Enter a list of tiers.';
  end if;
  for tier in select * from jsonb_to_recordset(p_tiers) t (min numeric, max numeric, fee numeric, reward numeric) loop
    if (tier.min = reached) is not true then raise exception 'Each tier begins where the one before ends, and the first one at 0.'; end if;
    if not coalesce(tier.fee >= tier.reward and tier.reward >= 0, false) then
      raise exception 'Each tier has a fee, and a reward from 0 up to that fee.';
    end if;
    if tier.max <= tier.min then raise exception 'A tier ends above where it begins.'; end if;
    reached := tier.max;
    wanted := wanted || jsonb_build_array(to_jsonb(tier));
  end loop;
  if reached is not null then raise exception 'The last tier is open-ended: its "max" is null.'; end if;
  if not coalesce(p_fee_cap >= 0 and p_window_days >= 1 and p_cooling_days >= 0 and p_cashout_min >= 0, false) then
    raise exception 'No number may be below 0, and the window is at least 1 day.';
  end if;
  lock table connection_fee_schedules in share row exclusive mode;
  select * into known from connection_fee_schedules order by version desc limit 1;
  if (known.enabled, known.tiers, known.fee_cap, known.window_days, known.cooling_days, known.cashout_min, known.terms_version, known.note)
    is not distinct from (p_enabled, wanted, p_fee_cap, p_window_days, p_cooling_days, p_cashout_min, p_terms_version, p_note)
  then return known.version; end if;
  insert into connection_fee_schedules (version, enabled, tiers, fee_cap, window_days, cooling_days, cashout_min, terms_version, note, published_by)
  values (coalesce(known.version, 0) + 1, p_enabled, wanted, p_fee_cap, p_window_days, p_cooling_days, p_cashout_min, p_terms_version, p_note,
    wf.person()) returning version into known.version;
  return known.version;
end $$;

create or replace function admin_list_homeowner_balances(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select h.id, h.name, h.email, h.code, h.payout_method, h.payout_email, coalesce(r.cooling, 0) as cooling,
      coalesce(r.available, 0) as available, coalesce(r.paid, 0) as paid_total, coalesce(l.introductions, 0) as introductions,
      coalesce(l.needs_review, 0) as needs_review, null::text as state, wf.words(h.name, h.email, h.code, h.payout_email) as words
    from homeowner_referrers h
    left join (select referrer_id, sum(amount) filter (where payout_id is null and available_at > now()) as cooling,
        sum(amount) filter (where payout_id is null and available_at <= now()) as available, sum(amount) filter (where payout_id is not null) as paid
      from homeowner_rewards group by referrer_id) r on r.referrer_id = h.id
    -- A flag matters while it may still hold back money.
    left join (select referrer_id, count(*) as introductions, count(*) filter (where flags <> '{}' and exists (
        select from homeowner_rewards where ledger_id = ledger.id and payout_id is null)) as needs_review
      from acquisition_ledger ledger where channel = 'homeowner' group by referrer_id) l on l.referrer_id = h.id
  $list$, '{available, introductions, name}', '{id}', p_owner, p_today, p_asked);
end $$;

-- Records that a homeowner was paid all that is available. `p_amount` is what the page showed: when something else is available by now,
-- another amount left the bank than would stand here.
create or replace function admin_mark_homeowner_paid(p_referrer uuid, p_method text, p_reference text, p_force boolean,
  p_amount numeric default null) returns numeric
language plpgsql security definer set search_path = public as $$
declare
  homeowner homeowner_referrers;
  available numeric;
  least_paid numeric := (select cashout_min from connection_fee_schedules order by version desc limit 1);
  payout uuid;
begin
  perform wf.for_super_admin();
  select * into homeowner from homeowner_referrers where id = p_referrer for update;
  select coalesce(sum(amount), 0) into available from homeowner_rewards
  where referrer_id = homeowner.id and payout_id is null and available_at <= now();
  if p_amount <> available then
    raise exception 'The balance has changed: $% is available now, not $%.', round(available, 2), round(p_amount, 2);
  end if;
  if available <= 0 then raise exception 'Nothing is available to this homeowner.'; end if;
  if available < least_paid and p_force is not true then
    raise exception 'Nothing is paid out below $%.', round(least_paid, 2);
  end if;
  insert into homeowner_payouts (referrer_id, amount, method, reference, recorded_by)
  values (homeowner.id, available, coalesce(p_method, homeowner.payout_method), left(p_reference, 200), wf.person()) returning id into payout;
  update homeowner_rewards set payout_id = payout where referrer_id = homeowner.id and payout_id is null and available_at <= now();
  return available;
end $$;

create or replace function admin_list_acquisition_ledger(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return wf.portion($list$
    select l.id, l.attributed_at, l.expires_at, h.name as homeowner, l.source_code, wf.account_name(b) as contractor,
      coalesce(t.label_en, l.trade) as trade, l.service, l.new_customer, l.consented, l.job_id is not null as became_job,
      l.revenue_attributed, l.fee_accrued, l.reward_accrued, l.status as state, l.flags,
      wf.words(h.name, l.source_code, b.business, b.full_name, t.label_en, l.service, array_to_string(l.flags, ' ')) as words
    from acquisition_ledger l left join homeowner_referrers h on h.id = l.referrer_id left join private.profiles b on b.id = l.client_id
    left join marketplace_trades t on t.key = l.trade
    where l.channel = 'homeowner'
  $list$, '{attributed_at, revenue_attributed, fee_accrued}', '{id}', p_owner, p_today, p_asked);
end $$;

revoke execute on function wf.introduce, wf.follow_introduced, wf.job_of_invoice, wf.fee_of_payment, wf.follow_introduction
  from public, anon, authenticated;
