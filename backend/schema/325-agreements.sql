-- What a customer is asked for: what each piece of work costs, what of that is billed, and what the next invoice asks for. Every step that
-- bills asks here, and every page that tells. Amounts are without taxes, with discount, shipping and adjustment in them, unless it is said otherwise.

-- A price is agreed once. What an estimate comes to is told below its table.

-- An estimate that somebody has deleted goes on to say what the work costs that was made from it.
create table if not exists wf.deleted_estimates (
  id uuid primary key,
  owner uuid not null references private.profiles on delete cascade,
  said jsonb not null
);
create or replace function wf.estimate(id uuid) returns estimates language sql stable security definer set search_path = public as $$
  select coalesce((select e from estimates e where e.id = $1),
    (select jsonb_populate_record(null::estimates, said) from wf.deleted_estimates d where d.id = $1))
$$;

create or replace view wf.known_estimates as
  select id, owner from estimates union all select id, owner from wf.deleted_estimates;

create or replace function wf.estimates_naming(job uuid) returns setof estimates language sql stable security definer set search_path = public as $$
  select * from estimates where job_id = job
  union all
  select (jsonb_populate_record(null::estimates, said)).* from wf.deleted_estimates where said @> jsonb_build_object('job_id', job)
$$;

-- Extra work that was agreed on, with what of it is billed. It stays agreed when somebody deletes its record.
create or replace view wf.extras as
  select extra.*, coalesce((select sum(b.amount) from billed_items b where record = extra.id and stands), 0) as billed from (
    select id, job_id, title, coalesce(amount, 0) as amount, created_at from private.change_orders where status = 'approved'
    union all
    select id, job_id, title, amount, created_at from wf.deleted_extras) extra;
revoke all on wf.deleted_estimates, wf.known_estimates, wf.extras from public, anon, authenticated;
create or replace function wf.extras_of(job uuid) returns numeric language sql stable security definer set search_path = public as $$
  select coalesce(sum(amount), 0) from wf.extras where job_id = job
$$;

-- A job keeps the price that somebody typed for it, without its extra work, and none where that is the price of its estimate: it follows that.
-- Pages read and write both together, as the contract.
create or replace function wf.keep_typed_price() returns trigger language plpgsql security definer set search_path = public as $$
declare
  extra constant numeric := wf.extras_of(new.id);
begin
  new.contract_value := case when extra > 0 then nullif(greatest(new.contract_value - extra, 0), 0) else new.contract_value end;
  if new.contract_value = wf.agreed_net(wf.estimate(new.source_estimate_id)) then new.contract_value := null; end if;
  return new;
end $$;

-- Without one a visit costs what its estimate says, else the catalogue under its name, unless that is the price of an hour. An item whose
-- price nobody has entered stands there at 0, and gives none. Of several with the name the first that is still sold is meant.
create or replace function wf.is_hour(unit text) returns boolean language sql immutable as $$
  select unit ~* '^ *(h|hrs?|hours?)[. ]*$'
$$;
create or replace function wf.item_of(job private.jobs) returns items language sql stable security definer set search_path = public as $$
  select i from items i where owner = job.employer and lower(trim(name)) = lower(trim(job.name)) order by is_active is false, id limit 1
$$;
create or replace function wf.catalogue_price(job private.jobs) returns numeric language sql stable security definer set search_path = public as $$
  select nullif(rate, 0) from wf.item_of(job) where job.began_as_visit and wf.is_hour(unit) is not true
$$;
create or replace function wf.price_of(job private.jobs) returns numeric language plpgsql stable security definer set search_path = public as $$
begin
  return coalesce(case when job.began_as_visit then job.contract_value else nullif(job.contract_value, 0) end,
    wf.agreed_net(wf.estimate(job.source_estimate_id)), wf.catalogue_price(job));
end $$;

