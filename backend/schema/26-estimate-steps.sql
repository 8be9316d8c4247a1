-- What becomes of an estimate: the customer's answer, deposits, the invoice, the crew's work order. Each step works on what is
-- stored at that moment, so that two open pages never bill the same work twice.

-- Holds an estimate until the step is done. The caller must be one who keeps the books of its business.
create or replace function wf.hold_estimate(estimate uuid) returns estimates
language plpgsql security definer set search_path = public as $$
declare
  held estimates;
begin
  perform wf.hold_agreement(array[estimate]);
  select * into held from estimates where id = estimate;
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

create or replace function wf.price_of(offer estimates, option integer) returns numeric language sql immutable as $$
  select coalesce((offer.options -> option ->> 'amount')::numeric, offer.amount)
$$;

-- What an estimate comes to: the option that the customer chose, else the one that the office goes on with, else the first.
create or replace function wf.agreed_option(offer estimates) returns jsonb language sql immutable as $$
  select coalesce(offer.options -> coalesce(offer.chosen_option, offer.working_option), to_jsonb(offer))
$$;
create or replace function wf.agreed_price(offer estimates) returns numeric language sql immutable as $$
  select round(coalesce(wf.price_of(offer, coalesce(offer.chosen_option, offer.working_option)), 0), 2)
$$;
create or replace function wf.agreed_net(offer estimates) returns numeric language sql immutable as $$
  select round(wf.agreed_price(offer) - coalesce((sold ->> 'gst_amount')::numeric, 0) - coalesce((sold ->> 'tax_2_amount')::numeric, 0), 2)
  from wf.agreed_option(offer) sold
$$;

-- A draft is sent once its customer has it in any way.
create or replace function wf.follow_sending() returns trigger language plpgsql as $$
begin
  new.status := 'sent';
  return new;
end $$;
create or replace trigger follow_sending before update of sent_at on estimates for each row
  when (new.sent_at is not null and coalesce(new.status, 'draft') = 'draft') execute function wf.follow_sending();

-- A customer's answer holds for the price that they read. At another one it waits for their answer again; the paper goes on to
-- say what they answered before.
create or replace function wf.follow_price() returns trigger language plpgsql as $$
begin
  if wf.agreed_price(new) <> wf.agreed_price(old) or (old.chosen_option is not null and new.chosen_option is null) then
    new.status := 'sent';
    new.working_option := coalesce(new.chosen_option, new.working_option);
    new.chosen_option := null;
  end if;
  return new;
end $$;
create or replace trigger follow_price before update of options, amount on estimates for each row
  when (old.status in ('accepted', 'declined') and new.status = old.status) execute function wf.follow_price();

-- Makes a draft invoice of one option, or of what is left of it, less what was paid ahead. `p_invoice` is the page's own id of the invoice:
-- asked again after a lost answer, it is the same one. With `p_beyond` it asks for all of it, whatever was billed before.
drop function if exists convert_estimate(uuid, integer, uuid);
create or replace function convert_estimate(p_estimate uuid, p_option integer, p_invoice uuid, p_beyond boolean default false) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  held estimates := wf.hold_estimate(p_estimate);
  sold invoices;
  due numeric;
  ahead numeric;
  lines jsonb;
