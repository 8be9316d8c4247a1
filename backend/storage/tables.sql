-- Every upload gets a file of its own on the disk, named by its version. Replacing a file or deleting its row,
-- by whatever way, leaves the old version here until the server has removed it.

alter table storage.objects add column if not exists version text;

create table if not exists local.dropped_files (version text primary key);

create or replace function local.drop_file() returns trigger
language plpgsql security definer set search_path = local as $$
begin
  if old.version is not null then insert into dropped_files values (old.version) on conflict do nothing; end if;
  return null;
end $$;

create or replace trigger drop_replaced_file after update of version on storage.objects
  for each row when (old.version is distinct from new.version) execute function local.drop_file();
create or replace trigger drop_deleted_file after delete on storage.objects
  for each row execute function local.drop_file();
