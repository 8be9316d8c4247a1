import { supa } from '../../core/client'
import { WF } from '../../core/namespace'
import { pointOf } from '../../core/point'
import type { Job } from './reading'

const MOST = 5

/** Jobs that were looked up: whoever comes back to the board often doesn't ask for them again. */
const asked = new Set<string>()

/** Finds the places of jobs that have only a street, a few at a time, so that routes and maps can show them. */
export async function healAddresses(jobs: Job[]): Promise<void> {
  if (!WF.geocodeAddr) return
  const lost = jobs.filter(
    (job) =>
      job.address &&
      !job.address.includes(',') &&
      !asked.has(job.id) &&
      !pointOf(job) &&
      !(job.en_route_at && !job.arrived_at) &&
      !job.work_done_at,
  )
  for (const job of lost.slice(0, MOST)) {
    asked.add(job.id)
    const found = await WF.geocodeAddr(job.address)
    if (found?.lat == null) continue
    const { lat, lng } = found
    await supa.from('jobs').update({ lat, lng }).eq('id', job.id)
    Object.assign(job, { lat, lng })
  }
}
