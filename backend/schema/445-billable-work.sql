-- Whether a work order asks for hours, as people write them in the languages of the crew's app.
create or replace function wf.asks_hours(lines jsonb) returns boolean language sql immutable as $$
  select jsonb_path_exists(lines, '$[*].unit ? (@ like_regex "^ *(h|hrs?|hours?|heures?|horas?|std|stunden?|ч|час(а|ов)?|小时|घंटे?)[. ]*$" flag "i")')
$$;

-- The shifts that have ended and are on no invoice. `held` says why somebody may not want them on one: a price was agreed for the job (`price`),
-- a work order of the same person asks for the hours (`order`), or nobody has approved them yet (`approval`). Of a job that was done at its price
-- nobody looks for hours any more.
create or replace function wf.unbilled_shifts(business uuid)
returns table (id uuid, worker uuid, job_id uuid, clock_in timestamptz, clock_out timestamptz, held text) language plpgsql stable as $$
begin
  return query with shift as materialized (
    select t.* from time_entries t where employer = business and not billed and t.clock_out is not null),
  priced as materialized (
    select a.work, closed is true or not active
      or exists (select from billed_items b where b.kind = 'job' and b.record = a.work and stands) as settled
    from wf.accounts(array(select distinct s.job_id from shift s where s.job_id is not null)) a join private.jobs j on j.id = a.work
    where agreed > 0),
  ordered as materialized (
    select o.created_by, o.job_id, o.created_at as sent, lag(o.created_at, 1, '-infinity') over own as before,
      max(o.created_at) over (partition by o.created_by, o.job_id) as latest
    from work_orders o where employer = business and status <> 'rejected' and source_estimate_id is null and wf.asks_hours(line_items)
    window own as (partition by o.created_by, o.job_id order by o.created_at)),
  -- The office may keep a person under several records: orders come from the one that they sign in with.
  person as materialized (select own.worker, wf.login_of(own.worker) as login from (select distinct s.worker from shift s) own),
  -- Whoever has an order signed before they clock out types the hours of that shift, unless there are earlier ones to ask for.
  signed as materialized (
    select distinct s.id from shift s join person p on p.worker = s.worker join ordered o on created_by = login and o.job_id = s.job_id
    where s.clock_in < sent and s.clock_out >= sent and not exists (
      select from shift e where e.worker = s.worker and e.job_id = s.job_id and e.clock_out < sent and e.clock_out >= before)),
  last_sent as materialized (select distinct o.created_by, o.job_id, latest from ordered o)
  select s.id, s.worker, s.job_id, s.clock_in, s.clock_out,
    case when s.clock_out < latest or g.id is not null then 'order' when work is not null then 'price' when not s.approved then 'approval' end
  from shift s join person p on p.worker = s.worker
    left join last_sent o on created_by = login and o.job_id = s.job_id left join signed g on g.id = s.id left join priced on work = s.job_id
  where settled is not true;
end $$;

-- What each of the crew did for each project and nobody has billed yet, breaks included. There are tens of thousands of shifts, so it
-- answers sums. `newest` is the last of the shifts to begin: with it `bill_work` finds the same ones again.
create or replace function unbilled_time(p_employer uuid) returns json language sql stable as $$
  select coalesce(json_agg(t order by newest desc, worker, job_id, held), '[]') from (
    select worker, job_id, held, max(clock_in) as newest, count(*) as shifts,
      extract(epoch from sum(greatest(clock_out - clock_in, '0')))::float / 3600 as hours
    from wf.unbilled_shifts(p_employer) group by worker, job_id, held) t
$$;

-- What the signed-in person has worked on a job, and which of it nobody has asked the customer for.
create or replace function own_hours(p_job uuid) returns json language sql stable security definer set search_path = public as $$
  select coalesce(json_agg(json_build_object('id', t.id, 'clock_in', t.clock_in, 'clock_out', t.clock_out, 'breaks', breaks,
    'is_open', u.id is not null and held is distinct from 'order')), '[]')
  from private.jobs j join time_entries t on t.job_id = j.id left join wf.unbilled_shifts(j.employer) u on u.id = t.id
  where j.id = p_job and t.worker = any (wf.selves()) and t.clock_out is not null
$$;

-- The invoice for hours and materials, in one step with what it bills, so that nothing is billed twice and nothing is marked without
-- an invoice. `p_invoice` is the draft under the page's own id: sent again after a lost answer, it is written once. Its first lines are
-- for `p_time`, the rows of `unbilled_time` that it bills, the others for `p_expenses`, the ids and amounts of the expenses. Answers
-- false, and writes nothing, when some of it has been billed, changed or deleted meanwhile. Shifts that have ended since wait for the
-- next invoice.
create or replace function bill_work(p_invoice jsonb, p_time jsonb, p_expenses jsonb) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  draft invoices := jsonb_populate_record(null::invoices, p_invoice);
  billed_shifts uuid[];
  billed_expenses uuid[];
  changed boolean;
