-- What was agreed for a piece of work, what of that is billed, and what is left. Every step that bills asks here, and every page that
-- tells. Agreed are the price of an estimate, the contract of a project, the price of a visit and that of extra work. Amounts are without
-- taxes; a `total` is with them.

-- Jobs and estimates that belong together, however that came about: the job was planned from the estimate, or the estimate names it.
create or replace view wf.ties as
  select id as one, source_estimate_id as other from private.jobs where source_estimate_id is not null
  union all select source_estimate_id, id from private.jobs where source_estimate_id is not null
  union all select id, job_id from estimates where job_id is not null
  union all select job_id, id from estimates where job_id is not null;
revoke all on wf.ties from public, anon, authenticated;

create or replace function wf.sharing(works uuid[]) returns table (work uuid, member uuid)
language sql stable rows 3 security definer set search_path = public as $$
  with recursive shared (work, member) as (
    select w, w from unnest(works) w
    union select s.work, other from shared s cross join lateral (
      select other from wf.ties where one = member offset 0) tied) -- by their indexes: a join would read the jobs of all businesses
  select * from shared
$$;

-- Two steps that bill parts of one agreement come one after the other, and the second sees what the first has billed.
create or replace function wf.hold_agreement(works uuid[]) returns void language plpgsql security definer set search_path = public as $$
begin
  perform from private.jobs where id in (select member from wf.sharing(works)) order by id for update;
  perform from estimates where id in (select member from wf.sharing(works)) order by id for update;
end $$;

-- A visit is done in one go, and so is its invoice, also once extra work makes a project of it.
create or replace function wf.is_one_visit(job private.jobs) returns boolean language sql immutable as $$
  select coalesce(job.began_as_visit, not wf.is_project(job.visit_no, job.status))
$$;
-- Whether a row of the book asks for a part of a contract. What is billed whole a second time is called a draw there, too.
create or replace function wf.is_draw(billed billed_items) returns boolean language sql stable security definer set search_path = public as $$
  select billed.kind = 'draw' and exists (select from private.jobs j where id = billed.work and not wf.is_one_visit(j))
$$;

-- The extra work that the contract of a job holds.
create or replace view wf.extras as
  select id, job_id, title, coalesce(amount, 0) as amount, told.billed_amount(c) as billed, created_at from private.change_orders c
  where status = 'approved' and decided_at is not null
  union all
  select id, job_id, title, amount, (select coalesce(sum(b.amount), 0) from billed_items b where work = f.id and stands), created_at
  from wf.deleted_extras f;
revoke all on wf.extras from public, anon, authenticated;
create or replace function wf.extras_of(job uuid) returns table (id uuid, amount numeric, billed numeric, created_at timestamptz)
language sql stable rows 2 security definer set search_path = public as $$
  select id, amount, billed, created_at from wf.extras where job_id = job
$$;

-- What was agreed for some jobs, plans or estimates together with all that share it, and what of that is billed: `own` of this very work,
-- and `ahead` before any work was done, with taxes. Of the estimates those count that somebody goes on with. A visit that was planned from
-- one has no price of its own; other jobs have, and the greater holds: an estimate may ask for a part of a contract, or for more than it.
-- `offer` counts as it is given, with another option than is stored.
create or replace function wf.accounts(works uuid[], offer estimates default null)
returns table (work uuid, agreed numeric, estimated numeric, estimated_total numeric, contracted numeric, billed numeric, own numeric,
  ahead numeric, gst numeric, pst numeric)
