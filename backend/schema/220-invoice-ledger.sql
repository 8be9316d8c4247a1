-- What the office does to the money that came in for an invoice. Each step changes ledger and invoice together and works on
-- what is stored at that moment, so that a payment recorded meanwhile counts.

-- Holds an invoice until the step is done. The caller must be one who keeps the books of its business.
create or replace function wf.hold_invoice(invoice uuid) returns invoices
language plpgsql security definer set search_path = public as $$
declare
  held invoices;
begin
  select * into held from invoices where id = invoice for update;
  if held.id is null then raise exception 'This invoice no longer exists. Reload the page.'; end if;
  perform wf.require(held.owner, 'money');
  return held;
end $$;

-- Whether a payment of the same amount is among those that came in since the office saw `before` as paid.
create or replace function wf.is_entered(held invoices, before numeric, received numeric) returns boolean language sql stable as $$
  select exists (select from (
    select amount, sum(amount) over (order by created_at desc, id) as since from invoice_payments where invoice_id = held.id) latest
  where amount = round(received, 2) and since <= held.amount_paid - before)
$$;

-- `p_payment` is the page's own id of the payment: sent again after a lost answer, it is recorded once. `p_before` is what the
-- office saw as paid: two people who enter the same cheque at the same moment don't both have it counted.
create or replace function record_invoice_payment(p_invoice uuid, p_payment uuid, p_amount numeric, p_method text, p_paid_on date,
  p_before numeric default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  held invoices := wf.hold_invoice(p_invoice);
begin
  if held.status = 'draft' then
    raise exception 'Send the invoice before recording a payment.';
  end if;
  if held.amount_paid <> p_before and (p_amount > held.amount - held.amount_paid - held.not_owed + 0.005 or wf.is_entered(held, p_before, p_amount))
    and not exists (select from invoice_payments where id = p_payment)
  then
    raise exception 'Another payment was recorded for this invoice meanwhile, and % is left to pay. If this one came in as well, cancel and enter it once more.',
      wf.money(greatest(0, held.amount - held.amount_paid - held.not_owed), held.owner);
  end if;
  perform wf.record_payment(p_invoice, p_amount, p_method, p_paid_on, auth.uid(), p_payment);
end $$;

-- What an invoice received and no payment tells of.
create or replace function wf.beyond_ledger(held invoices) returns numeric language sql stable as $$
  select held.amount_paid - coalesce(sum(amount), 0) from invoice_payments where invoice_id = held.id
$$;

-- Whoever takes that back, or dates it anew, changes the books of its day. `locked_mark` is what those keep.
create or replace function wf.require_open_mark(held invoices) returns void language sql stable as $$
  select wf.require_open_books(held.owner, coalesce(held.marked_on, held.paid_on, held.issued_on)) where wf.beyond_ledger(held) <> 0
$$;
create or replace function wf.locked_mark(held invoices) returns numeric language sql stable as $$
  select case when wf.locked_until(held.owner, coalesce(held.marked_on, held.paid_on, held.issued_on)) is null then 0 else wf.beyond_ledger(held) end
$$;

-- The same holds for whoever writes it on the invoice itself.
create or replace function wf.keep_locked_mark() returns trigger language plpgsql as $$
begin
  perform wf.require_open_mark(old), wf.require_open_mark(new);
  return new;
end $$;

-- Settles an invoice without a payment of its own. What was received beyond its total stays. Sent again, it changes nothing: the money
-- came in on one day.
create or replace function mark_invoice_paid(p_invoice uuid, p_method text, p_paid_on date, p_shown numeric default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  held invoices := wf.hold_invoice(p_invoice);
  due constant numeric := held.amount - held.not_owed;
begin
  if held.status = 'paid' and held.amount_paid >= due - 0.005 then return; end if;
  perform wf.require_shown(p_shown, due - held.amount_paid, held.owner);
  -- Marked before, and raised since: what comes in now is a payment of its own, so that each counts on its day.
  if held.amount_paid < due and held.marked_on <> p_paid_on and wf.beyond_ledger(held) > 0 then
    perform wf.record_payment(p_invoice, due - held.amount_paid, p_method, p_paid_on, auth.uid(), note => 'Marked as paid');
    return;
  end if;
  if held.amount_paid < due then perform wf.require_open_books(held.owner, p_paid_on); end if;
  update invoices set status = 'paid', amount_paid = greatest(due, amount_paid), payment_method = p_method, paid_on = p_paid_on, marked_on = p_paid_on
  where id = p_invoice;
end $$;

-- The receipt of a fully paid invoice, unless it has one.
create or replace function issue_invoice_receipt(p_invoice uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.hold_invoice(p_invoice);
  perform wf.issue_receipt(p_invoice);
end $$;

-- What the provider says went back of all that was paid for an invoice.
create or replace function wf.returned_to_card(invoice uuid) returns numeric language sql stable as $$
  select greatest(0, coalesce(-sum(amount), 0)) from invoice_payments
  where invoice_id = invoice and returned_of is not null and recorded_by is null
$$;

create or replace function wf.gone_back_of(payment uuid) returns numeric
language sql stable security definer set search_path = public as $$
  select coalesce(-sum(amount), 0) from invoice_payments where returned_of = payment
$$;

-- What turned out not to have come in on a locked day, such as a cheque that bounced: that day stays as it was reported, and the same
-- amount is booked below zero today.
create or replace function wf.take_back(payment invoice_payments, amount numeric) returns void
language sql security definer set search_path = public as $$
  insert into invoice_payments (invoice_id, owner, amount, method, paid_on, recorded_by, note, returned_of)
  select payment.invoice_id, payment.owner, -take_back.amount, payment.method, wf.today(payment.owner), auth.uid(), 'Taken back', payment.id
  where take_back.amount > 0
$$;

-- What was marked as paid on a locked day becomes a payment like any other before somebody takes it back. That day's books say the same as
-- before, so nobody has to lift their lock.
create or replace function wf.enter_locked_mark(held invoices) returns invoice_payments
language plpgsql security definer set search_path = public as $$
declare
  marked constant numeric := wf.locked_mark(held);
  recorder constant uuid := auth.uid();
  claims constant text := current_setting('request.jwt.claims', true);
  entered invoice_payments;
begin
  if marked <= 0 then return null; end if;
  perform set_config('request.jwt.claims', '', true);
  insert into invoice_payments (invoice_id, owner, amount, method, paid_on, recorded_by, note, invoice_amount, balance_after)
  values (held.id, held.owner, marked, held.payment_method, coalesce(held.marked_on, held.paid_on, held.issued_on), recorder, 'Marked as paid',
    held.amount, held.amount - held.amount_paid) returning * into entered;
  perform set_config('request.jwt.claims', claims, true);
  return entered;
end $$;

-- After a correction an invoice has received what its ledger says, and names the last payment that it kept, or none.
create or replace function wf.sum_payments(invoice uuid, marked numeric default 0) returns void
language sql security definer set search_path = public as $$
  update invoices i set amount_paid = received + marked, marked_on = case when marked <> 0 then coalesce(marked_on, paid_on, issued_on) end, (payment_method, paid_on) = (
    select method, paid_on from invoice_payments where invoice_id = invoice and returned_of is null and amount > wf.gone_back_of(id)
    order by created_at desc limit 1)
  from (select round(coalesce(sum(amount), 0), 2) as received from invoice_payments where invoice_id = invoice) ledger
  where i.id = invoice
$$;

-- A payment that nobody dated came in when it was entered.
create or replace function wf.date_payment() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.paid_on := wf.day_of(new.created_at, new.owner);
  return new;
end $$;

-- A payment knows what the invoice came to and what was left then: its receipt says the same ever after, whatever becomes of
-- the invoice. It stands in the ledger before the invoice counts it.
create or replace function wf.note_balance() returns trigger language plpgsql security definer set search_path = public as $$
begin
  select amount, amount - amount_paid - new.amount into new.invoice_amount, new.balance_after from invoices where id = new.invoice_id;
  return new;
end $$;

-- A correction holds for that payment's receipt and for those of all later ones.
create or replace function wf.correct_balances() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update invoice_payments set balance_after = balance_after + old.amount - coalesce(new.amount, 0)
  where invoice_id = old.invoice_id and created_at >= old.created_at;
  return null;
end $$;

-- The invoice of a payment that somebody corrects, held until that is done. What went back to a card follows from its payment.
create or replace function wf.hold_invoice_of(payment uuid) returns invoices
language plpgsql security definer set search_path = public as $$
declare
  invoice constant uuid := (select invoice_id from invoice_payments where id = payment);
  held invoices;
begin
  if invoice is not null then held := wf.hold_invoice(invoice); end if;
  if not exists (select from invoice_payments where id = payment) then
    raise exception 'This payment no longer exists. Reload the page.';
  elsif exists (select from invoice_payments where id = payment and returned_of is not null and recorded_by is null) then
    raise exception 'The card provider told of this, so it stays with its payment.';
  end if;
  return held;
end $$;

-- Corrects what is given of a payment; the rest stays as it is.
create or replace function correct_invoice_payment(p_payment uuid, p_amount numeric default null, p_method text default null, p_paid_on date default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  held constant invoices := wf.hold_invoice_of(p_payment);
  marked constant numeric := wf.locked_mark(held);
  gone_back constant numeric := wf.gone_back_of(p_payment);
  before invoice_payments;
begin
  select * into before from invoice_payments where id = p_payment;
  p_amount := coalesce(p_amount, before.amount);
  p_method := coalesce(p_method, before.method);
  p_paid_on := coalesce(p_paid_on, before.paid_on);
  if (round(p_amount, 2) > 0 and p_amount < 1e12) is not true then
    raise exception 'Enter an amount greater than 0.';
  elsif round(p_amount, 2) < gone_back then
    raise exception 'Of this payment % went back to the card, so that much came in at least.', wf.money(gone_back, held.owner);
  end if;
  update invoice_payments set amount = round(p_amount, 2), method = p_method, paid_on = p_paid_on where id = p_payment;
  -- Another day or method says nothing of what came in.
  if before.amount <> round(p_amount, 2) then perform wf.sum_payments(held.id, marked); end if;
  update invoices set payment_method = p_method, paid_on = p_paid_on, marked_on = coalesce(marked_on, paid_on, issued_on) where id = held.id;
  perform wf.issue_receipt(held.id);
end $$;

-- What went back of the payment goes with it. On a locked day it stays, and is taken back today: pressed again, nothing is left of it.
create or replace function remove_invoice_payment(p_payment uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  held constant invoices := wf.hold_invoice_of(p_payment);
  marked constant numeric := wf.locked_mark(held);
  payment invoice_payments;
begin
  select * into payment from invoice_payments where id = p_payment;
  if payment.amount > 0 and wf.locked_until(held.owner, payment.paid_on) is not null then
    perform wf.take_back(payment, payment.amount - wf.gone_back_of(p_payment));
  else
    delete from invoice_payments where id = p_payment;
  end if;
  perform wf.sum_payments(held.id, marked);
  perform wf.issue_receipt(held.id);
end $$;

-- Sets what came in for an invoice altogether, or nothing when its payment turned out to be none. `p_before` is what the office
-- saw there: a payment that came in meanwhile is never undone. The ledger follows: lowered by exactly what is left of one payment, that
-- one was none, such as a cheque that bounced. Otherwise it goes from what came in last on: that is what the office sees there, and takes
-- its day and method. Earlier payments keep theirs. What came by card online did come in, and goes last.
create or replace function correct_received(
  p_invoice uuid, p_before numeric, p_amount numeric, p_method text default null, p_paid_on date default null
) returns void
language plpgsql security definer set search_path = public as $$
declare
  held invoices := wf.hold_invoice(p_invoice);
  received numeric := round(p_amount, 2);
  beyond numeric;
  missing numeric;
  is_marked boolean;
  is_told constant boolean := p_method is not null or p_paid_on is not null;
  latest constant uuid := (
    select id from invoice_payments where invoice_id = p_invoice and returned_of is null order by created_at desc, id limit 1);
  by_card constant uuid[] := array(select payment_id from card_checkouts where invoice_id = p_invoice and payment_id is not null);
  bounced uuid;
  payment invoice_payments;
  kept numeric;
begin
  p_method := coalesce(p_method, held.payment_method);
  p_paid_on := coalesce(p_paid_on, held.paid_on);
  if held.amount_paid is distinct from p_before then
    -- Sent again after a lost answer, it is stored already. More may be a colleague's payment of the same amount.
    if received < p_before and held.amount_paid = received and (received = 0 or (p_method, p_paid_on) is not distinct from (held.payment_method, held.paid_on)) then return; end if;
    raise exception 'Another payment was recorded for this invoice meanwhile. Cancel, and look at the list again before you correct it.';
  elsif received >= 0 is not true or p_amount > held.amount + 0.005 then
    raise exception 'Enter an amount between 0 and the invoice total.';
  end if;
  if received < held.amount_paid then perform wf.enter_locked_mark(held); end if;
  beyond := wf.beyond_ledger(held);
  select id into bounced from invoice_payments
  where invoice_id = p_invoice and returned_of is null and id <> all (by_card) and amount > wf.gone_back_of(id)
    and amount - wf.gone_back_of(id) = held.amount_paid - received and beyond <> held.amount_paid - received
  order by created_at desc, id limit 1;
  -- Less came in than the ledger says, or more than was known.
  missing := case when received > held.amount_paid or bounced is not null then held.amount_paid - received
    else greatest(0, held.amount_paid - beyond - received) end;
  -- It was marked as paid after its last payment, and some of that stays; or there is no payment at all.
  is_marked := missing <= 0 and (beyond > 0 and coalesce(held.marked_on = held.paid_on, true)
    or not exists (select from invoice_payments where invoice_id = p_invoice));
  if is_marked or received < held.amount_paid then perform wf.require_open_mark(held); end if;
  if is_marked and received > 0 then perform wf.require_open_books(held.owner, p_paid_on); end if;
  if received = 0 then p_method := null; p_paid_on := null; end if;
  for payment in select * from invoice_payments where invoice_id = p_invoice and returned_of is null
    order by id = bounced desc, bounced is null and missing > 0 and id = any (by_card), created_at desc, id
  loop
    exit when is_marked;
    kept := payment.amount - wf.gone_back_of(payment.id);
    continue when kept <= 0;
    if missing > 0 and wf.locked_until(held.owner, payment.paid_on) is not null then
      perform wf.take_back(payment, least(kept, missing));
      missing := missing - least(kept, missing);
      exit when missing = 0;
      continue;
    end if;
    if kept > missing then
      update invoice_payments set amount = payment.amount - missing, method = case when id = latest then p_method else method end,
        paid_on = case when id = latest then p_paid_on else paid_on end
      where id = payment.id;
      missing := 0;
      exit;
    end if;
    delete from invoice_payments where id = payment.id;
    missing := missing - kept;
  end loop;
  -- All payments there are went back to the card.
  if missing < 0 and not is_marked then
    insert into invoice_payments (invoice_id, owner, amount, method, paid_on, recorded_by)
    values (held.id, held.owner, -missing, p_method, p_paid_on, auth.uid());
  end if;
  -- The invoice names the last payment that it kept, unless somebody has just said how the rest came in.
  if not is_told and received between 0.01 and held.amount_paid and wf.beyond_ledger(held) = held.amount_paid - received then
    select method, paid_on into p_method, p_paid_on from invoice_payments
    where invoice_id = p_invoice and returned_of is null and amount > wf.gone_back_of(id) order by created_at desc, id limit 1;
  end if;
  update invoices set amount_paid = received, payment_method = p_method, paid_on = p_paid_on,
    marked_on = case when is_marked or received = 0 then p_paid_on else coalesce(marked_on, paid_on, issued_on) end
  where id = p_invoice;
  perform wf.issue_receipt(p_invoice);
end $$;

-- The customer doesn't owe what went back to their card. For invoices of locked books, whose figures stay as they are: others are lowered.
create or replace function mark_not_owed(p_invoice uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.hold_invoice(p_invoice);
  update invoices set not_owed = amount where id = p_invoice;
end $$;

-- Takes back that an invoice was settled, or isn't owed any more. What its ledger holds was received all the same, so that nobody pays it
-- twice. Answers the status that follows: an invoice whose payments cover it stays paid.
create or replace function mark_invoice_unpaid(p_invoice uuid) returns text
language plpgsql security definer set search_path = public as $$
declare
  held constant invoices := wf.hold_invoice(p_invoice);
  marked constant invoice_payments := wf.enter_locked_mark(held);
begin
  perform wf.require_open_mark(held);
  perform wf.take_back(marked, marked.amount);
  update invoices set not_owed = 0 where id = p_invoice and not_owed > 0;
  perform wf.sum_payments(p_invoice);
  return (select status from invoices where id = p_invoice);
end $$;

-- The one rule that decides whether an invoice is paid: what came in covers it, or what is left isn't owed any more. Whoever pays has the
-- invoice, so it is no draft any more; one that is void stays so. One over nothing is paid once it is sent if its lines have a price, since a
-- deposit or a season covers it, or if its money came in and went back. Without a price it is sent like any other.
create or replace function wf.follow_money() returns trigger language plpgsql as $$
declare
  returned constant numeric := wf.returned_to_card(new.id);
begin
  -- What is taken off an invoice after money went back is for that, as far as nobody has seen to it.
  new.seen_to := least(returned, old.seen_to + greatest(0, least(old.amount - new.amount, returned - old.seen_to - old.not_owed)));
  -- No more than is left of what went back, and still open: what came in again was owed after all.
  new.not_owed := greatest(0, least(new.not_owed, new.amount - new.amount_paid, returned - new.seen_to));
  new.status := case when new.status = 'draft' and new.amount_paid <= 0 then 'draft'
    when new.amount_paid + new.not_owed >= new.amount - 0.005 and (new.amount_paid > 0 or exists (select from invoice_payments where invoice_id = new.id)
      or new.amount = 0 and new.line_items @? '$[*].amount ? (@ > 0)') then 'paid' else 'unpaid' end;
  return new;
end $$;

-- However an invoice came to be paid, its customer gets a receipt.
create or replace function wf.receipt_for_paid() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform wf.issue_receipt(new.id);
  return null;
end $$;

revoke execute on function wf.hold_invoice, wf.take_back, wf.enter_locked_mark, wf.sum_payments, wf.hold_invoice_of, wf.gone_back_of from public, anon, authenticated;
