/*
 * Sets up the list of recurring invoices and exports the one function that shows it. Each column
 * says how to read a template as plain text, and some add a function that builds the markup of the
 * cell. The amount is not read from the row but worked out by chargeOf, so it holds both taxes:
 * 100 at 5% and 7% shows as 112.
 */
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { heldTable } from '../../core/lists/held'
import { actionsButton } from '../../core/sheet'
import { divisionName } from './divisions'
import { chargeOf, type Template } from './template'

const PERIODS = new Map([
  ['weekly', 'week'],
  ['monthly', 'month'],
  ['quarterly', 'quarter'],
  ['yearly', 'year'],
])

/**
 * A frequency outside the map is shown as it is stored, although periodAfter moves such a template
 * on by one month.
 */
const periodOf = ({ frequency }: Template) => PERIODS.get(frequency ?? '') ?? frequency

export const { show: showTemplates } = heldTable<Template>({
  body: 'rec-list',
  called: 'recurring invoices',
  columns: [
    { head: 'Customer', text: ({ customer_name }) => customer_name, cell: customerCell, sort: 'customer_name' },
    { head: 'Subject', text: ({ subject }) => subject, cell: subjectCell, as: 'ac-lead', sort: 'subject' },
    { head: 'Amount', text: (template) => money(chargeOf(template).total), as: 'num ac-third' },
    { head: 'Every', text: periodOf, as: 'ac-third' },
    { head: 'Next run', text: ({ next_run }) => fmtDate(next_run), as: 'date ac-third', sort: 'next_run' },
    { head: 'Status', text: ({ active }) => (active ? 'active' : 'paused'), cell: statusCell },
    { head: '', cell: actionsCell },
  ],
  search: 'Search…',
  empty: 'No recurring invoices yet.',
  // A null counts as paused here, just as it does in the status cell.
  rowAs: ({ active }) => !active && 'paused',
})

function customerCell({ customer_name }: Template): Markup {
  return html`<span data-no-tr>${customer_name || '—'}</span>`
}

function subjectCell({ subject, category }: Template): Markup {
  return html`<b data-no-tr>${subject || '—'}</b>${category && html`<div><span class="pill plain">${pictured(divisionName(category))}</span></div>`}`
}

function statusCell({ active }: Template): Markup {
  return active ? html`<span class="pill paid">active</span>` : html`<span class="pill unpaid">paused</span>`
}

/**
 * The button is named after the subject, or else the customer, so that its label is never empty.
 */
function actionsCell({ subject, customer_name }: Template): Markup {
  return html`<div class="acts">${actionsButton(subject || customer_name || 'this invoice')}</div>`
}
