import { today10 } from '../../core/format'

const SOON = 14
const DAY = 86_400_000

/** How a date of the next service stands: 0 has time, 1 is due within two weeks, 2 is overdue. */
export function svcDue(date: string | null | undefined, today = today10()): 0 | 1 | 2 {
  if (!date) return 0
  const days = (Date.parse(date) - Date.parse(today)) / DAY
  return days < 0 ? 2 : days <= SOON ? 1 : 0
}