language plpgsql stable rows 2 security definer set search_path = public as $$
#variable_conflict use_column
begin
  return query
  select s.work, coalesce(nullif(greatest(sum(e.price), sum(j.price) filter (where not planned)), 0), sum(j.price), 0),
    coalesce(sum(e.price), 0), coalesce(sum(e.total), 0), coalesce(sum(j.price) filter (where not is_visit), 0),
    coalesce(sum(b.amount), 0), coalesce(sum(b.amount) filter (where member = s.work), 0),
    coalesce(sum(b.ahead), 0), coalesce(sum(b.gst), 0), coalesce(sum(b.pst), 0)
  from wf.sharing(works) s
  left join lateral (select sum(amount) as amount, sum(own.ahead) as ahead, sum(own.gst) as gst, sum(own.pst) as pst
    from billed_items own where own.work = member and stands) b on true
  left join lateral (
    select wf.agreed_net(said) as price, wf.agreed_price(said) as total
    from estimates o cross join lateral (select case when o.id = offer.id then offer else o end as said) given
    where id = member and (id = s.work or status in ('accepted', 'invoiced') or b.amount is not null
      or exists (select from private.jobs where source_estimate_id = o.id))) e on true
  left join lateral (
    select greatest(coalesce(contract_value, 0) - coalesce((select sum(amount) from wf.extras_of(o.id)), 0), 0) as price,
      is_visit, is_visit and source_estimate_id is not null as planned
    from private.jobs o, wf.is_one_visit(o) is_visit where id = member) j on true
  group by s.work;
end $$;

-- What was drawn of some contracts, what is done and not drawn yet (below 0 where more was drawn), and what is on no invoice at all. What
-- estimates of a project ask for beyond its contract is not drawn of it. Extra work that is billed whole neither grows with the progress nor
-- holds the rest back.
create or replace function wf.contracts(jobs uuid[]) returns table (job uuid, drawn numeric, to_draw numeric, unbilled numeric)
language sql stable security definer set search_path = public as $$
  select j.id, round(counted + extra.billed, 2), round(price * done + extra.due - counted, 2),
    round(greatest(coalesce(contract_value, 0) - counted - extra.billed - ahead * coalesce(estimated / nullif(estimated_total, 0), 1), 0), 2)
  from wf.accounts(jobs) a join private.jobs j on j.id = a.work
  cross join lateral (select coalesce(progress, 0) / 100 as done) made
  cross join lateral (select coalesce(sum(amount), 0) as amount, coalesce(sum(e.billed), 0) as billed,
    coalesce(sum(greatest(amount * done - e.billed, 0)), 0) as due from wf.extras_of(j.id) e) extra
  cross join lateral (select greatest(coalesce(contract_value, 0) - extra.amount, 0) as price) base
  cross join lateral (select greatest(least(own, price), a.billed - greatest(agreed - price, 0)) as counted) shared
$$;

-- What extra work asks for now.
create or replace function wf.due_of_extra(extra private.change_orders) returns numeric
language sql stable security definer set search_path = public as $$
  select greatest(0, round(extra.amount - told.billed_amount(extra), 2))
$$;

-- What a job asks for now: a visit its price, a project what is done and not drawn. Nothing is known where no price was agreed.
create or replace function wf.due_of_job(job private.jobs) returns numeric
language sql stable security definer set search_path = public as $$
  select case when agreed = 0 then null
    when wf.is_one_visit(job) then greatest(0, round(least(coalesce(nullif(price, 0), agreed) - own, agreed - billed), 2))
    else greatest(0, (select to_draw from wf.contracts(array[job.id]))) end
  from wf.accounts(array[job.id]), lateral (
    select coalesce(job.contract_value, 0) - coalesce((select sum(amount) from wf.extras_of(job.id)), 0) as price) own_price
$$;

-- What a job may cost: its own price, else what was agreed for it, and the extra work.
create or replace function wf.budget_of(job private.jobs) returns numeric language sql stable security definer set search_path = public as $$
  select coalesce(nullif(greatest(job.contract_value - extra, 0), 0), agreed) + extra
  from wf.accounts(array[job.id]), lateral (select coalesce(sum(amount), 0) as extra from wf.extras_of(job.id)) held
$$;

-- What of the price of an estimate is charged with the first tax, and with the second.
create or replace function wf.taxed_of(offer estimates, out gst numeric, out pst numeric) language sql immutable as $$
  select coalesce(sum(amount * kept) filter (where coalesce((line ->> 'gst')::boolean, has_gst)), has_gst::integer * wf.agreed_net(offer)),
    coalesce(sum(amount * kept) filter (where coalesce((line ->> 'pst')::boolean, has_pst)), has_pst::integer * wf.agreed_net(offer))
  from wf.agreed_option(offer) sold
  cross join lateral (select coalesce((sold ->> 'gst_amount')::numeric, 0) > 0 as has_gst,
    coalesce((sold ->> 'tax_2_amount')::numeric, 0) > 0 as has_pst,
    1 - coalesce((sold ->> 'discount_amount')::numeric / nullif((sold ->> 'sub_total')::numeric, 0), 0) as kept) known
  left join lateral (select line, coalesce((line ->> 'amount')::numeric, 0) as amount
    from jsonb_array_elements(case jsonb_typeof(sold -> 'line_items') when 'array' then sold -> 'line_items' else '[]' end) line) own on true
  group by has_gst, has_pst
