-- An order's way from the office to the shelf or the job. Ordering posts its cost once; receiving moves stock and notes how much
-- of a line is in, in one step, so that two people at two pallets add up.

-- Counts the changes of an order. Whoever writes it says which one they saw, so that neither two people in the office nor the crew
-- and the office write over each other.
create or replace function wf.count_order_change() returns trigger language plpgsql as $$
begin
  new.version := old.version + 1;
  return new;
end $$;

create or replace function next_po_number(p_employer uuid) returns text
language plpgsql security definer set search_path = public as $$
declare
  n integer;
begin
  perform wf.require(p_employer, 'work');
  insert into client_settings (client_id) values (p_employer) on conflict do nothing;
  -- numbers that came from elsewhere are passed over
  update client_settings set next_po_no = 1 + greatest(coalesce(next_po_no, 1), (
    select 1 + coalesce(max(substring(po_number from '\d{1,9}$')::integer), 0) from purchase_orders where employer = p_employer))
  where client_id = p_employer returning next_po_no - 1 into n;
  return 'PO-' || lpad(n::text, greatest(6, length(n::text)), '0');
end $$;

-- Writes the lines that receiving works on. An order without a job has goods for the shelf only; where a line of another order
-- goes may still be open.
create or replace function wf.write_order_lines(po purchase_orders, lines jsonb, otherwise text default null) returns void language sql as $$
  insert into purchase_order_lines (po_id, employer, item_no, material_id, name, unit, qty, unit_cost, fulfilment)
  select po.id, po.employer, coalesce((line ->> 'item_no')::integer, place), nullif(line ->> 'material_id', '')::uuid, line ->> 'name', nullif(line ->> 'unit', ''),
    coalesce((line ->> 'qty')::numeric, 0), coalesce((line ->> 'unit_cost')::numeric, (line ->> 'cost')::numeric, 0),
    case when po.job_id is null then 'stock' else coalesce(line ->> 'fulfilment', otherwise) end
  from jsonb_array_elements(coalesce(lines, '[]')) with ordinality given (line, place)
  where trim(line ->> 'name') <> '' order by place
$$;

create or replace function replace_po_lines(p_po uuid, p_lines jsonb) returns void language plpgsql as $$
declare
  po purchase_orders;
begin
  select * into po from purchase_orders where id = p_po for no key update;
  perform wf.require(po.employer, 'work');
  perform wf.require_short(p_lines, 500, 'An order can have at most %s lines. Divide it up.');
  if po.status <> 'draft' then raise exception 'This order was sent meanwhile, so its lines stand.' using errcode = '42501'; end if;
  delete from purchase_order_lines where po_id = p_po;
  perform wf.write_order_lines(po, p_lines);
end $$;

-- Whoever places an order posts its cost, without the right to money: once, and no more than what was ordered.
create policy "The office posts what its orders cost" on expenses for insert
  with check (client_id = any ((select wf.businesses('work'))::uuid[]) and not billable and exists (
    select from purchase_orders o where o.id = purchase_order_id and o.employer = client_id and o.status = 'ordered'
      and coalesce(o.amount, 0) = expenses.amount));

-- Orders what waits: a draft as it stands, or a request from the field as the office corrected it. It is ordered first and costed
-- second: books that are locked don't hold the goods back, and the answer says what kept the cost out of them.
create or replace function order_purchase(
  p_po uuid, p_items jsonb default null, p_vendor text default null, p_version integer default null
) returns jsonb language plpgsql as $$
declare
  po purchase_orders;
  kind text;
  posted uuid;
  refused text;
