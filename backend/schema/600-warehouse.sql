-- Stock, purchasing, deliveries and the crew's requests. Quantities and average costs change through the stock
-- procedures only.

create table if not exists suppliers (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  name text not null,
  email text,
  phone text,
  account_number text,
  active boolean not null default true,
  unique (id, employer)
);
create index if not exists suppliers_name on suppliers (employer, name);

alter table suppliers enable row level security;
create policy "The office reads suppliers" on suppliers for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on suppliers" on suppliers
  using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke delete on suppliers from anon, authenticated;

create table if not exists private.materials (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  name text not null,
  unit text,
  category text,
  barcode text,
  qty_on_hand numeric not null default 0,
  reorder_level numeric default 0,
  avg_cost numeric,
  preferred_supplier_id uuid,
  active boolean not null default true,
  unique (id, employer),
  foreign key (preferred_supplier_id, employer) references suppliers (id, employer)
);
create index if not exists materials_name on private.materials (employer, name);
create index if not exists materials_barcode on private.materials (employer, barcode) where barcode is not null;

alter table private.materials enable row level security;
create policy "The office reads materials" on private.materials for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on materials" on private.materials
  using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke insert, update on private.materials from anon, authenticated;
grant insert (id, employer, name, unit, category, barcode, reorder_level, preferred_supplier_id, active),
  update (id, employer, name, unit, category, barcode, reorder_level, preferred_supplier_id, active)
  on private.materials to authenticated;

create policy "The crew reads materials in use" on private.materials for select
  using (employer = (select wf.crew_of()) and active);
select wf.show('materials', 'avg_cost', 'employer = any ((select wf.businesses(''read''))::uuid[])');

-- Warehouses, vehicles and job sites that hold stock. Pages only move a location's pin.
create table if not exists stock_locations (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  name text not null,
  kind text not null check (kind in ('warehouse', 'jobsite', 'vehicle')),
  job_id uuid,
  lat numeric,
  lng numeric,
  created_at timestamptz not null default clock_timestamp(),
  unique (id, employer),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete set null (job_id)
);
create index if not exists stock_locations_business on stock_locations (employer, name);
-- A site may have a container and a trailer.
create index if not exists stock_locations_site on stock_locations (job_id);

alter table stock_locations enable row level security;
create policy "The office reads stock locations" on stock_locations for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office pins stock locations" on stock_locations for update
  using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke insert, update, delete on stock_locations from anon, authenticated;
grant update (lat, lng) on stock_locations to authenticated;

create table if not exists stock_levels (
  location_id uuid not null,
  material_id uuid not null,
  employer uuid not null references private.profiles on delete cascade,
  on_hand numeric not null default 0,
  primary key (location_id, material_id),
  foreign key (location_id, employer) references stock_locations (id, employer),
  foreign key (material_id, employer) references private.materials (id, employer)
);
create index if not exists stock_levels_material on stock_levels (material_id);
create index if not exists stock_levels_business on stock_levels (employer);
alter table stock_levels enable row level security;
revoke all on stock_levels from anon, authenticated;

-- Every change of stock. A transfer is one row that names both locations.
create table if not exists stock_movements (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  material_id uuid not null,
  delta numeric not null,
  kind text not null,
  unit_cost numeric,
  location_id uuid,
  to_location_id uuid,
  job_id uuid,
  note text,
  created_by uuid references private.profiles on delete set null,
  created_at timestamptz not null default clock_timestamp(),
  reviewed_at timestamptz,
  reviewed_by uuid references private.profiles on delete set null,
  unique (id, employer),
  foreign key (material_id, employer) references private.materials (id, employer),
  foreign key (location_id, employer) references stock_locations (id, employer),
  foreign key (to_location_id, employer) references stock_locations (id, employer),
  foreign key (job_id, employer) references private.jobs (id, employer)
);
create index if not exists stock_movements_newest on stock_movements (employer, created_at desc);
create index if not exists stock_movements_material on stock_movements (material_id, created_at desc);
create index if not exists stock_movements_job on stock_movements (job_id) where job_id is not null;

alter table stock_movements enable row level security;
create policy "The office reads stock movements" on stock_movements for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
revoke insert, update, delete on stock_movements from anon, authenticated;