-- What is made from an estimate carries it out: together that asks for its price once, or for that of its visits which somebody typed, if it
-- is more. The taxes that are left come with what is left.
create or replace function wf.worth_of_visits(offer estimates) returns numeric language sql stable security definer set search_path = public as $$
  select greatest(wf.agreed_net(offer), sum(contract_value)) from private.jobs
  where source_estimate_id = offer.id and (active or work_done_at is not null)
$$;
create or replace function wf.left_of(offer estimates, worth numeric default null, out net numeric, out gst numeric, out pst numeric)
language sql stable security definer set search_path = public as $$
  select own.net, greatest(0, round(sold.gst_amount * share, 2) - b.gst) * (own.net > 0)::integer,
    greatest(0, round(sold.tax_2_amount * share, 2) - b.pst) * (own.net > 0)::integer
  from wf.sold(offer) sold, lateral (select wf.net_of(sold) as price) agreed,
    (select coalesce(sum(amount), 0) as amount, coalesce(sum(billed_items.gst), 0) as gst, coalesce(sum(billed_items.pst), 0) as pst
      from billed_items where estimate = offer.id and stands) b,
    lateral (select greatest(0, round(coalesce(worth, price) - b.amount, 2)) as net, coalesce(worth / nullif(price, 0), 1) as share) own
$$;

-- An estimate is billed once nothing of it is left. The latest of its own invoices has closed it, else the latest of its work.
create or replace function wf.is_billed(offer estimates) returns boolean language plpgsql stable security definer set search_path = public as $$
begin
  return exists (select from billed_items where estimate = offer.id and kind <> 'deposit' and stands) and (wf.left_of(offer)).net = 0;
end $$;
create or replace function wf.latest_invoice(offer uuid) returns uuid language plpgsql stable security definer set search_path = public as $$
begin
  return (select i.id from billed_items b join invoices i on i.id = b.invoice_id where b.estimate = offer and stands
    order by kind = 'estimate' and ahead > 0 desc, i.created_at desc limit 1);
end $$;
create or replace function told.converted_invoice(estimate estimates) returns uuid language plpgsql stable security definer set search_path = public as $$
begin
  return case estimate.status when 'invoiced' then wf.latest_invoice(estimate.id) end;
end $$;

-- What was asked for ahead of the work of some estimates, and no invoice has taken off: the money of deposits, or what their own invoices come to
-- without taxes.
create or replace function wf.paid_ahead(offers uuid[], what text default 'deposit') returns numeric
language sql stable security definer set search_path = public as $$
  select coalesce(sum(case what when 'deposit' then ahead else amount end), 0) from billed_items where kind = what and record = any (offers) and stands
$$;

-- What is left to ask for, with taxes, once the deposits come off.
create or replace function wf.total_left(offer estimates, worth numeric default null) returns numeric
language sql stable security definer set search_path = public as $$
  select greatest(0, net + gst + pst - wf.paid_ahead(array[offer.id])) from wf.left_of(offer, worth)
$$;

-- What was asked for until then, ahead of the work and for parts of it, with taxes.
create or replace function told.deposit_billed(estimate estimates) returns numeric language plpgsql stable security definer set search_path = public as $$
begin
  if estimate.status = 'invoiced' or not exists (select from billed_items b where b.estimate = deposit_billed.estimate.id and stands) then return 0; end if;
  return wf.agreed_price(estimate) - wf.total_left(estimate);
end $$;
-- The option that is on its invoice, where the customer has chosen none.
create or replace function told.chosen_option(estimate estimates) returns integer language sql immutable as $$
  select coalesce(estimate.chosen_option, case estimate.status when 'invoiced' then estimate.working_option end)
$$;

