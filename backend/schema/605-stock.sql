-- How stock moves. A quantity, an average cost and the row that tells of it change together, here and nowhere else.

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

-- What may happen to stock at a place: which way it goes, 0 for either, and whether a job takes part in it.
create or replace view wf.stock_kinds as
  select * from (values ('receive', 1, false), ('issue', -1, true), ('return', 1, true), ('adjust', 0, false)) known (kind, way, by_job);

-- The cost that a movement put on its job, or took off it.
create or replace function wf.cost_of(movement stock_movements) returns numeric language sql immutable as $$
  select round(-movement.delta * coalesce(movement.unit_cost, 0), 2)
$$;

-- Goods can be taken although the books know of none at a place: somebody has them in hand, and a receipt or a count is missing. What the
-- office moves or writes off has to be there.
create or replace function wf.require_shelved(material uuid, place uuid, quantity numeric, remedy text default '') returns void
language plpgsql stable as $$
declare
  there numeric := coalesce((select on_hand from stock_levels l where l.material_id = material and l.location_id = place), 0);
begin
  if there < quantity then
    raise exception '% has only % of it.%', (select name from stock_locations where id = place), trim_scale(greatest(there, 0)), remedy
      using errcode = '22023';
  end if;
end $$;

-- What a job still has of some goods, off the shelf or straight from the supplier, and at which cost it went there.
create or replace function wf.left_on_job(job uuid, held private.materials, out had numeric, out cost numeric)
language sql stable set search_path = public as $$
  with goods as (
    select created_at as at, -delta as went, round(-delta * coalesce(unit_cost, held.avg_cost), 2) as cost from stock_movements
    where job_id = job and material_id = held.id
    union all
    select at, load.qty, round(load.qty * cost, 2) from purchase_orders o join purchase_order_lines l on l.po_id = o.id, wf.arrivals(l) load
    where o.job_id = job and (l.material_id = held.id or lower(trim(l.name)) = lower(trim(held.name))) and wf.same_unit(l.unit, held.unit))
  -- where more went back than there was, it begins anew from nothing
  select sum(went) - least(min(so_far), 0), sum(cost)
  from (select *, sum(went) over (order by at, went desc) as so_far from goods) each
$$;

-- At what goods of a job go back on the shelf. What it never had takes nothing off it. No answer: nobody knows their cost yet.
create or replace function wf.cost_back(job uuid, held private.materials, quantity numeric) returns numeric
language sql stable set search_path = public as $$
  select case when had > 0 then round(cost * least(quantity / had, 1), 2) else 0 end from wf.left_on_job(job, held)
$$;

-- Goods that left before their receipt was booked cost what they turn out to cost. Whoever took them since the shelf was empty, and still
-- has them, bears the difference, each by how much that is. `back` is the job that gives some of them back just now.
create or replace function wf.settle_missing(material uuid, difference numeric, back uuid, quantity numeric) returns void language sql as $$
  with moved as (
    select id, job_id, delta, created_at, sum(delta) over (order by created_at, id) as left_over from stock_movements
    where material_id = settle_missing.material and to_location_id is null),
  taken as (
    select (array_agg(id order by created_at desc) filter (where delta < 0))[1] as id, -sum(delta) as took,
      -sum(delta) - case when job_id = back then quantity else 0 end as has
    from moved where created_at > coalesce((select max(created_at) from moved where left_over >= 0), '-infinity')
    group by job_id having sum(delta) < 0),
  takers as (select id, has as took from taken where has > 0 union all select id, took from taken where not exists (select from taken where has > 0)),
  shares as (
    select id, round(difference * up_to / all_of_it, 2) - round(difference * (up_to - took) / all_of_it, 2) as share
    from (select *, sum(took) over (order by id) as up_to, sum(took) over () as all_of_it from takers) each)
  update stock_movements m set unit_cost = (wf.cost_of(m) + share) / -delta from shares where m.id = shares.id
$$;

