-- What the crew asks for on site, on its way through the office.

-- The crew member who asked for the materials says that they have come. An order of which something has yet to be taken into
-- stock or counted to its job stays open for the office. Told again after a lost answer, it stays as it is. `p_at`: when they came,
-- which a phone without signal tells later: their proof is kept, whatever the office has done with the order meanwhile.
create or replace function worker_receive_material(p_po uuid, p_receipt text default null, p_at timestamptz default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  held purchase_orders;
begin
  select * into held from purchase_orders
  where id = p_po and employer = wf.crew_of() and created_by = any (wf.selves()) for no key update;
  if held.id is null then
    raise exception 'Only the person who asked for these materials can confirm their delivery.' using errcode = '42501';
  elsif held.site_received_at is not null then
    return;
  elsif held.status in ('draft', 'pending_office') then
    raise exception 'This order isn''t on its way. Reload the list to see where it stands.' using errcode = '42501';
  end if;
  update purchase_orders set site_received_at = wf.done_at(p_at), received_at = coalesce(received_at, wf.done_at(p_at)), receipt_path = coalesce(p_receipt, receipt_path),
    status = case when status <> 'ordered' then status when exists (select from purchase_order_lines l where po_id = held.id and not wf.is_in(l)) then 'partial' else 'received' end
  where id = held.id;
end $$;

-- The estimate or the contract that a work order is a part of. What its customer has signed for on site comes on top, and the price of a visit
-- holds none. One whose estimate was deleted goes by itself.
create or replace function wf.work_of(ordered work_orders) returns uuid language sql stable security definer set search_path = public as $$
  select coalesce(
    (select id from estimates where id = ordered.source_estimate_id),
    (select work from billed_items where work = ordered.id limit 1),
    (select j.id from private.jobs j join wf.accounts(array[j.id]) on true
      where j.id = ordered.job_id and ordered.client_signed_at is null and agreed > 0 and not wf.is_one_visit(j)))
$$;

-- Bills lines of a work order, in one step with what it bills. `p_wo_lines` is the order's whole new list; those that it calls billed
-- and are on no invoice yet are those of `p_inv_items`. Lines that were billed before stay as they are: the table itself refuses
-- anything else. `p_version` says which lines the page had read. `p_invoice` is the draft's id from the page: sent again after a lost
-- answer, it is one, unless other lines are ticked by then.
-- An order that is part of an estimate or a contract asks for no more than is left of that. Any other is billed whole. `p_beyond` bills it on
-- top of everything.
create or replace function convert_workorder_to_invoice(
  p_wo_id uuid, p_owner uuid, p_customer text, p_customer_id uuid, p_subject text, p_job_id uuid, p_inv_items jsonb,
  p_subtotal numeric, p_wo_lines jsonb, p_status text, p_decided_by text,
  p_version integer default null, p_invoice uuid default gen_random_uuid(), p_beyond boolean default false
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  held work_orders;
  offer estimates;
  worth constant numeric := (select sum((line ->> 'amount')::numeric) from jsonb_array_elements(p_inv_items) line);
  work uuid;
  due numeric;
  ahead numeric := 0;
  over text; -- why not all of it is asked for
  ticked jsonb;
  lines jsonb;
  made invoices;
begin
  perform wf.require(p_owner, 'money');
  select * into held from work_orders where id = p_wo_id and employer = p_owner for update;
  if held.id is null then raise exception 'This work order no longer exists. Go back to the list.'; end if;
  select jsonb_agg(line order by place) into ticked from jsonb_array_elements(p_wo_lines) with ordinality l (line, place)
  where (line ->> 'billed')::boolean and line ->> 'invoice_id' is null
    and not exists (select from billed_items b where kind = 'order_line' and record = held.id and b.line = l.line ->> 'id' and stands);
  select * into made from invoices where id = p_invoice and owner = p_owner and (
    select (count(*), sum((line ->> 'amount')::numeric)) = (jsonb_array_length(p_inv_items), worth)
    from jsonb_array_elements(line_items) line where (line ->> 'rate')::numeric > 0);
  if found then return jsonb_build_object('invoice_id', made.id, 'number', made.number, 'amount', made.amount); end if;
  if held.lines_version <> p_version or held.status = 'rejected' or jsonb_array_length(p_inv_items) is distinct from jsonb_array_length(ticked) then
    raise exception 'This work order was changed meanwhile. Reopen it and try again.' using errcode = '42501';
  end if;

  perform wf.hold_agreement(array[held.source_estimate_id, held.job_id]);
  select jsonb_agg(line - 'tax') into lines from jsonb_array_elements(p_inv_items) line;
  if not p_beyond then
    work := wf.work_of(held);
    select a.ahead, case when billed > 0 then 'Billed before' else 'More than was agreed' end into ahead, over from wf.accounts(array[work]) a;
  end if;
  select * into offer from estimates where id = work;
  if offer.id is not null then
    due := wf.due_of_estimate(offer);
    if due <= 0 then perform wf.refuse_billed(offer.id, 'Estimate ' || offer.number); end if;
    select jsonb_agg(line || jsonb_build_object('gst', sold -> 'gst', 'pst', sold -> 'pst') order by place) into lines
    from jsonb_array_elements(lines) with ordinality l (line, place)
    -- The lines of the order are numbered as those of the estimate.
    cross join lateral (select ticked -> (place::integer - 1) ->> 'id' as id) own
    left join lateral (select wf.agreed_option(offer) -> 'line_items' -> (substr(id, 12)::integer - 1) as sold) s
      on id ~ '^li_[0-9a-f]{8}\d{1,3}$';
  elsif work = held.job_id then
    offer := (select wf.estimate_of(j) from private.jobs j where id = work);
    due := (select greatest(agreed - billed, 0) from wf.accounts(array[work]));
    if due <= 0 then perform wf.refuse_billed(work, 'This project'); end if;
  end if;
  if worth > due then
    lines := lines || coalesce((
      select wf.taxed_lines(over, due - worth, taxed.gst - a.gst - own.gst, taxed.pst - a.pst - own.pst)
      from wf.accounts(array[work]) a, wf.taxed_of(offer) taxed, lateral (
        select coalesce(sum(amount) filter (where line.gst), 0) as gst, coalesce(sum(amount) filter (where line.pst), 0) as pst
        from wf.taxes(p_owner, p_customer_id), jsonb_to_recordset(wf.invoice_lines(lines, charged, doubled))
          line (amount numeric, gst boolean, pst boolean)) own
      where a.work = offer.id or agreed = wf.agreed_net(offer)), jsonb_build_array(jsonb_build_object('desc', over, 'rate', due - worth)));
  end if;
  if work is null and not p_beyond and held.client_signed_at is null then
    select id into work from private.jobs j where id = held.job_id and not wf.is_one_visit(j) and wf.awaits_price(id);
  end if;
  made := wf.make_invoice(jsonb_populate_record(null::invoices,
    case when offer.id is not null then wf.agreed_taxes(offer) else '{}' end || jsonb_build_object('id', p_invoice, 'owner', p_owner,
      'customer_id', p_customer_id, 'customer_name', p_customer, 'job_id', p_job_id, 'subject', p_subject, 'line_items', lines)), ahead);
  -- Another version also where the lines are the same: a page that has read them before doesn't know that they are billed.
  update work_orders set decided_by_name = p_decided_by, decided_at = now(), line_items = p_wo_lines, lines_version = lines_version + 1
  where id = held.id;
  insert into billed_items (invoice_id, owner, kind, record, line, work, amount, ahead, gst, pst)
  select made.id, made.owner, 'order_line', held.id, line ->> 'id', work, counted, case when place = 1 then -made.less_billed else 0 end,
    case when (made.line_items -> (place::integer - 1) ->> 'gst')::boolean then counted else 0 end,
    case when (made.line_items -> (place::integer - 1) ->> 'pst')::boolean then counted else 0 end
  from (select line, place, price, least(price, greatest(coalesce(due, 'infinity') - sum(price) over (order by place) + price, 0)) as counted
    from jsonb_array_elements(ticked) with ordinality l (line, place), lateral (
    select round(coalesce((line ->> 'qty')::numeric, 1) * coalesce((line ->> 'rate')::numeric, 0), 2) as price) worth) own;
  return jsonb_build_object('invoice_id', made.id, 'number', made.number, 'amount', made.amount);
end $$;