-- Lists count and narrow estimates by their state, and to work out for all of them whether they are billed takes a hundred times as long. So it
-- is stored, and written here alone. One that is open again stands as its customer answered it.
create or replace function wf.mark_estimates(offers uuid[]) returns void language sql security definer set search_path = public as $$
  update estimates e set status = case when is_billed then 'invoiced' else coalesce(response, case when sent_at is not null then 'sent' else 'draft' end) end
  from (select id, wf.is_billed(o) from estimates o where id = any (offers)) now
  where e.id = now.id and is_billed <> (coalesce(status, '') = 'invoiced')
$$;
create or replace function wf.follow_billing() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.mark_estimates(array(select distinct estimate from changed where estimate is not null));
  return null;
end $$;
-- Whoever has one of its work orders open reads its rates there, and has to read them again.
create or replace function wf.follow_price() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.mark_estimates(array[new.id]);
  update work_orders set lines_version = lines_version + 1 where source_estimate_id = new.id;
  return null;
end $$;

-- What a job has yet to ask for of its price, as far as it is done. A price that nobody typed is settled by the visit's own invoice, whatever
-- becomes of it in the catalogue.
create or replace function wf.due_of(job private.jobs, done numeric default 1) returns numeric
language plpgsql stable security definer set search_path = public as $$
declare
  offer constant estimates := wf.estimate(job.source_estimate_id);
  due numeric;
begin
  select case when job.contract_value is null and bool_or(kind = 'job') then 0
    else round(coalesce(wf.price_of(job), 0) * done, 2) - coalesce(sum(amount), 0) end
  into due from billed_items where record = job.id and stands;
  if offer.id is not null then due := least(due, (wf.left_of(offer, wf.worth_of_visits(offer))).net); end if;
  return greatest(due, 0);
end $$;
-- Each piece of extra work is asked for by itself.
create or replace function wf.extras_due(job uuid, done numeric default 1) returns table (id uuid, title text, due numeric)
language sql stable security definer set search_path = public as $$
  select id, title, round(amount * done, 2) - billed from wf.extras where job_id = job and round(amount * done, 2) > billed order by created_at, id
$$;
create or replace function wf.left_of_extra(extra uuid) returns numeric language sql stable security definer set search_path = public as $$
  select amount - coalesce((select sum(b.amount) from billed_items b where record = extra and stands), 0) from (
    select amount from private.change_orders where id = extra union all select amount from wf.deleted_extras where id = extra) known
$$;
create or replace function wf.due_of_all(job private.jobs, done numeric default 1) returns numeric
language sql stable security definer set search_path = public as $$
  select wf.due_of(job, done) + coalesce((select sum(due) from wf.extras_due(job.id, done)), 0)
$$;

-- The latest invoice of a visit that has nothing more to ask for: its own, or one that carries out its estimate.
create or replace function wf.invoice_of_job(job uuid) returns uuid language sql stable security definer set search_path = public as $$
  select coalesce((select i.id from billed_items b join invoices i on i.id = b.invoice_id where record = j.id and stands order by i.created_at desc limit 1),
    case when wf.is_billed(wf.estimate(source_estimate_id)) then wf.latest_invoice(source_estimate_id) end)
  from private.jobs j where j.id = job and began_as_visit and wf.due_of_all(j) = 0
$$;
-- The invoices of some one-time visits, for who may read them.
create or replace function job_invoices(p_jobs uuid[]) returns table (job_id uuid, id uuid, number text, amount numeric, status text)
language sql stable as $$
  select job, i.id, i.number, i.amount, i.status from unnest(p_jobs) job join invoices i on i.id = wf.invoice_of_job(job)
$$;

-- What of the contracts of some projects is done and on no invoice, what is on none at all, and what was asked for of them.
create or replace function wf.contracts(jobs uuid[]) returns table (job uuid, to_draw numeric, unbilled numeric, drawn numeric)
language sql stable security definer set search_path = public as $$
  select id, wf.due_of_all(j, coalesce(progress, 0) / 100), wf.due_of_all(j), told.drawn_amount(j) from private.jobs j where id = any (jobs)
$$;

