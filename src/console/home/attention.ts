import { balanceOf, isOpen } from '../../business/owed'
import { readDate, today10 } from '../../core/format'

/** What the business has in hand. A list that could not be read is missing. */
export interface Records {
  invoices?: {
    number: string | null
    customer_name: string | null
    status: string
    amount: number
    amount_paid: number
    due_on: string | null
    paid_on: string | null
  }[]
  /** Today's. */
  jobs?: { name: string; customer_name: string | null; lead_worker: string | null }[]
  requests?: { service: string | null; customer_name: string; created_at: string }[]
  estimates?: { number: string | null; customer_name: string | null; issued_on: string | null }[]
}

/** Something that waits for the owner, and the view in which it is dealt with. */
export interface Entry {
  urgent?: boolean
  /** One of many of its kind: shown with all of them. */
  further: boolean
  title: string
  detail: string[]
  view: string
  action: string
}

export interface Stock {
  outstanding?: number
  unpaid?: number
  paidThisMonth?: number
  jobs?: number
  unassigned?: number
  /** All that waits; of each kind the first five are entries. */
  need: number
  entries: Entry[]
}

const NAMED_OF_EACH = 5
const SHOWN_OF_EACH = 2
const amounts = new Intl.NumberFormat('en-CA', { style: 'currency', currency: 'CAD', maximumFractionDigits: 0 })

/** Whole dollars, as the tiles at the top of the overview show them. */
export function dollars(amount: number): string {
  return amounts.format(amount)
}

export function takeStock({ invoices, jobs, requests = [], estimates = [] }: Records, today = today10()): Stock {
  const unpaid = invoices?.filter(isOpen)
  const overdue = unpaid?.filter(({ due_on }) => due_on && due_on < today) ?? []
  const unassigned = jobs?.filter(({ lead_worker }) => !lead_worker) ?? []
  const monthStart = `${today.slice(0, 7)}-01`
  const paid = invoices?.filter(({ status, paid_on }) => status === 'paid' && paid_on && paid_on >= monthStart)
  return {
    outstanding: unpaid?.reduce((sum, invoice) => sum + Math.max(0, balanceOf(invoice)), 0),
    unpaid: unpaid?.length,
    paidThisMonth: paid?.reduce(
      (sum, { amount, amount_paid }) => sum + (Number(amount_paid) || Number(amount) || 0),
      0,
    ),
    jobs: jobs?.length,
    unassigned: jobs && unassigned.length,
    need: overdue.length + requests.length + unassigned.length + estimates.length,
    entries: [
      ...first(overdue, (invoice) => ({
        urgent: true,
        title: `Invoice ${invoice.number ?? ''} overdue`,
        detail: [invoice.customer_name ?? '', dollars(balanceOf(invoice)), `due ${invoice.due_on}`],
        view: 'view-invoices',
        action: 'Open',
      })),
      ...first(requests, ({ service, customer_name, created_at }) => ({
        title: `Quote request waiting: ${service ?? ''}`,
        detail: [customer_name, today10(readDate(created_at)!)],
        view: 'view-quotes',
        action: 'Open as job',
      })),
      ...first(unassigned, ({ name, customer_name }) => ({
        title: `Unassigned today: ${name}`,
        detail: [customer_name ?? ''],
        view: 'view-schedule',
        action: 'Assign',
      })),
      ...first(estimates, ({ number, customer_name, issued_on }) => ({
        title: `Estimate ${number ?? ''} awaiting a reply`,
        detail: [customer_name ?? '', `sent ${issued_on ?? ''}`],
        view: 'view-estimates',
        action: 'Follow up',
      })),
    ],
  }
}

function first<Row>(rows: Row[], entry: (row: Row) => Omit<Entry, 'further'>): Entry[] {
  return rows.slice(0, NAMED_OF_EACH).map((row, place) => ({ ...entry(row), further: place >= SHOWN_OF_EACH }))
}
