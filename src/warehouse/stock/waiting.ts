import { setBadge } from '../../core/page'

const waiting = { requests: 0, movements: 0 }

/** What waits for the office's word on costs, in the menu and on its tab. */
export function countWaiting(kind: keyof typeof waiting, count: number): void {
  waiting[kind] = count
  for (const badge of ['badge-warehouse', 'badge-wh-costing']) setBadge(badge, waiting.requests + waiting.movements)
}
