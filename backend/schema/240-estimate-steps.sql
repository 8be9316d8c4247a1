-- What becomes of an estimate in the office: deposits, the invoice, the crew's work order. Each step works on what is stored at that
-- moment, so that two open pages never bill the same work twice.

-- Holds an estimate until the step is done. The caller must be one who keeps the books of its business.
create or replace function wf.hold_estimate(estimate uuid) returns estimates
language plpgsql security definer set search_path = public as $$
declare
  held estimates;
begin
  perform wf.hold(array[estimate]);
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

-- The option that the office goes on with, as its page has `seen` it; an estimate from before there were options is one by itself. What the
-- customer has chosen holds.
create or replace function wf.option_of(held estimates, option integer, seen jsonb) returns jsonb language plpgsql as $$
declare
  offered constant integer := case jsonb_typeof(held.options) when 'array' then jsonb_array_length(held.options) else 0 end;
begin
  if offered = 0 then return to_jsonb(held); end if;
  if not coalesce(option >= 0 and option < offered, false) or held.options -> option <> seen then
    raise exception 'The options of this estimate have changed meanwhile. Reload the page, then try again.';
  end if;
  if held.chosen_option <> option and held.chosen_option < offered then
    raise exception 'The customer has chosen another option meanwhile. Reload the page, then try again.';
  end if;
  return held.options -> option;
end $$;

-- A draft is sent once its customer has it in any way.
create or replace function wf.follow_sending() returns trigger language plpgsql as $$
begin
  new.status := 'sent';
  return new;
end $$;

-- Makes the invoice that leaves nothing of an estimate, less what was paid ahead. What was asked for by that is taken off the days of its plan.
create or replace function wf.bill_estimate(held estimates, invoice uuid) returns invoices
language plpgsql security definer set search_path = public as $$
declare
  rest record;
  part invoices := wf.sold(held);
  ahead constant numeric := wf.paid_ahead(array[held.id]);
begin
  select * into rest from wf.left_of(held);
  if exists (select from billed_items where estimate = held.id and kind <> 'deposit' and stands) then
    part := wf.part_of(held, jsonb_build_object('desc', format('Rest of estimate %s', held.number)), rest.net, wf.agreed_net(held));
  elsif ahead > greatest(part.amount, 0) then
    raise exception 'The deposits come to %, which is more than the % of this option. Correct or delete one of their invoices first.',
      wf.money(ahead, held.owner), wf.money(part.amount, held.owner);
  end if;
  part := wf.make_invoice(jsonb_populate_record(part, jsonb_build_object('id', invoice, 'owner', held.owner, 'customer_id', held.customer_id,
    'customer_name', held.customer_name, 'customer_email', held.customer_email,
    'job_id', coalesce(held.job_id, (select id from private.jobs where source_estimate_id = held.id order by created_at limit 1)),
    'terms', held.terms, 'subject', held.subject, 'customer_notes', held.customer_notes, 'terms_conditions', held.terms_conditions)), ahead);
  perform wf.take_off(part, array[held.id]);
  perform wf.bill(part, 'estimate', held.id, rest.net, held.id, rest.gst, rest.pst, rest.net + rest.gst + rest.pst);
  return part;
end $$;

-- The invoice of one option, which the page has `p_seen` so. `p_invoice` is the page's own id of it: asked again after a lost answer, it is the same one.
create or replace function convert_estimate(p_estimate uuid, p_option integer, p_invoice uuid, p_seen jsonb default null) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  held estimates := wf.hold_estimate(p_estimate);
begin
  if not exists (select from billed_items where invoice_id = p_invoice and record = held.id) then
    perform wf.refuse_invoiced(held);
    perform wf.option_of(held, p_option, p_seen);
    -- A choice that is gone from the options is none.
    update estimates set working_option = coalesce(p_option, 0), chosen_option = case chosen_option when coalesce(p_option, 0) then chosen_option end
    where id = held.id returning * into held;
    -- A part of a dearer option may have billed all of this one.
    if wf.is_billed(held) then held.status := 'invoiced'; end if;
    perform wf.refuse_invoiced(held);
    perform wf.bill_estimate(held, p_invoice);
  end if;
  return (select jsonb_build_object('id', id, 'number', number) from invoices where id = p_invoice);
end $$;

-- Bills a percentage of an estimate's total now. `p_invoice` as above. What leaves nothing is the estimate's own invoice, which names its taxes,
-- unless a project of the same customer is there to take it off. Nothing `remaining` is told of that.
create or replace function bill_estimate_deposit(p_estimate uuid, p_pct numeric, p_invoice uuid default gen_random_uuid(), p_shown numeric default null)
returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  held estimates := wf.hold_estimate(p_estimate);
  total constant numeric := wf.agreed_price(held);
  remaining constant numeric := wf.total_left(held);
  part numeric := round(total * p_pct / 100, 2);
  line constant text := format('Deposit — %s%% of estimate %s', trim_scale(p_pct), held.number);
  draft invoices;
