-- The book of what was billed: one row says that an invoice asks for a record, or for a part of it. Whether something is billed,
-- on which invoice and what is left follows from here everywhere. The marks that pages read on the records themselves follow, too.
create table if not exists billed_items (
  invoice_id uuid not null,
  owner uuid not null references private.profiles on delete cascade,
  -- A job is billed whole when it is a one-time visit, and a project by its draws. A visit is one day of a plan. Deposits and the
  -- invoice of the rest are of an estimate.
  kind text not null check (kind in ('shift', 'expense', 'order_line', 'job', 'visit', 'change_order', 'draw',
    'deposit', 'estimate', 'callback')),
  record uuid not null,
  -- which line of a work order
  line text not null default '',
  -- of estimates with tax, as their deposits are; of everything else without
  amount numeric not null default 0,
  -- not while the invoice is void
  stands boolean not null default true,
  primary key (invoice_id, kind, record, line),
  foreign key (invoice_id, owner) references invoices (id, owner) on delete cascade
);
create index if not exists billed_items_record on billed_items (record, kind);
create index if not exists billed_items_owner on billed_items (owner);
-- What is billed whole stands on one invoice.
create unique index if not exists billed_items_once on billed_items (kind, record, line)
  where stands and kind not in ('deposit', 'draw', 'change_order');

alter table billed_items enable row level security;
drop policy if exists "Who sees money reads what was billed" on billed_items;
create policy "Who sees money reads what was billed" on billed_items for select using (owner = any ((select wf.businesses('books'))::uuid[]));
revoke insert, update, delete on billed_items from anon, authenticated;

create or replace function wf.bill(invoice invoices, kind text, record uuid, amount numeric, line text default '') returns void
language sql security definer set search_path = public as $$
  insert into billed_items (invoice_id, owner, kind, record, line, amount)
  values (invoice.id, invoice.owner, kind, record, line, round(coalesce(amount, 0), 2))
$$;

-- How much of a record stands on invoices.
create or replace function wf.billed_of(kinds text[], record uuid) returns numeric
language sql stable security definer set search_path = public as $$
  select coalesce(sum(amount), 0) from billed_items b where b.record = billed_of.record and kind = any (kinds) and stands
$$;

-- Whether an invoice bills visits, and whether it bills work at all. What it asks for may be a part of an estimate, too.
create or replace function wf.is_for_visits(invoice uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from billed_items where invoice_id = invoice and kind in ('job', 'visit'))
$$;
create or replace function wf.is_for_work(invoice uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from billed_items where invoice_id = invoice and kind in ('job', 'visit', 'draw'))
$$;

-- What of an estimate is on no invoice yet.
create or replace function wf.left_of_estimate(offer estimates) returns numeric
language sql stable security definer set search_path = public as $$
  select wf.agreed_price(offer) - wf.billed_of('{deposit, estimate}', offer.id)
$$;

-- Where the work of an estimate is done by visits or a project, each of their invoices asks for a part. The one that reaches its price
-- closes it. Those after it stand in the book, too, with what they have taken off.
create or replace function wf.bill_estimate(invoice invoices, offer estimates, amount numeric) returns void
language sql security definer set search_path = public as $$
  select wf.bill(invoice, case when amount > rest - 0.005 and is_open then 'estimate' else 'deposit' end, offer.id,
    greatest(least(amount, rest), 0))
  from wf.left_of_estimate(offer) rest, lateral (select offer.converted_invoice is null as is_open) own
  where offer.id is not null
$$;

-- The invoice that asks for a one-time visit: its own, or that of the estimate which it was planned from. Where other work closed the
-- estimate, this one is billed with it as long as nothing of the price is left.
create or replace function wf.invoice_of_job(job uuid) returns uuid language sql stable as $$
  select coalesce(
    (select invoice_id from public.billed_items where kind = 'job' and record = job and stands),
    (select b.invoice_id from private.jobs j join public.billed_items b on b.record = j.source_estimate_id
      join public.estimates e on e.id = b.record
      where j.id = job and b.kind = 'estimate' and b.stands and (not wf.is_for_work(b.invoice_id) or wf.left_of_estimate(e) < 0.005)))
$$;

-- The invoices of some one-time visits, for who may read them.
create or replace function job_invoices(p_jobs uuid[]) returns table (job_id uuid, id uuid, number text, amount numeric, status text)
language sql stable as $$
  select job, i.id, i.number, i.amount, i.status from unnest(p_jobs) job join invoices i on i.id = wf.invoice_of_job(job)
$$;

-- Whatever changes in the book shows on the records in the same step. `changed` are the rows after an insert or update, and those
-- that are gone after a delete.
create or replace function wf.follow_billing() returns trigger language plpgsql security definer set search_path = public as $$
declare
  gone constant boolean := tg_op = 'DELETE';
