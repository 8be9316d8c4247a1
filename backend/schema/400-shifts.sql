-- The crew's hours.

-- Whoever adds hours up goes through the breaks as a list of times. One that can't be read would keep a whole crew from its pay.
create or replace function wf.are_breaks(breaks jsonb) returns boolean language plpgsql immutable as $$
begin
  perform (b ->> 'start_time')::timestamptz, (b ->> 'end_time')::timestamptz from jsonb_array_elements(breaks) b;
  return not jsonb_path_exists(breaks, 'strict $[*] ? (@.type() != "object")');
exception when others then
  return false;
end $$;

-- A shift. Its id is made on the device, so that a write that is sent again finds the same row.
create table if not exists time_entries (
  id uuid primary key default gen_random_uuid(),
  employer uuid references private.profiles on delete cascade,
  worker uuid not null references private.profiles,
  job_id uuid,
  task_id uuid,
  cost_category text,
  clock_in timestamptz not null,
  clock_out timestamptz,
  breaks jsonb default '[]' constraint breaks_readable check (wf.are_breaks(breaks)),
  active_break_start timestamptz,
  -- All breaks as its worker's devices told them. Those above follow from these, unless the office has corrected the shift since.
  punched_breaks jsonb,
  in_lat numeric,
  in_lng numeric,
  out_lat numeric,
  out_lng numeric,
  geo_distance numeric,
  geo_flag boolean default false,
  note text,
  task_notes text,
  breaks_taken boolean,
  injured boolean,
  hours_accurate boolean,
  flagged_review boolean default false,
  correction_notes text,
  worker_added boolean not null default false,
  attested_at timestamptz,
  attest_signature text,
  unsigned_at timestamptz,
  approved boolean not null default false,
  approved_by uuid,
  approved_at timestamptz,
  edited_by uuid,
  edited_at timestamptz,
  -- When it ended because its worker was archived.
  cut_off timestamptz,
  -- The record that it was worked under, once that has become one with its worker's: the hours keep their terms of pay.
  worked_as uuid,
  -- Until when a device of its worker still sent punches for it, though it had ended on another or in the office.
  punched_until timestamptz,
  -- Whether the office looks at it only because nobody had ended it, or a break. What a phone says later may settle that.
  flagged_for_end boolean not null default false,
  foreign key (job_id, employer) references private.jobs (id, employer)
);
create index if not exists time_entries_newest on time_entries (employer, clock_in desc);
create index if not exists time_entries_worker on time_entries (worker, clock_in desc);
create index if not exists time_entries_job on time_entries (job_id, clock_in desc);
create index if not exists time_entries_open on time_entries (employer) where clock_out is null;
create index if not exists time_entries_latest on time_entries (clock_in desc);

select wf.name_steps('give_work', 'employ_shift', 'guard_shift', 'doubt_times', 'doubt_doubled', 'doubt_end', 'unsign',
  'without_lost_job', 'log_activity', 'remember_deleted', 'doubt_both', 'tell_injury');
-- A shift that the office begins runs on the phone of whoever works it.
create or replace trigger before_10_give_work before insert or update of worker on time_entries
  for each row when (new.clock_out is null) execute function wf.give_work('worker', 'also who has left');
create or replace trigger before_20_employ before insert on time_entries for each row
  when (new.employer is null and current_user = 'authenticated') execute function wf.employ_shift();
create or replace trigger before_30_guard before insert or update on time_entries for each row
  when (current_user in ('anon', 'authenticated')) execute function wf.guard_shift();
-- The office looks at what the guard has let through.
create or replace trigger before_40_times before insert or update on time_entries for each row
  when (current_user = 'authenticated' and (new.clock_in > now() or new.clock_out > now() or new.clock_out < new.clock_in
    or new.clock_out > new.clock_in + interval '16 hours' or new.clock_in < '2020-01-01'))
  execute function wf.doubt_times();
create or replace trigger before_50_twice before insert or update of worker, clock_in, clock_out on time_entries for each row
  when (current_user = 'authenticated' and new.clock_out is not null and not new.approved) execute function wf.doubt_doubled();
-- Nobody ended the shift, or its break: the office asks.
create or replace trigger before_60_unended before insert or update on time_entries for each row
  when (current_user = 'authenticated') execute function wf.doubt_end();