-- Orders to suppliers. The crew's requests begin here as `pending_office`; a project's own list knows open, received, closed.
create table if not exists purchase_orders (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  po_number text,
  supplier_id uuid,
  vendor text,
  job_id uuid,
  description text,
  items jsonb default '[]',
  amount numeric default 0,
  status text not null check (status in
    ('draft', 'pending_office', 'ordered', 'partial', 'received', 'rejected', 'open', 'closed')),
  notes text,
  expected_date date,
  ordered_at timestamptz,
  received_at timestamptz,
  receipt_path text,
  expense_id uuid references expenses on delete set null,
  decided_by_name text,
  decided_at timestamptz,
  created_by uuid references private.profiles on delete set null,
  created_at timestamptz not null default now(),
  -- The device repeats a write until it hears back. What it sent last is known, so that a repeated one leaves the order as the
  -- office has it, be it only priced by now, and a change that comes after the office's decision is refused.
  last_sent text,
  -- What stood there when the crew last wrote, in their own words: what they change from then on is theirs, the rest is the office's.
  sent_items jsonb,
  sent_vendor text,
  -- Counts the changes of an order. Whoever writes it says which one they saw, so that neither two people in the office nor the crew
  -- and the office write over each other.
  version integer not null default 0,
  -- when the crew member who asked for the materials said that they have come
  site_received_at timestamptz,
  unique (id, employer),
  foreign key (supplier_id, employer) references suppliers (id, employer),
  foreign key (job_id, employer) references private.jobs (id, employer)
);
create index if not exists purchase_orders_newest on purchase_orders (employer, created_at desc);
create index if not exists purchase_orders_job on purchase_orders (job_id);
create index if not exists purchase_orders_creator on purchase_orders (created_by, created_at desc);
create unique index if not exists purchase_orders_expense on purchase_orders (expense_id);
create index if not exists purchase_orders_waiting on purchase_orders (employer) where status = 'pending_office';

select wf.name_steps('count_order_change', 'follow_order', 'settle_request');
create or replace trigger before_10_count_order_change before update of status, items, vendor, job_id, supplier_id, expected_date, notes
  on purchase_orders for each row when (old.* is distinct from new.*) execute function wf.count_order_change();
-- An order that is sent again is known without its job.
create or replace trigger before_20_drop_lost_job before insert on purchase_orders
  for each row when (wf.crew_of() = new.employer) execute function wf.without_lost_job();
create or replace trigger before_30_follow_order before update of items on purchase_orders for each row
  when (old.items is distinct from new.items) execute function wf.follow_order();
-- What the crew sends again leaves the order as the office has it.
create or replace trigger before_40_settle_request before insert or update on purchase_orders
  for each row when (current_user = 'authenticated') execute function wf.settle_request();

alter table purchase_orders enable row level security;
create policy "The office reads purchase orders" on purchase_orders for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on purchase orders" on purchase_orders
  using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads its own requests" on purchase_orders for select
  using (employer = (select wf.crew_of()) and created_by = any ((select wf.selves())::uuid[]));
create policy "The crew requests materials" on purchase_orders for insert
  with check (employer = (select wf.crew_of()) and created_by = any ((select wf.selves())::uuid[])
    and status = 'pending_office' and expense_id is null);
create policy "The crew edits a request until the office acts on it" on purchase_orders for update
  using (employer = (select wf.crew_of()) and created_by = any ((select wf.selves())::uuid[]) and status = 'pending_office')
  with check (employer = (select wf.crew_of()) and created_by = any ((select wf.selves())::uuid[])
    and status = 'pending_office' and expense_id is null);

-- Which items of one list are those of another: the same in name, unit and quantity, else in name and unit, else in name alone. Two
-- of one name stay apart, whichever of them is changed or taken out.
create or replace function wf.same_items(one jsonb, another jsonb) returns table (place integer, other integer) language plpgsql immutable as $$
declare
  alike constant text[] := '{name,unit,qty}';
  pairs jsonb := '[]';
