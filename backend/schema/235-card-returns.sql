-- What goes back to the customer's card: refunds, and payments that the cardholder disputes.

-- How the office takes off an invoice what went back and isn't owed. Its taxes go with it where it is a discount, which comes before them.
-- Locked books keep the figures; there the refund alone takes its taxes off the reports.
create or replace function wf.how_to_let_go(owed invoices) returns text language plpgsql stable as $$
declare
  lost constant numeric := least(wf.left_to_pay(owed), wf.returned_to_card(owed.id));
  discount constant numeric := coalesce(owed.discount_amount, 0);
  taxed constant numeric := greatest(0, owed.amount - coalesce(owed.shipping, 0) - coalesce(owed.adjustment, 0));
  net constant numeric := taxed - coalesce(owed.gst_amount, 0) - coalesce(owed.tax_2_amount, 0);
  -- Rounded up, so that not a cent is left to ask for.
  off constant numeric := coalesce(least(net, ceil(lost * net / nullif(taxed, 0) * 100) / 100), 0);
begin
  if wf.locked_until(owed.owner, least(owed.issued_on, (select min(received_on) from wf.received where invoice_id = owed.id))) is not null then
    return 'open the invoice and press "Not owed" in its payment history: its books are locked, so its figures stay.';
  end if;
  return 'edit the invoice and enter ' || wf.money(discount + off, owed.owner) || ' under Discount'
    || case when discount > 0 then ' in place of ' || wf.money(discount, owed.owner) else '' end
    || case when lost - taxed > 0.005 then ', and take ' || wf.money(lost - taxed, owed.owner) || ' off its Shipping or Adjustment' else '' end || '.';
end $$;

-- Brings the ledger to what the provider says of a payment now: told twice or in any order, it is noted once.
create or replace function wf.return_card_payment(checkout text, refunded numeric, disputed numeric) returns void
language plpgsql security definer set search_path = public as $$
declare
  begun card_checkouts;
  owed invoices;
  change record;
begin
  select * into begun from card_checkouts where id = checkout and payment_id is not null for update;
  if not found then return; end if;
  update card_checkouts c set refunded = return_card_payment.refunded, disputed = return_card_payment.disputed,
    gone_back = greatest(gone_back, least(1, (return_card_payment.refunded + return_card_payment.disputed) / nullif(received, 0)))
  where id = checkout;
  select * into owed from invoices where id = begun.invoice_id for update;
  perform wf.follow_introduction(begun.introduction);
  -- The office has taken the payment out of its books by hand.
  if not exists (select from invoice_payments where id = begun.payment_id) then return; end if;
  for change in
    select * from (values
      (begun.refunded - refunded, 'Refunded to the card', 'Refund taken back'),
      (begun.disputed - disputed, 'Disputed by the cardholder', 'Dispute won')) as c (amount, lost, won)
    where amount <> 0
  loop
    insert into invoice_payments (invoice_id, owner, amount, method, paid_on, note, returned_of)
    values (owed.id, owed.owner, change.amount, 'Credit card', wf.today(owed.owner),
      case when change.amount < 0 then change.lost else change.won end, begun.payment_id);
    -- Nobody is late because money went back: the office says whether it is still owed, and by when. What was open before stays due.
    update invoices i set amount_paid = i.amount_paid + change.amount,
      due_on = case when change.amount > 0 or wf.left_to_pay(i) > 0 or i.amount_paid + change.amount >= i.amount - 0.005 then i.due_on end
    where i.id = owed.id returning * into owed;
    perform wf.tell_office(owed.owner,
      concat_ws(' ', 'Invoice', owed.number || ':', case when change.amount < 0 then change.lost else change.won end),
      wf.money(abs(change.amount), owed.owner) || case when change.amount > 0 then ' came in again.'
        when owed.status <> 'unpaid' then ' went back.'
        else ' went back, and ' || wf.money(wf.left_to_pay(owed), owed.owner) || ' of the invoice is open. '
          || case when owed.due_on is null then 'Nobody is reminded until you enter a due date again. ' else '' end
          || 'If the customer doesn''t owe what went back, ' || wf.how_to_let_go(owed) end,
      'view-invoices', of_money => true);
  end loop;
end $$;
revoke execute on function wf.return_card_payment from public, anon, authenticated;
