-- What each of the crew did for each project and nobody has billed yet, breaks included. There are tens of thousands of shifts, so it
-- answers sums. `newest` is the last of the shifts to begin: with it `bill_work` finds the same ones again.
create or replace function unbilled_time(p_employer uuid) returns json language sql stable as $$
  select coalesce(json_agg(t order by newest desc, worker, job_id), '[]') from (
    select worker, job_id, max(clock_in) as newest, count(*) as shifts,
      extract(epoch from sum(greatest(clock_out - clock_in, '0')))::float / 3600 as hours
    from time_entries where employer = p_employer and not billed and clock_out is not null group by worker, job_id) t
$$;

-- The invoice for hours and materials, and the marks on what it bills: one step, so that nothing is billed twice and nothing is
-- marked without an invoice. `p_invoice` is the draft under the page's own id: sent again after a lost answer, it is written once.
-- `p_time` are the rows of `unbilled_time` that it bills, `p_expenses` the ids and amounts of the expenses. Answers false, and writes
-- nothing, when some of it has been billed, changed or deleted meanwhile. Shifts that have ended since wait for the next invoice.
drop function if exists bill_work(jsonb, uuid[], uuid[]);
create or replace function bill_work(p_invoice jsonb, p_time jsonb, p_expenses jsonb) returns boolean language plpgsql as $$
declare
  draft invoices := jsonb_populate_record(null::invoices, p_invoice);
  billed_shifts uuid[];
  billed_expenses uuid[];
  changed boolean;
begin
  perform wf.require(draft.owner, 'money');
  if exists (select from invoices where id = draft.id) then return true; end if;
  with shown as (
    select * from jsonb_to_recordset(p_time) as (worker uuid, job_id uuid, newest timestamptz, shifts bigint, hours float)
  ), held as (
    select t.* from time_entries t join shown on t.worker = shown.worker and t.job_id is not distinct from shown.job_id
    where employer = draft.owner and clock_in <= newest and not billed and clock_out is not null order by t.id for update of t
  )
  select array(select id from held), exists (
    select worker, job_id, shifts, hours from shown except
    select worker, job_id, count(*), extract(epoch from sum(greatest(clock_out - clock_in, '0')))::float / 3600
    from held group by worker, job_id)
  into billed_shifts, changed;
  if changed then return false; end if;
  billed_expenses := array(
    select e.id from expenses e join jsonb_to_recordset(p_expenses) as shown(id uuid, amount numeric) on e.id = shown.id
    where client_id = draft.owner and e.amount = shown.amount and billable and not billed and approved is not false
    order by e.id for update of e);
  if cardinality(billed_expenses) < jsonb_array_length(p_expenses) then return false; end if;

  insert into invoices (id, owner, number, customer_id, customer_name, issued_on, due_on, subject, line_items, customer_notes,
    sub_total, gst_pct, gst_amount, tax_name, tax_2_pct, tax_2_amount, tax_2_name, tax_total, amount)
  values (draft.id, draft.owner, draft.number, draft.customer_id, draft.customer_name, draft.issued_on, draft.due_on, draft.subject,
    draft.line_items, draft.customer_notes, draft.sub_total, draft.gst_pct, draft.gst_amount, draft.tax_name, draft.tax_2_pct,
    draft.tax_2_amount, draft.tax_2_name, draft.tax_total, draft.amount);
  update time_entries set billed = true, billed_invoice = draft.id where id = any (billed_shifts);
  update expenses set billed = true, billed_invoice = draft.id where id = any (billed_expenses);
  return true;
end $$;

-- The draft invoice of a visit to a job, under the page's own id. It holds the job meanwhile, so that two people don't both bill
-- it. Answers the invoice's number.
create or replace function bill_job(p_invoice jsonb) returns text
language plpgsql security definer set search_path = public as $$
declare
  draft invoices := jsonb_populate_record(null::invoices, p_invoice);
  billed text;
begin
  perform wf.require(draft.owner, 'money');
  perform from private.jobs where id = draft.job_id and employer = draft.owner for update;
  if not found then raise exception 'this visit has been deleted. Reload the page.'; end if;
  if not exists (select from invoices where id = draft.id) then
    select coalesce(number, '') into billed from invoices where job_id = draft.job_id and status not in ('void', 'cancelled')
    order by created_at limit 1;
    if found then raise exception 'this visit is on invoice % already. Reload the page to see it.', billed; end if;
    insert into invoices (id, owner, number, customer_id, customer_name, job_id, issued_on, subject, line_items, customer_notes,
      sub_total, gst_pct, gst_amount, tax_name, tax_total, amount)
    values (draft.id, draft.owner, wf.take_number(draft.owner, 'invoice') ->> 'number', draft.customer_id, draft.customer_name,
      draft.job_id, draft.issued_on, draft.subject, draft.line_items, draft.customer_notes, draft.sub_total, draft.gst_pct,
      draft.gst_amount, draft.tax_name, draft.tax_total, draft.amount);
  end if;
  return (select number from invoices where id = draft.id and owner = draft.owner);
end $$;

-- What a deleted invoice billed is free for the next one: hours, expenses and lines of work orders.
create or replace function wf.free_billed_work() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update time_entries set billed = false, billed_invoice = null where billed_invoice = old.id;
  update expenses set billed = false, billed_invoice = null where billed_invoice = old.id;
  with freed as (
    select o.id, jsonb_agg(case when line ->> 'invoice_id' = old.id::text
      then line || '{"billed": false, "invoice_id": null}' else line end order by place) as lines
    from work_orders o, jsonb_array_elements(line_items) with ordinality l (line, place)
    where employer = old.owner and line_items @> jsonb_build_array(jsonb_build_object('invoice_id', old.id)) group by o.id)
  update work_orders o set line_items = lines, status = case when status = 'rejected' then status
    when lines @> '[{"billed": true}]' then 'partially_invoiced' else 'pending_review' end
  from freed where freed.id = o.id;
  return old;
end $$;
create or replace trigger free_billed_work before delete on invoices for each row when (pg_trigger_depth() = 0)
  execute function wf.free_billed_work();
