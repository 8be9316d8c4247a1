-- What crew members do at their visits: the stages of a job visit with its report and its drive, and the
-- recurring services they go to. They act on their own visits only, and see no money of the business.

-- The plans that the caller goes to, also those of others with a single visit that was given to the caller, and those that ended
-- while the caller was there.
create or replace function my_service_schedules() returns table (
  id uuid, employer uuid, worker uuid, customer_name text, address text, lat numeric, lng numeric, title text, notes text,
  frequency text, weekday integer, day_of_month integer, start_date date, active boolean, open_since date)
language sql stable security definer set search_path = public as $$
  select s.id, s.employer, s.worker, s.customer_name, s.address, s.lat, s.lng, s.title, s.notes,
    s.frequency, s.weekday, s.day_of_month, s.start_date, s.active, s.open_since
  from private.service_schedules s
  where s.employer = (select wf.crew_of()) and (s.active and s.worker = any ((select wf.selves())::uuid[]) or exists (
    select from service_visits v where v.schedule_id = s.id and v.worker = any ((select wf.selves())::uuid[])
      and (v.visit_date >= current_date - 14 or v.status in ('planned', 'started')) and (s.active or v.status = 'started')))
  order by s.created_at, s.id
$$;

-- What a phone sends late never sets back a visit that is finished.
create or replace function wf.keep_finished() returns trigger language plpgsql as $$
begin
  if wf.crew_of() is distinct from old.employer then return new; end if;
  if new.status = 'skipped' then
    raise exception 'This visit is finished already. Undo that first.' using errcode = '42501';
  end if;
  new.status := old.status;
  return new;
end $$;

-- On which day a visit takes place says the office alone. The phone tells where it shows the visit: one that was moved since is not
-- called off by whoever found nobody there on the old day.
create or replace function wf.keep_place() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if wf.crew_of() is distinct from new.employer
    -- The visit is known, so that this goes on as an update.
    or tg_op = 'INSERT' and exists (select from service_visits where schedule_id = new.schedule_id and visit_date = new.visit_date)
  then return new; end if;
  if new.status = 'skipped' and new.moved_to is distinct from old.moved_to then
    raise exception 'This visit was moved to %. Look at your visits again.', to_char(coalesce(old.moved_to, new.visit_date), 'FMDay, Mon FMDD');
  end if;
  new.moved_to := old.moved_to;
  return new;
end $$;
revoke execute on function wf.keep_place from public, anon, authenticated;

-- A job that the caller works on, held until the step is done. `was_theirs`: or did so once, if the step is told of a day that may have been theirs.
create or replace function wf.hold_visit(job uuid, was_theirs boolean default false) returns private.jobs
language plpgsql security definer set search_path = public as $$
declare
  held private.jobs;
begin
  select * into held from private.jobs
  where id = job and (id = any (wf.crew_jobs()) or was_theirs and employer = wf.crew_of() and wf.was_on(id))
  for no key update;
  if held.id is null then
    raise exception 'This visit isn''t yours any more. Ask the office about it.' using errcode = '42501';
  end if;
  return held;
end $$;

-- Whom a visit is for: the customer on record, or else the only one of that name, if it meant nobody else then.
create or replace function wf.customer_of(visit private.jobs) returns private.customers
language sql stable security definer set search_path = public as $$
  select c from private.customers c where owner = visit.employer
    and id = coalesce(visit.customer_id, wf.customer_meant(visit.employer, visit.customer_name, visit.created_at))
$$;

-- What a customer hears of who is coming, in the language that they read.
create or replace function wf.coming(language text, business text, minutes integer, is_late boolean) returns text
language sql immutable as $$
  select format(case when is_late then late when minutes is null then soon else within end || ' ' || stop, business, minutes)
  from (values
    ('en', '%s: we are running late and should be with you in about 15 minutes.', '%s: we are on our way to you.',
      '%s: we are on our way to you and should arrive in about %s min.', 'Reply STOP to get no more texts.'),
    ('es', '%s: vamos con retraso y llegaremos en unos 15 minutos.', '%s: vamos en camino.',
      '%s: vamos en camino y llegaremos en unos %s min.', 'Responde STOP para no recibir más mensajes.'),
    ('fr', '%s : nous avons du retard et serons chez vous dans 15 minutes environ.', '%s : nous sommes en route.',
      '%s : nous sommes en route et arrivons dans %s min environ.', 'Répondez STOP pour ne plus recevoir de SMS.'),
    ('de', '%s: Wir verspäten uns und sind in etwa 15 Minuten bei Ihnen.', '%s: Wir sind auf dem Weg zu Ihnen.',
      '%s: Wir sind auf dem Weg zu Ihnen und in etwa %s Min. da.', 'Mit STOP bekommen Sie keine SMS mehr.'),
    ('hi', '%s: हमें देर हो रही है, करीब 15 मिनट में पहुँचेंगे।', '%s: हम आपके पास आ रहे हैं।',
      '%s: हम आपके पास आ रहे हैं, करीब %s मिनट में पहुँचेंगे।', 'और संदेश न पाने के लिए STOP लिखें।'),
    ('zh', '%s：我们会稍晚，约 15 分钟后到达。', '%s：我们正在前往您处。',
      '%s：我们正在前往您处，约 %s 分钟后到达。', '回复 STOP 不再接收短信。'),
    ('ru', '%s: мы опаздываем и будем у вас примерно через 15 минут.', '%s: мы едем к вам.',
      '%s: мы едем к вам и будем примерно через %s мин.', 'Ответьте STOP, чтобы не получать SMS.')
  ) texts (code, late, soon, within, stop)
  where code in (coalesce(language, 'en'), 'en') order by code = 'en' limit 1
