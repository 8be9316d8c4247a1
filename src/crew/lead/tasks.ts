/*
 * Shows a lead two tables, the open and the completed tasks of the crew, and lets the lead open
 * one or sign off many. Every draw takes the loaded crew data, has it sorted, adds the names of
 * worker and job to each task and hands the rows to the tables. Signing off works from the same
 * data, asks first, writes to the database and then loads again, which brings the tables and
 * counts up to date.
 */
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup, theirs } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { $ } from '../../core/page'
import { portions } from '../../core/reading'
import { toast } from '../../core/toast'
import { crew } from '../context'
import { isMade, jobName, keepList, leadView, load, nameIn, showKept } from './board'
import type { Crew, Task } from './reading'
import { _openTaskDetail, reviewed } from './record'
import { completedAt, completedTasks, isUnverified, openTasks } from './task-lists'

/**
 * A task with the texts that its columns show and sort by, since the task itself holds mere ids
 * for worker and job.
 */
interface Given extends Task {
  name: string
  job: string
}

const given = heldTable<Given>({
  body: 'crewopen-list',
  called: 'tasks',
  exported: false,
  columns: [
    { head: 'Worker', cell: nameCell, sort: 'name' },
    { head: 'Task', cell: openCell, as: 'ac-lead' },
    { head: 'Project', text: ({ job }) => job, sort: 'job' },
    { head: 'Status', text: ({ status }) => (status === 'in_progress' ? 'in progress' : 'open') },
    { head: '', cell: (task) => details(task, 'Details') },
  ],
  search: 'Filter…',
  empty: 'No open tasks — your crew is all caught up.',
})

const completed = heldTable<Given>({
  body: 'crewdone-list',
  called: 'tasks',
  exported: false,
  columns: [
    { head: 'Worker', cell: nameCell, sort: 'name' },
    { head: 'Task', cell: doneCell, as: 'ac-lead' },
    { head: 'Project', text: ({ job }) => job, sort: 'job' },
    { head: 'Completed', text: (task) => fmtDate(completedAt(task)), as: 'date' },
    { head: '', cell: (task) => details(task, 'Details / print') },
  ],
  search: 'Filter…',
  empty: 'No completed work yet.',
  begins: { most: 25, more: (all) => `▾ Show all ${all} completed` },
})

/** What the crew has to do and what it has done, whoever gave it to them. */
leadView({
  id: 'view-crewdone',
  unread: "The latest about your crew's tasks could not be loaded.",
  wire() {
    showKept('crewopen-list')
    showKept('crewdone-list')
  },
  draw: drawTasks,
  respond: {
    // Details needs the id of the row; signing off concerns the whole list and takes the data
    // instead.
    details: (id) => _openTaskDetail(id),
    'verify-all': (_id, data) => verifyAll(data),
  },
})

function drawTasks(data: Crew): void {
  // Copies the task, so the loaded data stays as it was read and signing off can go by it.
  const listed = (task: Task) => ({ ...task, name: nameIn(data, task.worker), job: jobName(task.job_id) })
  // Sorted by the shown name, not by the id of the worker.
  const open = openTasks(data.tasks, (worker) => nameIn(data, worker))
  $('crewopen-count')!.textContent = open.length ? `· ${open.length}` : ''
  given.show(open.map(listed))
  keepList('crewopen-list')
  const done = completedTasks(data.tasks)
  // Counts the lead's own tasks too, unlike the button below. With one unchecked task, and that
  // the lead's own, the heading says "1 still to verify" while the button stays hidden.
  const unverified = done.filter(isUnverified).length
  const standing = unverified ? ` · ${unverified} still to verify` : ' · all verified ✓'
  $('crewdone-head')!.textContent = done.length ? `${done.length} completed${standing}` : ''
  completed.show(done.map(listed))
  keepList('crewdone-list')
  // The same selection that verifyAll starts from, so the number on the button is the number it
  // asks about.
  const waiting = toVerify(data).length
  const button = $('crewdone-verifyall')!
  button.hidden = !waiting
  draw(button, html`<span class="pic">✓ </span>Verify all unchecked (${waiting})`)
}

function nameCell({ name }: Given): Markup {
  return html`<b data-no-tr>${name}</b>`
}

function openCell({ title, priority, due_date, origin }: Given): Markup {
  // What is stored as 'critical' reads "urgent"; any priority but the two named gets no pill.
  const urgent = priority === 'critical' ? 'urgent' : priority === 'high' ? 'high' : ''
  return html`<div>${theirs(title) || 'Task'}${urgent && html` <span class="pill ${urgent === 'urgent' ? 'overdue' : 'unpaid'}">${urgent}</span>`}${due_date && ` · due ${fmtDate(due_date)}`}${origin === 'client' && html` <span class="pill plain">client</span>`}</div>`
}

function doneCell({ title, reviewed_at }: Given): Markup {
  // The pill goes by reviewed_at alone, as the rows here are done already.
  const state = reviewed_at
    ? html`<span class="pill paid">verified</span>`
    : html`<span class="pill unpaid">check</span>`
  return html`<div><span class="pic">✓ </span>${title || 'Task'} ${state}</div>`
}

/**
 * The title goes into the spoken label, because the buttons of all rows otherwise read the same.
 */
function details({ title }: Task, label: string): Markup {
  return html`<div class="acts"><button type="button" class="mini" data-do="details" aria-label="${label}: ${title}">${label}</button></div>`
}

/** Nobody verifies the own work. */
function toVerify({ tasks }: Crew): Task[] {
  return tasks.filter((task) => isUnverified(task) && task.worker !== crew.user.id)
}

async function verifyAll(data: Crew): Promise<void> {
  // Settled before the question is asked, so a task completed while the dialog stands open isn't
  // signed off unseen.
  const ids = toVerify(data).map(({ id }) => id)
  if (!ids.length) return toast('Nothing to verify — all completed work is already checked.')
  const sure = await openDialog({
    title: `Verify all ${ids.length} completed task${ids.length === 1 ? '' : 's'} as done right?`,
    note: "Only do this if you've actually checked the work — it signs them all off under your name.",
    okText: 'Continue',
  })
  // One that was sent back meanwhile isn't signed off.
  const write = (some: string[]) =>
    supa
      .from('worker_tasks')
      .update(reviewed())
      .in('id', some)
      .eq('status', 'done')
      .is('reviewed_at', null)
      .select('id')
  // The ids go out in portions, all at once, and the answers are joined into one with the shape of
  // a single answer. The portions don't depend on each other: if one of three fails, the rows of
  // the other two stay signed off, and the first error found is reported along with them.
  const writeAll = async () => {
    const answers = await Promise.all(portions(ids).map(write))
    return { data: answers.flatMap(({ data }) => data ?? []), error: answers.find(({ error }) => error)?.error ?? null }
  }
  // Nothing has been sent up to here; the functions above just describe the writing.
  if (!sure) return
  // Loading follows the writing, whose outcome the tables and the button then show.
  await isMade(writeAll(), "Couldn't verify")
  await load()
}
