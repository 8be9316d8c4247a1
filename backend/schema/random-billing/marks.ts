import type { Customer } from './customer'

/** What is left of an estimate depends on all work that shares it, so its state is worked out anew and must stay what it was. */
export async function faultInMarks({ business, id }: Customer): Promise<string | undefined> {
  const [wrong] = await business.backend.sql<{ status: string; billed: boolean }>(
    `select status, billed from estimates e, wf.is_billed(e) billed where customer_id = $1 and billed <> (status = 'invoiced')`,
    [id],
  )
  if (wrong) return `an estimate is ${wrong.status}, and ${wrong.billed ? '' : 'not '}billed by the book`
}
