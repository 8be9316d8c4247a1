import { supa } from '../../core/client'
import type { Database } from '../../core/tables'
import { today } from '../context'
import { _taskNextDue } from './task'

type Row = Database['public']['Tables']['worker_tasks']['Row']
type Repeating = Pick<Row, 'id' | 'due_date' | 'recurrence_rule'>

/** Makes the next one of a repeating task that was done. Where that fails, the task keeps its rule, and reading it again makes up for it. */
export async function _spawnTaskRecurrence(task?: Repeating | null): Promise<boolean> {
  const due = task && _taskNextDue(task.recurrence_rule, task.due_date ?? today())
  return Boolean(due && (await supa.rpc('repeat_task', { p_task: task.id, p_due: due })).data)
}

/**
 * Makes the next ones that are still missing: the connection may have dropped between the end of a task and the one that follows it.
 * Answers whether there are any.
 */
export async function repeatDone(tasks: (Repeating & Pick<Row, 'status'>)[]): Promise<boolean> {
  const left = tasks.filter(({ status, recurrence_rule }) => status === 'done' && recurrence_rule)
  return (await Promise.all(left.map(_spawnTaskRecurrence))).some(Boolean)
}
