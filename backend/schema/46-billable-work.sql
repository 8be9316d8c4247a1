-- The invoice for hours and materials, and the marks on what it bills: one step, so that nothing is billed twice and nothing is
-- marked without an invoice. `p_invoice` is the draft under the page's own id: sent again after a lost answer, it is written once.
-- Answers false, and writes nothing, when some of it has been billed or deleted meanwhile.
create or replace function bill_work(p_invoice jsonb, p_shifts uuid[], p_expenses uuid[]) returns boolean language plpgsql as $$
declare
  draft invoices := jsonb_populate_record(null::invoices, p_invoice);
  free integer;
begin
  perform wf.require(draft.owner, 'money');
  if exists (select from invoices where id = draft.id) then return true; end if;
  select count(*) into free from (
    select from time_entries where id = any (p_shifts) and employer = draft.owner and not billed and clock_out is not null
    order by id for update) held;
  if free < cardinality(p_shifts) then return false; end if;
  select count(*) into free from (
    select from expenses where id = any (p_expenses) and client_id = draft.owner and billable and not billed and approved is not false
    order by id for update) held;
  if free < cardinality(p_expenses) then return false; end if;

  insert into invoices (id, owner, number, customer_id, customer_name, issued_on, due_on, subject, line_items, customer_notes,
    sub_total, gst_pct, gst_amount, tax_name, tax_2_pct, tax_2_amount, tax_2_name, tax_total, amount)
  values (draft.id, draft.owner, draft.number, draft.customer_id, draft.customer_name, draft.issued_on, draft.due_on, draft.subject,
    draft.line_items, draft.customer_notes, draft.sub_total, draft.gst_pct, draft.gst_amount, draft.tax_name, draft.tax_2_pct,
    draft.tax_2_amount, draft.tax_2_name, draft.tax_total, draft.amount);
  update time_entries set billed = true, billed_invoice = draft.id where id = any (p_shifts);
  update expenses set billed = true, billed_invoice = draft.id where id = any (p_expenses);
  return true;
end $$;
