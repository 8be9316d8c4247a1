-- Live feeds. The tables of the publication tell of each change; who hears it is decided when it is delivered.

-- The message holds the row with long values cut, since a notice carries 8,000 bytes at most.
create or replace function local.tell_change() returns trigger language plpgsql as $$
declare
  full_row jsonb;
  short_row jsonb;
  notice jsonb;
begin
  if tg_op = 'DELETE' then full_row := to_jsonb(old); else full_row := to_jsonb(new); end if;
  select jsonb_object_agg(key, case
    when length(value::text) <= 200 then value
    when jsonb_typeof(value) = 'string' then to_jsonb(left(value #>> '{}', 100)) end)
  into short_row from jsonb_each(full_row);
  notice := jsonb_build_object('table', tg_table_name, 'type', tg_op, 'at', clock_timestamp(), 'size', length(full_row::text),
    'key', (select jsonb_object_agg(name, full_row -> name) from unnest(tg_argv) as name));
  if octet_length((notice || jsonb_build_object('row', short_row))::text) < 7900 then
    notice := notice || jsonb_build_object('row', short_row);
  end if;
  perform pg_notify('changes', notice::text);
  return null;
end $$;

-- The tables are published by the schema, which comes after this file: called at every start.
create or replace function local.follow_publication() returns void language plpgsql as $$
declare
  feed record;
begin
  for feed in
    select tablename, string_agg(quote_literal(attname), ', ') as key
    from pg_publication_tables
    join pg_index on indrelid = format('public.%I', tablename)::regclass and indisprimary
    join pg_attribute on attrelid = indrelid and attnum = any (indkey)
    where pubname = 'supabase_realtime' and schemaname = 'public'
    group by tablename
  loop
    execute format('create or replace trigger tell_change after insert or update or delete on public.%I
      for each row execute function local.tell_change(%s)', feed.tablename, feed.key);
  end loop;
end $$;

-- Rows that changed, as they are now, and who of the callers may read each. Every caller is asked once for all of them. Deleted rows
-- are put back for the question.
create or replace function local.who_reads(source text, changes jsonb, callers jsonb)
returns table (place integer, current jsonb, readers integer[])
language plpgsql as $$
declare
  keys jsonb := jsonb_path_query_array(changes, '$[*].key');
  found text := format('from jsonb_populate_recordset(null::public.%1$I, $1) with ordinality k join public.%1$I t on %2$s', source,
    (select string_agg(format('t.%1$I = k.%1$I', name), ' and ') from jsonb_object_keys(changes -> 0 -> 'key') name));
  rows jsonb;
  caller record;
  visible jsonb;
  seen jsonb := '{}';
  gone jsonb;
begin
  begin
    for gone in select change -> 'gone' from jsonb_array_elements(changes) change where change -> 'gone' <> 'null' loop
      begin
        execute format('insert into public.%1$I select * from jsonb_populate_record(null::public.%1$I, $1)', source) using gone;
      exception when others then null; -- what the deleted row hung on is gone as well
      end;
    end loop;
    execute 'select jsonb_object_agg(k.ordinality, to_jsonb(t)) ' || found into rows using keys;
    for caller in select * from jsonb_to_recordset(callers) as c (id integer, role text, claims jsonb) loop
      begin
        perform set_config('request.jwt.claims', caller.claims::text, true);
        perform set_config('role', caller.role, true);
        execute 'select jsonb_agg(k.ordinality) ' || found into visible using keys;
        perform set_config('role', 'none', true);
        seen := seen || jsonb_build_object(caller.id, visible);
      exception when insufficient_privilege then null;
      end;
    end loop;
    raise exception using errcode = 'ZZ000';
  exception when sqlstate 'ZZ000' then null;
  end;
  return query select at, rows -> at::text, array(select key::integer from jsonb_each(seen) where value @> to_jsonb(at))
    from generate_series(1, jsonb_array_length(changes)) at;
end $$;
