import { earnedIn } from '../../business/earned'
import { fmtHrs } from '../../business/hours'
import { hoursIn, isSalary } from '../../business/pay'
import { thisWeek } from '../../business/pay-period'
import { supa } from '../../core/client'
import { clearOpenShift, getOpenShift } from '../../core/device/open-shift'
import { fmtSince, money } from '../../core/format'
import { $ } from '../../core/page'
import { drawn } from '../../core/pause'
import { rightNow } from '../../core/right-time'
import { isOffline } from '../../core/sync/replay'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { crew, isKnown } from '../context'
import {
  countedShifts,
  type Hours,
  keptHours,
  lostShifts,
  ownPunches,
  readHours,
  readWarehouse,
  savePunch,
} from '../hours'
import { type Punch, type Shift, withPunches } from '../shift'
import { renderMyTimesheet } from '../timesheet/wiring'
import { limitOf, openShiftOf, type Verdict } from './open-shift'
import { checkPhoneClock } from './phone-clock'
import { updateGeoPre } from './site-line'
import { updateSyncHud } from './sync-line'
import { holdJob, showClock } from './view'

/**
 * Views of other areas that show the person's hours or jobs, count in the menu what waits for somebody, or are carried along to
 * places without signal. The backend hears of them in one question.
 */
const OTHERS = [
  'renderEarnings',
  'initWorkerTasks',
  'renderVisits',
  'renderSchedule',
  'wireMaterialOrders',
  'wireWorkOrders',
  'countMine',
] as const

let rounds = 0

/** Draws clock and timesheet from what the phone knows, which takes no connection and no time. */
export async function showKnown(): Promise<void> {
  const punches = await ownPunches()
  const known = crew.hoursFrom === 'nowhere' ? keptHours(crew.user.id) : { shifts: crew.lastTes, from: crew.hoursFrom }
  settle(known ?? { shifts: [], from: 'nowhere' }, punches)
}

/** Finds out which shift is open and draws every view: at once as far as the phone knows, then with the backend's answer. */
export async function refresh(): Promise<void> {
  if (crew.hoursFrom !== 'nowhere') await showKnown()
  if (await askBackend()) void showOthers()
}

let latest: Promise<boolean>

/** Answers false when a later call has taken over, once that has drawn what is so by now. */
export function askBackend(): Promise<boolean> {
  latest = ask()
  return latest
}

async function ask(): Promise<boolean> {
  const round = ++rounds
  const earlier = keptHours(crew.user.id)?.shifts ?? []
  // The phone is asked first: what is sent meanwhile is then in one of both.
  const reads = [ownPunches(), readHours(crew.user.id), readWarehouse(crew.user.id), checkPhoneClock()] as const
  const [punches, hours, warehouse] = await Promise.all(reads)
  const lost = hours.from === 'backend' ? await lostShifts(earlier, hours.shifts) : []
  if (round !== rounds) return latest.then(() => false)
  hours.shifts = [...hours.shifts, ...lost]
  for (const shift of lost) void savePunch(shift).then(updateSyncHud)
  crew.warehouse = warehouse
  const { open, unsent, overdue } = settle(hours, punches, hours.from === 'backend' ? earlier : null)
  if (unsent) void savePunch(open!).then(updateSyncHud)
  if (overdue.length) await endAll(overdue)
  return true
}

/** The clock is drawn first: the code of the others may still have to be fetched. */
export async function showOthers(): Promise<void> {
  await drawn()
  for (const name of OTHERS) void run(name)
}