$$;

-- Texts the customer of a visit, if they agreed to texts. Asked again after a lost answer, it sends no second one.
create or replace function wf.text_customer(visit private.jobs, message text) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  customer customers := wf.customer_of(visit);
  reached_at constant text := coalesce(nullif(trim(customer.phone), ''), nullif(trim(customer.mobile), ''));
begin
  if customer.sms_consent is not true or reached_at is null or not visit.active
    or not exists (select from app_settings where id = 1 and sms_enabled)
    or exists (select from wf.text_stops where phone = wf.phone_key(reached_at))
    or to_regclass('local.outbox') is null -- as on a hosted service
  then
    return false;
  end if;
  if exists (select from local.outbox where kind = 'text' and recipient = reached_at and body = message
    and created_at > now() - interval '10 minutes')
  then
    return true;
  end if;
  if wf.spend(visit.employer, 'texts') is not null then return false; end if;
  insert into local.outbox (kind, recipient, body, sender, state, due_at)
  values ('text', reached_at, message, wf.person(), 'waiting', now());
  return true;
end $$;

create or replace function wf.visit_stamps(visit private.jobs) returns jsonb language sql stable as $$
  select jsonb_build_object('client_confirmed_at', visit.client_confirmed_at, 'en_route_at', visit.en_route_at,
    'en_route_eta_min', visit.en_route_eta_min, 'arrived_at', visit.arrived_at, 'work_done_at', visit.work_done_at)
$$;

-- When something was done that a phone tells of late. Its clock may be wrong, and nothing is done tomorrow.
create or replace function wf.done_at(told timestamptz) returns timestamptz language sql stable as $$
  select case when told > now() - interval '30 days' then least(told, now()) else now() end
$$;

-- Which day of a visit the caller tells of: one on which they were there, though it is planned otherwise by now, or else (nothing) the planned
-- one. Whoever stands before a plan of this morning hears that it has changed. What was done without signal has happened, whatever was planned
-- since: that day is theirs.
create or replace function wf.day_told(visit private.jobs, planned date, told_at timestamptz, on_the_way boolean) returns job_days
language plpgsql security definer set search_path = public as $$
declare
  me constant uuid[] := wf.selves();
  is_theirs constant boolean := wf.crew_on(visit) && me;
  is_planned constant boolean := planned is null or planned is not distinct from visit.scheduled_date;
  has_begun constant boolean := least(visit.arrived_at, visit.work_done_at) <= told_at;
  has_happened constant boolean := not on_the_way and told_at < now() - interval '1 minute';
  day job_days;
begin
  select * into day from job_days
  where job_id = visit.id and scheduled_date = planned and (crew || lead_worker) && me
    -- They go there again on a day on which they have finished already.
    and (work_done_at <= told_at and is_theirs and is_planned and (on_the_way or has_begun or visit.en_route_at <= told_at)) is not true
  order by work_done_at desc limit 1;
  if day.id is not null or is_theirs and (has_begun or is_planned and (visit.active or has_happened)) then return day; end if;
  if not has_happened or planned is null then
    raise exception '%', case when not is_theirs then 'This visit isn''t yours any more. Ask the office about it.'
      when not visit.active then 'This visit was called off. Ask the office about it.'
      when visit.scheduled_date is null then 'This visit was taken off the schedule. Ask the office about it.'
      else format('This visit was moved to %s. Look at your schedule again.', to_char(visit.scheduled_date, 'FMDay, Mon FMDD')) end
      using errcode = case when is_theirs then 'P0001' else '42501' end;
  end if;
  insert into job_days (employer, job_id, scheduled_date, lead_worker, crew)
  values (visit.employer, visit.id, planned, wf.person(), case when is_theirs then wf.crew_on(visit) else me end) returning * into day;
  -- It is planned still, for another day or somebody else. What was called off is told where it takes place after all.
  if visit.active then
    perform wf.tell_office(visit.employer, 'Somebody was there already: ' || visit.name, visit.customer_name, 'view-schedule');
  end if;
  return day;
