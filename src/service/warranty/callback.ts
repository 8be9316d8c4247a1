import { daysBetween } from '../../business/visits/dates'
import { today10 } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'

export type Callback = Database['public']['Tables']['callbacks']['Row']

/** Days after which a customer has waited too long. */
const LONG = 14

const STATUS = new Map([
  ['open', ['Open', 'unpaid']],
  ['scheduled', ['Scheduled', 'sent']],
  ['in_progress', ['In progress', 'sent']],
  ['resolved', ['Resolved', 'paid']],
  ['closed', ['Closed', 'plain']],
])

export function callbackPill({ status }: Callback): Markup {
  const [label, look] = STATUS.get(status) ?? [status, 'plain']
  return html`<span class="pill ${look}">${label}</span>`
}

export const isOpen = ({ status }: Pick<Callback, 'status'>) => status !== 'resolved' && status !== 'closed'

/** The days that an open callback has waited for, when they are too many. */
export function overdueDays(callback: Pick<Callback, 'status' | 'reported_on'>, today = today10()): number {
  const days = isOpen(callback) && callback.reported_on ? daysBetween(callback.reported_on, today) : 0
  return days > LONG ? days : 0
}
