-- Every upload gets a file of its own on the disk, named by its version. Replacing a file or deleting its row,
-- by whatever way, leaves the old version here until the server has removed it.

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

-- Files have an allowance for each business: half a gigabyte at first, three once it is trusted, and two more with each week that it
-- has been here. That is more than a builder photographs. Without it a free account filled the disk for everybody within minutes, and
-- so would many of them: those that are new have two gigabytes a day together where they come from one place.
create or replace function local.keep_allowance() returns trigger
language plpgsql security definer set search_path = local, public as $$
declare
  size constant bigint := coalesce((new.metadata ->> 'size')::bigint, 0);
  newcomers text;
  trust float;
  allowed numeric;
  used bigint;
begin
  new.business := coalesce(wf.employer_of(coalesce(new.owner::text, (storage.foldername(new.name))[1])), new.owner);
  if new.business is null then return new; end if;
  perform pg_advisory_xact_lock(hashtextextended('files ' || new.business, 0));
  trust := wf.trust(new.business);
  allowed := round((0.5 + 2.5 * trust)::numeric, 1)
    + coalesce((select extract(days from now() - created_at)::int / 7 * 2 from private.profiles where id = new.business), 0);
  select sum((metadata ->> 'size')::bigint) into used from storage.objects
  where business = new.business and (bucket_id, name) <> (new.bucket_id, new.name);
  if coalesce(used, 0) + size > allowed * 1024 ^ 3 then
    raise exception 'Your business has used its % GB for files. %', trim_scale(allowed), case when trust < 1
      then 'It gets more with each hour and each paid invoice: add the rest later, or delete some that you no longer need.'
      else 'Delete some that you no longer need, then try again.' end using errcode = '53400';
  end if;
  newcomers := case when trust < 1 then wf.place() end;
  if newcomers is not null then
    if wf.used(newcomers, 'bytes') + size > 2 * 1024 ^ 3 then
      raise exception 'New businesses have stored a lot of files from where you are. Add this one tomorrow.' using errcode = '53400';
    end if;
    perform wf.note_used(array[newcomers], 'bytes', size);
  end if;
  return new;
end $$;
create or replace trigger keep_allowance before insert or update of metadata on storage.objects
  for each row execute function local.keep_allowance();