$$;

-- What of an estimate is on no invoice yet.
create or replace function wf.due_of_estimate(offer estimates) returns numeric
language sql stable security definer set search_path = public as $$
  select greatest(0, round(least(wf.agreed_net(offer) - own, agreed - billed), 2)) from wf.accounts(array[offer.id], offer)
$$;
create or replace function wf.left_of_estimate(offer estimates) returns numeric
language sql stable security definer set search_path = public as $$
  select round(greatest(0, due - ahead + case when estimated <> net then due * (wf.agreed_price(offer) - net) / nullif(net, 0) else
      coalesce((sold ->> 'gst_amount')::numeric * greatest(0, 1 - a.gst / nullif(taxed.gst, 0)), 0)
      + coalesce((sold ->> 'tax_2_amount')::numeric * greatest(0, 1 - a.pst / nullif(taxed.pst, 0)), 0) end), 2)
  from wf.accounts(array[offer.id], offer) a, wf.due_of_estimate(offer) due, wf.agreed_net(offer) net, wf.agreed_option(offer) sold,
    wf.taxed_of(offer) taxed
$$;

-- The estimate whose taxes hold for a job.
create or replace function wf.estimate_of(job private.jobs) returns estimates
language sql stable security definer set search_path = public as $$
  select (e).* from (
    select e, true as planned from estimates e where id = job.source_estimate_id
    union all
    select e, false from estimates e where job_id = job.id
      and (status in ('accepted', 'invoiced') or exists (select from billed_items where work = e.id and stands))) own
  order by planned desc, (e).created_at desc limit 1
$$;

-- Whether an estimate for a job still awaits its answer. What is billed of the job until then counts to it, should the customer accept.
create or replace function wf.awaits_price(job uuid) returns boolean language sql stable security definer set search_path = public as $$
  select exists (select from estimates e where job_id = job and wf.awaits_answer(e) and not wf.has_lapsed(e))
$$;

-- Work as lines of an invoice: one, or several where the taxes differ.
create or replace function wf.taxed_lines(name text, worth numeric, gst numeric, pst numeric) returns jsonb language sql immutable as $$
  select coalesce(jsonb_agg(jsonb_build_object('desc', name, 'rate', rate, 'gst', first, 'pst', second) order by abs(rate) desc), '[]')
  from (select round(worth, 2) as w, round(gst, 2) as g, round(pst, 2) as p) cents
  cross join lateral (select case when worth < 0 then greatest(g, p) else least(g, p) end as b) own
  cross join lateral (values (b, true, true), (g - b, true, false), (p - b, false, true), (w - g - p + b, false, false)) part (rate, first, second)
  where rate <> 0
$$;

-- Work of an estimate with the taxes that were agreed for it: a part of each, or what the other invoices have left.
create or replace function wf.agreed_lines(offer estimates, name text, worth numeric) returns jsonb
language sql stable security definer set search_path = public as $$
  select case when is_rest then wf.taxed_lines(name, worth, taxed.gst - a.gst, taxed.pst - a.pst)
    else wf.taxed_lines(name, worth, worth * taxed.gst / nullif(net, 0), worth * taxed.pst / nullif(net, 0)) end
  from wf.accounts(array[offer.id], offer) a, wf.taxed_of(offer) taxed, wf.agreed_net(offer) net,
    lateral (select billed > 0 and agreed = net and abs(agreed - billed - worth) < 0.005 as is_rest) whole