create or replace trigger before_70_unsign before update on time_entries for each row
  when (old.attested_at is not null
    and ((old.clock_in, old.clock_out, old.breaks) is distinct from (new.clock_in, new.clock_out, new.breaks)
      or old.worker <> new.worker and current_user = 'authenticated'))
  execute function wf.unsign();
create or replace trigger before_80_without_lost_job before insert or update of job_id on time_entries for each row
  when (new.job_id is not null and new.worker = auth.uid()) execute function wf.without_lost_job();
-- The office reads in the trail who it was.
create or replace trigger after_10_log_activity after insert or delete on time_entries for each row when (auth.uid() is not null)
  execute function wf.log_activity('employer', 'cost_category', 'Shift');
-- Of changes only the end and the approval are news.
create or replace trigger after_20_log_changes after update on time_entries for each row
  when (auth.uid() is not null and (old.clock_out is distinct from new.clock_out or old.approved <> new.approved))
  execute function wf.log_activity('employer', 'cost_category', 'Shift');
-- A late punch doesn't bring a deleted shift back.
create or replace trigger after_30_remember_deleted after delete on time_entries for each row execute function wf.remember_deleted();
create or replace trigger after_40_doubt_both after insert or update on time_entries for each row
  when (current_user = 'authenticated' and new.worker = auth.uid()) execute function wf.doubt_both();
create or replace trigger after_50_tell_injury after insert on time_entries for each row when (new.injured) execute function wf.tell_injury();
create or replace trigger after_60_tell_injury_later after update on time_entries for each row
  when (new.injured and old.injured is not true) execute function wf.tell_injury();
create or replace function told.billed(shift time_entries) returns boolean language sql stable as $$ select wf.is_billed('shift', shift.id) $$;
create or replace function told.billed_invoice(shift time_entries) returns uuid language sql stable as $$ select wf.billed_on('shift', shift.id) $$;

alter table time_entries enable row level security;
create policy "The office reads shifts" on time_entries for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office adds shifts" on time_entries for insert with check (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "Who keeps the books corrects and approves shifts" on time_entries for update
  using (employer = any ((select wf.businesses('money'))::uuid[]));
create policy "Who approves time deletes shifts" on time_entries for delete using (employer = any ((select wf.businesses('payroll'))::uuid[]));
create policy "The crew reads its own shifts" on time_entries for select using (worker = any ((select wf.selves())::uuid[]));
create policy "The crew clocks in" on time_entries for insert
  with check (worker = (select wf.person()) and employer is not distinct from (select wf.crew_of()));
create policy "The crew clocks out" on time_entries for update using (worker = (select wf.person()))
  with check (worker = (select wf.person()) and employer is not distinct from (select wf.crew_of()));
create policy "Crew leads read the shifts of their people" on time_entries for select
  using (employer = (select wf.crew_of()) and (worker = any ((select wf.led_crew())::uuid[]) or job_id = any ((select wf.led_jobs())::uuid[])));
create policy "Crew leads correct and approve the shifts of their people" on time_entries for update
  using (employer = (select wf.crew_of()) and worker = any ((select wf.led_crew())::uuid[]));

-- When a shift ended, or will end: one that nobody ends is over after twelve hours.
create or replace function wf.end_of(shift time_entries) returns timestamptz language sql stable as $$
  select coalesce(shift.clock_out, shift.clock_in + interval '12 hours')
$$;

-- Whether somebody ended it. The end of a forgotten one, and of one that was cut off, gives way to what its worker's phone says later.
create or replace function wf.is_ended(shift time_entries) returns boolean language sql stable as $$
  select shift.clock_out is not null and shift.clock_out is distinct from shift.cut_off
    and not (shift.clock_out > shift.clock_in + interval '11:59:59' and shift.clock_out < shift.clock_in + interval '12:00:01')
$$;

-- Two devices of a person may each know breaks that the other has never heard of, and both send whole shifts, in whatever order they find a
-- signal. So the shift keeps all that they told, and its breaks follow from that. One is known by its start. Whoever presses "End break" works
-- again: a break lasts until the first end after it, whichever break the device meant. Whoever clocks out ends the one that runs, too. The limit,
-- the office and an archiving leave it running, so that it takes no time off. Nor does one that was never ended before the next began: only
-- the person knows when it was over. Begun on both devices within a minute, it is one.
create or replace function wf.join_breaks(before time_entries, after time_entries) returns time_entries language plpgsql as $$
declare
  punched jsonb := coalesce(before.punched_breaks, before.breaks, '[]') || coalesce(after.breaks, '[]');
  ended constant timestamptz := case when wf.is_ended(before) then least(before.clock_out, after.clock_out) when wf.is_ended(after) then after.clock_out end;
