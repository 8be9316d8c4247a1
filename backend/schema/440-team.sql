-- What the office does for its crew: people without a login, details, pay, hours and duplicates.

-- A crew member who doesn't use the app. The office keeps the hours.
create or replace function employer_add_managed_worker(
  p_full_name text, p_pay_rate numeric, p_pay_type text, p_trade text, p_level text, p_employer uuid, p_id uuid default gen_random_uuid()
) returns uuid language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(p_employer, 'payroll');
  if coalesce(trim(p_full_name), '') = '' then raise exception 'Enter the person''s full name.' using errcode = '22023'; end if;
  if p_pay_rate < 0 then raise exception 'Pay rate must be a positive number.' using errcode = '22023'; end if;
  -- Sent again after a lost answer it is the same person.
  if exists (select from private.profiles where id = p_id and employer = p_employer and managed) then return p_id; end if;
  insert into private.profiles (id, role, employer, managed, full_name, pay_rate, pay_type, trade, level)
  values (p_id, 'worker', p_employer, true, trim(p_full_name), p_pay_rate, p_pay_type, nullif(p_trade, ''), nullif(p_level, ''));
  return p_id;
end $$;

-- The business of one of its people, for a caller with the right there.
create or replace function wf.employer_for(person uuid, needed text) returns uuid
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid := (select employer from private.profiles where id = person);
begin
  perform wf.require(business, needed);
  return business;
end $$;

-- Keeps what is given of a person's details and leaves the rest. An empty text clears. Terms ask for the right to set pay,
-- and nobody sets the own; who has that right alone sets them, too. The office names those who have no login to do it. A salary is owed from the hire date on. Terms hold from today, or from the day `pay_from` on.
create or replace function employer_set_worker_details(p_worker uuid, p jsonb) returns void
language plpgsql security definer set search_path = public as $$
declare
  kept constant text[] := '{first_name, last_name, phone, job_title, employment_type, hire_date, employment_status, pay_type, bill_rate,
    overtime_eligible, is_lead, address, dob, emergency_name, emergency_phone, certifications, license_no, license_expiry,
    worker_notes, resume_path}';
  terms constant text[] := '{pay_type, bill_rate, overtime_eligible, hire_date}';
  business uuid := wf.employer_for(p_worker, 'read');
  before private.profiles;
  after private.profiles;
  changed text[];
begin
  if not wf.may(business, 'payroll') then perform wf.require(business, 'manage'); end if;
  select * into before from private.profiles where id = p_worker for update;
  after := jsonb_populate_record(before, (
    select coalesce(jsonb_object_agg(key, nullif(value, '""')), '{}') from jsonb_each(p) where key = any (kept)));
  changed := array(select key from jsonb_each(to_jsonb(after)) where value is distinct from to_jsonb(before) -> key);
  if changed && terms or p ->> 'pay_from' <> '' then perform wf.require_pay(p_worker, business); end if;
  if not changed <@ terms then perform wf.require(business, 'manage'); end if;
  if before.managed and trim(p ->> 'full_name') <> '' then
    perform wf.require(business, 'manage');
    update private.profiles set full_name = trim(p ->> 'full_name') where id = p_worker;
  end if;
  perform set_config('wf.pay_from', coalesce(p ->> 'pay_from', ''), true);
  execute format('update private.profiles set (%1$s) = (select %1$s from (select ($1).*) given) where id = $2', array_to_string(kept, ', '))
    using after, p_worker;
end $$;

create or replace function wf.require_pay(person uuid, business uuid) returns void language plpgsql stable as $$
begin
  perform wf.require(business, 'payroll');
  if person = auth.uid() then
    raise exception 'Somebody else in the office has to change your own pay.' using errcode = '42501';
  end if;
end $$;

