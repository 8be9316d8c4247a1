/*
 * Sets up the invoice table and draws its cells. The table reads its rows from `listed`, and a
 * column with its own cell function gets its markup from there. What the buttons do is looked up
 * in `actions`, which is exported empty and handed to the table as `respond`; preview.ts fills it,
 * so this one object has to be added to and must not be replaced. When the table reports a change,
 * the sums are loaded again.
 */
import { effStatus } from '../../business/owed'
import { settingsOf } from '../../business/settings'
import { fmtDate, money } from '../../core/format'
import { html, type Markup, theirs } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { type Listed, table } from '../../core/lists/table'
import { actionsButton } from '../../core/sheet'
import { webAddress } from '../../core/web-address'
import type { Invoice } from './invoice'
import { reminderIsDue } from './reminder-due'
import { sums } from './sums'

/** What the buttons in the list and over a single invoice do: those who do it say so. */
export const actions: NonNullable<Listed<Invoice>['respond']> = {}

export const listed = stored<Invoice>('list_invoices')

/** The invoices of the business that the page shows. */
export const invoices = table<Invoice>({
  id: 'view-invoices',
  body: 'invoices-body',
  called: 'invoices',
  source: listed,
  columns: [
    { head: 'Invoice', text: ({ number }) => number, cell: numberCell, as: 'id', sort: 'number' },
    { head: 'Customer', text: ({ customer_name }) => customer_name, cell: null },
    { head: 'Description', text: subjectOf, cell: subjectCell, as: 'long ac-lead', sort: 'subject' },
    { head: 'Issued', text: ({ issued_on }) => fmtDate(issued_on), as: 'date ac-off', sort: 'issued_on' },
    { head: 'Due', text: ({ due_on }) => fmtDate(due_on), as: 'date ac-third', sort: 'due_on' },
    { head: 'Amount', text: ({ amount }) => money(amount), as: 'num ac-third', sort: 'amount' },
    { head: 'Status', text: (invoice) => effStatus(invoice), cell: statusCell },
    { head: '', cell: actionsCell, as: 'ac-third' },
  ],
  search: 'Search invoices — number, customer, subject…',
  chips: [
    { name: 'open', label: '🟠 Open', states: ['unpaid', 'overdue'] },
    { name: 'overdue', label: '⚠️ Overdue' },
    { name: 'paid', label: '✓ Paid' },
    { name: 'draft', label: 'Draft' },
  ],
  beside: 'inv-remind-all',
  empty: 'No invoices yet. Create one above.',
  // Asks the same question as the Remind button in `statusCell`, so a flagged row and a row with
  // that button are the same rows.
  rowAs: (invoice) => isForgotten(invoice) && 'flagged',
  respond: actions,
  changed: () => sums.load(),
})

/** Reads everything again that shows invoices, for whoever writes them elsewhere. */
export async function reloadInvoices(): Promise<void> {
  // The list brings its sums along once somebody has come to it.
  await Promise.all([invoices.load(), invoices.data || sums.load()])
}

/**
 * An empty number gets the dash just as null does, because `||` goes by whether there is any text.
 */
function numberCell({ number }: Invoice): Markup {
  return html`<b>${number || '—'}</b>`
}

function subjectCell(invoice: Invoice): Markup {
  const { customer_name } = invoice
  return html`${theirs(subjectOf(invoice))}${customer_name && html`<small data-no-tr>${customer_name}</small>`}`
}

/**
 * An empty subject falls through to the description, then to an empty string. Text and cell of the
 * column both come from here, so they agree.
 */
function subjectOf({ subject, description }: Invoice): string {
  return subject || description || ''
}

function statusCell(invoice: Invoice): Markup {
  const status = effStatus(invoice)
  // False for a paid or draft invoice, otherwise what `webAddress` makes of the stored address.
  // The Pay link is drawn only if something comes of it.
  const address = status !== 'paid' && status !== 'draft' && webAddress(invoice.pay_url)
  return html`<span class="pill ${status}">${status}</span>
    ${address && html`<a class="btn-pay ac-spare" href="${address}" target="_blank" rel="noopener">Pay</a>`}
    ${isForgotten(invoice) && html`<button type="button" class="mini ac-spare" data-do="remind"><i data-ic=mail></i>Remind</button>`}
    ${invoice.sent_at && html`<small class="ac-spare">sent ${fmtDate(invoice.sent_at)}</small>`}`
}

/**
 * Goes by the settings of the business that the list is showing, not by the owner on the invoice.
 */
function isForgotten(invoice: Invoice): boolean {
  return reminderIsDue(invoice, settingsOf(invoices.business))
}

/**
 * The fallback gives the button words to go by when an invoice has no number yet.
 */
function actionsCell({ number }: Invoice): Markup {
  return html`<div class="acts">${actionsButton(number || 'this invoice', 'menu')}</div>`
}