end $$;

-- The visit as it stood on that day.
create or replace function wf.visit_on(visit private.jobs, day job_days) returns private.jobs language sql stable as $$
  select case when day.id is null then visit else jsonb_populate_record(visit, to_jsonb(day) - 'id') end
$$;

-- Takes a visit one stage on. A stage that is told again keeps its first time, and nothing leads back. `p_at`: when it was tapped,
-- `p_day`: the day on which the phone shows the visit.
create or replace function worker_visit_status(
  p_job uuid, p_stage text, p_eta_min integer default null, p_at timestamptz default null, p_day date default null
) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  visit private.jobs := wf.hold_visit(p_job, p_day is not null);
  me constant uuid := wf.person();
  at constant timestamptz := wf.done_at(p_at);
  leaves constant boolean := p_stage = 'en_route' and visit.en_route_at is null and visit.arrived_at is null;
  is_late constant boolean := p_stage = 'late' and visit.en_route_at is not null and visit.arrived_at is null;
  day job_days;
  business text;
  texted boolean := false;
begin
  if not coalesce(p_stage = any ('{confirmed, en_route, late, arrived, done}'), false) then
    raise exception 'A visit has no stage "%".', p_stage using errcode = '22023';
  end if;
  day := wf.day_told(visit, p_day, at, p_stage not in ('arrived', 'done'));
  if day.id is not null then
    update job_days set arrived_at = case p_stage when 'arrived' then least(arrived_at, at) else arrived_at end,
      work_done_at = case p_stage when 'done' then least(work_done_at, at) else work_done_at end
    where id = day.id returning * into day;
    return wf.visit_stamps(wf.visit_on(visit, day)) || '{"sms": false}';
  end if;
  if p_stage = 'confirmed' then
    visit.client_confirmed_by := case when visit.client_confirmed_at is null then me else visit.client_confirmed_by end;
    visit.client_confirmed_at := coalesce(visit.client_confirmed_at, at);
  elsif p_stage = 'arrived' then visit.arrived_at := least(visit.arrived_at, at);
  elsif p_stage = 'done' then visit.work_done_at := least(visit.work_done_at, at);
  elsif leaves then
    visit.en_route_at := at;
    visit.en_route_eta_min := case when p_eta_min between 1 and 1440 then p_eta_min end;
  elsif is_late then visit.en_route_eta_min := 15;
  end if;
  if p_stage in ('confirmed', 'en_route') and visit.schedule_ack_at is null then
    visit.schedule_ack_at := at;
    visit.schedule_ack_by := me;
  end if;
  update private.jobs set client_confirmed_at = visit.client_confirmed_at, client_confirmed_by = visit.client_confirmed_by,
    schedule_ack_at = visit.schedule_ack_at, schedule_ack_by = visit.schedule_ack_by, en_route_at = visit.en_route_at,
    en_route_eta_min = visit.en_route_eta_min, arrived_at = visit.arrived_at, work_done_at = visit.work_done_at
  where id = visit.id;

  -- Minutes that were true when there was no signal tell a customer nothing any more.
  if (leaves or is_late) and at > now() - interval '5 minutes' then
    select coalesce(nullif(s.business_name, ''), nullif(p.business, ''), p.full_name) into business
    from private.profiles p left join client_settings s on s.client_id = p.id where p.id = visit.employer;
    texted := wf.text_customer(visit, wf.coming(coalesce((wf.customer_of(visit)).language, wf.setup_language(visit.employer)), business, visit.en_route_eta_min, is_late));
  end if;
  return wf.visit_stamps(visit) || jsonb_build_object('sms', texted);
end $$;

-- `p_day` and `p_start`: when the phone shows the visit, which may tell of it late. Nobody has seen a plan that was made since.
create or replace function worker_ack_schedule(p_job uuid, p_day date default null, p_start text default null) returns void
language plpgsql security definer set search_path = public as $$
declare
  visit private.jobs := wf.hold_visit(p_job);
begin
  if p_day is not null and (p_day, p_start) is distinct from (visit.scheduled_date, visit.scheduled_start_time) then
    raise exception '%', case when visit.scheduled_date is null then 'This visit was taken off the schedule. Ask the office about it.'
      else format('This visit was moved to %s. Look at your schedule again.',
        concat_ws(', ', to_char(visit.scheduled_date, 'FMDay, Mon FMDD'), visit.scheduled_start_time)) end;
  end if;
  update private.jobs set schedule_ack_at = now(), schedule_ack_by = wf.person() where id = visit.id and schedule_ack_at is null;
end $$;

