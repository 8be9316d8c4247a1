-- The database knows numbers and days that are none: "NaN", "Infinity". A single one, from whoever may add a row, would
-- spoil each sum and list it gets into, so no table takes them. Nor a number with thousands of digits: pages read it as
-- infinite, and a few hundred of them hold everybody up. Each release looks anew, for it may bring columns.
do $$
declare
  place record;
begin
  for place in
    select attrelid::regclass as held_in, string_agg(format(case atttypid
      when 'numeric'::regtype then 'abs(%I) < 1e15' else 'isfinite(%I)' end, attname), ' and ') as sound
    from pg_attribute join pg_class on pg_class.oid = attrelid
    where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
      and attnum > 0 and not attisdropped and atttypid in ('numeric'::regtype, 'date'::regtype, 'timestamptz'::regtype)
    group by attrelid
  loop
    execute format('alter table %s drop constraint if exists real_values, add constraint real_values check (%s) not valid',
      place.held_in, place.sound);
  end loop;
end $$;