-- Two steps that ask for parts of one price come one after the other, and the second sees what the first has billed. An
-- invoice may name one of them meanwhile, or two such steps would wait for each other.
create or replace function wf.hold(works uuid[]) returns void language plpgsql security definer set search_path = public as $$
begin
  perform from private.jobs where id = any (works) order by id for no key update;
  perform from estimates where id = any (works) or job_id = any (works)
    or id in (select source_estimate_id from private.jobs where id = any (works)) order by id for no key update;
end $$;

-- "Job" says where something is costed. Only an invoice by hand that names a visit is for that visit, and counts to its price.
create or replace function wf.claim_job(invoice invoices) returns void language plpgsql security definer set search_path = public as $$
declare
  visit private.jobs;
  due numeric;
  part invoices;
begin
  delete from billed_items where invoice_id = invoice.id and kind = 'part';
  select * into visit from private.jobs where id = invoice.job_id and began_as_visit;
  if visit.id is null or exists (select from billed_items where invoice_id = invoice.id) then return; end if;
  perform wf.hold(array[visit.id]);
  due := least(wf.net_of(invoice), wf.due_of(visit));
  part := wf.part_of(wf.estimate(visit.source_estimate_id), '{}', due, wf.worth_of_visits(wf.estimate(visit.source_estimate_id)));
  perform wf.bill(invoice, 'part', visit.id, due, visit.source_estimate_id, part.gst_amount, part.tax_2_amount);
end $$;
create or replace function wf.claim_earlier() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.claim_job(i) from invoices i where job_id = new.id order by created_at;
  return null;
end $$;
create or replace function wf.follow_new_invoice() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.claim_job(new);
  return null;
end $$;

-- The terms of an estimate hold for each part of it: what is taxed of its lines, and its discount, shipping and adjustment, which are in the price.
-- The part that leaves nothing of what the work is `worth` asks for the taxes that are left, so that all of them come to what was agreed.

-- How much of a part is taxed: as much as of the whole, unless a work order has billed lines that are taxed otherwise.
create or replace function wf.taxed_in(net numeric, share numeric, tax numeric, pct numeric) returns numeric language sql immutable as $$
  select round(case when tax = 0 then 0 when pct > 0 and abs(net * share * pct / 100 - tax) > 0.05 then tax / pct * 100 else net * share end, 2)
$$;
-- A line of an invoice, or several where the taxes differ.
create or replace function wf.taxed_lines(line jsonb, net numeric, gst numeric, pst numeric) returns jsonb language sql immutable as $$
  select coalesce(jsonb_agg(line || jsonb_build_object('rate', rate, 'gst', first, 'pst', second) order by abs(rate) desc),
    jsonb_build_array(line || '{"rate": 0, "gst": false, "pst": false}'))
  from (select case when net < 0 then greatest(gst, pst) else least(gst, pst) end) shared (twice), lateral (values (twice, true, true),
    (gst - twice, true, false), (pst - twice, false, true), (net - gst - pst + twice, false, false)) part (rate, first, second)
  where rate <> 0
$$;
create or replace function wf.part_of(offer estimates, line jsonb, net numeric, worth numeric default null) returns invoices
language plpgsql stable security definer set search_path = public as $$
declare
  part invoices := wf.sold(offer);
  price constant numeric := nullif(wf.net_of(part), 0);
  rest record;
  taxed record;
