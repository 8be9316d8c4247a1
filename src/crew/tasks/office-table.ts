/*
 * Shows the tasks given to the people of a business as a table that can be sorted and searched.
 * Each task is first widened with the names and people its cells need, because a cell function
 * receives nothing but its row. Columns pair plain text with richer markup where the text alone
 * doesn't suffice. Finished tasks look different throughout: they lose priority and leaver marks
 * and gain proof, review state and another button.
 */
import { leaverMark } from '../../business/people/leaver'
import { fmtDate } from '../../core/format'
import { html, type Markup, theirs } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { actionsButton } from '../../core/sheet'
import type { Office } from './office'
import { REVIEWED } from './office-rows'
import { priorityPill, type Task } from './task'

interface Given extends Task {
  /** What the list can be sorted by. */
  name: string
  /**
   * Undefined for a task without a job, or with one whose name wasn't found.
   */
  job: string | undefined
  /**
   * The same map and list are shared by all rows, not copied, so a cell must not change them.
   */
  names: Office['names']
  people: Office['people']
}

const STATES: Record<string, string> = { done: 'done', in_progress: 'in progress' }
/**
 * Any status not listed above, such as `open`, reads "to do".
 */
const stateOf = ({ status }: Task) => STATES[status] ?? 'to do'

/** What the people of a business were given to do, and what became of it. */
const table = heldTable<Given>({
  body: 'wt-list',
  called: 'tasks',
  columns: [
    { head: 'Worker', text: ({ name }) => name, cell: workerCell, as: 'ac-title', sort: 'name' },
    { head: 'Task', text: ({ title }) => title, cell: taskCell, as: 'ac-lead', sort: 'title' },
    { head: 'Status', text: stateOf, cell: statusCell },
    { head: 'Assigned', text: ({ created_at }) => fmtDate(created_at), as: 'date ac-off', sort: 'created_at' },
    { head: '', cell: actionsCell },
  ],
  search: 'Filter tasks…',
  empty: 'No tasks yet. Assign one above.',
  rowAs: ({ status }) => status === 'done' && 'done',
})

/**
 * Tells two gaps apart: a task with a worker whose name isn't known shows "Worker", one without a
 * worker shows "Unassigned".
 */
export function showTasks({ tasks, names, jobs, people }: Office): void {
  table.show(
    tasks.map((task) => ({
      ...task,
      name: task.worker ? (names.get(task.worker) ?? 'Worker') : 'Unassigned',
      job: jobs.get(task.job_id ?? ''),
      names,
      people,
    })),
  )
}

/**
 * That somebody has left matters only while the task still has to be done, so finished ones go
 * without the mark.
 */
function workerCell({ name, worker, status, people }: Given): Markup {
  return html`<div>${theirs(name)}${status !== 'done' && leaverMark(people, worker)}</div>`
}

function taskCell(task: Given): Markup {
  const { title, status, job, category, due_date, description, doc_path, doc_name } = task
  // Empty parts are removed first, so that the separator, put before every part but the first,
  // never stands alone: three parts get two dots.
  const about = [due_date && `due ${fmtDate(due_date)}`, theirs(job), category].filter(Boolean)
  return html`<div><b data-no-tr>${title}</b> ${status !== 'done' && priorityPill(task)}
    ${about.length > 0 && html`<small>${about.map((part, at) => html`${at > 0 && ' · '}${part}`)}</small>`}${description && html`<small class="lines" data-no-tr>${description}</small>`}
    ${doc_path && html`<button type="button" class="mini" data-do="drawing"><i data-ic=doc></i>${doc_name ? html`<span data-no-tr>${doc_name}</span>` : 'blueprint'}</button>`}
    <small class="who">${accountability(task)}</small></div>`
}

function statusCell(task: Given): Markup {
  const { status, has_photo_after, completion_notes, reviewed_at } = task
  if (status !== 'done') return html`<span class="pill ${status === 'in_progress' && 'sent'}">${stateOf(task)}</span>`
  // Either a photo or notes will do as proof. The row needs only the flag for the photo, not the
  // picture.
  const hasProof = has_photo_after || completion_notes
  return html`<span class="pill paid">done</span>${hasProof && html` <span class="pill plain"><i data-ic=camera></i> proof</span>`}${reviewed_at && html` ${REVIEWED}`}`
}

/**
 * Reopening has no button of its own here; it is among the actions behind `change`, while `turn`
 * is offered for unfinished tasks only.
 */
function actionsCell({ status, title }: Given): Markup {
  const next =
    status === 'done'
      ? html`<button type="button" class="mini" data-do="review">Review</button>`
      : html`<button type="button" class="mini" data-do="turn">Done</button>`
  return html`<div class="acts">${next}${actionsButton(title, 'change')}</div>`
}

/** Who gave it, who did it and who looked at it. */
function accountability(task: Given): Markup {
  const { status, worker, assigned_by, done_by, reviewed_by, created_at, reviewed_at, names } = task
  // Gives false for a missing or unknown person, so the line then reads "Assigned · " and the
  // date, without a dangling "by".
  const by = (person: string | null) => names.has(person ?? '') && ` by ${names.get(person!)}`
  // Tasks can carry either time of completion; `done_at` wins where both are set.
  const done = task.done_at ?? task.completed_at
  // Where nobody is recorded as having done it, the worker it was given to is named. The warning
  // about a missing review appears on done tasks only.
  return html`<span><span class="pic">👤 </span>Assigned${by(assigned_by)} · ${fmtDate(created_at)}</span>${
    status === 'done' &&
    html`
    <span><span class="pic">✅ </span>Completed${by(done_by ?? worker)}${done && ` · ${fmtDate(done)}`}</span>`
  }${
    reviewed_at
      ? html`
    <span><span class="pic">🔍 </span>Reviewed${by(reviewed_by)} · ${fmtDate(reviewed_at)}</span>`
      : status === 'done' &&
        html`
    <span class="warn">not yet reviewed</span>`
  }`
}
