-- Whoever reads a row reaches what it names: a person's name, a job, a paper. So callers name only what belongs to the
-- business that the row belongs to, also where a procedure writes what they gave it. Every table is covered by itself, by
-- its foreign keys and the names of its columns.

-- The column that says whose the rows of a table are.
create or replace function wf.business_column(held_in regclass) returns name language sql stable as $$
  select attname from unnest('{owner, employer, employer_id, client_id, tenant_id}'::name[]) with ordinality known (name, rank)
  join pg_attribute on attrelid = held_in and attname = name and atttypid = 'uuid'::regtype
  order by rank limit 1
$$;

-- Its people, the agents who keep its books, and the platform's, who help out.
create or replace function wf.known_to(person uuid, business uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select person = auth.uid() or wf.works_for(person, business)
    or exists (select from agency_relationships r where r.client_id = known_to.business and (r.bookkeeper_id = known_to.person
      or exists (select from agency_staff s where s.agency_user_id = r.bookkeeper_id and s.user_id = known_to.person)))
    or exists (select from private.profiles where id = known_to.person and wf.runs_platform(role))
$$;

-- A trigger for one column that takes an id: the column, the table that it names a row of, and the columns that say whose
-- the rows of both are.
create or replace function wf.within_business() returns trigger language plpgsql security definer set search_path = public as $$
declare
  named uuid;
  business uuid;
  kept boolean := false;
  foreign_row boolean;
begin
  execute format('select ($1).%I, ($1).%I', tg_argv[0], tg_argv[2]) into named, business using new;
  if tg_table_name = 'profiles' then business := coalesce(business, new.id); end if;
  -- Somebody may have left the business meanwhile.
  if tg_op = 'UPDATE' then
    execute format('select ($1).%1$I = ($2).%1$I and ($1).%2$I is not distinct from ($2).%2$I', tg_argv[0], tg_argv[2])
    into kept using new, old;
  end if;
  if kept then return null; end if;
  if tg_argv[1] = 'private.profiles' then
    if wf.known_to(named, business) then return null; end if;
    raise exception 'This person doesn''t work for the business.' using errcode = '42501';
  end if;
  execute format('select exists (select from %s where id = $1 and %I is distinct from $2 and %2$I is not null)', tg_argv[1], tg_argv[3])
  into foreign_row using named, business;
  if foreign_row then
    raise exception 'The field "%" names something of another business.', tg_argv[0] using errcode = '42501';
  end if;
  return null;
end $$;

create or replace function wf.file_exists(path text) returns boolean language sql stable security definer set search_path = public as $$
  select exists (select from storage.objects where name = path)
$$;

-- A trigger for one column that takes the path of a stored file: nobody opens a file that they can't read already, which
-- the row itself may allow once it is there.
create or replace function wf.readable_file() returns trigger language plpgsql as $$
declare
  path text;
  kept boolean := false;
begin
  execute format('select ($1).%I', tg_argv[0]) into path using new;
  if tg_op = 'UPDATE' then execute format('select ($1).%1$I = ($2).%1$I', tg_argv[0]) into kept using new, old; end if;
  if not kept and wf.file_exists(path) and not exists (select from storage.objects where name = path) then
    raise exception 'You don''t have the right to attach this file.' using errcode = '42501';
  end if;
  return new;
end $$;

-- What a column names without a foreign key, by its name. Those that end in `_by` name people.
create or replace function wf.named_by(column_name name) returns regclass language sql stable as $$
  select case
    when column_name like '%\_by' then 'private.profiles'::regclass
    else (select held_in::regclass from (values
      ('trade_service_id', 'public.trade_services'), ('material_id', 'private.materials'), ('worked_as', 'private.profiles'), ('task_id', 'public.worker_tasks'),
      ('purchase_order_id', 'public.purchase_orders'), ('source_invoice_id', 'public.invoices'),
      ('source_connection_id', 'public.marketplace_connections'), ('source_estimate_id', 'wf.known_estimates')
    ) known (name, held_in) where name = column_name) end
$$;

do $$
declare
  place record;
begin
  for place in
    select c.oid::regclass as held_in, attname as name, wf.business_column(c.oid) as business, format_type(atttypid, null) as type,
      -- A foreign key that includes the business sees to it alone.
      case when not exists (select from pg_constraint where conrelid = c.oid and contype = 'f' and attnum = any (conkey) and cardinality(conkey) > 1)
        then coalesce((select confrelid::regclass from pg_constraint where conrelid = c.oid and contype = 'f' and conkey = array[attnum]), wf.named_by(attname))
      end as names
    from pg_class c join pg_attribute on attrelid = c.oid and attnum > 0 and not attisdropped
    where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
  loop
    if place.type = 'text' and place.name like '%\_path' then
      execute format('create or replace trigger %I before insert or update of %I on %s for each row
        when (new.%2$I is not null and current_user in (''anon'', ''authenticated'')) execute function wf.readable_file(%2$L)',
        'readable_' || place.name, place.name, place.held_in);
    elsif place.type = 'uuid' and place.name <> place.business
      and (place.names = 'private.profiles'::regclass or wf.business_column(place.names) is not null)
    then
      execute format('create or replace trigger %I after insert or update of %I, %I on %s for each row
        when (new.%2$I is not null and auth.role() in (''anon'', ''authenticated'')) execute function wf.within_business(%2$L, %5$L, %3$L, %6$L)',
        'own_' || place.name, place.name, place.business, place.held_in,
        (select relnamespace::regnamespace || '.' || relname from pg_class where oid = place.names), wf.business_column(place.names));
    end if;
  end loop;
end $$;

-- Whoever isn't signed in writes a few lines at most, wherever that is allowed: long rows would fill the disk.
create or replace function wf.refuse_long() returns trigger language plpgsql as $$
begin
  raise exception 'This is too long to send. Please shorten your text.' using errcode = '22001';
end $$;
do $$
declare
  place regclass;
begin
  for place in
    select oid from pg_class where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
      and has_any_column_privilege('anon', oid, 'insert, update')
  loop
    execute format('create or replace trigger "0 few lines" before insert or update on %s for each row
      when (current_user = ''anon'' and octet_length(new::text) > 20000) execute function wf.refuse_long()', place);
  end loop;
end $$;

-- The planner goes by a sample of each table. Where one business has nearly all of the rows, it would expect as many of any other, and read
-- the whole table for a few. So it expects a thousand of each, from the next `analyze` on.
do $$
declare
  place record;
begin
  for place in
    select c.oid::regclass as held_in, wf.business_column(c.oid) as business
    from pg_class c where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
  loop
    if place.business is not null then
      execute format('alter table %s alter %I set (n_distinct = -0.001)', place.held_in, place.business);
    end if;
  end loop;
end $$;
