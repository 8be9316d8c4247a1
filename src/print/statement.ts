/*
 * Prints a customer's statement: the totals, then a table of invoices and one of estimates, both
 * without drafts. The totals come ready-made in the account, while each invoice's balance is
 * worked out here through leftToPay. The tables are built by functions that run inside the body
 * handed to printForOthers, so dates and amounts are written when it calls for the body.
 */
import { dayOn } from '../business/document-date'
import { shownStatus } from '../business/estimate-status'
import { leftToPay } from '../business/owed'
import { money, today10 } from '../core/format'
import { html, theirs } from '../core/html'
import type { Database } from '../core/tables'
import { letterhead } from './letterhead'
import { printForOthers } from './record'
import { factTable, recordHead, recordTable, signatureLines, stateText } from './record-parts'

type Tables = Database['public']['Tables']
type Invoice = Pick<
  Tables['invoices']['Row'],
  'number' | 'job_id' | 'issued_on' | 'due_on' | 'amount' | 'amount_paid' | 'status'
>

/** What a business has with a customer, as the customer's profile works it out. */
export interface Account {
  invs: Invoice[]
  ests: Pick<Tables['estimates']['Row'], 'number' | 'issued_on' | 'amount' | 'status' | 'valid_until'>[]
  /** The names of jobs by their ids. */
  jobMap: Record<string, string>
  /**
   * This and the next two are printed as they are handed in. They aren't summed from the rows of
   * the tables.
   */
  billed: number
  paid: number
  out: number
  /**
   * When given, its answer is shown in place of the stored status; where it returns nothing, the
   * stored one stands.
   */
  effStatus?: (invoice: Invoice) => string
}

/** Prints where a customer stands: all invoices and estimates, and what is left to pay. */
export async function printStatement(
  customer: Partial<Tables['customers']['Row']>,
  account: Account,
  business?: string,
): Promise<void> {
  const { name, header, settings } = await letterhead(business)
  const { email, address, city, province, postal_code, country } = customer
  const { invs, ests, jobMap, billed, paid, out, effStatus } = account
  // Parts of the address that are empty are dropped before joining, so no stray commas are left.
  const place = [address, city, province, postal_code, country].filter(Boolean).join(', ')
  // The customer doesn't know of drafts yet.
  const isSent = ({ status }: { status?: string | null }) => (status || 'draft') !== 'draft'
  // Drops drafts, and an invoice with no status counts as a draft. The cells must keep the order
  // of invoiceHeads below.
  const invoices = () =>
    invs
      .filter(isSent)
      .map((invoice) => [
        invoice.number || '—',
        jobMap[invoice.job_id ?? ''] ?? '—',
        dayOn(settings, invoice.issued_on),
        dayOn(settings, invoice.due_on),
        money(invoice.amount),
        money(invoice.amount_paid),
        money(leftToPay(invoice)),
        stateText(effStatus?.(invoice) ?? invoice.status),
      ])
  // The status goes through shownStatus with the whole estimate, so what is printed can differ
  // from the stored word.
  const estimates = () =>
    ests
      .filter(isSent)
      .map((estimate) => [
        estimate.number || '—',
        dayOn(settings, estimate.issued_on),
        money(estimate.amount),
        stateText(shownStatus(estimate)),
      ])
  // Eight heads for the eight cells of an invoice row. The # leads the heads of the money columns.
  const invoiceHeads = ['Invoice', 'Job', 'Issued', 'Due', '#Amount', '#Paid', '#Balance', 'Status']
  await printForOthers(
    [name, 'Statement', customer.name],
    () => html`${recordHead(header, 'Customer statement', theirs(customer.name) || '')}
      ${factTable([['Customer', html`<span data-no-tr><b>${customer.name}</b>${email && ` · ${email}`}${place && html`<br>${place}`}</span>`]])}
      <table><tbody><tr><th>Total billed</th><td>${money(billed)}</td><th>Paid</th><td>${money(paid)}</td><th>Outstanding</th><td><span class="tot">${money(out)}</span></td></tr></tbody></table>
      <h2>Invoices</h2>${recordTable({ heads: invoiceHeads, rows: invoices(), none: 'No invoices' })}
      <h2>Estimates</h2>${recordTable({ heads: ['Estimate', 'Date', '#Amount', 'Status'], rows: estimates(), none: 'No estimates' })}
      ${signatureLines(html`Questions? Contact <span data-no-tr>${name}</span>`, html`Statement date ${dayOn(settings, today10())}`)}`,
  )
}
