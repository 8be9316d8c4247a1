import type { Customer } from './customer'

/** Whether a record says of itself something else than the book of what was billed: lists and pages of an earlier release go by that. */
export async function faultInMarks(customer: Customer): Promise<string | undefined> {
  return (await faultOfWork(customer)) ?? (await faultOfEstimates(customer))
}

/** Each mark is spelled out here once more, beside the triggers that keep it. */
const WORK = `
  with mark (kind, record, line, invoice, billed) as (
    select 'shift', id, '', billed_invoice, billed from time_entries where id = any ($1)
    union all
    select 'order_line', id, line ->> 'id', (line ->> 'invoice_id')::uuid, (line ->> 'billed')::boolean
    from work_orders, jsonb_array_elements(line_items) line where id = any ($1))
  select m.kind || ' ' || m.line as mark, billed::text as says, coalesce('on ' || b.invoice_id, 'open') as book
  from mark m left join billed_items b on (b.kind, b.record, b.line) = (m.kind, m.record, m.line) and stands
  where m.billed is distinct from (b.invoice_id is not null) or m.invoice is distinct from b.invoice_id
  union all
  select 'work order', status, state from work_orders o cross join lateral (
    select case count(b.line) when 0 then 'pending_review' when count(*) then 'fully_invoiced' else 'partially_invoiced' end as state
    from jsonb_array_elements(line_items) own
    left join billed_items b on (b.kind, b.record, b.line) = ('order_line', o.id, own ->> 'id') and stands) booked
  where id = any ($1) and status <> 'rejected' and status <> state`

async function faultOfWork(customer: Customer): Promise<string | undefined> {
  const { shifts, orders, business } = customer
  const [wrong] = await business.backend.sql<{ mark: string; says: string; book: string }>(WORK, [
    [...shifts, ...orders].map(({ id }) => id),
  ])
  if (wrong) return `${wrong.mark} says “${wrong.says}”, and is ${wrong.book} by the book`
}

/** What is left of an estimate depends on all work that shares it, so its state is worked out anew and must stay what it was. */
async function faultOfEstimates({ business, id }: Customer): Promise<string | undefined> {
  const [wrong] = await business.backend.sql<{ status: string; billed: boolean }>(
    `select status, billed from estimates e, wf.is_billed(e) billed where customer_id = $1 and billed <> (status = 'invoiced')`,
    [id],
  )
  if (wrong) return `an estimate is ${wrong.status}, and ${wrong.billed ? '' : 'not '}billed by the book`
}
