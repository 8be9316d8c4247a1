select wf.once('07-refunds', $once$
  -- What went back to a card didn't say of which payment.
  select wf.repair(array(select id from invoice_payments where returned_of is null
    and note in ('Refunded to the card', 'Refund taken back', 'Disputed by the cardholder', 'Dispute won')), $$
    update invoice_payments back set returned_of = (
      select p.id from card_checkouts c join invoice_payments p on p.id = c.payment_id
      where p.invoice_id = back.invoice_id and p.created_at <= back.created_at order by c.refunded + c.disputed > 0 desc, p.created_at desc limit 1)
    where id = any ($1)
  $$);
$once$);
