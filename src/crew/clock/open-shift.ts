import { type Break, FORGOTTEN } from '../../business/hours'
import type { Punch, Shift } from '../shift'

export const LONGEST_SHIFT = FORGOTTEN * 3_600_000

export function isOverdue({ clock_in }: Pick<Shift, 'clock_in'>, now: number): boolean {
  return now - Date.parse(clock_in) > LONGEST_SHIFT
}

/** When a shift is over that nobody ends. */
export const limitOf = ({ clock_in }: Pick<Shift, 'clock_in'>) =>
  new Date(Date.parse(clock_in) + LONGEST_SHIFT).toISOString()

export interface Situation {
  /** The shift that this phone keeps as open. */
  kept: Shift | null
  /** The person's own shifts, with what waits on this phone put into them. */
  shifts: Shift[]
  /** Whether the backend gave them just now; otherwise they are this phone's copy of an earlier answer. */
  fresh: boolean
  /** What the backend had when it was asked before. */
  earlier: Shift[]
  punches: Punch[]
  online: boolean
  now: number
  /** For whom the person works by now. */
  employer?: string | null
}

export interface Verdict {
  open: Shift | null
  /** Why the phone must no longer keep its shift as open. */
  drop?: 'ended' | 'overdue' | 'refused' | 'deleted' | 'left'
  /** The backend has never heard that the open shift goes on, and nothing waits here that would tell it. */
  unsent: boolean
  /** Shifts at the backend that were forgotten: they end now, at their limit. */
  overdue: Shift[]
}

/**
 * Which shift is open. The phone's own copy knows the newest breaks, so it wins while nothing speaks against it;
 * a shift that the backend hasn't got yet is no reason to doubt it.
 */
export function openShiftOf(situation: Situation): Verdict {
  const { kept, shifts, fresh, punches, online, now } = situation
  const waiting = new Set(punches.filter(({ rejected }) => !rejected).map(({ payload }) => payload.id))
  const ended = new Set(punches.filter(({ payload }) => payload.clock_out).map(({ payload }) => payload.id))
  const running = shifts.filter(({ clock_out }) => !clock_out)

  // What still waits here may hold the end of the shift.
  const overdue = online && fresh ? running.filter((shift) => isOverdue(shift, now) && !waiting.has(shift.id)) : []
  const drop = objectionTo(situation, ended, overdue)
  if (kept && !drop) {
    const known = shifts.find(({ id }) => id === kept.id)
    return {
      open: known ? asCorrected(kept, known) : kept,
      unsent: fresh && (!known || Boolean(known.clock_out)),
      overdue,
    }
  }
  const elsewhere = running.find((shift) => !isOverdue(shift, now) && !ended.has(shift.id))
  // A phone flags what it began by a wrong clock. Whatever others flag is about something else.
  return { open: elsewhere ? { ...elsewhere, flagged_review: false } : null, drop, unsent: false, overdue }
}

function objectionTo(
  { kept, shifts, fresh, earlier, punches, online, now, employer }: Situation,
  ended: Set<string | undefined>,
  overdue: Shift[],
): Verdict['drop'] {
  if (!kept) return undefined
  const isKept = ({ id }: Partial<Shift>) => id === kept.id
  const known = shifts.find(isKept)
  // Later punches carry the whole shift, so one that was refused matters only if the backend never got any.
  if (!known && punches.some(({ payload, rejected }) => rejected && isKept(payload))) return 'refused'
  const isOfOther = kept.employer && employer && kept.employer !== employer
  if (!known && fresh && earlier.some(isKept)) return isOfOther ? 'left' : 'deleted'
  if (ended.has(kept.id) || (online && known?.clock_out && !goesOn(known, now))) return 'ended'
  return overdue.some(isKept) ? 'overdue' : undefined
}

/**
 * A shift is cut off when its worker is archived. Whoever was archived by mistake is still at work and ends it later, which the database
 * takes as long as nobody has settled it.
 */
function goesOn({ clock_in, clock_out, cut_off, approved, edited_at }: Shift, now: number): boolean {
  const isSettled = approved || Date.parse(edited_at ?? '') > Date.parse(clock_out!)
  return clock_out === cut_off && !isSettled && !isOverdue({ clock_in }, now)
}

/** The office may have put right when and on what somebody began, which the phone never changes. */
function asCorrected(kept: Shift, known: Shift): Shift {
  const { clock_in, job_id, cost_category } = known
  return { ...kept, clock_in, job_id, cost_category, clock_out: null, ...joinedBreaks(kept, known) }
}

/**
 * The person may have punched others on another phone. The database joins them alike: a break is known by its start, and lasts from its first
 * beginning to the first end after it.
 */
function joinedBreaks(kept: Shift, known: Shift): Pick<Shift, 'breaks' | 'active_break_start'> {
  const startOf = ({ start_time }: Break) => Date.parse(start_time ?? '')
  const endOf = ({ end_time }: Break) => Date.parse(end_time ?? '') || Infinity
  const told = [known, kept]
    .flatMap(({ breaks, active_break_start }) => [...((breaks ?? []) as Break[]), { start_time: active_break_start }])
    .filter(({ start_time }) => start_time)
    .sort((one, other) => startOf(one) - startOf(other) || endOf(one) - endOf(other))
  const ends = told.filter(({ end_time }) => end_time).sort((one, other) => endOf(one) - endOf(other))
  const joined = new Map<string | null, Break>()
  for (const [place, one] of told.entries()) {
    if (place && startOf(told[place - 1]!) === startOf(one)) continue
    const last = endOf(one) <= startOf(one) ? one : ends.find((other) => endOf(other) > startOf(one))
    const end_time = last?.end_time ?? null
    if (!joined.has(end_time)) joined.set(end_time, { ...one, end_time })
  }
  const running = joined.get(null)
  joined.delete(null)
  return { breaks: [...joined.values()], active_break_start: running?.start_time ?? null }
}
