-- Work that customers ask for over a business's public link: a task without anybody to do it, until the office or a crew
-- lead gives it out. The request's own token shows its customer how far it is.

-- Answers that token; sent again after a lost answer, it is the same one. What it refuses is shown to the customer as it stands.
create or replace function submit_service_request(tok text, p jsonb) returns text
language plpgsql security definer set search_path = public as $$
declare
  business client_settings;
  asked worker_tasks;
  known worker_tasks;
begin
  select * into business from client_settings where intake_token = tok;
  if not found then
    raise exception 'This request form is no longer open. Please contact the business directly.';
  end if;
  asked.client_name := left(trim(p ->> 'name'), 200);
  asked.client_email := left(trim(p ->> 'email'), 254);
  asked.client_notes := left(trim(p ->> 'notes'), 5000);
  if '' = any (array[coalesce(asked.client_name, ''), coalesce(asked.client_email, ''), coalesce(asked.client_notes, '')]) then
    raise exception 'Please fill in your name, email, and what needs attention.';
  end if;
  asked.title := coalesce(nullif(left(trim(p ->> 'title'), 60), ''), left(asked.client_notes, 60));
  asked.location := nullif(left(trim(p ->> 'location'), 300), '');
  asked.priority := case p ->> 'priority' when 'urgent' then 'critical' when 'low' then 'low' else 'medium' end;
  asked.photo_before := nullif(p ->> 'photo', '');
  if length(asked.photo_before) > 2000000 or asked.photo_before !~ '^data:image/jpeg;base64,[A-Za-z0-9+/]+=*$' then
    raise exception 'This photo can’t be used. Choose another one, or send your request without it.';
  end if;

  -- one at a time a business, so that two clicks make one request
  perform pg_advisory_xact_lock(hashtextextended('requests ' || business.client_id, 0));
  select * into known from worker_tasks
  where employer = business.client_id and origin = 'client' and created_at > now() - interval '1 hour'
    and lower(client_email) = lower(asked.client_email) and (client_name, client_notes, location, priority) is not distinct from
      (asked.client_name, asked.client_notes, asked.location, asked.priority);
  if found then
    update worker_tasks set photo_before = coalesce(asked.photo_before, photo_before) where id = known.id and status = 'triage';
    return known.request_token;
  end if;
  if (select count(*) >= 1000 or count(*) filter (where lower(client_email) = lower(asked.client_email)) >= 10 from worker_tasks
    where employer = business.client_id and origin = 'client' and created_at > now() - interval '1 hour')
  then
    raise exception 'Too many requests have come in within the last hour. Please try again later%.',
      coalesce(', or call ' || nullif(business.contact_phone, ''), '');
  end if;
  insert into worker_tasks (employer, origin, status, title, priority, location, client_name, client_email, client_notes, photo_before,
    request_token)
  values (business.client_id, 'client', 'triage', asked.title, asked.priority, asked.location, asked.client_name, asked.client_email,
    asked.client_notes, asked.photo_before, replace(gen_random_uuid()::text, '-', ''))
  returning * into known;
  perform wf.tell_office(business.client_id, case asked.priority when 'critical' then 'Urgent request: ' else 'New service request: ' end || asked.title,
    concat_ws(' · ', asked.client_name, asked.location, left(asked.client_notes, 200)), 'view-team-tasks');
  return known.request_token;
end $$;

-- Whether work is finished for its customer, too. An apprentice's waits for a signature; what the office or a crew lead calls done is.
create or replace function wf.is_signed_off(task worker_tasks) returns boolean language sql immutable as $$
  select task.status = 'done' and (task.reviewed_at is not null or coalesce(task.completed_signed, (task.done_by = task.worker) is not true))
$$;

-- How far a request is. Nobody's name, note or price goes out with it.
create or replace function service_request_status(req text) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('business_name', wf.company(employer) -> 'business_name', 'title', title, 'location', location,
    'stage', case when status = 'triage' then 'Received' when wf.is_signed_off(t) then 'Completed' else 'In progress' end,
    'completed_at', case when wf.is_signed_off(t) then coalesce(completed_at, done_at) end,
    -- what lies in the store opens for the business's own people only
    'photo_after', case when wf.is_signed_off(t) and photo_after ~ '^(data:image/|https?://)' then photo_after end)
  from worker_tasks t where request_token = req
$$;
