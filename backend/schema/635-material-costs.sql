-- What materials cost a job. Each cost counts once: goods for the shelf when they are issued, less what comes back; goods for the
-- job when their delivery is confirmed; a paper receipt when the office agrees to it.

create or replace function list_unreviewed_movements() returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'read');
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', s.id, 'created_at', s.created_at, 'job', j.name, 'material', m.name,
      'kind', s.kind, 'location', l.name, 'qty', abs(s.delta), 'unit', m.unit,
      'amount', abs(wf.cost_of(s)), 'note', s.note) order by s.created_at desc), '[]')
    from stock_movements s join private.jobs j on j.id = s.job_id join private.materials m on m.id = s.material_id
    left join stock_locations l on l.id = s.location_id
    where s.employer = business and s.reviewed_at is null);
end $$;

create or replace function review_stock_movements(p_ids uuid[], p_note text default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  business uuid := (select employer from stock_movements where id = any (p_ids) limit 1);
begin
  perform wf.require(business, 'work');
  -- goods that move now may give older movements their cost
  perform from private.materials where id in (select material_id from stock_movements where id = any (p_ids)) order by id for no key update;
  update stock_movements set reviewed_at = now(), reviewed_by = auth.uid(), note = coalesce(nullif(trim(p_note), ''), note)
  where id = any (p_ids) and reviewed_at is null and employer = business;
end $$;

-- A paper receipt for a job, as the office hands it in.
create or replace function request_receipt_cost(
  p_job uuid, p_amount numeric, p_vendor text default null, p_note text default null, p_receipt text default null, p_id uuid default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  business uuid := (select employer from private.jobs where id = p_job);
  stands text;
begin
  perform wf.require(business, 'work');
  if not coalesce(p_amount > 0, false) then raise exception 'Enter the amount.' using errcode = '22023'; end if;
  if p_receipt !~ '^data:image/' then raise exception 'The photo could not be read. Take it again.' using errcode = '22023'; end if;
  insert into cost_requests (id, employer, job_id, vendor, amount, note, receipt)
  values (coalesce(p_id, gen_random_uuid()), business, p_job, nullif(trim(p_vendor), ''), round(p_amount, 2), nullif(trim(p_note), ''), p_receipt)
  -- sent again after a lost answer, it says what was corrected since
  on conflict (id) do update set job_id = excluded.job_id, vendor = excluded.vendor, amount = excluded.amount, note = excluded.note
  where cost_requests.employer = excluded.employer and cost_requests.status = 'waiting';
  if found then return; end if;
  select status into stands from cost_requests where id = p_id and employer = business and (status = 'rejected'
    or (job_id, vendor, amount, note) is distinct from (p_job, nullif(trim(p_vendor), ''), round(p_amount, 2), nullif(trim(p_note), '')));
  if stands = 'approved' then raise exception 'This receipt was approved meanwhile, as you had sent it before. Correct it under Expenses.' using errcode = '42501';
  elsif stands is not null then raise exception 'This receipt was rejected meanwhile, as you had sent it before. Cancel, and scan it again.' using errcode = '42501';
  end if;
end $$;

create or replace function cost_request_proof(p_id uuid) returns text language sql stable security definer set search_path = public as $$
  select receipt from cost_requests where id = p_id and employer = any (wf.businesses('read'))
$$;

-- All of them or none, so that nobody takes for approved what somebody else has just rejected. Receipts post their amount to the
-- job. Material requests don't: the issue has put its cost there already. Receipts from before the books were locked count on
-- `p_spent_on`. Without it they wait for it, and the answer is the day up to which the books are locked.
create or replace function batch_decide_cost_requests(p_ids uuid[], p_approve boolean, p_spent_on date default null) returns date
language plpgsql security definer set search_path = public as $$
declare
  business uuid := (select employer from cost_requests where id = any (p_ids) limit 1);
  request cost_requests;
  posted uuid;
  spent date;
  locked date;
begin
  perform wf.require(business, 'work');
  for request in select * from cost_requests where id = any (p_ids) and employer = business order by id for update loop
    if request.status <> 'waiting' then
      raise exception 'Somebody decided this already. The list shows what still waits.' using errcode = '42501';
    end if;
    posted := null;
    if p_approve and request.movement_id is null then
      spent := (request.created_at at time zone wf.zone(request.employer))::date;
      if wf.locked_until(business, spent) is not null then
        locked := wf.locked_until(business, spent);
        spent := p_spent_on;
        continue when spent is null;
      end if;
      insert into expenses (client_id, vendor, category, amount, job_id, spent_on, note, receipt_data, created_by)
      values (request.employer, request.vendor, 'Materials', request.amount, request.job_id, spent, request.note, request.receipt, auth.uid())
      returning id into posted;
    end if;
    update cost_requests set status = case when p_approve then 'approved' else 'rejected' end, decided_by = auth.uid(), decided_at = now(),
      expense_id = posted
    where id = request.id;
    if request.movement_id is not null then perform review_stock_movements(array[request.movement_id]); end if;
  end loop;
  return case when p_spent_on is null then locked end;
end $$;

create or replace function decide_cost_request(p_id uuid, p_approve boolean, p_spent_on date default null) returns date
language sql security definer set search_path = public as $$
  select batch_decide_cost_requests(array[p_id], p_approve, p_spent_on)
$$;

-- What the rest of a line will cost.
create or replace function wf.still_to_come(line purchase_order_lines) returns numeric language sql immutable as $$
  select case when line.confirmed_at is null then greatest(line.qty - coalesce(line.confirmed_qty, 0), 0) * line.unit_cost else 0 end
$$;

-- What went into each job in some days: goods that came for it, goods that are still on their way to it, goods off the shelf less what
-- came back, and whatever else was spent. An order's own expense is in none of them, because its goods count line by line. Of an
-- older order without lines it is all that is known. `noted` is what a project's own list of orders says: nobody receives or posts
-- those, and their bills are among the other costs.
create or replace function wf.job_materials(business uuid, first date default '-infinity', last date default 'infinity')
returns table (job_id uuid, direct numeric, coming numeric, stock numeric, other numeric, noted numeric) language sql stable as $$
  with days as (
    select first::timestamp at time zone wf.zone(business) as began, (last + 1)::timestamp at time zone wf.zone(business) as ended),
  parts as (
    -- what has come stays with the job, also when the rest of its order is rejected
    select o.job_id, load.qty * load.cost as direct, null::numeric as coming, null::numeric as stock, null::numeric as other,
      null::numeric as noted
    from purchase_orders o join purchase_order_lines l on l.po_id = o.id cross join days, wf.arrivals(l) load
    where o.employer = business and at >= began and at < ended
    union all
    select o.job_id, null, wf.still_to_come(l), null, null, null
    from purchase_orders o join purchase_order_lines l on l.po_id = o.id cross join days
      cross join lateral (select coalesce(o.decided_at, o.ordered_at, o.created_at) as day) state
    where o.employer = business and day >= began and day < ended
      and o.status in ('ordered', 'partial', 'received') and fulfilment is distinct from 'stock'
    union all
    select s.job_id, null, null, wf.cost_of(s), null, null from stock_movements s, days
    where s.employer = business and s.created_at >= began and s.created_at < ended
    union all
    select e.job_id, null, case when is_order then amount end, null, case when not is_order then amount end, null
    from expenses e cross join lateral (select purchase_order_id is not null as is_order) kind
    where client_id = business and approved is distinct from false and spent_on between first and last
      and not exists (select from purchase_order_lines where po_id = purchase_order_id)
    union all
    select o.job_id, null, null, null, null, o.amount from purchase_orders o, days
    where o.employer = business and o.created_at >= began and o.created_at < ended and o.status not in ('draft', 'pending_office', 'rejected')
      and not exists (select from purchase_order_lines where po_id = o.id) and not exists (select from expenses where purchase_order_id = o.id))
  select job_id, round(coalesce(sum(direct), 0), 2), round(coalesce(sum(coming), 0), 2), coalesce(sum(stock), 0), coalesce(sum(other), 0),
    coalesce(sum(noted), 0)
  from parts where job_id is not null group by job_id
$$;

-- The same of one job, so far.
create or replace function job_materials(p_job uuid) returns json language sql stable as $$
  select json_build_object('direct', coalesce(direct, 0), 'coming', coalesce(coming, 0), 'noted', coalesce(noted, 0),
    'stock', coalesce(stock, 0), 'other', coalesce(other, 0))
  from jobs j left join wf.job_materials(j.employer) m on m.job_id = j.id where j.id = p_job
$$;

-- What every job brought and cost so far.
create or replace function wf.job_costs(business uuid) returns table (
  id uuid, job text, revenue numeric, direct_materials numeric, stock_materials numeric, other_costs numeric,
  labour_hours numeric, labour_cost numeric, committed numeric, undecided_lines integer, unreviewed integer
) language sql stable security definer set search_path = public as $$
  with billed as (
    select job_id, sum(amount) as amount from wf.job_sales(business) where status <> 'draft' group by job_id),
  ordered as (
    select o.job_id, sum(wf.still_to_come(l)) filter (where l.fulfilment = 'direct') as committed,
      count(*) filter (where l.fulfilment is null) as undecided
    from purchase_orders o join purchase_order_lines l on l.po_id = o.id
    where o.employer = business and o.job_id is not null and o.status in ('ordered', 'partial', 'received') group by o.job_id),
  issued as (
    select s.job_id, count(*) as unreviewed
    from stock_movements s where s.employer = business and s.job_id is not null and s.reviewed_at is null group by s.job_id),
  worked as (
    select w.job_id, sum(w.hours)::numeric as hours, sum(w.cost)::numeric as cost from wf.job_work(job_costs.business) w group by w.job_id)
  select j.id, j.name, coalesce(b.amount, 0), coalesce(m.direct, 0),
    coalesce(m.stock, 0), coalesce(m.other, 0), round(coalesce(w.hours, 0), 2), round(coalesce(w.cost, 0), 2),
    round(coalesce(o.committed, 0), 2), coalesce(o.undecided, 0)::integer, coalesce(i.unreviewed, 0)::integer
  from private.jobs j left join billed b on b.job_id = j.id left join ordered o on o.job_id = j.id left join issued i on i.job_id = j.id
    left join wf.job_materials(job_costs.business) m on m.job_id = j.id left join worked w on w.job_id = j.id
  where j.employer = business
$$;

create or replace function job_margins() returns json language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'books');
  return (
    select coalesce(json_agg(c order by margin, job), '[]') from (
      select job, revenue, direct_materials, stock_materials, other_costs, labour_hours, labour_cost, committed, undecided_lines, unreviewed,
        revenue - direct_materials - stock_materials - other_costs - labour_cost as margin
      from wf.job_costs(business)) c);
end $$;

-- What waits for the office, with whether the job can still bear it. Only who sees money is told: with contracts and receipts
-- of their own making, others could work out what an hour of a colleague costs.
create or replace function list_cost_requests() returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  money boolean := wf.may(business, 'books');
begin
  perform wf.require(business, 'read');
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', r.id, 'created_at', r.created_at, 'material', m.name, 'vendor', r.vendor,
      'has_receipt', r.receipt is not null, 'job', c.job, 'location', l.name, 'qty', abs(s.delta), 'amount', r.amount, 'note', r.note,
      'match', case when coalesce(budget, 0) = 0 or not money then 'other'
        when c.direct_materials + c.stock_materials + c.other_costs + c.labour_cost + r.amount > budget then 'over' else 'under' end)
      order by r.created_at desc), '[]')
    from cost_requests r
      left join (select * from wf.job_costs(business)
        where exists (select from cost_requests where employer = business and status = 'waiting')) c on c.id = r.job_id
      left join lateral (select coalesce(wf.price_of(j), 0) + wf.extras_of(j.id) + coalesce(sum(wf.agreed_net(e)), 0) as budget
        from private.jobs j left join estimates e on e.job_id = j.id and e.id is distinct from j.source_estimate_id and e.status in ('accepted', 'invoiced')
        where j.id = r.job_id group by j.id) agreed on true
      left join stock_movements s on s.id = r.movement_id left join private.materials m on m.id = s.material_id
      left join stock_locations l on l.id = s.location_id
    where r.employer = business and r.status = 'waiting');
