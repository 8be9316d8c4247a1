-- The tables whose changes reach the pages live. A change goes to those who may read the row.
do $$
declare
  feed text;
begin
  foreach feed in array array['chat_messages', 'chat_members', 'notifications', 'affiliate_messages', 'estimates'] loop
    if not exists (select from pg_publication_tables
      where pubname = 'supabase_realtime' and schemaname = 'public' and tablename = feed)
    then
      execute format('alter publication supabase_realtime add table public.%I', feed);
    end if;
  end loop;
end $$;
