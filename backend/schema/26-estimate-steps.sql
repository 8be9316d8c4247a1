-- What becomes of an estimate: the customer's answer, deposits, the invoice, the crew's work order. Each step works on what is
-- stored at that moment, so that two open pages never bill the same work twice.

-- Holds an estimate until the step is done. The caller must be one who keeps the books of its business.
create or replace function wf.hold_estimate(estimate uuid) returns estimates
language plpgsql security definer set search_path = public as $$
declare
  held estimates;
begin
  select * into held from estimates where id = estimate for update;
  if held.id is null then raise exception 'This estimate no longer exists. Reload the page.'; end if;
  perform wf.require(held.owner, 'money');
  return held;
end $$;

create or replace function wf.refuse_invoiced(held estimates) returns void
language plpgsql security definer set search_path = public as $$
begin
  if held.status = 'invoiced' then
    raise exception 'This estimate has already been converted%. Reload the page to see it.',
      coalesce(' to invoice ' || (select number from invoices where id = held.converted_invoice), '');
  end if;
end $$;

-- The option that the office goes on with; an estimate from before there were options is one by itself. What the customer has
-- chosen holds.
create or replace function wf.option_of(held estimates, option integer) returns jsonb language plpgsql as $$
declare
  offered constant integer := case jsonb_typeof(held.options) when 'array' then jsonb_array_length(held.options) else 0 end;
begin
  if offered = 0 then return to_jsonb(held); end if;
  if not coalesce(option >= 0 and option < offered, false) then
    raise exception 'The options of this estimate have changed meanwhile. Reload the page, then try again.';
  end if;
  if held.chosen_option <> option and held.chosen_option < offered then
    raise exception 'The customer has chosen another option meanwhile. Reload the page, then try again.';
  end if;
  return held.options -> option;
end $$;

