-- What crew members ask about their hours and pay: all of them in one list, their signature under a period, a
-- correction, a shift that the phone missed, a payment that arrived.

-- A phone that clocked in before it ever read who employs its owner leaves the employer out.
create or replace function wf.employ_shift() returns trigger language plpgsql as $$
begin
  if new.worker = auth.uid() then new.employer := wf.crew_of(); end if;
  return new;
end $$;

-- What time it is. Phones may be wrong about it, and are told.
create or replace function office_time() returns timestamptz language sql stable as $$ select now() $$;

-- One list and no rows, of which the interface would cut off all beyond the first thousand. The clock asks for the
-- latest only, and always hears of a shift that is still open. Whoever is archived hears nothing, and keeps what the phone knows.
create or replace function my_time_entries(p_since timestamptz default null, p_before timestamptz default null) returns jsonb
language sql stable security definer set search_path = public as $$
  select case when wf.person() is not null then coalesce(jsonb_agg(to_jsonb(t) - 'punched_breaks' order by clock_in desc), '[]') end from time_entries t
  where worker = any ((select wf.selves())::uuid[]) and (p_since is null or clock_in >= p_since or clock_out is null)
    and (p_before is null or clock_in < p_before and clock_out is not null)
$$;

-- A shift that somebody deleted is gone for good. One that is missing without that was lost with a backup older than it.
create table if not exists wf.deleted_shifts (
  id uuid primary key,
  deleted_at timestamptz not null default now()
);
create or replace function wf.remember_deleted() returns trigger language plpgsql security definer set search_path = public as $$
begin
  insert into wf.deleted_shifts values (old.id) on conflict do nothing;
  return null;
end $$;

create or replace function wf.is_deleted_shift(shift uuid) returns boolean language sql stable security definer set search_path = public as $$
  select exists (select from wf.deleted_shifts where id = shift) and not exists (select from time_entries where id = shift)
$$;

-- Which of the shifts that a phone knows were lost. It has them still, and sends them again.
create or replace function lost_shifts(p_ids uuid[]) returns uuid[] language sql stable security definer set search_path = public as $$
  select array_agg(lost) from unnest(p_ids[1:100]) lost
  where wf.person() is not null and not exists (select from time_entries where id = lost)
    and not exists (select from wf.deleted_shifts where id = lost)
$$;

-- Signs the hours of some days, as the days are where the business works, or else on the phone that shows them. `p_shown` are the
-- shifts as they stood there: what the office has corrected since was never read, and waits for a signature of its own.
create or replace function worker_attest_period(p_from date, p_to date, p_sig text, p_zone text default null, p_shown jsonb default null)
returns integer
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.crew_of();
  zone text := coalesce((select time_zone from client_settings where client_id = business), p_zone, wf.zone(business));
  signed integer;
begin
  if p_from > p_to then raise exception 'The period ends before it begins.' using errcode = '22023'; end if;
  if coalesce(trim(p_sig), '') = '' then raise exception 'Type your full name to sign.' using errcode = '22023'; end if;
  update time_entries t set attested_at = now(), attest_signature = trim(p_sig), unsigned_at = null
  where worker = any ((select wf.selves())::uuid[]) and clock_out is not null and not approved and flagged_review is not true
    and attested_at is null and (clock_in at time zone zone)::date between p_from and p_to
    and (p_shown is null or exists (
      select from jsonb_populate_recordset(null::time_entries, p_shown) shown
        cross join wf.rest(t.breaks, t.clock_in, t.clock_out) now cross join wf.rest(shown.breaks, t.clock_in, t.clock_out) before
      where (shown.id, shown.clock_in, shown.clock_out) = (t.id, t.clock_in, t.clock_out)
        and (shown.breaks is null or before.rest is not distinct from now.rest)));
  get diagnostics signed = row_count;
  return signed;
end $$;

create or replace function worker_flag_correction(p_id uuid, p_note text) returns void
language plpgsql security definer set search_path = public as $$
begin
  if coalesce(trim(p_note), '') = '' then raise exception 'Describe what''s wrong.' using errcode = '22023'; end if;
  update time_entries set flagged_review = true, flagged_for_end = false, correction_notes = trim(p_note)
  where id = p_id and worker = any ((select wf.selves())::uuid[]) and clock_out is not null and not approved and attested_at is null;
  if not found then
    raise exception 'This shift can''t be sent back any more. Talk to the office about it.' using errcode = '42501';
  end if;
end $$;

