import { daysBetween } from '../../business/visits/dates'
import { fmtDate, today10 } from '../../core/format'
import type { Database } from '../../core/tables'

export type Warranty = Database['public']['Tables']['warranties']['Row']

/** Days before its end from which on a warranty is worth a call. */
const SOON = 60

export function warrState({ status, expiry_date }: Pick<Warranty, 'status' | 'expiry_date'>, today = today10()) {
  if (status === 'void') return 'void'
  if (!expiry_date) return 'active'
  const left = daysBetween(today, expiry_date)
  if (left < 0) return 'expired'
  return left <= SOON ? 'expiring' : 'active'
}

/** The same day some months later. What the month lacks of it runs into the next one: nobody loses a day of coverage. */
export function addMonths(day: string, months: number): string {
  const date = new Date(`${day}T00:00Z`)
  date.setUTCMonth(date.getUTCMonth() + months)
  return date.toISOString().slice(0, 10)
}

/** From when to when it covers. */
export function coveragePeriod({ start_date, expiry_date }: Warranty): string {
  return [start_date, expiry_date].map((day) => (day ? fmtDate(day) : '…')).join(' – ')
}
