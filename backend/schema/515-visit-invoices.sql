-- The draft invoice of a visit, with the drives to it, once. A day of a project asks for what is done of that; without a contract the office prices it there.
create or replace function wf.bill_visit(visit private.jobs, invoice uuid) returns invoices
language plpgsql security definer set search_path = public as $$
declare
  title constant text := coalesce(nullif(visit.name, ''), 'Service visit');
  day constant text := to_char(coalesce(wf.day_of(visit.work_done_at, visit.employer), visit.scheduled_date, wf.today(visit.employer)), 'Mon FMDD, YYYY');
  draft constant invoices := jsonb_populate_record(null::invoices, jsonb_build_object('id', invoice, 'owner', visit.employer,
    'customer_id', visit.customer_id, 'customer_name', visit.customer_name, 'job_id', visit.id,
    'subject', concat_ws(' — ', title, visit.visit_no, day), 'customer_notes', 'Visit completed ' || day || '.'));
  drives constant uuid[] := array(
    select id from mileage_logs where job_id = visit.id and visit.began_as_visit and km > 0 and amount > 0 and not wf.is_billed('drive', id));
  travel jsonb;
  made invoices;
begin
  if not visit.began_as_visit and wf.price_of(visit) > 0 and (select to_draw from wf.contracts(array[visit.id])) = 0 then
    raise exception 'Nothing new to bill — raise the progress %% or contract value first.%', coalesce((
      select ' Its latest invoice is ' || number || '.' from invoices where job_id = visit.id and status not in ('void', 'cancelled')
      order by created_at desc limit 1), '');
  end if;
  select coalesce(jsonb_agg(jsonb_build_object('desc', 'Travel — ' || trim_scale(km) || ' km', 'rate', cost, 'gst', false, 'pst', false)), '[]') into travel
  from (select round(sum(km), 1) as km, round(sum(amount), 2) as cost from mileage_logs where id = any (drives) having count(*) > 0) logged;
  made := wf.bill_job(draft, visit, case when visit.began_as_visit then 'job' else 'draw' end,
    title || coalesce(' (' || visit.visit_no || ')', '') || ' — ' || day, travel);
  perform wf.bill(made, 'drive', id, amount) from mileage_logs where id = any (drives);
  return made;
end $$;

-- The office's draft. `p_invoice` is the page's own id of it: asked again after a lost answer, it is the same.
create or replace function bill_job(p_job uuid, p_invoice uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  visit private.jobs;
  made invoices;
begin
  perform wf.hold(array[p_job]);
  select * into visit from private.jobs where id = p_job;
  if visit.id is null then raise exception 'this visit has been deleted. Reload the page.'; end if;
  perform wf.require(visit.employer, 'money');
  select * into made from invoices where owner = visit.employer and id = coalesce((select id from invoices where id = p_invoice), wf.invoice_of_job(p_job));
  if made.id is null then
    made := wf.bill_visit(visit, p_invoice);
  elsif made.id <> p_invoice then
    raise exception 'this visit is on invoice % already. Reload the page to see it.', made.number;
  end if;
  return jsonb_build_object('id', made.id, 'number', made.number, 'amount', made.amount);
end $$;

-- What was asked of a visit's customer since its day on invoices that name no job, the latest first: one may have been written by hand for it.
-- Those of a recurring invoice, for a plan's days or for a deposit are for something else.
create or replace function invoices_beside(p_job uuid) returns table (number text, amount numeric) language sql stable as $$
  select i.number, i.amount from jobs j join invoices i on i.customer_id = j.customer_id
  where j.id = p_job and i.job_id is null and (i.recurring_id, i.recurring_period) is null and i.status not in ('void', 'cancelled')
    and i.issued_on >= least(j.scheduled_date, wf.day_of(j.work_done_at, j.employer))
    and not exists (select from billed_items where invoice_id = i.id and (kind = 'visit' or kind = 'deposit' and ahead > 0))
  order by i.created_at desc
$$;

-- The crew raises the same draft for the office, where the business lets it do so. No amount goes back.
create or replace function worker_invoice_visit(p_job uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  visit private.jobs := wf.hold_visit(p_job);
  billed uuid;
begin
  if not exists (select from client_settings where client_id = visit.employer and worker_can_invoice) then
    raise exception 'Your office writes the invoices itself.' using errcode = '42501';
  end if;
  if visit.work_done_at is null then raise exception 'Finish the visit first.' using errcode = '22023'; end if;
  perform wf.hold(array[visit.id]);
  billed := coalesce(wf.invoice_of_job(visit.id), (
    -- What was billed of a project since the person finished there is for that day.
    select i.id from billed_items b join invoices i on i.id = invoice_id
    where record = visit.id and not visit.began_as_visit and kind = 'draw' and stands and i.created_at >= visit.work_done_at
    order by i.created_at desc limit 1));
  return jsonb_build_object('already', billed is not null, 'number',
    coalesce((select number from invoices where id = billed), (wf.bill_visit(visit, gen_random_uuid())).number));
end $$;

revoke execute on function wf.bill_visit from public, anon, authenticated;
