-- Goods on their way to a job site or a customer. Pages never touch a delivery themselves: every step is here, for the office and for
-- the run's own driver. Stock leaves when the truck does, once.

-- The run, held for a step, if the caller may take it. Drivers keep their runs when they leave the roster and come back.
create or replace function wf.hold_delivery(run uuid, by_driver boolean default true) returns deliveries
language plpgsql security definer set search_path = public as $$
declare
  held deliveries;
begin
  select * into held from deliveries where id = run for no key update;
  if not (by_driver and exists (
    select from warehouse_staff s join wf.roster() me on me.employer = s.employer
    where s.id = held.driver_staff_id and s.user_id = any (wf.selves())))
  then perform wf.require(held.employer, 'work'); end if;
  return held;
end $$;

create or replace function wf.refuse_step(run deliveries) returns void language plpgsql as $$
begin
  raise exception 'This delivery is %. Reload to see where it stands.', replace(run.status, '_', ' ') using errcode = '42501';
end $$;

-- The line, if it can still change: its quantities are fixed once the truck has left. No line is no error; the page says so.
create or replace function wf.hold_delivery_item(item uuid, by_driver boolean default true) returns delivery_items
language plpgsql security definer set search_path = public as $$
declare
  run deliveries;
  held delivery_items;
begin
  select * into held from delivery_items where id = item;
  if held.id is null then return null; end if;
  run := wf.hold_delivery(held.delivery_id, by_driver);
  if run.status not in ('pending', 'picking', 'packed') then
    raise exception 'this delivery has left already.' using errcode = '42501';
  end if;
  select * into held from delivery_items where id = item;
  return held;
end $$;

-- A run as the pages show it.
create or replace function wf.run(d deliveries) returns jsonb language sql stable as $$
  select jsonb_build_object('id', d.id, 'ref', d.ref, 'status', d.status, 'dest_type', d.dest_type, 'job', j.name,
    'customer', coalesce(d.customer_name, c.name), 'address', d.address, 'dest_lat', d.dest_lat, 'dest_lng', d.dest_lng,
    'source', l.name, 'driver', s.name, 'proof_required', d.proof_required, 'notes', d.notes, 'dispatched_at', d.dispatched_at,
    'delivered_at', d.delivered_at, 'failed_reason', d.failed_reason, 'proof_note', d.proof_note, 'has_photo', d.proof_photo is not null,
    'has_signature', d.proof_signature is not null, 'items', (
      select coalesce(jsonb_agg(jsonb_build_object('id', i.id, 'material', m.name, 'qty', i.qty, 'picked_qty', i.picked_qty,
        'picked', i.qty > 0 and i.picked_qty >= i.qty, 'packed', i.packed, 'short_from_qty', i.short_from_qty,
        'short_reason', i.short_reason, 'barcode', m.barcode) order by i.line_no), '[]')
      from delivery_items i join private.materials m on m.id = i.material_id where i.delivery_id = d.id))
  from stock_locations l left join private.jobs j on j.id = d.job_id
    left join private.customers c on c.id = d.customer_id left join warehouse_staff s on s.id = d.driver_staff_id
  where l.id = d.source_location_id
$$;

-- The deliveries of a business, a portion at a time.
create or replace function list_deliveries(p_owner uuid, p_today date, p_asked jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.require(p_owner, 'read');
  return wf.portion($list$
    select id, created_at, ref, status as state, wf.run(d) as run, wf.words(ref, customer_name, address,
      (select name from private.jobs where id = job_id), (select name from private.customers where id = customer_id),
      (select name from warehouse_staff where id = driver_staff_id),
      (select string_agg(name, ' ') from delivery_items i join private.materials m on m.id = material_id where delivery_id = d.id)) as words
    from deliveries d where employer = $1
  $list$, '{created_at, ref}', '{id}', p_owner, p_today, p_asked);
end $$;

-- Those that the caller drives.
create or replace function driver_my_deliveries() returns jsonb language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(wf.run(d) order by d.created_at desc), '[]')
  from wf.roster() me join deliveries d on d.employer = me.employer join warehouse_staff s on s.id = d.driver_staff_id
  where me.id is not null and s.user_id = any (wf.selves()) and d.status <> 'cancelled'