$$;
create or replace function wf.agreed_taxes(offer estimates) returns jsonb language sql immutable as $$
  select jsonb_strip_nulls(jsonb_build_object('gst_pct', nullif((sold ->> 'gst_pct')::numeric, 0), 'tax_name', sold -> 'tax_name',
    'tax_2_pct', nullif((sold ->> 'tax_2_pct')::numeric, 0), 'tax_2_name', sold -> 'tax_2_name'))
  from wf.agreed_option(offer) sold
$$;

-- What an invoice comes to without its taxes.
create or replace function wf.net_of(invoice invoices) returns numeric language sql immutable as $$
  select round(invoice.amount - coalesce(invoice.gst_amount, 0) - coalesce(invoice.tax_2_amount, 0), 2)
$$;

-- The invoice that closed an estimate.
create or replace function told.converted_invoice(estimate estimates) returns uuid language plpgsql stable security definer set search_path = public as $$
declare
  closed uuid;
begin
  if estimate.status is distinct from 'invoiced' then return null; end if;
  select invoice_id into closed from billed_items where kind = 'estimate' and record = estimate.id and stands;
  return case when found then closed else wf.invoice_of(array[estimate.id]) end;
end $$;
-- What was asked for ahead of that, and for parts of the work.
create or replace function told.deposit_billed(estimate estimates) returns numeric language plpgsql stable security definer set search_path = public as $$
begin
  if estimate.status = 'invoiced' or not exists (select from wf.accounts(array[estimate.id]) where billed <> 0 or ahead <> 0) then return 0; end if;
  return wf.agreed_price(estimate) - wf.left_of_estimate(estimate);
end $$;
-- The option that is on its invoice, where the customer has chosen none.
create or replace function told.chosen_option(estimate estimates) returns integer language sql immutable as $$
  select coalesce(estimate.chosen_option, case estimate.status when 'invoiced' then estimate.working_option end)
$$;

-- The invoice that asks for a one-time visit: its own, or the one that closed its estimate, unless that left some of its price.
create or replace function wf.invoice_of_job(job uuid) returns uuid language sql stable security definer set search_path = public as $$
  select coalesce(
    (select invoice_id from public.billed_items where kind = 'job' and record = job and stands),
    (select told.converted_invoice(e) from (
        select j, e from private.jobs j join public.estimates e on e.id = j.source_estimate_id where j.id = job and e.status = 'invoiced'
        union all
        select j, e from private.jobs j join public.estimates e on e.job_id = j.id where j.id = job and e.status = 'invoiced'
        offset 0) closed -- few have one, and only of those it is asked what is left
      where wf.is_one_visit(j) and coalesce(wf.due_of_job(j), 0) < 0.005 limit 1))
$$;

-- The invoices of some one-time visits, for who may read them.
create or replace function job_invoices(p_jobs uuid[]) returns table (job_id uuid, id uuid, number text, amount numeric, status text)
language sql stable as $$
  select job, i.id, i.number, i.amount, i.status from unnest(p_jobs) job join invoices i on i.id = wf.invoice_of_job(job)
$$;

-- The latest invoice that asks for something of the same agreement.
create or replace function wf.invoice_of(works uuid[], other_than uuid default null) returns uuid
language sql stable security definer set search_path = public as $$
  select i.id from wf.sharing(works) s join billed_items b on b.work = s.member and stands join invoices i on i.id = invoice_id
  where i.id is distinct from other_than order by b.amount > 0 desc, i.created_at desc limit 1
$$;

create or replace function wf.refuse_billed(work uuid, what text) returns void
language plpgsql security definer set search_path = public as $$
declare
  number constant text := (select coalesce(i.number, '') from invoices i where id = wf.invoice_of(array[work]));
begin
  raise exception '% is billed in full%. Reload the page to see it.', what, coalesce(', on invoice ' || number || ' last', '');
end $$;

-- An estimate is billed by the invoice that it was converted to, or once its work has asked for all of it.
create or replace function wf.is_billed(offer estimates) returns boolean language plpgsql stable security definer set search_path = public as $$
begin
  return exists (select from billed_items b where kind = 'estimate' and record = offer.id and stands and (work is null or wf.due_of_estimate(offer) < 0.005))
    or (select billed > 0 and agreed - billed < 0.005 and contracted < estimated + 0.005
        and (own > 0 or offer.status in ('accepted', 'invoiced') or exists (select from private.jobs where source_estimate_id = offer.id))
      from wf.accounts(array[offer.id]));
