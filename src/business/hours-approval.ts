/*
 * Writes the text that goes with approving many shifts at once: first a line per worker with the
 * shifts and paid hours, then a line per shift that deserves a look. Hours are counted as if each
 * shift were approved already, and doubts come from the shift's own fields and its breaks. Nothing
 * is stored here.
 */
import type { Database } from '../core/tables'
import { workDate } from './calendar'
import { endedItself, FORGOTTEN, fmtHrs, type LunchRule, restedToTheEnd, unendedBreak } from './hours'
import { byWorker, hoursOf, type PayableShift } from './pay'

type TimeEntry = Database['public']['Tables']['time_entries']['Row']

/** What shifts come to once they are approved, those included that their workers added. */
export function hoursToApprove(shifts: PayableShift[], rules: LunchRule): number {
  // Copies are marked, so the caller's shifts keep their own `approved`.
  return hoursOf(
    shifts.map((shift) => ({ ...shift, approved: true })),
    rules,
  )
}

export type Waiting = PayableShift &
  Partial<
    Pick<
      TimeEntry,
      'id' | 'worker' | 'flagged_review' | 'correction_notes' | 'injured' | 'hours_accurate' | 'punched_until'
    >
  >

/** Whose hours are approved and how many, and what somebody should look at among them. */
export function whatIsApproved(
  shifts: Waiting[],
  nameOf: Map<string, string>,
  rules: LunchRule,
  doubled: Set<string>,
): string {
  const name = (worker = '') => nameOf.get(worker) ?? 'Worker'
  const people = [...byWorker(shifts)].map(
    ([worker, own]) =>
      `${name(worker)}: ${own.length} shift${own.length === 1 ? '' : 's'}, ${fmtHrs(hoursToApprove(own, rules))} h`,
  )
  const doubts = shifts.flatMap((shift) => {
    const found = doubtsAbout(shift, doubled)
    return found.length ? `⚠ ${name(shift.worker)}, ${workDate(shift.clock_in, rules)}: ${found.join('; ')}` : []
  })
  const look = doubts.length ? ['', 'Look at these first — approving settles them:', ...doubts] : []
  // People are sorted by name, while doubts keep the order of the shifts passed in.
  return [...people.sort((one, other) => one.localeCompare(other)), ...look].join('\n')
}

/** What somebody asked or doubted about a shift, which approving it settles. `doubled`: shifts beside which their worker has another. */
export function doubtsAbout(shift: Waiting, doubled: Set<string>): string[] {
  const {
    id = '',
    flagged_review,
    correction_notes: wish,
    injured,
    hours_accurate,
    worker_added,
    punched_until,
  } = shift
  const leftBreak = unendedBreak(shift)
  // Some doubts count only while the shift is flagged; an injury, hours called inaccurate, a
  // double and an open break count without it. `hours_accurate` has to be false itself, since null
  // or a missing value is no answer. The two texts on breaks can't both appear: one needs an end,
  // the other the lack of it.
  const found = [
    injured && 'an injury was reported',
    hours_accurate === false && 'the worker called the hours inaccurate',
    flagged_review && wish && `${worker_added ? 'added by the worker' : 'a fix was asked for'}: “${wish}”`,
    doubled.has(id) && 'there is another shift at the same time, so hours may be paid twice',
    flagged_review && punched_until && 'another phone or tablet went on in it after it had ended',
    flagged_review && restedToTheEnd(shift) && 'a break went on until the clock-out',
    leftBreak && !leftBreak.end_time && 'a break was never ended, so it takes no time off',
    flagged_review && endedItself(shift) && `closed automatically after ${FORGOTTEN} hours`,
  ].filter((doubt): doubt is string => Boolean(doubt))
  // A flag without a known reason still yields a line, so the shift isn't passed over.
  return flagged_review && !found.length ? ['flagged for review'] : found
}
