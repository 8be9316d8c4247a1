import { supa } from '../../core/client'
import { today10 } from '../../core/format'
import { surely } from '../reading'
import * as items from './action-items'
import { type Query, readAll, readFor } from './reading'

interface Source {
  /** Whether only those read it who may see money. */
  money: boolean
  find(business: string): Promise<items.Item[]>
}

/** Wherever things stay open. */
const SOURCES: Source[] = [
  { money: true, find: async (owner) => items.overdueInvoices((await invoiceSums(owner)).overdue) },
  books(
    (employer) =>
      supa
        .from('change_orders')
        .select('title, status, amount, billed_amount, signer_name, decided_at, created_at')
        .eq('employer', employer)
        .neq('status', 'invoiced'),
    items.unbilledChangeOrders,
  ),
  work(
    (employer) => supa.from('incidents').select('status, occurred_at').eq('employer', employer),
    items.openIncidents,
  ),
  books(
    // Nobody is written to about an offer that has run out.
    (owner) =>
      supa
        .from('estimates')
        .select('number, issued_on')
        .eq('owner', owner)
        .eq('status', 'sent')
        .or(`valid_until.is.null,valid_until.gte.${today10()}`),
    items.unansweredEstimates,
  ),
  // Whoever may see money approves time, too.
  books(
    (employer) =>
      supa
        .from('time_entries')
        .select('clock_out')
        .eq('employer', employer)
        .eq('approved', false)
        .not('clock_out', 'is', null),
    items.unapprovedTime,
  ),
  work(
    (employer) =>
      supa.from('purchase_orders').select('created_at').eq('employer', employer).eq('status', 'pending_office'),
    items.unpricedRequests,
  ),
  work(
    (employer) =>
      supa
        .from('worker_tasks')
        .select('status, due_date')
        .eq('employer', employer)
        .neq('status', 'done')
        .not('due_date', 'is', null)
        .not('worker', 'is', null),
    items.lateTasks,
  ),
  work(
    (employer) =>
      supa
        .from('worker_tasks')
        .select('done_at, completed_at')
        .eq('employer', employer)
        .eq('status', 'done')
        .is('reviewed_at', null)
        .not('worker', 'is', null),
    items.unverifiedTasks,
  ),
  work(
    (employer) => supa.from('callbacks').select('status, reported_on').eq('employer', employer),
    items.openCallbacks,
  ),
  work(
    (employer) => supa.from('equipment').select('next_service').eq('employer', employer).neq('status', 'retired'),
    items.toolsToService,
  ),
  { money: false, find: async (employer) => items.toolsLongOut(await checkouts(employer)) },
  work(
    (employer) => supa.from('warranties').select('expiry_date').eq('employer', employer).neq('status', 'void'),
    items.endingWarranties,
  ),
  books(
    (client) => supa.from('expenses').select('created_at').eq('client_id', client).eq('approved', false),
    items.unapprovedReceipts,
  ),
  work(
    (employer) => supa.from('safety_checkins').select('id').eq('employer', employer).eq('status', 'overdue'),
    items.missedCheckins,
  ),
  work(
    (employer) => supa.from('worker_certs').select('expires_on').eq('employer', employer).not('expires_on', 'is', null),
    items.endingCertificates,
  ),
]

export interface OpenWork {
  work: items.Item[]
  /** How many sources couldn't be read. */
  unread: number
}

/** What has been open too long. A source that can't be read costs only what it would have told. */
export async function findOpenWork(business: string, seesMoney: boolean): Promise<OpenWork> {
  const sources = SOURCES.filter(({ money }) => seesMoney || !money)
  const found = await Promise.all(sources.map(({ find }) => find(business).catch(() => undefined)))
  return { work: found.flatMap((some) => some ?? []), unread: found.filter((some) => !some).length }
}

function work<Row>(
  query: (business: string) => Query<Row>,
  tell: (rows: Row[]) => items.Item[],
  money = false,
): Source {
  return { money, find: async (business) => tell(await readAll(() => query(business))) }
}

function books<Row>(query: (business: string) => Query<Row>, tell: (rows: Row[]) => items.Item[]): Source {
  return work(query, tell, true)
}

function invoiceSums(owner: string) {
  return surely(() => supa.rpc('invoice_sums', { p_owner: owner, p_today: today10() }))
}

/** When the tools in use were taken out, the latest first. */
async function checkouts(employer: string) {
  const inUse = await readAll(() => supa.from('equipment').select('id').eq('employer', employer).eq('status', 'in_use'))
  return readFor(
    inUse.map(({ id }) => id),
    (ids) =>
      supa
        .from('equipment_log')
        .select('equipment_id, at')
        .eq('employer', employer)
        .eq('action', 'checkout')
        .in('equipment_id', ids)
        .order('at', { ascending: false }),
  )
}