begin
  punched := punched || (
    select coalesce(jsonb_agg(jsonb_build_object('id', gen_random_uuid(), 'start_time', began)), '[]')
    from (select before.active_break_start as began union select after.active_break_start) running
    where began is not null and not exists (select from jsonb_array_elements(punched) b
      where date_trunc('second', (b ->> 'start_time')::timestamptz) = date_trunc('second', began)));
  after.punched_breaks := (select jsonb_agg(distinct b) from jsonb_array_elements(punched) b);
  perform wf.require_short(after.punched_breaks, 200, 'A shift can have at most %s breaks.');
  with told as (
    select b as break, (b ->> 'start_time')::timestamptz as began, (b ->> 'end_time')::timestamptz as over
    from jsonb_array_elements(after.punched_breaks) b),
  each_once as (
    select distinct on (date_trunc('second', began)) * from told order by date_trunc('second', began), over, break),
  lasting as (
    select *, lag(began) over (partition by until, until <= began order by began) as earlier,
      max(began) over (partition by until, until <= began) > began + interval '1 minute' as left_on
    from each_once one cross join lateral (select case when over <= began then over else coalesce(
      (select min(told.over) from told where told.over > one.began), case when began < ended then ended end) end as until) ends)
  select coalesce(jsonb_agg(case when left_on then break - 'end_time' when over = until then break else break || jsonb_build_object('end_time', until) end
    order by began) filter (where left_on or until is not null), '[]'), min(began) filter (where not left_on and until is null and ended is null)
  into after.breaks, after.active_break_start from lasting where earlier + interval '1 minute' >= began is not true;
  perform wf.require_short(after.breaks, 50, 'A shift can have at most %s breaks.');
  return after;
end $$;

-- Of the hours of a shift that the office has settled a phone still tells one thing: when a break was over that was left running. One that is
-- ended after the shift, or with it, was forgotten: it stays as it is where somebody is `heard`. Whoever approved the hours looks at them again.
create or replace function wf.end_left_break(settled time_entries, sent time_entries, heard boolean) returns time_entries language plpgsql as $$
declare
  ended jsonb := (
    select b from jsonb_array_elements(sent.breaks) b
    where date_trunc('second', (b ->> 'start_time')::timestamptz) = date_trunc('second', settled.active_break_start)
      and (b ->> 'end_time')::timestamptz < least(settled.clock_out, sent.clock_out) limit 1);
begin
  if ended is null then
    if heard then return settled; end if;
    raise exception 'The office has already settled this shift. Ask them to correct it.' using errcode = '42501';
  end if;
  settled.breaks := coalesce(settled.breaks, '[]') || ended;
  settled.punched_breaks := settled.punched_breaks || ended;
  settled.active_break_start := null;
  settled.flagged_review := settled.flagged_review or settled.approved;
  settled.approved := false; settled.approved_by := null; settled.approved_at := null;
  return settled;
end $$;

-- What was said of a shift, each piece once, however often it is sent.
create or replace function wf.join_notes(known text, said text) returns text language sql immutable as $$
  select nullif(concat_ws(' · ', nullif(known, ''), string_agg(piece, ' · ' order by place)), '')
  from unnest(string_to_array(said, ' · ')) with ordinality told (piece, place)
  where piece <> '' and piece <> all (coalesce(string_to_array(known, ' · '), '{}'))
$$;

-- Whoever answers the questions at the end of a shift that the office has settled meanwhile may have been hurt: an injury and their words are
-- taken, and the hours stand. If they worked on, the office hears until when, unless another shift has that time. The same row sent again adds
-- nothing. Who corrects the hours, switches jobs or punches a break hears that it came too late.
create or replace function wf.hear_late(settled time_entries, sent time_entries) returns time_entries language plpgsql as $$
declare
  notes constant text := wf.join_notes(settled.task_notes, sent.task_notes);
  is_new constant boolean := notes is distinct from settled.task_notes or coalesce(sent.injured, false) > coalesce(settled.injured, false);
  says constant boolean := sent.edited_at is not distinct from settled.edited_at and case
    when sent.clock_out is distinct from settled.clock_out then coalesce(sent.injured or split_part(sent.task_notes, ' · ', 1) <> 'Switched job', false)
    else (sent.breaks, sent.active_break_start) is not distinct from (settled.breaks, settled.active_break_start) end;
  went_on constant timestamptz := least(sent.clock_out, now());
  noted time_entries;