end $$;

-- Lists count and narrow estimates by their state, and to work out for all of them whether they are billed takes a hundred times as long. So it
-- is stored, and written here alone. One that is open again stands as its customer answered it.
create or replace function wf.mark_estimates(works uuid[]) returns void language sql security definer set search_path = public as $$
  update estimates e set status = case when is_billed then 'invoiced' else coalesce(response, case when sent_at is not null then 'sent' else 'draft' end) end
  from (select id, wf.is_billed(o) from estimates o where id in (select member from wf.sharing(works))) now
  where e.id = now.id and is_billed <> (coalesce(status, '') = 'invoiced')
$$;

create or replace function wf.follow_billing() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform wf.mark_estimates(array(select distinct coalesce(work, record) from changed where work is not null or kind = 'estimate'));
  return null;
end $$;

-- Another price or another job may leave something to bill, or nothing, and so may the customer's yes. What was planned at the price of its estimate goes on at the new one.
create or replace function wf.follow_agreement() returns trigger language plpgsql security definer set search_path = public as $$
declare
  before constant numeric := wf.agreed_net(old);
  agreed constant numeric := wf.agreed_net(new);
begin
  if agreed <> before then
    update private.jobs j set contract_value = agreed where source_estimate_id = new.id and contract_value = before and wf.is_one_visit(j);
    update private.service_schedules set price = agreed where source_estimate_id = new.id and price = before;
  end if;
  perform wf.mark_estimates(array[new.id, old.job_id]);
  return null;
end $$;

-- Works that share an estimate know of each other by it alone, and an order has no other price.
create or replace function wf.keep_shared() returns trigger language plpgsql security definer set search_path = public as $$
declare
  is_billed constant boolean := exists (select from billed_items where work = old.id and stands);
  jobs record;
  orders record;
begin
  select count(*) as named, count(*) filter (where is_visit) as visits,
    coalesce(sum(coalesce(nullif(contract_value, 0), wf.agreed_net(old))) filter (where is_visit and wf.invoice_of_job(id) is null), 0) as open
  into jobs
  from private.jobs j, wf.is_one_visit(j) is_visit where source_estimate_id = old.id or id = old.job_id;
  select count(*) as made, count(*) filter (where told.status(o) <> 'fully_invoiced') as open into orders
  from work_orders o where source_estimate_id = old.id and status <> 'rejected';
  if jobs.open > wf.agreed_net(old) + 0.005 or orders.open > 1 or orders.open = 1 and (jobs.named > 0 or is_billed) then
    raise exception 'The crew has work to do that shares the price of this estimate. Bill it first, or decline its work order.';
  elsif is_billed and jobs.visits + orders.made > 1 or jobs.visits > 0 and jobs.named > jobs.visits then
    raise exception 'Several jobs or work orders share the price of this estimate. Without it they would be billed again, so it stays.';
  end if;
  -- What was planned at its price goes on at that.
  update private.jobs j set contract_value = wf.agreed_net(old) + extra
  from (select id, coalesce((select sum(amount) from wf.extras_of(id)), 0) as extra from private.jobs where source_estimate_id = old.id) own
  where j.id = own.id and coalesce(contract_value, 0) <= extra;
  return old;
end $$;

-- What was billed of an estimate counts to its work, also when somebody has deleted the estimate. The job that it named takes over its price
-- with that, unless its own holds it. One that was planned from another estimate goes by that one.
create or replace function wf.leave_to_work() returns trigger language plpgsql security definer set search_path = public as $$
declare
  heir uuid;
begin
  if tg_op = 'DELETE' then
    select id into heir from private.jobs j where id = old.job_id and not (wf.is_one_visit(j) and source_estimate_id is not null);
    if heir is null or not exists (select from billed_items where work = old.id) then return null; end if;
    update private.jobs set contract_value = greatest(contract_value, estimated + wf.agreed_net(old)
      + coalesce((select sum(amount) from wf.extras_of(heir)), 0)) from wf.accounts(array[heir]) where id = heir;
    update billed_items set work = heir where work = old.id;
  elsif not exists (select from estimates where id = old.source_estimate_id) then
    update billed_items set work = new.id where work = old.source_estimate_id;
  end if;
  return null;