end $$;

-- Compares the lines of a receipt with what the business paid before: for the same words, or for goods of its catalogue that are
-- named in them. The platform's dictionary knows goods that the catalogue lacks.
create or replace function receipt_price_check(p_lines jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
begin
  perform wf.require(business, 'read');
  perform wf.require_short(p_lines, 200, 'A receipt can have at most %s lines. Check it in parts.');
  return (
    with goods as materialized (
      select name, lower(trim(name)) as word, avg_cost from private.materials where employer = business and active and trim(name) <> ''
    ), costs as materialized (
      select distinct on (word) lower(trim(l.name)) as word, l.unit_cost, coalesce(o.decided_at, o.created_at) as at
      from purchase_order_lines l join purchase_orders o on o.id = l.po_id
      where l.employer = business and o.status in ('ordered', 'partial', 'received') and l.unit_cost > 0 order by word, at desc
    ), dictionary as materialized (select name, lower(name) as word from global_skus)
    select coalesce(jsonb_agg(jsonb_build_object('description', description, 'unit_price', price, 'last_cost', last_cost,
      'known_as', coalesce(known.name, sku.name), 'pct', pct, 'status', case
        when pct >= 1 then 'up' when pct <= -1 then 'down' when last_cost is not null then 'ok'
        when known.name is not null then 'matched' when sku.name is not null then 'catalog_gap' else 'new' end) order by place), '[]')
    from jsonb_array_elements(case jsonb_typeof(p_lines) when 'array' then p_lines else '[]' end) with ordinality given (line, place)
    cross join lateral (select line ->> 'description' as description, lower(trim(left(coalesce(line ->> 'description', ''), 300))) as words,
      case when jsonb_typeof(line -> 'unit_price') = 'number' then (line ->> 'unit_price')::numeric end as price) receipt
    left join lateral (
      select name, word, avg_cost from goods where strpos(words, word) > 0 order by length(name) desc limit 1) known on true
    left join lateral (select unit_cost from costs where word in (words, known.word) order by at desc limit 1) paid on true
    left join lateral (
      select name from dictionary where known.name is null and words <> '' and strpos(words, word) > 0
      order by length(name) desc limit 1) sku on true
    cross join lateral (select coalesce(paid.unit_cost, nullif(known.avg_cost, 0)) as last_cost) last
    cross join lateral (select case when last_cost > 0 and price > 0 then round((price / last_cost - 1) * 100) end as pct) change);
end $$;
