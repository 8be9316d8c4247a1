-- Tools and machines, and who holds them. They are retired, never deleted.
create table if not exists private.equipment (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  name text not null,
  category text,
  identifier text,
  location text,
  status text not null default 'available' check (status in ('available', 'in_use', 'maintenance', 'retired', 'lost')),
  assigned_to uuid references private.profiles on delete set null,
  assigned_job uuid,
  next_service date,
  purchase_cost numeric,
  notes text,
  created_by uuid references private.profiles on delete set null,
  photo text,
  unique (id, employer),
  foreign key (assigned_job, employer) references private.jobs (id, employer) on delete set null (assigned_job)
);
create index if not exists equipment_name on private.equipment (employer, name);
create index if not exists equipment_holder on private.equipment (assigned_to) where status = 'in_use';

select wf.name_steps('give_work', 'take_or_return');
-- Somebody may have left with it.
create or replace trigger before_10_give_work before insert or update of assigned_to on private.equipment
  for each row execute function wf.give_work('assigned_to', 'also who has left');
-- The crew only says where it is.
create or replace trigger before_20_crew_moves before update on private.equipment
  for each row when (current_user = 'authenticated') execute function wf.limit_crew('status', 'assigned_to', 'assigned_job');
create or replace trigger before_30_take_or_return before update on private.equipment
  for each row when (current_user = 'authenticated') execute function wf.take_or_return();

alter table private.equipment enable row level security;
create policy "The office reads equipment" on private.equipment for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on equipment" on private.equipment
  using (employer = any ((select wf.businesses('work'))::uuid[]));
revoke delete on private.equipment from anon, authenticated;

create policy "The crew reads equipment" on private.equipment for select using (employer = (select wf.crew_of()));
create policy "The crew takes and returns equipment" on private.equipment for update using (employer = (select wf.crew_of()));
select wf.show('equipment', 'purchase_cost', 'employer = any ((select wf.businesses(''read''))::uuid[])');

-- The crew takes what is free and returns what it holds.
create or replace function wf.take_or_return() returns trigger language plpgsql as $$
declare
  me uuid[];
begin
  if wf.crew_of() is distinct from old.employer then return new; end if;
  me := wf.selves();
  if (old.status = 'available' or (old.status = 'in_use' and old.assigned_to = any (me)))
    and new.assigned_job is null
    and ((new.status = 'in_use' and new.assigned_to = any (me)) or (new.status = 'available' and new.assigned_to is null))
  then return new; end if;
  raise exception 'Somebody else has this item, or it is out of service.' using errcode = '42501';
end $$;

-- What happened to an item; written once, never changed.
create table if not exists equipment_log (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  equipment_id uuid not null,
  action text not null,
  at timestamptz not null default clock_timestamp(),
  by_uid uuid references private.profiles on delete set null,
  worker uuid references private.profiles on delete set null,
  job_id uuid,
  note text,
  foreign key (equipment_id, employer) references private.equipment (id, employer) on delete cascade,
  foreign key (job_id, employer) references private.jobs (id, employer) on delete set null (job_id)
);
create index if not exists equipment_log_newest on equipment_log (equipment_id, at desc);
create index if not exists equipment_log_business on equipment_log (employer, at desc);

alter table equipment_log enable row level security;
create policy "The office reads the equipment log" on equipment_log for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office adds to the equipment log" on equipment_log for insert
  with check (employer = any ((select wf.businesses('work'))::uuid[]) and by_uid = (select wf.person()));
create policy "The crew logs what it takes and returns" on equipment_log for insert
  with check (employer = (select wf.crew_of()) and by_uid = (select wf.person()) and worker = any ((select wf.selves())::uuid[]));

-- Moves an item on and notes it, as long as it is what the page saw, in the hands of `p_held_by` or of nobody: two people never take one tool.
-- Only what is out has a holder or a job. The day of the next service stays unless one is given; an empty one clears it. Asked for again after a lost answer, it is done already:
-- a service is known by the page's own id of its entry, `p_log`.
create or replace function move_equipment(
  p_id uuid, p_was text, p_status text, p_action text, p_worker uuid default null, p_job uuid default null, p_note text default null,
  p_next_service text default null, p_held_by uuid default '00000000-0000-0000-0000-000000000000', p_log uuid default null
) returns void language plpgsql as $$
declare
  before private.equipment;
  -- An older page says nothing where nobody holds it.
  is_told constant boolean := p_held_by is distinct from '00000000-0000-0000-0000-000000000000';
  holder constant uuid := case p_status when 'in_use' then p_worker end;
  place constant uuid := case p_status when 'in_use' then p_job end;
begin
  select * into before from private.equipment where id = p_id for update;
  if not found then raise exception 'you may only look at it here, or it is gone.' using errcode = '42501'; end if;
  if p_action <> 'service' and (before.status, before.assigned_to, before.assigned_job) is not distinct from (p_status, holder, place) then return; end if;
  if exists (select from equipment_log where id = p_log and equipment_id = p_id) then return; end if;
  if before.status is distinct from p_was or is_told and before.assigned_to is distinct from p_held_by then
    raise exception 'somebody else has moved this item meanwhile.' using errcode = '42501';
  end if;
  update private.equipment set status = p_status, assigned_to = holder, assigned_job = place,
    next_service = case when p_next_service is null then next_service else nullif(p_next_service, '')::date end
  where id = p_id;
  insert into equipment_log (id, employer, equipment_id, action, by_uid, worker, job_id, note)
  values (coalesce(p_log, gen_random_uuid()), before.employer, p_id, p_action, wf.person(), coalesce(holder, before.assigned_to), coalesce(place, before.assigned_job),
    nullif(trim(p_note), ''));
end $$;
