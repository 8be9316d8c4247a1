/*
 * Carries what a worker asks of the office from the timesheet: signing a period, disputing a
 * shift, and adding one that was never clocked. The opening functions fill a dialog and the
 * sending ones read its fields back, so the page elements and the shift id kept on the dialog are
 * the state between the two. Corrections and missed shifts both go through send, which closes the
 * dialog only after a request without a fault. Failures are worded by explain, and after a success
 * crew.refresh brings the new state.
 */
import { deviceZone, workDate } from '../../business/calendar'
import { fmtHrs, hrs } from '../../business/hours'
import { hoursOf } from '../../business/pay'
import { correctShift } from '../../business/time-card'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { isConnectionLost } from '../../core/failure'
import { fmtPeriod } from '../../core/format'
import { lacksProcedure } from '../../core/missing-column'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { pause } from '../../core/pause'
import { isOffline } from '../../core/sync/replay'
import { crew, today } from '../context'
import { offerJobs } from '../jobs'
import { missedShift, unsignedIn } from './period'
import { _mtInPeriod, _mtRange } from './view'

const typed = (id: string) => $<HTMLInputElement>(id)!.value

/** Signs the hours of the period that is shown. */
export async function attest(): Promise<void> {
  const { firstDay, lastDay } = _mtRange()
  // Warehouse hours are not among these, because _mtInPeriod leaves them out; the total in the
  // dialog can therefore be lower than the tile on the page.
  const unsigned = unsignedIn(_mtInPeriod())
  const hours = fmtHrs(hoursOf(unsigned, crew.lunchCfg))
  const sign = async (name: string) => {
    // The period and the shifts were taken before the dialog opened, so a second try sends the
    // same list that the person was shown, even if the page has been refreshed since.
    const { data, error } = await supa.rpc('worker_attest_period', {
      p_from: firstDay,
      p_to: lastDay,
      p_sig: `Attested by ${name.trim()}`,
      p_zone: deviceZone(),
      p_shown: unsigned.map(({ id, clock_in, clock_out, breaks }) => ({ id, clock_in, clock_out, breaks })),
    })
    const missing = "Attestation isn't enabled yet — needs the latest update."
    // A returned text is the fault to show; returning nothing means that it is signed.
    if (error) return explain(error, "Couldn't attest", missing)
    // This has to come before the check below, which reads the shifts again: with the old ones a
    // signature that did arrive would look as if it hadn't.
    await crew.refresh()
    // An earlier try may have arrived, though its answer got lost.
    if (data || !unsignedIn(_mtInPeriod()).length) return
    return 'Nothing was signed: the office has changed these hours meanwhile. Close this and look at them again.'
  }
  await openDialog({
    title: '✍️ Sign & attest hours',
    note:
      'Type your full name to sign and attest that these hours are accurate.\n\n' +
      `${fmtPeriod(firstDay, lastDay)}: ${unsigned.length} shift${unsigned.length > 1 ? 's' : ''}, ${hours} h`,
    fields: [{ name: 'name', label: 'Your full name', required: true }],
    okText: 'Sign & attest',
    save: ({ name }) => sign(name),
  })
}

export function openCorrection(id: string): void {
  // The shift may have left the list since the button was drawn; then no dialog opens.
  const shift = crew.lastTes.find((one) => one.id === id)
  if (!shift) return
  const modal = $<HTMLDialogElement>('mt-corr-modal')!
  // sendCorrection reads the id from here, so it must be set each time the dialog opens, or the
  // note would go to the shift disputed before.
  modal.dataset.shift = id
  $('mt-corr-shift')!.textContent =
    `Shift on ${workDate(shift.clock_in, crew.lunchCfg)} · ${crew.jobName[shift.job_id ?? ''] ?? '—'}`
  // Clears what an earlier dispute left behind, its note and its message, before the dialog shows.
  $<HTMLTextAreaElement>('mt-corr-note')!.value = ''
  say('mt-corr-msg')
  showModal(modal)
}

export async function sendCorrection(): Promise<void> {
  const modal = $('mt-corr-modal')!
  const note = typed('mt-corr-note').trim()
  // A note of nothing but spaces ends here and no request is made.
  if (!note) return say('mt-corr-msg', "Describe what's wrong.", 'err')
  await send('mt-corr', async () => {
    const { error } = await supa.rpc('worker_flag_correction', { p_id: modal.dataset.shift!, p_note: note })
    const missing = "Correction requests aren't enabled yet — needs the latest update."
    return error && explain(error, "Couldn't send", missing)
  })
}

