-- The private address that each person's mails name for replies, so that customers never see the real one.
-- Mail to it is passed on to the person's own inbox; `alter database … set wrenfold.alias_domain` names its domain.
create table if not exists wf.mail_aliases (
  person uuid primary key references private.profiles on delete cascade,
  alias text not null unique
);

-- The caller's alias, made at the first call and kept for good.
create or replace function my_alias() returns text
language plpgsql security definer set search_path = public as $$
declare
  domain text := coalesce(nullif(current_setting('wrenfold.alias_domain', true), ''), 'reply.wrenfold.example');
begin
  insert into wf.mail_aliases
  select p.id, left(replace(gen_random_uuid()::text, '-', ''), 12) || '@' || domain
  from profiles p where p.id = (select wf.person())
  on conflict do nothing;
  return (select alias from wf.mail_aliases where person = (select wf.person()));
end $$;
