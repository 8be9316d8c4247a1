import { fmtDate, roundMoney } from '../../core/format'
import type { Progress } from './first-steps'

/** The first few of what waits, and how many there are. */
interface Waiting<Row> {
  count: number
  first: Row[]
}

/** How a business stands today, as the backend sums it up. What could not be read is missing. */
export interface Today {
  invoices: {
    /** Asked of customers, and by how many invoices. */
    outstanding: number
    unpaid: number
    paid_this_month: number
    /** Left to pay to the cent, whatever an invoice says of itself. */
    owed: number
    owing: number
    received: number
    late: number
    first: { number: string | null; customer_name: string | null; balance: number; due_on: string }[]
  } | null
  /** What was spent. */
  expenses: number | null
  /** How many are not settled, and how many wait for an answer. */
  papers: { invoices: number; estimates: number } | null
  /** How many were posted. */
  reports: number | null
  /** Today's; the first of those that nobody leads. */
  jobs: (Waiting<{ name: string; customer_name: string | null }> & { unassigned: number }) | null
  requests: Waiting<{ service: string | null; customer_name: string; created_at: string }> | null
  estimates: Waiting<{
    id: string
    number: string | null
    customer_name: string | null
    issued_on: string | null
  }> | null
  working: Waiting<{ name: string; job: string | null }> | null
  steps: Progress | null
}

/** Something that waits for the owner, and the view in which it is dealt with. */
export interface Entry {
  urgent?: boolean
  /** One of many of its kind: shown with all of them. */
  further: boolean
  title: string
  detail: string[]
  view: string
  /** The estimate that it is about. */
  estimate?: string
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

const SHOWN_OF_EACH = 2
export function takeStock({ invoices, jobs, requests, estimates }: Partial<Today>): Stock {
  return {
    outstanding: invoices?.outstanding,
    unpaid: invoices?.unpaid,
    paidThisMonth: invoices?.paid_this_month,
    jobs: jobs?.count,
    unassigned: jobs?.unassigned,
    need: (invoices?.late ?? 0) + (requests?.count ?? 0) + (jobs?.unassigned ?? 0) + (estimates?.count ?? 0),
    entries: [
      ...entriesOf(invoices, ({ number, customer_name, balance, due_on }) => ({
        urgent: true,
        title: `Invoice ${number ?? ''} overdue`,
        detail: [customer_name ?? '', roundMoney(balance), `due ${fmtDate(due_on)}`],
        view: 'view-invoices',
        action: 'Open',
      })),
      ...entriesOf(requests, ({ service, customer_name, created_at }) => ({
        title: `Quote request waiting: ${service ?? ''}`,
        detail: [customer_name, fmtDate(created_at)],
        view: 'view-quotes',
        action: 'Open as job',
      })),
      ...entriesOf(jobs, ({ name, customer_name }) => ({
        title: `Unassigned today: ${name}`,
        detail: [customer_name ?? ''],
        view: 'view-schedule',
        action: 'Assign',
      })),
      ...entriesOf(estimates, ({ id, number, customer_name, issued_on }) => ({
        title: `Estimate ${number ?? ''} awaiting a reply`,
        detail: [customer_name ?? '', `sent ${fmtDate(issued_on)}`],
        view: 'view-estimates',
        estimate: id,
        action: 'Follow up',
      })),
    ],
  }
}

function entriesOf<Row>(
  waiting: { first: Row[] } | null | undefined,
  entry: (row: Row) => Omit<Entry, 'further'>,
): Entry[] {
  return (waiting?.first ?? []).map((row, place) => ({ ...entry(row), further: place >= SHOWN_OF_EACH }))
}
