-- A made-up business full of work, to show the product without showing a customer. Nobody signs in to it.

-- Its records are found by their names again. Nobody else can tell their ids, and take one before.
create table if not exists wf.demonstration_key (key text not null);
insert into wf.demonstration_key select gen_random_uuid() where not exists (select from wf.demonstration_key);

create or replace function wf.demo_id(name text) returns uuid language sql stable as $$
  select md5((select key from wf.demonstration_key) || ' ' || name)::uuid
$$;

-- What is done to it is nobody's doing, so that the activity of real businesses stays in view.
create or replace function wf.for_demonstration() returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  perform set_config('request.jwt.claims', '', true);
end $$;

create or replace function wf.plant_demonstration() returns void
language plpgsql security definer set search_path = public as $$
declare
  demo uuid := wf.demo_id('business');
  shop uuid := wf.demo_id('shop');
  today date;
begin
  insert into private.profiles (id, role, full_name, business, country, review_status)
  values (demo, 'client', 'Alex Marchand', 'Larkfield Plumbing & Heating (DEMO)', 'Canada', 'approved') on conflict do nothing;
  if not found then return; end if;
  insert into growth_excluded_tenants (client_id, reason) values (demo, 'demonstration tenant');
  insert into client_settings (client_id, industry_pack, primary_trade, business_name, tagline, address, city, province, postal_code, country,
    currency, contact_email, contact_phone, gst_number, gst_rate, pst_rate, invoice_prefix, next_invoice_no, estimate_prefix,
    next_estimate_no, default_terms, default_notes, pay_instructions)
  values (demo, 'trade', 'Plumber', 'Larkfield Plumbing & Heating (DEMO)', 'Warm floors, dry basements', '118 Larkfield Road', 'Edmonton',
    'Alberta', 'T5J 0A1', 'Canada', 'CAD', 'office@larkfield.example', '(780) 555-0140', '987654321 RT0001', 5, 0, 'INV-', 1041, 'EST-', 212,
    'Net 15', 'Thank you for your business.', 'E-transfer to pay@larkfield.example');
  today := wf.today(demo);

  insert into private.profiles (id, role, employer, managed, full_name, trade, level, job_title, pay_type, pay_rate, bill_rate, pay_cadence,
    phone, is_lead, is_apprentice, employment_type, employment_status, hire_date, country)
  select wf.demo_id(name), 'worker', demo, true, name, trade, level, title, 'Hourly', rate, bills, 'biweekly', phone, level = 'Foreman',
    level = 'Apprentice', 'Full-time', 'Active', today - since, 'Canada'
  from (values
    ('Dana Kowalski', 'Plumber', 'Foreman', 'Foreman', 45, 140, '(780) 555-0141', 1900),
    ('Marcus Bell', 'Plumber', 'Journeyman', 'Journeyman plumber', 39, 128, '(780) 555-0142', 820),
    ('Aiko Tanaka', 'Gasfitter', 'Journeyman', 'Gasfitter', 41, 132, '(780) 555-0143', 610),
    ('Leo Fontaine', 'Plumber', 'Apprentice', 'Apprentice, second year', 27, 92, '(780) 555-0144', 240)
  ) worker (name, trade, level, title, rate, bills, phone, since);

  insert into private.customers (id, owner, name, customer_type, email, phone, address, city, province, postal_code, country, payment_terms)
  select wf.demo_id(name), demo, name, kind, email, phone, street, 'Edmonton', 'Alberta', postal, 'Canada', 'Net 15'
  from (values
    ('Harbourview Apartments', 'business', 'manager@harbourview.example', '(780) 555-0151', '2200 Jasper Avenue', 'T5K 1A1'),
    ('Rosalind Okoro', 'individual', 'rosalind.okoro@example.com', '(780) 555-0152', '47 Windermere Crescent', 'T6W 2B4'),
    ('Copper Kettle Bakery', 'business', 'hello@copperkettle.example', '(780) 555-0153', '10415 Whyte Avenue', 'T6E 2A2')
  ) customer (name, kind, email, phone, street, postal);

  insert into private.jobs (id, employer, name, customer_id, customer_name, address, lead_worker, status, phase, progress, contract_value,
    budget_hours, start_date, target_completion_date, trade_key)
  select wf.demo_id(name), demo, name, wf.demo_id(customer), customer, street || ', Edmonton', wf.demo_id(lead), 'Active', phase, progress,
    price, hours, today - began, today + ends, 'plumbing'
  from (values
    ('Riser replacement, north tower', 'Harbourview Apartments', '2200 Jasper Avenue', 'Dana Kowalski', 3, 60, 58400, 420, 34, 26),
    ('Basement bathroom', 'Rosalind Okoro', '47 Windermere Crescent', 'Marcus Bell', 4, 80, 21800, 240, 31, 9),
    ('Boiler and gas line', 'Copper Kettle Bakery', '10415 Whyte Avenue', 'Aiko Tanaka', 2, 25, 33600, 360, 31, 40)
  ) job (name, customer, street, lead, phase, progress, price, hours, began, ends);

  -- A month of days from seven to half past three or a little longer. What is older than a week has been approved.
  insert into time_entries (id, employer, worker, job_id, cost_category, clock_in, clock_out, breaks, breaks_taken, injured, hours_accurate,
    approved, approved_at)
  select wf.demo_id(concat_ws(' ', 'shift', name, today - day)), demo, wf.demo_id(name), wf.demo_id(job), kind,
    start, start + interval '8 hours 30 minutes' + (late + extract(day from day)::int) % 4 * interval '15 minutes',
    jsonb_build_array(jsonb_build_object('id', wf.demo_id(concat_ws(' ', 'break', name, today - day)), 'start_time', noon,
      'end_time', noon + interval '30 minutes')), true, false, true, day < today - 7, case when day < today - 7 then start + interval '7 days' end
  from (values
    ('Dana Kowalski', 'Riser replacement, north tower', 'Rough-In', 0),
    ('Marcus Bell', 'Basement bathroom', 'Finishing', 10),
    ('Aiko Tanaka', 'Boiler and gas line', 'Rough-In', 5),
    ('Leo Fontaine', 'Riser replacement, north tower', 'Rough-In', 15)
  ) work (name, job, kind, late)
  cross join lateral (select day::date from generate_series(today - 30, today - 1, interval '1 day') day where extract(isodow from day) < 6) days
  cross join lateral (select (day + time '07:00') at time zone wf.zone(demo) + (late + extract(day from day)::int % 3 * 5) * interval '1 minute' as start,
    (day + time '12:00') at time zone wf.zone(demo) as noon) times;

  insert into stock_locations (id, employer, name, kind) values (shop, demo, 'Shop', 'warehouse');
  insert into private.materials (id, employer, name, unit, category, reorder_level)
  select wf.demo_id(name), demo, name, unit, category, least_kept from (values
    ('Copper pipe type L, 3/4 in', 'ft', 'Piping', 120), ('PEX pipe, 1/2 in', 'ft', 'Piping', 300), ('Ball valve, 3/4 in', 'ea', 'Valves', 20),
    ('Press elbow, 3/4 in', 'ea', 'Fittings', 60), ('Circulating pump', 'ea', 'Heating', 2), ('Hot water tank, 50 gal', 'ea', 'Heating', 2),
    ('Wax ring', 'ea', 'Fixtures', 12)
  ) material (name, unit, category, least_kept);
  perform wf.move_stock(wf.demo_id(name), shop, count, 'receive', null, 'Opening count', cost, wf.demo_id('count of ' || name))
  from (values
    ('Copper pipe type L, 3/4 in', 340, 5.2), ('PEX pipe, 1/2 in', 1150, 0.94), ('Ball valve, 3/4 in', 46, 14.8), ('Press elbow, 3/4 in', 38, 6.1),
    ('Circulating pump', 3, 231), ('Hot water tank, 50 gal', 1, 1180), ('Wax ring', 27, 3.9)
  ) stock (name, count, cost);

  perform wf.make_invoice(jsonb_populate_record(null::invoices, jsonb_build_object('id', wf.demo_id(subject), 'owner', demo,
    'customer_id', wf.demo_id(customer), 'job_id', wf.demo_id(job), 'subject', subject, 'status', status, 'issued_on', today - days,
    'sent_at', case when status <> 'draft' then now() - days * interval '1 day' end, 'line_items', lines)))
  from (values
    ('Riser replacement, north tower', 'Harbourview Apartments', 'Risers, floors 1 to 4', 'unpaid', 27, '[
      {"item": "Riser replacement, per floor", "qty": 4, "rate": 3650}]'::jsonb),
    ('Basement bathroom', 'Rosalind Okoro', 'Bathroom rough-in', 'unpaid', 24, '[
      {"item": "Labour, journeyman plumber", "qty": 38, "rate": 128}, {"item": "Piping and fittings", "qty": 1, "rate": 1460}]'),
    (null, 'Copper Kettle Bakery', 'Call-out: no hot water', 'unpaid', 12, '[
      {"item": "Call-out, first hour", "qty": 1, "rate": 165}, {"item": "Thermocouple", "qty": 1, "rate": 48}]'),
    ('Boiler and gas line', 'Copper Kettle Bakery', 'Boiler, first draw', 'draft', 0, '[
      {"item": "Condensing boiler, delivered", "qty": 1, "rate": 8900}]')
  ) invoice (job, customer, subject, status, days, lines);
  perform wf.record_payment(id, amount, method, issued_on + later, null, wf.demo_id('payment of ' || subject))
  from invoices join (values ('Risers, floors 1 to 4', 'E-transfer', 9), ('Call-out: no hot water', 'Credit card', 0)) paid (subject, method, later)
    using (subject) where owner = demo;
  perform wf.bill(i, 'draw', job_id, wf.net_of(i)) from invoices i where owner = demo and job_id is not null;
