import { certGap } from '../../business/certificates'
import { specialtyName } from '../../business/constants'
import { offerJobs } from '../../business/jobs/choices'
import { nameToChoose, whoWorks } from '../../business/people/people'
import { asRequested } from '../../business/preferred-time'
import { busy, isBusy } from '../../core/busy'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { put } from '../../core/controls'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { draw, html, theirs } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { pause } from '../../core/pause'
import type { Office } from './office'
import { stepsIn, type Task } from './task'
import { showThumbnails, thumbnail } from './thumbnails'

/** The request that the dialog is about. */
let request: Task
let reload: () => unknown

const typed = (name: string) => $<HTMLInputElement>(`ct-${name}`)!.value.trim()

/** `changed` runs after a request was sent on. */
export function wireTriage(changed: () => unknown): void {
  reload = changed
  $('ct-form')?.addEventListener('submit', dispatch)
}

export function openCltForm(task: Task, business: string, { people }: Office): void {
  request = task
  const { title, location, client_name, client_email, client_notes } = task
  $<HTMLFormElement>('ct-form')!.reset()
  draw(
    $('ct-summary'),
    html`<div><b data-no-tr>${title}</b>${location && html`<small><i data-ic=location></i> ${theirs(location)}</small>`}${client_name && html`<small>From ${theirs(client_name)}${client_email && ` · ${client_email}`}</small>`}
      ${client_notes && html`<p class="lines">${asRequested(client_notes)}</p>`}${thumbnail(task, 'before', 'Reported photo')}</div>`,
  )
  showThumbnails($('ct-summary')!)
  const crew = whoWorks(people).map((person) => html`<option value="${person.id}">${nameToChoose(person)}</option>`)
  draw($('ct-worker'), html`<option value="">— Route to project only —</option>${crew}`)
  // It may have been routed before and still wait for its crew lead.
  const { job_id: job, category: cat, budget_hours: budget, due_date: due, required_specialty: spec } = task
  for (const [name, known] of Object.entries({ job, cat, budget, due, spec })) {
    if (known != null) put(`ct-${name}`, String(known))
  }
  offerJobs($<HTMLSelectElement>('ct-job'), business, { none: '— No project —' }).catch(({ message }: Error) =>
    say('ct-msg', `Your projects could not be loaded: ${explain(message)}`, 'err'),
  )
  say('ct-msg')
  showModal($<HTMLDialogElement>('ct-modal')!)
}

async function dispatch(event: SubmitEvent): Promise<void> {
  event.preventDefault()
  const button = $('ct-dispatch')!
  if (isBusy(button)) return
  const worker = typed('worker')
  if (!worker && !typed('job')) {
    return say('ct-msg', 'Assign a crew member, or at least a project for the foreman.', 'err')
  }
  say('ct-msg')
  const task = request
  const cancel = $<HTMLButtonElement>('ct-cancel')!
  cancel.disabled = true
  const fault = await busy(button, () => send(task, worker), 'Dispatching…')
  cancel.disabled = false
  if (fault === undefined) return
  if (fault) {
    // The list behind it shows who was faster, or that it is done although the answer got lost.
    void reload()
    return say('ct-msg', `Couldn't dispatch: ${fault}`, 'err')
  }
  const told = worker ? "🚀 Dispatched to worker's phone ✓" : 'Routed to project — foreman can dispatch ✓'
  say('ct-msg', pictured(told), 'ok')
  // Whoever opens it again then finds it as it is by now.
  await busy(button, () => Promise.all([reload(), pause(800)]))
  if (request === task) $<HTMLDialogElement>('ct-modal')!.close()
}

/** Answers what went wrong, an empty text when nothing did, and nothing when the person thought better of it. */
async function send(task: Task, worker: string): Promise<string | undefined> {
  const [ticket, instructions] = [typed('spec'), typed('instr')]
  const steps = stepsIn(typed('steps'))
  const entered: Partial<Task> = {
    job_id: typed('job') || null,
    category: typed('cat'),
    budget_hours: typed('budget') ? Number(typed('budget')) : null,
    ...(instructions && { description: instructions }),
    ...(steps.length > 0 && { steps: steps }),
    ...(worker && { worker, status: 'open' }),
    due_date: typed('due') || null,
    required_specialty: ticket || null,
  }
  if (worker && ticket && !(await mayDo(worker, ticket))) return
  // What a colleague has settled since the list was read stays. A crew lead may have sent somebody meanwhile.
  const columns: object = { category: entered.category, ...changesTo(task, entered) }
  const write = supa.from('worker_tasks').update(columns).eq('id', task.id).eq('status', 'triage').select('id')
  const { data, error } = await write
  if (error) return explain(error.message)
  // It may be this person's own doing, whose answer got lost.
  return data.length || (await isStored(task.id, columns))
    ? ''
    : 'somebody else has dispatched this request meanwhile. Close this and look at the list.'
}

/** Whether a task is as somebody wanted it; whoever was sent may have begun by now. */
export async function isStored(id: string, { status: _sent, ...columns }: Partial<Task>): Promise<boolean> {
  const { data } = await supa.from('worker_tasks').select('*').eq('id', id).maybeSingle()
  return Boolean(data) && !Object.keys(changesTo(data as Partial<Task>, columns)).length
}

/** Asks before somebody without the ticket is sent. When their tickets can't be read, nobody is held up. */
async function mayDo(worker: string, ticket: string): Promise<boolean> {
  const held = supa.from('specialist_endorsements').select('type, is_verified, expiry_date')
  const { data } = await held.eq('profile_id', worker).eq('type', ticket)
  if (!data || !certGap([ticket], data).length) return true
  const answer = await openDialog({
    title: '⚠️ Regulatory match warning',
    note: `This task requires a ${specialtyName(ticket)} / Red Seal / FSR ticket, but the selected worker has no verified ticket on file.\n\nDispatch anyway?`,
    okText: 'Continue',
  })
  return Boolean(answer)
}
