import { supa } from '../../core/client'
import { today10 } from '../../core/format'
import { twice } from '../reading'
import * as items from './action-items'

/** Wherever things stay open, as the backend names it, and how each is told. */
const PARTS = {
  invoices: items.overdueInvoices,
  changes: items.unbilledChangeOrders,
  incidents: items.openIncidents,
  estimates: items.unansweredEstimates,
  time: items.unapprovedTime,
  requests: items.unpricedRequests,
  tasks: items.lateTasks,
  reviews: items.unverifiedTasks,
  callbacks: items.openCallbacks,
  services: items.toolsToService,
  checkouts: items.toolsLongOut,
  warranties: items.endingWarranties,
  receipts: items.unapprovedReceipts,
  checkins: items.missedCheckins,
  certificates: items.endingCertificates,
}

type Part = keyof typeof PARTS
type Answer = { [Name in Part]?: Parameters<(typeof PARTS)[Name]>[0] | null }

/** Only those who may see money are asked about them. Nobody else approves time. */
const MONEY: Part[] = ['invoices', 'changes', 'estimates', 'time', 'receipts']

export interface OpenWork {
  work: items.Item[]
  /** How many parts couldn't be read. */
  unread: number
}

/** What has been open too long. A part that can't be read costs only what it would have told. */
export async function findOpenWork(business: string, seesMoney: boolean): Promise<OpenWork> {
  const parts = (Object.keys(PARTS) as Part[]).filter((part) => seesMoney || !MONEY.includes(part))
  const question = { p_business: business, p_parts: parts, p_today: today10() }
  const { data } = await twice(() => supa.rpc('open_work', question))
  const found = parts.map((part) => tell(part, data ?? {}))
  return { work: found.flatMap((some) => some ?? []), unread: found.filter((some) => !some).length }
}

function tell<Name extends Part>(part: Name, answer: Answer): items.Item[] | undefined {
  const rows = answer[part]
  return rows ? (PARTS[part] as (rows: unknown) => items.Item[])(rows) : undefined
}