-- It waits for the office like a disputed shift, and counts in no hours or pay until somebody approves it.
create or replace function worker_add_missed_shift(
  p_clock_in timestamptz, p_clock_out timestamptz, p_reason text, p_job uuid default null, p_cost text default null
) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  me uuid := wf.person();
  business uuid := wf.crew_of();
  made uuid;
begin
  if business is null then
    raise exception 'Only crew members of a business can add a shift.' using errcode = '42501';
  end if;
  if coalesce(trim(p_reason), '') = '' then
    raise exception 'Add a quick reason so the office can approve it.' using errcode = '22023';
  end if;
  if not coalesce(p_clock_out > p_clock_in, false) then
    raise exception 'Finish time must be after start time.' using errcode = '22023';
  end if;
  -- Phones are a little ahead now and then.
  if p_clock_out > now() + interval '5 minutes' then
    raise exception 'This shift isn''t over yet.' using errcode = '22023';
  end if;
  if p_clock_out - p_clock_in > interval '24 hours' then
    raise exception 'A shift can''t be longer than 24 hours.' using errcode = '22023';
  end if;
  if p_job is not null and not exists (select from private.jobs where id = p_job and employer = business) then
    raise exception 'This job isn''t one of your employer''s.' using errcode = '42501';
  end if;
  perform pg_advisory_xact_lock(hashtextextended('missed shifts ' || me, 0));
  -- Sent again after its answer got lost, it is the same shift.
  update time_entries set job_id = p_job, cost_category = p_cost, correction_notes = trim(p_reason)
  where worker = me and worker_added and not approved and clock_in = p_clock_in and clock_out = p_clock_out returning id into made;
  if found then return made; end if;
  if exists (
    select from time_entries t where worker = any ((select wf.selves())::uuid[]) and clock_in < p_clock_out
      and wf.end_of(t) > p_clock_in)
  then
    raise exception 'You already have a shift at that time. Ask for a correction of that one instead.' using errcode = '23P01';
  end if;
  insert into time_entries (employer, worker, job_id, cost_category, clock_in, clock_out, worker_added, flagged_review, correction_notes)
  values (business, me, p_job, p_cost, p_clock_in, p_clock_out, true, true, trim(p_reason)) returning id into made;
  return made;
end $$;

-- What a person was paid, on every record that the employer keeps of them. Why a payment was voided stays with the office.
create or replace function my_worker_payments() returns jsonb
language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(to_jsonb(p) - 'void_reason' order by paid_on desc, created_at desc nulls last, id), '[]') from worker_payments p
  where worker = any ((select wf.selves())::uuid[])
$$;

create or replace function worker_confirm_payment(p_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  update worker_payments set worker_confirmed_at = coalesce(worker_confirmed_at, now())
  where id = p_id and worker = any ((select wf.selves())::uuid[]) and not voided;
  if not found then raise exception 'The office has taken this payment back.' using errcode = '42501'; end if;
end $$;

create or replace function worker_confirm_return(p_id uuid) returns void
language plpgsql security definer set search_path = public as $$
begin
  update worker_payments set return_confirmed_at = coalesce(return_confirmed_at, now())
  where id = p_id and worker = any ((select wf.selves())::uuid[]) and return_requested_at is not null;
  if not found then raise exception 'Nobody has asked for this payment back.' using errcode = '42501'; end if;
end $$;

-- An injury that somebody ticks at the end of a shift rings in the office at once, as a reported one does.
create or replace function wf.tell_injury() returns trigger language plpgsql security definer set search_path = public as $$
declare
  -- What was noted before, as why the office had changed the shift, would hide it on a phone.
  said constant text := coalesce(nullif(substr(new.task_notes, length(nullif(old.task_notes, '') || ' · ') + 1), ''), new.task_notes);
begin
  perform wf.tell_office(new.employer, 'Injury at clock-out: ' || coalesce((select full_name from private.profiles where id = new.worker), 'a worker'),
    concat_ws(' · ', (select name from private.jobs where id = new.job_id), left(said, 200), 'Call them, and file the incident.'),
    'view-team-safety');
  return null;
end $$;
revoke execute on function wf.tell_injury from public, anon, authenticated;

-- Whoever is archived can't clock out any more. Their running shift ends now, or where a forgotten one does, and the office looks at it:
-- open, it would never be paid. Somebody who was archived by mistake may be at work, and ends it later.
create or replace function wf.end_running_shift() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update time_entries t set clock_out = least(now(), wf.end_of(t)), cut_off = least(now(), wf.end_of(t)), flagged_review = true
  where worker = new.id and clock_out is null;
  return null;
end $$;
revoke execute on function wf.end_running_shift from public, anon, authenticated;
