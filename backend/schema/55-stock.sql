-- How stock moves. A quantity, an average cost and the row that tells of it change together, here and nowhere else.

alter table stock_locations add column if not exists created_at timestamptz not null default clock_timestamp();
-- A material has one reorder level; it counts in every warehouse that keeps the material.
alter table stock_levels drop column if exists reorder_level;

-- Whether two words for what goods are counted in mean the same. Nothing written down is no other unit.
create or replace function wf.same_unit(one text, other text) returns boolean language sql immutable as $$
  select coalesce(count(distinct case
    when word in ('ea', 'each', 'pc', 'piece', 'unit', 'no', '#') then 'ea' when word in ('ft', 'foot', 'feet', '''') then 'ft'
    when word in ('m', 'metre', 'meter') then 'm' when word in ('in', 'inch', 'inche') then 'in' when word in ('bx', 'box', 'boxe') then 'box'
    else word end) < 2, true)
  from unnest(array[one, other]) given, lateral (select regexp_replace(lower(trim(given)), '(?<=..)s?\.?$', '') as word) plain
  where word <> ''
$$;

create or replace function wf.shelve(material uuid, place uuid, change numeric) returns void
language sql security definer set search_path = public as $$
  insert into stock_levels (employer, location_id, material_id, on_hand)
  select employer, id, shelve.material, shelve.change from stock_locations where id = shelve.place
  on conflict (location_id, material_id) do update set on_hand = stock_levels.on_hand + excluded.on_hand
$$;

-- One movement at a place, whoever causes it: the office, the crew, a receipt, a truck that leaves. Callers have asked for
-- the right. Goods that go to a job or come back from it carry their cost along. Sent twice under one id it counts once.
create or replace function wf.move_stock(
  material uuid, place uuid, change numeric, why text, job uuid default null, remark text default null, cost numeric default null,
  movement uuid default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  business uuid := (select employer from stock_locations where id = place);
  held private.materials;
  held_before numeric;
begin
  -- whoever comes second to a material waits for the first
  select * into held from private.materials where id = material and employer = business for update;
  if held.id is null then
    raise exception 'This material isn''t in your catalogue any more. Reload the page and try again.' using errcode = 'P0002';
  end if;
  if exists (select from stock_movements where id = movement and employer = business) then return; end if;
  if why = 'return' then
    -- what the job still has of it, off the shelf or straight from the supplier, went to it at this cost
    select sum(had * paid) / nullif(sum(had) filter (where paid is not null), 0) into cost from (
      select -delta as had, unit_cost as paid from stock_movements where job_id = job and material_id = material
      union all
      select confirmed_qty, confirmed_unit_cost from purchase_order_lines l join purchase_orders o on o.id = l.po_id
      where o.job_id = job and (l.material_id = material or lower(trim(l.name)) = lower(trim(held.name)))
        and wf.same_unit(l.unit, held.unit)) goods
    having sum(had) > 0;
  end if;

  perform wf.shelve(material, place, change);
  held_before := greatest(held.qty_on_hand, 0);
  update private.materials set
    qty_on_hand = qty_on_hand + change,
    avg_cost = case when why = 'receive' and cost is not null
      then round((held_before * coalesce(avg_cost, cost) + change * cost) / (held_before + change), 6)
      -- what came straight to a job has no cost yet on the shelf
      when why = 'return' then coalesce(avg_cost, cost) else avg_cost end
  where id = material;
  -- goods are often used before their receipt is booked: their job bears what they turn out to cost
  if why = 'receive' and cost is not null then
    update stock_movements set unit_cost = cost where material_id = material and unit_cost is null and job_id is not null;
  end if;
  insert into stock_movements (id, employer, material_id, location_id, delta, kind, job_id, note, unit_cost, created_by)
  values (coalesce(movement, gen_random_uuid()), business, material, place, change, why, job, nullif(trim(remark), ''),
    coalesce(cost, held.avg_cost), auth.uid());
end $$;

-- The office's own movements. The counted figure of "adjust" came from the page, the change is what it sends.
create or replace function stock_move(
  p_material uuid, p_location uuid, p_delta numeric, p_kind text, p_job uuid default null, p_note text default null,
  p_unit_cost numeric default null, p_id uuid default null
) returns void language plpgsql as $$
begin
  perform wf.require((select employer from stock_locations where id = p_location), 'work');
  if not coalesce(case p_kind when 'receive' then p_delta > 0 when 'issue' then p_delta < 0 when 'adjust' then p_delta <> 0 end, false) then
    raise exception 'Enter a quantity.' using errcode = '22023';
  end if;
  perform wf.move_stock(p_material, p_location, p_delta, p_kind, case p_kind when 'issue' then p_job end, p_note,
    case when p_kind = 'receive' and p_unit_cost > 0 then p_unit_cost end, p_id);
end $$;

create or replace function stock_return(
  p_material uuid, p_location uuid, p_job uuid, p_qty numeric, p_note text default null, p_id uuid default null
) returns void language plpgsql as $$
begin
  perform wf.require((select employer from stock_locations where id = p_location), 'work');
  if not coalesce(p_qty > 0, false) then raise exception 'Enter a quantity.' using errcode = '22023'; end if;
  if p_job is null then raise exception 'Pick the job the material is coming back from.' using errcode = '22023'; end if;
  perform wf.move_stock(p_material, p_location, p_qty, 'return', p_job, p_note, null, p_id);
end $$;

create or replace function stock_transfer(
  p_material uuid, p_from uuid, p_to uuid, p_qty numeric, p_note text default null, p_id uuid default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  origin stock_locations;
  there numeric;
begin
  select * into origin from stock_locations where id = p_from;
  perform wf.require(origin.employer, 'work');
  if p_from = p_to or not exists (select from stock_locations where id = p_to and employer = origin.employer) then
    raise exception 'Choose two different locations.' using errcode = '22023';
  end if;
  if not coalesce(p_qty > 0, false) then raise exception 'Enter a quantity.' using errcode = '22023'; end if;
  perform from private.materials where id = p_material and employer = origin.employer for update;
  if exists (select from stock_movements where id = p_id and employer = origin.employer) then return; end if;
  there := coalesce((select on_hand from stock_levels where material_id = p_material and location_id = p_from), 0);
  if there < p_qty then
    raise exception '% has only % of it.', origin.name, trim_scale(greatest(there, 0)) using errcode = '22023';
  end if;
  perform wf.shelve(p_material, p_from, -p_qty);
  perform wf.shelve(p_material, p_to, p_qty);
  insert into stock_movements (id, employer, material_id, location_id, to_location_id, delta, kind, note, created_by)
  values (coalesce(p_id, gen_random_uuid()), origin.employer, p_material, p_from, p_to, -p_qty, 'transfer', nullif(trim(p_note), ''),
    auth.uid());
end $$;

-- Every place with what lies there, the oldest place first. What a warehouse should keep and nobody ever had stands in the first.
-- Pages that show less ask for less: `p_only` names the one place whose goods they need ('first' for the first, which also
-- stands in for one that is gone), or 'short' for the goods that some place is short of, wherever they lie.
create or replace function stock_by_location(p_only text default null) returns json
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  main uuid := (select id from stock_locations where employer = business and kind = 'warehouse' order by created_at, name limit 1);
  place uuid;
begin
  perform wf.require(business, 'read');
  if p_only <> 'short' then
    select id into place from stock_locations where employer = business order by id::text = p_only desc, created_at, name limit 1;
  end if;
  return (
    with lines as (
      select location_id, material_id, on_hand from stock_levels
      where employer = business and (place is null or location_id = place)
      union all
      select main, m.id, 0 from private.materials m
      where m.employer = business and m.active and m.reorder_level > 0 and (place is null or main = place) and main is not null
        and not exists (select from stock_levels where material_id = m.id)),
    known as (
      select l.location_id, l.on_hand, m.id, m.name, m.category, r.level, coalesce(l.on_hand <= r.level, false) as low
      from lines l join stock_locations p on p.id = l.location_id join private.materials m on m.id = l.material_id
        cross join lateral (select case when p.kind = 'warehouse' and m.reorder_level > 0 then m.reorder_level end as level) r
      where m.active or l.on_hand <> 0),
    shelves as (
      select location_id, json_agg(json_build_object('material_id', id, 'material', name, 'category', category,
        'on_hand', on_hand, 'reorder_level', level, 'low', low) order by name) as lines
      from known where p_only is distinct from 'short' or id in (select id from known where low) group by location_id)
    select coalesce(json_agg(json_build_object('location_id', p.id, 'name', p.name, 'kind', p.kind,
      'lines', coalesce(s.lines, '[]')) order by p.created_at, p.name), '[]')
    from stock_locations p left join shelves s on s.location_id = p.id where p.employer = business);
end $$;

create or replace function create_stock_location(p_name text, p_kind text, p_job uuid default null) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  place uuid;
begin
  perform wf.require(business, 'work');
  if nullif(trim(p_name), '') is null then raise exception 'Enter a name.' using errcode = '22023'; end if;
  if p_job is not null and not exists (select from private.jobs where id = p_job and employer = business) then
    raise exception 'Choose one of your jobs.' using errcode = '22023';
  end if;
  -- two pages that open at once both ask for the first warehouse
  perform pg_advisory_xact_lock(hashtextextended('stock location ' || business, 0));
  select id into place from stock_locations
  where employer = business and kind = p_kind and lower(name) = lower(trim(p_name)) and coalesce(job_id = p_job, true) limit 1;
  if place is null then
    insert into stock_locations (employer, name, kind, job_id)
    values (business, trim(p_name), p_kind, case p_kind when 'jobsite' then p_job end) returning id into place;
  end if;
  return place;
end $$;

create or replace function inventory_valuation() returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'read');
  return jsonb_build_object('total_value',
    (select coalesce(round(sum(qty_on_hand * avg_cost), 2), 0) from private.materials where employer = business));
end $$;

create or replace function log_scan(p_barcode text, p_matched boolean) returns void
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'work');
  insert into scan_log (employer, barcode, matched, scanned_by) values (business, left(p_barcode, 200), p_matched, auth.uid());
end $$;

create or replace function lookup_global_sku(p_barcode text) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('barcode', barcode, 'name', name, 'category', category) from global_skus
  where barcode = trim(p_barcode) and wf.person() is not null
$$;

-- The caller's place in the warehouse crew. Who has two, under an older record and the login, goes on where the shift runs.
create or replace function wf.roster() returns warehouse_staff
language sql stable security definer set search_path = public as $$
  select s.* from warehouse_staff s join private.profiles p on p.id = wf.person() and p.employer = s.employer
  where s.active and s.user_id = any (wf.selves())
  order by exists (select from warehouse_shifts where staff_id = s.id and clock_out is null) desc, s.id limit 1
$$;

-- The warehouse crew's own movements, which change no cost. Phones without signal tell of them late, with the time of the scan.
drop function if exists wh_scan_move(uuid, uuid, numeric, text, uuid, text, uuid);
create or replace function wh_scan_move(
  p_material uuid, p_location uuid, p_delta numeric, p_kind text, p_job uuid default null, p_note text default null,
  p_id uuid default gen_random_uuid(), p_at timestamptz default null
) returns void language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from stock_locations where id = p_location and employer = (wf.roster()).employer) then
    raise exception 'You aren''t on this warehouse''s crew. Ask the office.' using errcode = '42501';
  end if;
  if not coalesce(case p_kind when 'receive' then p_delta > 0 when 'issue' then p_delta < 0 end, false) then
    raise exception 'Enter a quantity greater than zero.' using errcode = '22023';
  end if;
  perform wf.move_stock(p_material, p_location, p_delta, p_kind, case p_kind when 'issue' then p_job end, p_note, null, p_id);
  update stock_movements set created_at = wf.done_at(p_at) where id = p_id and created_by = auth.uid() and p_at is not null;
end $$;
