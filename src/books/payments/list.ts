/*
 * Shows the invoices for which money came in as a table that can be searched, sorted, printed and
 * corrected. Rows come from one source, list_received, which the table and the printed report
 * share. Pressing Edit leads to correctPayment, whose answer tells the table whether its rows may
 * be out of date. Other code reaches the list through initPaymentsReceived, which opens it for a
 * business, and through window.__reloadPayments.
 */
import { effStatus } from '../../business/owed'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { readWhole, stored } from '../../core/lists/portions'
import { type Table, table } from '../../core/lists/table'
import { publish } from '../../core/namespace'
import type { Database } from '../../core/tables'
import { run } from '../../shell/areas'
import { tellReceived } from '../received'
import { correctPayment } from './correction'

/** An invoice for which money came in. */
export type PaidInvoice = Pick<
  Database['public']['Tables']['invoices']['Row'],
  | 'id'
  | 'number'
  | 'customer_name'
  | 'amount'
  | 'amount_paid'
  | 'issued_on'
  | 'due_on'
  | 'status'
  | 'payment_method'
  | 'paid_on'
>

/**
 * Optional, because the function is there only once this module has run.
 */
declare module '../../core/namespace' {
  interface Namespace {
    initPaymentsReceived?: typeof initPaymentsReceived
  }
}

const received = stored<PaidInvoice>('list_received')

/**
 * The type is written out because print refers to payments within its own initialiser, where
 * inference would go round in a circle.
 */
const payments: Table<PaidInvoice> = table<PaidInvoice>({
  id: 'view-payments',
  body: 'payments-body',
  called: 'payments',
  source: received,
  columns: [
    {
      head: 'Paid on',
      // An invoice without a paid_on shows the day it was issued.
      text: ({ paid_on, issued_on }) => fmtDate(paid_on || issued_on),
      as: 'date',
      sort: 'received_on',
    },
    { head: 'Invoice', text: ({ number }) => number, cell: numberCell, as: 'id ac-third', sort: 'number' },
    {
      head: 'Customer',
      text: ({ customer_name }) => customer_name,
      cell: customerCell,
      as: 'ac-lead',
      sort: 'customer_name',
    },
    { head: 'Invoice total', text: ({ amount }) => money(amount), as: 'num ac-off', sort: 'amount' },
    {
      head: 'Amount paid',
      text: ({ amount_paid }) => money(amount_paid),
      cell: paidCell,
      as: 'num ac-third',
      sort: 'amount_paid',
    },
    { head: 'Method', text: ({ payment_method }) => payment_method, as: 'ac-off' },
    { head: 'Status', text: (invoice) => effStatus(invoice), cell: statusCell },
    { head: '', cell: editCell, as: 'ac-third' },
  ],
  search: 'Search payments — customer, invoice, method…',
  chips: (method) => `💳 ${method}`,
  all: 'All methods',
  empty: 'No payments recorded yet. Record one from the Invoices tab.',
  respond: {
    // The report is made from what readWhole returns, not from the rows that the table holds at
    // the moment.
    print: async () =>
      run('_printPaymentsReportDoc', await readWhole(received, payments.business, {}), payments.business),
    // The id comes from a row drawn from these same rows, so find has a match.
    edit: (id, { rows }) => correctPayment(rows.find((invoice) => invoice.id === id)!),
  },
  changed: (business) => tellReceived('pay-total', business, 'payments'),
})

const initPaymentsReceived = ({ id }: { id: string }) => payments.open(id)

/**
 * The cells are function declarations because the table above names them while the module is still
 * loading; as constants further down they would throw there.
 */
function numberCell({ number }: PaidInvoice): Markup {
  return html`<b>${number || '—'}</b>`
}

function customerCell({ customer_name }: PaidInvoice): Markup {
  return html`<span data-no-tr>${customer_name || '—'}</span>`
}

function paidCell({ amount_paid }: PaidInvoice): Markup {
  return html`<b>${money(amount_paid)}</b>`
}

/** Something came in of every invoice here: what is unpaid or overdue is the rest. */
function statusCell(invoice: PaidInvoice): Markup {
  const status = effStatus(invoice)
  // An invoice of 300 with 100 paid and its due date past reads "rest overdue"; one that is
  // settled reads just "paid".
  return html`<span class="pill ${status}">${status !== 'paid' && 'rest '}${status}</span>`
}

function editCell(): Markup {
  return html`<div class="acts"><button type="button" class="mini" data-do="edit" title="Correct this payment"><i data-ic=edit></i>Edit</button></div>`
}

window.__reloadPayments = payments.load
publish({ initPaymentsReceived })