begin
  for many in reverse 3..1 loop
    pairs := pairs || (
      with left_over as (
        select list, at, words, row_number() over (partition by list, words order by at) as no
        from (values (1, one), (2, another)) lists (list, items),
          jsonb_array_elements(coalesce(items, '[]')) with ordinality given (item, at),
          lateral (select string_agg(lower(coalesce(trim(item ->> key), '')), ' ' order by n) as words
            from unnest(alike[:many]) with ordinality keys (key, n)) said
        where item ->> 'name' is not null and not pairs @> jsonb_build_array(jsonb_build_object(list, at)))
      select coalesce(jsonb_agg(jsonb_build_object('1', a.at, '2', b.at)), '[]')
      from left_over a join left_over b on a.list = 1 and b.list = 2 and (a.words, a.no) = (b.words, b.no));
  end loop;
  return query select (pair ->> '1')::integer, (pair ->> '2')::integer from jsonb_array_elements(pairs) pair;
end $$;

-- A request as the office has it, with what the crew has changed of what they sent before: a corrected quantity takes no price away.
create or replace function wf.merge_items(office jsonb, sent jsonb, crew jsonb) returns jsonb language sql immutable as $$
  with kept as (
    select item, at, was.place as sent_at from jsonb_array_elements(coalesce(office, '[]')) with ordinality given (item, at)
      left join wf.same_items(sent, office) was on other = at),
  written as (
    select item, at, sent -> was.other - 1 as before, was.other as sent_at
    from jsonb_array_elements(coalesce(crew, '[]')) with ordinality given (item, at) left join wf.same_items(crew, sent) was on place = at),
  -- what both have added since is one thing
  added as (
    select * from wf.same_items(
      (select jsonb_agg(case when sent_at is null then item else '{}' end order by at) from written),
      (select jsonb_agg(case when sent_at is null then item else '{}' end order by at) from kept)))
  select coalesce(jsonb_agg(item order by place), '[]') from (
    select w.at as place, coalesce(k.item, '{}') || (
      select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(w.item)
      where k.item is null or value is distinct from w.before -> key
        and (value <> 'null' or k.item -> key is not distinct from w.before -> key)) as item
    from written w left join added a on a.place = w.at left join kept k on k.sent_at = w.sent_at or k.at = a.other
    where k.item is not null or w.item is distinct from w.before
    union all
    select 1000 + k.at, k.item from kept k where sent_at is null and at not in (select other from added)) merged
$$;

create or replace function wf.settle_request() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  stored purchase_orders;
begin
  if wf.crew_of() is distinct from new.employer then return new; end if;
  new.last_sent := md5(jsonb_build_array(new.job_id, new.vendor, new.items, new.amount, new.description)::text);
  new.sent_items := new.items;
  new.sent_vendor := new.vendor;
  if tg_op = 'UPDATE' then
    new.items := wf.merge_items(old.items, old.sent_items, new.items);
    if new.vendor is not distinct from old.sent_vendor then new.vendor := old.vendor; end if;
    if new.items <> new.sent_items then
      new.amount := (select coalesce(round(sum((item ->> 'qty')::numeric * (item ->> 'cost')::numeric), 2), 0) from jsonb_array_elements(new.items) item);
    end if;
    return new;
  end if;
  select * into stored from purchase_orders where id = new.id and created_by = any (wf.selves()) for update;
  if stored.last_sent = new.last_sent then return null; end if;
  if stored.status is null or stored.status = 'pending_office' then return new; end if;
  raise exception 'The office has already acted on this order, so it can''t be changed any more. Reorder it, or call the office.'
    using errcode = '42501';
end $$;

