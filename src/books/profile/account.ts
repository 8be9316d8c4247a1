import { agreedPrice } from '../../business/estimate-options'
import { effStatus, isCancelled, leftToPay } from '../../business/owed'
import type { Database } from '../../core/tables'
import { webAddress } from '../../core/web-address'

type Tables = Database['public']['Tables']
export type Customer = Tables['customers']['Row']
export type Invoice = Pick<
  Tables['invoices']['Row'],
  | 'id'
  | 'number'
  | 'customer_id'
  | 'customer_name'
  | 'job_id'
  | 'issued_on'
  | 'due_on'
  | 'amount'
  | 'amount_paid'
  | 'not_owed'
  | 'status'
  | 'created_at'
>
export type Estimate = Tables['estimates']['Row']
export type Job = Tables['jobs']['Row']
export type Schedule = Tables['service_schedules']['Row']
export type ServiceVisit = Tables['service_visits']['Row']

/** All that a business has with one customer. */
export interface Account {
  customer: Customer
  invoices: Invoice[]
  /** How many invoices of nobody on file were typed with another name: some may be this customer's. */
  strays: number
  estimates: Estimate[]
  jobs: Job[]
  /** Names of the jobs that invoices are for. */
  jobNames: Map<string, string>
  /** The jobs whose visit is on an invoice. */
  billedJobs: Set<string>
  schedules: Schedule[]
  visits: ServiceVisit[]
  /** What is still there of them: a cheque may have bounced. */
  receipts: { count: number; total: number }
}

/** Drafts and what was called off count nowhere. */
export function sumsOf(invoices: Pick<Invoice, 'amount' | 'amount_paid' | 'status'>[]) {
  const sent = invoices.filter((invoice) => invoice.status !== 'draft' && !isCancelled(invoice))
  const sum = (some: typeof sent, part: (invoice: (typeof sent)[number]) => number) =>
    some.reduce((total, invoice) => total + part(invoice), 0)
  return {
    billed: sum(sent, ({ amount }) => amount),
    paid: sum(sent, ({ amount_paid }) => amount_paid),
    out: sum(sent, leftToPay),
  }
}

/** The account as its printed statement takes it. An estimate comes to what its customer chose. */
export function statementOf({ invoices, estimates, jobNames }: Pick<Account, 'invoices' | 'estimates' | 'jobNames'>) {
  const ests = estimates.map((estimate) => ({ ...estimate, amount: agreedPrice(estimate) }))
  return { invs: invoices, ests, jobMap: Object.fromEntries(jobNames), ...sumsOf(invoices), effStatus }
}

/** A job that somebody drove to, arrived at or finished is a visit, too. */
export const isVisit = ({ en_route_at, arrived_at, work_done_at }: Job) =>
  Boolean(en_route_at || arrived_at || work_done_at)

const DOMAIN = /^[a-z\d][a-z\d.-]*\.[a-z]{2,}/i

/** The address of a website as customers write it; nothing for what no browser should follow. */
export function websiteAddress(written: string | null): string | null {
  const site = written?.trim() ?? ''
  return webAddress(site) ?? (DOMAIN.test(site) ? webAddress(`https://${site}`) : null)
}
