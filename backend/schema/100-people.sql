-- People and the businesses they work for. A business is known by its owner's profile id.

-- Tables whose rows some people may read without all of their columns. What callers find under the same name in `public`
-- is a view, made by `wf.show` (105-rights.sql), that leaves those columns empty for them and passes changes on.
-- Foreign keys, indexes, triggers and policies name the table itself: `references private.profiles`.
create schema if not exists private;
grant usage on schema private to anon, authenticated, service_role;
alter default privileges in schema private grant select, insert, update, delete on tables to anon, authenticated, service_role;
grant select, insert, update, delete on all tables in schema private to anon, authenticated, service_role;

-- What the schema's own procedures share.
create schema if not exists wf;
grant usage on schema wf to anon, authenticated, service_role;

-- Right below a table stands what happens when its rows are written: its triggers, by their names in the order in which they run. What they
-- call is told where its story belongs, often further down; until then only its name is known.
create or replace function wf.untold() returns text language sql immutable as $$ select 'begin raise exception ''untold''; end' $$;
create or replace function wf.name_steps(variadic steps text[]) returns void language plpgsql as $$
declare
  step text;
begin
  foreach step in array steps loop
    execute format('create or replace function wf.%I() returns trigger language plpgsql as %L', step, wf.untold());
  end loop;
end $$;

-- Where two tables name each other, the first one's key stands below the second. It is made once, for that reads all rows.
create or replace function wf.tie(held_in regclass, called text, key text) returns void language plpgsql as $$
begin
  if not exists (select from pg_constraint where conrelid = held_in and conname = called) then
    execute format('alter table %s add constraint %I %s', held_in, called, key);
  end if;
end $$;

-- One row a person. It needs no sign-in user: crew without a login, an owner's further businesses
-- and the demo business have profiles too.
create table if not exists private.profiles (
  id uuid primary key default gen_random_uuid(),
  role text,
  employer uuid references private.profiles,
  staff_role text,
  is_agency boolean not null default false,
  active boolean default true,
  managed boolean default false,
  review_status text,
  reviewed_at timestamptz,
  created_at timestamptz not null default now(),
  email text,
  full_name text,
  business text,
  phone text,
  dob date,
  avatar_url text,
  sms_consent boolean,
  country text,
  first_name text,
  last_name text,
  address text,
  emergency_name text,
  emergency_phone text,
  job_title text,
  employment_type text,
  employment_status text,
  hire_date date,
  trade text,
  level text,
  pay_rate numeric,
  bill_rate numeric,
  pay_type text,
  salary_amount numeric,
  salary_basis text,
  pay_cadence text,
  pay_adjustments jsonb,
  overtime_eligible boolean,
  is_lead boolean,
  certifications text,
  license_no text,
  license_expiry date,
  worker_notes text,
  resume_path text,
  capacity_hours numeric,
  is_apprentice boolean,
  is_journeyman boolean,
  is_master boolean,
  cert_expiry date,
  cert_no text,
  ticket_number text,
  mentor_id uuid references private.profiles on delete set null,
  supervisor uuid references private.profiles on delete set null,
  -- The day on which the office archived somebody: from then on no salary accrues.
  left_on date,
  -- Terms of pay that somebody had before, the oldest first, each with the day on which the next ones began.
  earlier_pay jsonb not null default '[]',
  -- Records of the same person that became one with this: under which id, and with which terms of pay. Their hours keep those.
  other_pay jsonb not null default '[]',
  -- On a record that stayed with the business when its person joined another: the login that they had here, and have still.
  left_with uuid,
  -- The language that they chose for their pages.
  language text
);
create index if not exists profiles_employer on private.profiles (employer, role);
create index if not exists profiles_email on private.profiles (lower(email));

select wf.name_steps('date_pay', 'guard_profile', 'note_leaving', 'end_running_shift', 'end_leavers_shift', 'end_sessions',
  'rename_business', 'take_work_along', 'tie_business', 'tell_rights');
create or replace trigger before_10_date_pay before update on private.profiles for each row
  when (current_setting('wf.pay_from', true) <> '' or
    (old.employer, old.pay_type, old.pay_rate, old.salary_amount, old.salary_basis, old.pay_cadence)
    is distinct from (new.employer, new.pay_type, new.pay_rate, new.salary_amount, new.salary_basis, new.pay_cadence))
  execute function wf.date_pay();
create or replace trigger before_20_guard before update on private.profiles for each row
  when (current_user in ('anon', 'authenticated')) execute function wf.guard_profile();
