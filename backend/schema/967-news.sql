-- Of its records a business's people hear that some have changed, and in which table: once a transaction. Their pages read
-- again what is on the screen (backend/realtime/news.ts). The argument says whose a row is.
create or replace function wf.tell_news() returns trigger language plpgsql as $$
declare
  business uuid;
begin
  for business in execute format('select distinct %s from changed limit 100', tg_argv[0]) loop
    if business is not null then perform pg_notify('news', format('%s %s', business, tg_table_name)); end if;
  end loop;
  return null;
end $$;

do $$
declare
  place record;
  step text[];
begin
  for place in
    select c.oid::regclass as held_in, case relname
        when 'profiles' then 'coalesce(employer, id)'
        when 'delivery_items' then '(select employer from deliveries where id = delivery_id)'
        else quote_ident(wf.business_column(c.oid)) end as business
    from pg_class c
    where relkind = 'r' and relnamespace in ('public'::regnamespace, 'private'::regnamespace)
      and (wf.business_column(c.oid) is not null or relname = 'delivery_items')
      -- what only tells of other records, or of what no page of the business shows
      and relname <> all ('{admin_audit, tenant_activity_log, billed_items, former_names, scan_log, marketplace_outbox, contractor_labour_signals,
        growth_excluded_tenants, cohort_targets, chat_channels}')
  loop
    foreach step slice 1 in array '{{insert, new}, {update, new}, {delete, old}}'::text[] loop
      execute format('create or replace trigger %I after %s on %s referencing %s table as changed for each statement execute function wf.tell_news(%L)',
        'news of ' || step[1], step[1], place.held_in, step[2], place.business);
    end loop;
  end loop;
end $$;

-- Whoever gets other rights in a business has pages open that were made for the old ones.
create or replace function wf.tell_rights() returns trigger language plpgsql as $$
begin
  perform pg_notify('news', format('%s rights %s', new.employer, new.id));
  return null;
end $$;