-- Lines made in one statement keep their order, hence the clock's time.
create table if not exists purchase_order_lines (
  id uuid primary key default gen_random_uuid(),
  po_id uuid not null,
  employer uuid not null references private.profiles on delete cascade,
  material_id uuid,
  name text not null,
  unit text,
  qty numeric not null default 0,
  unit_cost numeric not null default 0,
  qty_received numeric not null default 0,
  fulfilment text check (fulfilment in ('stock', 'direct')),
  confirmed_qty numeric,
  confirmed_unit_cost numeric,
  confirmed_at timestamptz,
  created_at timestamptz not null default clock_timestamp(),
  -- What went straight to the job, load by load: a job bears each on the day when it came. `confirmed_qty` is all of it, at
  -- `confirmed_unit_cost` on average, and `confirmed_at` is when the last of the line was in.
  arrivals jsonb not null default '[]',
  -- Which item of its order a line is, by the place there. What is in stays as a line when its item is taken off the order.
  item_no integer,
  -- Lines that were made in the same moment keep their order, too.
  place bigint generated always as identity,
  foreign key (po_id, employer) references purchase_orders (id, employer) on delete cascade,
  foreign key (material_id, employer) references private.materials (id, employer)
);
create index if not exists purchase_order_lines_order on purchase_order_lines (po_id, created_at);
create index if not exists purchase_order_lines_material on purchase_order_lines (material_id);
create index if not exists purchase_order_lines_business on purchase_order_lines (employer);
create or replace function wf.arrivals(line purchase_order_lines) returns table (at timestamptz, qty numeric, cost numeric) language sql stable as $$
  select * from jsonb_to_recordset(line.arrivals) load (at timestamptz, qty numeric, cost numeric)
$$;

