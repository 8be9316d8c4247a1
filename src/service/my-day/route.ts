import { nnRoute } from '../../business/route'
import type { Rhythm } from '../../business/visits/dates'
import { isOpen, type PlannedVisit, plannedVisits, visitKey } from '../../business/visits/planned'
import { pointOf } from '../../core/point'
import type { Database } from '../../core/tables'

type Tables = Database['public']
export type Plan = Rhythm & Tables['Functions']['my_service_schedules']['Returns'][number]
export type Visit = Partial<Tables['Tables']['crew_service_visits']['Row']> & {
  schedule_id: string
  visit_date: string
}
export type Stop = PlannedVisit<Plan, Visit>

/** As far ahead as a route shows stops. */
const DAYS_AHEAD = 14

/**
 * The stops of somebody's round, by day: first those that were left open, whoever forgot to finish or works at night. Those of
 * today that are still to do come in the order of a short drive.
 */
export function stopsOf(plans: Plan[], visits: Visit[], person: string, today: string, days = DAYS_AHEAD): Stop[] {
  const stops = plannedVisits(plans, visits, days, today).filter(({ worker }) => worker === person)
  const open = stops.filter((stop) => stop.day === today && isOpen(stop))
  // Without all positions nobody can say which way is short.
  if (!open.every(({ plan }) => pointOf(plan))) return stops
  const driven = nnRoute(open.map((stop) => ({ stop, lat: stop.plan.lat, lng: stop.plan.lng })))
  return stops.map((stop) => (open.includes(stop) ? driven.shift()!.stop : stop))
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