begin
  if not says or settled.active_break_start is not null then
    settled := wf.end_left_break(settled, sent, says and coalesce(sent.injured or sent.task_notes <> '', false));
  end if;
  settled.flagged_review := settled.flagged_review or not settled.approved and is_new;
  settled.task_notes := notes;
  settled.injured := greatest(settled.injured, sent.injured);
  if is_new and wf.is_ended(settled) and went_on > settled.clock_out + interval '15 minutes' then
    noted := settled;
    noted.punched_until := greatest(settled.punched_until, went_on);
    noted.flagged_review := true;
    noted.approved := false; noted.approved_by := null; noted.approved_at := null;
    if not wf.is_doubled(noted) then return noted; end if;
  end if;
  return settled;
end $$;

-- The last moment that a shift tells of.
create or replace function wf.last_punch(shift time_entries) returns timestamptz language sql stable as $$
  select greatest(case when wf.is_ended(shift) then shift.clock_out end, shift.active_break_start, shift.punched_until, (
    select max(greatest((b ->> 'start_time')::timestamptz, (b ->> 'end_time')::timestamptz)) from jsonb_array_elements(shift.breaks) b))
$$;

-- A phone without signal explains a few days. What comes later waits for the office, like a shift that was added afterwards.
create or replace function wf.is_late(shift time_entries) returns boolean language sql stable as $$
  select shift.clock_in < now() - interval '5 days'
$$;
create or replace function wf.hold_late(shift time_entries) returns time_entries language plpgsql as $$
begin
  shift.worker_added := true;
  shift.flagged_review := true;
  shift.correction_notes := format('It reached the office %s days later.', floor(extract(epoch from now() - shift.clock_in) / 86400));
  return shift;
end $$;

-- Who may write which part of a shift. What the crew's device sends later never undoes what the office decided.
create or replace function wf.guard_shift() returns trigger language plpgsql as $$
declare
  changed text[];
  corrected boolean;
  first time_entries;
  last_punch timestamptz;
  by_office boolean := coalesce(wf.may(new.employer, 'payroll'), false);