create or replace trigger before_30_leaving before update of active on private.profiles for each row
  when (new.employer is not null and new.active is distinct from old.active) execute function wf.note_leaving();
create or replace trigger after_10_end_running_shift after update of active on private.profiles for each row
  when (old.active is not false and not new.active) execute function wf.end_running_shift();
create or replace trigger after_20_end_warehouse_shift after update of active on private.profiles for each row
  when (old.active is not false and not new.active) execute function wf.end_leavers_shift();
create or replace trigger after_30_locked after update of active on private.profiles for each row
  when (old.active is not false and not new.active and coalesce(new.role, '') not in ('admin', 'super_admin')) execute function wf.end_sessions();
-- The settings call the business by the same name.
create or replace trigger after_40_rename_business after update of business on private.profiles for each row
  when (new.business <> '' and new.business is distinct from old.business) execute function wf.rename_business();
create or replace trigger after_50_take_work_along after insert or update of email, employer on private.profiles for each row
  when (new.employer is not null and new.email is not null) execute function wf.take_work_along();
-- Sales follow up the addresses that they wrote to.
create or replace trigger after_60_tie_business after insert or update of email, role on private.profiles for each row
  when (new.role = 'client' and new.email <> '') execute function wf.tie_business();
-- Whoever joins gets their rights with the business.
create or replace trigger after_70_tell_rights after update of role, staff_role on private.profiles for each row
  when (new.employer = old.employer and (new.role, new.staff_role) is distinct from (old.role, old.staff_role)) execute function wf.tell_rights();

-- Further businesses of one owner.
create table if not exists owner_accounts (
  owner_user uuid not null references private.profiles on delete cascade,
  client_id uuid not null references private.profiles on delete cascade,
  primary key (owner_user, client_id)
);
create index if not exists owner_accounts_business on owner_accounts (client_id);

-- An agent's client businesses: the link gives access to their books.
create table if not exists agency_relationships (
  id uuid primary key default gen_random_uuid(),
  bookkeeper_id uuid not null references private.profiles on delete cascade,
  client_id uuid not null references private.profiles on delete cascade,
  created_at timestamptz not null default now(),
  onboarding_status text not null default 'live',
  unique (bookkeeper_id, client_id),
  check (bookkeeper_id <> client_id)
);
create index if not exists agency_relationships_client on agency_relationships (client_id);

select wf.name_steps('close_books');
-- The people of a firm lose the client with it.
create or replace trigger after_10_close_books after delete on agency_relationships for each row execute function wf.close_books();

-- The people of an agent's firm, and the clients each of them was given.
create table if not exists agency_staff (
  id uuid primary key default gen_random_uuid(),
  agency_user_id uuid not null references private.profiles on delete cascade,
  user_id uuid references private.profiles on delete cascade,
  email text not null,
  role text not null,
  status text not null default 'invited',
  created_at timestamptz not null default now(),
  answer text check (answer in ('declined', 'unable'))
);
create unique index if not exists agency_staff_email on agency_staff (agency_user_id, lower(email));
create index if not exists agency_staff_user on agency_staff (user_id);

create table if not exists agency_staff_clients (
  staff_id uuid not null references agency_staff on delete cascade,
  client_id uuid not null references private.profiles on delete cascade,
  primary key (staff_id, client_id)
);
create index if not exists agency_staff_clients_business on agency_staff_clients (client_id);

-- Invitations. Their links lead people into a business (120-joining.sql).
create table if not exists staff_invites (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  email text not null,
  staff_role text not null,
  created_at timestamptz not null default now(),
  answer text check (answer in ('declined', 'unable'))
);
create index if not exists staff_invites_address on staff_invites (lower(trim(email)));
create index if not exists staff_invites_business on staff_invites (employer, created_at desc);

select wf.name_steps('date_invitation');
create or replace trigger before_10_date_invitation before insert on staff_invites for each row execute function wf.date_invitation();

create table if not exists worker_invites (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  email text not null,
  trade text,
  level text,
  pay_rate numeric,
  created_at timestamptz not null default now(),
  -- Whom the business kept without a login until now.
  person uuid references private.profiles on delete set null,
  -- What became of an invitation that was opened and not taken up: they "declined", or are "unable" to join with their login.
  answer text check (answer in ('declined', 'unable'))
);
create index if not exists worker_invites_address on worker_invites (lower(trim(email)));
create index if not exists worker_invites_business on worker_invites (employer, created_at desc);

select wf.name_steps('date_invitation');
create or replace trigger before_10_date_invitation before insert on worker_invites for each row execute function wf.date_invitation();