begin
  if offer.id is null then return null; end if;
  select coalesce(sum(amount) filter (where coalesce(own.gst, true)) * kept / price, 1) as gst,
    coalesce(sum(amount) filter (where coalesce(own.pst, true)) * kept / price, 1) as pst
  into taxed from jsonb_to_recordset(part.line_items) own (amount numeric, gst boolean, pst boolean),
    lateral (select 1 - coalesce(part.discount_amount / nullif(part.sub_total, 0), 0) as kept) whole group by kept;
  select * into rest from wf.left_of(offer, worth);
  if worth is null or net <> rest.net then
    rest.gst := coalesce(round(part.gst_amount * net / price, 2), 0);
    rest.pst := coalesce(round(part.tax_2_amount * net / price, 2), 0);
  end if;
  return jsonb_populate_record(part, jsonb_build_object('sub_total', net, 'discount_pct', 0, 'discount_amount', 0, 'shipping', 0, 'adjustment', 0,
    'gst_amount', rest.gst, 'tax_2_amount', rest.pst, 'tax_total', rest.gst + rest.pst, 'amount', net + rest.gst + rest.pst,
    'line_items', wf.taxed_lines(line, net, wf.taxed_in(net, coalesce(taxed.gst, 1), rest.gst, part.gst_pct),
      wf.taxed_in(net, coalesce(taxed.pst, 1), rest.pst, part.tax_2_pct))));
end $$;

-- Puts a part of an estimate on an invoice.
create or replace function wf.with_part(draft invoices, part invoices) returns invoices language sql immutable as $$
  select case when part.amount is null then draft else jsonb_populate_record(draft, jsonb_build_object(
    'line_items', coalesce(draft.line_items, '[]') || part.line_items, 'sub_total', coalesce(draft.sub_total, 0) + part.sub_total,
    'gst_pct', greatest(draft.gst_pct, part.gst_pct), 'gst_amount', coalesce(draft.gst_amount, 0) + part.gst_amount,
    'tax_2_pct', greatest(draft.tax_2_pct, part.tax_2_pct), 'tax_2_amount', coalesce(draft.tax_2_amount, 0) + part.tax_2_amount,
    'tax_name', coalesce(part.tax_name, draft.tax_name), 'tax_2_name', coalesce(part.tax_2_name, draft.tax_2_name),
    'amount', coalesce(draft.amount, 0) + part.amount)) end
$$;

-- The invoice of a job: a visit's own (`job`), or what is done of a project (`draw`). Its approved extra work comes along, on lines of its own,
-- and so does what else is on top (`more`).
create or replace function wf.bill_job(draft invoices, job private.jobs, what text, name text, more jsonb default '[]') returns invoices
language plpgsql security definer set search_path = public as $$
declare
  done constant numeric := case what when 'draw' then coalesce(job.progress, 0) / 100 else 1 end;
  due constant numeric := wf.due_of(job, done);
  line constant jsonb := jsonb_build_object('desc', name, 'bills', job.id);
  extras constant jsonb := (select coalesce(jsonb_agg(e), '[]') from wf.extras_due(job.id, done) e);
  -- A line at 0 is there to be priced.
  has_base constant boolean := due > 0 or case what when 'job' then not wf.has_own_invoice(job) else extras = '[]' end;
  offer constant estimates := wf.estimate(job.source_estimate_id);
  offers constant uuid[] := array(select offer.id where offer.id is not null
    union select id from wf.estimates_naming(job.id) e where what = 'draw' and e.customer_id = draft.customer_id);
  item items;
  part invoices;
begin
  more := (select coalesce(jsonb_agg(jsonb_build_object('desc', 'Change order — ' || title, 'rate', e.due, 'bills', id)), '[]')
    from jsonb_to_recordset(extras) e (id uuid, title text, due numeric)) || more;
  if has_base and offer.id is not null then
    part := wf.part_of(offer, line, due, wf.worth_of_visits(offer));
    draft := wf.with_part(draft, part);
  elsif has_base then
    if job.began_as_visit then item := wf.item_of(job); end if;
    more := jsonb_build_array(line || jsonb_strip_nulls(jsonb_build_object('rate', due,
      'gst', case when item.is_gst_eligible is false then false end, 'pst', case when item.is_pst_eligible is false then false end))) || more;
  end if;
  draft := wf.make_invoice(draft, wf.paid_ahead(offers), more);
  perform wf.take_off(draft, offers);
  if has_base then perform wf.bill(draft, what, job.id, due, offer.id, part.gst_amount, part.tax_2_amount); end if;
  -- What other invoices ask for of its price may become free again, and a draw leaves some for the next, whatever the catalogue says by then.
  if has_base and offer.id is null and wf.price_of(job) > (case what when 'job' then due else 0 end) then
    update private.jobs set contract_value = wf.price_of(job) + wf.extras_of(id) where id = job.id and contract_value is null;
  end if;
  perform wf.bill(draft, 'change_order', id, e.due) from jsonb_to_recordset(extras) e (id uuid, due numeric);
  return draft;