begin
  if not exists (select from billed_items where invoice_id = p_invoice and record = held.id) then
    if not p_beyond then perform wf.refuse_invoiced(held); end if;
    sold := jsonb_populate_record(null::invoices, wf.option_of(held, p_option));
    sold.amount := round(coalesce(sold.amount, 0), 2);
    update estimates set chosen_option = coalesce(p_option, 0) where id = held.id returning * into held;
    due := case when p_beyond then wf.agreed_net(held) else wf.due_of_estimate(held) end;
    ahead := case when p_beyond then 0 else (select a.ahead from wf.accounts(array[held.id]) a) end;
    if due <= 0 and wf.agreed_net(held) > 0 then perform wf.refuse_billed(held.id, 'This estimate'); end if;
    lines := wf.agreed_lines(held, format('Rest of estimate %s', held.number), due);
    if due < wf.agreed_net(held) then
      sold := jsonb_populate_record(null::invoices, wf.agreed_taxes(held) || jsonb_build_object('line_items', lines));
    elsif ahead > greatest(sold.amount, 0) then
      raise exception 'The deposits come to %, which is more than the % of this option. Correct or delete one of their invoices first.',
        wf.money(ahead, held.owner), wf.money(sold.amount, held.owner);
    end if;
    sold := jsonb_populate_record(sold, jsonb_build_object('id', p_invoice, 'owner', held.owner, 'number', null, 'status', null,
      'customer_id', held.customer_id, 'customer_name', held.customer_name, 'customer_email', held.customer_email,
      'job_id', coalesce(held.job_id, (select id from private.jobs where source_estimate_id = held.id order by created_at limit 1)),
      'issued_on', null, 'terms', held.terms, 'subject', held.subject, 'customer_notes', held.customer_notes,
      'terms_conditions', held.terms_conditions, 'share_token', null, 'sent_at', null));
    sold := wf.make_invoice(sold, ahead);
    perform wf.bill(sold, 'estimate', held.id, due, case when not p_beyond then held.id end, -sold.less_billed, lines);
  end if;
  return (select jsonb_build_object('id', id, 'number', number) from invoices where id = p_invoice);
end $$;

-- Bills a percentage of an estimate's total now. `p_invoice` as above.
create or replace function bill_estimate_deposit(p_estimate uuid, p_pct numeric, p_invoice uuid default gen_random_uuid()) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  held estimates := wf.hold_estimate(p_estimate);
  total constant numeric := wf.agreed_price(held);
  remaining constant numeric := wf.left_of_estimate(held);
  part numeric := round(total * p_pct / 100, 2);
  line constant text := format('Deposit — %s%% of estimate %s', trim_scale(p_pct), held.number);
  draft invoices;
begin
  if not exists (select from billed_items where invoice_id = p_invoice and record = held.id) then
    perform wf.refuse_invoiced(held);
    if total <= 0 then raise exception 'This estimate has no amount to bill a deposit on.'; end if;
    if remaining <= 0.005 then
      raise exception 'This estimate has been billed in full. Convert it to an invoice to close it.';
    end if;
    if not coalesce(p_pct <= 100 and part > 0, false) then raise exception 'Enter a percent between 1 and 100.'; end if;
    -- Two halves of an odd amount are a cent more than the whole.
    if part > remaining + 0.01 then
      raise exception 'That''s more than the % left on this estimate.', wf.money(remaining, held.owner);
    end if;
    part := least(part, remaining);
    -- The estimate's total holds the taxes already.
    draft := jsonb_populate_record(null::invoices, jsonb_build_object('id', p_invoice, 'owner', held.owner,
      'customer_id', held.customer_id, 'customer_name', held.customer_name, 'customer_email', held.customer_email, 'job_id', held.job_id,
      'terms', held.terms, 'subject', held.subject, 'sub_total', part, 'amount', part,
      'line_items', jsonb_build_array(jsonb_build_object('desc', line, 'rate', part, 'gst', false))));
    perform wf.bill(wf.make_invoice(draft), 'deposit', held.id, 0, held.id, part);
  end if;
  return (select jsonb_build_object('number', number, 'amount', amount, 'remaining', wf.left_of_estimate(held))
    from invoices where id = p_invoice);
end $$;