end $$;

-- What an invoice asked for is held as by those who may be billing it again, in the same order.
create or replace function wf.hold_billed(invoice uuid) returns void language plpgsql security definer set search_path = public as $$
declare
  held constant uuid[] := array(select record from billed_items where invoice_id = invoice);
begin
  perform from time_entries where id = any (held) order by id for update;
  perform from expenses where id = any (held) order by id for update;
  perform from service_visits where id = any (held) order by id for update;
  perform from callbacks where id = any (held) order by id for update;
  perform from work_orders where id = any (held) order by id for update;
  perform wf.hold_agreement(array(
    select coalesce(job_id, work, record) from billed_items left join private.change_orders c on c.id = record where invoice_id = invoice));
end $$;

-- An invoice that is void asks for nothing, and one that is restored asks for it again, as long as that is still to bill.
create or replace function wf.follow_void() returns trigger language plpgsql security definer set search_path = public as $$
declare
  taken uuid;
  is_taken boolean;
  is_more boolean;
begin
  if new.status not in ('void', 'cancelled') then
    perform wf.hold_billed(new.id);
    select other.invoice_id into taken from billed_items own join billed_items other on other.stands
      and (other.kind, other.record, other.line) = (own.kind, own.record, own.line) and own.kind not in ('deposit', 'draw', 'change_order')
    where own.invoice_id = new.id limit 1;
    is_taken := found; -- be it without an invoice of ours
    select bool_or(case when is_draw then whole > 0.005 + (select to_draw from wf.contracts(array[work]))
      when extra is not null then asked > 0.005 + extra
      -- the money, too: somebody may have paid ahead meanwhile
      else exists (select from wf.accounts(array[work]) a, lateral (select coalesce(estimated_total / nullif(estimated, 0), 1) as rate) r
        where agreed > 0 and (asked > agreed - billed + 0.005 or asked * rate + own.ahead > (agreed - billed) * rate - a.ahead + 0.02)
          -- Of an estimate that was deleted the price isn't known.
          or agreed = 0 and (is_estimate and billed > 0 or asked > 0 and own.ahead + a.ahead > 0.02)) end)
    into is_more from (
      select b.work, sum(b.amount) as asked, sum(ahead) as ahead, bool_or(wf.is_draw(b)) as is_draw,
        bool_or(kind in ('deposit', 'estimate')) as is_estimate, sum(sum(b.amount)) over () as whole,
        coalesce((select c.amount - told.billed_amount(c) from private.change_orders c where id = b.work),
          (select e.amount - billed from wf.extras e where id = b.work)) as extra
      from billed_items b where invoice_id = new.id and b.work is not null group by b.work) own;
    if is_taken or is_more then
      taken := coalesce(taken, wf.invoice_of(array(select work from billed_items where invoice_id = new.id and work is not null), new.id));
      raise exception 'What this invoice asked for is %, so it stays void.',
        coalesce('on invoice ' || (select number from invoices where id = taken) || ' by now', 'more than is left to bill by now');
    end if;
  end if;
  update billed_items set stands = new.status not in ('void', 'cancelled') where invoice_id = new.id;
  return null;
end $$;

-- A later invoice has taken off what was paid ahead. Without that, or at another price, nobody would ask for that part any more, or it would be
-- asked for twice.
create or replace function wf.keep_deposit() returns trigger language plpgsql security definer set search_path = public as $$
declare
  rest text;
begin
  select coalesce(i.number, '') into rest from billed_items own cross join lateral wf.sharing(array[own.work])
    join billed_items later on later.work = member and later.ahead < 0 and later.stands
    join invoices i on i.id = later.invoice_id and i.id <> old.id and i.created_at > old.created_at
  where own.invoice_id = old.id and own.kind = any (tg_argv) and own.stands limit 1;
  if found then raise exception 'This deposit was taken off invoice %. Delete that one first.', rest; end if;
  return coalesce(new, old);
end $$;

