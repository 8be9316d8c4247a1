-- Safety: hazard assessments, toolbox talks, incidents and the lone-worker timer. The crew signs, the office reads.

-- Hazards that the crew assessed before work; on a job everybody signs them to clock in.
create table if not exists flha (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  job_id uuid,
  assessment_date date,
  created_at timestamptz not null default now(),
  created_by uuid not null references private.profiles,
  risks text[] default '{}',
  control_measures text,
  status text not null default 'pending' check (status in ('pending', 'submitted')),
  gps_lat numeric,
  gps_lng numeric,
  site_label text,
  submitted_at timestamptz,
  submitted_by uuid references private.profiles,
  unique (id, employer),
  foreign key (job_id, employer) references private.jobs (id, employer)
);
create index if not exists flha_newest on flha (employer, created_at desc);
create index if not exists flha_job on flha (job_id, assessment_date);

-- The crew hands in what the office keeps.
create or replace trigger before_10_crew_submits before update on flha for each row when (current_user = 'authenticated')
  execute function wf.limit_crew('status', 'submitted_at', 'submitted_by');

alter table flha enable row level security;
create policy "The office reads assessments" on flha for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The crew reads its employer's assessments" on flha for select
  using (employer = (select wf.crew_of())
    and (job_id is not null or created_by = any ((select wf.selves())::uuid[])));
create policy "The crew files assessments" on flha for insert
  with check (employer = (select wf.crew_of()) and created_by = any ((select wf.selves())::uuid[])
    and status = 'pending' and submitted_at is null);
create policy "Who filed an assessment or leads the job submits it" on flha for update
  using (employer = (select wf.crew_of())
    and (created_by = any ((select wf.selves())::uuid[]) or job_id = any ((select wf.led_jobs())::uuid[])))
  with check (status = 'submitted' and submitted_by = any ((select wf.selves())::uuid[]));

-- The first signature stays, with its time: nothing that is written later clears it or makes it look like one from after an
-- accident. None is from a time to come, whatever a phone's clock says.
create or replace function wf.keep_signature() returns trigger language plpgsql as $$
begin
  new.read_at := coalesce(old.read_at, case when new.read_at > now() then now() else new.read_at end);
  new.signed_at := coalesce(old.signed_at, case when new.signed_at > now() then now() else new.signed_at end);
  new.signature := coalesce(nullif(old.signature, ''), new.signature);
  return new;
end $$;

create table if not exists flha_ack (
  flha_id uuid not null,
  worker uuid not null references private.profiles,
  employer uuid not null references private.profiles on delete cascade,
  read_at timestamptz,
  signed_at timestamptz,
  signature text,
  primary key (flha_id, worker),
  foreign key (flha_id, employer) references flha (id, employer) on delete cascade
);
create index if not exists flha_ack_employer on flha_ack (employer, signed_at);

create or replace trigger before_10_keep_signature before insert or update on flha_ack for each row execute function wf.keep_signature();
-- A signature stays with whoever gave it, and for what.
create or replace trigger before_20_keep_signed before update on flha_ack for each row when (current_user = 'authenticated')
  execute function wf.keep_signed('flha_id', 'worker', 'employer');

alter table flha_ack enable row level security;
create policy "The office reads who signed assessments" on flha_ack for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The crew signs assessments" on flha_ack
  using (employer = (select wf.crew_of()) and worker = any ((select wf.selves())::uuid[]));
create policy "Who filed an assessment or leads the job sees who signed" on flha_ack for select
  using (employer = (select wf.crew_of()) and exists (
    select from flha where flha.id = flha_id
      and (created_by = any ((select wf.selves())::uuid[]) or job_id = any ((select wf.led_jobs())::uuid[]))));
revoke delete on flha_ack from anon, authenticated;

create or replace function wf.is_signed(talk uuid) returns boolean
language plpgsql stable security definer set search_path = public as $$
begin
  return exists (select from safety_ack where safety_item = talk and signed_at is not null);
end $$;

