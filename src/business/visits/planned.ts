import { dayAfter } from '../calendar'
import { type Rhythm, visitDays } from './dates'

type Plan = Rhythm & {
  id: string
  worker?: string | null
  active?: boolean | null
  /** Planned days before this one count as settled, as the backend keeps it. */
  open_since?: string | null
}

/** What happened to one planned date: it was moved, given to somebody else, started, finished or skipped. */
interface Happened {
  schedule_id: string
  visit_date: string
  moved_to?: string | null
  worker?: string | null
  status?: string | null
}

export interface PlannedVisit<Of, Record> {
  /** The plan and the planned date, which tell visits apart. */
  key: string
  plan: Of
  /** The planned date, which stays when the visit is moved. */
  date: string
  record: Record | undefined
  /** When it really takes place, and who goes. */
  day: string
  worker: string | null
}

export const visitKey = (plan: string, date: string) => `${plan}|${date}`

export function visitOf(key: string): { schedule_id: string; visit_date: string } {
  const [schedule_id = '', visit_date = ''] = key.split('|')
  return { schedule_id, visit_date }
}

/** When a visit really took place, as customers know it. */
export const dayOfVisit = (record: { visit_date?: string | null; moved_to?: string | null }) =>
  record.moved_to || record.visit_date

/** Whether a visit is still to be done or finished: somebody goes there. */
export const isOpen = ({ record }: { record?: Pick<Happened, 'status'> | undefined }) =>
  record?.status !== 'done' && record?.status !== 'skipped'

/** Whether nobody has begun with it, so that it can still be moved. */
export const isPlanned = ({ record }: { record?: Pick<Happened, 'status'> | undefined }) =>
  !record?.status || record.status === 'planned'

/**
 * What is planned: the visits of plans from today on as they will take place, and before them those of earlier days that nobody has
 * settled, in the order of their days. Of a plan that has ended only what was begun is left.
 */
export function plannedVisits<Of extends Plan, Record extends Happened>(
  plans: Of[],
  records: Record[],
  days: number,
  today: string,
): PlannedVisit<Of, Record>[] {
  const last = dayAfter(today, days)
  const happened = new Map(records.map((record) => [visitKey(record.schedule_id, record.visit_date), record]))
  const planned = plans
    .filter(({ active }) => active !== false)
    .flatMap((plan) => {
      const from = [plan.open_since || today, today].sort()[0]!
      return visitDays(plan, from, last).map((date) => visitAt(plan, date, happened.get(visitKey(plan.id, date))))
    })
  const known = new Set(planned.map(({ key }) => key))
  const byId = new Map(plans.map((plan) => [plan.id, plan]))
  // Moved here from far ahead, or left open from before.
  const others = records.flatMap((record) => {
    const plan = byId.get(record.schedule_id)
    const visit = plan && visitAt(plan, record.visit_date, record)
    return visit && !known.has(visit.key) && (visit.day <= last || visit.date <= last) ? visit : []
  })
  return [...planned, ...others]
    .filter((visit) =>
      visit.plan.active === false ? visit.record?.status === 'started' : visit.day >= today || isOpen(visit),
    )
    .sort((one, other) => compare(one.day, other.day) || compare(one.date, other.date))
}

/** A visit where it stands. Whoever is to go is named by its record, once there is one: nobody, where that names nobody. */
export function visitAt<Of extends Plan, Record extends Happened>(
  plan: Of,
  date: string,
  record: Record | undefined,
): PlannedVisit<Of, Record> {
  const worker = record?.worker || (record && isPlanned({ record }) ? null : plan.worker || null)
  return { key: visitKey(plan.id, date), plan, date, record, day: record?.moved_to || date, worker }
}

const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)
