-- The warehouse's own crew: who is on the roster, and their shifts, opened in the office or on their own phone.

create or replace function wf.metres(lat numeric, lng numeric, other_lat numeric, other_lng numeric) returns numeric language sql immutable as $$
  select (12742000 * asin(sqrt(
    sin(radians(other_lat - lat) / 2) ^ 2 + cos(radians(lat)) * cos(radians(other_lat)) * sin(radians(other_lng - lng) / 2) ^ 2)))::numeric
$$;

-- Hours and cost are those of the last seven days. Who may not see pay gets neither rates nor costs.
create or replace function warehouse_crew() returns jsonb language plpgsql stable security definer set search_path = public as $$
declare
  firm uuid := wf.acting_business();
  pay boolean := wf.may(firm, 'payroll');
begin
  perform wf.require(firm, 'read');
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', s.id, 'name', s.name, 'role', s.role, 'location', l.name,
      'pay_rate', case when pay then rate end, 'user_id', s.user_id, 'login', coalesce(p.full_name, p.business),
      'on_shift', o.id is not null, 'open_shift_loc', o.place, 'open_since', o.clock_in,
      'hours_7d', coalesce(w.hours, 0), 'cost_7d', case when pay then round(coalesce(w.hours, 0) * rate, 2) end,
      'flag_7d', coalesce(w.flags, 0)) order by s.name), '[]')
    from warehouse_staff s
    left join private.profiles p on p.id = s.user_id
    left join stock_locations l on l.id = s.location_id
    cross join lateral (select coalesce(wf.rate_on(p), s.pay_rate, 0) as rate) paid
    left join lateral (
      select shift.id, shift.clock_in, place.name as place from warehouse_shifts shift left join stock_locations place on place.id = shift.location_id
      where shift.staff_id = s.id and shift.clock_out is null) o on true
    left join lateral (
      select round((sum(extract(epoch from coalesce(clock_out, now()) - clock_in)) / 3600)::numeric, 2) as hours,
        count(*) filter (where off_site) as flags
      from warehouse_shifts where staff_id = s.id and clock_in > now() - interval '7 days') w on true
    where s.employer = firm and s.active and p.active is not false);
end $$;

create or replace function clock_in_staff(p_staff uuid, p_location uuid default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  member warehouse_staff;
begin
  select * into member from warehouse_staff where id = p_staff and active for update;
  perform wf.require(member.employer, 'work');
  perform wf.end_forgotten_shifts();
  if wf.name_of_leaver(member.user_id) is not null then
    raise exception '% is archived. Restore them in Team first.', member.name using errcode = '42501';
  elsif exists (select from warehouse_shifts where staff_id = p_staff and clock_out is null) then
    raise exception '% is on shift already.', member.name using errcode = '42501';
  end if;
  insert into warehouse_shifts (employer, staff_id, person_id, location_id) values (member.employer, p_staff, member.user_id, p_location);
end $$;

-- Ends running shifts. One that its person or the office clocks out took as long as it ran, up to 16 hours. Of any other only the person
-- knows when it was over: it ends after twelve hours at most, and waits for the office.
create or replace function wf.end_warehouse_shifts(ids uuid[], clocked_out boolean default false) returns void
language sql security definer set search_path = public as $$
  update warehouse_shifts s set forgotten = not known, clock_out = case when known then now() else least(now(), clock_in + interval '12 hours') end
  from (select id as running, clocked_out and clock_in >= now() - interval '16 hours' as known from warehouse_shifts where id = any (ids)) ended
  where s.id = running and clock_out is null
$$;
create or replace function wf.end_forgotten_shifts() returns void language sql security definer set search_path = public as $$
  select wf.end_warehouse_shifts(array(select id from warehouse_shifts where clock_out is null and clock_in < now() - interval '16 hours'))
$$;

-- Nobody can end the shift of somebody who has left the roster, so it ends with their place there.
create or replace function wf.end_last_shift() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.end_warehouse_shifts(array(select id from warehouse_shifts where staff_id = new.id and clock_out is null));
  return null;
end $$;

-- Whoever is archived is off the roster until they come back: nobody gives them a delivery, or could end their shift.
create or replace function wf.end_leavers_shift() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.end_warehouse_shifts(array(select id from warehouse_shifts where person_id = new.id and clock_out is null));
  return null;
end $$;

create or replace function clock_out_staff(p_staff uuid) returns void language plpgsql security definer set search_path = public as $$
begin
  perform wf.require((select employer from warehouse_staff where id = p_staff), 'work');
  perform wf.end_warehouse_shifts(array(select id from warehouse_shifts where staff_id = p_staff and clock_out is null), true);
end $$;

-- What the crew's own phone shows and does. Somebody who isn't on the roster gets nothing.
create or replace function my_warehouse_staff() returns jsonb language sql stable security definer set search_path = public as $$
  select jsonb_build_object('id', me.id, 'name', me.name, 'role', me.role, 'home_location_id', me.location_id,
    'on_shift', o.id is not null, 'open_location', l.name, 'open_since', o.clock_in)
  from wf.roster() me left join warehouse_shifts o on o.staff_id = me.id and o.clock_out is null
    left join stock_locations l on l.id = o.location_id
  where me.id is not null
$$;

create or replace function wh_my_locations() returns jsonb language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'has_geo', lat is not null and lng is not null) order by created_at), '[]')
  from stock_locations where employer = (wf.roster()).employer
$$;

create or replace function wh_materials() returns jsonb language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'unit', unit, 'barcode', barcode) order by name), '[]')
  from private.materials where employer = (wf.roster()).employer and active
$$;

create or replace function wh_jobs() returns jsonb language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name) order by name), '[]')
  from private.jobs where employer = (wf.roster()).employer and active
$$;

-- A place without a pin, and a phone without a position, flag nothing.
create or replace function wh_clock_in(p_location uuid, p_lat numeric default null, p_lng numeric default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  me warehouse_staff := wf.roster();
  place stock_locations;
begin
  if me.id is null then raise exception 'You aren''t on the warehouse crew any more. Ask the office.' using errcode = '42501'; end if;
  select * into place from stock_locations where id = p_location and employer = me.employer;
  if place.id is null then raise exception 'Pick a location.' using errcode = '22023'; end if;
  perform from warehouse_staff where id = me.id for update;
  perform wf.end_forgotten_shifts();
  if exists (select from warehouse_shifts where staff_id = me.id and clock_out is null) then
    raise exception 'You are on shift already.' using errcode = '42501';
  end if;
  insert into warehouse_shifts (employer, staff_id, person_id, location_id, in_lat, in_lng, off_site)
  values (me.employer, me.id, me.user_id, place.id, p_lat, p_lng, coalesce(wf.metres(place.lat, place.lng, p_lat, p_lng) > coalesce(
    (select geofence_radius_m from client_settings where client_id = me.employer),
    (select default_geofence_radius_meters from app_settings), 500), false));
end $$;

create or replace function wh_clock_out(p_lat numeric default null, p_lng numeric default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  running uuid;
begin
  update warehouse_shifts set out_lat = p_lat, out_lng = p_lng where staff_id = (wf.roster()).id and clock_out is null returning id into running;
  if not found then raise exception 'You aren''t on shift.' using errcode = '42501'; end if;
  perform wf.end_warehouse_shifts(array[running], true);
end $$;
revoke execute on function wf.end_warehouse_shifts, wf.end_forgotten_shifts from public, anon, authenticated;
