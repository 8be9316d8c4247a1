/*
 * Draws the crew view job by job and carries out what its buttons ask. `draw` builds the rows from
 * one reading: a strip of counts, the customer requests that wait, then for each led job its
 * people, punch items and documents. The rows carry ids in `data-id` and `data-job`, and the
 * `respond` handlers get their target from these. Writes made here are followed by `load`;
 * dispatching and finishing reload even when the write didn't go through, so that the rows show
 * what holds now.
 */
import { crewToday, fmtHrs } from '../../business/hours'
import { hoursIn } from '../../business/pay'
import { thisWeek } from '../../business/pay-period'
import { asRequested } from '../../business/preferred-time'
import { supa } from '../../core/client'
import { openPhotoMarkup } from '../../core/device/photo-editor'
import { hydratePhotos, pickPhotos, readPhoto } from '../../core/device/photos'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { rightNow } from '../../core/right-time'
import { toast } from '../../core/toast'
import { crew, type Job } from '../context'
import { _imgRef } from '../field'
import { openFile, saveFile } from '../files'
import { openAssign, wireAssign } from './assign'
import { drawKept, isMade, jobName, leadView, load, nameIn, ofOthers, onTheClock, showKept } from './board'
import { jobHead } from './job-head'
import type { Crew, Doc, PunchItem, Task } from './reading'
import { _openPunchRecord } from './record'

/** The jobs that the person leads: who is there, what customers ask for, what is left to finish, the papers. */
leadView({
  id: 'view-crew',
  unread: 'The latest about your crew could not be loaded.',
  wire() {
    showKept('crew-list')
    wireAssign()
  },
  draw,
  respond: {
    task: (worker, data, control) => {
      const level = data.people.get(worker)?.level
      openAssign(worker, jobOf(control), `${nameIn(data, worker)}${level ? ` · ${level}` : ''}`)
    },
    remove: (worker, data, control) => removeFrom(jobOf(control), worker, nameIn(data, worker)),
    add: (_id, data, control) => addTo(jobOf(control), data),
    dispatch: (request, _data, control) => dispatch(request, control.closest('tr')!.querySelector('select')!.value),
    done: (item) => finish(item),
    photo: (item) => finishWithPhoto(item),
    record: (item) => _openPunchRecord(item),
    // `docRow` offers this button just for a document with a path, which is what the `!` rests on.
    open: (doc, { docs }) => openFile(docs.find(({ id }) => id === doc)!.file_path!),
    save: (doc, { docs }) => {
      const { file_path, file_name } = docs.find(({ id }) => id === doc)!
      return saveFile(file_path!, file_name || 'file')
    },
  },
})

/**
 * The nearest `data-job` counts: a member row carries it for its buttons, while the button for
 * adding somebody carries its own. A control without either would throw here.
 */
function jobOf(control: HTMLElement): string {
  return control.closest<HTMLElement>('[data-job]')!.dataset.job!
}

function draw(data: Crew): void {
  // Somebody on two of the jobs has a row in both but counts once: jobs with [a, b] and [b, c]
  // give 3 members.
  const members = new Set([...data.onJob.values()].flat())
  const working = onTheClock(data.shifts)
  const present = [...members].filter((worker) => working.has(worker)).length
  $('crew-count')!.textContent = String(members.size)
  $('crew-onclock')!.textContent = String(present)
  drawKept(
    'crew-list',
    html`${today(data, present, members.size)}${requests(data)}${crew.ledJobs.map((job) => project(job, data, working))}`,
  )
  // The request photos are placed with `_imgRef` and filled in here, so this has to come after the
  // rows are in the page.
  void hydratePhotos($('crew-list')!)
}

function today({ shifts, requests: asked }: Crew, present: number, all: number): Markup {
  const { toApprove, fixRequests, urgent } = crewToday(ofOthers(shifts), asked)
  // A count of 0 drops its pill; 1 gives `1 fix request`, 2 gives `2 fix requests`.
  return html`<tr data-nohit><td colspan="5"><p class="strip"><span class="pill paid">${present} on the clock</span> <span>of ${all} crew</span>
    ${toApprove > 0 && html`<span class="pill unpaid">${toApprove} to approve</span>`}
    ${fixRequests > 0 && html`<span class="pill unpaid">${fixRequests} fix request${fixRequests > 1 && 's'}</span>`}
    ${urgent > 0 && html`<span class="pill overdue">${urgent} urgent</span>`}</p></td></tr>`
}

const heading = (text: string) => html`<tr data-nohit><td colspan="5"><h2>${text}</h2></td></tr>`

function requests(data: Crew): Markup | false {
  return (
    data.requests.length > 0 &&
    html`${heading('Pending client requests — assign a crew member')}${data.requests.map((request) => requestRow(request, data))}`
  )
}