alter table purchase_order_lines enable row level security;
create policy "The office reads order lines" on purchase_order_lines for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office adds order lines" on purchase_order_lines for insert
  with check (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The office changes order lines" on purchase_order_lines for update
  using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The office removes the lines of a draft" on purchase_order_lines for delete
  using (employer = any ((select wf.businesses('work'))::uuid[])
    and exists (select from purchase_orders where purchase_orders.id = po_id and status = 'draft'));
revoke insert, update on purchase_order_lines from anon, authenticated;
grant insert (id, po_id, employer, item_no, material_id, name, unit, qty, unit_cost, qty_received, fulfilment),
  update (material_id, name, unit, qty, unit_cost, qty_received, fulfilment)
  on purchase_order_lines to authenticated;

-- The people of the warehouse and their shifts. Pay is written here and read by payroll alone.
create table if not exists warehouse_staff (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  user_id uuid references private.profiles on delete set null,
  name text not null,
  role text not null check (role in ('receiver', 'picker', 'driver', 'supervisor')),
  location_id uuid,
  pay_rate numeric default 0,
  active boolean not null default true,
  unique (id, employer),
  foreign key (location_id, employer) references stock_locations (id, employer)
);
-- Pages recognise the refusal by this name.
create unique index if not exists one_active_row_per_login on warehouse_staff (user_id) where active and user_id is not null;
create index if not exists warehouse_staff_business on warehouse_staff (employer);

select wf.name_steps('keep_warehouse_pay', 'end_last_shift');
create or replace trigger before_10_keep_pay before insert or update of pay_rate, user_id on warehouse_staff for each row
  when (current_user = 'authenticated') execute function wf.keep_warehouse_pay();
create or replace trigger after_10_end_last_shift after update of active on warehouse_staff for each row
  when (old.active and not new.active) execute function wf.end_last_shift();

alter table warehouse_staff enable row level security;
create policy "The office reads the warehouse roster" on warehouse_staff for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office keeps the warehouse roster" on warehouse_staff
  using (employer = any ((select wf.businesses('work'))::uuid[]))
  with check (employer = any ((select wf.businesses('work'))::uuid[]) and (user_id is null or wf.works_for(user_id, employer)));
revoke select, delete on warehouse_staff from anon, authenticated;
grant select (id, employer, user_id, name, role, location_id, active) on warehouse_staff to authenticated;

-- Who may not set pay, the own included, leaves it as payroll knows it.
create or replace function wf.keep_warehouse_pay() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.user_id is distinct from auth.uid() and wf.may(new.employer, 'payroll') then return new; end if;
  if tg_op = 'UPDATE' and new.user_id is not distinct from old.user_id then new.pay_rate := old.pay_rate;
  else new.pay_rate := coalesce((select wf.rate_on(p) from private.profiles p where id = new.user_id), 0); end if;
  return new;
end $$;

create table if not exists warehouse_shifts (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  staff_id uuid not null,
  person_id uuid references private.profiles on delete set null,
  location_id uuid,
  clock_in timestamptz not null default now(),
  clock_out timestamptz,
  in_lat numeric,
  in_lng numeric,
  out_lat numeric,
  out_lng numeric,
  off_site boolean not null default false,
  payroll_action text check (payroll_action in ('assign', 'include', 'exclude')),
  payroll_note text,
  -- As on the crew's shifts.
  worked_as uuid,
  -- whether nobody ended it in time: only its person knows when that should have been
  forgotten boolean not null default false,
  check (clock_out >= clock_in),
  foreign key (staff_id, employer) references warehouse_staff (id, employer),
  foreign key (location_id, employer) references stock_locations (id, employer)
);
create unique index if not exists warehouse_shifts_open on warehouse_shifts (staff_id) where clock_out is null;
create index if not exists warehouse_shifts_person on warehouse_shifts (person_id, clock_in desc);
create index if not exists warehouse_shifts_business on warehouse_shifts (employer, clock_in desc);
alter table warehouse_shifts enable row level security;
revoke all on warehouse_shifts from anon, authenticated;

create table if not exists deliveries (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  ref text not null,
  status text not null default 'pending' check (status in
    ('pending', 'picking', 'packed', 'out_for_delivery', 'delivered', 'failed', 'cancelled')),
  dest_type text not null check (dest_type in ('jobsite', 'customer')),
  job_id uuid,
  customer_id uuid,
  customer_name text,
  address text,
  dest_lat numeric,
  dest_lng numeric,
  source_location_id uuid not null,
  driver_staff_id uuid,
  proof_required text check (proof_required in ('photo', 'signature', 'both', 'none')),
  notes text,
  dispatched_at timestamptz,
  delivered_at timestamptz,
  failed_reason text,
  proof_photo text,
  proof_signature text,
  proof_note text,
  created_at timestamptz not null default now(),
  unique (id, employer),
  unique (employer, ref),
  foreign key (job_id, employer) references private.jobs (id, employer),
  foreign key (customer_id, employer) references private.customers (id, owner) on delete set null (customer_id),
  foreign key (source_location_id, employer) references stock_locations (id, employer),
  foreign key (driver_staff_id, employer) references warehouse_staff (id, employer)
);
create index if not exists deliveries_newest on deliveries (employer, created_at desc);
create index if not exists deliveries_driver on deliveries (driver_staff_id) where driver_staff_id is not null;
alter table deliveries enable row level security;
revoke all on deliveries from anon, authenticated;

create table if not exists delivery_items (
  id uuid primary key default gen_random_uuid(),
  delivery_id uuid not null references deliveries on delete cascade,
  material_id uuid not null references private.materials,
  line_no integer not null,
  qty numeric not null,
  picked_qty numeric not null default 0,
  packed boolean not null default false,
  short_from_qty numeric,
  short_reason text,
  short_by uuid references private.profiles on delete set null,
  unique (delivery_id, line_no)
);
create index if not exists delivery_items_material on delivery_items (material_id);
alter table delivery_items enable row level security;
revoke all on delivery_items from anon, authenticated;

-- What proves that a delivery arrived, for the office.
create or replace function delivery_proof(p_id uuid) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('photo', proof_photo, 'signature', proof_signature) from deliveries
  where id = p_id and employer = any (wf.businesses('read'))
$$;

-- Work done beyond the plan, raised in the field and billed by the office. The id is made on the device, so a write
-- that is sent twice lands once.
create table if not exists work_orders (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid,
  created_by uuid references private.profiles on delete set null,
  customer_name text,
  title text,
  line_items jsonb not null default '[]',
  note text,
  -- how much is billed is told by the book
  status text not null default 'pending_review' check (status in ('pending_review', 'rejected')),
  source_estimate_id uuid,
  created_at timestamptz not null default now(),
  completed_at timestamptz,
  photo text,
  photo_path text,
  photo_after text,
  photos jsonb,
  client_signature text,
  client_name text,
  client_signed_at timestamptz,
  -- whom and what it was signed for, whatever the office makes of it later
  client_read jsonb,
  decided_by_name text,
  decided_at timestamptz,
  -- Counts the changes of the lines. Whoever changes them says which ones they saw, so that of two people in the office neither
  -- writes over the other.
  lines_version integer not null default 0,
  customer_id uuid references private.customers on delete set null,
  foreign key (job_id, employer) references private.jobs (id, employer)
);
-- The lines with which it came from its estimate, and the option that they were of.
alter table work_orders add column if not exists made_from jsonb;
create index if not exists work_orders_queue on work_orders (employer, status, created_at desc);
create index if not exists work_orders_creator on work_orders (created_by, created_at desc);
create index if not exists work_orders_job on work_orders (job_id);
create index if not exists work_orders_customer on work_orders (customer_id);
create index if not exists work_orders_estimate on work_orders (source_estimate_id);

select wf.name_steps('keep_billed_lines', 'know_customer', 'skip_repeated_order', 'keep_read');
create or replace trigger before_10_drop_lost_job before insert on work_orders
  for each row when (wf.crew_of() = new.employer) execute function wf.without_lost_job();
create or replace trigger before_20_keep_billed_lines before insert or update of line_items, status on work_orders
  for each row execute function wf.keep_billed_lines();
-- What a customer signed stays on record.
create or replace trigger before_30_keep_signature before delete on work_orders for each row
  when (current_user = 'authenticated' and old.client_signature is not null) execute function wf.keep_signed();
-- The office prices and bills the lines. What the customer saw and signed on site beside them stays.
create or replace trigger before_40_keep_signed before update on work_orders for each row
  when (current_user = 'authenticated' and old.client_signature is not null)
  execute function wf.keep_signed('client_signature', 'client_name', 'client_signed_at', 'client_read', 'title', 'note', 'photo', 'photo_path', 'photo_after', 'photos');
create or replace trigger before_50_know_customer before insert or update of customer_id, customer_name on work_orders
  for each row when (pg_trigger_depth() = 0) execute function wf.know_customer();
create or replace trigger before_60_skip_repeated_order before insert on work_orders
  for each row when (current_user = 'authenticated') execute function wf.skip_repeated_order();
-- The office goes on with the lines after the customer has signed.
create or replace trigger before_70_keep_read before insert or update of client_signature on work_orders for each row execute function wf.keep_read();

-- Which line of its estimate each line of a work order is, by the id of the latter. Lines go by the name with which they came from there, whatever
-- the office calls them by now; of several with one name by what else they say, then by their sequence. What the estimate calls otherwise by now
-- is known by its place, as long as that is the same option with no fewer lines, and none of them has moved. Any other line has no rate there.
create or replace function wf.quoted(work_order work_orders, offer estimates) returns jsonb language plpgsql stable as $$
declare
  came constant jsonb := coalesce(work_order.made_from -> 'lines',
    jsonb_path_query_array(work_order.line_items, '$[*] ? (@.id like_regex "^li_[0-9a-f]{8}[0-9]{1,3}$")'));
  sold constant jsonb := (wf.sold(offer)).line_items;
  has_places constant boolean := jsonb_array_length(sold) >= jsonb_array_length(came) and wf.agreed_option(offer) ->> 'label' is not distinct from
    coalesce(work_order.made_from, offer.options -> coalesce(offer.working_option, offer.chosen_option, 0)) ->> 'label';
  quoted jsonb := '{}';
  taken bigint[] := '{}';
  has_moved boolean := false;
  pair record;
begin
  for pair in
    with old as materialized (
      select line ->> 'id' as id, substr(line ->> 'id', 12)::integer as place, line ->> 'description' as name, line -> 'qty' as qty, line -> 'rate' as rate
      from jsonb_array_elements(came) line where line ->> 'id' ~ '^li_[0-9a-f]{8}[0-9]{1,9}$'),
    now as materialized (select place, wf.line_name(line) as name, line from jsonb_array_elements(sold) with ordinality l (line, place))
    select id, old.place as before, now.place, line, old.name = now.name as is_named from old join now
      on old.name = now.name or old.place = now.place and has_places
    order by is_named desc, (qty is not distinct from line -> 'qty')::integer + (rate is not distinct from line -> 'rate')::integer desc, before, place
  loop
    if quoted ? pair.id or pair.place = any (taken) or has_moved and not pair.is_named then continue; end if;
    quoted := quoted || jsonb_build_object(pair.id, pair.line);
    taken := taken || pair.place;
    has_moved := has_moved or pair.place <> pair.before;
  end loop;
  return quoted;
end $$;
-- Which lines are billed, and how much of the order that is, stands in the book alone, and their rates in the estimate, unless somebody has typed
-- others. Pages read both with the lines and send them back, and they are left out again.
create or replace function wf.unmarked(work_order work_orders) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(case when (line ->> 'billed')::boolean is not true and line -> 'rate' = quoted -> (line ->> 'id') -> 'rate'
    then line || '{"rate": null}' else line end - '{billed, invoice_id}'::text[] order by place), '[]')
  from wf.quoted(work_order, wf.estimate(work_order.source_estimate_id)) quoted, jsonb_array_elements(work_order.line_items) with ordinality l (line, place)