begin
  update time_entries t set billed = stands and not gone, billed_invoice = case when stands and not gone then invoice_id end
  from changed where kind = 'shift' and record = t.id and (stands or not gone);
  update expenses e set billed = stands and not gone, billed_invoice = case when stands and not gone then invoice_id end
  from changed where kind = 'expense' and record = e.id and (stands or not gone);
  update service_visits v set invoiced = stands and not gone
  from changed where kind = 'visit' and record = v.id and (stands or not gone);
  update callbacks c set invoice_id = case when stands and not gone then changed.invoice_id end
  from changed where kind = 'callback' and record = c.id and (stands or not gone);
  perform wf.mark_order(record, array_agg(invoice_id)) from changed where kind = 'order_line' group by record;
  perform wf.mark_estimate(record) from changed where kind in ('deposit', 'estimate') group by record;
  if tg_op = 'UPDATE' then
    perform wf.mark_contract(kind, record, sum(case when changed.stands then changed.amount else 0 end
      - case when before.stands then before.amount else 0 end))
    from changed join before using (invoice_id, kind, record, line) where kind in ('draw', 'change_order') group by kind, record;
  else
    perform wf.mark_contract(kind, record, sum(case when gone then -amount else amount end))
    from changed where kind in ('draw', 'change_order') and stands group by kind, record;
  end if;
  return null;
end $$;
create or replace trigger follow_billing after insert on billed_items referencing new table as changed
  for each statement execute function wf.follow_billing();
create or replace trigger follow_change after update on billed_items referencing old table as before new table as changed
  for each statement execute function wf.follow_billing();
create or replace trigger follow_freed after delete on billed_items referencing old table as changed
  for each statement execute function wf.follow_billing();

-- The lines of a work order say on which invoice they are, and the order whether any are left. Lines of the invoices that are `freed`
-- and no longer in the book are open again.
create or replace function wf.mark_order(work_order uuid, freed uuid[]) returns void
language plpgsql security definer set search_path = public as $$
begin
  with marked as (
    select jsonb_agg(case
      when b.invoice_id is not null then own || jsonb_build_object('billed', true, 'invoice_id', b.invoice_id)
      when (own ->> 'invoice_id')::uuid = any (freed) then own || '{"billed": false, "invoice_id": null}'
      else own end order by place) as lines
    from work_orders o cross join jsonb_array_elements(o.line_items) with ordinality l (own, place)
    left join billed_items b on b.kind = 'order_line' and b.record = o.id and b.line = own ->> 'id' and b.stands
    where o.id = work_order)
  update work_orders set line_items = lines, status = case when status = 'rejected' then status
    when not lines @> '[{"billed": true}]' then 'pending_review'
    when exists (select from jsonb_array_elements(lines) line where not coalesce((line ->> 'billed')::boolean, false)) then 'partially_invoiced'
    else 'fully_invoiced' end
  from marked where id = work_order and lines is not null;
end $$;

-- An estimate is billed in full by the invoice of the rest, and in part by deposits. Without that invoice it is open again, and so is
-- its option, unless the customer chose it.
create or replace function wf.mark_estimate(estimate uuid) returns void
language sql security definer set search_path = public as $$
  update estimates e set converted_invoice = final, deposit_billed = case when final is null then wf.billed_of('{deposit}', e.id) else 0 end,
    status = case when final is not null then 'invoiced' when status <> 'invoiced' then status
      when responded_at is not null and coalesce(response_amount = wf.agreed_price(e), true) then 'accepted'
      when sent_at is not null then 'sent' else 'draft' end,
    chosen_option = case when final is not null or status is distinct from 'invoiced' or responded_at is not null then chosen_option end
  from (select (select invoice_id from billed_items where kind = 'estimate' and record = estimate and stands) as final) billed
  where e.id = estimate
$$;

-- A draw and the extra work of a contract that has an invoice of its own are both drawn of the contract. Extra work counts to it once
-- it is agreed on.
create or replace function wf.mark_contract(kind text, record uuid, moved numeric) returns void
language plpgsql security definer set search_path = public as $$
declare
  extra private.change_orders;
begin
  if kind = 'change_order' then
    update private.change_orders c set billed_amount = billed_amount + moved, status = case
      when moved > 0 and billed_amount + moved > amount - 0.005 then 'invoiced'
      when status <> 'invoiced' then status
      when decided_at is null then 'pending_client' else 'approved' end
    where id = record returning * into extra;
    record := case when extra.decided_at is not null then extra.job_id end;
  end if;
  update private.jobs set drawn_amount = coalesce(drawn_amount, 0) + moved where id = record;
end $$;

-- An invoice that is void asks for nothing, and one that is restored asks for it again, unless others do by now: no record stands on
-- invoices beyond its amount.
create or replace function wf.follow_void() returns trigger language plpgsql security definer set search_path = public as $$
declare
  taken text;