begin
  select * into po from purchase_orders where id = p_po for no key update;
  perform wf.require(po.employer, 'work');
  perform wf.require_short(p_items, 500, 'An order can have at most %s lines. Divide it up.');
  if po.status = 'rejected' then raise exception 'This request was rejected meanwhile.' using errcode = '42501'; end if;
  if po.status not in ('draft', 'pending_office') then raise exception 'Already ordered.' using errcode = '42501'; end if;
  if po.version <> p_version then
    raise exception 'Somebody changed this order meanwhile. Go back to the list and open it again.' using errcode = '42501';
  end if;
  kind := case po.status when 'draft' then 'Purchase order' else 'Material order' end;
  -- where the saving of a draft was interrupted, its lines are older than its items
  if po.status = 'draft' and po.items <> '[]' then delete from purchase_order_lines where po_id = p_po; end if;

  update purchase_orders set
    status = 'ordered',
    ordered_at = case po.status when 'draft' then now() end,
    items = coalesce(p_items, items),
    amount = case when p_items is null then amount else (
      select coalesce(round(sum((item ->> 'qty')::numeric * (item ->> 'cost')::numeric), 2), 0) from jsonb_array_elements(p_items) item) end,
    vendor = coalesce(nullif(trim(p_vendor), ''), vendor, kind),
    decided_by_name = coalesce((select full_name from profiles where id = auth.uid()), 'Office'),
    decided_at = now()
  where id = p_po returning * into po;
  if not exists (select from purchase_order_lines where po_id = p_po) then perform wf.write_order_lines(po, po.items, 'direct'); end if;

  begin
    insert into expenses (client_id, vendor, category, amount, job_id, spent_on, billable, purchase_order_id, note)
    values (po.employer, po.vendor, 'Materials', coalesce(po.amount, 0), po.job_id, (now() at time zone wf.zone(po.employer))::date, false,
      po.id, left(concat_ws(' — ', concat_ws(' ', kind, po.po_number), (
        select string_agg(case when (item ->> 'qty')::numeric <> 0
          then concat_ws(' ', trim_scale((item ->> 'qty')::numeric), item ->> 'unit') || '× ' else '' end || (item ->> 'name'), '; ' order by place)
        from jsonb_array_elements(po.items) with ordinality given (item, place))), 500))
    returning id into posted;
    update purchase_orders set expense_id = posted where id = p_po;
  exception when others then
    posted := null;
    refused := sqlerrm;
  end;
  return jsonb_build_object('vendor', po.vendor, 'amount', po.amount, 'expense_id', posted, 'refused', refused);
end $$;

-- How much of a line has arrived, and whether that is all. One that was ordered without a quantity is in as soon as anything came.
create or replace function wf.come(line purchase_order_lines) returns numeric language sql immutable as $$
  select case line.fulfilment when 'direct' then coalesce(line.confirmed_qty, 0) else line.qty_received end
$$;
create or replace function wf.is_in(line purchase_order_lines) returns boolean language sql immutable as $$
  select coalesce(case line.fulfilment when 'direct' then line.confirmed_at is not null
    when 'stock' then line.qty_received > 0 and line.qty_received >= line.qty end, false)
$$;

-- Where an order stands by what came of it; nothing as long as nothing did.
create or replace function wf.order_state(po uuid) returns text language sql stable as $$
  select case when bool_and(wf.is_in(l)) then 'received' when bool_or(wf.come(l) > 0) then 'partial' end
  from purchase_order_lines l where po_id = po
$$;

create or replace function refresh_po_status(p_po uuid) returns text language plpgsql security definer set search_path = public as $$
declare
  po purchase_orders;
  state text;
begin
  select * into po from purchase_orders where id = p_po for no key update;
  perform wf.require(po.employer, 'work');
  state := wf.order_state(p_po);
  if po.status not in ('ordered', 'partial', 'received') or state is null then return po.status; end if;
  update purchase_orders set status = state, received_at = coalesce(received_at, now()) where id = p_po;
  return state;
end $$;