$$;
create or replace function wf.marked(work_order uuid, lines jsonb) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  return (
    select coalesce(jsonb_agg(own || jsonb_build_object('billed', b.record is not null, 'invoice_id', invoice_id) order by place), '[]')
    from jsonb_array_elements(lines) with ordinality l (own, place)
    left join billed_items b on kind = 'order_line' and record = work_order and line = own ->> 'id' and stands);
end $$;
create or replace function wf.state_of_order(status text, marked jsonb) returns text language plpgsql immutable as $$
begin
  return case when status = 'rejected' then 'rejected' when not marked @> '[{"billed": true}]' then 'pending_review'
    when marked @> '[{"billed": false}]' then 'partially_invoiced' else 'fully_invoiced' end;
end $$;
create or replace function told.line_items(work_order work_orders) returns jsonb language sql stable as $$
  select case when e.id is null then marked else (
    select jsonb_agg(line || jsonb_build_object('rate', coalesce(nullif(line -> 'rate', 'null'), quoted -> (line ->> 'id') -> 'rate')) order by place)
    from wf.quoted(work_order, e) quoted, jsonb_array_elements(marked) with ordinality l (line, place)) end
  from wf.marked(work_order.id, work_order.line_items) marked, wf.estimate(work_order.source_estimate_id) e
