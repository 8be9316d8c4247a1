-- The lists of what a business sells, and what stands over them: sums of all records, whichever of them a page has read.

-- An invoice's state as people see it. Overdue is a matter of the day and never stored. src/business/owed.ts answers alike.
create or replace function wf.invoice_state(status text, due_on date, today date) returns text language sql immutable as $$
  select case when status = 'unpaid' and due_on < today then 'overdue' else status end
$$;

create or replace function list_invoices(p_owner uuid, p_today date, p_asked jsonb) returns jsonb language sql stable as $$
  select wf.portion($list$
    select id, number, subject, description, customer_id, customer_name, issued_on, due_on, paid_on, amount, amount_paid, not_owed, status,
      pay_url, sent_at, reminded_at, created_at, wf.invoice_state(status, due_on, $2) as state,
      coalesce(nullif(trim(customer_email), ''), (select email from customers c where c.id = i.customer_id)) as customer_email,
      wf.words(number, customer_name, subject, description, wf.words(issued_on), wf.words(due_on), wf.words(amount),
        wf.invoice_state(status, due_on, $2)) as words
    from invoices i where owner = $1
  $list$, '{issued_on, number, subject, due_on, amount}', '{created_at, id}', p_owner, p_today, p_asked)
$$;

-- What the invoices of a business add up to. Of the ones that are overdue it says how many customers can be written to.
create or replace function invoice_sums(p_owner uuid, p_today date) returns jsonb language sql stable as $$
  with unsettled as (
    select balance, due_on, balance > 0.005 as owed, wf.invoice_state(status, due_on, p_today) = 'overdue' as late,
      coalesce(nullif(trim(customer_email), ''), (
        select nullif(trim(email), '') from customers c where c.id = i.customer_id and i.status = 'unpaid')) is not null as reachable
    from wf.unsettled i where owner = p_owner)
  select jsonb_build_object(
    'count', (select count(*) from wf.asked where owner = p_owner), 'collected', wf.collected(p_owner), 'sold', wf.sold_on_the_spot(p_owner),
    'unpaid', jsonb_build_object('count', count(*) filter (where owed and not late),
      'total', coalesce(sum(balance) filter (where owed and not late), 0)),
    'overdue', jsonb_build_object('count', count(*) filter (where owed and late),
      'total', coalesce(sum(balance) filter (where owed and late), 0), 'oldest', min(due_on) filter (where owed and late)),
    'paid_this_month', wf.settled_since(p_owner, date_trunc('month', p_today)::date),
    'reachable', count(*) filter (where owed and late and reachable),
    'ageing', wf.ageing(p_owner, p_today))
  from unsettled
$$;

-- An estimate's state as people see it: that nobody answered in time is a matter of the day, too.
create or replace function wf.estimate_state(status text, valid_until date, today date) returns text language sql immutable as $$
  select case when coalesce(status, 'draft') in ('draft', 'sent') and valid_until < today then 'expired' else coalesce(status, 'draft') end
$$;

-- What the caller's businesses are called, by their ids: asked for each record of a list of all, it would take long.
create or replace function wf.business_names() returns jsonb language sql stable as $$
  select jsonb_object_agg(id, wf.words(business, full_name)) from profiles where employer is null
$$;

-- Without a business these are the estimates of every one that the caller may see.
create or replace function list_estimates(p_owner uuid, p_today date, p_asked jsonb) returns jsonb language sql stable as $$
  select wf.portion($list$
    select id, owner, number, subject, customer_id, customer_name, amount, told.deposit_billed(e) as deposit_billed, chosen_option, valid_until, status, response, sent_at,
      created_at, wf.estimate_state(status, valid_until, $2) as state,
      coalesce(nullif(trim(customer_email), ''), (select email from customers c where c.id = e.customer_id)) as customer_email,
      (select coalesce(jsonb_agg(jsonb_build_object('label', option -> 'label', 'amount', option -> 'amount') order by place), '[]')
        from jsonb_array_elements(case jsonb_typeof(options) when 'array' then options else '[]' end)
          with ordinality as o (option, place)) as options,
      wf.words(number, customer_name, subject, wf.words(valid_until), wf.words(amount),
        wf.estimate_state(status, valid_until, $2), case when $1 is null then (select wf.business_names()) ->> owner::text end) as words
    from estimates e where $1 is null or owner = $1
  $list$, '{created_at, number, customer_name, amount, valid_until}', '{id}', p_owner, p_today, p_asked)
$$;

