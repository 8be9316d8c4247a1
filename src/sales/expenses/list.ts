import { namesOf } from '../../business/people/names'
import { draw, html } from '../../core/html'
import { replaceRecord } from '../../core/lists/rows'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { ACTIONS } from './actions'
import { desk, idOf } from './desk'
import type { Expense } from './expense'
import { expenseNow, readExpenses } from './reading'
import { EXP_CAP } from './rows'
import { clearTable, drawExpense, drawTable } from './table'

interface Spent {
  all: Expense[]
  /** Who recorded them. */
  names: Map<string, string>
}

/** The expenses of the business that the page shows. */
export const expenses = view<Spent>({
  id: 'view-expenses',
  unread: 'Your expenses could not be loaded.',
  async read(business) {
    const all = await readExpenses(desk.businesses ? undefined : business)
    return { all, names: await namesOf(all.slice(0, EXP_CAP).map(({ created_by }) => created_by)) }
  },
  draw({ all, names }) {
    drawTable(all, names)
    suggestVendors(all)
  },
  blank: clearTable,
  respond: ACTIONS,
  async renew(id, { all, names }) {
    const now = await expenseNow(all.find((expense) => expense.id === id)!)
    replaceRecord(all, id, now)
    if (now) drawExpense(now)
    else drawTable(all, names)
    renewFigures()
  },
})

/** Reads all of them again after one was written. */
export async function reloadExpenses(): Promise<void> {
  await expenses.load()
  renewFigures()
}

/** After a change the overview's sums and charts are as old as the list was. */
function renewFigures(): void {
  if (!desk.businesses) run('initOverviewCharts', { id: expenses.business })
}

/** A vendor that is spelled the same each time adds up in the reports. */
function suggestVendors(all: Expense[]): void {
  const vendors = [...new Set(all.flatMap(({ vendor }) => vendor?.trim() || []))]
  vendors.sort((one, other) => one.localeCompare(other, undefined, { sensitivity: 'base' }))
  draw($(idOf('vendor-list')), html`${vendors.map((vendor) => html`<option value="${vendor}"></option>`)}`)
}
