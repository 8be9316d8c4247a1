-- What goes back to the customer's card: refunds, and payments that the cardholder disputes.

-- What an invoice comes to with another discount, as its form works it out (src/sales/tax.ts); nothing where its lines have no price.
create or replace function wf.total_at(billed invoices, discount numeric) returns numeric language sql immutable as $$
  select wf.cents(sub) + wf.cents(gst * kept * billed.gst_pct / 100) + wf.cents(pst * kept * billed.tax_2_pct / 100)
    - discount + billed.shipping + billed.adjustment
  from (
    select sum(qty * rate) as sub, coalesce(sum(qty * rate) filter (where gst), 0) as gst, coalesce(sum(qty * rate) filter (where pst), 0) as pst
    from jsonb_to_recordset(billed.line_items) as line (qty double precision, rate double precision, gst boolean, pst boolean)) lines
  cross join lateral (select 1 - discount / nullif(sub, 0) as kept) share
$$;

-- How the office takes off an invoice what went back and isn't owed. Its taxes go with it where it is a discount, which comes before them.
-- Locked books keep the figures; there the refund alone takes its taxes off the reports.
create or replace function wf.how_to_let_go(owed invoices) returns text language plpgsql stable as $$
declare
  lost constant numeric := least(wf.left_to_pay(owed), wf.returned_to_card(owed.id) - owed.seen_to - owed.not_owed);
  discount constant numeric := coalesce(owed.discount_amount, 0);
  taxed constant numeric := greatest(0, owed.amount - coalesce(owed.shipping, 0) - coalesce(owed.adjustment, 0));
  net constant numeric := taxed - coalesce(owed.gst_amount, 0) - coalesce(owed.tax_2_amount, 0);
  off numeric := coalesce(least(net, ceil(lost * net / nullif(taxed, 0) * 100) / 100), 0);
  deposit numeric;
begin
  if wf.locked_until(owed.owner, least(owed.issued_on, (select min(received_on) from wf.received where invoice_id = owed.id))) is not null then
    return 'open the invoice and press "Not owed" in its payment history: its books are locked, so its figures stay.';
  end if;
  -- Each tax is rounded by itself: the least that leaves not a cent to ask for may be a little more or less.
  off := coalesce((select min(tried) from generate_series(off - 0.02, off + 0.02, 0.01) tried
    where wf.total_at(owed, discount + tried) <= owed.amount - lost), off);
  -- A discount leaves the deposit to be taken off, and so lowers the price of the work.
  select least(lost, ahead) into deposit from billed_items where invoice_id = owed.id and kind = 'deposit' and ahead > 0 and wf.taken_off_on(owed) is null;
  return 'edit the invoice and enter ' || wf.money(discount + off, owed.owner) || ' (not %) under Discount'
    || case when discount > 0 then ' in place of ' || wf.money(discount, owed.owner) else '' end
    || case when lost - taxed > 0.005 then ', and take ' || wf.money(lost - taxed, owed.owner) || ' off its Shipping or Adjustment' else '' end || '.'
    || coalesce(' If it is to be paid with the next invoice instead, lower the line by ' || wf.money(deposit, owed.owner) || '.', '');
end $$;

-- Brings the ledger to what the provider says of a payment now: told twice or in any order, it is noted once.
create or replace function wf.return_card_payment(checkout text, refunded numeric, disputed numeric) returns void
language plpgsql security definer set search_path = public as $$
declare
  begun card_checkouts;
  owed invoices;
  payment invoice_payments;
  taken numeric;
  change record;
  booked numeric;
  too_much numeric;
begin
  select * into begun from card_checkouts where id = checkout and payment_id is not null for update;
  if not found then return; end if;
  update card_checkouts c set refunded = return_card_payment.refunded, disputed = return_card_payment.disputed,
    gone_back = greatest(gone_back, least(1, (return_card_payment.refunded + return_card_payment.disputed) / nullif(received, 0)))
  where id = checkout;
  select * into owed from invoices where id = begun.invoice_id for update;
  perform wf.follow_introduction(begun.introduction);
  -- The office may have taken the payment out of its books by hand, on a locked day by booking it below zero.
  select * into payment from invoice_payments where id = begun.payment_id;
  select coalesce(-sum(amount), 0) into taken from invoice_payments where returned_of = payment.id and recorded_by is not null;
  if payment.id is null or taken >= payment.amount then return; end if;
  for change in
    select * from (values
      (begun.refunded - refunded, refunded + begun.disputed, 'Refunded to the card', 'Refund taken back'),
      (begun.disputed - disputed, refunded + disputed, 'Disputed by the cardholder', 'Dispute won')) as c (amount, gone, lost, won)
    where amount <> 0
  loop
    -- No more goes back than came in, though a cardholder may dispute what was refunded.
    booked := wf.gone_back_of(payment.id) - least(payment.amount, change.gone + taken);
    if booked <> 0 then
      insert into invoice_payments (invoice_id, owner, amount, method, paid_on, note, returned_of)
      values (owed.id, owed.owner, booked, 'Credit card', wf.today(owed.owner),
        case when booked < 0 then change.lost else change.won end, payment.id);
      -- Nobody is late because money went back: the office says whether it is still owed, and by when. What was open before stays due.
      update invoices i set amount_paid = i.amount_paid + booked,
        due_on = case when booked > 0 or wf.left_to_pay(i) > 0 or i.amount_paid + booked >= i.amount - 0.005 then i.due_on end
      where i.id = owed.id returning * into owed;
    end if;
    too_much := least(booked, owed.amount_paid - case when owed.status in ('void', 'cancelled') then 0 else owed.amount end);
    perform wf.tell_office(owed.owner,
      concat_ws(' ', 'Invoice', owed.number || ':', case when change.amount < 0 then change.lost else change.won end),
      wf.money(abs(change.amount), owed.owner) || case
        -- The invoice may have been lowered for what went back.
        when too_much > 0.005 then ' came in again, and ' || wf.money(too_much, owed.owner) || ' is more than the invoice asks for. '
          || 'If you lowered it because this money had gone back, edit it and take that off the Discount again. Otherwise refund it with your card provider.'
        when change.amount > 0 then ' came in again.'
        when owed.status <> 'unpaid' then ' went back.'
        else ' went back, and ' || wf.money(wf.left_to_pay(owed), owed.owner) || ' of the invoice is open. '
          || case when owed.due_on is null then 'Nobody is reminded until you enter a due date again. ' else '' end
          || 'If the customer doesn''t owe what went back, ' || wf.how_to_let_go(owed) end,
      'view-invoices', of_money => true);
  end loop;
end $$;
revoke execute on function wf.return_card_payment from public, anon, authenticated;
