import { today10 } from '../../core/format'
import { type Rhythm, upcomingVisits } from './dates'

type Plan = Rhythm & { id: string; worker?: string | null }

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

/** The visits of plans from today on as they will take place, in the order of their days. */
export function plannedVisits<Of extends Plan, Record extends Happened>(
  plans: Of[],
  records: Record[],
  days: number,
  today = today10(),
): PlannedVisit<Of, Record>[] {
  const happened = new Map(records.map((record) => [visitKey(record.schedule_id, record.visit_date), record]))
  const visits = plans.flatMap((plan) =>
    upcomingVisits(plan, days, today).map((date) => {
      const key = visitKey(plan.id, date)
      const record = happened.get(key)
      return { key, plan, date, record, day: record?.moved_to || date, worker: record?.worker || plan.worker || null }
    }),
  )
  return visits.sort((one, other) => compare(one.day, other.day) || compare(one.date, other.date))
}

const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)
