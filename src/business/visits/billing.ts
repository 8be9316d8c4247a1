import { uuid } from '../../core/device/ids'
import { money2 } from '../../core/money'
import { dayAfter } from '../calendar'
import { weekdayOf } from './dates'

interface Plan {
  id: string
  customer_id?: string | null
  customer_name?: string | null
}

interface Visit {
  schedule_id: string
  price: number | null
}

/** What one customer has to pay for finished visits. */
export interface VisitGroup<V, P> {
  /** The id of the invoice that it becomes: tried again, it is the same one. */
  id: string
  name: string
  customer_id: string | null
  visits: { visit: V; plan: Partial<P> }[]
  total: number
}

/** Finished visits by customer: by the record, or where there is none, by the name. */
export function groupVisits<V extends Visit, P extends Plan>(
  visits: V[],
  plans: Record<string, P>,
): VisitGroup<V, P>[] {
  const groups = new Map<string, VisitGroup<V, P>>()
  for (const visit of visits) {
    const plan: Partial<P> = plans[visit.schedule_id] ?? {}
    const name = plan.customer_name || '—'
    const key = plan.customer_id ? `id:${plan.customer_id}` : `nm:${name.trim().toLowerCase()}`
    const group = groups.get(key) ?? { id: uuid(), name, customer_id: plan.customer_id || null, visits: [], total: 0 }
    groups.set(key, group)
    group.visits.push({ visit, plan })
    group.total = money2(group.total + Number(visit.price))
  }
  return [...groups.values()]
}

/** Whether a finished visit is to be billed by now: at once, or when its week or month is over. */
export function isDue(visitDate: string, period: string | null | undefined, today: string): boolean {
  if (period === 'weekly') return visitDate < dayAfter(today, -weekdayOf(today))
  if (period === 'monthly') return visitDate < `${today.slice(0, 7)}-01`
  return true
}
