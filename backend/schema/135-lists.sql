-- Lists of which a page reads a portion at a time, so that a business with a hundred thousand records opens as fast as a new one.

-- The pattern of texts that hold what somebody searches for, as it stands. It is tried at each place of a text: a long one in a long
-- note would keep everybody waiting for minutes, and nothing could stop it.
create or replace function wf.holding(search text) returns text language plpgsql immutable as $$
begin
  if length(search) > 200 then raise exception 'A search can have 200 characters at most.' using errcode = '22023'; end if;
  return '%' || regexp_replace(regexp_replace(trim(search), '[\s\u00a0\u202f]+', ' ', 'g'), '([\\%_])', '\\\1', 'g') || '%';
end $$;

-- What it looks through: the beginning of each text.
create or replace function wf.words(a text, b text default null, c text default null, d text default null, e text default null,
  f text default null, g text default null, h text default null, i text default null) returns text language sql stable as $$
  select concat_ws(' ', left(a, 5000), left(b, 5000), left(c, 5000), left(d, 5000), left(e, 5000), left(f, 5000), left(g, 5000),
    left(h, 5000), left(i, 5000))
$$;

-- A portion of a list, with the caller's own rights. The list is a query of ours, `source`, in which $1 is the business and $2 the
-- day on the device that shows it. Beside what its rows show it has `words`, by which a search finds them, and `state`, by which
-- they are narrowed. `sorts` are the columns that people may sort by, the first unless they do, where the latest lead. `rest`
-- orders what these leave equal; it is never empty, and ends with the id. What `asked` may hold, src/core/lists/portions.ts says.
create or replace function wf.portion(source text, sorts text[], rest text[], business uuid, today date, asked jsonb)
returns jsonb language plpgsql stable as $$
declare
  sort text := coalesce((select s from unnest(sorts) s where s = asked ->> 'sort'), sorts[1]);
  way text := case when (asked ->> 'up')::boolean then 'asc' else 'desc' end;
  most int := least((asked ->> 'most')::int, 1000);
  wanted text := wf.holding(asked ->> 'search');
  states text[] := array(select jsonb_array_elements_text(nullif(asked -> 'states', 'null')));
  last text[] := array(select jsonb_array_elements_text(nullif(asked -> 'after', 'null')));
  beyond text := 'true';
  found jsonb;
  counts jsonb;
begin
  -- What follows a row, wherever it stands by now. Rows without a value come after all others, or before them on the way down.
  if last <> '{}' then
    beyond := format('(%s) %s (%s)', (select string_agg(quote_ident(name), ', ') from unnest(rest) name),
      case way when 'asc' then '>' else '<' end, (select string_agg(quote_literal(value), ', ') from unnest(last[2:]) value));
    beyond := case
      when last[1] is null and way = 'asc' then format('%I is null and %s', sort, beyond)
      when last[1] is null then format('(%I is not null or %s)', sort, beyond)
      when way = 'asc' then format('(%1$I > %2$L or %1$I = %2$L and %3$s or %1$I is null)', sort, last[1], beyond)
      else format('%1$I <= %2$L and (%1$I < %2$L or %3$s)', sort, last[1], beyond) end;
  end if;
  execute format($query$
    select coalesce(jsonb_agg(to_jsonb(listed) - 'words'), '[]') from (
      select * from (%s) each
      where ($3 is null or id = $3) and ($4 is null or words ilike $4) and ($5 = '{}' or state = any ($5)) and %s
      order by %s limit $6) listed
    $query$, source, beyond, (select string_agg(format('%I %s', name, way), ', ') from unnest(sort || rest) name))
  using business, today, (asked ->> 'id')::uuid, wanted, states, most into found;
  if (asked ->> 'counted')::boolean then
    execute format('select jsonb_object_agg(state, count) from (
      select state, count(*) from (%s) each where state is not null group by state) counted', source)
    using business, today into counts;
  end if;
  return jsonb_build_object('rows', found, 'counts', counts, 'next', case when jsonb_array_length(found) = most then (
    select jsonb_agg(found -> -1 ->> name order by place) from unnest(sort || rest) with ordinality as o (name, place)) end);
end $$;

-- How a search finds an amount and a day, as people write them: 1250.00, 1,250.00, 1.250,00, 1 250,00, Dec 21, 2026, 21 Dec 2026,
-- 2026-12-21.
create or replace function wf.words(amount numeric) returns text language sql stable as $$
  select concat_ws(' ', plain, grouped, translate(plain, '.', ','), translate(grouped, ',.', '.,'), translate(grouped, ',.', ' ,'))
  from (select to_char(amount, 'FM999999999990.00') as plain, to_char(amount, 'FM999,999,999,990.00') as grouped) written
$$;
create or replace function wf.words(day date) returns text language sql stable as $$
  select to_char(day, 'YYYY-MM-DD FMDD Mon YYYY Mon FMDD, YYYY')
$$;
