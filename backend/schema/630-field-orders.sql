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

-- What the lines of `draft` ask for by the terms of an estimate, of which they are those that are `quoted` there: no more than is left of it (`own`), and on top
-- what the office has raised or added.
create or replace function wf.ask_by_estimate(draft invoices, offer estimates, quoted jsonb[], out asked invoices, out own invoices)
language plpgsql stable security definer set search_path = public as $$
declare
  sold constant invoices := wf.sold(offer);
  tax constant record := wf.taxes(draft.owner, draft.customer_id);
  rest constant record := wf.left_of(offer);
  whole record;
  part record;
begin
  select sum(amount) filter (where gst) as gst, sum(amount) filter (where pst) as pst into whole
  from jsonb_to_recordset(sold.line_items) line (amount numeric, gst boolean, pst boolean);
  select jsonb_agg(line - 'tax' || jsonb_build_object('gst', gst, 'pst', pst) order by place) as lines, sum(worth) as worth,
    sum(worth) filter (where gst) as gst, sum(worth) filter (where pst) as pst, round(sum(amount - worth), 2) as more,
    coalesce(sum((amount - worth) * gst_pct) filter (where gst), 0) as more_gst, coalesce(sum((amount - worth) * pst_pct) filter (where pst), 0) as more_pst
  into part from (
    select place, line, amount, case when amount < round(agreed, 2) then amount else agreed end as worth,
      coalesce((known ->> 'gst')::boolean, tax.charged) as gst, coalesce((known ->> 'pst')::boolean, tax.doubled) as pst,
      case when known is null then tax.gst else sold.gst_pct end as gst_pct, case when known is null then tax.pst else sold.tax_2_pct end as pst_pct
    from jsonb_array_elements(draft.line_items) with ordinality l (line, place) cross join lateral (select quoted[place] as known) its
      cross join lateral (select (line ->> 'amount')::numeric as amount, coalesce((known ->> 'amount')::numeric, 0) as agreed) sums) each;

  asked := draft;
  asked.line_items := part.lines;
  asked.discount_amount := round(sold.discount_amount * part.worth / nullif(sold.sub_total, 0), 2);
  asked.shipping := round(sold.shipping * part.worth / nullif(sold.sub_total, 0), 2);
  asked.adjustment := round(sold.adjustment * part.worth / nullif(sold.sub_total, 0), 2);
  own.sub_total := round(part.worth, 2) - coalesce(asked.discount_amount - asked.shipping - asked.adjustment, 0);
  own.gst_amount := coalesce(round(sold.gst_amount * part.gst / nullif(whole.gst, 0), 2), 0);
  own.tax_2_amount := coalesce(round(sold.tax_2_amount * part.pst / nullif(whole.pst, 0), 2), 0);
  if own.sub_total >= rest.net then
    if own.sub_total > rest.net then
      asked.line_items := asked.line_items || jsonb_build_object('desc', 'Billed before', 'rate', rest.net - own.sub_total, 'gst', rest.gst > 0, 'pst', rest.pst > 0);
    end if;
    own.sub_total := rest.net;
    own.gst_amount := rest.gst;
    own.tax_2_amount := rest.pst;
  end if;
  asked.gst_pct := sold.gst_pct;
  asked.gst_amount := own.gst_amount + round(part.more_gst / 100, 2);
  asked.tax_name := sold.tax_name;
  asked.tax_2_pct := sold.tax_2_pct;
  asked.tax_2_amount := own.tax_2_amount + round(part.more_pst / 100, 2);
  asked.tax_2_name := sold.tax_2_name;
  asked.sub_total := own.sub_total + part.more + coalesce(asked.discount_amount - asked.shipping - asked.adjustment, 0);
  asked.amount := own.sub_total + part.more + asked.gst_amount + asked.tax_2_amount;
end $$;

-- Bills lines of a work order, in one step with what it bills. `p_wo_lines` is the order's whole new list; those that it calls billed
-- and are on no invoice yet are those of `p_inv_items`. Lines that were billed before stay as they are: the table itself refuses
-- anything else. `p_version` says which lines the page had read. `p_invoice` is the draft's id from the page: sent again after a lost
-- answer, it is one, unless other lines are ticked by then. An order from the field is asked for whole.
create or replace function convert_workorder_to_invoice(
  p_wo_id uuid, p_owner uuid, p_customer text, p_customer_id uuid, p_subject text, p_job_id uuid, p_inv_items jsonb,
  p_subtotal numeric, p_wo_lines jsonb, p_status text, p_decided_by text,
  p_version integer default null, p_invoice uuid default gen_random_uuid()
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  worth constant numeric := (select sum((line ->> 'amount')::numeric) from jsonb_array_elements(p_inv_items) line);
  shifts constant uuid[] := array(select (jsonb_path_query(p_wo_lines, '$[*].shifts[*]') #>> '{}')::uuid);
  draft invoices := jsonb_populate_record(null::invoices, jsonb_build_object('id', p_invoice, 'owner', p_owner, 'customer_id', p_customer_id,
    'customer_name', p_customer, 'job_id', p_job_id, 'subject', p_subject, 'line_items', p_inv_items));
  held work_orders;
  offer estimates;
  part record;
  counted invoices; -- to the estimate
  ticked jsonb;
  made invoices;
begin
  perform wf.require(p_owner, 'money');
  perform from time_entries where id = any (shifts) order by id for update;
  perform wf.hold(array(select source_estimate_id from work_orders where id = p_wo_id and employer = p_owner));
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

  offer := wf.estimate(held.source_estimate_id);
  if offer.id is not null then
    part := wf.ask_by_estimate(draft, offer, array(
      select quoted -> (line ->> 'id') from wf.quoted(held, offer) quoted, jsonb_array_elements(ticked) with ordinality l (line, place) order by place));
    draft := part.asked;
    counted := part.own;
    if draft.amount = 0 and (wf.left_of(offer)).net = 0 then
      raise exception 'Estimate % is billed in full, on invoice % last. Reload the page to see it.', offer.number,
        (select number from invoices where id = wf.latest_invoice(offer.id));
    end if;
  end if;
  made := wf.make_invoice(draft, wf.paid_ahead(array[offer.id]));
  perform wf.take_off(made, array[offer.id]);
  -- Another version also where the lines are the same: a page that has read them before doesn't know that they are billed. Whoever is billed
  -- under the order's name is its customer from now on, whatever the rest is billed under.
  update work_orders set decided_by_name = p_decided_by, decided_at = now(), line_items = p_wo_lines, lines_version = lines_version + 1,
    customer_id = case when customer_name = p_customer then coalesce(customer_id, p_customer_id) else customer_id end
  where id = held.id;
  -- What they are worth together stands at the first.
  insert into billed_items (invoice_id, owner, kind, record, line, estimate, amount, gst, pst)
  select made.id, made.owner, 'order_line', held.id, line ->> 'id', offer.id, case place when 1 then coalesce(counted.sub_total, wf.net_of(made)) else 0 end,
    case place when 1 then coalesce(counted.gst_amount, 0) else 0 end, case place when 1 then coalesce(counted.tax_2_amount, 0) else 0 end
  from jsonb_array_elements(ticked) with ordinality l (line, place);
  -- The hours that it took over from the clock are billed with it.
  perform wf.bill(made, 'shift', t.id, 0) from time_entries t
  where id = any (array(select (jsonb_path_query(ticked, '$[*].shifts[*]') #>> '{}')::uuid)) and employer = p_owner and not wf.is_billed('shift', t.id);
  return jsonb_build_object('invoice_id', made.id, 'number', made.number, 'amount', made.amount);
end $$;
