-- How a business did from one day to another, for its reports. One answer that holds sums only, because a busy business has
-- tens of thousands of invoices. Three dates count: income on the day it came in, sales on the day of the invoice, and costs
-- on the day they were spent or worked. All of it is read with the caller's own rights.

-- How much of an invoice is paid, from 0 to 1. What was paid of one over nothing paid for all of it.
create or replace function wf.share_of(paid numeric, total numeric) returns numeric language sql immutable as $$
  select case when total > 0 then greatest(0, least(paid, total)) / total when total = 0 and paid > 0 then 1 else 0 end
$$;

-- What came in on each day, with the taxes that were paid with it. A part of an invoice brings its share of them, and what goes back
-- takes its share along. Deposits name no tax: the invoice that takes them off does. When they leave nothing to pay on it, that is on its own
-- day, whatever is recorded for it. What was sold on the spot has a receipt and no invoice; the receipts of invoices say again what those say.
create or replace function wf.income(business uuid) returns table (received_on date, amount numeric, gst numeric, pst numeric)
language sql stable as $$
  with came as (
    select r.*, sum(r.amount) over (partition by invoice_id order by r.received_on, created_at rows unbounded preceding) as so_far
    from wf.received r where r.owner = business)
  select came.received_on, came.amount, round(gst_amount * upto, 2) - round(gst_amount * before, 2),
    round(tax_2_amount * upto, 2) - round(tax_2_amount * before, 2)
  from came join invoices i on i.id = invoice_id
    cross join lateral (select case when i.amount = 0 and less_billed > 0 then null else i.amount end as total) asked
    cross join lateral (select wf.share_of(so_far, total) as upto, wf.share_of(so_far - came.amount, total) as before) share
  union all
  select issued_on, 0, gst_amount, tax_2_amount from invoices
  where owner = business and invoices.amount = 0 and less_billed > 0 and status not in ('draft', 'void', 'cancelled')
  union all
  select r.received_on, r.amount, gst_amount, tax_2_amount from sales_receipts r where owner = business and source_invoice_id is null
$$;

create or replace function wf.report_income(business uuid, first date, last date) returns jsonb language sql stable as $$
  select jsonb_build_object('income', coalesce(round(sum(amount), 2), 0), 'gst_collected', coalesce(sum(gst), 0),
    'pst_collected', coalesce(sum(pst), 0))
  from wf.income(business) where received_on between first and last
$$;

-- A receipt from the field counts once the office has agreed to it.
create or replace function wf.report_expenses(business uuid, first date, last date) returns jsonb language sql stable as $$
  with spent as (
    select coalesce(nullif(category, ''), 'Uncategorized') as category, coalesce(nullif(trim(vendor), ''), '(no vendor)') as vendor,
      amount, tax_amount
    from expenses where client_id = business and approved is distinct from false and spent_on between first and last)
  select jsonb_build_object(
    'expenses', coalesce(round(sum(amount), 2), 0),
    'gst_paid', coalesce(round(sum(tax_amount), 2), 0),
    'categories', (select coalesce(jsonb_agg(c order by amount desc, name), '[]') from (
      select category as name, round(sum(amount), 2) as amount from spent group by category) c),
    'vendors', (select coalesce(jsonb_agg(v order by amount desc, name), '[]') from (
      select vendor as name, count(*) as count, round(sum(amount), 2) as amount from spent group by vendor) v))
  from spent
$$;

-- What was invoiced to each customer, drafts included. Invoices without a customer on file go by the name typed on them.
create or replace function wf.report_sales(business uuid, first date, last date) returns jsonb language sql stable as $$
  select coalesce(jsonb_agg(s order by amount desc, name), '[]') from (
    select coalesce(max(c.name), min(nullif(trim(i.customer_name), '')), '—') as name, round(sum(i.amount), 2) as amount
    from invoices i left join customers c on c.id = i.customer_id
    where i.owner = business and i.issued_on between first and last and i.status not in ('void', 'cancelled')
    group by i.customer_id, case when i.customer_id is null then lower(trim(coalesce(i.customer_name, ''))) end) s
$$;

-- What each job brought without taxes, and what it cost: a shift on the day when it began where the business works.
create or replace function wf.job_results(business uuid, first date default '-infinity', last date default 'infinity')
returns table (name text, invoiced numeric, labour numeric, materials numeric, hours numeric, budget numeric, hours_by_code jsonb, budget_by_code jsonb)
language sql stable as $$
  with coded as (
    select job_id, coalesce(nullif(code, ''), '(uncoded)') as code, sum(hours)::numeric as hours, sum(cost)::numeric as labour
    from wf.job_work(business, first, last) group by job_id, 2),
  worked as (
    select job_id, sum(hours) as hours, sum(labour) as labour, jsonb_object_agg(code, round(hours, 4)) as codes
    from coded group by job_id),
  sold as (
    select job_id, sum(amount) as amount from wf.job_sales(business) where issued_on between first and last group by job_id),
  bought as (select job_id, direct + coming + stock + other as amount from wf.job_materials(business, first, last))
  select j.name, round(coalesce(s.amount, 0), 2), round(coalesce(w.labour, 0), 2), round(coalesce(b.amount, 0), 2),
    round(coalesce(w.hours, 0), 4), coalesce(j.budget_hours, 0), coalesce(w.codes, '{}'), coalesce(j.budget_by_code, '{}')
  from jobs j left join worked w on w.job_id = j.id left join sold s on s.job_id = j.id left join bought b on b.job_id = j.id
  where j.employer = business
$$;

-- Either day may be missing: the report is then open at that end. `p_today` is the day on the device that shows it.
-- There may be twenty thousand jobs, which is why it isn't `jsonb`: that takes ten times as long to make.
create or replace function business_report(p_owner uuid, p_from date, p_to date, p_today date) returns json
language plpgsql stable as $$
declare
  first constant date := coalesce(p_from, '-infinity');
  last constant date := coalesce(p_to, 'infinity');
begin
  perform wf.require(p_owner, 'books');
  return (
    select json_object_agg(key, value) from (
      select key, value::json from jsonb_each(wf.report_income(p_owner, first, last) || wf.report_expenses(p_owner, first, last) || jsonb_build_object(
        'customers', wf.report_sales(p_owner, first, last),
        'aged', wf.ageing(p_owner, p_today),
        'stock', (select coalesce(round(sum(qty_on_hand * avg_cost), 2), 0) from materials where employer = p_owner)))
      union all
      select 'jobs', coalesce(json_agg(j order by invoiced - labour - materials desc, name), '[]') from wf.job_results(p_owner, first, last) j
      where 0 <> any (array[invoiced, labour, materials, hours, budget])) part);
end $$;
