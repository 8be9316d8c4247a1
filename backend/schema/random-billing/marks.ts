import type { Customer } from './customer'

/** Whether a record says of itself something else than the book of what was billed: lists and pages of an earlier release go by that. */
export async function faultInMarks(customer: Customer): Promise<string | undefined> {
  return (await faultOfWork(customer)) ?? (await faultOfEstimates(customer))
}

/** Each mark is spelled out here once more, beside the triggers that keep it. */
const WORK = `
  select t.id, billed::text as says, coalesce('on ' || b.invoice_id, 'open') as book
  from time_entries t left join billed_items b on (b.kind, b.record) = ('shift', t.id) and stands
  where t.id = any ($1) and (billed is distinct from (b.invoice_id is not null) or billed_invoice is distinct from b.invoice_id)`

async function faultOfWork({ shifts, business }: Customer): Promise<string | undefined> {
  const [wrong] = await business.backend.sql<{ says: string; book: string }>(WORK, [shifts.map(({ id }) => id)])
  if (wrong) return `a shift says “${wrong.says}”, and is ${wrong.book} by the book`
}

/** What is left of an estimate depends on all work that shares it, so its state is worked out anew and must stay what it was. */
async function faultOfEstimates({ business, id }: Customer): Promise<string | undefined> {
  const [wrong] = await business.backend.sql<{ status: string; billed: boolean }>(
    `select status, billed from estimates e, wf.is_billed(e) billed where customer_id = $1 and billed <> (status = 'invoiced')`,
    [id],
  )
  if (wrong) return `an estimate is ${wrong.status}, and ${wrong.billed ? '' : 'not '}billed by the book`
}