create or replace function worker_job_contact(p_job uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  visit private.jobs := wf.hold_visit(p_job);
  customer customers := wf.customer_of(visit);
begin
  return jsonb_build_object('name', customer.name, 'phone', coalesce(nullif(trim(customer.phone), ''), nullif(trim(customer.mobile), '')));
end $$;

-- Puts what was reported over the report as it is stored: only the fields that were filled in or changed. The report of the
-- finished work finishes the visit.
create or replace function worker_visit_report(
  p_job uuid, p_report jsonb, p_photo_before text default null, p_photo_after text default null, p_stage text default 'done',
  p_at timestamptz default null, p_day date default null
) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  visit private.jobs := wf.hold_visit(p_job, p_day is not null);
  at constant timestamptz := wf.done_at(p_at);
  day job_days;
  known jsonb;
  wrong text;
begin
  if not coalesce(p_stage in ('pre', 'done'), false) then
    raise exception 'A report has no step "%".', p_stage using errcode = '22023';
  end if;
  if jsonb_typeof(coalesce(p_report, '{}')) <> 'object' then raise exception 'This is no report.' using errcode = '22023'; end if;
  select key into wrong from jsonb_each(p_report) where case
    when key in ('arrival_notes', 'notes', 'materials', 'followup_note') then jsonb_typeof(value) not in ('string', 'null')
    when key = 'followup' then jsonb_typeof(value) <> 'boolean' else true end limit 1;
  if wrong is not null then raise exception 'A report can''t take the field "%".', wrong using errcode = '22023'; end if;

  day := wf.day_told(visit, p_day, at, false);
  visit := wf.visit_on(visit, day);
  known := coalesce(visit.report, '{}');
  visit.report := known || coalesce(p_report, '{}');
  visit.report_at := greatest(visit.report_at, at);
  if p_stage = 'done' then visit.work_done_at := least(visit.work_done_at, at); end if;
  if day.id is null then
    update private.jobs set report = visit.report, report_at = visit.report_at, report_by = wf.person(), work_done_at = visit.work_done_at,
      photo_before = coalesce(p_photo_before, photo_before), photo_after = coalesce(p_photo_after, photo_after)
    where id = visit.id;
  else
    update job_days set report = visit.report, report_at = visit.report_at, report_by = wf.person(), work_done_at = visit.work_done_at,
      photo_before = coalesce(p_photo_before, photo_before), photo_after = coalesce(p_photo_after, photo_after)
    where id = day.id;
  end if;
  if visit.report -> 'followup' = 'true' and
    (known -> 'followup', known -> 'followup_note') is distinct from (visit.report -> 'followup', visit.report -> 'followup_note')
  then
    perform wf.tell_office(visit.employer, 'Follow-up needed: ' || visit.name,
      nullif(concat_ws(': ', visit.customer_name, visit.report ->> 'followup_note'), ''), 'view-schedule');
  end if;
  return wf.visit_stamps(visit) || jsonb_build_object('report', visit.report, 'report_at', visit.report_at);
end $$;

-- A visit that was called off while somebody without signal was there has taken place: it is back on the schedule, to be billed.
create or replace function wf.take_place() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.active := true;
  perform wf.tell_office(new.employer, 'Called off, but done: ' || new.name, new.customer_name, 'view-schedule');
  return new;
end $$;
revoke execute on function wf.take_place from public, anon, authenticated;

-- The office corrects a report: the fields that it has changed. What the crew files meanwhile stays, and so does the day that the page shows
-- (`p_day`), though another one may be planned by now. Where two were there by turns on one day, it is the last one's.
create or replace function correct_visit_report(p_job uuid, p_change jsonb, p_day date default null) returns boolean
language plpgsql set search_path = public as $$
begin
  if not exists (select from private.jobs where id = p_job and scheduled_date = p_day) then
    update job_days set report = coalesce(report, '{}') || p_change, report_at = now()
    where id = (select id from job_days where job_id = p_job and scheduled_date = p_day order by work_done_at desc nulls last limit 1);
    if found then return true; end if;
  end if;
  update private.jobs set report = coalesce(report, '{}') || p_change, report_at = now() where id = p_job;
  return found;
end $$;

create or replace function worker_log_mileage(p_job uuid, p_km numeric, p_from text, p_to text, p_purpose text) returns mileage_logs
language plpgsql security definer set search_path = public as $$
declare
  visit private.jobs := wf.hold_visit(p_job);
  drive mileage_logs;
begin
  insert into mileage_logs (employer, worker, job_id, log_date, from_label, to_label, km, purpose)
  values (visit.employer, wf.person(), visit.id, wf.today(visit.employer), p_from, p_to, p_km, p_purpose) returning * into drive;
  return drive;
end $$;

revoke execute on function wf.day_told, wf.hold_visit, wf.customer_of, wf.text_customer from public, anon, authenticated;
