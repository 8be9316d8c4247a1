/*
 * Turns a tap on the clock button into a running shift. The gates and a look for a shift on
 * another device run beside the search for the position, and their early returns make no shift
 * here. Only then is the shift put together and passed to open(), which keeps it on the phone and
 * shows the clock before sending it. So the network can't delay the start, but a refusal takes the
 * shift back.
 */
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { getOpenShift, setOpenShift } from '../../core/device/open-shift'
import { getLoc } from '../../core/device/position'
import { openDialog } from '../../core/dialog'
import { $ } from '../../core/page'
import { distanceText } from '../../core/point'
import { clockAhead } from '../../core/right-time'
import { isOffline } from '../../core/sync/replay'
import { toast } from '../../core/toast'
import { crew } from '../context'
import { dropShift, savePunch } from '../hours'
import { within } from '../session'
import type { Shift } from '../shift'
import { findStop } from './gates'
import { checkSite, type SiteCheck } from './geofence'
import { tellOtherDevice } from './other-device'
import { openPaper } from './signature'
import { holdJob, label, showClock, showClockedOut } from './view'

declare global {
  interface Window {
    __clockBusy?: boolean
  }
}

/** Each tap would make a shift of its own, so a second one waits for the first. */
export async function clockIn(): Promise<void> {
  if (window.__clockBusy) return
  window.__clockBusy = true
  const start = () => begin($<HTMLSelectElement>('job-select')!.value, $<HTMLSelectElement>('cost-cat')!.value)
  // The flag is cleared in finally, also when begin() throws; otherwise the button would stay dead
  // until the page is loaded again.
  await busy($('clock-btn'), start).finally(() => (window.__clockBusy = false))
}

async function begin(job: string, costCategory: string): Promise<void> {
  // The tap counts, however long the phone then looks for itself: in a pocket it may fall asleep over it.
  const tapped = new Date().toISOString()
  label($('clock-status')!, 'clock.locating', 'Getting your location…')
  // Not awaited yet: the phone looks for itself while the network is asked, and a tap that is
  // turned down doesn't wait for the position.
  const locating = getLoc()
  const [stop, isOn] = await Promise.all([findStop(job), isOnElsewhere()])
  // A shift that already runs goes before the gates, as there is nothing left to clock in to.
  if (isOn) return tellOtherDevice()
  if (stop) {
    showClockedOut()
    // A paper can be signed on the spot, so it is opened; other stops end the attempt with their
    // message.
    if (stop.paper) return openPaper(stop.paper, stop.message)
    toast(stop.message)
    return window.scrollTo(0, 0)
  }
  const position = await locating
  const check = checkSite(crew.jobCoord[job], position, crew.geoRadius)
  const note = check.offSite ? await askWhyOffSite(job, check) : null
  // The note begins with fixed words and can't be empty, so having none means that the dialog was
  // left.
  if (check.offSite && !note) return showClockedOut()
  // After the dialog the shift begins at the answer, so thinking about the reason isn't paid;
  // otherwise it begins at the tap.
  await open({
    id: uuid(),
    worker: crew.user.id,
    employer: crew.profile.employer ?? null,
    job_id: job || null,
    cost_category: costCategory || null,
    clock_in: note ? new Date().toISOString() : tapped,
    in_lat: position?.lat ?? null,
    in_lng: position?.lng ?? null,
    geo_distance: check.distance,
    geo_flag: check.offSite,
    note,
    flagged_review: clockAhead() !== 0,
    ...(crew._breaksCol && { breaks: [], active_break_start: null }),
  })
}

/** Two devices of a person would make two shifts of one. This one may not have looked since the other was used. */
async function isOnElsewhere(): Promise<boolean> {
  if (isOffline()) return false
  const open = supa.from('time_entries').select('id').in('worker', crew.selves).is('clock_out', null).limit(1)
  // An answer that falls back to no data counts as not on the clock: a bad connection must not
  // keep anybody from working.
  const { data } = await within<{ data: unknown[] | null }>(open.retry(false), { data: null })
  if (!data?.length) return false
  await crew.refresh()
  return crew.openEntry !== null
}

async function askWhyOffSite(job: string, { distance, radius }: SiteCheck): Promise<string | null> {
  showClockedOut()
  const away = distanceText(distance!)
  const answer = await openDialog({
    title: "📍 You're away from the jobsite",
    note:
      `GPS puts you about ${away} from ${crew.jobName[job] ?? 'the site'} (site limit ${radius} m). ` +
      "You can still clock in — just tell the office why. It's recorded on this shift.",
    fields: [
      {
        name: 'why',
        type: 'textarea',
        label: 'Reason for clocking in away from the site',
        placeholder: 'e.g. Picking up material at the supplier · parked down the block · GPS reading is off',
        required: true,
      },
    ],
    okText: 'Clock in off-site',
  })
  // At 2.5 km, "Fetching fittings " becomes "📍 Off-site clock-in (2.5 km from site): Fetching
  // fittings".
  return answer && `📍 Off-site clock-in (${away} from site): ${answer.why.trim()}`
}

/** The phone keeps the shift first: whatever happens to the connection, its owner is on the clock. */
async function open(shift: Shift): Promise<void> {
  // Another page of this phone was faster.
  if (getOpenShift(crew.user.id)) return crew.refresh()
  // Read before the clock is redrawn, to give the choice back after a refusal. An empty string is
  // a choice too, for no job, so only undefined counts as none.
  const { chosen } = $('job-select')!.dataset
  setOpenShift(crew.user.id, shift)
  crew.openEntry = shift
  showClock()
  const { error } = await savePunch(shift)
  // A refusal undoes both copies, the one on the phone and openEntry, before the clock is drawn
  // again.
  if (error) {
    dropShift(shift)
    crew.openEntry = null
    if (chosen !== undefined) holdJob(chosen)
    showClock()
    $('clock-status')!.textContent = "Couldn't clock in."
    await openDialog({ title: "Couldn't clock you in", note: error.message, okText: 'OK' })
  }
  void crew.refresh()
}
