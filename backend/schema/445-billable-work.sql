-- The shifts that have ended and are on no invoice. `held` says why somebody may not want them on one: their job has a price (`price`), or a work order
-- took them over from the clock (`order`). Once that price is billed or the project closed, nobody looks for its hours any more.
create or replace function wf.unbilled_shifts(business uuid, job uuid default null)
returns table (id uuid, worker uuid, job_id uuid, clock_in timestamptz, clock_out timestamptz, held text)
-- A plan for any business and any job takes twice as long.
language plpgsql stable security definer set search_path = public set plan_cache_mode = force_custom_plan as $$
begin
  return query with shift as materialized (
    select t.id, t.worker, t.job_id, t.clock_in, t.clock_out from time_entries t
    where employer = business and t.clock_out is not null and (job is null or t.job_id = job)
      and not exists (select from billed_items b where b.owner = business and b.kind = 'shift' and b.record = t.id and b.stands)),
  priced as materialized (
    select j.id, closed is true or wf.due_of(j) = 0 and (wf.price_of(j) > 0 or exists (select from billed_items b where b.record = j.id and stands)) as settled
    from private.jobs j where j.id in (select s.job_id from shift s) and (wf.price_of(j) is not null
      -- A visit may get its price on its own line of its invoice.
      or exists (select from billed_items b join invoices i on i.id = b.invoice_id, jsonb_to_recordset(i.line_items) line (bills uuid, amount numeric)
        where b.record = j.id and b.kind = 'job' and b.stands and bills = j.id and line.amount > 0))),
  ordered as materialized (
    select (jsonb_path_query(line_items, '$[*].shifts[*]') #>> '{}')::uuid as id from work_orders o
    where employer = business and status <> 'rejected' and line_items @? '$[*].shifts')
  select s.id, s.worker, s.job_id, s.clock_in, s.clock_out,
    case when s.id in (select o.id from ordered o) then 'order' when p.id is not null then 'price' end
  from shift s left join priced p on p.id = s.job_id where settled is not true;
end $$;
revoke execute on function wf.unbilled_shifts from public, anon, authenticated;

-- What each of the crew did for each project and nobody has billed yet, breaks included. There are tens of thousands of shifts, so it
-- answers sums. `newest` is the last of the shifts to begin: with it `bill_work` finds the same ones again.
create or replace function unbilled_time(p_employer uuid) returns json language sql stable security definer set search_path = public as $$
  select coalesce(json_agg(t order by newest desc, worker, job_id, held), '[]') from (
    select worker, job_id, held, max(clock_in) as newest, count(*) as shifts,
      extract(epoch from sum(greatest(clock_out - clock_in, '0')))::float / 3600 as hours
    from wf.unbilled_shifts(p_employer) where wf.may(p_employer, 'read') group by worker, job_id, held) t
$$;

-- What was bought for customers and nobody has billed yet, each under the customer's own record and name of today. Where none is on file, or
-- several have the name, it says what was written.
create or replace function unbilled_materials(p_employer uuid) returns json language sql stable security definer set search_path = public as $$
  select coalesce(json_agg(m order by spent_on desc, id), '[]') from (
    select e.id, spent_on, amount, tax_amount, vendor, category, c.id as customer_id, coalesce(c.name, customer_name) as customer_name
    from expenses e left join private.customers c on c.id = coalesce(customer_id, wf.customer_meant(client_id, customer_name, e.created_at))
    where client_id = p_employer and billable and approved is not false and wf.may(p_employer, 'books')
      and not exists (select from billed_items b where b.owner = p_employer and b.kind = 'expense' and b.record = e.id and b.stands)) m
$$;

-- What the signed-in person has worked on a job, and which of it nobody has asked the customer for.
create or replace function own_hours(p_job uuid) returns json language sql stable security definer set search_path = public as $$
  select coalesce(json_agg(json_build_object('id', t.id, 'clock_in', t.clock_in, 'clock_out', t.clock_out, 'breaks', breaks,
    'is_open', u.id is not null and held is distinct from 'order')), '[]')
  from time_entries t left join wf.unbilled_shifts((select employer from private.jobs where id = p_job), p_job) u on u.id = t.id
  where t.job_id = p_job and t.worker = any (wf.selves()) and t.clock_out is not null
$$;

-- The invoice for hours and materials, in one step with what it bills, so that nothing is billed twice. `p_invoice` is the draft under the
-- page's own id: sent again after a lost answer, it is written once. Its first lines are for `p_time`, the rows of `unbilled_time` that it
-- bills, the others for `p_expenses`, the ids, amounts and taxes of the expenses. Answers false, and writes nothing, when some of it has been
-- billed, changed or deleted meanwhile. Shifts that have ended since wait for the next invoice.
create or replace function bill_work(p_invoice jsonb, p_time jsonb, p_expenses jsonb) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  draft invoices := jsonb_populate_record(null::invoices, p_invoice);
  billed_shifts uuid[];
  places bigint[]; -- of each of them in `p_time`
  billed_expenses uuid[];
  changed boolean;
begin
  perform wf.require(draft.owner, 'money');
  -- Whoever comes second waits here, and finds below what is billed by now.
  perform from time_entries t join jsonb_to_recordset(p_time) as shown (worker uuid, job_id uuid, newest timestamptz)
    on t.worker = shown.worker and t.job_id is not distinct from shown.job_id
  where employer = draft.owner and clock_in <= newest and clock_out is not null
    and not exists (select from billed_items b where b.owner = draft.owner and b.kind = 'shift' and b.record = t.id and b.stands)
  order by t.id for update of t;
  perform from expenses where client_id = draft.owner and id in (select (shown ->> 'id')::uuid from jsonb_array_elements(p_expenses) shown)
  order by id for update;
  if exists (select from invoices where id = draft.id) then return true; end if;

  with shown as (
    select * from rows from (jsonb_to_recordset(p_time) as (worker uuid, job_id uuid, held text, newest timestamptz, shifts bigint, hours float))
      with ordinality as shown (worker, job_id, held, newest, shifts, hours, place)
  ), ready as (
    select t.*, place from wf.unbilled_shifts(draft.owner) t join shown
      on t.worker = shown.worker and t.job_id is not distinct from shown.job_id and t.held is not distinct from shown.held
    where t.clock_in <= newest
  )
  select (select array_agg(id order by id) from ready), (select array_agg(place order by id) from ready), exists (
    select worker, job_id, held, shifts, hours from shown except
    select worker, job_id, held, count(*), extract(epoch from sum(greatest(clock_out - clock_in, '0')))::float / 3600
    from ready group by worker, job_id, held)
  into billed_shifts, places, changed;
  if changed then return false; end if;
  billed_expenses := array(
    select e.id from expenses e join jsonb_to_recordset(p_expenses) as shown(id uuid, amount numeric, tax_amount numeric) on e.id = shown.id
    where client_id = draft.owner and e.amount = shown.amount
      -- An older page doesn't say which tax it took off.
      and coalesce(e.tax_amount, 0) = coalesce(shown.tax_amount, e.tax_amount, 0)
      and billable and approved is not false and not wf.is_billed('expense', e.id));
  if cardinality(billed_expenses) < jsonb_array_length(p_expenses) then return false; end if;

  draft := wf.make_invoice(draft);
  -- What an hour was charged at, by whose it was. Each shift has its share of the line, to the cent.
  insert into billed_items (invoice_id, owner, kind, record, amount)
  select draft.id, draft.owner, 'shift', id, round(sum(worth) over own, 2) - round(sum(worth) over own - worth, 2) from (
    select id, place, coalesce((draft.line_items -> (place - 1)::integer ->> 'rate')::numeric, 0)
      * greatest(extract(epoch from clock_out - clock_in), 0) / 3600 as worth
    from unnest(billed_shifts, places) own (id, place) join time_entries using (id)) shift
  window own as (partition by place order by id);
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
    where b.owner = business and kind in ('shift', 'expense', 'deposit', 'estimate') and ahead >= 0 group by invoice_id, 2)
  select coalesce(i.job_id, p.job_id), round(net * coalesce(share, 1), 2),
    round(coalesce(amount_paid * net / nullif(i.amount, 0), 0) * coalesce(share, 1), 2), issued_on, status
  from invoices i left join part p on invoice_id = id and i.job_id is null and share > 0 cross join lateral (select wf.net_of(i) as net) worth
  where owner = business and coalesce(i.job_id, p.job_id) is not null and status not in ('void', 'cancelled')
$$;
