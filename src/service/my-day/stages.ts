import { supa } from '../../core/client'
import { getLoc } from '../../core/device/position'
import { openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { fixed } from '../../core/format'
import { forget, keep, recallData } from '../../core/memory'
import { WF } from '../../core/namespace'
import { pause } from '../../core/pause'
import { type Point, pointOf } from '../../core/point'
import { rightNow } from '../../core/right-time'
import { toast } from '../../core/toast'
import { crew, type Job, jobOf } from './crew'
import { reportArrival, reportWork } from './report'
import { type Filed, takeStep } from './step'

export type Stage = 'confirmed' | 'en_route' | 'late' | 'arrived' | 'done'

const STAMPS = [
  'client_confirmed_at',
  'en_route_at',
  'en_route_eta_min',
  'arrived_at',
  'work_done_at',
  'waits',
] as const
const LATE_BY = 15
/** How long a way is looked for that nobody needs to go on. */
const PATIENCE = 10_000
const SHORTEST_DRIVE = 0.3

const RECENTLY: PositionOptions = { timeout: 6000, maximumAge: 120_000 }
const driveKey = (job: string) => `wf_drive_${job}`

/** Takes a visit one stage on. `redraw` shows how it stands now. */
export async function moveOn(id: string, stage: Stage, redraw: () => void): Promise<void> {
  const job = jobOf(id)
  if (!job) return
  const tapped = rightNow().toISOString()
  let told: Filed
  try {
    const minutes = stage === 'en_route' ? await leaveFor(job) : stage === 'late' ? LATE_BY : null
    // The report of the work finishes the visit by itself; without one the visit is finished all the same.
    told = (stage === 'done' && (await reportWork(job))) || (await tell(job, stage, minutes, tapped))
    learn(id, told, stage)
    redraw()
  } catch (error) {
    // It may be on another day by now.
    void crew().learn().then(redraw)
    return toast(`Couldn't update: ${explain((error as Error).message)}`)
  }
  if (told.sms && (stage === 'en_route' || stage === 'late')) toast('📱 Customer texted')
  if (stage !== 'arrived') return
  await logDrive(job).catch(() => {})
  // Whoever skips it, or can't send it, finds it on the card.
  const filed = await reportArrival(job).catch(() => null)
  if (!filed) return
  learn(id, filed)
  redraw()
}

export function tell(job: Job, p_stage: Stage, p_eta_min: number | null, p_at: string): Promise<Filed> {
  return takeStep(job, 'worker_visit_status', { p_stage, p_eta_min, p_at, p_day: job.scheduled_date })
}

/** The page may have read its jobs anew meanwhile, so the visit is looked up again. */
export function learn(id: string, told: Filed, stage?: Stage): void {
  const job = jobOf(id)
  if (!job) return
  const stamps = STAMPS.filter((name) => told[name] != null).map((name) => [name, told[name]])
  Object.assign(job, Object.fromEntries(stamps))
  if (stage === 'en_route' || stage === 'confirmed') job.schedule_ack_at ??= rightNow().toISOString()
  crew().keepJob(job)
}

/** Notes where the drive begins, and answers how many minutes it takes, where that can be found out. */
async function leaveFor(job: Job): Promise<number | null> {
  const position = await getLoc(RECENTLY)
  if (!position) return null
  keep(driveKey(job.id), JSON.stringify({ ...position, t: Date.now() }))
  return (await routeTo(job, position))?.min || null
}

async function routeTo(job: Job, from: Point) {
  const to = pointOf(job) ?? job.address
  return to && WF.driveRoute ? Promise.race([WF.driveRoute(from, to), pause(PATIENCE)]) : null
}

/** Offers to log the drive that has just ended, and forgets it either way. */
async function logDrive(job: Job): Promise<void> {
  const begun = recallData(driveKey(job.id))
  if (!begun) return
  try {
    const route = await routeTo(job, begun)
    if (!route || route.km <= SHORTEST_DRIVE) return
    const km = Number(route.km.toFixed(1))
    const sure = await openDialog({
      title: `Log this drive? ${fixed(km, 1)} km to ${job.name || 'site'}`,
      note: "It goes on your mileage list AND on this visit's record.",
      okText: 'Continue',
    })
    if (sure) await log(job, km)
  } finally {
    forget(driveKey(job.id))
  }
}

async function log(job: Job, km: number): Promise<void> {
  const [from, to, purpose] = ['En route start', job.name || job.address || 'site', 'To site']
  const drive = { p_job: job.id, p_km: km, p_from: from, p_to: to, p_purpose: purpose }
  const { data, error } = await supa.rpc('worker_log_mileage', drive)
  if (data?.amount) toast(`Drive logged — ${data.km} km`)
  // Where the answer was lost the drive may be logged, and nobody is paid for it twice.
  if (!error || isConnectionLost(error.message)) return
  const { user, profile } = crew()
  const row = { employer: profile.employer!, worker: user.id, log_date: crew().today(), from_label: from, to_label: to }
  await supa.from('mileage_logs').insert({ ...row, km, purpose })
}