end $$;
create or replace function wf.has_own_invoice(job private.jobs) returns boolean language plpgsql stable security definer set search_path = public as $$
begin
  return exists (select from billed_items where record = job.id and kind = 'job' and stands);
end $$;

-- Of deposits, draws and extra work their own lines count, as they stand on the invoice, and so does that of a visit without a price, which it gets
-- there, at most what is agreed by then. What else is changed there concerns that invoice alone.
create or replace function wf.follow_correction() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update billed_items b set amount = case kind when 'deposit' then 0 when 'job' then least(asked, price) else asked end, ahead = case kind when 'deposit' then asked else 0 end,
    gst = coalesce(round(gst * asked / nullif(amount, 0), 2), 0), pst = coalesce(round(pst * asked / nullif(amount, 0), 2), 0)
  from (select distinct bills from jsonb_to_recordset(old.line_items) line (bills uuid)) own cross join lateral (
    select coalesce(round(sum(line.amount), 2), 0) as asked from jsonb_to_recordset(new.line_items) line (bills uuid, amount numeric)
    where line.bills = own.bills) now left join lateral (select wf.price_of(j) as price from private.jobs j where id = own.bills) job on true
  where invoice_id = new.id and record = own.bills and (kind in ('deposit', 'draw', 'change_order')
    or kind = 'job' and (price is null or amount = 0 and b.estimate is null));
  perform wf.claim_job(new);
  return null;
end $$;

-- Books what an invoice has taken off, of one estimate after the other.
create or replace function wf.take_off(made invoices, offers uuid[]) returns void language sql security definer set search_path = public as $$
  select wf.bill(made, 'deposit', record, 0, record, ahead => -taken) from (
    select record, least(open, made.less_billed - sum(open) over (order by record) + open) as taken
    from unnest(offers) record, wf.paid_ahead(array[record]) open where open > 0) own
  where taken > 0
$$;

-- The later invoice that has taken off what one asked for ahead of the work.
create or replace function wf.taken_off_on(asked invoices) returns text language sql stable as $$
  select coalesce(i.number, '') from billed_items own join billed_items taken using (kind, record) join invoices i on i.id = taken.invoice_id
  where own.invoice_id = asked.id and own.ahead > 0 and own.stands and taken.ahead < 0 and taken.stands and i.created_at >= asked.created_at limit 1
$$;

-- A deposit that a later invoice has taken off stays as it is until that one is void or deleted. So does the invoice of an estimate that was asked
-- for ahead of the days of its plan.
create or replace function wf.keep_deposit() returns trigger language plpgsql security definer set search_path = public as $$
declare
  later constant text := wf.taken_off_on(old);
begin
  if later is not null then raise exception 'This deposit was taken off invoice %. Delete that one first.', later; end if;
  return coalesce(new, old);
end $$;

