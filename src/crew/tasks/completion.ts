/*
 * Runs the dialog in which a crew member records a task as done, with steps, photos, hours and
 * notes. Opening a task resets the module's shared state, and the body is drawn from it. Ticked
 * steps are written at once, while photos are gathered and go out with the completion, as do hours
 * and notes, which are read from their fields then. Since the state belongs to whichever task is
 * shown, code that resumes after a wait compares its own task with that one first.
 */
import { busy, isBusy } from '../../core/busy'
import { supa } from '../../core/client'
import { openPhotoMarkup } from '../../core/device/photo-editor'
import { photoUrl, readPhoto } from '../../core/device/photos'
import { mapAddress } from '../../core/device/position'
import { attachVoice } from '../../core/device/voice'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { hasGoodNumbers } from '../../core/number-fields'
import { $, say } from '../../core/page'
import { pause } from '../../core/pause'
import { rightNow } from '../../core/right-time'
import { qChange } from '../../core/sync/write'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { crew } from '../context'
import { _spawnTaskRecurrence } from './recurrence'
import { instructionsOf, type Step, stepsOf, type Task } from './task'

/**
 * These names also form element ids: "before" gives the field wtc-before and, by its first letter,
 * the preview wtc-bprev.
 */
type Photo = 'before' | 'after'

/** The task in the dialog, with what has been entered so far. */
let shown: Task
let steps: Step[]
/**
 * Holds only photos taken since the dialog was opened. An empty string means there is nothing new
 * to send.
 */
let photos: Record<Photo, string>
/** A photo takes a phone a moment before it can be sent. */
let taking: Promise<unknown> = Promise.resolve()
let reload: () => unknown

const typed = (name: string) => $<HTMLInputElement>(`wtc-${name}`)!.value.trim()

/** `changed` runs after a task was saved. */
export function wireCompletion(changed: () => unknown): void {
  reload = changed
  $('wtc-complete')!.addEventListener('click', complete)
  $('wtc-print')!.addEventListener('click', ({ currentTarget }) => busy(currentTarget as HTMLElement, print))
  // One listener on the container serves the fields of each task, because opening a task redraws
  // only what is inside.
  $('wtc-body')!.addEventListener('change', ({ target }) => {
    const field = target as HTMLInputElement
    // The place is a string here, so the first step's "0" is truthy and isn't skipped.
    if (field.dataset.step) tick(Number(field.dataset.step), field.checked)
    // The promise is kept so that saving can wait for a photo still being prepared.
    if (field.type === 'file') taking = take(field.dataset.photo as Photo, field.files?.[0])
  })
}

/**
 * The state has to be set before the body is drawn, because the body reads the steps from it.
 */
export function openWtc(task: Task): void {
  shown = task
  steps = stepsOf(task)
  photos = { before: '', after: '' }
  const done = task.status === 'done'
  draw($('wtc-body'), body(task))
  $<HTMLInputElement>('wtc-code')!.checked = done
  $('wtc-sign')!.hidden = !crew.canSignOff
  $('wtc-print')!.hidden = !done
  draw($('wtc-complete'), label(task))
  say('wtc-msg')
  attachVoice($<HTMLTextAreaElement>('wtc-notes'))
  showModal($<HTMLDialogElement>('wtc-modal')!)
  // Not awaited, so the dialog is usable while stored photos are still on their way.
  void showStored(task)
}

function label({ status }: Task): Markup {
  if (!crew.canSignOff) return pictured('📤 Submit for journeyman sign-off')
  if (status === 'done') return html`<span class="pic">💾 </span>Save changes`
  return html`<i data-ic=check></i><span class="pic">✔️ </span>Tap to complete task`
}

