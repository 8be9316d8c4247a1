-- A document that went to the wrong customer is none of theirs once it names another: their link ends, and the other gets one of their own.

create or replace function wf.new_link(before text) returns text language sql volatile as $$
  select case when before is not null then replace(gen_random_uuid()::text, '-', '') end
$$;

-- The list of shared documents goes on to say who had it. A receipt has no other link. Nobody goes on to pay what isn't theirs.
create or replace function wf.end_links() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update document_shares set share_token = null where doc_id = old.id;
  update card_checkouts set is_strangers = true where invoice_id = old.id and payment_id is null;
  return null;
end $$;

create or replace function wf.follow_invoiced_customer() returns trigger language plpgsql as $$
begin
  new.share_token := wf.new_link(old.share_token);
  new.sent_at := null;
  new.reminded_at := null;
  return new;
end $$;

-- Invoices of nobody on file turn out to be a customer's. They were theirs all along: only who is known by their record may get another
-- name and keep the link. Whoever asks again after a lost answer gets the same one.
create or replace function link_invoices(p_customer uuid, p_invoices uuid[]) returns uuid[] language sql as $$
  update invoices i set customer_id = c.id from customers c
  where c.id = p_customer and i.owner = c.owner and i.customer_id is null and i.id = any (p_invoices);
  with named as (
    update invoices i set customer_name = c.name from customers c where c.id = p_customer and i.customer_id = c.id and i.id = any (p_invoices)
    returning i.id)
  select coalesce(array_agg(id), '{}') from named
$$;

-- The receipt of an invoice is whose the invoice is. It keeps the name that it was written to while they are the same person.
create or replace function wf.hand_over_receipt() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update sales_receipts set customer_id = new.customer_id, customer_name = new.customer_name where source_invoice_id = new.id;
  return null;
end $$;
revoke execute on function wf.hand_over_receipt from public, anon, authenticated;

-- What one customer answered is no answer of another.
create or replace function wf.follow_quoted_customer() returns trigger language plpgsql as $$
begin
  new.share_token := wf.new_link(old.share_token);
  new.sent_at := null;
  new.response := null;
  new.response_name := null;
  new.response_signature := null;
  new.responded_at := null;
  new.response_amount := null;
  new.response_read := null;
  new.working_option := coalesce(new.chosen_option, new.working_option);
  new.chosen_option := null;
  if new.status <> 'invoiced' then new.status := 'draft'; end if;
  return new;
end $$;

-- Whoever had the links of a project could follow it, and sign for its extra work. Nor do they get its weekly updates any more.
create or replace function wf.follow_served_customer() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.progress_token := wf.new_link(old.progress_token);
  if new.weekly_update_email = old.weekly_update_email then new.weekly_update_email := null; end if;
  update private.change_orders set share_token = null where job_id = old.id and share_token is not null;
  return new;
end $$;

-- A customer reads a page behind one of their links in this language.
create or replace function page_read_in(tok text, p_language text) returns void
language sql security definer set search_path = public as $$
  update customers set language = p_language
  where p_language = any ('{en,es,fr,de,hi,zh,ru}') and language is distinct from p_language and id in (
    select customer_id from invoices where share_token = tok
    union all select customer_id from estimates where share_token = tok
    union all select customer_id from jobs where progress_token = tok
    union all select id from customers where portal_token = tok)
$$;
