import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { clearOpenShift } from '../../core/device/open-shift'
import { getLoc } from '../../core/device/position'
import { firstOf, fmtTime } from '../../core/format'
import { draw, html } from '../../core/html'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { distanceText } from '../../core/point'
import { clockAhead, rightNow } from '../../core/right-time'
import { isOffline } from '../../core/sync/replay'
import { qChange, type Saved } from '../../core/sync/write'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { crew, today } from '../context'
import { savePunch } from '../hours'
import type { Shift } from '../shift'
import { offerDailyReport } from './daily-report'
import { checkSite } from './geofence'
import { isOverdue, limitOf } from './open-shift'
import { followPunch, tellOtherDevice } from './other-device'
import { _fullRow, breakEnded, TIMED_WRONG } from './row'
import { showClock } from './view'

type Task = Database['public']['Tables']['worker_tasks']['Row']
type Answers = Record<'breaks_taken' | 'injured' | 'hours_accurate', boolean>

const NOTES_LENGTH = 600
/** Phones are ahead of the office by some minutes now and then. */
const CLOCKS_DIFFER = 15 * 60_000

/** What the worker left open, as the dialog offers it. */
let openTasks: Task[] = []
/** The shift that the dialog asks about. It may end in the meantime: at its limit, in the office or on another phone. */
let asked: Shift | null = null

const ticked = (id: string) => $<HTMLInputElement>(id)!.checked

export function openSignOff(): void {
  asked = crew.openEntry
  for (const id of ['co-breaks', 'co-injured', 'co-accurate']) $<HTMLInputElement>(id)!.checked = false
  $<HTMLTextAreaElement>('co-notes')!.value = ''
  say('co-msg')
  void _loadCoTasks()
  // The phone looks for itself while the questions are answered, so that the end needn't wait for it.
  void getLoc()
  showModal($<HTMLDialogElement>('clockout-modal')!)
}

async function _loadCoTasks(): Promise<void> {
  const box = $('co-tasks')!
  const shift = crew.openEntry
  openTasks = []
  box.hidden = true
  if (!shift || isOffline()) return
  const open = supa.from('worker_tasks').select('*').in('worker', crew.selves).neq('status', 'done')
  // Nobody carries over what is due next week.
  const own = open.or(`due_date.is.null,due_date.lte.${today()}`)
  const { data } = await (shift.job_id ? own.eq('job_id', shift.job_id) : own).retry(false)
  if (!data?.length || crew.openEntry?.id !== shift.id) return
  openTasks = data
  draw(
    box,
    html`<h3>Open tasks on this job — tick what you finished</h3>
      ${data.map(({ id, title }) => html`<label class="tick"><input type="checkbox" value="${id}"> <span data-no-tr>${title || 'Task'}</span></label>`)}
      <p class="muted">Anything left unticked is logged as <b>carried over</b> so your supervisor knows it’s unfinished.</p>`,
  )
  box.hidden = false
}

export async function confirmSignOff(): Promise<void> {
  const shift = isOpen(asked) ? crew.openEntry : asked
  const answers = {
    breaks_taken: ticked('co-breaks'),
    injured: ticked('co-injured'),
    hours_accurate: ticked('co-accurate'),
  }
  if (!shift || !(isOpen(shift) || answers.injured || typedNotes())) {
    closeSignOff()
    // Whoever has switched jobs on another phone would go home while the next shift runs.
    if (crew.openEntry) tellOtherDevice()
    return
  }
  const ended = await busy($('co-confirm'), () => end(shift, answers))
  if (!ended) return
  if (answers.injured) {
    toast(
      "Thanks — because you reported an injury, this shift is flagged so your supervisor follows up. If it's serious, tell your foreman now.",
    )
  }
  void followPunch(ended.saved).then(() => crew.openEntry || tellEndedBefore(ended.row))
  await offerDailyReport(shift.job_id)
}

const isOpen = (shift: Shift | null) => shift?.id === crew.openEntry?.id
const typedNotes = () => $<HTMLTextAreaElement>('co-notes')!.value.trim()

function closeSignOff(): void {
  $<HTMLDialogElement>('clockout-modal')!.close()
}