$$;

create or replace function create_delivery(
  p_dest_type text, p_job uuid, p_customer_id uuid, p_customer_name text, p_dest_address text, p_source uuid, p_driver uuid, p_proof text,
  p_items jsonb, p_notes text, p_id uuid default gen_random_uuid()
) returns void language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  to_job constant boolean := p_dest_type = 'jobsite';
  typed constant text := nullif(trim(p_dest_address), '');
begin
  perform wf.require(business, 'work');
  perform wf.require_short(p_items, 500, 'A delivery can have at most %s items. Divide it up.');
  perform pg_advisory_xact_lock(hashtextextended('delivery ' || business, 0));
  if exists (select from deliveries where id = p_id and employer = business) then return; end if;
  if jsonb_array_length(coalesce(p_items, '[]')) = 0 then raise exception 'Add at least one item.' using errcode = '22023'; end if;
  if exists (
    select from jsonb_to_recordset(p_items) item (material uuid, qty numeric)
    where coalesce(qty, 0) <= 0 or not exists (select from private.materials where id = material and employer = business))
  then raise exception 'Every item needs a material of yours and a quantity.' using errcode = '22023'; end if;

  -- an address that the office typed is somewhere else than the job's own, and so is its place on the map
  insert into deliveries (id, employer, ref, dest_type, job_id, customer_id, customer_name, address, dest_lat, dest_lng, source_location_id,
    driver_staff_id, proof_required, notes)
  select p_id, business, 'D-' || lpad(n::text, greatest(4, length(n::text)), '0'), p_dest_type, case when to_job then p_job end,
    case when not to_job then p_customer_id end, case when not to_job then nullif(trim(p_customer_name), '') end,
    coalesce(typed, j.address), j.lat, j.lng, p_source, p_driver, p_proof, nullif(trim(p_notes), '')
  from (select 1 + coalesce(max(substring(ref from '\d{1,9}$')::integer), 0) as n from deliveries where employer = business) next
    left join private.jobs j on to_job and typed is null and j.id = p_job and j.employer = business;
  insert into delivery_items (delivery_id, material_id, line_no, qty)
  select p_id, (item ->> 'material')::uuid, place, (item ->> 'qty')::numeric
  from jsonb_array_elements(p_items) with ordinality given (item, place);
end $$;

-- Sent twice, a step is taken once.
create or replace function set_delivery_status(p_id uuid, p_status text) returns void
language plpgsql security definer set search_path = public as $$
declare
  run deliveries := wf.hold_delivery(p_id, p_status <> 'cancelled');
  item delivery_items;
begin
  if run.status = p_status then return; end if;
  if (run.status, p_status) not in (('pending', 'picking'), ('picking', 'packed'), ('packed', 'out_for_delivery'))
    and (p_status <> 'cancelled' or run.status in ('delivered', 'cancelled'))
  then perform wf.refuse_step(run); end if;
  if p_status = 'out_for_delivery' then
    if not exists (select from delivery_items where delivery_id = p_id and picked_qty > 0) then
      raise exception 'Nothing is picked yet.' using errcode = '42501';
    end if;
    for item in select * from delivery_items where delivery_id = p_id and picked_qty > 0 order by material_id loop
      perform wf.move_stock(item.material_id, run.source_location_id, -item.picked_qty, 'issue', run.job_id, 'Delivery ' || run.ref);
    end loop;
    run.dispatched_at := now();
  end if;
  update deliveries set status = p_status, dispatched_at = run.dispatched_at where id = p_id;
end $$;

