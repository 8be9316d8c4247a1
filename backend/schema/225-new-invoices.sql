-- How every invoice begins, whatever it bills: its number, whom it is for, its lines, taxes and due date.

-- Which taxes a business charges a customer, in percent, and whether its lines start with the first one, or with both: Quebec taxes the
-- same things as the country does, other provinces don't. Rates that nobody has set follow from the province; where that isn't known
-- yet, or in another country, nothing is charged until somebody says what. src/business/sales-tax.ts answers alike.
create or replace function wf.taxes(business uuid, customer uuid default null, out gst numeric, out pst numeric, out charged boolean,
  out doubled boolean)
language plpgsql stable security definer set search_path = public as $$
declare
  settings client_settings;
  at_home boolean;
  province text;
begin
  select * into settings from client_settings where client_id = business;
  at_home := coalesce(trim(settings.country), '') ~* '^(canada)?$';
  province := case when at_home then lower(trim(coalesce(settings.province, ''))) else '' end;
  gst := coalesce(settings.gst_rate, case
    when province in ('on', 'ontario') then 13
    when province in ('ns', 'nova scotia') then 14
    when province ~ '^(nb|new brunswick|nl|newfoundland( (and|&) labrador)?|pei?|prince edward island)$' then 15
    when at_home then 5 else 0 end);
  pst := coalesce(settings.pst_rate, case
    when province ~ '^(bc|british columbia|mb|manitoba)$' then 7
    when province ~ '^(sk|saskatchewan)$' then 6
    when province ~ '^(qc|qu[eé]bec)$' then 9.975 else 0 end);
  charged := gst > 0 and (settings.gst_rate is not null or province <> '' or coalesce(trim(settings.gst_number), '') <> '');
  if exists (select from customers where id = customer and owner = business and tax_exempt) then
    gst := 0; pst := 0; charged := false;
  end if;
  doubled := charged and pst > 0 and province ~ '^(qc|qu[eé]bec)$';
end $$;

-- What people call a tax at a rate: "HST (13%)" in Ontario, "QST (9.975%)" in Quebec, "VAT (20%)" in Britain; the business may have a name of its own for it. A
-- levy that happens to have the rate of the GST doesn't rename that.
-- src/business/sales-tax.ts answers alike.
create or replace function wf.tax_name(business uuid, rate numeric, second boolean default false) returns text
language sql stable security definer set search_path = public as $$
  select coalesce((
    select own ->> 'name' from client_settings,
      jsonb_array_elements(case jsonb_typeof(custom_taxes) when 'array' then custom_taxes else '[]' end) own
    where client_id = business and own -> 'pct' = to_jsonb(rate) and (at.country not in ('', 'canada')
      or own ->> 'name' ~* '\m([GHPQR]ST|TPS|TV[HPQ])\M' or rate <> (select case when second then pst else gst end from wf.taxes(business)))
    limit 1), case
    when country in ('', 'canada') then case when second then case rate when 9.975 then 'QST' else 'PST' end when rate in (13, 14, 15) then 'HST' else 'GST' end
    when country in ('united states', 'united states of america', 'usa', 'u.s.', 'u.s.a.', 'america')
      then case when second then 'City / county tax' else 'State sales tax' end
    when second then 'PST'
    when country in ('australia', 'new zealand', 'india', 'singapore', 'malaysia', 'hong kong') then 'GST' else 'VAT'
  end) || ' (' || trim_scale(rate) || '%)'
  from (select lower(trim(coalesce((select country from client_settings where client_id = business), '')))) at (country)
$$;

-- The day by which payment terms such as "Net 30", or the business's own, ask for the money; none where they name no time.
-- src/business/due-date.ts answers alike.
create or replace function wf.due_on(business uuid, terms text, issued date) returns date
language plpgsql stable security definer set search_path = public as $$
declare
  days text;
begin
  select own ->> 'days' into days
  from client_settings, jsonb_array_elements(case jsonb_typeof(payment_terms) when 'array' then payment_terms else '[]' end) own
  where client_id = business and lower(own ->> 'label') = lower(trim(terms)) limit 1;
  days := coalesce(days, case when terms ~* 'receipt' then '0' end, substring(terms from '(?i)\mnet\s*(\d{1,3})\M'),
    substring(terms from '(?i)\m(\d{1,3})\s*days'));
  return issued + case when days ~ '^\d{1,3}$' then days::integer end;
end $$;

-- Cents as documents round them: halves go up, on the number as machines hold it. `cents` in src/core/money.ts answers alike, so that
-- what a page shows beforehand is what the invoice asks for.
create or replace function wf.cents(amount double precision) returns numeric language sql immutable as $$
  select round((floor(hundredfold) + (hundredfold - floor(hundredfold) >= 0.5)::integer)::numeric / 100, 2) from (select amount * 100) a (hundredfold)