function requestRow(request: Task, data: Crew): Markup {
  const { id, title, priority, location, client_notes, photo_before, job_id } = request
  // A request without a job, or with one the person doesn't lead, finds no entry. Its list then
  // holds just the empty option, and `dispatch` refuses that value.
  const people = data.onJob.get(job_id!) ?? []
  return html`<tr data-id="${id}"><td colspan="5"><div class="with-acts"><div><b data-no-tr>${title}</b>${priority === 'critical' && html` <span class="pill overdue">urgent</span>`}
      <small>${[jobName(job_id), location].filter(Boolean).join(' · ')}</small>${client_notes && html`<p class="lines">${asRequested(client_notes)}</p>`}
      ${photo_before && html`<img ${_imgRef(photo_before)} alt="Reported photo">`}</div>
    <div class="acts"><select aria-label="Crew member for ${title}">
        <option value="">${people.length ? '— Assign crew —' : 'No crew on this project'}</option>
        ${people.map((worker) => html`<option value="${worker}">${nameIn(data, worker)}</option>`)}</select>
      <button type="button" class="btn" data-do="dispatch"><i data-ic=send></i><span class="pic">🚀 </span>Dispatch to phone</button></div></div></td></tr>`
}

function project(job: Job, data: Crew, working: Set<string | undefined>): Markup {
  const { id } = job
  const people = data.onJob.get(id) ?? []
  const punchItems = data.punchItems.filter(({ job_id }) => job_id === id)
  const docs = data.docs.filter(({ job_id }) => job_id === id)
  // The button for adding somebody is there with or without crew, while punch list and documents
  // leave out their heading when they have no rows.
  return html`${jobHead(job, 5)}
    ${people.map((worker) => member(worker, id, data, working.has(worker)))}
    <tr data-nohit><td colspan="5">${!people.length && html`<p>No crew assigned to this project yet.</p>`}
      <button type="button" class="btn quiet" data-do="add" data-job="${id}"><i data-ic=userplus></i>Add crew member</button></td></tr>
    ${punchItems.length > 0 && html`${heading('Punch list')}${punchItems.map(punchRow)}`}
    ${docs.length > 0 && html`${heading('Project documents')}${docs.map(docRow)}`}`
}

function member(worker: string, job: string, data: Crew, works: boolean): Markup {
  const name = nameIn(data, worker)
  const { trade, level } = data.people.get(worker) ?? {}
  // Not narrowed to `job`: the hours are those of the whole week, so somebody on two jobs shows
  // the same figure in both rows.
  const shifts = data.shifts.filter((shift) => shift.worker === worker)
  const hours = fmtHrs(hoursIn(thisWeek(crew.lunchCfg), shifts, crew.lunchCfg))
  // The lead's own row has no buttons for a task or a message, but can be removed from the job
  // like the others.
  const isOther = worker !== crew.user.id
  return html`<tr data-id="${worker}" data-job="${job}"><td><b data-no-tr>${name}</b></td>
    <td class="ac-lead">${trade || '—'}${level && ` · ${level}`}</td>
    <td><span class="pill ${works && 'paid'}">${works ? 'on the clock' : 'off'}</span></td>
    <td class="num">${hours}</td>
    <td><div class="acts">${isOther && html`<button type="button" class="btn quiet" data-do="task" aria-label="Task for ${name}"><i data-ic=add></i><span class="pic">＋ </span>Task</button>`}
      ${isOther && html`<button type="button" class="btn quiet icon-only" data-chat-dm="${worker}" title="Message" aria-label="Message ${name}"><i data-ic=chat></i></button>`}
      <button type="button" class="btn quiet icon-only" data-do="remove" title="Remove from this job" aria-label="Remove ${name} from this job"><i data-ic=close></i></button></div></td></tr>`
}

function punchRow({ id, title, status, reviewed_at }: PunchItem): Markup {
  const done = status === 'done'
  // Three states: not done is `open`, done without a review is `check`, and done with
  // `reviewed_at` is `verified`. A `reviewed_at` on an item that isn't done has no effect here.
  const state = !done ? ['', 'open'] : reviewed_at ? ['paid', 'verified'] : ['unpaid', 'check']
  return html`<tr data-id="${id}"><td colspan="5"><div class="with-acts"><div><b>${done && html`<span class="pic">✓ </span>`}${title}</b></div>
    ${done && html`<span class="pill paid">done</span>`}<span class="pill ${state[0]}">${state[1]}</span>
    <div class="acts">${
      done
        ? html`<button type="button" class="btn quiet" data-do="record" aria-label="Record of ${title}">Record</button>`
        : html`<button type="button" class="btn quiet icon-only" data-do="photo" title="Mark done with a proof photo" aria-label="Mark ${title} done with a proof photo"><i data-ic=camera></i></button>
          <button type="button" class="btn quiet" data-do="done" aria-label="Mark done: ${title}">Mark done</button>`
    }</div></div></td></tr>`
}

