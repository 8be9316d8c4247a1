import { dateFormat } from '../../core/format'
import type { Database } from '../../core/tables'

export type Timer = Database['public']['Tables']['safety_checkins']['Row']

/** Whole minutes until somebody has to check in, below 0 once that is late. */
export function minutesLeft({ due_at }: Pick<Timer, 'due_at'>, now = Date.now()): number {
  // Half a minute late is not late yet.
  return Math.round((Date.parse(due_at) - now) / 60_000) || 0
}

const moments = dateFormat({ dateStyle: 'medium', timeStyle: 'short' })
const clock = dateFormat({ hour: '2-digit', minute: '2-digit' })

export const moment = (at: string | null) => (at ? moments.format(new Date(at)) : '')
export const clockTime = (at: string | null) => (at ? clock.format(new Date(at)) : '')
