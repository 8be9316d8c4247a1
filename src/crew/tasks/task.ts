import { asRequested } from '../../business/preferred-time'
import { readDate, today10 } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'

type Row = Database['public']['Tables']['worker_tasks']['Row']

/** A task as lists hold it: they know whether there are photos, and leave them where they are. */
export type Task = Omit<Row, 'photo_before' | 'photo_after' | 'request_token'> & {
  has_photo_before: boolean
  has_photo_after: boolean
  /** What a customer reported; the crew has it at hand until the work is done. */
  photo_before?: string | null
  /** Something of it is still on this phone. */
  waits?: boolean
}

export interface Step {
  t: string
  d: boolean
}

export const PRIORITIES = [
  { value: 'low', label: 'Low' },
  { value: 'medium', label: 'Medium' },
  { value: 'high', label: 'High' },
  { value: 'critical', label: 'Critical' },
]

type Dated = Pick<Task, 'status' | 'due_date'>
type Listed = Dated & Pick<Task, 'priority' | 'created_at'>

export function stepsOf({ steps }: { steps: unknown }): Step[] {
  return Array.isArray(steps) ? steps.map(({ t, d }) => ({ t: String(t ?? ''), d: Boolean(d) })) : []
}

export function instructionsOf({
  description,
  client_notes,
}: Pick<Task, 'description' | 'client_notes'>): Markup | null {
  const text = description || client_notes
  return text ? asRequested(text) : null
}

/** For how many days something has waited beyond its day; 0 while it hasn't. */
export function daysOverdue({ status, due_date }: Dated, today = today10()): number {
  if (status === 'done' || !due_date) return 0
  return Math.max(0, Math.round((Date.parse(today) - Date.parse(due_date)) / 86_400_000))
}

/** What has to be done first comes first; what is done comes last. */
export function byUrgency<Item extends Listed>(tasks: Item[], today = today10()): Item[] {
  const rank = ({ priority }: Item) => ['critical', 'high', 'medium', 'low'].indexOf(priority ?? '')
  // One of another kind counts as medium.
  const standing = (task: Item) => (rank(task) < 0 ? 2 : rank(task))
  const later = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)
  return [...tasks].sort(
    (one, other) =>
      Number(one.status === 'done') - Number(other.status === 'done') ||
      Number(!daysOverdue(one, today)) - Number(!daysOverdue(other, today)) ||
      later(one.due_date ?? '9999', other.due_date ?? '9999') ||
      standing(one) - standing(other) ||
      later(other.created_at, one.created_at),
  )
}

export function priorityPill({ priority }: Pick<Task, 'priority'>): Markup | false {
  if (priority === 'critical') return html`<span class="pill overdue"><span class="pic">🔴 </span>CRITICAL</span>`
  if (priority === 'high') return html`<span class="pill unpaid">High</span>`
  return priority === 'medium' && html`<span class="pill"><span class="pic">● </span>Medium</span>`
}

const REPEATS = new Map([
  ['daily', 1],
  ['weekly', 7],
  ['biweekly', 14],
])

/** The day after `from` on which a task is due again, counted from today where it had none. */
export function _taskNextDue(rule: string | null, from: string | null, today = new Date()): string | null {
  const day = from ? readDate(from) : new Date(today)
  const days = REPEATS.get(rule ?? '')
  if (!day || !(days || rule === 'monthly')) return null
  // A month that lacks the day hands it on to the next.
  if (days) day.setDate(day.getDate() + days)
  else day.setMonth(day.getMonth() + 1)
  return today10(day)
}

/** What a task that has to be done again loses. What was reported, the hours and the ticked steps stay. */
export const REOPENED = {
  status: 'open',
  done_at: null,
  completed_at: null,
  done_by: null,
  photo_after: null,
  completion_notes: null,
  completed_signed: null,
  reviewed_at: null,
  reviewed_by: null,
}

/** The steps of a text that has one a line. */
export function stepsIn(text: string): Step[] {
  const lines = text.split('\n').map((line) => line.trim())
  return lines.filter(Boolean).map((t) => ({ t, d: false }))
}
