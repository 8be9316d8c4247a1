-- An amount without taxes, and with them.
create or replace function wf.with_taxes(net numeric, rate numeric) returns jsonb language sql immutable as $$
  select jsonb_build_object('net', round(net, 2), 'total', round(net * rate, 2))
$$;

-- What somebody reads before they bill a piece of work, whatever kind it is: what was agreed, what of that is billed, on which invoices, what
-- is left, and what the step would ask for now. Each amount is told without taxes (`net`) and with them (`total`), as the customer pays it.
-- Nothing for who may not see money. `p_option` is the option of an estimate that somebody is about to bill.
create or replace function billing_of(p_kind text, p_record uuid, p_option integer default null) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  business uuid;
  root uuid;
  job private.jobs;
  offer estimates;
  extra private.change_orders;
  rate numeric; -- of what it costs with taxes to what it costs without
  agreed numeric;
  billed numeric;
  ahead numeric := 0;
  due numeric;
  rest jsonb := '{}';
begin
  case p_kind
    when 'job' then select employer, id into business, root from private.jobs where id = p_record;
    when 'estimate' then select owner, id into business, root from estimates where id = p_record;
    when 'change_order' then select employer, id into business, root from private.change_orders where id = p_record;
    when 'work_order' then select employer, wf.work_of(o) into business, root from work_orders o where id = p_record;
    else raise exception 'Nothing is billed of the kind "%".', p_kind using errcode = '22023';
  end case;
  if not wf.may(business, 'books') then return null; end if;

  select * into extra from private.change_orders where id = root;
  select * into job from private.jobs where id = coalesce(extra.job_id, root);
  select * into offer from estimates where id = root;
  if offer.id is null then offer := wf.estimate_of(job); end if;
  if p_kind = 'estimate' then offer.chosen_option := coalesce(p_option, offer.chosen_option); end if;
  rate := case when offer.id is not null and extra.id is null and wf.agreed_net(offer) > 0 then wf.agreed_price(offer) / wf.agreed_net(offer)
    else (select 1 + charged::integer * gst / 100 + doubled::integer * pst / 100 from wf.taxes(business, job.customer_id)) end;
  if extra.id is not null then
    agreed := extra.amount;
    due := wf.due_of_extra(extra);
    billed := agreed - due;
  elsif job.id is not null and not wf.is_one_visit(job) and p_kind <> 'work_order' then
    agreed := job.contract_value;
    select agreed - unbilled, greatest(to_draw, 0) into billed, due from wf.contracts(array[job.id]);
  else
    select a.agreed, a.billed + a.ahead / rate, a.agreed - a.billed into agreed, billed, due from wf.accounts(array[root], offer) a;
    due := case when job.id is null then wf.due_of_estimate(offer) when p_kind = 'work_order' then due else wf.due_of_job(job) end;
  end if;
  if extra.id is null then ahead := (select a.ahead from wf.accounts(array[root], offer) a); end if;

  -- The lines of an estimate may be taxed differently, and those that are left otherwise than the whole.
  if root = offer.id and agreed = wf.agreed_net(offer) then
    rest := jsonb_build_object('total', wf.left_of_estimate(offer));
  end if;

  return jsonb_build_object(
    'agreement', case when nullif(agreed, 0) is null then null
      when extra.id is not null then jsonb_build_object('kind', 'change_order', 'id', extra.id, 'number', null)
      when job.id is not null and not wf.is_one_visit(job) then jsonb_build_object('kind', 'contract', 'id', job.id, 'number', null)
      when offer.id is not null then jsonb_build_object('kind', 'estimate', 'id', offer.id, 'number', offer.number)
      else jsonb_build_object('kind', 'price', 'id', root, 'number', job.visit_no) end,
    'agreed', case when agreed > 0 then wf.with_taxes(agreed, rate) end,
    'billed', wf.with_taxes(coalesce(billed, 0), rate)
      || case when rest = '{}' then rest else jsonb_build_object('total', wf.agreed_price(offer) - (rest ->> 'total')::numeric) end,
    'left', case when agreed > 0 then wf.with_taxes(greatest(agreed - billed, 0), rate) || rest end,
    'offered', wf.with_taxes(greatest(due - ahead / rate, 0), rate) || rest,
    'invoices', (select coalesce(jsonb_agg(i order by issued_on desc, created_at desc), '[]') from (
      select id, number, status, issued_on, amount, created_at from invoices where id in (
        select invoice_id from billed_items where record = p_record and stands
        union all
        select invoice_id from billed_items b where stands and b.work = any (array(
          select member from wf.sharing(array[root]) union all select e.id from wf.extras_of(job.id) e where extra.id is null)))) i));
end $$;
