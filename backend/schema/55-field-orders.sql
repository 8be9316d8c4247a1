-- What the crew asks for on site, on its way through the office.

-- The crew member who asked for the materials says that they have come. An order of which something has yet to be taken into
-- stock or counted to its job stays open for the office. Told again after a lost answer, it stays as it is. `p_at`: when they came,
-- which a phone without signal tells later.
alter table purchase_orders add column if not exists site_received_at timestamptz;
drop function if exists worker_receive_material(uuid, text);
create or replace function worker_receive_material(p_po uuid, p_receipt text default null, p_at timestamptz default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  held purchase_orders;
begin
  select * into held from purchase_orders
  where id = p_po and employer = wf.crew_of() and created_by = any (wf.selves()) for update;
  if held.id is null then
    raise exception 'Only the person who asked for these materials can confirm their delivery.' using errcode = '42501';
  elsif held.site_received_at is not null then
    return;
  elsif held.status <> 'ordered' then
    raise exception 'This order isn''t on its way. Reload the list to see where it stands.' using errcode = '42501';
  end if;
  update purchase_orders set site_received_at = wf.done_at(p_at), received_at = wf.done_at(p_at), receipt_path = coalesce(p_receipt, receipt_path),
    status = case when exists (select from purchase_order_lines l where po_id = held.id and not wf.is_in(l)) then 'partial' else 'received' end
  where id = held.id;
end $$;

-- Bills lines of a work order, in one step with what it bills. `p_wo_lines` is the order's whole new list; those that it calls billed
-- and are on no invoice yet are those of `p_inv_items`. Lines that were billed before stay as they are: the table itself refuses
-- anything else. `p_version` says which lines the page had read. `p_invoice` is the draft's id from the page: sent again after a lost
-- answer, it is one, unless other lines are ticked by then.
create or replace function convert_workorder_to_invoice(
  p_wo_id uuid, p_owner uuid, p_customer text, p_customer_id uuid, p_subject text, p_job_id uuid, p_inv_items jsonb,
  p_subtotal numeric, p_wo_lines jsonb, p_status text, p_decided_by text,
  p_version integer default null, p_invoice uuid default gen_random_uuid()
) returns jsonb language plpgsql security definer set search_path = public as $$
declare
  held work_orders;
  ticked jsonb;
  made invoices;
begin
  perform wf.require(p_owner, 'money');
  select * into held from work_orders where id = p_wo_id and employer = p_owner for update;
  if held.id is null then raise exception 'This work order no longer exists. Go back to the list.'; end if;
  select * into made from invoices where id = p_invoice and owner = p_owner
    and jsonb_array_length(line_items) = jsonb_array_length(p_inv_items) and sub_total = round(p_subtotal, 2);
  if found then return jsonb_build_object('invoice_id', made.id, 'number', made.number, 'amount', made.amount); end if;
  if held.lines_version <> p_version or held.status = 'rejected' then
    raise exception 'This work order was changed meanwhile. Reopen it and try again.' using errcode = '42501';
  end if;

  made := wf.make_invoice(jsonb_populate_record(null::invoices, jsonb_build_object('id', p_invoice, 'owner', p_owner,
    'customer_id', p_customer_id, 'customer_name', p_customer, 'job_id', p_job_id, 'subject', p_subject,
    'line_items', (select jsonb_agg(line - 'tax') from jsonb_array_elements(p_inv_items) line))));
  select jsonb_agg(line) into ticked from jsonb_array_elements(p_wo_lines) line
  where (line ->> 'billed')::boolean and line ->> 'invoice_id' is null;
  update work_orders set decided_by_name = p_decided_by, decided_at = now(), line_items = (
    select coalesce(jsonb_agg(case when line ->> 'invoice_id' is null then line || '{"billed": false}' else line end order by place), '[]')
    from jsonb_array_elements(p_wo_lines) with ordinality l (line, place))
  where id = p_wo_id;
  insert into billed_items (invoice_id, owner, kind, record, line, amount)
  select made.id, made.owner, 'order_line', held.id, line ->> 'id',
    round(coalesce((line ->> 'qty')::numeric, 1) * coalesce((line ->> 'rate')::numeric, 0), 2)
  from jsonb_array_elements(ticked) line;
  return jsonb_build_object('invoice_id', made.id, 'number', made.number, 'amount', made.amount);
end $$;
