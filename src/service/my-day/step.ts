import { aboutVisit, afterStep } from '../../business/visits/steps'
import { qCall } from '../../core/sync/write'
import type { Job } from './crew'

/** What is known of a visit after a step: its stages and, after a report, the report as it is stored now. */
export type Filed = Record<string, any>

/** Tells of a step at a visit. Without signal it waits on the phone, which counts as told; a refusal is thrown. */
export async function takeStep(job: Job, procedure: string, details: Filed): Promise<Filed> {
  const step = { p_job: job.id, ...details }
  const { error, answer, queued } = await qCall(procedure, step, aboutVisit(job.id))
  if (error) throw error
  return queued ? { ...afterStep(job, { table: procedure, payload: step }), waits: true } : { ...answer, waits: false }
}
