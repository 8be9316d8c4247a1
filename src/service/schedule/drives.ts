import { grouped } from '../../core/lists/grouped'
import { WF } from '../../core/namespace'
import { pointOf } from '../../core/point'
import type { Job } from './reading'
import { gapBetween, minutesOf } from './times'

export interface Drive {
  min: number
  km: number
  /** Minutes that are booked for it. */
  gap: number
  tight: boolean
}

type Route = { km: number; min: number | null } | null

declare global {
  interface Window {
    /** The routes that were asked for, those without an answer too. */
    __wfDriveCache?: Map<string, Route>
  }
}

/** The drives of a day by the job that each leads to. */
export async function drivesBetween(jobs: Job[]): Promise<Map<string, Drive>> {
  const drives = new Map<string, Drive>()
  const { driveRoute } = WF
  if (!driveRoute) return drives
  const placed = jobs.filter((job) => job.lead_worker && pointOf(job) && minutesOf(job.scheduled_start_time) !== null)
  for (const round of grouped(placed, ({ lead_worker }) => lead_worker).values()) {
    round.sort((one, other) => minutesOf(one.scheduled_start_time)! - minutesOf(other.scheduled_start_time)!)
    for (const [at, job] of round.slice(1).entries()) {
      const route = await routeBetween(round[at]!, job)
      if (!route?.min) continue
      const gap = gapBetween(round[at]!, job)
      drives.set(job.id, { min: route.min, km: route.km, gap, tight: gap < route.min })
    }
  }
  return drives
}

async function routeBetween(one: Job, next: Job): Promise<Route> {
  const routes = (window.__wfDriveCache ??= new Map())
  const [from, to] = [pointOf(one)!, pointOf(next)!]
  const key = `${from.lat},${from.lng}|${to.lat},${to.lng}`
  if (!routes.has(key)) routes.set(key, await WF.driveRoute!(from, to).catch(() => null))
  return routes.get(key) ?? null
}