export function openMissedShift(): void {
  const date = $<HTMLInputElement>('ma-date')!
  // A date that is already in the field stays; today is filled in only when it is empty.
  date.value ||= today()
  // Not awaited, so the dialog opens at once and the jobs follow. If they fail to load, that is
  // only logged, as a shift can be sent without a job.
  void offerJobs($<HTMLSelectElement>('ma-job')!, { none: 'No specific job', chosen: '' }).catch(console.warn)
  $<HTMLTextAreaElement>('ma-reason')!.value = ''
  say('ma-msg')
  // Start and finish may still hold earlier values, so the preview is told to stay blank until
  // something is typed.
  previewMissedShift(true)
  showModal($<HTMLDialogElement>('mt-add-modal')!)
}

export function previewMissedShift(empty = false): void {
  const [date, start, finish] = ['ma-date', 'ma-start', 'ma-end'].map(typed)
  // Both times lie on the one date: 07:00 to 09:15 gives 2.25, while 22:00 to 06:00 gives nothing
  // above zero and so asks for a later finish.
  const hours = hrs(`${date}T${start}`, `${date}T${finish}`)
  if (empty || !date || !start || !finish) say('ma-hours')
  else if (hours > 0) say('ma-hours', `≈ ${fmtHrs(hours)} h`)
  else say('ma-hours', 'Finish must be after start.', 'err')
}

export async function sendMissedShift(): Promise<void> {
  const [date, start, finish, reason] = ['ma-date', 'ma-start', 'ma-end', 'ma-reason'].map(typed) as string[]
  const shift = missedShift({ date: date!, start: start!, finish: finish!, reason: reason! }, crew.lunchCfg)
  // missedShift answers either with a fault to show or with the from and to that are sent below;
  // the dialog keeps its fields in both cases.
  if ('fault' in shift) return say('ma-msg', shift.fault, 'err')
  await send('ma', async () => {
    const { error } = await supa.rpc('worker_add_missed_shift', {
      p_clock_in: shift.from,
      p_clock_out: shift.to,
      p_reason: reason!.trim(),
      p_job: typed('ma-job') || null,
      p_cost: null,
    })
    const missing = "Add-missed-shift isn't live yet — needs the latest update."
    return error && explain(error, "Couldn't send", missing)
  })
}

/** A crew lead corrects the own shift; whether that is allowed is the backend's decision. */
export async function editOwnShift(id: string): Promise<void> {
  // Refreshes only when correctShift reports a change; a dialog that was given up leaves the list
  // as it is.
  if (await correctShift(id, { actorId: crew.user.id, place: crew.lunchCfg }, 'shift')) void crew.refresh()
}

/**
 * The keys are also the beginnings of element ids: "ma" leads to ma-send and ma-msg. A new dialog
 * needs elements named the same way. The stays are milliseconds.
 */
const DIALOGS = {
  'mt-corr': { modal: 'mt-corr-modal', sent: 'Sent to the office ✓', stays: 800 },
  ma: { modal: 'mt-add-modal', sent: 'Sent to the office for approval ✓', stays: 1000 },
}

/** Sends what a dialog holds. It stays open with everything typed until the office has it. */
async function send(dialog: keyof typeof DIALOGS, request: () => Promise<string | null>): Promise<void> {
  const { modal, sent, stays } = DIALOGS[dialog]
  await busy($(`${dialog}-send`), async () => {
    say(`${dialog}-msg`, 'Sending…')
    const fault = await request()
    // Returning here skips the closing below, which is how the typed text survives a failure.
    if (fault) return say(`${dialog}-msg`, fault, 'err')
    say(`${dialog}-msg`, sent, 'ok')
    // Leaves the confirmation readable for a moment, 800 or 1000 ms, before the dialog goes.
    await pause(stays)
    $<HTMLDialogElement>(modal)!.close()
    void crew.refresh()
  })
}

/** What a failed request means to the person: `missing` is said when the database doesn't know the procedure yet. */
function explain(error: { message: string }, failed: string, missing: string): string {
  // Lost connections are sorted out first, so that a request which never arrived isn't reported
  // with the raw message of the network error.
  if (isOffline() || isConnectionLost(error.message)) {
    return `${failed}: there is no connection right now. Nothing is lost — try again when there is signal.`
  }
  return lacksProcedure(error) ? missing : `${failed}: ${error.message}`
}