-- Which items of an order are those of before, whatever they are called now. The office's page says by `was` at which place it read each, and
-- nothing of a new one. From others, an item at the same place with the same quantity or cost is the one that was there, renamed.
create or replace function wf.kept_items(before jsonb, items jsonb) returns table (place integer, other integer) language sql immutable as $$
  with given as (select item, at::integer from jsonb_array_elements(items) with ordinality given (item, at)),
  same as materialized (select * from wf.same_items(before, items) where not items @? '$[*].was')
  select (item ->> 'was')::integer, at from given where item ->> 'was' is not null
  union all
  select * from same
  union all
  select at, at from given, lateral (select before -> at - 1) there (old_item)
  where not items @? '$[*].was' and (item -> 'qty' = old_item -> 'qty' or item -> 'cost' = old_item -> 'cost')
    and at not in (select other from same) and at not in (select place from same)
$$;

-- What is changed on an order that was sent is what there is to receive. Goods that are in stay in, and so does the way they went.
create or replace function wf.follow_order() returns trigger language plpgsql security definer set search_path = public as $$
declare
  said constant jsonb := new.items;
  lines uuid[];
  places integer[];
  off uuid[];
begin
  new.items := coalesce((select jsonb_agg(item - 'was' order by at) from jsonb_array_elements(said) with ordinality given (item, at)), said);
  if old.status not in ('ordered', 'partial', 'received') or not exists (select from purchase_order_lines where po_id = new.id) then return new; end if;
  select coalesce(array_agg(l.id), '{}'), coalesce(array_agg(kept.other), '{}') into lines, places
  from purchase_order_lines l join wf.kept_items(old.items, said) kept on kept.place = item_no where po_id = new.id;
  -- What is in may be back on the order that it was taken off.
  off := array(select id from purchase_order_lines l where po_id = new.id and id <> all (lines) and (item_no is null or wf.come(l) > 0) order by l.place);
  select lines || coalesce(array_agg(off[back.place]), '{}'), places || coalesce(array_agg(back.other), '{}') into lines, places
  from wf.same_items((select jsonb_agg(to_jsonb(l) order by l.place) from purchase_order_lines l where id = any (off)),
    (select jsonb_agg(case when at = any (places) then '{}' else item end order by at) from jsonb_array_elements(said) with ordinality given (item, at))) back;
  delete from purchase_order_lines l where po_id = new.id and id <> all (lines) and wf.come(l) = 0;
  update purchase_order_lines l set item_no = null, qty = wf.come(l), confirmed_at = case when confirmed_qty > 0 then coalesce(confirmed_at, now()) end
  where po_id = new.id and id <> all (lines);
  -- Under another name they are what the catalogue calls so. Goods that it doesn't know go on to where the first of them are.
  update purchase_order_lines l set material_id = coalesce(
    (wf.material_of(jsonb_populate_record(l, jsonb_build_object('name', item ->> 'name', 'material_id', null)))).id,
    case when wf.come(l) > 0 then (wf.material_of(l)).id end)
  from unnest(lines, places) known (line, at), lateral (select new.items -> at - 1) given (item)
  where l.id = line and lower(trim(l.name)) <> lower(trim(item ->> 'name'));
  update purchase_order_lines l set item_no = at, name = item ->> 'name', unit = nullif(item ->> 'unit', ''), qty = ordered,
    unit_cost = coalesce((item ->> 'cost')::numeric, (item ->> 'unit_cost')::numeric, 0),
    fulfilment = case when wf.come(l) > 0 then fulfilment when new.job_id is null then 'stock' else coalesce(item ->> 'fulfilment', fulfilment) end,
    confirmed_at = case when qty = ordered then confirmed_at when confirmed_qty >= ordered then coalesce(confirmed_at, now()) end
  from unnest(lines, places) known (line, at), lateral (select new.items -> at - 1) given (item),
    lateral (select coalesce((item ->> 'qty')::numeric, 0)) wanted (ordered)
  where l.id = line;
  perform wf.write_order_lines(new, (select jsonb_agg(item || jsonb_build_object('item_no', at) order by at)
    from jsonb_array_elements(new.items) with ordinality given (item, at) where at <> all (places)));
  if new.status = old.status then new.status := coalesce(wf.order_state(new.id), new.status); end if;
  return new;
end $$;

