-- What a business's customers see and do from a link, without signing in. The token in the link is the whole credential:
-- each procedure answers only what its page shows.

-- Money received for an invoice, in one step: a row in the ledger, and the invoice's paid amount grows by it, so that
-- payments that come in at the same moment all count. A payment whose id is already in the ledger changes nothing.
-- Answers the invoice as it stands. For procedures, which check the caller's right themselves.
create or replace function wf.record_payment(
  invoice uuid, received numeric, method text, received_on date default null, recorded_by uuid default null,
  payment uuid default gen_random_uuid(), note text default null
) returns invoices
language plpgsql security definer set search_path = public as $$
declare
  paid invoices;
begin
  -- Nobody pays a part of a cent, and what was paid and what is left must add up to the total.
  received := round(received, 2);
  -- Postgres takes "not a number" for the largest of all.
  if received is null or received <= 0 or received >= 1e12 then
    raise exception 'Enter an amount greater than 0.';
  end if;
  select * into paid from invoices where id = invoice for update;
  if paid.id is null then raise exception 'This invoice no longer exists.'; end if;
  received_on := coalesce(received_on, wf.today(paid.owner));
  insert into invoice_payments (id, invoice_id, owner, amount, method, paid_on, recorded_by, note)
  values (payment, paid.id, paid.owner, received, method, received_on, recorded_by, note)
  on conflict (id) do nothing;
  if not found then return paid; end if;
  update invoices i set
    amount_paid = i.amount_paid + received, payment_method = method, paid_on = received_on,
    marked_on = coalesce(marked_on, paid_on, issued_on)
  where i.id = paid.id returning * into paid;
  return paid;
end $$;

