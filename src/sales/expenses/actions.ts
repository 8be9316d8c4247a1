import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import type { WholeExpense } from './expense'
import { cancelEdit, copyExpense, editExpense, writing } from './form'
import { jobName } from './jobs'
import { wholeExpense } from './reading'
import { openReceipt } from './receipt'

/** What the buttons of a row do with its expense. */
export const ACTIONS: Record<string, (id: string) => unknown> = {
  receipt: openReceipt,
  open: async (id) => {
    const expense = await read(id)
    if (expense) run('_printExpenseDoc', expense, expense.client_id, jobName(expense.job_id))
  },
  edit: async (id) => {
    const expense = await read(id)
    if (expense) editExpense(expense)
  },
  copy: async (id) => {
    const expense = await read(id)
    if (expense) copyExpense(expense)
  },
  approve: (id) => decide('approve', supa.from('expenses').update({ approved: true }).eq('id', id).select('id')),
  reject: async (id) => {
    const note = 'It is removed and will not be reimbursed.'
    if (!(await openDialog({ title: 'Reject this submitted receipt?', note, okText: 'Remove' }))) return false
    return remove('reject', id)
  },
  delete: async (id) => {
    const note = "Its attached receipt is removed too. This can't be undone."
    if (!(await openDialog({ title: 'Delete this expense permanently?', note, okText: 'Delete' }))) return false
    return remove('delete', id)
  },
}

async function remove(what: string, id: string): Promise<boolean> {
  const isAnswered = await decide(what, supa.from('expenses').delete().eq('id', id).select('id'))
  // The form can't change an expense that is gone.
  if (isAnswered && writing.edited === id) cancelEdit()
  return isAnswered
}

type Decision = PromiseLike<{ data: { id: string }[] | null; error: { message: string } | null }>

/** Whether there was an answer, after which the expense is shown as it is stored. */
async function decide(what: string, decision: Decision): Promise<boolean> {
  const answer = await decision
  if (answer.error) toast(`Couldn't ${what}: ${explain(answer.error.message)}`)
  else await hasChanged(answer)
  return !answer.error
}

async function read(id: string): Promise<WholeExpense | null> {
  try {
    return await wholeExpense(id)
  } catch {
    toast('This expense could not be opened. Check your connection, then try again.')
    return null
  }
}