begin
  if not exists (select from billed_items where invoice_id = p_invoice and record = held.id) then
    perform wf.refuse_invoiced(held);
    if total <= 0 then raise exception 'This estimate has no amount to bill a deposit on.'; end if;
    perform wf.require_shown(p_shown, total, held.owner);
    if remaining <= 0.005 then
      raise exception 'This estimate has been billed in full. Convert it to an invoice to close it.';
    end if;
    if not coalesce(p_pct <= 100 and part > 0, false) then raise exception 'Enter a percent between 1 and 100.'; end if;
    -- Two halves of an odd amount are a cent more than the whole.
    if part > remaining + 0.01 then
      raise exception 'That''s more than the % left on this estimate.', wf.money(remaining, held.owner);
    end if;
    if part >= remaining and not exists (
      select from private.jobs j where id = held.job_id and customer_id = held.customer_id and not began_as_visit and wf.due_of_all(j) > 0)
    then
      perform wf.bill_estimate(held, p_invoice);
    else
      part := least(part, remaining);
      -- The estimate's total holds the taxes already.
      draft := jsonb_populate_record(null::invoices, jsonb_build_object('id', p_invoice, 'owner', held.owner,
        'customer_id', held.customer_id, 'customer_name', held.customer_name, 'customer_email', held.customer_email, 'job_id', held.job_id,
        'terms', held.terms, 'subject', held.subject, 'sub_total', part, 'amount', part,
        'line_items', jsonb_build_array(jsonb_build_object('desc', line, 'rate', part, 'gst', false, 'bills', held.id))));
      perform wf.bill(wf.make_invoice(draft), 'deposit', held.id, 0, held.id, ahead => part);
    end if;
  end if;
  return (select jsonb_build_object('number', i.number, 'amount', i.amount, 'remaining', case when e.status <> 'invoiced' then wf.total_left(e) end)
    from invoices i, estimates e where i.id = p_invoice and e.id = held.id);
end $$;

-- Hands the scope of one option to the crew of its job, without its prices. Whether the customer accepts it is theirs to say.
-- `p_order` is the page's own id of the work order, `p_job` the job of an estimate that names none yet, `p_seen` as above.
create or replace function estimate_to_work_order(p_estimate uuid, p_option integer, p_order uuid, p_job uuid default null, p_seen jsonb default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  held estimates := wf.hold_estimate(p_estimate);
  option jsonb;
  lines jsonb;
begin
  if exists (select from work_orders where id = p_order and source_estimate_id = held.id) then return; end if;
  if p_job is not null and not exists (select from private.jobs where id = p_job and employer = held.owner) then
    raise exception 'This job was deleted meanwhile. Choose another one.';
  end if;
  perform wf.refuse_invoiced(held);
  option := wf.option_of(held, p_option, p_seen);
  lines := option -> 'line_items';
  if jsonb_typeof(lines) is distinct from 'array' or lines = '[]' then lines := coalesce(held.line_items, '[]'); end if;
  lines := (select coalesce(jsonb_agg(jsonb_build_object('id', 'li_' || left(p_order::text, 8) || place, 'description', wf.line_name(line),
      'qty', coalesce(nullif(line -> 'qty', 'null'), '1'), 'unit', coalesce(line ->> 'unit', ''), 'kind', 'labor', 'rate', line -> 'rate') order by place), '[]')
    from jsonb_array_elements(lines) with ordinality l (line, place));
  insert into work_orders (id, employer, job_id, created_by, customer_id, customer_name, title, line_items, made_from, note, source_estimate_id)
  values (p_order, held.owner, coalesce(held.job_id, p_job), auth.uid(), held.customer_id, held.customer_name,
    coalesce(nullif(held.subject, ''), 'From estimate ' || coalesce(held.number, '')),
    (select coalesce(jsonb_agg(line || '{"rate": null}' order by place), '[]') from jsonb_array_elements(lines) with ordinality l (line, place)),
    jsonb_build_object('label', option -> 'label', 'lines', lines),
    concat_ws(E'\n', 'Converted from estimate ' || coalesce(held.number, ''), nullif(held.customer_notes, '')),
    held.id);
  update estimates set working_option = p_option, job_id = coalesce(job_id, p_job) where id = held.id;
end $$;

-- Bills what of a priced change order is on no invoice yet, to the customer of its project. `p_invoice` as above.
create or replace function bill_change_order(p_change_order uuid, p_invoice uuid, p_shown numeric default null) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  extra record;
  due numeric;
begin
  perform wf.hold(array[(select job_id from private.change_orders where id = p_change_order)]);
  select c.*, j.customer_id as buyer, coalesce(b.name, j.customer_name, c.customer_name) as buyer_name into extra
  from private.change_orders c left join private.jobs j on j.id = c.job_id left join customers b on b.id = j.customer_id
  where c.id = p_change_order;
  if not found then raise exception 'This change order no longer exists. Reload the page.'; end if;
  perform wf.require(extra.employer, 'money');
  if not exists (select from invoices where id = p_invoice and owner = extra.employer) then
    if not coalesce(extra.amount > 0, false) then raise exception 'Add a price to this change order before you can bill it.'; end if;
    due := wf.left_of_extra(extra.id);
    if due <= 0 then
      raise exception 'This change order has already been billed on invoice %. Reload the page to see it.', (
        select number from billed_items join invoices i on i.id = invoice_id where record = extra.id and stands order by i.created_at desc limit 1);
    end if;
    perform wf.require_shown(p_shown, due, extra.employer);
    perform wf.bill(wf.make_invoice(jsonb_populate_record(null::invoices, jsonb_build_object('id', p_invoice, 'owner', extra.employer,
      'customer_id', extra.buyer, 'customer_name', extra.buyer_name, 'job_id', extra.job_id, 'line_items', jsonb_build_array(jsonb_build_object(
        'desc', 'Change order — ' || coalesce(nullif(extra.title, ''), 'Extra work'), 'rate', due, 'bills', extra.id))))), 'change_order', extra.id, due);
  end if;
  return (select jsonb_build_object('number', number) from invoices where id = p_invoice);
end $$;

revoke execute on function wf.hold_estimate, wf.refuse_invoiced, wf.option_of, wf.bill_estimate from public, anon, authenticated;
