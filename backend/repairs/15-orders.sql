-- What is billed of a work order stands in the book alone. What an older release called billed, and the book doesn't know, nobody is asked for again.
select wf.once('15-orders', $once$
  select wf.repair(array(select id from work_orders), $$
    insert into billed_items (owner, kind, record, line)
    select employer, 'order_line', id, line ->> 'id' from work_orders, jsonb_array_elements(line_items) line
    where id = any ($1) and (line @> '{"billed": true}' or status = 'fully_invoiced') and line ->> 'id' <> ''
    on conflict do nothing;
    update work_orders set line_items = line_items where id = any ($1);
  $$);
$once$);
