-- What the database knows about itself: the schema and release that it has, its rights, and the data folder it goes with.
create schema if not exists local;
create table if not exists local.facts (name text primary key, value text not null);

-- Data knows its release. An older one, which would take what it doesn't know for missing, fails here and changes nothing.
create or replace function local.refuse_older_release() returns trigger language plpgsql as $$
declare
  own bigint := coalesce(nullif(current_setting('wrenfold.release', true), ''), '0');
  known bigint := (select value from local.facts where name = 'release');
begin
  if new.name = 'schema' and own < known then
    raise exception 'This data was last used by a newer Wrenfold, of %. An older one would damage it.
Start that release again, or restore the backup from before the update.', to_char(to_timestamp(known), 'FMMonth FMDD, YYYY');
  end if;
  return new;
end $$;
create or replace trigger refuse_older_release before insert or update on local.facts
  for each row execute function local.refuse_older_release();
