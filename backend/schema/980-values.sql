-- The database knows numbers and days that are none: "NaN", "Infinity". A single one, from whoever may add a row, would
-- spoil each sum and list it gets into, so no table takes them. Nor a number with thousands of digits: pages read it as
-- infinite, and a few hundred of them hold everybody up. Nor days that nobody means: with the farthest nothing can be worked out,
-- and a shift since the Middle Ages takes minutes to add up. What has happened lies closer than what people plan or look up.
create or replace function wf.refuse_value(kind text, given text) returns boolean language plpgsql as $$
begin
  raise exception 'The % % can''t be right. Correct it, then try again.', kind, left(given, 30) using errcode = '23514';
end $$;

-- Nor a name, or whatever else has a single line in a form, that nobody writes: three businesses with names of megabytes closed the lists
-- of all businesses. Nor do people write more into what the platform's own people read in lists. Notices put several texts together.
create or replace function wf.refuse_line() returns boolean language plpgsql as $$
begin
  raise exception 'A text in this is too long to be saved. Shorten it, then try again.' using errcode = '22001';
end $$;

-- Each release looks anew, for it may bring columns.
do $$
declare
  place record;
begin
  for place in
    select attrelid::regclass as held_in, string_agg(format(case atttypid
      when 'numeric'::regtype then 'case when abs(%1$I) >= 1e15 then wf.refuse_value(''number'', %1$I::text) end'
      when 'text'::regtype then 'case when octet_length(%1$I) > 5000 then wf.refuse_line() end'
      when 'date'::regtype then 'case when %1$I not between ''1000-01-01'' and ''2999-12-31'' then wf.refuse_value(''date'', %1$I::text) end'
      else 'case when %1$I not between ''1900-01-01'' and ''2200-01-01'' then wf.refuse_value(''date'', %1$I::date::text) end'
      end, attname), ' and ') as sound
    from pg_attribute join pg_class on pg_class.oid = attrelid
    where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
      and attnum > 0 and not attisdropped and atttypid in ('numeric'::regtype, 'date'::regtype, 'timestamptz'::regtype, 'text'::regtype)
      and (atttypid <> 'text'::regtype or relname in ('reviews', 'contractor_labour_signals', 'vertical_change_requests')
        or relname <> 'notifications' and attname ~ '(name|business|company|email|phone|mobile|number|title|subject|label|tagline|address|city|province|region|country|code|currency|trade|level|pack|mode|method|logo_url)$')
    group by attrelid
  loop
    execute format('alter table %s drop constraint if exists real_values, add constraint real_values check (%s) not valid',
      place.held_in, place.sound);
  end loop;
end $$;
