import { supa } from '../../core/client'
import { today10 } from '../../core/format'
import { pageAll } from '../../core/reading'
import { inTime } from '../reading'
import type { Records } from './attention'

/** What the business has in hand. Each list is read for itself, so that one that fails takes no other with it. */
export async function readRecords(business: string, seesMoney: boolean): Promise<Records> {
  const today = today10()
  const [invoices, jobs, requests, estimates] = await Promise.all([
    seesMoney ? readInvoices(business, `${today.slice(0, 7)}-01`) : [],
    rowsOf(
      supa
        .from('jobs')
        .select('name, customer_name, lead_worker')
        .eq('employer', business)
        .eq('active', true)
        .eq('scheduled_date', today)
        .order('scheduled_start_time'),
    ),
    rowsOf(
      supa
        .from('quote_requests')
        .select('service, customer_name, created_at')
        .eq('owner', business)
        .eq('status', 'new')
        .order('created_at')
        .limit(200),
    ),
    seesMoney
      ? rowsOf(
          supa
            .from('estimates')
            .select('number, customer_name, issued_on')
            .eq('owner', business)
            .in('status', ['sent', 'viewed'])
            .order('issued_on')
            .limit(200),
        )
      : [],
  ])
  return { invoices, jobs, requests, estimates }
}

/** What is still to be paid, the oldest first, and what was paid since the month began. */
function readInvoices(business: string, monthStart: string): Promise<Records['invoices']> {
  return pageAll((from, to) =>
    inTime(
      supa
        .from('invoices')
        .select('number, customer_name, status, amount, amount_paid, due_on, paid_on')
        .eq('owner', business)
        .neq('status', 'draft')
        .or(`status.neq.paid,paid_on.gte.${monthStart}`)
        .order('due_on')
        .order('id')
        .range(from, to),
    ),
  ).catch(() => undefined)
}

/** What a read found; nothing when it failed. */
function rowsOf<Row>(read: PromiseLike<{ data: Row[] | null }>): Promise<Row[] | undefined> {
  return inTime(read).then(
    ({ data }) => data ?? undefined,
    () => undefined,
  )
}