create or replace function set_pick_count(p_item uuid, p_count numeric) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  item delivery_items := wf.hold_delivery_item(p_item, false);
begin
  if item.id is null then return false; end if;
  if not coalesce(p_count between 0 and item.qty, false) then
    raise exception 'the count must be between 0 and %.', trim_scale(item.qty) using errcode = '22023';
  end if;
  update delivery_items set picked_qty = p_count where id = p_item;
  return true;
end $$;

create or replace function pick_scan(p_item uuid, p_delta numeric) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  item delivery_items := wf.hold_delivery_item(p_item);
begin
  if item.id is null then return null; end if;
  update delivery_items set picked_qty = greatest(0, least(qty, picked_qty + sign(p_delta))) where id = p_item returning * into item;
  return jsonb_build_object('picked_qty', item.picked_qty, 'done', item.qty > 0 and item.picked_qty >= item.qty);
end $$;

create or replace function set_delivery_item(p_item uuid, p_picked boolean default null, p_packed boolean default null) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  item delivery_items := wf.hold_delivery_item(p_item);
begin
  if item.id is null then return false; end if;
  update delivery_items set packed = coalesce(p_packed, packed),
    picked_qty = case p_picked when true then qty when false then 0 else picked_qty end
  where id = p_item;
  return true;
end $$;

create or replace function ship_short(p_item uuid, p_reason text) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  item delivery_items := wf.hold_delivery_item(p_item, false);
begin
  if item.id is null then return false; end if;
  if nullif(trim(p_reason), '') is null then raise exception 'say why it ships short.' using errcode = '22023'; end if;
  if item.picked_qty <= 0 or item.picked_qty >= item.qty then
    raise exception 'only a line that is picked in part ships short.' using errcode = '22023';
  end if;
  update delivery_items set short_from_qty = coalesce(short_from_qty, qty), qty = picked_qty, short_reason = trim(p_reason), short_by = auth.uid()
  where id = p_item;
  return true;
end $$;

-- The picture and the signature travel as images in the call.
create or replace function mark_delivered(p_id uuid, p_photo text default null, p_signature text default null, p_note text default null)
returns void language plpgsql security definer set search_path = public as $$
declare
  run deliveries := wf.hold_delivery(p_id);
begin
  if run.status not in ('out_for_delivery', 'delivered') then perform wf.refuse_step(run); end if;
  if nullif(p_photo, '') !~ '^data:image/' or nullif(p_signature, '') !~ '^data:image/' then
    raise exception 'The picture could not be read. Take it again.' using errcode = '22023';
  end if;
  if run.status = 'delivered' then
    -- whoever was faster may have had less to show for it
    update deliveries set proof_photo = coalesce(proof_photo, nullif(p_photo, '')),
      proof_signature = coalesce(proof_signature, nullif(p_signature, '')), proof_note = coalesce(proof_note, nullif(trim(p_note), ''))
    where id = p_id;
    return;
  end if;
  if run.proof_required in ('photo', 'both') and nullif(p_photo, '') is null then
    raise exception 'This delivery needs a photo.' using errcode = '22023';
  end if;
  if run.proof_required in ('signature', 'both') and nullif(p_signature, '') is null then
    raise exception 'This delivery needs a signature.' using errcode = '22023';
  end if;
  update deliveries set status = 'delivered', delivered_at = now(), proof_photo = nullif(p_photo, ''),
    proof_signature = nullif(p_signature, ''), proof_note = nullif(trim(p_note), '')
  where id = p_id;
end $$;

-- The goods stay issued until the office records where they are.
create or replace function mark_delivery_failed(p_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  run deliveries := wf.hold_delivery(p_id);
begin
  if run.status = 'failed' then return; end if;
  if run.status <> 'out_for_delivery' then perform wf.refuse_step(run); end if;
  update deliveries set status = 'failed', delivered_at = now(), failed_reason = coalesce(nullif(trim(p_reason), ''), 'Failed') where id = p_id;
end $$;