begin
  -- Only the person signs, by the procedure for it.
  new.attested_at := case tg_op when 'UPDATE' then old.attested_at end;
  new.attest_signature := case tg_op when 'UPDATE' then old.attest_signature end;
  new.unsigned_at := case tg_op when 'UPDATE' then old.unsigned_at end;
  new.punched_breaks := case tg_op when 'UPDATE' then old.punched_breaks end;
  if tg_op = 'INSERT' then
    if wf.is_deleted_shift(new.id) then raise exception 'The office has deleted this shift.' using errcode = '42501'; end if;
    if not by_office then
      new.approved := false; new.approved_by := null; new.approved_at := null;
      new.edited_by := null; new.edited_at := null; new.correction_notes := null;
      new.worker_added := false; new.cut_off := null; new.worked_as := null; new.punched_until := null;
      if new.worker = auth.uid() and wf.is_late(new) then new := wf.hold_late(new); end if;
    elsif new.edited_at is not null then
      new.edited_by := auth.uid();
    end if;
    return new;
  end if;
  if new.worker <> old.worker then new.worked_as := null; end if;
  changed := array(select key from jsonb_each(to_jsonb(new)) where value is distinct from to_jsonb(old) -> key);
  if cardinality(changed) = 0 then return new; end if;

  if by_office then
    null;
  elsif old.worker = auth.uid() then
    -- Leads correct their own shifts, too. Everybody else's phone sends whole shifts that hold no correction.
    corrected := new.edited_at is distinct from old.edited_at and cardinality(wf.led_jobs()) > 0;
    if old.approved or old.edited_at > old.clock_out and not (corrected and old.edited_by = auth.uid()) then
      return wf.hear_late(old, new);
    end if;
    -- What the office has to look at stays so until it has.
    new.flagged_review := old.flagged_review and not old.flagged_for_end or new.flagged_review;
    new.punched_until := old.punched_until;
    if not corrected then
      last_punch := greatest(wf.last_punch(old), wf.last_punch(new));
      new.clock_in := old.clock_in;
      if old.edited_at is not null then new.job_id := old.job_id; new.cost_category := old.cost_category; end if;
      new.edited_by := old.edited_by; new.edited_at := old.edited_at;
      new := wf.join_breaks(old, new);
      -- Why the office has changed a running shift stays beside its worker's words, and what one device tells beside the other's.
      new.task_notes := wf.join_notes(old.task_notes, new.task_notes);
      new.injured := greatest(old.injured, new.injured);
      -- A device that still shows a shift as open doesn't end it again: the first end stays, with what was said at both.
      if wf.is_ended(old) and new.clock_out is distinct from old.clock_out then
        first := case when new.clock_out < old.clock_out then new else old end;
        first.task_notes := new.task_notes;
        first.injured := new.injured;
        -- Whoever ended it for somebody else answered nothing.
        first.breaks_taken := coalesce(first.breaks_taken, old.breaks_taken, new.breaks_taken);
        first.hours_accurate := coalesce(first.hours_accurate, old.hours_accurate, new.hours_accurate);
        first.flagged_review := new.flagged_review;
        first.breaks := new.breaks;
        first.punched_breaks := new.punched_breaks;
        first.active_break_start := null;
        new := first;
      end if;
      if wf.is_ended(new) and last_punch > new.clock_out + interval '1 minute' then new.punched_until := last_punch; end if;
    end if;
    new.approved := old.approved; new.approved_by := old.approved_by; new.approved_at := old.approved_at;
    new.correction_notes := old.correction_notes;
    new.worker_added := old.worker_added; new.cut_off := old.cut_off; new.worked_as := old.worked_as;
    if wf.is_late(new) and not wf.is_late(old) then new := wf.hold_late(new); end if;
  elsif wf.crew_of() is null or not changed <@ '{clock_in, clock_out, job_id, cost_category, task_notes, flagged_review,
    correction_notes, approved, approved_by, approved_at, edited_by, edited_at}'
  then
    raise exception 'You don''t have the right to change this shift.' using errcode = '42501';
  end if;
  -- Whoever is on the clock again has yet to end the shift, and nobody has seen its hours.
  if old.clock_out is not null and new.clock_out is null then
    new.approved := false; new.approved_by := null; new.approved_at := null;
  end if;
  -- An approval and a correction carry the name of who is signed in.
  if new.approved and changed && '{approved, approved_by}' then new.approved_by := auth.uid(); end if;
  if new.edited_at is distinct from old.edited_at then
    new.edited_by := auth.uid();
    new.punched_until := null;
    new.punched_breaks := null;
  end if;
  return new;
end $$;

-- A phone's clock may be wrong. Nobody punched later than now, or in 1970, where an empty battery leaves a phone. The office
-- looks at what ended before it began or after more than 16 hours.
create or replace function wf.doubt_times() returns trigger language plpgsql as $$
begin
  if wf.may(new.employer, 'payroll') then return new; end if;
  -- To a phone whose clock is ahead a running shift looks forgotten. It goes on.
  if tg_op = 'UPDATE' and old.clock_out is null and new.clock_out > now() and not wf.is_ended(new) then return null; end if;
  if new.clock_in > now() then new.clock_in := now(); end if;
  -- Where the phone was ahead from the start, the hours that are cut off here were worked.
  if new.clock_out > now() + interval '5 minutes' then new.flagged_review := true; end if;
  if new.clock_out > now() then new.clock_out := now(); end if;
  if new.clock_in < '2020-01-01' then
    new.clock_in := coalesce(new.clock_out, now());
    new.flagged_review := true;
  end if;
  if new.clock_out < new.clock_in or new.clock_out > new.clock_in + interval '16 hours' then new.flagged_review := true; end if;
  return new;
end $$;

-- Whether two shifts of a person ran at the same time, as far as any of their devices knew.
create or replace function wf.ran_at_once(one time_entries, other time_entries) returns boolean language sql stable as $$
  select one.clock_in < greatest(wf.end_of(other), other.punched_until) - interval '1 minute'
    and greatest(wf.end_of(one), one.punched_until) > other.clock_in + interval '1 minute'
$$;

-- Whether a person has another shift at the same time, under whichever record: punched on two devices, or punched and logged by hand.
create or replace function wf.is_doubled(shift time_entries) returns boolean language sql stable security definer set search_path = public as $$
  select exists (
    select from time_entries t where t.worker = any (wf.records_of(shift.worker)) and t.id <> shift.id
      and t.clock_in between shift.clock_in - interval '2 days' and greatest(wf.end_of(shift), shift.punched_until) and wf.ran_at_once(t, shift))