/** Answers the shift as it ended, or nothing when the end couldn't be kept. */
async function end(shift: Shift, answers: Answers): Promise<{ row: Shift; saved: Saved } | undefined> {
  say('co-msg', 'Saving…')
  // One that nobody ended is over at its limit, which this page may not have heard.
  if (isOverdue(shift, rightNow().getTime()) && !isOffline()) await crew.refresh()
  const row = await endOf(shift, answers)
  // Finding the place takes its time, in which somebody may have chosen to stay clocked in.
  if (!$<HTMLDialogElement>('clockout-modal')!.open) return
  const saved = await savePunch(row)
  if (saved.error) {
    // The office may have ended it meanwhile.
    void crew.refresh()
    const { message } = saved.error
    const isGone = /deleted/.test(message)
    say('co-msg', isGone ? message : `Couldn't clock you out: ${message} — check your connection and tap again.`, 'err')
    return
  }
  if (isOpen(shift)) {
    clearOpenShift(crew.user.id)
    crew.openEntry = null
  }
  closeSignOff()
  showClock()
  return { row, saved }
}

/** Somebody may have forgotten that they clocked out on another phone, which counts. */
function tellEndedBefore({ id, clock_out: ended }: Shift): void {
  const stored = crew.lastTes.find((shift) => shift.id === id)?.clock_out
  if (!ended || !stored || Date.parse(stored) > Date.parse(ended) - Math.max(0, clockAhead()) - CLOCKS_DIFFER) return
  toast(
    `You had already clocked out at ${fmtTime(stored)}, so that time counts. If it's wrong, ask for a fix in My timesheet.`,
  )
}

async function endOf(shift: Shift, answers: Answers): Promise<Shift> {
  // The tap counts: in a pocket the phone may fall asleep before it knows where it is.
  const clock_out = new Date().toISOString()
  const carriedOver = finishTasks()
  const position = await getLoc()
  const ended = !isOpen(shift) && crew.lastTes.find(({ id }) => id === shift.id)
  if (ended) {
    // Its hours stay as they are, and so does what was answered on another phone.
    const hours_accurate = ended.hours_accurate ?? answers.hours_accurate
    return _fullRow(ended, {
      clock_out: ended.clock_out ?? limitOf(ended),
      breaks_taken: ended.breaks_taken ?? answers.breaks_taken,
      injured: answers.injured,
      hours_accurate,
      flagged_review: answers.injured || !hours_accurate,
      task_notes: notesOf(carriedOver),
    })
  }
  const site = crew.jobCoord[shift.job_id ?? '']
  const { offSite, distance } = checkSite(site, position, crew.geoRadius)
  const isTimedWrong = Boolean(shift.flagged_review || clockAhead())
  const remarks = [offSite && `📍 Clocked out ~${distanceText(distance!)} from site`, isTimedWrong && TIMED_WRONG]
  return _fullRow(shift, {
    ...breakEnded(shift, clock_out),
    clock_out,
    out_lat: position?.lat ?? null,
    out_lng: position?.lng ?? null,
    ...answers,
    // Without signal nothing ends a forgotten shift at its limit, so the office looks at its hours.
    flagged_review:
      answers.injured || !answers.hours_accurate || isTimedWrong || isOverdue(shift, rightNow().getTime()),
    task_notes: notesOf(carriedOver, remarks),
  })
}

function notesOf(carriedOver: string[], remarks: (string | false)[] = []): string | null {
  const notes = [typedNotes(), carriedOver.length > 0 && `⏳ Carried over: ${carriedOver.join(', ')}`, ...remarks]
  return firstOf(notes.filter(Boolean).join(' · '), NOTES_LENGTH) || null
}

/** Marks what was ticked as done and answers the titles of the rest. */
function finishTasks(): string[] {
  const done = new Set([...document.querySelectorAll<HTMLInputElement>('#co-tasks :checked')].map(({ value }) => value))
  const finished = openTasks.filter(({ id }) => done.has(id))
  const left = openTasks.filter(({ id }) => !done.has(id))
  // When the clock-out has to be tried again, nothing is finished a second time.
  openTasks = left
  for (const task of finished) void finish(task)
  return left.map(({ title }) => title || 'Task')
}

async function finish(task: Task): Promise<void> {
  const done = { id: task.id, status: 'done', done_at: rightNow().toISOString(), done_by: crew.user.id }
  const { error, queued } = await qChange('worker_tasks', done)
  if (error) return toast(`“${task.title}” couldn't be marked as done. Look at it in My tasks.`)
  // Otherwise the next one is made when the tasks are read again.
  if (task.recurrence_rule && !queued) await run('_spawnTaskRecurrence', task)
}