function docRow({ id, kind, title, note, file_name, file_path }: Doc): Markup {
  const name = file_name || 'File'
  // A note shows its text and offers no file buttons. Other kinds show the file name, with the
  // buttons just when a path is stored.
  return html`<tr data-id="${id}"><td colspan="5"><div class="with-acts">${
    kind === 'note'
      ? html`<div><b data-no-tr>${title || 'Note'}</b>${note && html`<p class="lines" data-no-tr>${note}</p>`}</div>`
      : html`<div><b data-no-tr>${name}</b></div>${
          file_path &&
          html`<div class="acts"><button type="button" class="btn quiet" data-do="open" aria-label="Open ${name}">Open</button>
      <button type="button" class="btn quiet icon-only" data-do="save" title="Save to device" aria-label="Save ${name} to device"><i data-ic=download></i></button></div>`
        }`
  }</div></td></tr>`
}

async function addTo(job: string, { onJob }: Crew): Promise<void> {
  // Read at each press, because `onJob` tells who is on a job but not who else could join.
  const { data: roster, error } = await supa.rpc('lead_roster')
  if (error) return toast(`Your team could not be read: ${explain(error.message)}`)
  const known = onJob.get(job) ?? []
  // With a, b and c on the roster and b on the job, a and c are offered. Nobody left has two
  // causes, a full job or an empty roster, and each gets its own message.
  const free = roster.filter(({ id }) => !known.includes(id))
  if (!free.length) {
    return toast(
      roster.length
        ? 'Everyone on your team is already on this job.'
        : 'No crew on file yet — ask the office to add workers, or add a no-app crew member.',
    )
  }
  const options = free.map(({ id, full_name, trade, level }) => ({
    value: id,
    label: [full_name || 'Worker', trade, level].filter(Boolean).join(' · '),
  }))
  const values = await openDialog({
    title: '➕ Add crew to this job',
    note: `Pull a teammate onto ${jobName(job) || 'this job'}. They'll see it on their phone.`,
    fields: [{ name: 'worker', label: 'Crew member', type: 'select', options }],
    okText: 'Add to job',
  })
  if (!values) return
  const added = await supa.rpc('lead_add_crew', { p_job: job, p_worker: values.worker })
  if (added.error) toast(`Couldn't add: ${explain(added.error.message)}`)
  else await load()
}

async function removeFrom(job: string, worker: string, name: string): Promise<void> {
  const note = `${name} · ${jobName(job)}`
  if (!(await openDialog({ title: 'Remove this crew member from this job?', note, okText: 'Remove' }))) return
  const { error } = await supa.rpc('lead_remove_crew', { p_job: job, p_worker: worker })
  if (error) toast(`Couldn't remove: ${explain(error.message)}`)
  else await load()
}

/** Sends somebody to what a customer asked for, unless somebody else has been sent by now. */
async function dispatch(request: string, worker: string): Promise<void> {
  // The empty value is that of the first option, so nobody was picked.
  if (!worker) return toast('Pick a crew member to dispatch this request to.')
  const columns = { worker, status: 'open', category: 'Service / Repair' }
  // The `triage` condition sits in the update itself, so of two leads who dispatch the same
  // request at once just the first one's choice is stored. `select` makes the update return the
  // rows it changed, and none come back when the condition fails.
  const write = supa.from('worker_tasks').update(columns).eq('id', request).eq('status', 'triage').select('id')
  await isMade(write, "Couldn't dispatch")
  await load()
}

/** Answers whether it is done now. */
async function finish(item: string, done_photo?: string): Promise<boolean> {
  // Without a photo the `done_photo` column stays out of the update instead of being set to null.
  const columns = {
    status: 'done',
    done_at: rightNow().toISOString(),
    done_by: crew.user.id,
    ...(done_photo && { done_photo }),
  }
  // An item that is already done keeps its first time, person and photo.
  const write = supa.from('punch_items').update(columns).eq('id', item).neq('status', 'done').select('id')
  const made = await isMade(write, "Couldn't save")
  await load()
  return made
}

/** Photos that could not be sent, by their items: the next try takes them instead of new ones. */
const unsent = new Map<string, string>()

async function finishWithPhoto(item: string): Promise<void> {
  // A photo kept from a failed try wins over the camera, so the lead doesn't have to take and mark
  // it again.
  const photo = unsent.get(item) ?? (await takePhoto())
  if (!photo) return
  // Kept before the write, so that a failure in `finish`, thrown or answered, leaves it for the
  // next try. The map lives in memory and doesn't outlast the page.
  unsent.set(item, photo)
  if (await finish(item, photo)) unsent.delete(item)
}

async function takePhoto(): Promise<string | undefined> {
  // Without a file, or with one that `readPhoto` gives nothing for, the answer is undefined, and
  // the caller then leaves the item as it is.
  const [file] = await pickPhotos({ multiple: false })
  if (!file) return
  const photo = await readPhoto(file)
  return photo ? openPhotoMarkup(photo) : undefined
}