-- A void invoice asks for nothing, and one that is restored asks for it again, unless somebody has billed any of it meanwhile.
create or replace function wf.can_stand(asked billed_items) returns boolean language plpgsql stable security definer set search_path = public as $$
begin
  return case
    when asked.ahead < 0 then -case asked.kind when 'deposit' then asked.ahead else asked.amount end <= wf.paid_ahead(array[asked.record], asked.kind)
    when asked.kind in ('job', 'part', 'draw') then (
      -- Without a price the office has priced each draw by itself, and a visit on its own invoice.
      select wf.price_of(j) is null and (asked.kind = 'draw' or asked.kind = 'job' and not wf.has_own_invoice(j))
        or asked.amount <= wf.due_of(j, case asked.kind when 'draw' then coalesce(progress, 0) / 100 else 1 end)
      from private.jobs j where id = asked.record)
    when asked.kind = 'change_order' then asked.amount <= wf.left_of_extra(asked.record)
    else asked.kind in ('deposit', 'estimate') or not exists (
      select from billed_items b where (b.kind, b.record, b.line) = (asked.kind, asked.record, asked.line) and stands) end;
end $$;
create or replace function wf.follow_void() returns trigger language plpgsql security definer set search_path = public as $$
declare
  asked constant billed_items[] := array(select b from billed_items b where invoice_id = new.id);
  taken text;
begin
  if new.status not in ('void', 'cancelled') then
    perform wf.hold_billed(new.id);
    if exists (select from unnest(asked) a where not wf.can_stand(a)) or exists (
      -- the money, too: somebody may have paid ahead meanwhile
      select from unnest(asked) a, wf.estimate(a.estimate) e where e.id is not null and kind <> 'visit' group by e
      having sum(a.amount + a.gst + a.pst + case a.kind when 'deposit' then a.ahead else 0 end) > wf.total_left(e, wf.worth_of_visits(e)))
    then
      select coalesce('on invoice ' || number, 'billed') into taken from billed_items b left join invoices i on i.id = b.invoice_id
      where stands and (record in (select a.record from unnest(asked) a) or b.estimate in (select a.estimate from unnest(asked) a))
      order by i.created_at desc nulls last limit 1;
      if found then raise exception 'What this invoice asked for is % by now, so it stays void.', taken; end if;
      if exists (select from unnest(asked) where ahead < 0) then raise exception 'The deposit that this invoice took off is void or deleted, so it stays void.'; end if;
    end if;
  end if;
  update billed_items set stands = new.status not in ('void', 'cancelled') where invoice_id = new.id;
  return null;
end $$;
-- What an invoice asked for is held as by those who may be billing it again, in the same order.
create or replace function wf.hold_billed(invoice uuid) returns void language plpgsql security definer set search_path = public as $$
declare
  held constant uuid[] := array(select unnest(array[record, estimate]) from billed_items where invoice_id = invoice);
begin
  perform from time_entries where id = any (held) order by id for update;
  perform from expenses where id = any (held) order by id for update;
  perform from service_visits where id = any (held) order by id for update;
  perform from callbacks where id = any (held) order by id for update;
  perform wf.hold(held || array(select job_id from private.change_orders where id = any (held)));
  perform from work_orders where id = any (held) order by id for update;
end $$;

-- An estimate that is deleted goes on to say what that costs which was made from it. Where several share its price, nobody could tell how.
create or replace function wf.keep_agreed() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if (select count(*) from (
    select from private.jobs where source_estimate_id = old.id union all select from private.service_schedules where source_estimate_id = old.id
    union all select from work_orders where source_estimate_id = old.id and status <> 'rejected') made) > 1
  then
    raise exception 'Several visits, plans or work orders share the price of this estimate. Without it they would be billed again, so it stays.';
  end if;
  insert into wf.deleted_estimates select old.id, old.owner, jsonb_strip_nulls(to_jsonb(wf.sold(old)) || jsonb_build_object('id', old.id, 'owner', old.owner,
    'options', case when old.options <> '[]' then jsonb_build_array(wf.agreed_option(old)) end, 'number', old.number, 'job_id', old.job_id, 'customer_id', old.customer_id));
  return old;
end $$;

revoke execute on function wf.bill_job, wf.take_off, wf.hold, wf.hold_billed, wf.mark_estimates, wf.claim_job from public, anon, authenticated;
