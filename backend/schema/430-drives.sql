-- Drives that the business pays back. What one is worth and whether it was paid is never the page's to say.
create table if not exists mileage_logs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  worker uuid not null references private.profiles,
  job_id uuid,
  log_date date not null,
  from_label text,
  to_label text,
  km numeric not null check (km >= 0),
  purpose text,
  amount numeric,
  reimbursed_at timestamptz,
  foreign key (job_id, employer) references private.jobs (id, employer) on delete set null (job_id)
);
create index if not exists mileage_logs_newest on mileage_logs (employer, log_date desc);
create index if not exists mileage_logs_worker on mileage_logs (worker, log_date desc);
create index if not exists mileage_logs_job on mileage_logs (job_id);

select wf.name_steps('plain_drive', 'value_mileage');
-- The crew drives; the office says for which job and when it is paid back.
create or replace trigger before_10_plain_drive before insert on mileage_logs for each row
  when (current_user in ('anon', 'authenticated')) execute function wf.plain_drive();
-- Its worth goes by the business's rate, whatever a page says.
create or replace trigger before_20_value_mileage before insert on mileage_logs for each row execute function wf.value_mileage();

create or replace function wf.value_mileage() returns trigger language plpgsql security definer set search_path = public as $$
begin
  select round(new.km * mileage_rate, 2) into new.amount from client_settings where client_id = new.employer;
  return new;
end $$;
-- Drives from before the business had a rate are worth its first one.
create or replace function wf.value_earlier_drives() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update mileage_logs set amount = round(km * new.mileage_rate, 2)
  where employer = new.client_id and amount is null and reimbursed_at is null;
  return null;
end $$;
create or replace function wf.plain_drive() returns trigger language plpgsql as $$
begin
  new.job_id := null;
  new.reimbursed_at := null;
  return new;
end $$;

alter table mileage_logs enable row level security;
create policy "The office reads drives" on mileage_logs for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The crew reads its drives" on mileage_logs for select using (worker = any ((select wf.selves())::uuid[]));
create policy "The crew logs drives" on mileage_logs for insert with check (worker = (select wf.person()) and employer = (select wf.crew_of()));
create policy "The crew deletes its drives" on mileage_logs for delete
  using (worker = any ((select wf.selves())::uuid[]) and reimbursed_at is null);

-- The drives logged on a job, as far as the caller may see them.
create or replace function job_mileage(p_job uuid) returns table (km numeric, amount numeric) language sql stable as $$
  select km, amount from mileage_logs where job_id = p_job
$$;

-- What the business owes its people for driving.
create or replace function mileage_owing() returns table (worker uuid, name text, km numeric, amount numeric)
language sql stable as $$
  select m.worker, coalesce(p.full_name, p.business, p.email, 'Worker'), sum(m.km), coalesce(sum(m.amount), 0)
  from mileage_logs m left join profiles p on p.id = m.worker
  where m.employer = wf.acting_business() and m.reimbursed_at is null and wf.may(m.employer, 'read')
  group by m.worker, p.full_name, p.business, p.email order by 2, 1
$$;

-- Notes that somebody's drives have been paid back, up to a day if one is given. Each drive counts once. `p_amount` is what
-- was paid: a drive that was logged meanwhile is still owed.
create or replace function mark_mileage_reimbursed(p_worker uuid, p_upto date default null, p_amount numeric default null) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  settled jsonb;
begin
  perform wf.require(business, 'money');
  with paid as (
    update mileage_logs set reimbursed_at = now()
    where employer = business and worker = p_worker and reimbursed_at is null and (p_upto is null or log_date <= p_upto)
    returning km, amount)
  select jsonb_build_object('drives', count(*), 'km', coalesce(sum(km), 0), 'amount', coalesce(sum(amount), 0)) into settled from paid;
  if (settled ->> 'amount')::numeric <> p_amount then
    raise exception 'What is owed for these drives has changed meanwhile. Look at it again.';
  end if;
  return settled;
end $$;
