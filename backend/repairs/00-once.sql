-- Where a release needs in another form what people have entered, a file after this one changes it, once in the life of a database:
--
--     select wf.once('01-what-it-repairs', $once$ update … $once$);
create table if not exists wf.repairs (name text primary key, done_at timestamptz not null default now());

create or replace function wf.once(repair text, work text) returns void language plpgsql as $$
begin
  insert into wf.repairs (name) values (repair) on conflict do nothing;
  if found then execute work; end if;
end $$;
revoke execute on function wf.once from public, anon, authenticated;