-- Toolbox talks and checklists; today's are signed at the clock-in.
create table if not exists safety_items (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  active boolean not null default true,
  topic_date date,
  job_id uuid,
  title text not null,
  kind text default 'toolbox',
  presented_by text,
  status text default 'submitted' check (status in ('pending', 'submitted')),
  hazards text,
  body text,
  ppe text[],
  actions text,
  created_at timestamptz not null default now(),
  submitted_at timestamptz,
  submitted_by uuid references private.profiles on delete set null,
  unique (id, employer),
  foreign key (job_id, employer) references private.jobs (id, employer)
);
create index if not exists safety_items_newest on safety_items (employer, created_at desc);
create index if not exists safety_items_day on safety_items (employer, topic_date) where active;

-- The crew hands in what the office keeps.
create or replace trigger before_10_crew_submits before update on safety_items for each row when (current_user = 'authenticated')
  execute function wf.limit_crew('status', 'submitted_at', 'submitted_by');
-- A talk goes on record with its first signature.
create or replace trigger before_20_keep_signatures before delete on safety_items for each row
  when (current_user = 'authenticated' and wf.is_signed(old.id)) execute function wf.keep_signed();
-- A talk stays as it was signed.
create or replace trigger before_30_keep_signed before update on safety_items for each row
  when (current_user = 'authenticated' and wf.is_signed(old.id))
  execute function wf.keep_signed('employer', 'job_id', 'kind', 'title', 'topic_date', 'created_at', 'presented_by', 'hazards', 'body', 'ppe', 'actions');

alter table safety_items enable row level security;
create policy "The office reads safety items" on safety_items for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on safety items" on safety_items
  using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads its employer's safety items" on safety_items for select
  using (employer = (select wf.crew_of()) and active);
create policy "Crew leads post safety items for their jobs" on safety_items for insert
  with check (employer = (select wf.crew_of()) and job_id = any ((select wf.led_jobs())::uuid[]) and status = 'pending');
create policy "Crew leads submit the safety items of their jobs" on safety_items for update
  using (employer = (select wf.crew_of()) and job_id = any ((select wf.led_jobs())::uuid[]))
  with check (status = 'submitted' and submitted_by = any ((select wf.selves())::uuid[]));

create table if not exists safety_ack (
  safety_item uuid not null,
  worker uuid not null references private.profiles,
  employer uuid not null references private.profiles on delete cascade,
  read_at timestamptz,
  signed_at timestamptz,
  signature text,
  ppe_confirmed boolean,
  primary key (safety_item, worker),
  foreign key (safety_item, employer) references safety_items (id, employer) on delete cascade
);
create index if not exists safety_ack_employer on safety_ack (employer, signed_at);

-- What somebody confirmed by signing stays.
create or replace trigger before_10_keep_confirmed before update on safety_ack for each row
  when (current_user = 'authenticated' and old.signed_at is not null) execute function wf.keep_signed('ppe_confirmed');
create or replace trigger before_20_keep_signature before insert or update on safety_ack for each row execute function wf.keep_signature();
-- A signature stays with whoever gave it, and for what.
create or replace trigger before_30_keep_signed before update on safety_ack for each row when (current_user = 'authenticated')
  execute function wf.keep_signed('safety_item', 'worker', 'employer');

alter table safety_ack enable row level security;
create policy "The office reads who signed safety items" on safety_ack for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The crew signs safety items" on safety_ack
  using (employer = (select wf.crew_of()) and worker = any ((select wf.selves())::uuid[]));
create policy "Crew leads see who signed on their jobs" on safety_ack for select
  using (employer = (select wf.crew_of())
    and exists (select from safety_items where id = safety_item and job_id = any ((select wf.led_jobs())::uuid[])));
revoke delete on safety_ack from anon, authenticated;

-- Injuries, near misses and hazards: the crew reports, the office answers.
create table if not exists incidents (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  status text not null default 'open' check (lower(status) in ('open', 'resolved', 'closed')),
  occurred_at timestamptz default now(),
  job_id uuid,
  worker uuid references private.profiles,
  reported_by uuid references private.profiles on delete set null,
  kind text,
  category text,
  severity text,
  lost_time boolean,
  description text,
  corrective_action text,
  resolved_at timestamptz,
  photo text,
  foreign key (job_id, employer) references private.jobs (id, employer)
);
create index if not exists incidents_newest on incidents (employer, occurred_at desc);
create index if not exists incidents_worker on incidents (worker);

select wf.name_steps('announce_incident');
create or replace trigger after_10_announce_incident after insert on incidents for each row when (wf.crew_of() = new.employer)
  execute function wf.announce_incident();

