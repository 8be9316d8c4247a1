/*
 * Writes a plain text of several lines about a set of shifts: a line for each worker with the
 * number of shifts and net hours, sorted by name, then a line for each shift that raises doubts.
 * `doubtsAbout` judges one shift at a time.
 */
import { workDate } from '../../business/calendar'
import { endedItself, FORGOTTEN, fmtHrs, type LunchRule, netHoursOf } from '../../business/hours'
import { byWorker } from '../../business/pay'
import type { Shift, Team } from '../team'

/**
 * Just the fields that are read here, so that a caller needn't have whole shifts.
 */
type Waiting = Pick<
  Shift,
  | 'worker'
  | 'clock_in'
  | 'clock_out'
  | 'breaks'
  | 'flagged_review'
  | 'correction_notes'
  | 'injured'
  | 'hours_accurate'
  | 'worker_added'
>

/** Whose hours are approved and how many, and what somebody should look at among them. */
export function whatIsApproved(shifts: Waiting[], nameOf: Team['nameOf'], rules: LunchRule): string {
  const name = (worker: string) => nameOf.get(worker) ?? 'Worker'
  const people = [...byWorker(shifts)].map(([worker, own]) => {
    const hours = own.reduce((sum, shift) => sum + netHoursOf(shift, rules), 0)
    return `${name(worker)}: ${own.length} shift${own.length === 1 ? '' : 's'}, ${fmtHrs(hours)} h`
  })
  const doubts = shifts.flatMap((shift) => {
    const found = doubtsAbout(shift)
    return found.length ? `⚠ ${name(shift.worker)}, ${workDate(shift.clock_in, rules)}: ${found.join('; ')}` : []
  })
  // The empty string makes a blank line before the heading; without doubts both are left out.
  const look = doubts.length ? ['', 'Look at these first — approving settles them:', ...doubts] : []
  return [...people.sort((one, other) => one.localeCompare(other)), ...look].join('\n')
}

function doubtsAbout(shift: Waiting): string[] {
  const { flagged_review, correction_notes: wish, injured, hours_accurate, worker_added } = shift
  const found = [
    injured && 'an injury was reported',
    hours_accurate === false && 'the worker called the hours inaccurate',
    flagged_review && wish && `${worker_added ? 'added by the worker' : 'a fix was asked for'}: “${wish}”`,
    flagged_review && endedItself(shift) && `closed automatically after ${FORGOTTEN} hours`,
  ].filter((doubt): doubt is string => Boolean(doubt))
  // An injury or inaccurate hours count even without a flag. A flag that none of the reasons
  // explains still gets a line of its own.
  return flagged_review && !found.length ? ['flagged for review'] : found
}
