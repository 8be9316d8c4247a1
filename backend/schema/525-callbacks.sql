-- What was promised about work that is done, and who comes back to it.

create table if not exists warranties (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  item text not null,
  customer_name text,
  job_id uuid,
  start_date date,
  expiry_date date,
  coverage text,
  terms text,
  status text not null default 'active' check (status in ('active', 'void')),
  category_line text,
  trade_key text,
  trade_service_id text,
  created_by uuid references private.profiles on delete set null,
  created_at timestamptz not null default now(),
  customer_id uuid references private.customers on delete set null,
  unique (id, employer),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete set null (job_id)
);
create index if not exists warranties_newest on warranties (employer, created_at desc);
create index if not exists warranties_customer on warranties (customer_id);

select wf.name_steps('know_customer');
create or replace trigger before_10_know_customer before insert or update of customer_id, customer_name on warranties
  for each row when (pg_trigger_depth() = 0) execute function wf.know_customer();

alter table warranties enable row level security;
create policy "The office reads warranties" on warranties for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on warranties" on warranties
  using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads what is covered" on warranties for select
  using (employer = (select wf.crew_of()));

-- A problem that a customer reported after the work was done.
create table if not exists callbacks (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  title text not null,
  description text,
  customer_name text,
  warranty_id uuid,
  job_id uuid,
  assigned_to uuid references private.profiles on delete set null,
  status text not null default 'open' check (status in ('open', 'scheduled', 'in_progress', 'resolved', 'closed')),
  reported_on date default current_date,
  billable boolean not null default false,
  resolution text,
  resolved_on date,
  created_by uuid references private.profiles on delete set null,
  customer_id uuid references private.customers on delete set null,
  foreign key (warranty_id, employer) references warranties (id, employer) on delete set null (warranty_id),
  foreign key (job_id, employer) references private.jobs (id, employer) on delete set null (job_id)
);
create index if not exists callbacks_newest on callbacks (employer, reported_on desc);
create index if not exists callbacks_assigned on callbacks (assigned_to, reported_on desc);
create index if not exists callbacks_customer on callbacks (customer_id);

select wf.name_steps('give_work', 'keep_resolution', 'know_customer');
create or replace trigger before_10_give_work before insert or update of assigned_to on callbacks
  for each row execute function wf.give_work('assigned_to');
create or replace trigger before_20_crew_finishes before update on callbacks for each row when (current_user = 'authenticated')
  execute function wf.keep_resolution();
-- The crew says how it went; the rest is the office's.
create or replace trigger before_30_crew_resolves before update on callbacks for each row when (current_user = 'authenticated')
  execute function wf.limit_crew('status', 'resolution', 'resolved_on');
create or replace trigger before_40_know_customer before insert or update of customer_id, customer_name on callbacks
  for each row when (pg_trigger_depth() = 0) execute function wf.know_customer();

create or replace function told.invoice_id(callback callbacks) returns uuid language sql stable as $$ select wf.billed_on('callback', callback.id) $$;

alter table callbacks enable row level security;
create policy "The office reads callbacks" on callbacks for select
  using (employer = any ((select wf.businesses('read'))::uuid[]));
create policy "The office works on callbacks" on callbacks
  using (employer = any ((select wf.businesses('work'))::uuid[]));
create policy "The crew reads the callbacks it was given" on callbacks for select
  using (employer = (select wf.crew_of()) and assigned_to = any ((select wf.selves())::uuid[]));
create policy "The crew resolves the callbacks it was given" on callbacks for update
  using (employer = (select wf.crew_of()) and assigned_to = any ((select wf.selves())::uuid[]))
  with check (employer = (select wf.crew_of()));
-- What is finished stays as it was told. A phone tells it again after a lost answer.
create or replace function wf.keep_resolution() returns trigger language plpgsql as $$
begin
  if wf.crew_of() = old.employer and old.status in ('resolved', 'closed') and new is distinct from old then
    raise exception 'This callback has been finished meanwhile.' using errcode = '42501';
  end if;
  return new;
end $$;

-- The draft invoice for a callback that isn't covered, in one step with what it bills. `p_invoice` is the
-- page's own id: sent again after a lost answer, there is one invoice. Answers its number.
create or replace function bill_callback(
  p_callback uuid, p_invoice uuid, p_line text, p_amount numeric, p_customer uuid default null
) returns text
language plpgsql security definer set search_path = public as $$
declare
  claim callbacks;
  invoice uuid;
  price constant numeric := round(p_amount, 2);
begin
  select * into claim from callbacks where id = p_callback for update;
  if not found then raise exception 'This callback no longer exists. Reload the page.'; end if;
  perform wf.require(claim.employer, 'money');
  invoice := wf.billed_on('callback', claim.id);
  -- With another amount it isn't the same again.
  if not exists (select from invoices where id = p_invoice and id = invoice and sub_total = price) then
    if invoice is not null then raise exception 'This callback has already been invoiced.'; end if;
    if not claim.billable then raise exception 'This callback is covered by now: there is no charge.'; end if;
    if not coalesce(price > 0 and price < 'infinity', false) then raise exception 'Enter an amount greater than zero.'; end if;
    perform wf.bill(wf.make_invoice(jsonb_populate_record(null::invoices, jsonb_build_object('id', p_invoice, 'owner', claim.employer,
      'customer_id', coalesce(claim.customer_id, p_customer),
      'customer_name', claim.customer_name, 'job_id', claim.job_id,
      'line_items', jsonb_build_array(jsonb_build_object('desc', p_line, 'rate', price))))), 'callback', claim.id, price);
  end if;
  return (select number from invoices where id = p_invoice);
end $$;
