/*
 * Ends the running shift and begins one at another job in a single step, by way of a dialog.
 * `openSwitch` fills the dialog from `crew.openEntry` and `confirmSwitch` reads it back; without
 * an open shift both do nothing. `switchTo` checks the site, builds both rows and hands them to
 * `saveSwitch` together. A text that it answers is shown while the dialog stays open; no text
 * closes it.
 */
import { busy } from '../../core/busy'
import { uuid } from '../../core/device/ids'
import { setOpenShift } from '../../core/device/open-shift'
import { getLoc } from '../../core/device/position'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { distanceText } from '../../core/point'
import { clockAhead, rightNow } from '../../core/right-time'
import { crew, likelyJobs } from '../context'
import { dropShift, saveSwitch } from '../hours'
import { offerJobs } from '../jobs'
import type { Shift } from '../shift'
import { checkSite } from './geofence'
import { isOverdue } from './open-shift'
import { _fullRow, breakEnded, TIMED_WRONG } from './row'
import { _swGeoCheck } from './site-line'
import { holdJob, showClock } from './view'

export function openSwitch(): void {
  const shift = crew.openEntry
  if (!shift) return
  // Own jobs come first, in their likely order, then all others, so there is a suggestion even if
  // the current job is the only one of their own.
  const next = [...likelyJobs(), ...crew.jobs].find(({ id }) => id !== shift.job_id)
  void offerJobs($<HTMLSelectElement>('sw-job')!, { chosen: next?.id }).catch(console.warn)
  $<HTMLSelectElement>('sw-cost')!.value = shift.cost_category ?? ''
  say('sw-msg')
  showModal($<HTMLDialogElement>('switch-modal')!)
  void _swGeoCheck()
}

export async function confirmSwitch(): Promise<void> {
  const shift = crew.openEntry
  if (!shift) return
  const job = $<HTMLSelectElement>('sw-job')!.value
  if (!job) return say('sw-msg', 'Pick a job to switch to.', 'err')
  await busy($('sw-confirm'), async () => {
    say('sw-msg', 'Switching…')
    const fault = await switchTo(job, shift).catch(({ message }: Error) => `Couldn't switch: ${message}`)
    if (fault) say('sw-msg', fault, 'err')
    else $<HTMLDialogElement>('switch-modal')!.close()
  })
}

/** Ends one shift and begins the next. Answers what went wrong. */
async function switchTo(job: string, shift: Shift): Promise<string | undefined> {
  const position = await getLoc()
  // Somebody may have thought better of it by then.
  if (!$<HTMLDialogElement>('switch-modal')!.open) return
  const { distance, offSite } = checkSite(crew.jobCoord[job], position, crew.geoRadius)
  if (offSite) return `⛔ You're ${distanceText(distance!)} from that site — move closer to switch.`
  const { lat = null, lng = null } = position ?? {}

  // Both rows share this one time, so the old shift ends exactly where the new one begins, with
  // neither a gap nor an overlap.
  const now = new Date().toISOString()
  const start: Shift = {
    id: uuid(),
    clock_in: now,
    job_id: job,
    cost_category: $<HTMLSelectElement>('sw-cost')!.value || null,
    in_lat: lat,
    in_lng: lng,
    geo_distance: distance,
  }
  const next = _fullRow(start, { flagged_review: clockAhead() !== 0 })
  // The phone had another time when the shift began, and may have been put right since.
  const isTimedWrong = Boolean(shift.flagged_review || clockAhead())
  const last = _fullRow(shift, {
    ...breakEnded(shift, now),
    clock_out: now,
    out_lat: lat,
    out_lng: lng,
    breaks_taken: shift.breaks_taken ?? null,
    injured: false,
    hours_accurate: true,
    flagged_review: isTimedWrong || isOverdue(shift, rightNow().getTime()),
    task_notes: `Switched job${isTimedWrong ? ` · ${TIMED_WRONG}` : ''}`,
  })
  const [ended, begun] = await saveSwitch(last, next, () => setOpenShift(crew.user.id, next))
  // `crew.openEntry` is still the old shift here; only the phone's note has to be put back.
  if (ended.error) {
    setOpenShift(crew.user.id, shift)
    // The office may have ended it meanwhile.
    void crew.refresh()
    return `Couldn't switch: ${ended.error.message}`
  }
  // Half a switch: the old shift is closed, so nothing is open now. The picked job is held before
  // `showClock` runs, which then offers it for an ordinary clock-in.
  if (begun.error) {
    dropShift(next)
    holdJob(job)
  }
  crew.openEntry = begun.error ? null : next
  showClock()
  void crew.refresh()
  if (begun.error) {
    return `Couldn't switch: Your previous shift was closed, but the new one couldn't start: ${begun.error.message}`
  }
}
