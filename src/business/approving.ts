import { supa } from '../core/client'
import { openDialog } from '../core/dialog'
import { explain } from '../core/failure'
import { portions } from '../core/reading'
import { toast } from '../core/toast'
import { workDate } from './calendar'
import type { LunchRule } from './hours'
import { doubtsAbout, type Waiting } from './hours-approval'

/** Which of some shifts their worker has another one beside, at the same time. */
export async function readDoubled(shifts: { id: string }[]): Promise<Set<string>> {
  const doubled = new Set<string>()
  for (const portion of portions(shifts)) {
    const { data, error } = await supa.rpc('list_doubled', { p_ids: portion.map(({ id }) => id) })
    if (error) throw new Error(error.message)
    for (const id of data ?? []) doubled.add(id)
  }
  return doubled
}

/** Approving a shift settles what somebody asked or doubted about it, so that is shown first. Answers whether to go on. */
export async function mayApprove(shift: Waiting & { id: string }, name: string, rules: LunchRule): Promise<boolean> {
  // That somebody added a shift is answered by approving it.
  const asked = { ...shift, ...(shift.worker_added && { correction_notes: null, flagged_review: false }) }
  const doubts = doubtsAbout(asked, await readDoubled([shift]))
  if (!doubts.length) return true
  const note = `${name}, ${workDate(shift.clock_in, rules)}: ${doubts.join('; ')}\n\nApproving settles it, with the hours as they are.`
  return Boolean(await openDialog({ title: 'Approve this shift as it is?', note, okText: 'Approve' }))
}

/**
 * Approves shifts as they were seen. What was corrected or asked for since stays unapproved, and that is said. `isLong`: shifts over
 * 16 hours are meant, too; `note` says why. Answers whether anything was written.
 */
export async function approveShown(
  shifts: Waiting[],
  { isLong = false, note }: { isLong?: boolean; note?: string | null } = {},
): Promise<boolean> {
  const shown = shifts.map(({ id, clock_in, clock_out, breaks, flagged_review, correction_notes }) => {
    return { id, clock_in, clock_out, breaks, flagged_review, correction_notes }
  })
  const tell = (approved: number) => toast(`${approved} time entries approved ✓`)
  let approved = 0
  for (const p_shown of portions(shown)) {
    const { data, error } = await supa.rpc('approve_time_entries', {
      p_shown,
      p_long: isLong,
      ...(note && { p_note: note }),
    })
    if (error) {
      if (approved) tell(approved)
      toast(`Couldn't approve: ${explain(error.message)}`)
      return approved > 0
    }
    approved += data ?? 0
  }
  const left = shifts.length - approved
  const [which, wait] = left === 1 ? ['1 shift was', 'it waits'] : [`${left} shifts were`, 'they wait']
  const remark = `${which} changed or approved by somebody else meanwhile, so ${wait} as before. Look again.`
  if (left) toast(approved ? `${approved} approved ✓ — ${remark}` : remark)
  else if (approved > 1) tell(approved)
  return true
}