begin
  perform wf.require(draft.owner, 'money');
  if exists (select from invoices where id = draft.id) then return true; end if;
  with shown as (
    select * from jsonb_to_recordset(p_time) as (worker uuid, job_id uuid, held text, newest timestamptz, shifts bigint, hours float)
  ), ready as (
    select t.*, own.held from time_entries t join wf.unbilled_shifts(draft.owner) own using (id)
      join shown on t.worker = shown.worker and t.job_id is not distinct from shown.job_id and own.held is not distinct from shown.held
    where employer = draft.owner and t.clock_in <= newest and not billed and t.clock_out is not null order by t.id for update of t
  )
  select array(select id from ready), exists (
    select worker, job_id, held, shifts, hours from shown except
    select worker, job_id, held, count(*), extract(epoch from sum(greatest(clock_out - clock_in, '0')))::float / 3600
    from ready group by worker, job_id, held)
  into billed_shifts, changed;
  if changed then return false; end if;
  perform from expenses where id in (select (shown ->> 'id')::uuid from jsonb_array_elements(p_expenses) shown) order by id for update;
  billed_expenses := array(
    select e.id from expenses e join jsonb_to_recordset(p_expenses) as shown(id uuid, amount numeric) on e.id = shown.id
    where client_id = draft.owner and e.amount = shown.amount and billable and approved is not false and not wf.is_billed('expense', e.id));
  if cardinality(billed_expenses) < jsonb_array_length(p_expenses) then return false; end if;

  draft := wf.make_invoice(draft);
  -- What an hour was charged at, by whose it was. Each shift has its share of the line, to the cent. Where a price was agreed for the job, they
  -- count to it.
  with priced as (
    select work from wf.accounts(array(select distinct job_id from time_entries where id = any (billed_shifts) and job_id is not null)) where agreed > 0)
  insert into billed_items (invoice_id, owner, kind, record, work, amount, gst, pst)
  select draft.id, draft.owner, 'shift', id, (select work from priced where work = job_id), amount,
    case when draft.gst_amount > 0 then amount else 0 end, case when draft.tax_2_amount > 0 then amount else 0 end
  from (select id, job_id, round(sum(worth) over own, 2) - round(sum(worth) over own - worth, 2) as amount from (
    select t.id, t.job_id, place, coalesce((draft.line_items -> (place - 1)::integer ->> 'rate')::numeric, 0)
      * greatest(extract(epoch from clock_out - clock_in), 0) / 3600 as worth
    from wf.unbilled_shifts(draft.owner) t join jsonb_array_elements(p_time) with ordinality shown (own, place)
      on worker = (own ->> 'worker')::uuid and job_id is not distinct from (own ->> 'job_id')::uuid and held is not distinct from own ->> 'held'
    where t.id = any (billed_shifts)) shift
  window own as (partition by place order by id)) part;
  insert into billed_items (invoice_id, owner, kind, record, amount)
  select draft.id, draft.owner, 'expense', id, amount from expenses where id = any (billed_expenses);
  return true;
end $$;

-- What was invoiced for each job without taxes, and what of it came in: the invoices of a job and those of its estimate, and its part of those
-- that bill hours and materials of several. Drafts count as well, for whoever doesn't leave them out.
create or replace function wf.job_sales(business uuid)
returns table (job_id uuid, amount numeric, collected numeric, issued_on date, status text) language sql stable as $$
  with part as (
    select invoice_id, coalesce(t.job_id, e.job_id, o.job_id, (
        select id from private.jobs where source_estimate_id = o.id order by created_at limit 1)) as job_id,
      sum(greatest(b.amount, ahead)) / nullif(sum(sum(greatest(b.amount, ahead))) over (partition by invoice_id), 0) as share
    from billed_items b left join time_entries t on kind = 'shift' and t.id = record left join expenses e on kind = 'expense' and e.id = record
      left join estimates o on kind in ('deposit', 'estimate') and o.id = record
    where b.owner = business and kind in ('shift', 'expense', 'deposit', 'estimate') group by invoice_id, 2)
  select coalesce(i.job_id, p.job_id), round(net * coalesce(share, 1), 2),
    round(coalesce(amount_paid * net / nullif(i.amount, 0), 0) * coalesce(share, 1), 2), issued_on, status
  from invoices i left join part p on invoice_id = id and i.job_id is null and share > 0 cross join lateral (select wf.net_of(i) as net) worth
  where owner = business and coalesce(i.job_id, p.job_id) is not null and status not in ('void', 'cancelled')
$$;
