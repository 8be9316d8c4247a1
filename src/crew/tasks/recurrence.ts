import { supa } from '../../core/client'
import type { Database } from '../../core/tables'
import { today } from '../context'
import { _taskNextDue } from './task'

type Repeating = Pick<Database['public']['Tables']['worker_tasks']['Row'], 'id' | 'due_date' | 'recurrence_rule'>

/** Makes the next one of a repeating task that was done. Where that fails, the task keeps its rule, and saving it again makes up for it. */
export async function _spawnTaskRecurrence(task?: Repeating | null): Promise<void> {
  const due = task && _taskNextDue(task.recurrence_rule, task.due_date ?? today())
  if (due) await supa.rpc('repeat_task', { p_task: task.id, p_due: due })
}