$$;
create or replace function told.status(work_order work_orders) returns text language sql stable as $$
  select wf.state_of_order(work_order.status, wf.marked(work_order.id, work_order.line_items))
$$;

-- The orders of a business that wait to be billed, all of it or the rest. They are found together: after ten years there are thousands.
create or replace function wf.open_orders(business uuid) returns table (id uuid, status text)
language sql stable rows 100 security definer set search_path = public as $$
  select o.id, case billed when 0 then 'pending_review' else 'partially_invoiced' end
  from work_orders o cross join lateral (
    select count(*) as billed from jsonb_array_elements(line_items) own
    join billed_items b on kind = 'order_line' and record = o.id and line = own ->> 'id' and stands) known
  where employer = business and status <> 'rejected' and (billed = 0 or billed < jsonb_array_length(line_items))
$$;
-- Those, and the latest that are billed to the last line.
create or replace function work_order_queue(p_business uuid) returns setof work_orders language sql stable as $$
  with open as materialized (select id from wf.open_orders(p_business)),
  billed as (
    select id from work_orders where employer = p_business and status <> 'rejected' and id not in (select id from open)
    order by created_at desc, id limit 100)
  select * from work_orders where id in (select id from open union all select id from billed) order by created_at desc, id
$$;

-- A line once billed stays as it is, whatever an older copy of the order says, until its invoice is void or deleted.
create or replace function wf.keep_billed_lines() returns trigger language plpgsql security definer set search_path = public as $$
declare
  held constant jsonb := old.line_items;
begin
  new.line_items := wf.unmarked(new);
  if new.status in ('partially_invoiced', 'fully_invoiced') then new.status := 'pending_review'; end if;
  if tg_op = 'UPDATE' and new.line_items <> held then
    if exists (
      select from jsonb_array_elements(held) own
      join billed_items on kind = 'order_line' and record = old.id and line = own ->> 'id' and stands
      where not new.line_items @> jsonb_build_array(own))
    then
      raise exception 'This work order was changed meanwhile. Reopen it and try again.' using errcode = '42501';
    end if;
    new.lines_version := old.lines_version + 1;
  end if;
  return new;
