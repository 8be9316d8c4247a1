import { draw, html, type Markup } from '../../core/html'
import { mountChipFilter } from '../../core/lists/chips'
import { addOlder } from '../../core/lists/older'
import { redrawRow } from '../../core/lists/rows'
import { mountListSearch } from '../../core/lists/search'
import { $ } from '../../core/page'
import { desk } from './desk'
import type { Expense } from './expense'
import { EXP_CAP, expenseRow, textOf } from './rows'

let expenses: Expense[] = []
let names = new Map<string, string>()

/** Draws the latest expenses. The search and the chosen category stay in force. */
export function drawTable(loaded: Expense[], people: Map<string, string>): void {
  expenses = loaded
  names = people
  draw(
    $('exp-list'),
    html`${expenses.slice(0, EXP_CAP).map((expense) => expenseRow(expense, names))}
      ${expenses.length === 0 && note(html`No expenses yet. Add one above.`)}
      ${expenses.length > EXP_CAP && capNote(expenses.length)}`,
  )
  findOlder()
}

/** Leaves the list empty while nobody can tell whether there are any. */
export function clearTable(): void {
  expenses = []
  $('exp-list')?.replaceChildren()
}

/** Draws one of them again. A row that is there only while it is asked for comes anew with the others. */
export function drawExpense(expense: Expense): void {
  const isLatest = expenses.indexOf(expense) < EXP_CAP
  if (!isLatest || !redrawRow($('exp-list'), expense.id, expenseRow(expense, names))) drawTable(expenses, names)
}

/** Search, export and a chip for each category over the table, once. */
export function mountTools(): void {
  const listId = 'exp-list'
  const search = { listId, placeholder: 'Search expenses — vendor, category, amount…', exportName: 'expenses' }
  // Each business has categories of its own.
  if (!mountListSearch(search) || desk.businesses) return
  mountChipFilter({
    listId,
    valueOf: (row) => row.children[2]?.textContent,
    allLabel: 'All categories',
    format: (category) => html`<span class="pic">🏷️ </span>${category}`,
  })
}

/** The search draws only what it finds, so that it reaches every expense. */
export function findOlder(): void {
  addOlder({
    listId: 'exp-list',
    records: expenses,
    cap: EXP_CAP,
    row: (expense) => expenseRow(expense, names, true),
    text: textOf,
  })
}

const note = (text: Markup) => html`<tr data-nohit><td colspan="${desk.businesses ? 7 : 6}">${text}</td></tr>`

function capNote(count: number): Markup {
  const size = `Showing the ${EXP_CAP} most recent of ${count.toLocaleString()} expenses`
  const all = !desk.businesses && html` — the total above still covers <b>all</b> of them`
  return note(html`${size}${all}. Type a vendor, category, or amount in the search box above to find an older one.`)
}