function body(task: Task): Markup {
  const { title, status, reviewed_at, location, client_name, actual_hours, budget_hours, completion_notes } = task
  const instructions = instructionsOf(task)
  return html`<h2><span class="pic">📌 </span>${title}</h2>
    ${
      status === 'done' &&
      (reviewed_at
        ? html`<p class="msg ok">✓ This work was reviewed &amp; approved · ${fmtDate(reviewed_at)}</p>`
        : html`<p class="msg warn"><i data-ic=clock></i> Submitted — waiting to be reviewed.<br>You can still add a photo or notes below and tap <b>${label(task)}</b>.</p>`)
    }
    ${location && html`<p><i data-ic=location></i> ${location}<br><a href="${mapAddress(location)}" target="_blank" rel="noopener">Open site map</a></p>`}
    ${client_name && html`<p>Requested by ${client_name}</p>`}
    ${instructions && html`<p class="lines">${instructions}</p>`}
    ${steps.length > 0 && html`<fieldset class="field"><legend class="label">Field steps</legend>${steps.map(({ t, d }, place) => html`<label class="tick"><input type="checkbox" data-step="${place}"${d && html` checked`}> <span>${t}</span></label>`)}</fieldset>`}
    ${
      task.photo_before || task.has_photo_before
        ? html`<figure><figcaption>Reported issue</figcaption><img id="wtc-bprev" alt="Reported issue" hidden></figure>`
        : photoField('before', 'Before photo (optional)')
    }
    ${photoField('after', 'Completed photo')}
    <div class="field"><label for="wtc-hours">Actual hours on this task</label><input id="wtc-hours" min="0" inputmode="decimal" value="${actual_hours}" placeholder="${budget_hours ? `budget ${budget_hours}h` : 'e.g. 1.5'}"></div>
    <div class="field"><label for="wtc-notes">What did you do? <small>— so the office can see your work</small></label>
      <textarea id="wtc-notes" rows="3" placeholder="e.g. Replaced the backflow valve, pressure-tested it, cleaned up. All good.">${completion_notes}</textarea></div>
    ${!crew.canSignOff && html`<p class="note">As an apprentice you can record this work as finished, but the final “up to code” sign-off is made by a journeyman or the office. Your submission will be flagged as awaiting sign-off.</p>`}`
}

function photoField(name: Photo, label: string): Markup {
  return html`<div class="field"><label for="wtc-${name}">${label}</label>
    <input id="wtc-${name}" type="file" accept="image/*" capture="environment" data-photo="${name}">
    <img id="wtc-${name[0]}prev" alt="${label}" hidden></div>`
}

/** The list leaves photos behind; they follow when there is signal. */
async function showStored(task: Task): Promise<void> {
  if (task.photo_before) show('before', await photoUrl(task.photo_before))
  // The row is read only if a flag promises a photo that the list didn't bring. A task whose only
  // photo is a "before" already at hand needs no request.
  if (!(task.has_photo_after || (task.has_photo_before && !task.photo_before))) return
  const read = supa.from('worker_tasks').select('photo_before, photo_after').eq('id', task.id)
  const { data } = await read.maybeSingle()
  // Another task may have been opened during the request, and its previews must not get these
  // photos.
  if (!data || shown !== task) return
  for (const [name, stored] of [
    ['before', data.photo_before],
    ['after', data.photo_after],
  ] as const) {
    // A photo taken in the meantime wins over the stored one.
    if (stored && !photos[name]) show(name, await photoUrl(stored))
  }
}

function show(name: Photo, address: string): void {
  const preview = $<HTMLImageElement>(`wtc-${name[0]}prev`)!
  preview.hidden = !address
  preview.src = address
}

/** Without a file the photo that the task has stays. */
async function take(name: Photo, file?: File): Promise<void> {
  // Reading the file and marking it up both take time. The task is remembered so that a photo
  // finished after a switch is dropped and not attached to the wrong task.
  const task = shown
  const small = file ? await readPhoto(file) : ''
  const photo = small && (await openPhotoMarkup(small))
  if (shown !== task) return
  photos[name] = photo
  show(name, photo)
  // An empty result has just hidden the preview, so the stored photo is fetched back into view.
  if (!photo) await showStored(task)
}

