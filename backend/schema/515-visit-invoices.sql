-- The draft invoice of a job: a visit at the price that was agreed, else at that of the catalogue, a day of a project for what is done and not
-- drawn yet. The drives to it come on top, and what was paid ahead is taken off.
create or replace function wf.bill_job(visit private.jobs, invoice uuid, beyond boolean default false) returns invoices
language plpgsql security definer set search_path = public as $$
declare
  title constant text := coalesce(nullif(visit.name, ''), 'Service visit');
  day constant text := to_char(coalesce(wf.day_of(visit.work_done_at, visit.employer), visit.scheduled_date, wf.today(visit.employer)), 'Mon FMDD, YYYY');
  line constant text := title || coalesce(' (' || visit.visit_no || ')', '') || ' — ' || day;
  offer constant estimates := wf.estimate_of(visit);
  price numeric := wf.due_of_job(visit);
  item items;
  drive record;
  lines jsonb;
  draft invoices;
begin
  if beyond and price is not null then price := coalesce(nullif(visit.contract_value, 0), wf.agreed_net(offer)); end if;
  if price = 0 and wf.is_one_visit(visit) then perform wf.refuse_billed(visit.id, 'this visit'); end if;
  if price = 0 then raise exception 'this is a day of a project, and all that is done of it is billed. Raise its progress %% first.'; end if;
  select * into item from items where owner = visit.employer and lower(trim(name)) = lower(trim(visit.name)) order by id limit 1;
  select round(sum(km), 1) as km, coalesce(round(sum(amount), 2), 0) as amount into drive from mileage_logs where job_id = visit.id;
  lines := case when offer.id is not null then wf.agreed_lines(offer, line, price) else
    jsonb_build_array(jsonb_strip_nulls(jsonb_build_object('desc', line, 'rate', round(coalesce(price, item.rate, 0), 2),
      'gst', case when item.is_gst_eligible is false then false end, 'pst', case when item.is_pst_eligible is false then false end))) end;
  lines := lines || case when drive.km > 0 and drive.amount > 0 then jsonb_build_array(jsonb_build_object('desc',
    'Travel — ' || trim_scale(drive.km) || ' km', 'rate', drive.amount, 'gst', false, 'pst', false)) else '[]' end;
  draft := jsonb_populate_record(null::invoices, case when offer.id is null then '{}' else wf.agreed_taxes(offer) end || jsonb_build_object('id', invoice,
    'owner', visit.employer, 'customer_id', visit.customer_id, 'customer_name', visit.customer_name, 'job_id', visit.id,
    'subject', concat_ws(' — ', title, visit.visit_no, day), 'customer_notes', 'Visit completed ' || day || '.', 'line_items', lines));
  if price is not null and not wf.is_one_visit(visit) then return wf.bill_share(draft, visit, line, price, beyond); end if;
  draft := wf.make_invoice(draft, case when beyond then 0 else (select ahead from wf.accounts(array[visit.id])) end);
  perform wf.bill(draft, 'job', visit.id, coalesce(price, case when wf.awaits_price(visit.id) then item.rate end, 0), case when not beyond then visit.id end, -draft.less_billed, draft.line_items);
  return draft;
end $$;

-- The office's draft invoice of a visit, once. `p_invoice` is the page's own id of it: asked again after a lost answer, it is the same. With
-- `p_beyond` it asks for the whole price, whatever was billed before.
create or replace function bill_job(p_job uuid, p_invoice uuid, p_beyond boolean default false) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  visit private.jobs;
  made invoices;
begin
  perform wf.hold_agreement(array[p_job]);
  select * into visit from private.jobs where id = p_job;
  if visit.id is null then raise exception 'this visit has been deleted. Reload the page.'; end if;
  perform wf.require(visit.employer, 'money');
  select * into made from invoices where owner = visit.employer and id = coalesce(
    (select id from invoices where id = p_invoice), case when not p_beyond then wf.invoice_of_job(p_job) end);
  if made.id is null then
    made := wf.bill_job(visit, p_invoice, p_beyond);
  elsif made.id <> p_invoice then
    raise exception 'this visit is on invoice % already. Reload the page to see it.', made.number;
  end if;
  return jsonb_build_object('id', made.id, 'number', made.number, 'amount', made.amount);
end $$;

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
  perform wf.hold_agreement(array[visit.id]);
  billed := wf.invoice_of_job(visit.id);
  return jsonb_build_object('already', billed is not null, 'number',
    coalesce((select number from invoices where id = billed), (wf.bill_job(visit, gen_random_uuid())).number));
end $$;

revoke execute on function wf.bill_job from public, anon, authenticated;
