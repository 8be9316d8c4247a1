-- Takes into the book what was billed before there was one, as far as the marks of that time tell. What the book knows already is left as it is.

create or replace function wf.take_up_billing() returns void language plpgsql security definer set search_path = public as $$
declare
  -- What older marks (%s) say of the records whose ids are $1.
  take_up constant text := $step$
    insert into billed_items (invoice_id, owner, kind, record, line, amount, stands)
    select distinct on (kind, record, line, case when kind in ('deposit', 'draw') then i.id end)
      i.id, i.owner, kind, record, line, round(coalesce(old.amount, wf.net_of(i)), 2), i.status not in ('void', 'cancelled')
    from (%s) old (invoice, kind, record, line, amount) join invoices i on i.id = old.invoice
    where not exists (select from billed_items b where b.record = old.record and b.kind = old.kind and b.line = old.line
      and (b.invoice_id = i.id or b.kind not in ('deposit', 'draw')))
    order by kind, record, line, case when kind in ('deposit', 'draw') then i.id end, i.created_at
  $step$;
begin
  alter table billed_items disable trigger user;
  alter table invoices disable trigger user;
  if exists (select from pg_attribute where attrelid = 'invoices'::regclass and attname = 'deposit_of' and not attisdropped) then
    perform wf.repair(array(select id from invoices), 'insert into billed_items (invoice_id, owner, kind, record, amount)
      select id, owner, ''deposit'', deposit_of, amount from invoices where id = any ($1) and deposit_of is not null on conflict do nothing');
    alter table invoices drop column deposit_of;
  end if;
  -- Older releases booked a draw to every project of its name.
  delete from billed_items b using invoices i where i.id = invoice_id and kind = 'draw' and record <> job_id
    and exists (select from billed_items own where own.invoice_id = i.id and own.kind = 'draw' and own.record = job_id);

  -- Later releases have no such columns any more.
  perform wf.repair(array(select id from time_entries t where to_jsonb(t) ->> 'billed_invoice' <> ''), format(take_up,
    $q$ select (to_jsonb(t) ->> 'billed_invoice')::uuid, 'shift', id, '', 0::numeric from time_entries t where id = any ($1) $q$));
  perform wf.repair(array(select id from expenses e where billable and to_jsonb(e) ->> 'billed_invoice' <> ''), format(take_up,
    $q$ select (to_jsonb(e) ->> 'billed_invoice')::uuid, 'expense', id, '', amount from expenses e where id = any ($1) $q$));
  perform wf.repair(array(select id from callbacks c where to_jsonb(c) ->> 'invoice_id' <> ''), format(take_up,
    $q$ select (to_jsonb(c) ->> 'invoice_id')::uuid, 'callback', id, '', null::numeric from callbacks c where id = any ($1) $q$));
  perform wf.repair(array(select id from work_orders), format(take_up,
    $q$ select (l ->> 'invoice_id')::uuid, 'order_line', o.id, l ->> 'id', coalesce((l ->> 'rate')::numeric * coalesce((l ->> 'qty')::numeric, 1), 0)
      from work_orders o cross join jsonb_array_elements(line_items) l
      where o.id = any ($1) and (l ->> 'billed')::boolean and l ->> 'id' <> '' $q$));
  perform wf.repair(array(select id from estimates where status = 'invoiced'), format(take_up,
    $q$ select i.id, 'estimate', e.id, '', i.amount from estimates e join invoices i on i.id = (to_jsonb(e) ->> 'converted_invoice')::uuid
      where e.id = any ($1) $q$));
  perform wf.repair(array(select id from invoices where line_items -> 0 ->> 'desc' like 'Deposit — %'), format(take_up,
    $q$ select d.id, 'deposit', e.id, '', d.amount from invoices d join estimates e
      on e.owner = d.owner and e.number = substring(d.line_items -> 0 ->> 'desc' from '^Deposit — .* of estimate (.+)$') where d.id = any ($1) $q$));
  perform wf.repair(array(select id from invoices where subject like 'Progress draw — %'), format(take_up,
    $q$ select d.id, 'draw', j.id, '', null::numeric from invoices d join private.jobs j
      -- two projects may have one name
      on j.employer = d.owner and j.name = substring(d.subject from '^Progress draw — (.+)$') and j.id = coalesce(d.job_id, j.id)
      where d.id = any ($1) $q$));
  perform wf.repair(array(select id from private.change_orders where status = 'invoiced'), format(take_up,
    $q$ select x.id, 'change_order', c.id, '', c.amount from private.change_orders c join invoices x on x.owner = c.employer
      and c.title = substring(x.line_items -> 0 ->> 'desc' from '^Change order — (.+)$') where c.id = any ($1) $q$));

  -- Draws belong to their project, and an invoice that says no more than which visit it is for has billed that visit.
  perform wf.repair(array(select i.id from invoices i join billed_items b on b.invoice_id = i.id and kind = 'draw' where job_id is null), $step$
    update invoices i set job_id = record from billed_items b where i.id = any ($1) and b.invoice_id = i.id and kind = 'draw'
  $step$);
  perform wf.repair(array(select id from private.jobs where coalesce(visit_no, work_done_at::text) is not null), $step$
    insert into billed_items (invoice_id, owner, kind, record, amount)
    select distinct on (j.id) i.id, i.owner, 'job', j.id, wf.net_of(i)
    from invoices i join private.jobs j on j.id = i.job_id
    where j.id = any ($1) and i.status not in ('void', 'cancelled') and not exists (select from billed_items where invoice_id = i.id)
      and wf.invoice_of_job(j.id) is null
    order by j.id, i.created_at
  $step$);
  -- What the invoice of a visit asks for can't be drawn, once extra work makes a project of it. The rest of its contract can.
  perform wf.repair(array(select record from billed_items where kind = 'job'), $step$
    insert into billed_items (invoice_id, owner, kind, record, amount, stands)
    select invoice_id, owner, 'draw', j.id, greatest(0, least(b.amount, coalesce(j.contract_value, 0) - (select coalesce(sum(amount), 0) from billed_items where record = j.id and kind = 'draw' and stands)
      - (select coalesce(sum(amount), 0) from private.change_orders
        where job_id = j.id and status in ('approved', 'invoiced') and decided_at is not null))), stands
    from billed_items b join private.jobs j on j.id = record
    where j.id = any ($1) and kind = 'job' and visit_no is not null
      and not exists (select from billed_items d where d.invoice_id = b.invoice_id and d.record = b.record and d.kind = 'draw')
  $step$);
  -- What visits have taken off of an estimate isn't taken off again.
  perform wf.repair(array(select id from invoices where less_billed > 0), $step$
    insert into billed_items (invoice_id, owner, kind, record, stands)
    select distinct b.invoice_id, b.owner, 'deposit', offer, stands
    from billed_items b cross join lateral (
      select source_estimate_id from private.jobs where b.kind = 'job' and id = b.record
      union all
      select source_estimate_id from service_visits v join private.service_schedules s on s.id = schedule_id where b.kind = 'visit' and v.id = b.record
    ) planned (offer)
    where b.invoice_id = any ($1) and offer is not null
      and not exists (select from billed_items e where e.invoice_id = b.invoice_id and e.record = offer and e.kind in ('deposit', 'estimate'))
  $step$);
  alter table billed_items enable trigger user;
  alter table invoices enable trigger user;
end $$;

-- Until then the book said what an invoice asks for of a job and of its estimate in rows of their own, of estimates with taxes, and jobs and
-- extra work counted along what was billed of them. From now on one row says which agreement it counts to. What an hour or the line of an order
-- asked for was never taken off a contract, and stays on top of it. Each business by itself: what one has written can't hold up the books of the others.
create or replace function wf.count_billing() returns void language plpgsql security definer set search_path = public as $$
begin
  alter table billed_items disable trigger user;
  alter table private.jobs disable trigger user;
  alter table private.change_orders disable trigger user;
  -- Later releases have no such columns any more.
  if exists (select from pg_attribute where attrelid = 'private.jobs'::regclass and attname = 'drawn_amount') then
    alter table private.change_orders add column if not exists billed_amount numeric not null default 0;
    perform wf.repair(array(select employer from private.jobs where drawn_amount <> 0
      union select employer from private.change_orders where status = 'invoiced'), $step$
      -- What was drawn without an invoice of ours is all that the jobs themselves go on to say.
      update private.jobs j set drawn_amount = greatest(0, drawn_amount - known)
      from (select job, sum(amount) as known from (
          select record as job, amount from billed_items where owner = any ($1) and kind = 'draw' and work is null and stands
          union all
          select job_id, b.amount from private.change_orders c join billed_items b on b.record = c.id and kind = 'change_order' and work is null and stands
          where c.employer = any ($1) and decided_at is not null
          union all
          select job_id, amount - billed_amount from private.change_orders c where employer = any ($1) and status = 'invoiced' and decided_at is not null
            and not exists (select from billed_items b where b.record = c.id and stands)) old group by job) billed
      where id = job and drawn_amount <> 0;
      update private.change_orders c set billed_amount = amount,
        status = case when exists (select from billed_items b where b.record = c.id and stands) then
          case when decided_at is null then 'pending_client' else 'approved' end else status end
      where employer = any ($1) and status = 'invoiced';
    $step$);
  end if;
  perform wf.repair(array(select distinct owner from billed_items), $step$
    -- Of an invoice that asks for work of an estimate: what it counts to that, without taxes, and what it has taken off.
    create temp table counted on commit drop as
      select b.invoice_id, e.id as estimate, i.less_billed as taken, is_work,
        (case when is_work or b.kind = 'estimate' then b.amount + coalesce(i.less_billed, 0) else 0 end)
          * coalesce(wf.agreed_net(e) / nullif(wf.agreed_price(e), 0), 1) as worth
      from billed_items b join estimates e on e.id = b.record join invoices i on i.id = b.invoice_id
      cross join lateral (select exists (select from billed_items w where w.invoice_id = i.id and w.kind in ('job', 'visit', 'draw')) as is_work) w
      where b.owner = any ($1) and b.kind in ('deposit', 'estimate') and b.work is null;
    update billed_items b set work = b.record, ahead = case b.kind when 'deposit' then b.amount else -coalesce(taken, 0) end,
      amount = case b.kind when 'deposit' then 0 else worth end
    from counted c where c.invoice_id = b.invoice_id and b.record = estimate and not is_work;
    delete from billed_items b using counted c where c.invoice_id = b.invoice_id and record = estimate and is_work;

    update billed_items b set amount = coalesce((
      select amount from billed_items d where d.kind = 'draw' and d.invoice_id = b.invoice_id and d.record = b.record), 0)
    where b.owner = any ($1) and b.kind = 'job' and b.work is null;
    delete from billed_items d using billed_items b
    where b.owner = any ($1) and b.kind = 'job' and d.kind = 'draw' and d.invoice_id = b.invoice_id and d.record = b.record and d.work is null;
    update billed_items b set work = b.record, ahead = -coalesce(taken, 0), amount = worth
    from counted c where c.invoice_id = b.invoice_id and is_work and b.kind in ('job', 'draw') and b.work is null;
    update billed_items set work = record where owner = any ($1) and kind in ('job', 'draw', 'change_order') and work is null;
    update billed_items b set work = estimate, amount = worth * share, ahead = -coalesce(taken, 0) * share
    from counted c join (
      select b.invoice_id, v.id, source_estimate_id, b.amount / nullif(sum(b.amount) over (partition by b.invoice_id, source_estimate_id), 0) as share
      from billed_items b join service_visits v on v.id = b.record join private.service_schedules s on s.id = schedule_id
      where b.owner = any ($1) and kind = 'visit') v
    on v.invoice_id = c.invoice_id and source_estimate_id = estimate
    where b.invoice_id = c.invoice_id and b.record = v.id and b.work is null and share is not null;
    drop table counted;
    update billed_items b set gst = b.amount * taxed.gst / net, pst = b.amount * taxed.pst / net
    from estimates e, wf.taxed_of(e) taxed, wf.agreed_net(e) net
    where b.owner = any ($1) and b.work = e.id and b.gst = 0 and b.pst = 0 and net > 0;
  $step$);
  alter table private.change_orders enable trigger user;
  alter table private.jobs enable trigger user;
  alter table billed_items enable trigger user;
end $$;
revoke execute on function wf.take_up_billing, wf.count_billing from public, anon, authenticated;
