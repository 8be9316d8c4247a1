/*
 * Picks the open or the completed tasks out of a list and sorts them for display. Both sorts work
 * on the array that filter has just made, so the caller's list keeps its order.
 */
import type { Task } from './reading'

/**
 * The columns that the sorting reads; a caller's richer rows come back with their own type.
 */
type Listed = Pick<Task, 'status' | 'priority' | 'created_at' | 'done_at' | 'completed_at' | 'reviewed_at'> & {
  worker: string | null
}

/**
 * Whatever is neither 'triage' nor 'done' counts as open, an unfamiliar status too.
 */
export function isOpen({ status }: Pick<Task, 'status'>): boolean {
  return status !== 'triage' && status !== 'done'
}

/** Done, and nobody has looked at it yet. */
export function isUnverified({ status, reviewed_at }: Pick<Task, 'status' | 'reviewed_at'>): boolean {
  return status === 'done' && !reviewed_at
}

/**
 * done_at wins; completed_at counts where done_at is null.
 */
export function completedAt({ done_at, completed_at }: Pick<Task, 'done_at' | 'completed_at'>): string | null {
  return done_at ?? completed_at
}

/** By person; what is urgent first, then the newest. */
export function openTasks<Row extends Listed>(tasks: Row[], nameOf: (worker: string | null) => string): Row[] {
  const rank = ({ priority }: Row) => (priority === 'critical' ? 0 : priority === 'high' ? 1 : 2)
  return tasks
    .filter(isOpen)
    .sort(
      (one, other) =>
        nameOf(one.worker).toLowerCase().localeCompare(nameOf(other.worker).toLowerCase()) ||
        rank(one) - rank(other) ||
        Date.parse(other.created_at) - Date.parse(one.created_at),
    )
}

/** What waits for a look first, then the latest. */
export function completedTasks<Row extends Listed>(tasks: Row[]): Row[] {
  // A task without a readable date gets 0 and so comes last in its group.
  const when = (task: Row) => Date.parse(completedAt(task) ?? '') || 0
  return tasks
    .filter(({ status }) => status === 'done')
    .sort((one, other) => Number(isUnverified(other)) - Number(isUnverified(one)) || when(other) - when(one))
}