alter table incidents enable row level security;
create policy "The office reads incidents" on incidents for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on incidents" on incidents
  using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads its own reports" on incidents for select
  using (employer = (select wf.crew_of()) and worker = any ((select wf.selves())::uuid[]));

-- What the office does about an incident: the action, the status or both. `p_known` is what the page showed; where somebody else has
-- answered the same meanwhile, nothing is written, and theirs comes back.
create or replace function answer_incident(p_incident uuid, p_known jsonb, p_change jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  stored incidents;
begin
  select * into stored from incidents where id = p_incident for update;
  if stored.id is null then raise exception 'you may only look here.' using errcode = '42501'; end if;
  -- Sent again after a lost answer, it stands there already.
  if exists (select from jsonb_each(p_change) change (field, value)
    where to_jsonb(stored) -> field is distinct from p_known -> field and to_jsonb(stored) -> field is distinct from value)
  then
    return jsonb_build_object('corrective_action', stored.corrective_action, 'status', stored.status);
  end if;
  update incidents set
    corrective_action = case when p_change ? 'corrective_action' then p_change ->> 'corrective_action' else corrective_action end,
    status = coalesce(p_change ->> 'status', status),
    resolved_at = case p_change ->> 'status' when 'resolved' then now() when 'open' then null else resolved_at end
  where id = p_incident;
  return null;
end $$;
create policy "The crew reports incidents" on incidents for insert
  with check (employer = (select wf.crew_of()) and worker = any ((select wf.selves())::uuid[])
    and status = 'open' and corrective_action is null and resolved_at is null);
revoke delete on incidents from anon, authenticated;

-- The office hears at once of what its crew reports.
create or replace function wf.announce_incident() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.tell_office(new.employer,
    case coalesce(new.kind, new.category) when 'injury' then 'Injury reported' when 'near_miss' then 'Near-miss reported'
      when 'hazard' then 'Hazard reported' else 'Incident reported' end
      || coalesce(' by ' || (select full_name from private.profiles where id = new.worker), ''),
    left(new.description, 200), 'view-team-safety');
  return null;
end $$;

-- The office hears at once of what went wrong on site, which a daily log would tell only to whoever opens it.
create or replace function wf.announce_trouble() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.tell_office(new.employer,
    case when new.safety_incident then 'Safety incident' else 'Problem' end || ' in a daily log'
      || coalesce(' by ' || (select full_name from private.profiles where id = new.created_by), ''),
    nullif(concat_ws(' · ', (select name from private.jobs where id = new.job_id), left(new.incident_detail, 200)), ''),
    case when new.safety_incident then 'view-team-safety'
      when (select wf.is_project(visit_no, status) from private.jobs where id = new.job_id) then 'view-team-jobs' else 'view-schedule' end);
  return null;
end $$;

-- The hours that a business's people have worked since an instant, for its rate of injuries.
create or replace function hours_worked(p_employer uuid, p_since timestamptz) returns numeric language sql stable as $$
  select coalesce(round(sum(extract(epoch from clock_out - clock_in)) / 3600, 2), 0) from time_entries
  where employer = p_employer and clock_in >= p_since and clock_out > clock_in
$$;

-- The timer of a crew member who works alone. Only the backend's own sweep calls one overdue.
create table if not exists safety_checkins (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  worker uuid not null references private.profiles on delete cascade,
  status text not null default 'active' check (status in ('active', 'overdue', 'ended')),
  interval_min integer default 60 check (interval_min > 0),
  due_at timestamptz not null,
  last_ok_at timestamptz,
  started_at timestamptz not null default now(),
  ended_at timestamptz,
  lat numeric,
  lng numeric,
  -- When the office was last told that they are overdue, and who has taken it on.
  alarmed_at timestamptz,
  taken_at timestamptz,
  taken_by uuid references private.profiles on delete set null
);
create index if not exists safety_checkins_newest on safety_checkins (employer, started_at desc);
create index if not exists safety_checkins_worker on safety_checkins (worker, started_at desc);
create index if not exists safety_checkins_running on safety_checkins (due_at) where status <> 'ended';

select wf.name_steps('set_deadline');
create or replace trigger before_10_set_deadline before insert or update on safety_checkins for each row
  when (current_user in ('anon', 'authenticated')) execute function wf.set_deadline();

alter table safety_checkins enable row level security;
create policy "The office reads check-ins" on safety_checkins for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office ends check-ins" on safety_checkins for update
  using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads its own check-ins" on safety_checkins for select
  using (worker = any ((select wf.selves())::uuid[]));
create policy "The crew starts check-ins" on safety_checkins for insert
  with check (employer = (select wf.crew_of()) and worker = any ((select wf.selves())::uuid[]) and status = 'active');
create policy "The crew keeps its check-ins running until they end" on safety_checkins for update
  using (employer = (select wf.crew_of()) and worker = any ((select wf.selves())::uuid[]) and status <> 'ended')
  with check (employer = (select wf.crew_of()) and worker = any ((select wf.selves())::uuid[]) and status <> 'overdue');

-- The database's clock counts, because a phone's may be hours off, and the alarm with it.
create or replace function wf.set_deadline() returns trigger language plpgsql as $$
begin
  if tg_op = 'UPDATE' and new.last_ok_at is not distinct from old.last_ok_at then
    -- On a page that is a minute old somebody may still be overdue who has checked in since.
    if new.taken_at is distinct from old.taken_at and old.status <> 'overdue' then return null; end if;
    new.due_at := old.due_at;
    return new;
  end if;
  if tg_op = 'INSERT' then
    -- Nobody checks in on a timer that was left running on another phone: it would raise a false alarm.
    update safety_checkins set status = 'ended', ended_at = now() where worker = new.worker and id <> new.id and status <> 'ended';
  end if;
  new.alarmed_at := null;
  new.taken_at := null;
  new.taken_by := null;
  new.last_ok_at := now();
  new.due_at := now() + make_interval(mins => coalesce(new.interval_min, 60));
  return new;
end $$;

-- Runs every half minute. Whoever has missed a deadline is overdue, and their office hears of it every five minutes until somebody
-- takes it on; after an hour every half hour. Answers whom to mail and text besides: a laptop that is closed rings no bell.
create or replace function lone_worker_sweep() returns table (business uuid, email text, phone text, title text, body text)
language plpgsql security definer set search_path = public as $$
declare
  missed safety_checkins;
  person private.profiles;
begin
  for missed in update safety_checkins set status = 'overdue', alarmed_at = now(),
      taken_at = case status when 'overdue' then taken_at end, taken_by = case status when 'overdue' then taken_by end
    where due_at < now() and (status = 'active' or status = 'overdue' and taken_at is null
      and coalesce(alarmed_at, '-infinity') < now() - case when due_at > now() - interval '1 hour' then interval '5 min' else '30 min' end)
    returning *
  loop
    select * into person from private.profiles where id = missed.worker;
    title := coalesce(person.full_name, 'A worker') || ' has not checked in';
    body := 'They work alone and have missed their check-in. Call them now' || coalesce(': ' || nullif(trim(person.phone), ''), '') || '.';
    perform wf.tell_office(missed.employer, title, body, 'view-team-safety');
    return query
      select missed.employer, u.email::text, case when texts.allowed and reached.at is not null and not exists (
          select from wf.text_stops s where s.phone = wf.phone_key(reached.at)) and wf.spend(missed.employer, 'alarms') is null
        then reached.at end, title, body
      from auth.users u join private.profiles p using (id)
        -- Owners may have left their number with the business alone: with this one, or with their first.
        left join client_settings c on c.client_id = missed.employer and p.employer is distinct from missed.employer
        left join client_settings f on f.client_id = p.id,
        lateral (select coalesce(nullif(trim(p.phone), ''), nullif(trim(c.contact_phone), ''), nullif(trim(f.contact_phone), '')) as at) reached,
        lateral (select exists (select from app_settings where id = 1 and sms_enabled) as allowed) texts
      where u.id = any (wf.office_of(missed.employer));
  end loop;
end $$;
revoke execute on function lone_worker_sweep, wf.announce_incident, wf.announce_trouble from public, anon, authenticated;

-- A hosted service runs it by itself, where it has a scheduler.
do $$
begin
  if exists (select from pg_extension where extname = 'pg_cron') then
    perform cron.schedule('lone_worker_sweep', '* * * * *', 'select public.lone_worker_sweep()');
  end if;
end $$;
