-- Takes into the book what was billed before there was one, as far as the marks of that time tell. The records keep their marks, and
-- what the book knows already is left as it is, so this can run again and again.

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

  perform wf.repair(array(select id from time_entries where billed), format(take_up,
    $q$ select billed_invoice, 'shift', id, '', 0::numeric from time_entries where id = any ($1) $q$));
  perform wf.repair(array(select id from expenses where billed), format(take_up,
    $q$ select billed_invoice, 'expense', id, '', amount from expenses where id = any ($1) $q$));
  perform wf.repair(array(select id from callbacks where invoice_id is not null), format(take_up,
    $q$ select invoice_id, 'callback', id, '', null::numeric from callbacks where id = any ($1) $q$));
  perform wf.repair(array(select id from work_orders), format(take_up,
    $q$ select (l ->> 'invoice_id')::uuid, 'order_line', o.id, l ->> 'id', coalesce((l ->> 'rate')::numeric * coalesce((l ->> 'qty')::numeric, 1), 0)
      from work_orders o cross join jsonb_array_elements(line_items) l
      where o.id = any ($1) and (l ->> 'billed')::boolean and l ->> 'id' <> '' $q$));
  perform wf.repair(array(select id from estimates where status = 'invoiced'), format(take_up,
    $q$ select converted_invoice, 'estimate', e.id, '', i.amount from estimates e join invoices i on i.id = converted_invoice where e.id = any ($1) $q$));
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
  alter table billed_items enable trigger user;
  -- What the invoice of a visit asks for can't be drawn, once extra work makes a project of it. The rest of its contract can.
  perform wf.repair(array(select record from billed_items where kind = 'job'), $step$
    insert into billed_items (invoice_id, owner, kind, record, amount, stands)
    select invoice_id, owner, 'draw', j.id, greatest(0, least(b.amount, coalesce(j.contract_value, 0) - wf.billed_of('{draw}', j.id)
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
  alter table invoices enable trigger user;
  perform wf.repair(array(select id from private.change_orders where status = 'invoiced' and billed_amount = 0), $step$
    update private.change_orders c set billed_amount = wf.billed_of('{change_order}', id)
    where id = any ($1) and exists (select from billed_items where record = c.id and kind = 'change_order' and stands)
  $step$);
end $$;
revoke execute on function wf.take_up_billing from public, anon, authenticated;