end $$;

create or replace function seed_demo_tenant() returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  demo uuid := wf.demo_id('business');
begin
  perform wf.for_demonstration();
  perform wf.plant_demonstration();
  return jsonb_build_object('client_id', demo,
    'workers', (select count(*) from private.profiles where employer = demo),
    'customers', (select count(*) from private.customers where owner = demo),
    'jobs', (select count(*) from private.jobs where employer = demo),
    'shifts', (select count(*) from time_entries where employer = demo),
    'materials', (select count(*) from private.materials where employer = demo),
    'invoices', (select count(*) from invoices where owner = demo));
end $$;

create or replace function wf.plant_demonstration_costs() returns void
language sql security definer set search_path = public as $$
  insert into expenses (id, client_id, vendor, category, amount, tax_amount, spent_on, job_id, note)
  select wf.demo_id(note), j.employer, vendor, 'Materials', amount, round(amount / 21, 2), wf.today(j.employer) - days, j.id, note
  from (values
    ('Riser replacement, north tower', 'Prairie Pipe Supply', 2184.00, 29, 'Copper pipe and hangers'),
    ('Riser replacement, north tower', 'Prairie Pipe Supply', 867.30, 15, 'Press fittings, floors 3 and 4'),
    ('Basement bathroom', 'Prairie Pipe Supply', 412.65, 28, 'Drain and venting'),
    ('Basement bathroom', 'Bathline Showroom', 1365.00, 10, 'Shower valve, basin and toilet'),
    ('Boiler and gas line', 'Northern Heat Wholesale', 5985.00, 6, 'Condensing boiler'),
    ('Boiler and gas line', 'Northern Heat Wholesale', 324.45, 4, 'Gas valve and regulator')
  ) cost (job, vendor, amount, days, note) join private.jobs j on j.id = wf.demo_id(job)
  on conflict do nothing