create or replace function employer_set_worker_lead(p_worker uuid, p_is_lead boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform wf.employer_for(p_worker, 'manage');
  update private.profiles set is_lead = p_is_lead where id = p_worker;
end $$;

-- What isn't given stays as it is. A salary of 0 is none.
create or replace function employer_set_worker_pay(
  p_worker uuid, p_salary_amount numeric default null, p_salary_basis text default null, p_pay_cadence text default null,
  p_from date default null, p_pay_rate numeric default null
) returns void language plpgsql security definer set search_path = public as $$
begin
  perform wf.require_pay(p_worker, wf.employer_for(p_worker, 'payroll'));
  if p_pay_rate < 0 then raise exception 'Pay rate must be a positive number.' using errcode = '22023'; end if;
  if p_salary_amount < 0 then raise exception 'A salary can''t be negative.' using errcode = '22023'; end if;
  if lower(p_salary_basis) not in ('', 'monthly', 'annual')
    or lower(p_pay_cadence) not in ('', 'weekly', 'biweekly', 'semimonthly', 'monthly')
  then
    raise exception 'Choose how often this person is paid from the list.' using errcode = '22023';
  end if;
  perform set_config('wf.pay_from', coalesce(p_from::text, ''), true);
  update private.profiles set salary_amount = nullif(coalesce(p_salary_amount, salary_amount), 0),
    salary_basis = coalesce(nullif(lower(p_salary_basis), ''), salary_basis),
    pay_cadence = coalesce(nullif(lower(p_pay_cadence), ''), pay_cadence), pay_rate = coalesce(p_pay_rate, pay_rate)
  where id = p_worker;
  -- Agreed since they were invited, it outlives the rate in the invitation.
  if p_pay_rate is not null then
    update worker_invites i set pay_rate = null from private.profiles p
    where p.id = p_worker and (i.person = p.id or i.employer = p.employer and lower(trim(i.email)) = lower(trim(p.email)));
  end if;
end $$;

-- The shifts of a business that began in a time, or one person's of them, as the office's views need them, the newest first.
-- Fields without a value are left out: they were half of it.
create or replace function list_time_entries(p_employer uuid, p_from timestamptz default null, p_until timestamptz default null,
  p_worker uuid default null) returns json language sql stable as $$
  select coalesce(json_strip_nulls(json_agg(listed)), '[]') from (
    select id, worker, worked_as, job_id, clock_in, clock_out, breaks, active_break_start, punched_until, in_lat, in_lng, geo_flag,
      geo_distance, injured, hours_accurate, breaks_taken, flagged_review, correction_notes, note, task_notes, worker_added, attested_at,
      unsigned_at, edited_at, edited_by, approved, approved_by, approved_at
    from time_entries
    where employer = p_employer and clock_in >= coalesce(p_from, '-infinity') and clock_in < coalesce(p_until, 'infinity')
      and (p_worker is null or worker = p_worker)
    order by clock_in desc, id) listed
$$;

-- Seconds of a break that has ended, as far as it lies within the shift; null where it doesn't.
create or replace function wf.pause(break jsonb, began timestamptz, ended timestamptz) returns float language sql stable as $$
  select coalesce(
    nullif(greatest(0, case when break ->> 'end_time' is not null then
      date_part('epoch', least((break ->> 'end_time')::timestamptz, ended) - greatest((break ->> 'start_time')::timestamptz, began)) end), 0),
    case when break is not null and ((break ->> 'start_time')::timestamptz >= ended) is not true then 0 end)
$$;

-- The same of all breaks of a shift. Most have one at most, and going through a list takes three times as long.
create or replace function wf.rest(breaks jsonb, began timestamptz, ended timestamptz) returns table (rest float) language sql stable as $$
  select case when jsonb_array_length(breaks) > 1 then (select sum(wf.pause(break, began, ended)) from jsonb_array_elements(breaks) break)
    else wf.pause(breaks -> 0, began, ended) end
$$;

-- What people are owed follows from all the shifts there ever were: when each began, how many seconds it took, and how many of
-- them were breaks. One answer, so that nobody who clocks in meanwhile moves a shift from one part of it to another.
create or replace function list_paid_time(p_employer uuid) returns json language sql stable as $$
  select coalesce(json_agg(t), '[]') from (
    select worker, worked_as, approved, worker_added, geo_flag,
      array_agg(array[date_part('epoch', clock_in), date_part('epoch', clock_out - clock_in), rest]) as shifts
    from time_entries, wf.rest(breaks, clock_in, clock_out) where employer = p_employer
    group by worker, worked_as, approved, worker_added, geo_flag) t
$$;

-- By which rules the lunch came off, and when. The pages ask `heldAt`.
create or replace function wf.pay_rules(business uuid)
returns table (since timestamptz, until timestamptz, auto_lunch boolean, longer_than float, lunch float) language sql stable as $$
  select coalesce(lag(ended) over (order by place), '-infinity'), coalesce(ended, 'infinity'), (held ->> 'auto_lunch')::boolean,
    coalesce(nullif((held ->> 'auto_lunch_threshold_min')::float, 0), 300), coalesce(nullif((held ->> 'auto_lunch_deduct_min')::float, 0), 30)
  from client_settings s
    cross join lateral jsonb_array_elements(coalesce(s.earlier_rules, '[]') || jsonb_build_object('auto_lunch', s.auto_lunch,
      'auto_lunch_threshold_min', s.auto_lunch_threshold_min, 'auto_lunch_deduct_min', s.auto_lunch_deduct_min)) with ordinality known (held, place)
    cross join lateral (select (held ->> 'until')::timestamp at time zone wf.zone(business) as ended) period
  where s.client_id = business
$$;

-- The shifts of a business with their paid hours: punched breaks come off, or else the lunch of long ones. The pages work out the
-- hours of single shifts alike in `netHoursOf`. What somebody added for themselves counts once it is approved.
create or replace function wf.worked(p_employer uuid, first timestamptz default '-infinity', last timestamptz default 'infinity', on_jobs boolean default false)
returns table (
  worker uuid, record uuid, job_id uuid, code text, clock_in timestamptz, clock_out timestamptz, flagged boolean, counts boolean, hours float
) language sql stable as $$
  select worker, coalesce(worked_as, worker), job_id, cost_category, clock_in, clock_out, flagged_review, approved or not worker_added,
    greatest(0, took / 60 - coalesce(rest / 60, case when auto_lunch and took / 60 > longer_than then lunch end, 0)) / 60
  from time_entries left join wf.pay_rules(p_employer) on clock_in >= since and clock_in < until, wf.rest(breaks, clock_in, clock_out),
    lateral (select date_part('epoch', clock_out - clock_in) as took) length
  where employer = p_employer and clock_in >= first and clock_in < last and (job_id is not null or not on_jobs) offset 0 -- or the hours are worked out for each sum that they go into
$$;

-- What an hour cost the business by some terms of pay. A salary is spread over a full-time year, as in `effHourly` on the pages.
create or replace function wf.hourly_cost(terms jsonb) returns numeric language sql immutable as $$
  select case when lower(terms ->> 'pay_type') = 'salary' and (terms ->> 'salary_amount')::numeric > 0
    then round((terms ->> 'salary_amount')::numeric * case lower(terms ->> 'salary_basis') when 'annual' then 1 else 12 end / 2080, 2)
    else coalesce((terms ->> 'pay_rate')::numeric, 0) end
$$;

-- What an hour of each person cost, from one change of their pay to the next: a raise makes no old hour dearer. Who may not see pay
-- gets nothing.
create or replace function wf.hourly_costs(p_employer uuid) returns table (worker uuid, record uuid, since timestamptz, until timestamptz, rate float)
language sql stable as $$
  select id, r.record, coalesce(lag(ended) over (partition by id, r.record order by place), '-infinity'), coalesce(ended, 'infinity'),
    wf.hourly_cost(terms)::float
  from profiles p
    cross join lateral (
      select id as record, p.earlier_pay, jsonb_build_object('pay_type', p.pay_type, 'pay_rate', p.pay_rate,
        'salary_amount', p.salary_amount, 'salary_basis', p.salary_basis) as latest
      union all select (other ->> 'record')::uuid, other -> 'earlier_pay', other from jsonb_array_elements(p.other_pay) other) r
    cross join lateral jsonb_array_elements(coalesce(r.earlier_pay, '[]') || r.latest) with ordinality held (terms, place)
    cross join lateral (select (terms ->> 'until')::timestamp at time zone wf.zone(p_employer) as ended) period
  where p.employer = p_employer
$$;

-- What each of the crew worked in that time. There are tens of thousands of shifts, so it answers sums.
create or replace function crew_time(p_employer uuid, p_from timestamptz default null, p_until timestamptz default null)
returns json language sql stable as $$
  select coalesce(json_agg(c), '[]') from (
    select w.worker, count(*) as count, count(*) filter (where clock_out is null) as open, count(*) filter (where flagged) as flagged,
      coalesce(sum(hours) filter (where counts), 0) as hours, coalesce(sum(hours * rate) filter (where counts), 0) as cost,
      coalesce(json_agg(clock_in) filter (where counts and clock_out is null), '[]') as running
    from wf.worked(p_employer, coalesce(p_from, '-infinity'), coalesce(p_until, 'infinity')) w
      left join wf.hourly_costs(p_employer) c on c.worker = w.worker and c.record = w.record and clock_in >= since and clock_in < until
    group by w.worker) c
$$;

-- The same for each job, person and kind of work, of closed shifts: all there ever were, or those that began in some days. What
-- a job's hours cost is answered here alone.
create or replace function wf.job_work(p_employer uuid, first date default '-infinity', last date default 'infinity')
returns table (job_id uuid, worker uuid, code text, hours float, cost float) language sql stable as $$
  select job_id, w.worker, code, sum(hours), sum(hours * coalesce(rate, 0))
  from wf.worked(p_employer, first::timestamp at time zone wf.zone(p_employer), (last + 1)::timestamp at time zone wf.zone(p_employer), true) w
    left join wf.hourly_costs(p_employer) c on c.worker = w.worker and c.record = w.record and clock_in >= since and clock_in < until
  where clock_out is not null and counts
  group by job_id, w.worker, code
$$;
create or replace function job_work(p_employer uuid, p_jobs uuid[] default null) returns json language sql stable as $$
  select coalesce(json_agg(w), '[]') from wf.job_work(p_employer) w where p_jobs is null or job_id = any (p_jobs)
$$;

-- The same for what was paid to the crew.
create or replace function list_worker_payments(p_employer uuid) returns json language sql stable as $$
  select coalesce(json_agg(p order by paid_on desc, created_at desc nulls last, id), '[]') from worker_payments p where employer = p_employer
$$;

-- What somebody looks at before they approve a shift.
create or replace function wf.hours_in(shift time_entries) returns jsonb language sql stable as $$
  select jsonb_build_array(shift.clock_in, shift.clock_out, jsonb_strip_nulls(coalesce(shift.breaks, '[]')),
    coalesce(shift.flagged_review, false), coalesce(shift.correction_notes, ''))
$$;

-- Approves closed shifts, which answers what they were flagged for, and tells how many. `p_shown` are the shifts as whoever approves them
-- saw them: what was corrected or asked for since waits for a look of its own. So do those over 16 hours, unless they are meant (`p_long`).
create or replace function approve_time_entries(p_ids uuid[] default null, p_shown jsonb default null, p_long boolean default false,
  p_note text default null) returns integer language plpgsql as $$
declare
  approved_now integer;
begin
  update time_entries t set approved = true, approved_by = auth.uid(), approved_at = now(), flagged_review = false,
    correction_notes = coalesce(concat_ws(' · ', nullif(correction_notes, ''), p_note), correction_notes)
  from (
    select id, null::time_entries as seen from unnest(p_ids) id
    union all
    select id, s from jsonb_populate_recordset(null::time_entries, p_shown) s) shown
  where t.id = shown.id and not t.approved and (p_long or t.clock_out - t.clock_in <= interval '16 hours') and t.clock_out is not null
    and (p_shown is null or wf.hours_in(t) = wf.hours_in(seen));
  get diagnostics approved_now = row_count;
  return approved_now;
end $$;

-- Puts one person in the place of another wherever the records of a business name them. Signatures stay with the name they were
-- given under, unless both are the same.
create or replace function wf.replace_person(firm uuid, old_one uuid, new_one uuid, signatures boolean) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  place record;
  found integer;
  moved jsonb := '{}';
begin
  update specialist_endorsements set profile_id = new_one where profile_id = old_one and employer_id = firm;
  for place in
    select c.conrelid::regclass as held_in, a.attname as named
    from pg_constraint c
    join pg_attribute a on a.attrelid = c.conrelid and a.attnum = any (c.conkey) and a.attname <> 'employer'
    join pg_attribute e on e.attrelid = c.conrelid and e.attname = 'employer'
    where c.contype = 'f' and c.confrelid = 'private.profiles'::regclass
      and (signatures or c.conrelid not in ('safety_ack'::regclass, 'flha_ack'::regclass))
  loop
    execute format('update %s set %I = $1 where %2$I = $2 and employer = $3', place.held_in, place.named) using new_one, old_one, firm;
    get diagnostics found = row_count;
    moved := moved || jsonb_build_object(place.held_in::text, found);
  end loop;
  update expenses set paid_by = new_one where paid_by = old_one and client_id = firm;
  return moved;
end $$;

revoke execute on function wf.replace_person from public, anon, authenticated;

-- Ends what is owed by one of two records of a person, and leaves it inactive: it is another's from now on.
create or replace function wf.retire_record(record uuid) returns void language plpgsql security definer set search_path = public as $$
begin
  perform set_config('wf.pay_from', '-infinity', true);
  update private.profiles set active = false, salary_amount = null, other_pay = '[]' where id = record;
  perform set_config('wf.pay_from', '', true);
end $$;

-- Makes the pay of two records one person's. Hours keep the terms that they were worked under; those that had none get the other's. A
-- salary is owed once at a time: that of the record which goes ends with the pay period before the other's.
create or replace function wf.join_pay(gone_id uuid, kept_id uuid) returns void language plpgsql security definer set search_path = public as $$
declare
  gone private.profiles;
  kept private.profiles;
  began date;
begin
  select * into kept from private.profiles where id = kept_id;
  select * into gone from private.profiles where id = gone_id and employer = kept.employer;
  if not found then return; end if;
  if not wf.is_paid(kept) then
    perform set_config('wf.pay_from', '-infinity', true);
    update private.profiles set hire_date = coalesce(hire_date, gone.hire_date), pay_type = gone.pay_type, pay_rate = gone.pay_rate,
      bill_rate = gone.bill_rate, salary_amount = gone.salary_amount, salary_basis = gone.salary_basis, pay_cadence = gone.pay_cadence,
      overtime_eligible = gone.overtime_eligible, earlier_pay = gone.earlier_pay, other_pay = kept.other_pay || gone.other_pay
    where id = kept_id;
  elsif wf.is_paid(gone) then
    update time_entries set worked_as = gone_id where worker = gone_id and employer = kept.employer and worked_as is null;
    update warehouse_shifts set worked_as = gone_id where person_id = gone_id and employer = kept.employer and worked_as is null;
    gone.left_on := coalesce(gone.left_on, wf.today(kept.employer));
    if lower(kept.pay_type) = 'salary' then
      began := coalesce(kept.hire_date, (select wf.day_of(min(clock_in), kept.employer) from time_entries where worker = kept_id), wf.day_of(kept.created_at, kept.employer));
      gone.left_on := least(gone.left_on, case lower(gone.pay_cadence)
        when 'monthly' then date_trunc('month', began)::date
        when 'semimonthly' then date_trunc('month', began)::date + case when extract(day from began) > 15 then 15 else 0 end
        else began end - 1);
    end if;
    update private.profiles set other_pay = kept.other_pay || gone.other_pay || (
      select jsonb_object_agg(key, value) || jsonb_build_object('record', gone_id) from jsonb_each(to_jsonb(gone))
      where key in ('pay_type', 'pay_rate', 'salary_amount', 'salary_basis', 'pay_cadence', 'hire_date', 'left_on', 'earlier_pay'))
    where id = kept_id;
    -- Whose own terms have ended goes on by those of the other record.
    if greatest(kept.pay_rate, kept.salary_amount, 0) = 0 then
      perform set_config('wf.pay_from', '', true);
      update private.profiles set pay_type = gone.pay_type, pay_rate = gone.pay_rate, salary_amount = gone.salary_amount,
        salary_basis = gone.salary_basis, pay_cadence = gone.pay_cadence where id = kept_id;
    end if;
  end if;
end $$;

-- Whether anything was ever agreed on with somebody. It may have ended.
create or replace function wf.is_paid(person private.profiles) returns boolean language sql immutable as $$
  select coalesce(person.pay_rate, 0) > 0 or coalesce(person.salary_amount, 0) > 0 or person.earlier_pay <> '[]'
$$;
revoke execute on function wf.retire_record, wf.join_pay from public, anon, authenticated;

-- Two records turn out to be one person's, and the same hours may stand under both: the office looks at them again.
create or replace function wf.doubt_joined(shifts uuid[]) returns void language sql as $$
  select wf.look_again(array(select id from time_entries t where id = any (shifts) and clock_out is not null and wf.is_doubled(t)))
$$;

-- They may also be on the clock under both. The shift of the record that stays goes on, and the other ends where that began.
create or replace function wf.join_running(gone uuid, kept uuid) returns void language sql as $$
  update time_entries t set clock_out = greatest(t.clock_in, own.clock_in), flagged_review = true
  from time_entries own
  where t.worker = gone and t.clock_out is null and own.worker = kept and own.clock_out is null
$$;

-- Moves all that a business keeps of a duplicate onto the person it keeps, and retires the duplicate.
create or replace function merge_worker(p_from uuid, p_to uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  firm uuid := wf.employer_for(p_to, 'payroll');
  mine uuid[];
  moved jsonb;
begin
  if p_from = p_to then raise exception 'Pick two different workers.' using errcode = '22023'; end if;
  -- Whoever isn't on the team any more may still have payments here.
  if not exists (select from private.profiles where id = p_from and employer = firm)
    and not exists (select from worker_payments where worker = p_from and employer = firm)
  then
    raise exception 'These two people don''t work for the same business.' using errcode = '42501';
  end if;
  perform wf.require_pay(p_to, firm);
  -- only the owner retires office users
  if exists (select from private.profiles where id = p_from and employer = firm and role = 'staff') then perform wf.require(firm, 'own'); end if;
  -- what both have, the kept person keeps
  delete from job_crew d using job_crew k where d.employer = firm and d.worker = p_from and k.worker = p_to and k.job_id = d.job_id;
  delete from specialist_endorsements d using specialist_endorsements k
  where d.employer_id = firm and d.profile_id = p_from and k.profile_id = p_to and k.type = d.type;
  -- On the roster, too, whoever is on shift stays so.
  update warehouse_shifts s set staff_id = kept.id
  from warehouse_staff kept, warehouse_staff gone
  where kept.user_id = p_to and kept.active and gone.user_id = p_from and gone.active and gone.employer = firm and s.staff_id = gone.id
    and s.clock_out is null and not exists (select from warehouse_shifts where staff_id = kept.id and clock_out is null);
  update warehouse_staff set active = false
  where employer = firm and user_id = p_from and exists (select from warehouse_staff where user_id = p_to and active);

  perform wf.join_pay(p_from, p_to);
  perform wf.join_running(p_from, p_to);
  mine := array(select id from time_entries where worker = p_from and employer = firm);
  moved := wf.replace_person(firm, p_from, p_to, false);
  -- What still ran under it would end with it.
  perform wf.retire_record(id) from private.profiles where id = p_from and employer = firm;
  perform wf.doubt_joined(mine);
  return jsonb_build_object('payments', moved -> 'worker_payments', 'time_entries', moved -> 'time_entries');
end $$;