-- The receipt of an invoice that is fully paid, one an invoice. When the invoice came to something else meanwhile, or its payment was
-- taken back and another came in, it says so.
create or replace function wf.issue_receipt(invoice uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  paid invoices;
  receipt uuid;
begin
  select * into paid from invoices where id = invoice and amount > 0 and amount_paid >= amount - 0.005;
  insert into sales_receipts (owner, number, customer_id, customer_name, received_on, method, note, source_invoice_id,
    sub_total, gst_pct, gst_amount, pst_pct, tax_2_amount, amount)
  select paid.owner, 'RCPT-' || coalesce(nullif(paid.number, ''), left(paid.id::text, 6)), paid.customer_id, paid.customer_name,
    coalesce(paid.paid_on, wf.today(paid.owner)), paid.payment_method, 'Auto-issued for paid invoice ' || coalesce(paid.number, ''),
    paid.id, paid.sub_total, paid.gst_pct, paid.gst_amount, paid.tax_2_pct, paid.tax_2_amount, paid.amount
  where paid.id is not null
  on conflict (source_invoice_id) do update set received_on = excluded.received_on, method = excluded.method,
    sub_total = excluded.sub_total, gst_pct = excluded.gst_pct, gst_amount = excluded.gst_amount, pst_pct = excluded.pst_pct,
    tax_2_amount = excluded.tax_2_amount, amount = excluded.amount
  where (sales_receipts.amount, sales_receipts.received_on, sales_receipts.method)
    is distinct from (excluded.amount, excluded.received_on, excluded.method) returning id into receipt;
  if receipt is null then return; end if;
  insert into admin_audit (owner, actor_name, module, target_type, action, target_id, target_label)
  values (paid.owner, 'Online payment', 'receipt', 'receipt', 'auto_issued', receipt::text,
    concat_ws(' ', 'Receipt for paid invoice', paid.number));
end $$;

-- Card payments that customers began on the provider's page. The provider knows what became of them; a payment stays
-- noted here when the office removes it from the ledger, so that it is never recorded again.
create table if not exists card_checkouts (
  id text primary key,
  -- What was paid by card stays known when the office deletes its invoice. Whose that was and what it was called is noted then.
  invoice_id uuid references invoices on delete set null,
  owner uuid references private.profiles on delete cascade,
  number text,
  account text not null,
  payment_id uuid,
  created_at timestamptz not null default now(),
  received numeric,
  asked numeric,
  -- The invoice names another customer by now than the one who opened it.
  is_strangers boolean not null default false,
  -- What goes back to the customer's card: refunds, and payments that the cardholder disputes.
  refunded numeric not null default 0,
  disputed numeric not null default 0,
  -- The introduction that its job came from, the fee that was taken out of it, and the homeowner's part of that.
  introduction uuid,
  connection_fee numeric not null default 0,
  reward numeric not null default 0,
  -- How much of the payment went back to the card, from 0 to 1, and as much of fee and reward with it. Winning a dispute doesn't take them again.
  gone_back numeric not null default 0
);
create index if not exists card_checkouts_invoice on card_checkouts (invoice_id);
-- Two who press "Pay" at the same moment must not both be charged.
create unique index if not exists card_checkouts_open on card_checkouts (invoice_id, account) where payment_id is null;
create index if not exists card_checkouts_deleted on card_checkouts (owner) where owner is not null;
create index if not exists card_checkouts_introduction on card_checkouts (introduction);
create index if not exists card_checkouts_latest on card_checkouts (created_at) where payment_id is null;

-- A payment page stays open for a day. What a customer pays there needs its invoice, and may be told later still.
create or replace function wf.keep_payable() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (select from card_checkouts where invoice_id = old.id and payment_id is null and created_at > now() - interval '1 day') then
    raise exception 'The customer has opened the payment page of this invoice and may be paying right now. Delete it tomorrow.';
  end if;
  update card_checkouts set owner = old.owner, number = old.number where invoice_id = old.id and payment_id is null;
  return old;
end $$;

alter table card_checkouts enable row level security;
revoke all on card_checkouts from anon, authenticated;

-- The payment pages that ask for more than is left by now, because the office recorded money meanwhile or called the invoice off, and those
-- of somebody whom it isn't for.
create or replace function wf.outdated_checkouts() returns table (id text, account text) language sql stable as $$
  select c.id, c.account from card_checkouts c join invoices i on i.id = c.invoice_id
    join client_settings s on s.client_id = i.owner and s.stripe_account_id = c.account
  where c.payment_id is null and c.created_at > now() - interval '1 day' and (is_strangers or wf.left_to_pay(i) < coalesce(c.asked, 0.01))
  order by c.created_at desc limit 20
$$;

-- Records what the provider says was paid, once a checkout, however often and by whomever it is told.
create or replace function wf.record_card_payment(checkout text, received numeric) returns void
language plpgsql security definer set search_path = public as $$
declare
  begun card_checkouts;
  paid invoices;
  too_much numeric;
begin
  update card_checkouts c set payment_id = gen_random_uuid(), received = record_card_payment.received
  where id = checkout and payment_id is null and coalesce(invoice_id, owner) is not null returning * into begun;
  if not found then return; end if;
  if begun.invoice_id is null then
    perform wf.tell_office(begun.owner, concat_ws(' ', 'Invoice', begun.number || ':', 'paid by card, and deleted since'),
      wf.money(received, begun.owner) || ' came in for it. Refund it with your card provider, or record it on the invoice that takes its place.',
      'view-invoices', of_money => true);
    return;
  end if;
  if begun.is_strangers then
    select * into paid from invoices where id = begun.invoice_id;
    perform wf.tell_office(paid.owner, concat_ws(' ', 'Invoice', paid.number || ':', 'paid by card by the wrong customer'),
      wf.money(received, paid.owner) || ' came in from the customer that this invoice was for before. It doesn''t count as paid. Refund it with '
        || 'your card provider, or record it on the invoice that it was meant for.', 'view-invoices', of_money => true);
    return;
  end if;
  paid := wf.record_payment(begun.invoice_id, received, 'Credit card', payment => begun.payment_id, note => 'Paid online');
  -- Another invoice of the same job may have been paid while this payment page was open.
  update card_checkouts c set connection_fee = least(c.connection_fee, due.fee), reward = least(c.reward, due.reward)
  from wf.fee_of_payment(begun.invoice_id, begun.received, begun.id) due where c.id = begun.id and c.connection_fee > 0;
  perform wf.follow_introduction(begun.introduction);
  -- The office recorded the same money, or called the invoice off, while the customer had the payment page open.
  too_much := least(received, paid.amount_paid - case when paid.status in ('void', 'cancelled') then 0 else paid.amount end);
  if too_much > 0.005 then
    perform wf.tell_office(paid.owner, concat_ws(' ', 'Invoice', paid.number || ':', 'paid too much by card'),
      wf.money(too_much, paid.owner) || ' came in that nobody asked for. Refund it with your card provider, or '
        -- There is no payment to remove but the customer's own.
        || case when wf.beyond_ledger(paid) > 0.005 then 'press Mark unpaid if you marked the invoice as paid for the same money: the card payment stays.'
          else 'remove the payment that was recorded twice.' end,
      'view-invoices', of_money => true);
  else
    perform wf.tell_office(paid.owner, concat_ws(' ', 'Invoice', paid.number || ':', 'paid by card'),
      wf.money(received, paid.owner) || ' came in from ' || coalesce(nullif(paid.customer_name, ''), 'Customer'), 'view-invoices', of_money => true);
  end if;
end $$;

-- A business has parted from the card service. What customers pay on the pages that they still have open, it alone can see from now on.
create or replace function wf.end_card_account(gone text) returns void
language plpgsql security definer set search_path = public as $$
begin
  update client_settings set stripe_account_id = null, stripe_charges_enabled = false where stripe_account_id = gone;
  if not found then return; end if;
  perform wf.tell_office(i.owner, concat_ws(' ', 'Invoice', i.number || ':', 'perhaps paid by card'),
    'Its customer had the payment page open when you disconnected your card account. Look there whether they paid, and record it on the invoice.',
    'view-invoices', of_money => true)
  from card_checkouts c join invoices i on i.id = c.invoice_id
  where c.account = gone and c.payment_id is null and c.created_at > now() - interval '1 day' and wf.left_to_pay(i) > 0;
end $$;

revoke execute on function wf.record_payment, wf.issue_receipt, wf.record_card_payment, wf.outdated_checkouts, wf.end_card_account from public, anon, authenticated;

-- A business as its customers see it. One that has set up nothing yet goes by the name that its owner signed up with.
create or replace function wf.company(business uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('accent_color', coalesce(s.accent_color, s.brand_color),
    'logo_url', coalesce(nullif(s.brand_logo_url, ''), s.logo_url),
    'business_name', coalesce(nullif(s.business_name, ''), nullif(s.brand_name, ''), nullif(p.business, ''), p.full_name),
    'address', s.address, 'city', s.city, 'province', s.province, 'postal_code', s.postal_code, 'country', s.country,
    'currency', wf.currency(p.id), 'date_format', s.date_format,
    'gst_number', s.gst_number, 'contact_phone', s.contact_phone, 'contact_email', s.contact_email)
  from private.profiles p left join client_settings s on s.client_id = p.id where p.id = company.business
$$;
revoke execute on function wf.company from public, anon, authenticated;

-- The lines of a document without what only the office needs to know.
create or replace function wf.shown_lines(lines jsonb) returns jsonb language sql immutable as $$
  select coalesce(jsonb_agg(jsonb_strip_nulls(jsonb_build_object('item', line -> 'item', 'desc', line -> 'desc',
    'description', line -> 'description', 'qty', line -> 'qty', 'rate', line -> 'rate', 'amount', line -> 'amount')) order by place), '[]')
  from jsonb_array_elements(case jsonb_typeof(lines) when 'array' then lines else '[]' end) with ordinality as l (line, place)
$$;

-- An invoice keeps its own token; a receipt's is known only to the record of the share.
create or replace function shared_doc_public(tok text) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  found_invoice invoices;
  found_receipt sales_receipts;
begin
  select * into found_invoice from invoices where share_token = tok;
  if found then
    return jsonb_build_object('doc_type', 'invoice', 'company', wf.company(found_invoice.owner), 'doc', (select to_jsonb(doc) from (
      select i.number, i.issued_on, i.due_on, i.status, i.customer_name, i.subject, wf.shown_lines(i.line_items) as line_items,
        i.sub_total, i.discount_amount, i.gst_amount, i.tax_name, i.tax_2_amount, i.tax_2_name, i.shipping, i.adjustment,
        i.amount, i.amount_paid, i.customer_notes, i.terms_conditions, i.pay_url,
        case jsonb_typeof(i.attachments) when 'array' then jsonb_array_length(i.attachments) else 0 end as files,
        s.pay_instructions, coalesce(s.stripe_charges_enabled, false) as takes_cards
      from (select found_invoice.*) i left join client_settings s on s.client_id = i.owner) doc)
      || case when found_invoice.not_owed > 0 then jsonb_build_object('not_owed', found_invoice.not_owed) else '{}' end);
  end if;
  select r.* into found_receipt from document_shares s join sales_receipts r on r.id = s.doc_id and r.owner = s.owner
  where s.share_token = tok and s.doc_type = 'receipt' limit 1;
  if not found then return null; end if;
  return jsonb_build_object('doc_type', 'receipt', 'company', wf.company(found_receipt.owner), 'doc', (select to_jsonb(doc) from (
    select r.number, r.received_on, r.customer_name, r.sub_total, r.gst_amount, r.gst_pct, r.tax_2_amount, r.pst_pct,
      r.amount, wf.kept_of(found_receipt) as kept, r.method, r.note
    from (select found_receipt.*) r) doc));
end $$;

-- What a business has with one of its customers, the latest first. Only what names the customer's own record is shown: somebody
-- else may have the same name. Each opens from there, so that an invoice which was never shared gets its token now.
create or replace function customer_account_public(tok text) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  holder customers;
begin
  select * into holder from customers where portal_token = tok;
  if not found then return null; end if;
  update invoices set share_token = replace(gen_random_uuid()::text, '-', '')
  where share_token is null and id in (select id from wf.asked where customer_id = holder.id);
  return jsonb_build_object('company', wf.company(holder.owner), 'customer', jsonb_build_object('name', holder.name, 'email', holder.email),
    'invoices', (select coalesce(jsonb_agg(listed), '[]') from (
      select number, subject, issued_on, due_on, amount, amount_paid, not_owed, status, share_token as pay_token, pay_url,
        coalesce((select stripe_charges_enabled from client_settings where client_id = holder.owner), false) as takes_cards from invoices
      where id in (select id from wf.asked where customer_id = holder.id) order by issued_on desc, created_at desc) listed),
    'estimates', (select coalesce(jsonb_agg(listed), '[]') from (
      select number, issued_on, wf.agreed_price(e) as amount, share_token,
        case when wf.awaits_answer(e) and wf.has_lapsed(e) then 'expired' else coalesce(nullif(status, 'draft'), 'sent') end as status from estimates e
      where customer_id = holder.id and (status <> 'draft' or sent_at is not null) order by issued_on desc, created_at desc) listed),
    'projects', (select coalesce(jsonb_agg(listed), '[]') from (
      select name, start_date, phase, progress, progress_token from private.jobs
      where customer_id = holder.id and wf.is_project(visit_no, status) and (active or closed) order by created_at desc) listed),
    'visits', wf.visits_to(holder.id));
end $$;

create or replace function shared_doc_viewed(tok text) returns void
language sql security definer set search_path = public as $$
  update document_shares set viewed_at = now(), view_count = view_count + 1 where share_token = tok
$$;

-- The business behind a request link.
create or replace function quote_intake_public(tok text) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('accent_color', company -> 'accent_color', 'logo_url', company -> 'logo_url',
    'business_name', company -> 'business_name', 'city', company -> 'city', 'province', company -> 'province',
    'contact_phone', company -> 'contact_phone')
  from client_settings, wf.company(client_id) as company where intake_token = tok
$$;

create or replace function wf.tell_of_request(asked quote_requests) returns void language plpgsql as $$
begin
  perform wf.tell_office(asked.owner, 'New quote request: ' || asked.service,
    concat_ws(' · ', asked.customer_name, asked.address, nullif(left(asked.message, 200), '')), 'view-quotes');
end $$;

-- Somebody asks a business for a quote. Answers the request's id; sent again after a lost answer, it is the same one.
-- What it refuses is shown to the customer as it stands.
create or replace function submit_quote_request(tok text, p jsonb) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  business client_settings;
  asked quote_requests;
  known uuid;
begin
  select * into business from client_settings where intake_token = tok;
  if not found then
    raise exception 'This request form is no longer open. Please contact the business directly.';
  end if;
  asked.owner := business.client_id;
  asked.customer_name := left(trim(p ->> 'customer_name'), 200);
  asked.email := left(trim(p ->> 'email'), 254);
  asked.phone := nullif(left(trim(p ->> 'phone'), 60), '');
  asked.address := nullif(left(trim(p ->> 'address'), 300), '');
  asked.service := left(trim(p ->> 'service'), 300);
  asked.message := nullif(left(trim(p ->> 'message'), 5000), '');
  if '' = any (array[coalesce(asked.customer_name, ''), coalesce(asked.email, ''), coalesce(asked.service, '')]) then
    raise exception 'Please fill in your name, email, and what you need.';
  end if;
  select code into asked.homeowner_code from homeowner_referrers where code = p ->> 'homeowner_code';

  -- one at a time a business, so that two clicks make one request
  perform pg_advisory_xact_lock(hashtextextended('requests ' || business.client_id, 0));
  select id into known from quote_requests
  where owner = asked.owner and created_at > now() - interval '1 hour' and lower(email) = lower(asked.email)
    and (customer_name, service, message, phone, address) is not distinct from
      (asked.customer_name, asked.service, asked.message, asked.phone, asked.address);
  if known is not null then return known; end if;
  if (select count(*) >= 1000 or count(*) filter (where lower(email) = lower(asked.email)) >= 10 from quote_requests
    where owner = asked.owner and created_at > now() - interval '1 hour')
  then
    raise exception 'Too many requests have come in within the last hour. Please try again later%.',
      coalesce(', or call ' || nullif(business.contact_phone, ''), '');
  end if;
  insert into quote_requests (owner, customer_name, email, phone, address, service, message, homeowner_code)
  values (asked.owner, asked.customer_name, asked.email, asked.phone, asked.address, asked.service, asked.message, asked.homeowner_code)
  returning id into known;
  perform wf.tell_of_request(asked);
  return known;
end $$;