$$;

-- A page may have shown another sum than is asked for by now: then nothing is written, and whoever pressed reads the new one.
create or replace function wf.require_shown(shown numeric, asked numeric, business uuid) returns void language plpgsql stable as $$
begin
  if round(shown, 2) <> round(asked, 2) then
    raise exception 'This comes to % by now, so nothing was written. Look at it again.', wf.money(asked, business);
  end if;
end $$;

-- Lines as every invoice keeps them. Estimates and older documents name theirs in fields of their own.
create or replace function wf.invoice_lines(lines jsonb, taxed boolean, doubled boolean) returns jsonb language sql immutable as $$
  select coalesce(jsonb_agg(jsonb_build_object('desc', name, 'description', case when detail = name then '' else detail end,
    'qty', qty, 'rate', rate, 'gst', first_tax, 'pst', coalesce((line ->> 'pst')::boolean, first_tax and doubled),
    'amount', coalesce((line ->> 'amount')::double precision, qty::double precision * rate::double precision))
    || jsonb_strip_nulls(jsonb_build_object('bills', line -> 'bills')) order by place), '[]')
  from jsonb_array_elements(case jsonb_typeof(lines) when 'array' then lines else '[]' end) with ordinality l (line, place)
  cross join lateral (select nullif(line ->> 'item', '') as item, coalesce(line ->> 'desc', '') as words,
    coalesce((line ->> 'qty')::numeric, 1) as qty, coalesce((line ->> 'rate')::numeric, 0) as rate,
    coalesce((line ->> 'gst')::boolean, taxed) as first_tax) given
  cross join lateral (select coalesce(item, words) as name,
    coalesce(nullif(line ->> 'description', ''), case when item is not null then words end, '') as detail) said
$$;

-- Where a customer is, as papers write it. src/business/customers/customers.ts answers alike.
create or replace function wf.postal_address(buyer private.customers) returns text language sql immutable as $$
  select nullif(concat_ws(E'\n', nullif(trim(buyer.address), ''), nullif(concat_ws(', ', nullif(trim(buyer.city), ''),
    nullif(trim(buyer.province), ''), nullif(trim(buyer.postal_code), '')), '')), '')
$$;

-- Makes the invoice. What `draft` says stands, and the rest follows from business and customer: a number that was typed by hand, the
-- day, the terms. An `amount` comes with all sums of a document that somebody has agreed to; without one they follow from the lines, as do those of
-- `more` lines on top. `less` was billed before and is taken off. For procedures, which check the caller's right themselves.
create or replace function wf.make_invoice(draft invoices, less numeric default 0, more jsonb default '[]') returns invoices
language plpgsql security definer set search_path = public as $$
declare
  settings client_settings;
  buyer customers;
  tax record;
  added record;
  made invoices;
