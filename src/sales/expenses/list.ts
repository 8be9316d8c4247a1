import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { $ } from '../../core/page'
import { actionsButton } from '../../core/sheet'
import { run } from '../../shell/areas'
import { ACTIONS } from './actions'
import { desk, idOf } from './desk'
import { amountOf, type Expense, isPending } from './expense'

const isOperator = () => desk.businesses !== null
/** Whether to approve an expense is the business's own concern. */
const waits = (expense: Expense) => !isOperator() && isPending(expense)
const ofBusiness = stored<Expense>('list_expenses')

/** The expenses of the business that the page shows; on the operator's page those of all. */
export const expenses = table<Expense>({
  id: 'view-expenses',
  body: 'exp-list',
  called: 'expenses',
  // Each business has categories of its own: all of them together narrow nothing.
  source: (business, asked) =>
    isOperator() ? ofBusiness('', { ...asked, counted: false }) : ofBusiness(business, asked),
  columns: [
    { head: 'Date', text: ({ spent_on }) => fmtDate(spent_on), as: 'date', sort: 'spent_on' },
    {
      head: 'Client',
      text: ({ client_id }) => desk.businesses?.get(client_id),
      typed: true,
      as: 'client',
      only: isOperator,
    },
    { head: 'Vendor', text: vendorText, cell: vendorCell, as: 'ac-title', sort: 'vendor' },
    { head: 'Category', text: ({ category }) => category, as: 'for ac-off', sort: 'category' },
    { head: 'Amount', text: amountOf, as: 'num', sort: 'amount' },
    { head: 'Receipt', text: ({ has_receipt }) => (has_receipt ? 'Yes' : '—'), cell: receiptCell, as: 'voucher' },
    { head: '', cell: actionsCell },
  ],
  search: 'Search expenses — vendor, category, amount…',
  chips: (category) => `🏷️ ${category}`,
  all: 'All categories',
  empty: 'No expenses yet. Add one above.',
  rowAs: (expense) => waits(expense) && 'flagged',
  respond: ACTIONS,
  changed: follow,
})

/** After a change the overview's sums and charts are as old as the list was. */
function follow(business: string): void {
  if (isOperator()) return
  if (expenses.data) run('initOverviewCharts', { id: business })
  suggestVendors(business)
}

/** A vendor that is spelled the same each time adds up in the reports. */
async function suggestVendors(business: string): Promise<void> {
  const { data } = await supa.rpc('expense_vendors', { p_owner: business })
  const vendors: string[] = data ?? []
  draw($(idOf('vendor-list')), html`${vendors.map((vendor) => html`<option value="${vendor}"></option>`)}`)
}

/** As files have it, where nothing else tells what doesn't count yet. */
function vendorText(expense: Expense): string {
  return [expense.vendor, isPending(expense) && 'pending approval'].filter(Boolean).join(' — ')
}

function vendorCell(expense: Expense): Markup {
  const { vendor, recorder, created_at } = expense
  return html`<b data-no-tr>${vendor || '—'}</b>${!isOperator() && html` <span>${marksOf(expense)}</span>`}
    ${recorder && html`<small data-no-tr>${pictured(`👤 ${recorder}`)}${created_at && ` · ${fmtDate(created_at)}`}</small>`}`
}

function marksOf(expense: Expense): Markup {
  const { billable, billed } = expense
  return html`${waits(expense) && html`<span class="pill draft" title="submitted from the field — approve to count it">pending approval</span>`}
    ${billable && (billed ? html`<span class="pill paid">billed</span>` : html`<span class="pill unpaid">billable</span>`)}`
}

function receiptCell({ has_receipt }: Expense): Markup {
  return has_receipt
    ? html`<button type="button" class="mini" data-do="receipt" title="Receipt"><i data-ic=receipt></i>View</button>`
    : html`—`
}

function actionsCell(expense: Expense): Markup {
  return html`${
    waits(expense) &&
    html`<div class="acts">
      <button type="button" class="mini" data-do="approve">✓ Approve</button>
      <button type="button" class="mini" data-do="reject">✕ Reject</button>
    </div>`
  }
  <div class="acts">${actionsButton(expense.vendor || 'expense')}</div>`
}