-- How many customers have an estimate and haven't answered, and how many of them can be written to.
create or replace function pending_estimates(p_owner uuid, p_today date) returns jsonb language sql stable as $$
  select jsonb_build_object('count', count(*), 'reachable', count(*) filter (where coalesce(nullif(trim(customer_email), ''), (
    select nullif(trim(email), '') from customers c where c.id = e.customer_id)) is not null))
  from estimates e where owner = p_owner and wf.estimate_state(status, valid_until, p_today) = 'sent'
$$;

-- Photos of receipts stay behind.
create or replace function list_expenses(p_owner uuid, p_today date, p_asked jsonb) returns jsonb language sql stable as $$
  select wf.portion($list$
    select id, client_id, vendor, category, amount, spent_on, approved, billable, told.billed(e) as billed, created_by, created_at, category as state,
      recorder, receipt_path is not null or coalesce(octet_length(receipt_data), 0) > 0 as has_receipt,
      wf.words(vendor, category, note, wf.words(spent_on), wf.words(amount), case when not approved then 'pending approval' end,
        -- Most are the owner's own, whose name would tell nothing and take long.
        case when created_by <> client_id then recorder end, case when $1 is null then (select wf.business_names()) ->> client_id::text end) as words
    from expenses e cross join lateral (
      select (select coalesce(nullif(full_name, ''), nullif(business, '')) from profiles p where p.id = e.created_by) as recorder) known
    where $1 is null or client_id = $1
  $list$, '{spent_on, vendor, category, amount}', '{created_at, id}', p_owner, p_today, p_asked)
$$;

-- The vendors of a business, those that it writes most often first.
create or replace function expense_vendors(p_owner uuid) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(vendor), '[]') from (
    select trim(vendor) as vendor from expenses where client_id = p_owner and trim(vendor) <> ''
    group by 1 order by count(*) desc, 1 limit 500) v
$$;

-- The invoices for which money came in, and what was receipted.
create or replace function list_received(p_owner uuid, p_today date, p_asked jsonb) returns jsonb language sql stable as $$
  select wf.portion($list$
    select id, number, customer_name, amount, amount_paid, issued_on, due_on, status, payment_method, paid_on, created_at,
      coalesce(paid_on, issued_on) as received_on, nullif(payment_method, '') as state,
      wf.words(number, customer_name, payment_method, wf.words(coalesce(paid_on, issued_on)), wf.words(amount),
        wf.words(amount_paid)) as words
    from invoices where owner = $1 and amount_paid > 0
  $list$, '{received_on, number, customer_name, amount, amount_paid}', '{created_at, id}', p_owner, p_today, p_asked)
$$;
-- How much of a receipt is still there: the cheque that paid its invoice may have bounced.
create or replace function wf.kept_of(receipt sales_receipts, paid numeric) returns numeric language sql immutable as $$
  select least(receipt.amount, case when paid is not null then greatest(paid, 0) end)
$$;
create or replace function wf.kept_of(receipt sales_receipts) returns numeric language sql stable as $$
  select wf.kept_of(receipt, (select amount_paid from invoices where id = receipt.source_invoice_id))
$$;
create or replace function list_receipts(p_owner uuid, p_today date, p_asked jsonb) returns jsonb language sql stable as $$
  select wf.portion($list$
    select *, wf.kept_of(r) as kept, nullif(method, '') as state,
      wf.words(number, customer_name, method, wf.words(received_on), wf.words(amount)) as words
    from sales_receipts r where owner = $1
  $list$, '{received_on, number, customer_name, amount}', '{id}', p_owner, p_today, p_asked)
$$;
-- The receipts of a customer; where none names their record, those with their name that name nobody's.
create or replace function customer_receipts(p_customer uuid) returns jsonb language sql stable as $$
  with theirs as (
    select wf.kept_of(r) as kept, r.customer_id is null as by_name
    from customers c join sales_receipts r on r.owner = c.owner and (r.customer_id = c.id or r.customer_id is null and r.customer_name = c.name)
    where c.id = p_customer)
  select jsonb_build_object('count', count(*), 'total', coalesce(sum(kept), 0)) from theirs
  where not by_name or not exists (select from theirs where not by_name)
$$;
create or replace function received_sums(p_owner uuid) returns jsonb language sql stable as $$
  select jsonb_build_object(
    'payments', wf.collected(p_owner),
    'receipts', (select coalesce(sum(wf.kept_of(r, amount_paid)), 0)
      from sales_receipts r left join invoices i on i.id = source_invoice_id where r.owner = p_owner))
$$;
