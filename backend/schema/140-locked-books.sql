-- Nothing dated on or before a business's lock date is made, changed or deleted: what its reports said of those days stays so.
create or replace function wf.locked_until(business uuid, dated date) returns date language sql stable as $$
  select lock_date from client_settings where client_id = business and lock_date >= dated
$$;
create or replace function wf.require_open_books(business uuid, dated date) returns void language plpgsql stable as $$
declare
  locked constant date := wf.locked_until(business, dated);
begin
  if locked is not null then
    raise exception 'The books are locked up to %. Choose a later date, or ask the owner to lift the lock in Settings.',
      to_char(locked, 'Mon FMDD, YYYY');
  end if;
end $$;

-- A trigger that holds it, save for the fields that it names. Arguments: the fields of the business and of the date, then those that
-- stay open. What waits for approval counts nowhere yet.
create or replace function wf.keep_books_locked() returns trigger language plpgsql as $$
declare
  before jsonb := case when tg_op <> 'INSERT' and (to_jsonb(old) ->> 'approved')::boolean is distinct from false then to_jsonb(old) end;
  after jsonb := case when tg_op <> 'DELETE' and (to_jsonb(new) ->> 'approved')::boolean is distinct from false then to_jsonb(new) end;
begin
  if before is null or after is null or exists (
    select from jsonb_each(after) where value is distinct from before -> key and key <> all (tg_argv[2:]))
  then
    perform wf.require_open_books((coalesce(after, before) ->> tg_argv[0])::uuid,
      least((before ->> tg_argv[1])::date, (after ->> tg_argv[1])::date));
  end if;
  return coalesce(new, old);
end $$;
