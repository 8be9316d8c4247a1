/*
 * Carries out what an operator decides about one shift: approving it, correcting it or deleting
 * it. Approval judges a fresh read of the row instead of the listed copy, asks for a written
 * reason when the shift is long, and leaves the writing to approveShown. A declined dialog or a
 * failed check ends in false, while a row found to have changed ends in true although nothing was
 * approved.
 */
import { approveShown, mayApprove } from '../../business/approving'
import { timeOf, workDate, workTime } from '../../business/calendar'
import { breakMin, hrs, LONG_SHIFT } from '../../business/hours'
import type { Waiting } from '../../business/hours-approval'
import { settingsOf } from '../../business/settings'
import { correctShift } from '../../business/time-card'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { fixed } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { toast } from '../../core/toast'
import { manager, nameOf } from '../manager'
import type { Shift } from '../team'

/** These answer whether the shift is to be read again. */
export async function approve(seen: Shift): Promise<boolean> {
  const { data: shift, error } = await supa
    .from('time_entries')
    .select(
      'clock_in, clock_out, breaks, active_break_start, punched_until, id, worker, flagged_review, correction_notes, injured, hours_accurate, worker_added',
    )
    .eq('id', seen.id)
    .maybeSingle()
  // No row without an error means that the shift is gone or can't be seen; both cases stop here,
  // before anything is written.
  if (error || !shift) {
    toast("The shift wasn't approved, because its length could not be checked. Nothing has changed — try again.")
    return false
  }
  // Somebody reopened it in the meantime, or corrected hours that are approved as they were seen.
  if (!shift.clock_out) return true
  // Approval covers only the hours that were on screen. If the list showed 30 minutes of break and
  // the row now has 45, the answer is true, so that the new figures replace the old ones.
  if (hoursIn(shift) !== hoursIn(seen)) {
    toast('These hours have changed since you opened the list. Look at them again, then approve them.')
    return true
  }
  // After a failed check the handler leaves this undefined, so it ends like a refusal below.
  const sure = await mayApprove(shift, nameOf(shift.worker), settingsOf(manager.business)).catch(() => {
    toast("The shift wasn't approved, because it could not be checked. Nothing has changed — try again.")
  })
  if (!sure) return false
  const length = hrs(shift.clock_in, shift.clock_out)
  const reason = length > LONG_SHIFT ? await askWhy(length) : null
  // A null reason also belongs to every shift of ordinary length, so the length has to be tested
  // again to recognise a cancelled dialog.
  if (length > LONG_SHIFT && !reason) return false
  return approveShown([shift], { isLong: true, note: reason })
}

/**
 * Joined into one string because arrays would be compared by identity and never be equal.
 */
const hoursIn = (shift: Waiting) => [timeOf(shift.clock_in), timeOf(shift.clock_out), breakMin(shift)].join()

/** The note that says why a shift of so many hours is right, or nothing. */
async function askWhy(length: number): Promise<string | null> {
  const hours = fixed(length, 1)
  const values = await openDialog({
    title: `⚠ Long shift — ${hours} h`,
    note: "This shift is over 16 hours, which usually means a missed clock-out. Approve only if it's genuinely correct — and say why (kept on the record).",
    okText: 'Approve anyway',
    fields: [{ name: 'reason', label: `Reason for approving a ${hours}-hour shift`, type: 'textarea', required: true }],
  })
  // A cancelled dialog passes its empty answer on. Otherwise 17.5 hours give a note that begins “✔
  // Approved 17.5h shift — ”, followed by the trimmed reason.
  return values && `✔ Approved ${length.toFixed(1)}h shift — ${values.reason.trim()}`
}

export async function edit(id: string): Promise<boolean> {
  return Boolean(await correctShift(id, { actorId: window.__auditActor, withBreak: true }))
}

export async function remove(shift: Shift): Promise<boolean> {
  const { id } = shift
  const place = settingsOf(manager.business)
  // A shift that still runs can be deleted too; the question then names “now” as its end.
  const end = shift.clock_out ? workTime(shift.clock_out, place) : 'now'
  const which = `${nameOf(shift.worker)}, ${workDate(shift.clock_in, place)}, ${workTime(shift.clock_in, place)} – ${end}`
  const sure = await openDialog({
    title: 'Delete this time entry permanently?',
    note: `${which}\nThis can't be undone — it affects the worker's hours and payroll.`,
    okText: 'Delete',
    danger: true,
  })
  if (!sure) return false
  // Without the select, the delete would return no rows, and one that matched nothing would look
  // like one that worked.
  await hasChanged(supa.from('time_entries').delete().eq('id', id).select('id'))
  return true
}