end $$;

create or replace function wf.keep_read() returns trigger language plpgsql as $$
begin
  if tg_op = 'UPDATE' and new.client_signature is not distinct from old.client_signature then return new; end if;
  new.client_read := case when new.client_signature is not null then jsonb_build_object(
    'customer_id', new.customer_id, 'customer_name', new.customer_name, 'line_items', (
      select coalesce(jsonb_agg(jsonb_build_object('id', line -> 'id', 'description', line -> 'description', 'qty', line -> 'qty', 'unit', line -> 'unit')
        order by place), '[]')
      from jsonb_array_elements(new.line_items) with ordinality l (line, place))) end;
  return new;
end $$;

-- The device repeats a write until it hears back: a row that the same person already sent stays as the office has it.
create or replace function wf.skip_repeated_order() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if wf.crew_of() = new.employer and exists (
    select from work_orders where id = new.id and employer = new.employer and created_by = new.created_by
      and created_by = any (wf.selves()))
  then return null; end if;
  return new;
end $$;

alter table work_orders enable row level security;
create policy "The office reads work orders" on work_orders for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on work orders" on work_orders
  using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew raises unpriced work orders" on work_orders for insert
  with check (employer = (select wf.crew_of()) and created_by = any ((select wf.selves())::uuid[])
    and status = 'pending_review' and not jsonb_path_exists(line_items, '$[*] ? (@.rate != null)'));
-- Those of an estimate have its prices.
create policy "The crew reads its work orders until the office prices them" on work_orders for select
  using (employer = (select wf.crew_of()) and created_by = any ((select wf.selves())::uuid[]) and source_estimate_id is null
    and status = 'pending_review' and not jsonb_path_exists(line_items, '$[*] ? (@.rate != null)'));

-- What the office hands over is for the whole crew of its job.
create or replace view crew_work_orders with (security_barrier) as
  select id, employer, job_id, created_by, customer_name, title,
    (select coalesce(jsonb_agg(line - 'rate'), '[]') from jsonb_array_elements(line_items) line) as line_items,
    note, told.status(work_orders), created_at, completed_at, photo, photo_path, photo_after, photos,
    client_signature, client_name, client_signed_at, client_read, customer_id, decided_by_name, decided_at, source_estimate_id is not null as from_office
  from work_orders where employer = (select wf.crew_of()) and (created_by = any ((select wf.selves())::uuid[])
    or source_estimate_id is not null and job_id = any ((select wf.crew_jobs())::uuid[]));
revoke all on crew_work_orders from anon, authenticated;
grant select on crew_work_orders to authenticated;

-- Costs that wait for the office to post them to a job.
create table if not exists cost_requests (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid not null,
  movement_id uuid,
  vendor text,
  amount numeric not null,
  note text,
  receipt text,
  status text not null default 'waiting' check (status in ('waiting', 'approved', 'rejected')),
  decided_by uuid references private.profiles on delete set null,
  decided_at timestamptz,
  expense_id uuid references expenses on delete set null,
  created_at timestamptz not null default now(),
  foreign key (job_id, employer) references private.jobs (id, employer),
  foreign key (movement_id, employer) references stock_movements (id, employer)
);
create index if not exists cost_requests_newest on cost_requests (employer, status, created_at desc);
alter table cost_requests enable row level security;
revoke all on cost_requests from anon, authenticated;

create table if not exists scan_log (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  barcode text not null,
  matched boolean not null,
  scanned_by uuid references private.profiles on delete set null,
  created_at timestamptz not null default now()
);
create index if not exists scan_log_newest on scan_log (employer, created_at desc);
create index if not exists scan_log_misses on scan_log (created_at desc) where not matched;
alter table scan_log enable row level security;
revoke all on scan_log from anon, authenticated;

-- Known goods by barcode, for every business; the operator keeps them.
create table if not exists global_skus (
  id uuid primary key default gen_random_uuid(),
  barcode text not null unique,
  name text not null,
  category text
);
alter table global_skus enable row level security;
revoke all on global_skus from anon, authenticated;
