-- Lists that come from a page are as long as life needs, and no longer. Much of what is worked out compares each entry with all
-- the others, and everybody else waits meanwhile: a shift with 14,000 breaks took most of a minute.

create or replace function wf.entries(list jsonb) returns integer language sql immutable as $$
  select case jsonb_typeof(list) when 'array' then jsonb_array_length(list) else 0 end
$$;
create or replace function wf.entries(list text[]) returns integer language sql immutable as $$ select coalesce(cardinality(list), 0) $$;

-- `sentence` says what may have how many at most.
create or replace function wf.require_short(list jsonb, most integer, sentence text) returns void language plpgsql immutable as $$
begin
  if wf.entries(list) > most then raise exception '%', format(sentence, most) using errcode = '22023'; end if;
end $$;

create or replace function wf.refuse_length() returns trigger language plpgsql as $$
begin
  raise exception '%', tg_argv[0] using errcode = '22023';
end $$;

do $$
declare
  list record;
begin
  for list in
    select attrelid::regclass as held_in, attname as name, coalesce(most, 500) as most,
      format(coalesce(sentence, 'This has a list with more than %s entries. Divide it up.'), coalesce(most, 500)) as sentence
    from pg_attribute join pg_class on pg_class.oid = attrelid
      left join (values
        ('time_entries', 'breaks', 50, 'A shift can have at most %s breaks.'),
        ('invoices', 'line_items', 1000, 'An invoice can have at most %s lines. Divide it up.'),
        ('invoices', 'attachments', 50, 'An invoice can have at most %s attachments.'),
        ('recurring_invoices', 'line_items', 1000, 'An invoice can have at most %s lines. Divide it up.'),
        ('estimates', 'line_items', 1000, 'An estimate can have at most %s lines. Divide it up.'),
        ('estimates', 'options', 20, 'An estimate can have at most %s options.'),
        ('estimates', 'photos', 100, 'An estimate can have at most %s photos.'),
        ('work_orders', 'line_items', 500, 'A work order can have at most %s lines. Divide it up.'),
        ('work_orders', 'photos', 100, 'A work order can have at most %s photos.'),
        ('purchase_orders', 'items', 500, 'An order can have at most %s lines. Divide it up.'),
        ('change_orders', 'photos', 100, 'Extra work can have at most %s photos.'),
        ('site_logs', 'photos', 100, 'A day in the site log can have at most %s photos.'),
        ('marketplace_jobs', 'photos', 50, 'A job on the marketplace can have at most %s photos.'),
        ('worker_tasks', 'steps', 200, 'A task can have at most %s steps.'),
        ('service_visits', 'checklist', 200, 'A checklist can have at most %s entries.')
      ) as known (held_in, name, most, sentence) on known.held_in = relname and known.name = attname
    where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
      and attnum > 0 and not attisdropped and atttypid in ('jsonb'::regtype, 'text[]'::regtype)
  loop
    -- By its name it comes before all the others, which go through the lists.
    execute format('create or replace trigger %I before insert or update of %I on %s for each row when (wf.entries(new.%I) > %s)
      execute function wf.refuse_length(%L)', '0 length of ' || list.name, list.name, list.held_in, list.name, list.most, list.sentence);
  end loop;
end $$;

-- Nor is an answer: the server holds each in its memory.
create or replace function wf.refuse_size() returns text language plpgsql as $$
begin
  raise exception 'This is too much for one answer.' using errcode = 'WF413';
end $$;
