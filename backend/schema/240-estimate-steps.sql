-- What becomes of an estimate in the office: deposits, the invoice, the crew's work order. Each step works on what is stored at that
-- moment, so that two open pages never bill the same work twice.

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
      coalesce(' to invoice ' || (select number from invoices where id = told.converted_invoice(held)), '');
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
create or replace function wf.agreed_option(offer estimates) returns jsonb language plpgsql immutable as $$
begin
  return coalesce(offer.options -> coalesce(offer.chosen_option, offer.working_option), to_jsonb(offer));
end $$;
create or replace function wf.agreed_price(offer estimates) returns numeric language sql immutable as $$
  select round(coalesce(wf.price_of(offer, coalesce(offer.chosen_option, offer.working_option)), 0), 2)
$$;
create or replace function wf.agreed_net(offer estimates) returns numeric language plpgsql immutable as $$
declare
  sold constant jsonb := wf.agreed_option(offer);
begin
  return round(wf.agreed_price(offer) - coalesce((sold ->> 'gst_amount')::numeric, 0) - coalesce((sold ->> 'tax_2_amount')::numeric, 0), 2);
end $$;

-- A draft is sent once its customer has it in any way.
create or replace function wf.follow_sending() returns trigger language plpgsql as $$
begin
  new.status := 'sent';
  return new;
end $$;

-- Makes a draft invoice of one option, or of what is left of it, less what was paid ahead. `p_invoice` is the page's own id of the invoice:
-- asked again after a lost answer, it is the same one. With `p_beyond` it asks for all of it, whatever was billed before.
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
    -- A choice that is gone from the options is none.
    update estimates set working_option = coalesce(p_option, 0), chosen_option = case chosen_option when coalesce(p_option, 0) then chosen_option end
    where id = held.id returning * into held;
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
        'kind', 'labor', 'rate', null) order by place), '[]')
      from jsonb_array_elements(lines) with ordinality as l (line, place)),
    concat_ws(E'\n', 'Converted from estimate ' || coalesce(held.number, ''), nullif(held.customer_notes, '')),
    held.id);
  update estimates set working_option = p_option, job_id = coalesce(job_id, p_job) where id = held.id;
end $$;

-- Bills what is left of a priced change order, once, to the customer of its project: draws of the contract may hold a part of it.
-- `p_invoice` and `p_beyond` as above.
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