-- Makes a draft invoice of one option, less the deposits billed so far. `p_invoice` is the page's own id of the invoice: asked
-- again after a lost answer, it is the same one.
create or replace function convert_estimate(p_estimate uuid, p_option integer, p_invoice uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  held estimates := wf.hold_estimate(p_estimate);
  billed constant numeric := round(coalesce(held.deposit_billed, 0), 2);
  sold invoices;
  made text;
begin
  if held.converted_invoice is distinct from p_invoice then
    perform wf.refuse_invoiced(held);
    sold := jsonb_populate_record(null::invoices, wf.option_of(held, p_option));
    made := wf.take_number(held.owner, 'invoice') ->> 'number';
    insert into invoices (id, owner, number, customer_id, customer_name, job_id, issued_on, terms, subject, customer_notes,
      terms_conditions, line_items, sub_total, tax_total, gst_pct, gst_amount, tax_name, tax_2_pct, tax_2_amount, tax_2_name,
      discount_pct, discount_amount, shipping, adjustment, amount)
    values (p_invoice, held.owner, made, held.customer_id, held.customer_name, held.job_id, wf.today(held.owner), held.terms, held.subject,
      nullif(concat_ws(E'\n', nullif(held.customer_notes, ''),
        case when billed > 0 then 'Less deposit/progress already billed: -' || to_char(billed, 'FM$999,999,999,990.00') end), ''),
      held.terms_conditions, coalesce(sold.line_items, '[]'), coalesce(sold.sub_total, 0), coalesce(sold.tax_total, 0),
      coalesce(sold.gst_pct, 0), coalesce(sold.gst_amount, 0), sold.tax_name, coalesce(sold.tax_2_pct, 0),
      coalesce(sold.tax_2_amount, 0), sold.tax_2_name, coalesce(sold.discount_pct, 0), coalesce(sold.discount_amount, 0),
      coalesce(sold.shipping, 0), round(coalesce(sold.adjustment, 0) - billed, 2), round(coalesce(sold.amount, 0) - billed, 2));
    update estimates set status = 'invoiced', converted_invoice = p_invoice, chosen_option = coalesce(p_option, 0), deposit_billed = 0
    where id = held.id;
  end if;
  return (select jsonb_build_object('id', id, 'number', number) from invoices where id = p_invoice);
end $$;

-- A deposit is an invoice of its own that knows its estimate.
alter table invoices add column if not exists deposit_of uuid references estimates on delete set null;
create index if not exists invoices_deposit on invoices (deposit_of) where deposit_of is not null;

-- Bills a percentage of an estimate's total now. `p_invoice` as above.
create or replace function bill_estimate_deposit(p_estimate uuid, p_pct numeric, p_invoice uuid default gen_random_uuid()) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  held estimates := wf.hold_estimate(p_estimate);
  total constant numeric := round(coalesce(held.amount, 0), 2);
  remaining constant numeric := total - round(coalesce(held.deposit_billed, 0), 2);
  part numeric := round(total * p_pct / 100, 2);
  line constant text := format('Deposit — %s%% of estimate %s', trim_scale(p_pct), held.number);
begin
  if not exists (select from invoices where id = p_invoice and deposit_of = held.id) then
    perform wf.refuse_invoiced(held);
    if total <= 0 then raise exception 'This estimate has no amount to bill a deposit on.'; end if;
    if remaining <= 0.005 then
      raise exception 'This estimate has been billed in full. Convert it to an invoice to close it.';
    end if;
    if not coalesce(p_pct <= 100 and part > 0, false) then raise exception 'Enter a percent between 1 and 100.'; end if;
    -- Two halves of an odd amount are a cent more than the whole.
    if part > remaining + 0.01 then
      raise exception 'That''s more than the % left on this estimate.', to_char(remaining, 'FM$999,999,999,990.00');
    end if;
    part := least(part, remaining);
    insert into invoices (id, owner, number, customer_id, customer_name, customer_email, job_id, issued_on, subject, line_items, sub_total, amount, deposit_of)
    values (p_invoice, held.owner, wf.take_number(held.owner, 'invoice') ->> 'number', held.customer_id, held.customer_name,
      held.customer_email, held.job_id, wf.today(held.owner), held.subject,
      jsonb_build_array(jsonb_build_object('desc', line, 'description', '', 'qty', 1, 'rate', part, 'gst', false, 'pst', false, 'amount', part)),
      part, part, held.id);
    update estimates set deposit_billed = total - remaining + part where id = held.id;
  end if;
  return (select jsonb_build_object('number', i.number, 'amount', i.amount, 'remaining', total - round(e.deposit_billed, 2))
    from invoices i join estimates e on e.id = i.deposit_of where i.id = p_invoice);
end $$;

-- A deposit that is corrected, or deleted again, changes what is left to bill.
create or replace function wf.follow_deposit() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update estimates set deposit_billed = greatest(0, deposit_billed - old.amount + coalesce(new.amount, 0))
  where id = old.deposit_of and status is distinct from 'invoiced';
  return null;
end $$;
create or replace trigger follow_deposit after update of amount on invoices for each row
  when (old.deposit_of is not null and old.amount is distinct from new.amount) execute function wf.follow_deposit();
create or replace trigger follow_deleted_deposit after delete on invoices for each row
  when (old.deposit_of is not null) execute function wf.follow_deposit();

-- An estimate whose invoice is deleted again can be billed anew, less the deposits that stand. The option is open again, too,
-- unless the customer chose it.
create or replace function wf.reopen_estimate() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update estimates e set converted_invoice = null, status = case when responded_at is null then 'sent' else 'accepted' end,
    chosen_option = case when responded_at is not null then chosen_option end,
    deposit_billed = (select coalesce(sum(amount), 0) from invoices where deposit_of = e.id)
  where converted_invoice = old.id and status = 'invoiced';
  return old;
end $$;
create or replace trigger reopen_estimate before delete on invoices for each row when (pg_trigger_depth() = 0)
  execute function wf.reopen_estimate();

-- Hands the scope of one option to the crew, without its prices. `p_order` is the page's own id of the work order.
create or replace function estimate_to_work_order(p_estimate uuid, p_option integer, p_order uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  held estimates := wf.hold_estimate(p_estimate);
  lines jsonb;
begin
  if exists (select from work_orders where id = p_order and source_estimate_id = held.id) then return; end if;
  perform wf.refuse_invoiced(held);
  lines := wf.option_of(held, p_option) -> 'line_items';
  if jsonb_typeof(lines) is distinct from 'array' or lines = '[]' then lines := coalesce(held.line_items, '[]'); end if;
  insert into work_orders (id, employer, job_id, created_by, customer_name, title, line_items, note, source_estimate_id)
  values (p_order, held.owner, held.job_id, auth.uid(), held.customer_name,
    coalesce(nullif(held.subject, ''), 'From estimate ' || coalesce(held.number, '')),
    (select coalesce(jsonb_agg(jsonb_build_object(
        'id', 'li_' || left(p_order::text, 8) || place,
        'description', coalesce(nullif(line ->> 'item', ''), nullif(line ->> 'desc', ''), line ->> 'description', ''),
        'qty', coalesce(nullif(line -> 'qty', 'null'), '1'), 'unit', coalesce(line ->> 'unit', ''),
        'kind', 'labor', 'rate', null, 'billed', false, 'invoice_id', null) order by place), '[]')
      from jsonb_array_elements(lines) with ordinality as l (line, place)),
    concat_ws(E'\n', 'Converted from estimate ' || coalesce(held.number, ''), nullif(held.customer_notes, '')),
    held.id);
  update estimates set status = 'accepted' where id = held.id;
end $$;

-- Bills a priced change order, once, to the customer of its project. `p_invoice` as above.
create or replace function bill_change_order(p_change_order uuid, p_invoice uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  extra record;
  line text;
begin
  select c.*, j.customer_id as buyer, coalesce(b.name, j.customer_name, c.customer_name) as buyer_name into extra
  from change_orders c left join jobs j on j.id = c.job_id left join customers b on b.id = j.customer_id
  where c.id = p_change_order for update of c;
  if not found then raise exception 'This change order no longer exists. Reload the page.'; end if;
  perform wf.require(extra.employer, 'money');
  if not exists (select from invoices where id = p_invoice and owner = extra.employer) then
    if extra.status = 'invoiced' then raise exception 'This change order has already been billed. Reload the page to see it.'; end if;
    if not coalesce(round(extra.amount, 2) > 0, false) then
      raise exception 'Add a price to this change order before you can bill it.';
    end if;
    line := 'Change order — ' || coalesce(nullif(extra.title, ''), 'Extra work');
    insert into invoices (id, owner, number, customer_id, customer_name, job_id, issued_on, line_items, sub_total, amount)
    select p_invoice, extra.employer, wf.take_number(extra.employer, 'invoice') ->> 'number', extra.buyer, extra.buyer_name, extra.job_id,
      wf.today(extra.employer), jsonb_build_array(jsonb_build_object('desc', line, 'description', line, 'qty', 1, 'rate', price, 'amount', price)),
      price, price
    from round(extra.amount, 2) price;
    update change_orders set status = 'invoiced' where id = extra.id;
  end if;
  return (select jsonb_build_object('number', number) from invoices where id = p_invoice);
end $$;

revoke execute on function wf.hold_estimate, wf.refuse_invoiced, wf.option_of from public, anon, authenticated;

-- The customer's side, without signing in. The token in the link is the whole credential.

-- Its prices hold to the end of its last day.
create or replace function wf.has_lapsed(offer estimates) returns boolean language sql stable as $$
  select coalesce(offer.valid_until < wf.today(offer.owner), false)
$$;

-- What a customer agrees to. The office may go on writing while the customer reads.
create or replace function wf.version_of(offer estimates) returns text language sql stable as $$
  select md5(jsonb_build_array(offer.options, offer.line_items, offer.amount, offer.deposit_pct, offer.terms_conditions)::text)
$$;

-- An estimate as its customer compares and answers it, without what things cost the business.
create or replace function estimate_public(tok text) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('id', id, 'company', wf.company(owner), 'number', number, 'valid_until', valid_until, 'lapsed', wf.has_lapsed(e),
    'customer_name', customer_name, 'subject', subject, 'chosen_option', chosen_option, 'status', status,
    'customer_notes', customer_notes, 'terms_conditions', terms_conditions, 'photos', jsonb_array_length(photos),
    'deposit', round(amount * deposit_pct / 100, 2), 'version', wf.version_of(e),
    'options', (
      select jsonb_agg(jsonb_build_object('label', option -> 'label', 'line_items', wf.shown_lines(option -> 'line_items'),
        'sub_total', option -> 'sub_total', 'discount_amount', option -> 'discount_amount', 'gst_amount', option -> 'gst_amount',
        'tax_name', option -> 'tax_name', 'tax_2_amount', option -> 'tax_2_amount', 'tax_2_name', option -> 'tax_2_name',
        'shipping', option -> 'shipping', 'adjustment', option -> 'adjustment', 'amount', option -> 'amount') order by place)
      from jsonb_array_elements(case when jsonb_typeof(options) = 'array' and options <> '[]' then options
        -- from before there were options
        else jsonb_build_array(to_jsonb(e) || '{"label": "Quote"}') end) with ordinality as o (option, place)))
  from estimates e where share_token = tok
$$;

-- Each answer counts once, whichever came first, and none once the estimate is billed.
create or replace function wf.awaits_answer(offer estimates) returns boolean language sql immutable as $$
  select offer.chosen_option is null and coalesce(offer.status, 'draft') not in ('accepted', 'declined', 'invoiced')
$$;

create or replace function wf.price_of(offer estimates, option integer) returns numeric language sql immutable as $$
  select coalesce((offer.options -> option ->> 'amount')::numeric, offer.amount)
$$;

-- A signature as the page draws it; anything else is none.
create or replace function wf.drawn(signature text) returns text language sql immutable as $$
  select case when length(signature) < 200000 and signature ~ '^data:image/png;base64,[A-Za-z0-9+/]+=*$' then signature end
$$;

-- Takes the option that the customer picked. Answers whether it has been recorded: `p_version` is what the customer has read, and
-- nobody agrees to anything else.
create or replace function estimate_choose(tok text, opt integer, p_name text default '', p_signature text default null,
  p_version text default null) returns boolean
language plpgsql security definer set search_path = public as $$
begin
  update estimates e set chosen_option = opt, status = 'accepted', response_name = left(trim(p_name), 200),
    response_signature = wf.drawn(p_signature), responded_at = now(), response_amount = wf.price_of(e, opt)
  where share_token = tok and wf.awaits_answer(e) and not wf.has_lapsed(e) and wf.version_of(e) = coalesce(p_version, wf.version_of(e))
    and opt >= 0 and opt < greatest(1, case jsonb_typeof(options) when 'array' then jsonb_array_length(options) end);
  return found;
end $$;

-- Takes a yes or no. Where there is something to choose, a yes names it and comes by the procedure above.
create or replace function estimate_respond(tok text, action text, p_name text default '', p_signature text default null,
  p_version text default null) returns boolean
language plpgsql security definer set search_path = public as $$
begin
  update estimates e set status = case action when 'accept' then 'accepted' else 'declined' end,
    response_name = left(trim(p_name), 200), response_signature = wf.drawn(p_signature), responded_at = now(),
    response_amount = case action when 'accept' then wf.price_of(e, 0) end
  where share_token = tok and wf.awaits_answer(e)
    and (action = 'decline' or action = 'accept' and not wf.has_lapsed(e) and coalesce(jsonb_array_length(options), 0) <= 1
      and wf.version_of(e) = coalesce(p_version, wf.version_of(e)));
  return found;
end $$;
