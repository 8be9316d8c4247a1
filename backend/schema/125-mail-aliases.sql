-- The private address that each person's mails name for replies, so that customers never see the real one. Only where a domain
-- receives mail to it and passes it on to the person's own inbox: `alter database … set wrenfold.alias_domain` names that domain.
create table if not exists wf.mail_aliases (
  person uuid primary key references private.profiles on delete cascade,
  alias text not null unique
);

create or replace function wf.alias_domain() returns text language sql stable as $$
  select nullif(current_setting('wrenfold.alias_domain', true), '')
$$;

-- The caller's alias, made at the first call and kept for good; none without such a domain.
create or replace function my_alias() returns text
language plpgsql security definer set search_path = public as $$
declare
  domain constant text := wf.alias_domain();
begin
  if domain is null then return null; end if;
  insert into wf.mail_aliases
  select p.id, left(replace(gen_random_uuid()::text, '-', ''), 12) || '@' || domain
  from profiles p where p.id = (select wf.person())
  on conflict do nothing;
  return (select split_part(alias, '@', 1) || '@' || domain from wf.mail_aliases where person = (select wf.person()));
end $$;

-- Where customers answer the mails of a business that name no other address: its contact address, or that of its owner.
create or replace function wf.reply_address(business uuid) returns text
language sql stable security definer set search_path = public as $$
  select coalesce(
    (select nullif(trim(contact_email), '') from client_settings where client_id = business),
    (select email from auth.users where email_confirmed_at is not null and id = wf.owner_of(business)))
$$;
revoke execute on function wf.reply_address from public, anon, authenticated;
