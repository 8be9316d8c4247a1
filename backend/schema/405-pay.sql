-- What people are paid: rates, payments, and the periods of payroll.

-- Hourly rates by trade and level. No trade stands for general labour.
create table if not exists rate_cards (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  trade text,
  level text not null,
  rate numeric not null default 0,
  created_at timestamptz not null default now(),
  unique nulls not distinct (employer, trade, level)
);

alter table rate_cards enable row level security;
create policy "Who sees money reads rates" on rate_cards for select using (employer = any ((select wf.businesses('books'))::uuid[]));
create policy "Who sets pay keeps rates" on rate_cards using (employer = any ((select wf.businesses('payroll'))::uuid[]));

-- What was paid to a crew member. A payment is voided, never deleted.
create table if not exists worker_payments (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  worker uuid not null references private.profiles,
  amount numeric not null check (amount > 0),
  method text,
  note text,
  paid_on date,
  period_start date,
  period_end date,
  recorded_by uuid,
  worker_confirmed_at timestamptz,
  return_requested_at timestamptz,
  return_reason text,
  return_confirmed_at timestamptz,
  voided boolean not null default false,
  voided_at timestamptz,
  voided_by uuid,
  void_reason text,
  -- What was taken off before, as somebody's pay adjustments say: dues, an advance. It settles what was earned like the amount itself. Below 0
  -- it is what was added.
  deducted numeric not null default 0,
  -- How much that took of the deductions that are a fixed amount: 1 is all of them. What a part payment leaves comes off the next.
  fixed_share numeric not null default 0
);
-- Of several payments on one day it tells the latest. Nobody knows it of those from before.
alter table worker_payments add column if not exists created_at timestamptz;
alter table worker_payments alter created_at set default now();
create index if not exists worker_payments_newest on worker_payments (employer, paid_on desc);
create index if not exists worker_payments_worker on worker_payments (worker, paid_on desc);

select wf.name_steps('sign_payment');
create or replace trigger before_10_date_today before insert on worker_payments for each row when (new.paid_on is null)
  execute function wf.date_today('paid_on');
create or replace trigger before_20_sign_payment before insert or update on worker_payments for each row
  when (current_user = 'authenticated') execute function wf.sign_payment();

alter table worker_payments enable row level security;
create policy "Who sees money reads pay" on worker_payments for select using (employer = any ((select wf.businesses('books'))::uuid[]));
create policy "The crew reads its pay" on worker_payments for select using (worker = any ((select wf.selves())::uuid[]));
create policy "Who runs payroll records pay" on worker_payments for insert with check (employer = any ((select wf.businesses('payroll'))::uuid[]));
create policy "Who runs payroll corrects pay" on worker_payments for update using (employer = any ((select wf.businesses('payroll'))::uuid[]));

-- Whether the money arrived, or went back, is the person's own word. Who was paid how much isn't rewritten under it.
create or replace function wf.sign_payment() returns trigger language plpgsql as $$
begin
  if tg_op = 'INSERT' then
    new.recorded_by := auth.uid();
    new.worker_confirmed_at := null;
    new.return_confirmed_at := null;
    return new;
  end if;
  if (new.employer, new.worker, new.amount, new.deducted, new.fixed_share, new.worker_confirmed_at)
    is distinct from (old.employer, old.worker, old.amount, old.deducted, old.fixed_share, old.worker_confirmed_at)
  then
    raise exception 'A recorded payment can''t be rewritten. Void it and record the right one.' using errcode = '42501';
  end if;
  -- Somebody may take a request back, or ask again, who hasn't heard that the money came.
  if new.return_confirmed_at is distinct from old.return_confirmed_at then
    raise exception 'Only the worker can say that this payment went back. Reload the page to see their answer.' using errcode = '42501';
  end if;
  if new.voided and not old.voided then new.voided_by := auth.uid(); end if;
  return new;
end $$;

-- Payroll periods and what each person got in them.
create table if not exists payroll_runs (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  created_at timestamptz not null default now()
);
create index if not exists payroll_runs_newest on payroll_runs (employer, created_at desc);
alter table payroll_runs enable row level security;
create policy "Who sees money reads payroll runs" on payroll_runs for select using (employer = any ((select wf.businesses('books'))::uuid[]));
create policy "Who runs payroll keeps payroll runs" on payroll_runs using (employer = any ((select wf.businesses('payroll'))::uuid[]));

create table if not exists pay_records (
  id uuid primary key default gen_random_uuid(),
  employer uuid not null references private.profiles on delete cascade,
  worker uuid references private.profiles,
  created_at timestamptz not null default now()
);
create index if not exists pay_records_newest on pay_records (employer, created_at desc);
create index if not exists pay_records_worker on pay_records (worker);
alter table pay_records enable row level security;
create policy "Who sees money reads pay records" on pay_records for select using (employer = any ((select wf.businesses('books'))::uuid[]));
create policy "The crew reads its pay records" on pay_records for select using (worker = any ((select wf.selves())::uuid[]));
create policy "Who runs payroll keeps pay records" on pay_records using (employer = any ((select wf.businesses('payroll'))::uuid[]));
