-- What somebody of the crew bought for the business with their own money. Approved, it is owed to them, like their drives.
create or replace function wf.note_buyer() returns trigger language plpgsql as $$
begin
  new.paid_by := case when new.client_id = wf.crew_of() then auth.uid() end;
  new.reimbursed_at := null;
  return new;
end $$;

-- What was paid back stays so: a changed amount would be owed to nobody, and one that waits again be paid twice.
create or replace function wf.keep_paid_back() returns trigger language plpgsql as $$
begin
  if tg_op = 'UPDATE' and (new.amount, new.approved, new.paid_by, new.reimbursed_at)
    is not distinct from (old.amount, old.approved, old.paid_by, old.reimbursed_at) then return new; end if;
  raise exception 'This receipt has been paid back, so it stays as it is.' using errcode = '42501';
end $$;

create or replace function receipts_owing() returns table (worker uuid, name text, receipts bigint, amount numeric)
language sql stable as $$
  select e.paid_by, coalesce(p.full_name, p.business, p.email, 'Worker'), count(*), sum(e.amount)
  from expenses e left join profiles p on p.id = e.paid_by
  where e.client_id = wf.acting_business() and e.paid_by is not null and e.approved and e.reimbursed_at is null
  group by e.paid_by, p.full_name, p.business, p.email order by 2, 1
$$;

-- Notes that somebody's receipts have been paid back. `p_amount` is what was paid: one that was approved meanwhile is still owed.
create or replace function mark_receipts_reimbursed(p_worker uuid, p_amount numeric) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  settled jsonb;
begin
  perform wf.require(business, 'money');
  with paid as (
    update expenses set reimbursed_at = now()
    where client_id = business and paid_by = p_worker and approved and reimbursed_at is null returning amount)
  select jsonb_build_object('receipts', count(*), 'amount', coalesce(sum(amount), 0)) into settled from paid;
  if (settled ->> 'amount')::numeric is distinct from p_amount then
    raise exception 'What is owed for these receipts has changed meanwhile. Look at it again.';
  end if;
  return settled;
end $$;