$$;

-- Hours that overlap would be paid twice, so the office looks at them, whoever wrote them.
create or replace function wf.doubt_doubled() returns trigger language plpgsql as $$
begin
  if tg_op = 'UPDATE' and (new.worker, new.clock_in, new.clock_out) is not distinct from (old.worker, old.clock_in, old.clock_out) then
    return new;
  end if;
  new.flagged_review := new.flagged_review or wf.is_doubled(new);
  return new;
end $$;

-- Whether somebody switched jobs while one of their phones had a wrong clock, which flags what it punches. It may have shown the shift before
-- for longer, and its times don't tell which of the two a break was in.
create or replace function wf.is_unclear_switch(before time_entries, after time_entries) returns boolean language sql stable as $$
  select case when before.clock_out = after.clock_in and before.flagged_review and not before.flagged_for_end then not wf.is_doubled(before) else false end
$$;

-- A punch stays with the shift that it names. Where that had ended on another device and the next one ran, only the person knows what was
-- worked in which: the office looks at both, and neither changes.
create or replace function wf.doubt_both() returns trigger language plpgsql security definer set search_path = public as $$
declare
  beside uuid[];
begin
  if tg_op = 'UPDATE' and ((new.punched_until, new.flagged_review) is not distinct from (old.punched_until, old.flagged_review)
    -- What somebody says of a shift concerns no other.
    or (new.clock_in, new.clock_out, new.punched_breaks, new.punched_until)
      is not distinct from (old.clock_in, old.clock_out, old.punched_breaks, old.punched_until))
  then return null; end if;
  beside := array(
    select id from time_entries t
    where worker = any (wf.records_of(new.worker)) and id <> new.id and clock_in > new.clock_in - interval '2 days'
      and (coalesce(punched_until, new.punched_until) is not null and wf.ran_at_once(t, new)
        or wf.is_unclear_switch(new, t) or wf.is_unclear_switch(t, new)));
  if beside <> '{}' then perform wf.look_again(beside || new.id); end if;
  return null;
end $$;

create or replace function wf.look_again(shifts uuid[]) returns void language sql as $$
  update time_entries set flagged_review = true, flagged_for_end = false, approved = false, approved_by = null, approved_at = null
  where id = any (shifts)
$$;

-- Whoever forgets to end a break works on unpaid. The office looks at one of more than an hour that lasted until the clock-out, as at a
-- shift that nobody ended, until the real end arrives after all: from another device, or late.
create or replace function wf.doubt_end() returns trigger language plpgsql as $$
declare
  unended boolean := new.clock_out is not null and not new.approved and not wf.may(new.employer, 'payroll') and (not wf.is_ended(new) or exists (
    select from jsonb_array_elements(new.breaks) b
    where b ->> 'end_time' is null
      or (b ->> 'end_time')::timestamptz > new.clock_out - interval '1 second' and (b ->> 'start_time')::timestamptz < new.clock_out - interval '1 hour'));
begin
  if tg_op = 'INSERT' then
    -- What is sent again counts as joined with what is known.
    if exists (select from time_entries where id = new.id) then return new; end if;
  elsif new.edited_at is distinct from old.edited_at then
    new.flagged_for_end := false;
    return new;
  -- The device that ends a forgotten shift flags it for nothing else.
  elsif old.clock_out is null and old.flagged_review is not true and not wf.is_ended(new) then
    new.flagged_review := new.flagged_review and not unended;
  end if;
  new.flagged_for_end := unended and new.flagged_review is not true;
  new.flagged_review := new.flagged_review or unended;
  return new;
end $$;

-- Which of some shifts these are. Whoever approves hours is told.
create or replace function list_doubled(p_ids uuid[]) returns uuid[] language sql stable as $$
  select coalesce(array_agg(id), '{}') from time_entries t where id = any (p_ids) and wf.is_doubled(t)
$$;

-- A signature holds for the hours that it was given for, whoever changes them, and for the person who gave it.
create or replace function wf.unsign() returns trigger language plpgsql as $$
begin
  new.attested_at := null;
  new.attest_signature := null;
  new.unsigned_at := now();
  return new;
end $$;

-- While a phone had no signal, the office may have deleted the job. The hours count all the same.
create or replace function wf.without_lost_job() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from private.jobs where id = new.job_id) then new.job_id := null; end if;
  return new;
end $$;