function tick(place: number, done: boolean): void {
  steps[place]!.d = done
  // The copy keeps a write that was already handed over from changing with the next tick.
  shown.steps = structuredClone(steps)
  void qChange('worker_tasks', { id: shown.id, steps: shown.steps })
}

async function complete(): Promise<void> {
  const button = $('wtc-complete')!
  // A second tap during saving is ignored, and a number field with a bad entry stops the save
  // before anything is sent.
  if (isBusy(button) || !hasGoodNumbers($('wtc-body')!)) return
  const { canSignOff } = crew
  // Only those who may sign off have to tick this. For the others the field is hidden, and their
  // work goes in unsigned.
  if (canSignOff && !$<HTMLInputElement>('wtc-code')!.checked) {
    return say('wtc-msg', "Tick 'completed up to code' to finish.", 'err')
  }
  say('wtc-msg')
  const task = shown
  const close = $<HTMLButtonElement>('wtc-close')!
  // What goes wrong is said in the dialog, where everything entered still stands.
  close.disabled = true
  const answer = (await busy(button, () => store(task), canSignOff ? 'Completing…' : 'Submitting…'))!
  close.disabled = false
  if ('failed' in answer) {
    const couldNot = canSignOff ? "Couldn't complete" : "Couldn't submit"
    return say('wtc-msg', `${couldNot}: ${explain(answer.failed)}`, 'err')
  }
  const completed = canSignOff
    ? "Task completed ✓ — the client can now see it's done."
    : "📤 Submitted for sign-off ✓ — a journeyman or the office will verify it's up to code."
  // The task object still has the status from before this save, so "done" here means an earlier
  // completion was edited.
  const saved = task.status === 'done' ? 'Changes saved ✓' : completed
  say(
    'wtc-msg',
    answer.waits ? '✓ Saved on this phone — it is sent as soon as there is signal.' : pictured(saved),
    'ok',
  )
  // Whoever opens it again then finds it as it is by now.
  await busy(button, () => Promise.all([reload(), pause(800)]))
  // The dialog can be closed and another task opened during the reload. That one must stay open.
  if (shown === task) $<HTMLDialogElement>('wtc-modal')!.close()
}

/** Answers whether it waits on the phone, or what went wrong. */
async function store(task: Task): Promise<{ waits: boolean } | { failed: string }> {
  // The customer reads it, too, and the phone's clock may be wrong.
  const now = rightNow().toISOString()
  // Photos are read from the shared state further down, so one still being prepared has to land
  // there first. The time of completion was taken before this wait and isn't moved by it.
  await taking
  const hours = typed('hours')
  const notes = typed('notes')
  // An apprentice's task also becomes "done", and only completed_signed tells it from a signed
  // one. Blank hours or notes and photos not retaken are left out of the write. Hours of "0" are a
  // non-empty string and are sent as 0.
  const { error, queued } = await qChange('worker_tasks', {
    id: task.id,
    status: 'done',
    done_at: now,
    completed_at: now,
    completed_signed: crew.canSignOff,
    done_by: window.__auditActor || crew.user.id,
    steps: steps.length ? steps : null,
    ...(hours && { actual_hours: Number(hours) }),
    ...(photos.after && { photo_after: photos.after }),
    ...(photos.before && { photo_before: photos.before }),
    ...(notes && { completion_notes: notes }),
  })
  if (error) return { failed: error.message }
  // Otherwise the next one is made when the list is read again.
  if (!queued) await _spawnTaskRecurrence(task)
  return { waits: Boolean(queued) }
}

/**
 * Reads the whole row afresh, because the list's copy can lack photos. What is typed but not yet
 * saved isn't printed.
 */
async function print(): Promise<void> {
  const { data } = await supa.from('worker_tasks').select('*').eq('id', shown.id).maybeSingle()
  if (data) await run('_printTaskDoc', data)
  else toast("Couldn't open the printable record.")
}