-- Holds the order of a line, so that whoever comes second starts from what the first one left.
create or replace function wf.hold_order_line(line uuid) returns purchase_order_lines
language plpgsql security definer set search_path = public as $$
declare
  po purchase_orders;
  held purchase_order_lines;
begin
  select * into po from purchase_orders where id = (select po_id from purchase_order_lines where id = line) for no key update;
  if found then perform wf.require(po.employer, 'work'); end if;
  select * into held from purchase_order_lines where id = line;
  if held.id is null then
    raise exception 'This line was taken off the order meanwhile. Open the order again.' using errcode = 'P0002';
  end if;
  if po.status not in ('ordered', 'partial', 'received') then
    raise exception 'This order isn''t on its way. Reload the page to see where it stands.' using errcode = '42501';
  end if;
  return held;
end $$;

-- What the goods of a line are called on the shelf, where somebody keeps such goods already.
create or replace function wf.material_of(line purchase_order_lines) returns private.materials language sql stable as $$
  select m from private.materials m where employer = line.employer and active
    and (id = line.material_id or lower(trim(name)) = lower(trim(line.name)))
  order by id = line.material_id desc nulls last, name limit 1
$$;

-- What there is to receive. Where goods are bought in rolls and kept in feet, `kept_in` says so. An order from before it had lines gets them from its items; somebody decides then where they go.
create or replace function order_lines(p_po uuid) returns json
language plpgsql security definer set search_path = public as $$
declare
  po purchase_orders;
begin
  select * into po from purchase_orders where id = p_po for no key update;
  perform wf.require(po.employer, 'work');
  if not exists (select from purchase_order_lines where po_id = p_po) then
    perform wf.write_order_lines(po, (
      select jsonb_agg(item - 'fulfilment' order by place) from jsonb_array_elements(po.items) with ordinality given (item, place)));
  end if;
  return (
    select coalesce(json_agg(to_jsonb(l) || jsonb_build_object('kept_in', case when not wf.same_unit(l.unit, kept.unit) then kept.unit end)
      order by created_at, place), '[]')
    from purchase_order_lines l left join lateral wf.material_of(l) kept on true where po_id = p_po);
end $$;

create or replace function set_line_fulfilment(p_line uuid, p_fulfilment text) returns void
language plpgsql security definer set search_path = public as $$
declare
  line purchase_order_lines := wf.hold_order_line(p_line);
begin
  if line.fulfilment = p_fulfilment then return; end if;
  if wf.come(line) > 0 then
    raise exception 'Some of it is in already, so its way stands.' using errcode = '42501';
  end if;
  if p_fulfilment = 'direct' and (select job_id from purchase_orders where id = line.po_id) is null then
    raise exception 'This order has no job.' using errcode = '22023';
  end if;
  update purchase_order_lines set fulfilment = p_fulfilment where id = p_line;
end $$;

-- Whether a load of a line is in already, as `came` says. Corrected after its answer got lost, it doesn't come on top unseen.
create or replace function wf.is_known_load(came numeric, quantity numeric, line purchase_order_lines) returns boolean language plpgsql as $$
begin
  if came is null or came = quantity then return came is not null; end if;
  raise exception '% of “%” are in already, as you entered first. Receive only what came besides.', trim_scale(came), line.name
    using errcode = '42501';
end $$;

-- A supplier may send more than was ordered; two people who count the same goods may not. `seen` is how much was in when somebody
-- began to count.
create or replace function wf.require_load(line purchase_order_lines, quantity numeric, seen numeric) returns void language plpgsql as $$
begin
  if not coalesce(quantity > 0, false) then raise exception 'Enter a quantity.' using errcode = '22023'; end if;
  if line.qty > 0 and wf.come(line) + quantity > line.qty and wf.come(line) <> seen then
    raise exception 'Only % of “%” are still to come: the rest is in already.', trim_scale(line.qty - wf.come(line)), line.name
      using errcode = '42501';
  end if;
end $$;

