import type { Punch, Shift } from '../shift'

/** A shift that nobody ended ends by itself after so long. */
export const LONGEST_SHIFT = 12 * 3_600_000

export interface Situation {
  /** The shift that this phone keeps as open. */
  kept: Shift | null
  /** The person's own shifts, with what waits on this phone put into them. */
  shifts: Shift[]
  /** Whether the backend gave them just now; otherwise they are this phone's copy of an earlier answer. */
  fresh: boolean
  punches: Punch[]
  online: boolean
  now: number
}

export interface Verdict {
  open: Shift | null
  /** Why the phone must no longer keep its shift as open. */
  drop?: 'ended' | 'overdue' | 'refused'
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
  const isOverdue = ({ clock_in }: Shift) => now - Date.parse(clock_in) > LONGEST_SHIFT
  const running = shifts.filter(({ clock_out }) => !clock_out)

  // What still waits here may hold the end of the shift.
  const overdue = online && fresh ? running.filter((shift) => isOverdue(shift) && !waiting.has(shift.id)) : []
  const drop = objectionTo(situation, ended, overdue)
  const found = running.find((shift) => !isOverdue(shift) && !ended.has(shift.id)) ?? null
  return { open: kept && !drop ? kept : found, drop, overdue }
}

function objectionTo(
  { kept, shifts, punches, online }: Situation,
  ended: Set<string | undefined>,
  overdue: Shift[],
): Verdict['drop'] {
  if (!kept) return undefined
  const known = shifts.find(({ id }) => id === kept.id)
  // Later punches carry the whole shift, so one that was refused matters only if the backend never got any.
  if (!known && punches.some(({ payload, rejected }) => rejected && payload.id === kept.id)) return 'refused'
  if (ended.has(kept.id) || (online && known?.clock_out)) return 'ended'
  return overdue.some(({ id }) => id === kept.id) ? 'overdue' : undefined
}
