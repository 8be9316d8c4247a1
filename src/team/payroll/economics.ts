import { hoursOf, isAccepted, type PayRules, totalHours } from '../../business/pay'
import { money2 } from '../../core/money'
import type { PaidShift } from '../team'
import type { Balance } from './figures'

/** What the crew's hours cost and what customers are billed for them, since the business began. */
export interface Economics {
  cost: number
  revenue: number
  /** In percent of the revenue. */
  margin: number
}

/** Whoever has no bill rate is billed at the pay rate times the markup. */
export function economicsOf(balances: Balance[], markup?: number | null): Economics {
  const sum = { cost: 0, revenue: 0 }
  for (const { person, paidHours, cost } of balances) {
    if (!person.active) continue
    sum.cost += cost
    sum.revenue += person.bill_rate == null ? cost * (Number(markup) || 1) : totalHours(paidHours) * person.bill_rate
  }
  const margin = sum.revenue > 0 ? Math.round(((sum.revenue - sum.cost) / sum.revenue) * 100) : 0
  return { cost: money2(sum.cost), revenue: money2(sum.revenue), margin }
}

/** Shifts that are paid though nobody has approved them yet. */
export function unapproved(shifts: PaidShift[], rules?: PayRules): { count: number; hours: number } {
  const waiting = shifts.filter((shift) => shift.clock_out && !shift.approved && isAccepted(shift))
  return { count: waiting.length, hours: hoursOf(waiting, rules) }
}
