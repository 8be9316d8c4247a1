-- What was billed of contracts and extra work without an invoice of ours stands in the book, too.
select wf.once('15-contracts', $once$
  alter table private.jobs add column if not exists drawn_amount numeric;
  alter table wf.deleted_extras add column if not exists billed_amount numeric;
  alter table billed_items disable trigger user;
  alter table private.change_orders disable trigger user;
  select wf.repair(array(select id from private.jobs where drawn_amount <> 0), $$
    insert into billed_items (owner, kind, record, work, amount)
    select employer, 'draw', id, id, drawn_amount from private.jobs where id = any ($1)
  $$);
  select wf.repair(array(select id from private.change_orders where status = 'invoiced'), $$
    insert into billed_items (owner, kind, record, work, amount)
    select employer, 'change_order', id, id, amount - billed from private.change_orders c, told.billed_amount(c) billed
    where id = any ($1) and amount > billed;
    update private.change_orders set status = case when decided_at is null then 'pending_client' else 'approved' end where id = any ($1);
  $$);
  select wf.repair(array(select id from wf.deleted_extras where billed_amount <> 0), $$
    insert into billed_items (owner, kind, record, work, amount)
    select employer, 'change_order', e.id, e.id, billed_amount from wf.deleted_extras e join private.jobs j on j.id = job_id where e.id = any ($1)
  $$);
  alter table private.change_orders enable trigger user;
  alter table billed_items enable trigger user;
  alter table private.jobs drop column drawn_amount;
  alter table private.change_orders drop column if exists billed_amount;
  alter table wf.deleted_extras drop column billed_amount;
  -- A constraint goes with the first column that it names.
  select wf.take_real_values(held_in) from unnest('{private.jobs, private.change_orders}'::regclass[]) held_in;
$once$);
