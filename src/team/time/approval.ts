import { workDate, workTime } from '../../business/calendar'
import { hrs, LONG_SHIFT } from '../../business/hours'
import { approvalBy } from '../../business/hours-approval'
import { settingsOf } from '../../business/settings'
import { correctShift } from '../../business/time-card'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { hasChanged } from '../../core/has-changed'
import { toast } from '../../core/toast'
import { manager, nameOf, renewShift } from '../manager'
import type { Shift } from '../team'

/** Answers the buttons of a shift in the list of those given. */
export function onShiftClick({ target }: Event, shifts: Shift[]): void {
  const button = (target as Element).closest<HTMLElement>('[data-approve], [data-edit], [data-del]')
  const { approve: waiting, edit: wrong, del } = button?.dataset ?? {}
  if (waiting) void busy(button, () => approve(waiting))
  else if (wrong) void busy(button, () => edit(wrong))
  else if (del) void remove(shifts.find(({ id }) => id === del)!)
}

async function approve(id: string): Promise<void> {
  const { data: shift, error } = await supa
    .from('time_entries')
    .select('clock_in, clock_out, correction_notes')
    .eq('id', id)
    .maybeSingle()
  if (error || !shift) {
    return toast("The shift wasn't approved, because its length could not be checked. Nothing has changed — try again.")
  }
  // Somebody reopened it in the meantime.
  if (!shift.clock_out) return renewShift(id)
  const length = hrs(shift.clock_in, shift.clock_out)
  const reason = length > LONG_SHIFT ? await askWhy(length) : null
  if (length > LONG_SHIFT && !reason) return
  const change = {
    ...approvalBy(window.__auditActor),
    ...(reason && { correction_notes: [shift.correction_notes, reason].filter(Boolean).join(' · ') }),
  }
  await hasChanged(supa.from('time_entries').update(change).eq('id', id).select('id'))
  await renewShift(id)
}

/** The note that says why a shift of so many hours is right, or nothing. */
async function askWhy(length: number): Promise<string | null> {
  const hours = length.toFixed(1)
  const values = await openDialog({
    title: `⚠ Long shift — ${hours} h`,
    note: "This shift is over 16 hours, which usually means a missed clock-out. Approve only if it's genuinely correct — and say why (kept on the record).",
    okText: 'Approve anyway',
    fields: [{ name: 'reason', label: `Reason for approving a ${hours}-hour shift`, type: 'textarea', required: true }],
  })
  return values && `✔ Approved ${hours}h shift — ${values.reason.trim()}`
}

async function edit(id: string): Promise<void> {
  if (await correctShift(id, { actorId: window.__auditActor, jobs: manager.team.jobs })) await renewShift(id)
}

async function remove(shift: Shift): Promise<void> {
  const { id } = shift
  const place = settingsOf(manager.business)
  const end = shift.clock_out ? workTime(shift.clock_out, place) : 'now'
  const which = `${nameOf(shift.worker)}, ${workDate(shift.clock_in, place)}, ${workTime(shift.clock_in, place)} – ${end}.`
  const sure = await openDialog({
    title: 'Delete this time entry permanently?',
    note: `${which} This can't be undone — it affects the worker's hours and payroll.`,
    okText: 'Delete',
    danger: true,
  })
  if (!sure) return
  await hasChanged(supa.from('time_entries').delete().eq('id', id).select('id'))
  await renewShift(id)
}