/** `earlier` is what the backend had before, when it has just answered anew. */
function settle({ shifts, from }: Hours, punches: Punch[], earlier: Shift[] | null = null): Verdict {
  const { user } = crew
  const all = withPunches(shifts, punches)
  const kept: Shift | null = getOpenShift(user.id)
  const verdict = openShiftOf({
    kept,
    // Shifts under a record that the office made of the person are only shown.
    shifts: all.filter(({ worker }) => worker === user.id),
    fresh: earlier !== null,
    earlier: earlier ?? [],
    punches,
    online: !isOffline(),
    now: rightNow().getTime(),
    employer: crew.profile.employer,
  })
  if (verdict.drop) clearOpenShift(user.id)
  if (verdict.drop === 'refused') {
    holdJob(kept!.job_id)
    tellRefused(kept!, punches)
  }
  if (verdict.drop === 'deleted') tellDeleted(kept!)
  if (verdict.drop === 'left') tellLeft(kept!)

  crew.openEntry = verdict.open
  crew.lastTes = verdict.open ? withOpen(all, verdict.open) : all
  crew.hoursFrom = from
  crew._breaksCol = shifts.every((shift) => 'breaks' in shift)
  showClock()
  showWeek()
  void updateGeoPre()
  void updateSyncHud()
  renderMyTimesheet()
  return verdict
}

/** One that was cut off goes on. */
function withOpen(shifts: Shift[], open: Shift): Shift[] {
  const { id } = open
  const isKnown = shifts.some((shift) => shift.id === id)
  return withPunches(shifts, [{ payload: isKnown ? { id, clock_out: null } : open }])
}

/** The record stays on the phone, where the sync badge shows it, so the office can still be told. */
function tellRefused(shift: Shift, punches: Punch[]): void {
  const why = punches.find(({ payload, rejected }) => rejected && payload.id === shift.id)?.rejected?.message
  toast(
    `The office's system didn't take your clock-in of ${fmtSince(shift.clock_in)}: ${why}\n\n` +
      'You are clocked out. Clock in again, and tell the office about the time until now.',
  )
}

function tellDeleted({ clock_in }: Shift): void {
  toast(
    `The office deleted the shift that you began at ${fmtSince(clock_in)}, so you are clocked out. ` +
      'If you are still working, clock in again and tell them.',
  )
}

function tellLeft({ clock_in }: Shift): void {
  toast(
    `You work for somebody else by now, so the shift that you began at ${fmtSince(clock_in)} has ended. ` +
      'Your last employer keeps its hours.',
  )
}

async function endAll(overdue: Shift[]): Promise<void> {
  const ended = await Promise.all(overdue.map(endAtLimit))
  if (!ended.some(Boolean)) return
  crew.lastTes = withPunches(
    crew.lastTes,
    ended.flatMap((shift) => (shift ? [{ payload: shift }] : [])),
  )
  showWeek()
  renderMyTimesheet()
  toast(
    '⏰ Your shift was automatically closed at 12 hours so your hours stay accurate. If you actually worked longer, ' +
      'tell the office — they can fix it (this shift is flagged for their review).',
  )
}

/** Answers the shift as it ended; nothing when it has ended otherwise or can't be changed. */
export async function endAtLimit(shift: Shift): Promise<Shift | undefined> {
  // Past the guard of money tables: what fails here is tried again at the next refresh.
  const { data } = await supa
    .schema('public')
    .from('time_entries')
    .update({ clock_out: limitOf(shift), flagged_review: true })
    .eq('id', shift.id)
    .is('clock_out', null)
    .select('*')
  return data?.[0]
}

function showWeek(): void {
  const { warehouse, lunchCfg, profile } = crew
  const week = thisWeek(lunchCfg)
  const readable = crew.hoursFrom !== 'nowhere' && warehouse
  const shifts = countedShifts()
  const { amount, terms } = earnedIn(week, profile, shifts, lunchCfg)
  $('week-hours')!.textContent = readable ? fmtHrs(hoursIn(week, shifts, lunchCfg)) : '—'
  const earnings = $('week-earn')!
  earnings.closest<HTMLElement>('.tile')!.hidden = isSalary(terms)
  earnings.textContent = isSalary(terms) ? '' : readable && isKnown(crew) ? money(amount) : '—'
}
