-- Lists and records that lie within a row have the shape that the pages give them. Sums, papers and whatever goes through all
-- businesses read them as such: one "maybe" where a yes or no belongs would end that for everybody.

-- The condition, as SQL's own language for JSON writes it, that a value of another shape fulfils. A shape looks like what it
-- describes: a list names what is in it, a record its known fields, "*" all of them. Any field may be missing, or null unless it
-- is a list or a record; what isn't named may be anything.
create or replace function wf.misfit(shape jsonb) returns text language plpgsql immutable as $$
declare
  kind text := shape #>> '{}';
begin
  return case jsonb_typeof(shape)
    when 'array' then format('@.type() != "array" || exists(@[*] ? (%s))', wf.misfit(shape -> 0))
    when 'object' then '@.type() != "object"' || (
      select string_agg(format(' || exists(@.%s ? (%s))', case key when '*' then key else to_json(key)::text end, wf.misfit(value)), '')
      from jsonb_each(shape))
    else '@ != null && ' || case kind
      when 'text' then '@.type() != "string"'
      when 'id' then '(@.type() != "string" || !(@ like_regex "^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$" flag "i"))'
      when 'number' then '(@.type() != "number" || @ >= 1e15 || @ <= -1e15)'
      when 'boolean' then '@.type() != "boolean"' end end;
end $$;

-- Arguments: the column, and what finds a fault in it. Entries that were there before are no fault of whoever changes others.
create or replace function wf.refuse_shape() returns trigger language plpgsql as $$
declare
  given jsonb := to_jsonb(new) -> tg_argv[0];
  held jsonb := case tg_op when 'UPDATE' then to_jsonb(old) -> tg_argv[0] end;
begin
  if given = held then return new; end if;
  if jsonb_typeof(given) = 'array' and jsonb_typeof(held) = 'array' then
    given := (select coalesce(jsonb_agg(entry), '[]') from jsonb_array_elements(given) entry
      where entry not in (select jsonb_array_elements(held)));
  elsif jsonb_typeof(given) = 'object' and jsonb_typeof(held) = 'object' then
    given := (select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(given) where value is distinct from held -> key);
  end if;
  if not given @? tg_argv[1]::jsonpath then return new; end if;
  raise exception 'This wasn''t saved: its % came in a form that Wrenfold doesn''t know. Reload the page, then try again.',
    replace(tg_argv[0], '_', ' ') using errcode = '23514';
end $$;

do $$
declare
  line constant text := '"item": "text", "desc": "text", "description": "text", "qty": "number", "rate": "number", "amount": "number"';
  sold constant text := format('[{%s, "gst": "boolean", "pst": "boolean", "tax": "number", "bills": "id"}]', line);
  asked constant text := '[{"name": "text", "qty": "number", "unit": "text", "cost": "number", "unit_cost": "number", "fulfilment": "text", "material_id": "id"}]';
  terms constant text := '"pay_type": "text", "pay_rate": "number", "salary_amount": "number", "salary_basis": "text", "pay_cadence": "text"';
  earlier constant text := format('[{%s, "until": "text"}]', terms);
  report constant text := '{"arrival_notes": "text", "notes": "text", "materials": "text", "followup": "boolean", "followup_note": "text"}';
  ticked constant text := '[{"t": "text", "d": "boolean"}]';
  place record;
begin
  for place in
    select attrelid::regclass as held_in, attname as name, format('strict $ ? (%s)', wf.misfit(shape::jsonb)) as fault
    from (values
      ('invoices', 'line_items', sold),
      ('invoices', 'attachments', '[{"name": "text", "path": "text"}]'),
      ('recurring_invoices', 'line_items', sold),
      ('estimates', 'line_items', sold),
      ('estimates', 'photos', '["text"]'),
      ('estimates', 'response_read', '{"subject": "text", "customer_notes": "text"}'),
      ('estimates', 'options', format('[{"label": "text", "line_items": %s, "sub_total": "number", "discount_pct": "number",
        "discount_amount": "number", "gst_pct": "number", "gst_amount": "number", "tax_name": "text", "tax_2_pct": "number",
        "tax_2_amount": "number", "tax_2_name": "text", "tax_total": "number", "shipping": "number", "adjustment": "number",
        "amount": "number"}]', sold)),
      ('items', 'bundle_items', format('[{%s, "name": "text", "gst": "boolean", "pst": "boolean", "cost": "number"}]', line)),
      ('work_orders', 'line_items', format('[{%s, "id": "text", "unit": "text", "kind": "text", "billed": "boolean", "invoice_id": "id", "shifts": ["id"]}]', line)),
      ('work_orders', 'made_from', '{"label": "text", "lines": [{"id": "text", "description": "text", "qty": "number", "unit": "text", "rate": "number"}]}'),
      ('work_orders', 'photos', '["text"]'),
      ('work_orders', 'client_read', '{"customer_id": "id", "customer_name": "text",
        "line_items": [{"id": "text", "description": "text", "qty": "number", "unit": "text"}]}'),
      ('purchase_orders', 'items', asked),
      ('purchase_orders', 'sent_items', asked),
      ('jobs', 'budget_by_code', '{"*": "number"}'),
      ('jobs', 'report', report),
      ('job_days', 'report', report),
      ('site_logs', 'labor', '[{"worker": "id", "name": "text", "hours": "number", "task": "text", "level": "text", "trade": "text"}]'),
      ('time_entries', 'breaks', '[{"id": "text", "start_time": "text", "end_time": "text"}]'),
      ('time_entries', 'punched_breaks', '[{"id": "text", "start_time": "text", "end_time": "text"}]'),
      ('worker_tasks', 'steps', ticked),
      ('service_visits', 'checklist', ticked),
      ('profiles', 'pay_adjustments', '[{"label": "text", "kind": "text", "sign": "number", "value": "number"}]'),
      ('profiles', 'earlier_pay', earlier),
      ('profiles', 'other_pay', format('[{%s, "record": "id", "hire_date": "text", "left_on": "text", "earlier_pay": %s}]', terms, earlier)),
      ('client_settings', 'earlier_rules', '[{"auto_lunch": "boolean", "auto_lunch_threshold_min": "number", "auto_lunch_deduct_min": "number",
        "ot_enabled": "boolean", "ot_daily_reg": "number", "ot_daily_double": "number", "until": "text"}]'),
      ('client_settings', 'custom_taxes', '[{"name": "text", "pct": "number"}]'),
      ('client_settings', 'payment_terms', '[{"label": "text", "days": "number"}]')
    ) as known (held_in, name, shape)
      join pg_class on relname = known.held_in and relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
      join pg_attribute on attrelid = pg_class.oid and attname = known.name
  loop
    execute format('create or replace trigger %I before insert or update of %I on %s for each row when (new.%I @? %L)
      execute function wf.refuse_shape(%L, %L)', '0 shape of ' || place.name, place.name, place.held_in, place.name, place.fault, place.name, place.fault);
  end loop;
end $$;