-- Goods of a line go on the shelf. A name that the catalogue lacks becomes a material of its own; what is sold of a material
-- costs from now on what it cost on average. Answers the material. `p_id` is the movement's: sent again after a lost answer, it counts once.
-- `p_per_unit` is how much is in one, where they are kept in another unit than they were ordered in.
create or replace function receive_order_line(
  p_line uuid, p_location uuid, p_qty numeric, p_unit_cost numeric default null, p_id uuid default null, p_seen numeric default 0,
  p_per_unit numeric default null
) returns uuid language plpgsql security definer set search_path = public as $$
declare
  line purchase_order_lines := wf.hold_order_line(p_line);
  kept private.materials := wf.material_of(line);
  stocked uuid := kept.id;
  per numeric := 1;
begin
  if wf.is_known_load((select delta / coalesce(nullif(p_per_unit, 0), 1) from stock_movements where id = p_id and employer = line.employer),
    p_qty, line) then return line.material_id; end if;
  if line.fulfilment is distinct from 'stock' then raise exception 'This line doesn''t go into stock.' using errcode = '22023'; end if;
  if line.qty > 0 and wf.is_in(line) then raise exception 'All of “%” is in already.', line.name using errcode = '42501'; end if;
  perform wf.require_load(line, p_qty, p_seen);
  if not exists (select from stock_locations where id = p_location and employer = line.employer) then
    raise exception 'add a warehouse location first (Warehouse › Add location)' using errcode = '22023';
  end if;

  if not wf.same_unit(line.unit, kept.unit) then
    if not coalesce(p_per_unit > 0, false) then
      raise exception '“%” is kept in %. Enter how much of that is in one %.', kept.name, kept.unit, line.unit using errcode = '22023';
    end if;
    per := p_per_unit;
  end if;
  if stocked is null then
    insert into private.materials (employer, name, unit) values (line.employer, trim(line.name), line.unit) returning id into stocked;
  end if;
  perform wf.move_stock(stocked, p_location, p_qty * per, 'receive', null,
    trim(concat_ws(' ', 'PO', (select po_number from purchase_orders where id = line.po_id))),
    case when p_unit_cost > 0 then p_unit_cost / per end, p_id);
  update purchase_order_lines set qty_received = qty_received + p_qty, material_id = stocked where id = p_line;
  update items set cost_price = round(m.avg_cost, 2) from private.materials m
  where m.id = stocked and items.material_id = stocked and items.owner = line.employer and items.track_inventory and m.avg_cost is not null;
  perform refresh_po_status(line.po_id);
  return stocked;
end $$;

-- Goods of a line went straight to the order's job, which carries their cost from now on: all of them, or one load after another.
-- `p_id` and `p_seen` are as above.
create or replace function confirm_direct_line(
  p_line uuid, p_qty numeric, p_unit_cost numeric default null, p_id uuid default gen_random_uuid(), p_seen numeric default 0
) returns void language plpgsql security definer set search_path = public as $$
declare
  line purchase_order_lines := wf.hold_order_line(p_line);
  cost numeric := coalesce(nullif(p_unit_cost, 0), line.unit_cost);
begin
  if wf.is_known_load((select (load ->> 'qty')::numeric from jsonb_array_elements(line.arrivals) load where load ->> 'id' = p_id::text),
    p_qty, line) then return; end if;
  if line.fulfilment is distinct from 'direct' then raise exception 'This line doesn''t go to the job.' using errcode = '22023'; end if;
  if line.confirmed_at is not null then raise exception '“%” is confirmed already.', line.name using errcode = '42501'; end if;
  perform wf.require_load(line, p_qty, p_seen);
  update purchase_order_lines set
    arrivals = arrivals || jsonb_build_object('id', p_id, 'at', now(), 'qty', p_qty, 'cost', cost),
    confirmed_qty = wf.come(line) + p_qty,
    confirmed_unit_cost = (wf.come(line) * coalesce(confirmed_unit_cost, 0) + p_qty * cost) / (wf.come(line) + p_qty),
    confirmed_at = case when wf.come(line) + p_qty >= qty then now() end
  where id = p_line;
  perform refresh_po_status(line.po_id);
end $$;
