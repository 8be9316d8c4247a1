-- Whom work is for. Its records name the customer's own record and follow its name, so that whoever is renamed stays the same
-- customer. What was sent to somebody keeps the name that it was sent to.

-- Whoever writes a name alone, as the crew and older pages do, means the customer of the job, or else the only one of that name. What was
-- written earlier may have meant somebody whose record was deleted since, and so may a claim under an older warranty.
create or replace function wf.know_customer() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'UPDATE' and new.customer_id = old.customer_id and new.customer_name is distinct from old.customer_name then
    new.customer_id := null;
  end if;
  if new.customer_id is null and (tg_op = 'INSERT' or old.customer_id is not null or new.customer_name is distinct from old.customer_name) then
    new.customer_id := coalesce((select c.id from private.jobs j join customers c on c.id = j.customer_id
        where j.id = (to_jsonb(new) ->> 'job_id')::uuid and wf.as_sought(c.name) = wf.as_sought(new.customer_name)),
      wf.customer_meant(new.employer, new.customer_name, coalesce((select w.created_at from warranties w
        where w.id = (to_jsonb(new) ->> 'warranty_id')::uuid and wf.as_sought(w.customer_name) = wf.as_sought(new.customer_name)), now())));
  end if;
  new.customer_name := coalesce((select name from customers where id = new.customer_id and owner = new.employer), new.customer_name);
  return new;
end $$;

-- What is begun for a customer goes by their name of today, also when it is copied or planned from something older.
create or replace function wf.name_customer() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.customer_name := coalesce((select name from customers where id = new.customer_id and owner = (to_jsonb(new) ->> tg_argv[0])::uuid),
    new.customer_name);
  return new;
end $$;

create or replace function wf.follow_customer_name() returns trigger language plpgsql security definer set search_path = public as $$
declare
  -- It may be written into thousands of records.
  renamed constant text := left(new.name, 500);
begin
  update private.jobs set customer_name = renamed where customer_id = new.id;
  update private.service_schedules set customer_name = renamed where customer_id = new.id;
  -- A task for a visit is called after the customer, unless somebody has called it something else.
  update worker_tasks t set title = wf.visit_task(s) from private.service_schedules s
  where s.customer_id = new.id and t.schedule_id = s.id and t.status <> 'done'
    and t.title = left(wf.visit_task(s), -length(renamed)) || left(old.name, 500);
  update warranties set customer_name = renamed where customer_id = new.id;
  update callbacks set customer_name = renamed where customer_id = new.id;
  update work_orders set customer_name = renamed where customer_id = new.id;
  update recurring_invoices set customer_name = renamed where customer_id = new.id;
  update expenses e set customer_name = renamed
  where customer_id = new.id and not exists (select from billed_items b where b.kind = 'expense' and b.record = e.id and b.stands);
  update estimates set customer_name = renamed where customer_id = new.id and status = 'draft';
  update invoices set customer_name = renamed where customer_id = new.id and status = 'draft';
  return null;
end $$;

-- Forms fill in the address that the customer's record has. Another one, which somebody typed, stays.
create or replace function wf.follow_customer_email() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update estimates set customer_email = new.email where customer_id = new.id and lower(customer_email) = lower(trim(old.email));
  update invoices set customer_email = new.email where customer_id = new.id and lower(customer_email) = lower(trim(old.email));
  update private.jobs set weekly_update_email = new.email where customer_id = new.id and lower(weekly_update_email) = lower(trim(old.email));
  return null;
end $$;

-- Whoever was put on file by a paper has the address that it names, also once it is corrected there, as long as nothing else of theirs names the
-- old one: then the other may hold for this paper alone. What anybody has said in their record since stays, and no other paper changes it.
create or replace function wf.give_email() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update private.customers c set email = new.customer_email, email_from = concat_ws(' ', new.id, new.customer_email)
  where id = new.customer_id and email_from = concat_ws(' ', new.id, email) and email is distinct from new.customer_email and not exists (
    select from invoices where customer_id = c.id and id <> new.id and lower(customer_email) = lower(c.email)
    union all select from estimates where customer_id = c.id and id <> new.id and lower(customer_email) = lower(c.email)
    union all select from private.jobs where customer_id = c.id and lower(weekly_update_email) = lower(c.email));
  return null;
end $$;
revoke execute on function wf.know_customer, wf.name_customer, wf.follow_customer_name, wf.follow_customer_email, wf.give_email from public, anon, authenticated;
