/*
 * Carries out what the buttons in the list of expenses ask for. Open, copy and edit first read the
 * expense whole, as a row of the list holds only part of it. Approving, rejecting and deleting
 * send one statement each and end in decide, which reports an error or passes the answer on to
 * hasChanged. The two that delete go through remove, so that a form busy with that expense stops
 * editing it.
 */
import { askOpenDay } from '../../business/locked-books'
import { settingsOf } from '../../business/settings'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import type { Portion } from '../../core/lists/portions'
import type { Listed } from '../../core/lists/table'
import { chooseAction } from '../../core/sheet'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { desk } from './desk'
import { amountOf, type Expense, type WholeExpense } from './expense'
import { cancelEdit, copyExpense, editExpense, writing } from './form'
import { wholeExpense } from './reading'
import { openReceipt } from './receipt'

type Actions = NonNullable<Listed<Expense>['respond']>

/** What the buttons of a row do with its expense. */
export const ACTIONS: Actions = {
  receipt: openReceipt,
  actions: (id, listed) =>
    chooseAction(called(id, listed), [
      { label: '📄 Open', run: () => withWhole(id, (expense) => run('_printExpenseDoc', expense, expense.client_id)) },
      // On the operator's page it would be one for another business.
      !desk.businesses && { label: '⧉ Copy with today’s date', run: () => withWhole(id, copyExpense) },
      { label: '✏️ Edit', run: () => withWhole(id, editExpense) },
      { label: '🗑️ Delete', run: () => removeExpense(id, listed), danger: true, apart: true },
    ]),
  approve: async (id, { rows }) => {
    const { client_id, spent_on } = rows.find((row) => row.id === id)!
    const { lock_date: locked } = settingsOf(client_id)
    // Days are compared as text, which sorts like the dates themselves. With books locked to
    // 2026-11-30, a receipt of 2026-11-15 needs an open day, while one of 2026-12-01 leaves later
    // undefined. Null means that the question was given up.
    const later = locked && spent_on <= locked ? await askOpenDay('A receipt', locked) : undefined
    if (later === null) return false
    // Spreading undefined adds nothing, so the expense keeps its day unless another was picked.
    const approved = { approved: true, ...(later && { spent_on: later }) }
    return decide('approve', supa.from('expenses').update(approved).eq('id', id).select('id'))
  },
  reject: async (id, listed) => {
    const note = `${called(id, listed)}\nIt is removed and will not be reimbursed.`
    const question = { title: 'Reject this submitted receipt?', note, okText: 'Remove', danger: true }
    // What somebody else has approved meanwhile stays.
    return (await openDialog(question)) !== null && remove('reject', id, gone(id).eq('approved', false).select('id'))
  },
}

async function removeExpense(id: string, listed: Portion<Expense>): Promise<boolean> {
  const note = `${called(id, listed)}\nIts attached receipt is removed too. This can't be undone.`
  const question = { title: 'Delete this expense permanently?', note, okText: 'Delete', danger: true }
  return (await openDialog(question)) !== null && remove('delete', id, gone(id).select('id'))
}

/** How a question names an expense: "Bow River Fuel · $94.10 · Dec 21, 2026". */
function called(id: string, { rows }: Portion<Expense>): string {
  const expense = rows.find((row) => row.id === id)!
  return [expense.vendor, amountOf(expense), fmtDate(expense.spent_on)].filter(Boolean).join(' · ')
}

/**
 * Builds the statement without sending it: that happens once decide awaits it. So reject can still
 * narrow it by a filter, and select('id') brings back the rows really deleted.
 */
const gone = (id: string) => supa.from('expenses').delete().eq('id', id)

async function remove(what: string, id: string, decision: Decision): Promise<boolean> {
  const isAnswered = await decide(what, decision)
  // The form can't change an expense that is gone.
  if (isAnswered && writing.edited?.id === id) cancelEdit()
  return isAnswered
}

type Decision = PromiseLike<{ data: { id: string }[] | null; error: { message: string } | null }>

/** Whether there was an answer, after which the expense is shown as it is stored. */
async function decide(what: string, decision: Decision): Promise<boolean> {
  const answer = await decision
  if (answer.error) toast(`Couldn't ${what}: ${explain(answer.error.message)}`)
  else await hasChanged(answer)
  // True also for an answer without rows, as when a filter matched nothing; only an error makes it
  // false.
  return !answer.error
}

async function withWhole(id: string, work: (expense: WholeExpense) => unknown): Promise<void> {
  try {
    work(await wholeExpense(id))
  } catch (error) {
    // Reached by a failed read, and by whatever the work throws before it returns.
    toast(`This expense could not be opened: ${explain((error as Error).message)}`)
  }
}