-- Hands the scope of one option to the crew of its job, without its prices. Whether the customer accepts it is theirs to say.
-- `p_order` is the page's own id of the work order, `p_job` the job of an estimate that names none yet.
drop function if exists estimate_to_work_order(uuid, integer, uuid);
create or replace function estimate_to_work_order(p_estimate uuid, p_option integer, p_order uuid, p_job uuid default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  held estimates := wf.hold_estimate(p_estimate);
  lines jsonb;
begin
  if exists (select from work_orders where id = p_order and source_estimate_id = held.id) then return; end if;
  if p_job is not null and not exists (select from private.jobs where id = p_job and employer = held.owner) then
    raise exception 'This job was deleted meanwhile. Choose another one.';
  end if;
  perform wf.refuse_invoiced(held);
  lines := wf.option_of(held, p_option) -> 'line_items';
  if jsonb_typeof(lines) is distinct from 'array' or lines = '[]' then lines := coalesce(held.line_items, '[]'); end if;
  insert into work_orders (id, employer, job_id, created_by, customer_id, customer_name, title, line_items, note, source_estimate_id)
  values (p_order, held.owner, coalesce(held.job_id, p_job), auth.uid(), held.customer_id, held.customer_name,
    coalesce(nullif(held.subject, ''), 'From estimate ' || coalesce(held.number, '')),
    (select coalesce(jsonb_agg(jsonb_build_object(
        'id', 'li_' || left(p_order::text, 8) || place,
        'description', coalesce(nullif(line ->> 'item', ''), nullif(line ->> 'desc', ''), line ->> 'description', ''),
        'qty', coalesce(nullif(line -> 'qty', 'null'), '1'), 'unit', coalesce(line ->> 'unit', ''),
        'kind', 'labor', 'rate', null, 'billed', false, 'invoice_id', null) order by place), '[]')
      from jsonb_array_elements(lines) with ordinality as l (line, place)),
    concat_ws(E'\n', 'Converted from estimate ' || coalesce(held.number, ''), nullif(held.customer_notes, '')),
    held.id);
  update estimates set working_option = p_option, job_id = coalesce(job_id, p_job) where id = held.id;
end $$;

-- Bills what is left of a priced change order, once, to the customer of its project: draws of the contract may hold a part of it, and older ones
-- that don't tell may reach so far into it. `p_invoice` and `p_beyond` as above.
drop function if exists bill_change_order(uuid, uuid);
create or replace function bill_change_order(p_change_order uuid, p_invoice uuid, p_beyond boolean default false) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  extra record;
  price numeric;
  line text;
  made invoices;
begin
  perform wf.hold_agreement(array[(select job_id from private.change_orders where id = p_change_order)]);
  select c.*, wf.due_of_extra(c) as due, j.customer_id as buyer, coalesce(b.name, j.customer_name, c.customer_name) as buyer_name into extra
  from private.change_orders c left join private.jobs j on j.id = c.job_id left join customers b on b.id = j.customer_id
  where c.id = p_change_order;
  if not found then raise exception 'This change order no longer exists. Reload the page.'; end if;
  perform wf.require(extra.employer, 'money');
  if not exists (select from invoices where id = p_invoice and owner = extra.employer) then
    price := round(case when p_beyond then extra.amount else extra.due end, 2);
    if price <= 0 and extra.amount > 0 then raise exception 'This change order has already been billed. Reload the page to see it.'; end if;
    if not coalesce(price > 0, false) then
      raise exception 'Add a price to this change order before you can bill it.';
    end if;
    line := 'Change order — ' || coalesce(nullif(extra.title, ''), 'Extra work');
    made := wf.make_invoice(jsonb_populate_record(null::invoices, jsonb_build_object('id', p_invoice, 'owner', extra.employer,
      'customer_id', extra.buyer, 'customer_name', extra.buyer_name, 'job_id', extra.job_id,
      'line_items', jsonb_build_array(jsonb_build_object('desc', line, 'rate', price)))));
    perform wf.bill(made, 'change_order', extra.id, price, case when not p_beyond then extra.id end);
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
    'deposit', round(wf.agreed_price(e) * deposit_pct / 100, 2), 'deposit_pct', deposit_pct, 'version', wf.version_of(e),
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
