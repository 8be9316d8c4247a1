/*
 * Runs the dialog in which a crew lead hands a task to one person. Opening it sets the target and
 * a fresh task id; submitting stores the optional drawing first, then the task row under that id,
 * and a stored task reloads the lead's views. The id also marks the opening that a late answer
 * belongs to, so code that has waited compares it before touching the dialog. wireAssign has to
 * run before a submit is handled here.
 */
import { busy, isBusy } from '../../core/busy'
import { uuid } from '../../core/device/ids'
import { attachVoice } from '../../core/device/voice'
import { explain } from '../../core/failure'
import { draw, html } from '../../core/html'
import { showModal } from '../../core/modal'
import { $, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import { crew } from '../context'
import { storeFile } from '../files'
import { stepsIn } from '../tasks/task'
import { jobName, load } from './board'

/**
 * In bytes, 20,971,520. A file of exactly this size still passes, since the check is for larger
 * ones.
 */
const LARGEST_DRAWING = 20 * 1024 * 1024

/** Who the form gives a task to, and the id that the task will have. */
let qtTarget = { worker: '', job: '', label: '' }
let id = ''

const typed = (name: string) => $<HTMLInputElement>(`qt-${name}`)!.value.trim()

export function wireAssign(): void {
  $('qt-form')!.addEventListener('submit', dispatch)
  for (const name of ['desc', 'steps']) attachVoice($<HTMLTextAreaElement>(`qt-${name}`))
}

export function openAssign(worker: string, job: string, label: string): void {
  qtTarget = { worker, job, label }
  id = uuid()
  // The reset would undo the choice of repetition, so it is read before and put back after. It
  // carries over from one task to the next.
  const repeat = typed('repeat')
  $<HTMLFormElement>('qt-form')!.reset()
  $<HTMLSelectElement>('qt-repeat')!.value = repeat
  draw($('qt-for'), html`<b>${label}</b> · ${jobName(job)}`)
  say('qt-msg')
  showModal($<HTMLDialogElement>('qt-modal')!)
  $('qt-title')!.focus()
}

async function dispatch(event: SubmitEvent): Promise<void> {
  event.preventDefault()
  const button = $<HTMLButtonElement>('qt-send')!
  if (isBusy(button)) return
  // Taken before the wait, because opening the form for somebody else replaces both the id and the
  // target.
  const task = id
  const { label } = qtTarget
  const fault = typed('title') ? await busy(button, store, 'Dispatching…') : 'Enter a task name.'
  if (!fault) void load()
  const sent = fault || `Task dispatched to ${label} ✓`
  if (!isOpenFor(task)) return toast(sent)
  say('qt-msg', sent, fault ? 'err' : 'ok')
  // The dialog may have been reopened within these 900 ms, hence the second look at the id.
  if (!fault) setTimeout(() => isOpenFor(task) && $<HTMLDialogElement>('qt-modal')!.close(), 900)
}

/** The form may have been left, and be open for somebody else. */
function isOpenFor(task: string): boolean {
  return task === id && $<HTMLDialogElement>('qt-modal')!.open
}

/** Answers what went wrong. */
async function store(): Promise<string | undefined> {
  const { worker, job, label } = qtTarget
  const steps = stepsIn(typed('steps'))
  const task = {
    id,
    employer: crew.profile.employer!,
    worker,
    job_id: job,
    title: typed('title'),
    priority: typed('priority'),
    category: typed('type'),
    description: typed('desc') || null,
    steps: steps.length ? steps : null,
    created_by: crew.user.id,
    assigned_by: crew.user.id,
    recurrence_rule: typed('repeat') || null,
    status: 'open',
  }
  const file = $<HTMLInputElement>('qt-file')!.files?.[0]
  if (file && file.size > LARGEST_DRAWING) return 'Blueprint is too large (max 20 MB).'
  const doc_path = file ? await storeFile(file, job, 'task') : null
  if (file && !doc_path)
    return "The blueprint couldn't be sent. Try again, or take it out and dispatch the task without it."
  // Leaving the form during the upload calls the task off, as its row isn't written yet.
  if (!isOpenFor(task.id)) return `“${task.title}” was called off: ${label} doesn't get it.`
  const { error } = await saveNew('worker_tasks', { ...task, doc_path, doc_name: file?.name ?? null })
  return error ? `Couldn't dispatch: ${explain(error.message)}` : undefined
}
