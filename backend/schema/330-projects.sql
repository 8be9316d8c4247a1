-- Projects from contract to closeout. What a contract is worth, what was drawn of it and what a customer agreed to change in one
-- step each, which starts from what is stored at that moment.

-- Extra work on a visit makes a project of it: that is where the office prices it and sees it through.
create or replace function wf.be_project() returns trigger language plpgsql security definer set search_path = public as $$
begin
  update private.jobs set status = 'Active' where id = new.job_id and not wf.is_project(visit_no, status);
  return null;
end $$;
revoke execute on function wf.be_project from public, anon, authenticated;

-- What was signed, approved or billed stands: neither its price nor the decision changes any more.
create or replace function wf.keep_agreement() returns trigger language plpgsql security definer set search_path = public as $$
declare
  billed constant numeric := told.billed_amount(old);
  is_billed constant boolean := billed > 0;
begin
  -- Somebody says so, without an invoice of ours.
  if new.status = 'invoiced' then
    insert into billed_items (owner, kind, record, amount)
    select new.employer, 'change_order', new.id, new.amount - billed where new.amount > billed;
    new.status := old.status;
  end if;
  if new.amount is distinct from old.amount then
    if old.signer_name is not null or old.status = 'approved' or is_billed then
      raise exception 'This change order is agreed, so its price stands. Raise another one for the difference.';
    end if;
  end if;
  if new.status <> old.status then
    if old.status = 'approved' or is_billed and new.status = 'rejected' then
      raise exception 'This change order is % already. Reload the page to see it.', case when is_billed then 'billed' else old.status end;
    end if;
    if new.status in ('approved', 'rejected') then new.decided_at := now(); end if;
    if new.status = 'approved' then new.work_stalled := false; end if;
    if new.status = 'rejected' then new.share_token := null; end if;
  end if;
  return new;
end $$;

create or replace function wf.keep_extra() returns trigger language plpgsql security definer set search_path = public as $$
begin
  insert into wf.deleted_extras (id, job_id, title, amount, created_at)
  values (old.id, old.job_id, old.title, coalesce(old.amount, 0), old.created_at);
  return null;
end $$;
revoke execute on function wf.keep_extra from public, anon, authenticated;

-- Bills what is done of a contract and not drawn yet, as a draft invoice. `p_invoice` is the page's own id of it: sent again after a lost
-- answer, it is drawn once.
create or replace function draw_progress(p_job uuid, p_invoice uuid, p_issued_on date, p_customer_name text, p_customer uuid, p_shown numeric default null)
returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  project private.jobs;
  drawn invoices;
begin
  perform wf.hold(array[p_job]);
  select * into project from private.jobs where id = p_job;
  if project.id is null then raise exception 'This project no longer exists. Reload the page.'; end if;
  perform wf.require(project.employer, 'money');
  select * into drawn from invoices where id = p_invoice and owner = project.employer;
  if drawn.id is null then
    if (select to_draw from wf.contracts(array[p_job])) = 0 then
      raise exception 'Nothing new to bill — raise the progress %% or contract value first.';
    end if;
    perform wf.require_shown(p_shown, (select to_draw from wf.contracts(array[p_job])), project.employer);
    drawn := wf.bill_job(jsonb_populate_record(null::invoices, jsonb_build_object('id', p_invoice, 'owner', project.employer,
      -- two customers may have one name
      'customer_id', coalesce(case when project.customer_name = trim(p_customer_name) then project.customer_id end, p_customer),
      'customer_name', p_customer_name, 'job_id', p_job, 'issued_on', p_issued_on, 'subject', 'Progress draw — ' || project.name,
      'customer_notes', 'Progress billing — percentage of completion.')), project, 'draw',
      format('Progress draw — %s — Phase %s (%s%% complete)', project.name, coalesce(project.phase, 1), coalesce(project.progress, 0)));
  end if;
  return jsonb_build_object('number', drawn.number, 'amount', drawn.sub_total);
end $$;

-- What a customer sees and does from the links of a project. The token is the whole credential.
-- What a customer signs for. The office may change it while they read.
create or replace function wf.version_of(extra private.change_orders) returns text language sql immutable as $$
  select md5(jsonb_build_array(extra.title, extra.description, extra.amount)::text)
$$;

create or replace function co_public(tok text) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('id', c.id, 'business', wf.company(c.employer) ->> 'business_name', 'currency', wf.currency(c.employer), 'job_name', j.name,
    'title', c.title, 'description', c.description, 'requested_by', c.requested_by, 'amount', c.amount, 'status', c.status,
    'signer_name', c.signer_name, 'signed_at', c.signed_at, 'taxed', (wf.taxes(c.employer, j.customer_id)).charged, 'version', wf.version_of(c))
  from private.change_orders c left join private.jobs j on j.id = c.job_id where c.share_token = tok
$$;

-- Signs a change order once, as the customer has read it. Pressed again after a lost answer, the same name has signed it.
create or replace function co_sign(tok text, p_name text, p_version text default null) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  signer text := nullif(left(trim(p_name), 200), '');
  signed boolean;
  extra private.change_orders;
begin
  update private.change_orders c set status = 'approved', signer_name = signer, signed_at = now()
  where share_token = tok and status = 'pending_client' and signer_name is null and signer is not null
    and wf.version_of(c) = coalesce(p_version, wf.version_of(c))
  returning * into extra;
  if found then
    perform wf.tell_office(extra.employer, 'Change order signed: ' || extra.title,
      'Project: ' || (select name from private.jobs where id = extra.job_id), 'view-team-jobs', of_money => true);
  end if;
  select signer_name = signer and wf.version_of(c) = coalesce(p_version, wf.version_of(c)) into signed
  from private.change_orders c where share_token = tok;
  return jsonb_build_object('ok', coalesce(signed, false));
end $$;

create or replace function job_progress(tok text) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('name', j.name, 'phase', j.phase, 'progress', j.progress, 'customer_name', j.customer_name,
    'business', company -> 'business_name', 'phone', company -> 'contact_phone', 'email', company -> 'contact_email',
    'updates', (select coalesce(jsonb_agg(u), '[]') from (
      select log_date as date, weather, work_done from site_logs where job_id = j.id order by log_date desc, id limit 20) u))
  from private.jobs j left join wf.company(j.employer) as company on true where j.progress_token = tok
$$;
