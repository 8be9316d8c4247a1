import { supa } from '../core/client'
import { openDialog } from '../core/dialog'
import { workDate } from './calendar'
import type { LunchRule } from './hours'
import { doubtsAbout, type Waiting } from './hours-approval'

/** Which of some shifts their worker has another one beside, at the same time. */
export async function readDoubled(shifts: { id: string }[]): Promise<Set<string>> {
  const { data, error } = await supa.rpc('list_doubled', { p_ids: shifts.map(({ id }) => id) })
  if (error) throw new Error(error.message)
  return new Set(data)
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
