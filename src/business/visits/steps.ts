import type { QueuedWrite } from '../../core/sync/queue'
import type { Database } from '../../core/tables'

type Row = Database['public']['Tables']['jobs']['Row']
type Visit = Partial<Row> & { id: string; waits?: boolean; days?: Partial<Row>[] | null }
type Step = Pick<QueuedWrite, 'table' | 'payload'>

/** The calls of a phone about one visit arrive in the order they were made. */
export const aboutVisit = (job: string) => `visit ${job}`

/** What a step that was told from a phone makes of a visit, as the database will. */
export function afterStep(visit: Visit, { table, payload }: Step): Partial<Visit> {
  const {
    p_stage: stage,
    p_at: at = new Date().toISOString(),
    p_eta_min,
    p_report,
    p_photo_before,
    p_photo_after,
  } = payload
  const seen = { schedule_ack_at: visit.schedule_ack_at ?? at }
  if (table === 'worker_ack_schedule') return seen
  if (table === 'worker_visit_report') {
    return {
      report: { ...(visit.report as object | null), ...p_report },
      report_at: at,
      ...(p_photo_before && { photo_before: p_photo_before }),
      ...(p_photo_after && { photo_after: p_photo_after }),
      ...(stage === 'done' && { work_done_at: visit.work_done_at ?? at }),
    }
  }
  if (stage === 'confirmed') return { ...seen, client_confirmed_at: visit.client_confirmed_at ?? at }
  if (stage === 'arrived') return { arrived_at: visit.arrived_at ?? at }
  if (stage === 'done') return { work_done_at: visit.work_done_at ?? at }
  if (visit.arrived_at || (stage === 'late') !== Boolean(visit.en_route_at)) return {}
  return stage === 'late' ? { en_route_eta_min: 15 } : { ...seen, en_route_at: at, en_route_eta_min: p_eta_min }
}

/** Visits as the backend said them, with what still waits on the phone, the oldest first. */
export function withSteps<Known extends Visit>(visits: Known[], waiting: QueuedWrite[]): Known[] {
  return visits.map((visit) => {
    const steps = waiting.filter(({ about }) => about === aboutVisit(visit.id))
    if (!steps.length) return visit
    const days = visit.days?.map((day) => ({ ...day }))
    const stepped = { ...visit, waits: true, ...(days && { days }) }
    for (const step of steps) {
      // What was told of a day that is over says nothing about the one that is planned now.
      const day = days?.find(({ scheduled_date }) => scheduled_date === step.payload.p_day)
      Object.assign(day ?? stepped, afterStep({ ...(day ?? stepped), id: visit.id }, step))
    }
    return stepped
  })
}
