import { namesOf } from '../../business/names'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import { run } from '../../shell/areas'
import { tellSums } from '../net'
import { type Expense, isPending } from './expense'
import { readExpenses } from './reading'
import { EXP_CAP } from './rows'
import { drawTable, drawTableNote } from './table'

/** The expenses of the business that the page shows. */
export const list = {
  owner: '',
  /** What was spent; not a number until it has been read. */
  spent: Number.NaN,
}

let begun = 0
let shown = 0

/** Reads and draws all of it again. Of several at once the one that began last stays. */
export async function render(): Promise<void> {
  const turn = ++begun
  const expenses = await readExpenses(list.owner).catch(() => null)
  const names = await namesOf((expenses ?? []).slice(0, EXP_CAP).map(({ created_by }) => created_by))
  if (turn < shown) return
  shown = turn
  list.spent = expenses ? total(expenses) : Number.NaN
  tellSums({ spent: list.spent })
  if (!expenses) return drawTableNote('Your expenses could not be loaded, so none are shown. Reload to try again.')
  drawTable(expenses, names)
  suggestVendors(expenses)
}

/** After a change the overview's charts are as old as the list was. */
export async function renderChange(): Promise<void> {
  await render()
  run('initOverviewCharts', { id: list.owner })
}

export function total(expenses: Pick<Expense, 'amount' | 'approved'>[]): number {
  return expenses.reduce((sum, expense) => sum + (isPending(expense) ? 0 : Number(expense.amount) || 0), 0)
}

/** A vendor that is spelled the same each time adds up in the reports. */
function suggestVendors(expenses: Expense[]): void {
  const vendors = [...new Set(expenses.flatMap(({ vendor }) => vendor?.trim() || []))]
  vendors.sort((one, other) => one.localeCompare(other, undefined, { sensitivity: 'base' }))
  draw($('c-exp-vendor-list'), html`${vendors.map((vendor) => html`<option value="${vendor}"></option>`)}`)
}