-- What is left of the price that an invoice counts to.
create or replace function wf.open_of(billed billed_items) returns numeric language sql stable security definer set search_path = public as $$
  select greatest(0, coalesce(
    (select wf.due_of_estimate(e) from estimates e where id = billed.work),
    (select case when wf.is_one_visit(j) then wf.due_of_job(j) else (select unbilled from wf.contracts(array[j.id])) end
      from private.jobs j where id = billed.work), 0))
$$;

-- Lines at a part of their price.
create or replace function wf.share_of_lines(lines jsonb, share numeric) returns jsonb language sql immutable as $$
  select coalesce(jsonb_agg(line || jsonb_build_object('amount', coalesce(line ->> 'amount', line ->> 'rate')::numeric * share)), '[]')
  from jsonb_array_elements(lines) line
$$;

-- A deposit or a draw that is corrected changes what is left to bill, and so does whoever asks for more of a price of which some was left.
-- What somebody adds on top of that, or lets the customer of a visit off, does not.
create or replace function wf.follow_correction() returns trigger language plpgsql security definer set search_path = public as $$
declare
  change constant numeric := wf.net_of(new) - wf.net_of(old);
  beyond constant numeric := greatest(0, wf.net_of(old) - (select sum(amount) from billed_items where invoice_id = new.id));
begin
  update billed_items set ahead = round(new.amount, 2) where invoice_id = new.id and kind = 'deposit';
  update billed_items b set amount = b.amount + part, gst = b.gst + part / change * more.gst, pst = b.pst + part / change * more.pst
  from (
    select kind, case when change > 0 then least(change, wf.open_of(own))
      when wf.is_draw(own) then least(0, change + beyond) else 0 end as part
    from billed_items own where invoice_id = new.id and work is not null and kind in ('job', 'draw', 'estimate')) own,
    lateral (select coalesce(sum(side * amount) filter (where gst), 0) as gst, coalesce(sum(side * amount) filter (where pst), 0) as pst
      from (values (1, new.line_items), (-1, old.line_items)) given (side, lines),
        jsonb_to_recordset(lines) as line (amount numeric, gst boolean, pst boolean)) more
  where b.invoice_id = new.id and b.kind = own.kind and part <> 0;
  return null;
end $$;

-- Whoever writes an invoice by hand and says which job it is for has billed that visit, or what another one has left of its price, or a part of
-- that contract and then of its extra work. What is beyond it was billed on top.
create or replace function wf.claim_job(invoice invoices) returns void language plpgsql security definer set search_path = public as $$
declare
  job private.jobs;
  net constant numeric := wf.net_of(invoice);
  is_first boolean;
  due numeric;
begin
  select * into job from private.jobs where id = invoice.job_id;
  if job.id is null or exists (select from billed_items where invoice_id = invoice.id) then return; end if;
  select greatest(0, agreed - billed) into due from wf.accounts(array[job.id]) where agreed > 0;
  if not wf.is_one_visit(job) then
    due := coalesce(due, case when wf.awaits_price(job.id) then net end, 0);
    if due > 0 or exists (select from wf.extras_of(job.id) where amount > billed) then
      perform wf.bill(invoice, 'draw', job.id, least(net, due), job.id, 0, invoice.line_items);
    end if;
    perform wf.bill(invoice, 'change_order', id, part, id) from (
      select id, least(open, net - due - sum(open) over (order by created_at, id) + open) as part
      from wf.extras_of(job.id), lateral (select greatest(amount - billed, 0) as open) own) extra
    where part > 0;
  else
    is_first := wf.invoice_of_job(job.id) is null;
    if not is_first then due := wf.due_of_job(job); end if;
    if is_first or due > 0 then
      perform wf.bill(invoice, 'job', job.id, least(net, due), job.id, 0,
        wf.share_of_lines(invoice.line_items, least(1, due / nullif(net, 0))));
    end if;
  end if;
end $$;
create or replace function wf.follow_named_job() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'UPDATE' and exists (select from billed_items where invoice_id = new.id and kind in ('job', 'draw') and record = old.job_id) then
    delete from billed_items where invoice_id = new.id;
  end if;
  perform wf.claim_job(new);
  return null;
end $$;

revoke execute on function wf.hold_agreement, wf.hold_billed, wf.mark_estimates, wf.open_of, wf.claim_job from public, anon, authenticated;
