-- What is billed of an estimate, and on which invoice, stands in the book alone.
select wf.once('15-estimates', $once$
  alter table estimates disable trigger user;
  alter table billed_items disable trigger user;
  -- Nobody knows their invoice any more, and nobody is asked for them again.
  select wf.repair(array(select id from estimates e where status = 'invoiced' and not wf.is_billed(e)
    and not exists (select from billed_items where kind = 'estimate' and record = e.id and stands)), $$
    insert into billed_items (owner, kind, record) select owner, 'estimate', id from estimates where id = any ($1)
  $$);
  -- What the office has billed by itself is no choice of the customer's.
  select wf.repair(array(select id from estimates where status = 'invoiced' and response is distinct from 'accepted' and chosen_option is not null), $$
    update estimates set working_option = chosen_option, chosen_option = null where id = any ($1)
  $$);
  alter table billed_items enable trigger user;
  alter table estimates enable trigger user;
  alter table estimates drop column if exists deposit_billed cascade, drop column if exists converted_invoice cascade;
  -- A constraint goes with the first column that it names.
  select wf.take_real_values('estimates');
$once$);