$$;

create or replace function demo_seed_expenses() returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  demo uuid := wf.demo_id('business');
begin
  perform wf.for_demonstration();
  if not exists (select from private.profiles where id = demo) then
    raise exception 'There is no demonstration tenant yet. Seed it first.';
  end if;
  perform wf.plant_demonstration_costs();
  return jsonb_build_object('expenses', (select count(*) from expenses where client_id = demo));
end $$;

-- Takes the business away with everything that was entered while it was shown. What others still name goes in a later round.
create or replace function wf.clear_demonstration() returns void
language plpgsql security definer set search_path = public as $$
declare
  demo uuid := wf.demo_id('business');
  place record;
  gone int;
  rest int;
begin
  delete from client_settings where client_id = demo;
  loop
    rest := 0;
    for place in
      select conrelid::regclass as held_in, attname from pg_constraint join pg_attribute on attrelid = conrelid and attnum = conkey[1]
      where contype = 'f' and confrelid = 'private.profiles'::regclass and attname = wf.business_column(conrelid)
    loop
      begin
        execute format('delete from %s where %I = $1', place.held_in, place.attname) using demo;
        get diagnostics gone = row_count;
        rest := rest + gone;
      exception when foreign_key_violation or raise_exception then
        null;
      end;
    end loop;
    exit when rest = 0;
  end loop;
  delete from private.profiles where id = demo;
end $$;

create or replace function drop_demo_tenant() returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.for_demonstration();
  perform wf.clear_demonstration();
  -- Its ids are free now, and known to whoever has seen it.
  update wf.demonstration_key set key = gen_random_uuid()::text;
end $$;

revoke execute on function wf.demo_id, wf.for_demonstration, wf.plant_demonstration, wf.plant_demonstration_costs, wf.clear_demonstration from public, anon, authenticated;
