-- What payroll makes of the warehouse's shifts: which of them count, and what the office has to settle before.

-- How each shift stands: it counts (`paid`), it lies before the day on which warehouse hours joined payroll (`early`), nobody
-- on the team is known to have worked it (`unassigned`), nobody ended it (`forgotten`), or its person has other hours at that time (`double`),
-- which of a forgotten one only its end can tell. The excluded ones stay on record and are in none of them. Without a day to begin on those
-- alone count that somebody included.
create or replace function wf.warehouse_pay(business uuid, people uuid[] default null) returns table (
  id uuid, person_id uuid, worked_as uuid, person text, location text, clock_in timestamptz, clock_out timestamptz, hours numeric, standing text
) language sql stable security definer set search_path = public as $$
  select s.id, s.person_id, s.worked_as, coalesce(p.full_name, p.business, r.name), l.name, s.clock_in, s.clock_out,
    round(extract(epoch from s.clock_out - s.clock_in) / 3600, 2),
    case
      when s.payroll_action is distinct from 'include' and s.clock_in < c.payroll_warehouse_from::timestamp at time zone wf.zone(s.employer)
        then 'early'
      when s.person_id is null then 'unassigned'
      when s.forgotten then 'forgotten'
      when exists (
        select from time_entries t where worker = any (wf.records_of(s.person_id)) and t.employer = s.employer
          and clock_in < coalesce(s.clock_out, now()) - interval '1 minute' and wf.end_of(t) > s.clock_in + interval '1 minute')
        or exists (
          select from warehouse_shifts o where o.person_id = any (wf.records_of(s.person_id)) and o.id <> s.id
            and not o.forgotten and o.payroll_action is distinct from 'exclude'
            and o.clock_in < coalesce(s.clock_out, now()) and coalesce(o.clock_out, now()) > s.clock_in)
        then 'double'
      else 'paid' end
  from warehouse_shifts s
  join client_settings c on c.client_id = s.employer and (c.payroll_warehouse_from is not null or s.payroll_action = 'include')
  join warehouse_staff r on r.id = s.staff_id
  left join stock_locations l on l.id = s.location_id
  left join private.profiles p on p.id = s.person_id
  where s.employer = warehouse_pay.business and s.payroll_action is distinct from 'exclude' and (people is null or s.person_id = any (people))
$$;

create or replace function payroll_warehouse_sessions(p_employer uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.require(p_employer, 'read');
  return (
    with shifts as materialized (select * from wf.warehouse_pay(p_employer) where clock_out is not null order by clock_in desc)
    select jsonb_build_object(
      'enabled_from', (select payroll_warehouse_from from client_settings where client_id = p_employer),
      'has_shifts', exists (select from warehouse_shifts where employer = p_employer),
      'sessions', coalesce(jsonb_agg(jsonb_build_object('id', id, 'person_id', person_id, 'worked_as', worked_as, 'clock_in', clock_in,
        'clock_out', clock_out, 'location', location)) filter (where standing = 'paid'), '[]'),
      'unassigned', jsonb_build_object(
        'count', count(*) filter (where standing = 'unassigned'),
        'hours', coalesce(sum(hours) filter (where standing = 'unassigned'), 0),
        'shifts', coalesce(jsonb_agg(jsonb_build_object('id', id, 'crew', person, 'location', location, 'clock_in', clock_in,
          'hours', hours)) filter (where standing = 'unassigned'), '[]')),
      'duplicates', coalesce(jsonb_agg(jsonb_build_object('id', id, 'person', person, 'location', location, 'clock_in', clock_in,
        'clock_out', clock_out, 'hours', hours)) filter (where standing = 'double'), '[]'),
      'forgotten', coalesce(jsonb_agg(jsonb_build_object('id', id, 'person', person, 'location', location, 'clock_in', clock_in,
        'clock_out', clock_out, 'hours', hours)) filter (where standing = 'forgotten'), '[]'),
      'before_cutover', coalesce(jsonb_agg(jsonb_build_object('id', id, 'person', person, 'location', location, 'clock_in', clock_in,
        'hours', hours)) filter (where standing = 'early'), '[]'))
    from shifts);
end $$;

-- The signed-in person's own, as payroll counts them, with the one that is still running.
create or replace function my_warehouse_sessions() returns jsonb
language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'worker', person_id, 'worked_as', worked_as, 'clock_in', clock_in,
    'clock_out', clock_out) order by clock_in desc), '[]')
  from wf.warehouse_pay(wf.crew_of(), wf.selves()) where standing = 'paid'
$$;

-- Takes warehouse hours out of payroll again. Those that have counted stay in it if `p_keep` says so: they may be paid. So do those that
-- wait for the office.
create or replace function stop_warehouse_pay(p_employer uuid, p_keep boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(p_employer, 'payroll');
  if p_keep then
    update warehouse_shifts set payroll_action = 'include' where id in (select id from wf.warehouse_pay(p_employer) where standing <> 'early');
  else
    update warehouse_shifts s set payroll_action = null from client_settings c
    where s.employer = p_employer and c.client_id = p_employer and s.payroll_action = 'include'
      and s.clock_in >= c.payroll_warehouse_from::timestamp at time zone wf.zone(p_employer);
  end if;
  update client_settings set payroll_warehouse_from = null where client_id = p_employer;
end $$;

-- Settles one shift that doesn't count by itself. `p_end` is when one really ended that was clocked out too late, or not at all.
create or replace function resolve_warehouse_shift(p_id uuid, p_action text, p_person uuid default null, p_note text default null,
  p_end timestamptz default null) returns void language plpgsql security definer set search_path = public as $$
declare
  shift warehouse_shifts;
begin
  select * into shift from warehouse_shifts where id = p_id for update;
  perform wf.require(shift.employer, 'payroll');
  if p_action = 'assign' then
    if not exists (select from private.profiles where id = p_person and employer = shift.employer) then
      raise exception 'Choose somebody of your team.' using errcode = '22023';
    end if;
    -- One from before the first day, included by hand, stays so.
    update warehouse_shifts set person_id = p_person, payroll_action = coalesce(payroll_action, 'assign') where id = p_id;
  elsif p_action = 'end' then
    if not coalesce(p_end > shift.clock_in and p_end <= least(now(), shift.clock_in + interval '24 hours'), false) then
      raise exception 'Enter when this shift ended, within a day of its start.' using errcode = '22023';
    end if;
    update warehouse_shifts set clock_out = p_end, forgotten = false where id = p_id and clock_out is not null;
  elsif p_action = 'include' or p_action = 'exclude' and trim(p_note) <> '' then
    update warehouse_shifts set payroll_action = p_action, payroll_note = trim(p_note) where id = p_id;
  else
    raise exception 'Say why this shift isn''t paid.' using errcode = '22023';
  end if;
end $$;
