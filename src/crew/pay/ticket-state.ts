/*
 * Turns an expiry date into a label and a pill class by counting the days from today.
 */
import { readDate, today10 } from '../../core/format'
import type { Ticket } from '../context'

const DAY = 86_400_000
const SOON = 30

/** How long a ticket still holds. It counts through its last day. */
export function ticketState(
  { expiry_date, is_verified }: Partial<Ticket>,
  now = new Date(),
): [text: string, pill: string] {
  const last = readDate(expiry_date)
  if (!last) return is_verified === false ? ['unverified', 'unpaid'] : ['on file', 'paid']
  // Rounding absorbs a clock change: 30 days less an hour are 29.96, which still gives 30.
  const left = Math.round((last.getTime() - readDate(today10(now))!.getTime()) / DAY)
  if (left < 0) return ['expired', 'overdue']
  return left <= SOON ? [`${left}d left`, 'unpaid'] : ['valid', 'paid']
}
