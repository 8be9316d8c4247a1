-- Certificates that crew members keep of themselves.
create table if not exists worker_certs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  worker uuid not null references private.profiles on delete cascade,
  name text not null,
  number text,
  issued_on date,
  expires_on date,
  photo text
);
create index if not exists worker_certs_expiry on worker_certs (employer, expires_on);
create index if not exists worker_certs_worker on worker_certs (worker, expires_on);

alter table worker_certs enable row level security;
create policy "The office reads certificates" on worker_certs for select using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office keeps certificates" on worker_certs using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads its certificates" on worker_certs for select using (worker = any ((select wf.selves())::uuid[]));
create policy "The crew adds its certificates" on worker_certs for insert
  with check (worker = (select wf.person()) and employer = (select wf.crew_of()));
create policy "The crew deletes its certificates" on worker_certs for delete using (worker = any ((select wf.selves())::uuid[]));

-- Certificates for specialities such as gas or backflow; some tasks ask for them.
create table if not exists specialist_endorsements (
  id uuid primary key default gen_random_uuid(),
  employer_id uuid not null references private.profiles on delete cascade,
  profile_id uuid not null references private.profiles on delete cascade,
  type text not null,
  ticket_number text,
  is_verified boolean default true,
  expiry_date date,
  unique (profile_id, type)
);
create index if not exists specialist_endorsements_business on specialist_endorsements (employer_id);

select wf.name_steps('give_work');
-- What somebody is certified for shows in their app.
create or replace trigger before_10_give_work before insert or update of profile_id on specialist_endorsements
  for each row execute function wf.give_work('profile_id', 'also who has left');

alter table specialist_endorsements enable row level security;
create policy "The office reads certificates" on specialist_endorsements for select
  using (employer_id = any ((select wf.businesses('read'))::uuid[]));
create policy "The office keeps the certificates of its people" on specialist_endorsements
  using (employer_id = any ((select wf.businesses('work'))::uuid[]))
  with check (employer_id = any ((select wf.businesses('work'))::uuid[]) and wf.works_for(profile_id, employer_id));
create policy "The crew reads its own certificates" on specialist_endorsements for select
  using (profile_id = any ((select wf.selves())::uuid[]));
