import { nnRoute } from '../../business/route'
import type { Rhythm } from '../../business/visits/dates'
import { type PlannedVisit, plannedVisits, visitKey } from '../../business/visits/planned'
import { today10 } from '../../core/format'
import { pointOf } from '../../core/point'
import type { Database } from '../../core/tables'

type Tables = Database['public']
export type Plan = Rhythm & Tables['Functions']['my_service_schedules']['Returns'][number]
export type Visit = Partial<Tables['Tables']['crew_service_visits']['Row']> & {
  schedule_id: string
  visit_date: string
}
export type Stop = PlannedVisit<Plan, Visit>

/** As far ahead as a route shows stops, and as far back as it shows those that nobody has finished. */
export const DAYS_AHEAD = 14

export const isOpen = ({ record }: Stop) => record?.status !== 'done' && record?.status !== 'skipped'
export const isPlanned = ({ record }: Stop) => !record?.status || record.status === 'planned'

/** The stops of somebody's round, by day; those of today that are still to do in the order of a short drive. */
export function stopsOf(plans: Plan[], visits: Visit[], person: string, today = today10()): Stop[] {
  const inForce = plans.filter(({ active }) => active !== false)
  const planned = plannedVisits(inForce, visits, DAYS_AHEAD, today)
  const stops = [...begun(plans, visits, today), ...planned].filter(({ worker }) => worker === person)
  const open = stops.filter((stop) => stop.day === today && isOpen(stop))
  // Without all positions nobody can say which way is short.
  if (!open.every(({ plan }) => pointOf(plan))) return stops
  const driven = nnRoute(open.map((stop) => ({ stop, lat: stop.plan.lat, lng: stop.plan.lng })))
  return stops.map((stop) => (open.includes(stop) ? driven.shift()!.stop : stop))
}

/**
 * Whoever cleans at night finishes on the next day, and whoever forgot to does it later: unfinished visits are never billed.
 * Whoever is there when the office ends the plan finishes, too.
 */
function begun(plans: Plan[], visits: Visit[], today: string): Stop[] {
  return visits.flatMap((record) => {
    const { schedule_id, visit_date: date, status, worker = null } = record
    const plan = plans.find(({ id }) => id === schedule_id)
    const isLeft = status === 'started' && (date < today || plan?.active === false)
    return plan && isLeft ? { key: visitKey(schedule_id, date), plan, date, record, day: date, worker } : []
  })
}

/** Visits with what was written about them later put over them, field by field. */
export function withLater(visits: Visit[], later: Visit[]): Visit[] {
  const known = new Map<string, Visit>()
  for (const visit of [...visits, ...later]) {
    const key = visitKey(visit.schedule_id, visit.visit_date)
    known.set(key, { ...known.get(key), ...visit })
  }
  return [...known.values()]
}