begin
  select * into settings from client_settings where client_id = draft.owner;
  select * into buyer from customers where id = draft.customer_id and owner = draft.owner;
  draft.id := coalesce(draft.id, gen_random_uuid());
  -- They may have been renamed since the record that is billed was written.
  draft.customer_name := coalesce(buyer.name, nullif(trim(draft.customer_name), ''));
  draft.customer_email := coalesce(nullif(trim(draft.customer_email), ''), buyer.email);
  draft.customer_address := coalesce(nullif(trim(draft.customer_address), ''), wf.postal_address(buyer));
  draft.customer_phone := coalesce(nullif(trim(draft.customer_phone), ''), nullif(trim(buyer.phone), ''), buyer.mobile);
  draft.issued_on := coalesce(draft.issued_on, wf.today(draft.owner));
  -- What is empty was taken off this invoice, and a day that never comes is none.
  draft.terms := nullif(trim(coalesce(draft.terms, nullif(trim(buyer.payment_terms), ''), nullif(trim(settings.default_terms), ''),
    case when draft.recurring_id is null then 'Due on receipt' else 'Net 30' end)), '');
  draft.due_on := nullif(coalesce(draft.due_on, wf.due_on(draft.owner, draft.terms, draft.issued_on)), 'infinity');
  draft.pay_url := nullif(trim(coalesce(draft.pay_url, settings.default_pay_url)), '');

  select * into tax from wf.taxes(draft.owner, draft.customer_id);
  if draft.amount is null then
    draft.gst_pct := case when buyer.tax_exempt then 0 else coalesce(draft.gst_pct, tax.gst) end;
    draft.tax_2_pct := case when buyer.tax_exempt then 0 else coalesce(draft.tax_2_pct, tax.pst) end;
    tax.gst := draft.gst_pct;
    tax.pst := draft.tax_2_pct;
    more := coalesce(draft.line_items, '[]') || more;
    draft.line_items := '[]';
  end if;
  draft.line_items := wf.invoice_lines(draft.line_items, draft.gst_amount > 0, false);
  more := wf.invoice_lines(more, tax.charged, tax.doubled);
  select coalesce(wf.cents(sum(amount)), 0) as net, coalesce(wf.cents(sum(amount) filter (where gst) * tax.gst / 100), 0) as gst,
    coalesce(wf.cents(sum(amount) filter (where pst) * tax.pst / 100), 0) as pst
  into added from jsonb_to_recordset(more) as line (amount double precision, gst boolean, pst boolean);
  draft.line_items := draft.line_items || more;
  draft.sub_total := coalesce(draft.sub_total, 0) + added.net;
  draft.gst_amount := coalesce(draft.gst_amount, 0) + added.gst;
  draft.tax_2_amount := coalesce(draft.tax_2_amount, 0) + added.pst;
  draft.tax_total := draft.gst_amount + draft.tax_2_amount;
  draft.amount := coalesce(draft.amount, 0) + added.net + added.gst + added.pst;
  if draft.gst_amount > 0 then draft.gst_pct := coalesce(nullif(draft.gst_pct, 0), tax.gst); end if;
  if draft.tax_2_amount > 0 then draft.tax_2_pct := coalesce(nullif(draft.tax_2_pct, 0), tax.pst); end if;
  draft.tax_name := case when draft.gst_amount > 0 then coalesce(draft.tax_name, wf.tax_name(draft.owner, draft.gst_pct)) end;
  draft.tax_2_name := case when draft.tax_2_amount > 0 then coalesce(draft.tax_2_name, wf.tax_name(draft.owner, draft.tax_2_pct, true)) end;
  less := greatest(least(less, draft.amount), 0);
  draft.less_billed := less;
  if less > 0 then
    draft.adjustment := coalesce(draft.adjustment, 0) - less;
    draft.amount := draft.amount - less;
    draft.customer_notes := concat_ws(E'\n', nullif(draft.customer_notes, ''),
      'Less deposit/progress already billed: -' || wf.money(less, draft.owner));
  end if;

  draft.number := nullif(trim(draft.number), '');
  if exists (select from invoices where owner = draft.owner and number = draft.number) then
    raise exception 'There is an invoice % already. Enter another number.', draft.number;
  end if;
  draft.number := coalesce(draft.number, wf.take_number(draft.owner, 'invoice') ->> 'number');
  draft.status := coalesce(draft.status, 'draft');
  draft.amount_paid := 0;
  draft.not_owed := 0;
  draft.seen_to := 0;
  draft.attachments := coalesce(draft.attachments, '[]');
  draft.discount_pct := coalesce(draft.discount_pct, 0);
  draft.discount_amount := coalesce(draft.discount_amount, 0);
  draft.shipping := coalesce(draft.shipping, 0);
  draft.adjustment := coalesce(draft.adjustment, 0);
  draft.created_at := now();
  insert into invoices select draft.* returning * into made;
  return made;
end $$;

-- An invoice that somebody writes by hand, copies, scans or has repeated. The page's own id keeps it the only one when it is sent again
-- after a lost answer. A number that was typed must be free. Answers nothing when the period of a template has been billed already.
create or replace function make_invoice(p_invoice jsonb) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  draft invoices := jsonb_populate_record(null::invoices, p_invoice);
  made invoices;
begin
  perform wf.require(draft.owner, 'money');
  if p_invoice ? 'terms' then draft.terms := coalesce(draft.terms, ''); end if;
  if p_invoice ? 'due_on' then draft.due_on := coalesce(draft.due_on, 'infinity'); end if;
  if p_invoice ? 'pay_url' then draft.pay_url := coalesce(draft.pay_url, ''); end if;
  -- Of two pages that bill the same period the second waits here.
  perform from recurring_invoices where id = draft.recurring_id for update;
  select * into made from invoices where id = draft.id and owner = draft.owner;
  if made.id is null then
    if exists (select from invoices where recurring_id = draft.recurring_id and recurring_period = draft.recurring_period) then return null; end if;
    if draft.recurring_id is not null and exists (select from invoices where owner = draft.owner and number = trim(draft.number)) then
      draft.number := null;
    end if;
    -- Nobody is there to choose another day for the invoice of a template, which would wait for one ever after.
    if draft.recurring_id is not null and wf.locked_until(draft.owner, draft.issued_on) is not null then
      draft.issued_on := wf.today(draft.owner);
    end if;
    made := wf.make_invoice(draft);
    perform wf.claim_job(made);
  end if;
  return jsonb_build_object('id', made.id, 'number', made.number, 'amount', made.amount, 'due_on', made.due_on);
end $$;

revoke execute on function wf.taxes, wf.tax_name, wf.due_on, wf.require_shown, wf.make_invoice from public, anon, authenticated;