-- One movement at a place, whoever causes it: the office, the crew, a receipt, a truck that leaves. Callers have asked for the
-- right. Sent twice under one id it counts once.
-- Money moves with the goods, in whole cents: what was paid for them is on the shelf, on jobs or written off. The shelf is worth its
-- quantity at the average cost, and a movement is worth by how much it changes that.
create or replace function wf.move_stock(
  material uuid, place uuid, change numeric, why text, job uuid default null, remark text default null, cost numeric default null,
  movement uuid default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  business uuid := (select employer from stock_locations where id = place);
  held private.materials;
  left_over numeric;
  average numeric;
  was_worth numeric;
  brought numeric;
  known numeric;
begin
  if not exists (select from wf.stock_kinds where kind = why and change <> 0 and way in (0, sign(change))) then
    raise exception 'Enter a quantity.' using errcode = '22023';
  end if;
  if not (select by_job from wf.stock_kinds where kind = why) then job := null; end if;
  if why = 'return' and job is null then
    raise exception 'Pick the job the material is coming back from.' using errcode = '22023';
  end if;
  -- whoever comes second to a material waits for the first
  select * into held from private.materials where id = material and employer = business for no key update;
  if held.id is null then
    raise exception 'This material isn''t in your catalogue any more. Reload the page and try again.' using errcode = 'P0002';
  end if;
  if exists (select from stock_movements where id = movement and employer = business) then return; end if;

  if why = 'adjust' and change < 0 then
    perform wf.require_shelved(material, place, -change, ' Somebody moved some while you counted: count it again.');
  end if;

  -- While goods are missing on paper, what comes back beyond what the job had moves by itself: it makes good for those who have the others.
  if why = 'return' and held.qty_on_hand < 0 then
    known := (wf.left_on_job(job, held)).had;
    if known > 0 and known < change then
      perform wf.move_stock(material, place, known, why, job, remark, cost, movement);
      perform wf.move_stock(material, place, change - known, why, job, remark, cost);
      return;
    end if;
  end if;

  left_over := held.qty_on_hand + change;
  average := held.avg_cost;
  brought := case why when 'receive' then round(change * cost, 2) when 'return' then wf.cost_back(job, held, change) end;
  if average is null and brought > 0 then
    -- the first that is known of their cost holds for all that moved before
    average := brought / change;
    update stock_movements set unit_cost = average where material_id = material and unit_cost is null;
    was_worth := (select coalesce(sum(round(delta * unit_cost, 2)), 0) from stock_movements
      where material_id = material and to_location_id is null);
  else
    was_worth := round(held.qty_on_hand * average, 2);
  end if;
  if average is null then
    -- goods of a job that never had them, and nobody knows what they cost
    if brought = 0 then job := null; end if;
    brought := null;
  elsif brought is null then
    brought := round(left_over * average, 2) - was_worth;
  elsif held.qty_on_hand >= 0 then
    average := (was_worth + brought) / left_over;
  else
    if left_over > 0 or why = 'receive' then average := brought / change; end if;
    perform wf.settle_missing(material, was_worth + brought - round(left_over * average, 2), case why when 'return' then job end, change);
  end if;

  perform wf.shelve(material, place, change);
  update private.materials set qty_on_hand = left_over, avg_cost = average where id = material;
  insert into stock_movements (id, employer, material_id, location_id, delta, kind, job_id, note, unit_cost, created_by)
  values (coalesce(movement, gen_random_uuid()), business, material, place, change, why, job, nullif(trim(remark), ''), brought / change,
    auth.uid());
end $$;

-- The office's own movements. The counted figure of "adjust" came from the page, the change is what it sends.
create or replace function stock_move(
  p_material uuid, p_location uuid, p_delta numeric, p_kind text, p_job uuid default null, p_note text default null,
  p_unit_cost numeric default null, p_id uuid default null
) returns void language plpgsql as $$
begin
  perform wf.require((select employer from stock_locations where id = p_location), 'work');
  perform wf.move_stock(p_material, p_location, p_delta, p_kind, p_job, p_note, nullif(greatest(p_unit_cost, 0), 0), p_id);
end $$;

-- Answers what came off the cost of the job: nothing where the job never had the goods.
create or replace function stock_return(
  p_material uuid, p_location uuid, p_job uuid, p_qty numeric, p_note text default null, p_id uuid default gen_random_uuid()
) returns numeric language sql as $$
  select stock_move(p_material, p_location, p_qty, 'return', p_job, p_note, null, p_id);
  select -wf.cost_of(m) from stock_movements m where id = p_id and job_id = p_job
$$;

create or replace function stock_transfer(
  p_material uuid, p_from uuid, p_to uuid, p_qty numeric, p_note text default null, p_id uuid default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  origin stock_locations;
begin
  select * into origin from stock_locations where id = p_from;
  perform wf.require(origin.employer, 'work');
  if p_from = p_to or not exists (select from stock_locations where id = p_to and employer = origin.employer) then
    raise exception 'Choose two different locations.' using errcode = '22023';
  end if;
  if not coalesce(p_qty > 0, false) then raise exception 'Enter a quantity.' using errcode = '22023'; end if;
  perform from private.materials where id = p_material and employer = origin.employer for no key update;
  if exists (select from stock_movements where id = p_id and employer = origin.employer) then return; end if;
  perform wf.require_shelved(p_material, p_from, p_qty);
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

-- What the warehouse crew takes from the shelf and puts on it. What comes from a job goes back from there. Phones without signal tell of
-- it late, with the time of the scan; the job may be gone by then.
create or replace function wh_scan_move(
  p_material uuid, p_location uuid, p_delta numeric, p_kind text, p_job uuid default null, p_note text default null,
  p_id uuid default gen_random_uuid(), p_at timestamptz default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  business uuid := (select employer from stock_locations where id = p_location and employer = (wf.roster()).employer);
  job uuid := (select id from private.jobs where id = p_job and employer = business);
begin
  if business is null then
    raise exception 'You aren''t on this warehouse''s crew. Ask the office.' using errcode = '42501';
  end if;
  perform wf.move_stock(p_material, p_location, p_delta, case
    when p_kind = 'receive' and job is not null then 'return' when p_kind in ('receive', 'issue') then p_kind end, job, p_note, null, p_id);
  update stock_movements set created_at = wf.done_at(p_at) where id = p_id and created_by = auth.uid() and p_at is not null;
end $$;
