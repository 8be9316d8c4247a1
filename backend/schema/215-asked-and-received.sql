-- What a business asked of its customers, what they owe, and what came in: every page, paper and report reads it here.

-- What was asked of customers: a draft asks for nothing yet, and what was called off no more. Two questions look alike: `open` is what
-- nobody has settled, whatever is left of it, and more than a rounding rest of `balance` is owed, whatever the invoice says of itself.
-- src/business/owed.ts answers alike.
create or replace view wf.asked with (security_invoker = true) as
select id, owner, number, customer_id, customer_name, customer_email, issued_on, due_on, paid_on, status, amount, amount_paid, created_at,
  amount - amount_paid - not_owed as balance, status <> 'paid' as open
from invoices where status not in ('draft', 'void', 'cancelled');
grant select on wf.asked to authenticated;

create or replace view wf.unsettled with (security_invoker = true) as select * from wf.asked where open or balance > 0.005;
grant select on wf.unsettled to authenticated;

create or replace function wf.settled_since(business uuid, day date) returns jsonb language sql stable as $$
  select jsonb_build_object('count', count(*), 'total', coalesce(sum(coalesce(nullif(amount_paid, 0), amount)), 0))
  from wf.asked where owner = business and not open and paid_on >= day
$$;

-- What a customer can still pay for an invoice.
create or replace function wf.left_to_pay(invoice invoices) returns numeric language sql immutable as $$
  select case when invoice.status in ('paid', 'void', 'cancelled') or rest <= 0.005 then 0 else round(rest, 2) end
  from (select invoice.amount - invoice.amount_paid - invoice.not_owed) left_over (rest)
$$;

-- What is asked of a business's customers now: not due yet, then 1 to 15, 16 to 30, 31 to 45 and more days late.
create or replace function wf.ageing(business uuid, today date) returns jsonb language sql stable as $$
  select jsonb_build_array(
    coalesce(sum(balance) filter (where days < 1), 0),
    coalesce(sum(balance) filter (where days between 1 and 15), 0),
    coalesce(sum(balance) filter (where days between 16 and 30), 0),
    coalesce(sum(balance) filter (where days between 31 and 45), 0),
    coalesce(sum(balance) filter (where days > 45), 0))
  from (select balance, coalesce(today - due_on, 0) as days from wf.asked where owner = business and open and balance > 0) due
$$;

-- All that came in for invoices, or went back, each on its own day.
create or replace view wf.received with (security_invoker = true) as
select owner, invoice_id, paid_on as received_on, amount, created_at from invoice_payments
union all
select i.owner, i.id, coalesce(marked_on, paid_on, issued_on), amount_paid - coalesce(ledger.amount, 0), 'infinity'
from invoices i left join (select owner, invoice_id, sum(amount) as amount from invoice_payments group by 1, 2) ledger
  on ledger.invoice_id = i.id and ledger.owner = i.owner
where amount_paid <> coalesce(ledger.amount, 0);
grant select on wf.received to authenticated;

-- An invoice keeps the payments that locked books tell of.
create or replace function wf.keep_locked_payments() returns trigger language plpgsql as $$
begin
  perform wf.require_open_books(old.owner, (select min(received_on) from wf.received where invoice_id = old.id));
  return old;
end $$;

-- Taxes are reported with the payments that brought them. Those of a locked day stay, also when the invoice is dated later: only what
-- leaves them as they are, to the cent, may change.
create or replace function wf.keep_locked_taxes() returns trigger language plpgsql as $$
declare
  paid numeric;
  first date;
begin
  select sum(amount), min(received_on) into paid, first from wf.received
  where invoice_id = old.id and received_on <= (select lock_date from client_settings where client_id = old.owner);
  if paid > 0 and greatest(
    abs(coalesce(new.gst_amount, 0) * wf.share_of(paid, new.amount) - coalesce(old.gst_amount, 0) * wf.share_of(paid, old.amount)),
    abs(coalesce(new.tax_2_amount, 0) * wf.share_of(paid, new.amount) - coalesce(old.tax_2_amount, 0) * wf.share_of(paid, old.amount))) > 0.01
  then
    perform wf.require_open_books(old.owner, first);
  end if;
  return new;
end $$;

-- What came in for a business's invoices, also for those that were called off later.
create or replace function wf.collected(business uuid) returns numeric language sql stable as $$
  select coalesce(sum(amount_paid), 0) from invoices where owner = business and status <> 'draft'
$$;

-- What was sold on the spot, without an invoice. The receipts of invoices say again what those say.
create or replace function wf.sold_on_the_spot(business uuid) returns numeric language sql stable as $$
  select coalesce(sum(amount), 0) from sales_receipts where owner = business and source_invoice_id is null
$$;

-- All that came in, each on its own day. Reports say the same with the taxes in it (`wf.income`), for which they need every payment that
-- there ever was.
create or replace function wf.came_in(business uuid) returns table (received_on date, amount numeric) language sql stable as $$
  select received_on, amount from wf.received where owner = business
  union all select received_on, amount from sales_receipts where owner = business and source_invoice_id is null
$$;
