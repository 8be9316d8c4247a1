select wf.once('12-order-lines', $once$
  -- Lines knew their item by its name alone.
  select wf.repair(array(select id from purchase_orders where status in ('ordered', 'partial', 'received')), $$
    update purchase_order_lines l set item_no = pair.other
    from purchase_orders o,
      lateral (select array_agg(id order by created_at, place) as ids, jsonb_agg(to_jsonb(known) order by created_at, place) as lines
        from purchase_order_lines known where po_id = o.id) held,
      lateral wf.same_items(lines, o.items) pair
    where o.id = any ($1) and l.id = ids[pair.place] and l.item_no is null
  $$);
$once$);