begin
  if new.status not in ('void', 'cancelled') then
    with own as (select * from billed_items where invoice_id = new.id)
    select coalesce(i.number, '') into taken
    from own join billed_items other on other.record = own.record and other.line = own.line and other.stands and other.invoice_id <> new.id
      and (other.kind = own.kind or own.kind in ('deposit', 'estimate') and other.kind in ('deposit', 'estimate'))
    join invoices i on i.id = other.invoice_id
    where case
      when own.kind = 'deposit' or other.kind = 'deposit'
        then own.amount > (select wf.left_of_estimate(e) from estimates e where e.id = own.record) + 0.01
      when own.kind = 'change_order' then own.amount > (select amount - billed_amount from private.change_orders where id = own.record) + 0.005
      when own.kind = 'draw' then (select sum(amount) from own where kind in ('draw', 'change_order'))
        > (select coalesce(contract_value, 0) - coalesce(drawn_amount, 0) from private.jobs where id = own.record) + 0.005
      else true end
    order by i.created_at desc limit 1;
    if found then raise exception 'What this invoice asked for is on invoice % by now, so it stays void.', taken; end if;
  end if;
  update billed_items set stands = new.status not in ('void', 'cancelled') where invoice_id = new.id;
  return null;
end $$;
create or replace trigger follow_void after update of status on invoices for each row
  when ((old.status in ('void', 'cancelled')) <> (new.status in ('void', 'cancelled'))) execute function wf.follow_void();

-- A later invoice has taken the deposits off its own sum. Without one of them, or at another price, nobody would ask for that part any
-- more, or it would be asked for twice. Visits and draws take off what was paid ahead, and not what others of them ask for.
create or replace function wf.keep_deposit() returns trigger language plpgsql security definer set search_path = public as $$
declare
  rest text;
begin
  select coalesce(i.number, '') into rest from billed_items own
    join billed_items later on later.record = own.record and later.kind in ('deposit', 'estimate') and later.stands
    join invoices i on i.id = later.invoice_id and i.less_billed > 0 and i.created_at > old.created_at
  where own.invoice_id = old.id and own.kind = any (tg_argv) and own.stands
    and not (wf.is_for_work(old.id) and wf.is_for_work(i.id)) limit 1;
  if found then raise exception 'This deposit was taken off invoice %. Delete that one first.', rest; end if;
  return coalesce(new, old);
end $$;
create or replace trigger keep_deposit before delete on invoices for each row
  when (current_user = 'authenticated') execute function wf.keep_deposit('deposit', 'estimate');
create or replace trigger keep_deposit_valid before update of status on invoices for each row
  when (current_user = 'authenticated' and new.status in ('void', 'cancelled') and old.status not in ('void', 'cancelled'))
  execute function wf.keep_deposit('deposit', 'estimate');
create or replace trigger keep_deposit_amount before update of amount on invoices for each row
  when (current_user = 'authenticated' and old.amount is distinct from new.amount and not wf.is_for_work(old.id))
  execute function wf.keep_deposit('deposit');

-- What an invoice comes to without its taxes.
create or replace function wf.net_of(invoice invoices) returns numeric language sql immutable as $$
  select round(invoice.amount - coalesce(invoice.gst_amount, 0) - coalesce(invoice.tax_2_amount, 0), 2)
$$;

-- A deposit or a draw that is corrected changes what is left to bill. What somebody adds to the invoice of a visit, or lets the customer
-- off, does not.
create or replace function wf.follow_correction() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update billed_items set amount = case kind when 'deposit' then round(new.amount, 2) else amount + wf.net_of(new) - wf.net_of(old) end
  where invoice_id = new.id and (kind = 'deposit' and not wf.is_for_work(new.id) or kind = 'draw' and not wf.is_for_visits(new.id));
  return null;
end $$;
create or replace trigger follow_correction after update of amount on invoices for each row
  when (old.amount is distinct from new.amount) execute function wf.follow_correction();

-- Whoever writes an invoice by hand and says which visit it is for has billed that visit, unless it is billed already.
create or replace function wf.claim_job(invoice invoices) returns void language plpgsql security definer set search_path = public as $$
begin
  if exists (select from private.jobs where id = invoice.job_id and visit_no is not null) and wf.invoice_of_job(invoice.job_id) is null
    and not exists (select from billed_items where invoice_id = invoice.id)
  then
    perform wf.bill(invoice, 'job', invoice.job_id, wf.net_of(invoice));
    perform wf.bill(invoice, 'draw', id, case when not wf.is_project(visit_no, status) then greatest(contract_value, 0) end)
    from private.jobs where id = invoice.job_id;
    perform wf.bill_estimate(invoice, e, invoice.amount) from private.jobs j join estimates e on e.id = j.source_estimate_id
    where j.id = invoice.job_id;
  end if;
end $$;
create or replace function wf.follow_named_job() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'UPDATE' then
    delete from billed_items where invoice_id = new.id and wf.is_for_visits(new.id) and (kind in ('job', 'draw') and record = old.job_id
      or kind in ('deposit', 'estimate') and record = (select source_estimate_id from private.jobs where id = old.job_id));
  end if;
  perform wf.claim_job(new);
  return null;
end $$;
create or replace trigger name_job after insert on invoices for each row
  when (new.job_id is not null and current_user = 'authenticated') execute function wf.follow_named_job();
create or replace trigger name_other_job after update of job_id on invoices for each row
  when (old.job_id is distinct from new.job_id) execute function wf.follow_named_job();

revoke execute on function wf.bill, wf.bill_estimate, wf.billed_of, wf.claim_job, wf.mark_order, wf.mark_estimate, wf.mark_contract
  from public, anon, authenticated;
