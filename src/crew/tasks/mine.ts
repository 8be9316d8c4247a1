/*
 * Draws the signed-in person's own tasks and a badge counting those not yet done. A load lays the
 * changes still waiting to be sent over the tasks read, and drawing ends by applying the filter
 * again. Done tasks that repeat get their successor while the list is read, so it is there on the
 * first drawing. Rows carry an id and `data-do` names, and the handlers find the task again by
 * that id in the list.
 */
import { keptTasks } from '../../business/crew-views'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { $, setBadge } from '../../core/page'
import { lastRead, ownWaiting, readOrRecall, withChanges } from '../../core/sync/reads'
import { view } from '../../core/view'
import { crew, today } from '../context'
import { readMyTasks } from '../field'
import { openFile } from '../files'
import { openWtc, wireCompletion } from './completion'
import { repeatDone } from './recurrence'
import { byUrgency, daysOverdue, instructionsOf, priorityPill, type Task } from './task'

/** What the signed-in person has to do and has done. */
const mine = view<Task[]>({
  id: 'view-tasks',
  counted: true,
  unread: 'Your tasks could not be loaded.',
  // Answers null while nothing is kept, without asking for the waiting changes. A kept but empty
  // list still counts as known.
  async known(person) {
    const tasks: Task[] | null = lastRead(keptTasks(person))
    return tasks && withChanges('worker_tasks', tasks, await ownWaiting())
  },
  async read(person) {
    // Read before the backend is asked: what is sent meanwhile is then in one of both.
    const waiting = await ownWaiting()
    // The waiting changes go over a recalled list just as over a fresh one, so work saved offline
    // doesn't look undone.
    return withChanges('worker_tasks', await readOrRecall(keptTasks(person), () => readTasks(person)), waiting)
  },
  draw: drawTasks,
  blank: () => $('tasks-list')!.replaceChildren(),
  wire() {
    wireCompletion(mine.load)
    $('tasks-filter')!.addEventListener('input', _applyTaskFilter)
    $('tasks-hidedone')!.addEventListener('change', _applyTaskFilter)
  },
  respond: {
    open: (id, tasks) => openWtc(named(id, tasks)),
    // The button is drawn only where `doc_path` is set, and the `!` relies on that.
    drawing: (id, tasks) => openFile(named(id, tasks).doc_path!, "Couldn't open the blueprint."),
  },
})

/**
 * The id has to come from a row drawn from this same list; for any other the `!` would hide an
 * undefined.
 */
const named = (id: string, tasks: Task[]) => tasks.find((task) => task.id === id)!

/** Reads the tasks anew, also while another view is showing: the menu counts them. */
export function initWorkerTasks(): Promise<void> {
  return mine.open(crew.user.id)
}

async function readTasks(person: string): Promise<Task[]> {
  // The second read happens only if a successor was made, as the first list can't contain it. Its
  // result isn't checked for repeats again, so a load reads twice at most.
  const tasks = await readMyTasks(person)
  return (await repeatDone(tasks)) ? readMyTasks(person) : tasks
}

function drawTasks(tasks: Task[]): void {
  const overdue = tasks.filter((task) => daysOverdue(task, today())).length
  const done = tasks.filter(({ status }) => status === 'done').length
  // With 7 tasks of which 2 are done, the badge gets 5 and the count reads (2). With none done the
  // count is emptied.
  setBadge('badge-tasks', tasks.length - done)
  $('tasks-donecount')!.textContent = done ? `(${done})` : ''
  draw(
    $('tasks-overdue'),
    html`${overdue > 0 && html`<i data-ic=clock></i> ${overdue} task${overdue > 1 && 's'} overdue — clear these first`}`,
  )
  draw(
    $('tasks-list'),
    html`${tasks.length ? byUrgency(tasks, today()).map(row) : html`<li>No tasks assigned to you yet.</li>`}`,
  )
  // Freshly made rows aren't hidden, so without this call a reload would show rows that the filter
  // had put away.
  _applyTaskFilter()
}

/**
 * A change still waiting to be sent takes the place of the review pill: nobody can have reviewed
 * what hasn't arrived.
 */
function row(task: Task): Markup {
  const { id, title, status, origin, location, job_id, category, doc_path, doc_name, description, client_notes } = task
  const done = status === 'done'
  const about = [crew.jobName[job_id ?? ''], category && html`<span class="pic">🛠️ </span>${category}`].filter(Boolean)
  const instructions = instructionsOf(task)
  // Lower case, because the filter lowers what is typed before comparing. The client's notes are
  // searched only where there is no description.
  const search = [title, description || client_notes, category].filter(Boolean).join(' ').toLowerCase()
  return html`<li data-id="${id}" data-search="${search}" class="${done && 'done'}">
    <div><b>${done && html`<i data-ic=check></i>`}<span class="pic">${done ? '✓' : '🛠'} </span>${title}</b>
      <span class="pills">${priorityPill(task)}${duePill(task)}${status === 'in_progress' && html`<span class="pill sent">in progress</span>`}${origin === 'client' && html`<span class="pill plain">client</span>`}</span>
      ${location && html`<small><i data-ic=location></i> ${location}</small>`}
      ${about.length > 0 && html`<small>${about.map((part, place) => html`${place > 0 && ' · '}${part}`)}</small>`}
      ${instructions && html`<p class="lines">${instructions}</p>`}
      ${doc_path && html`<button type="button" class="mini" data-do="drawing"><i data-ic=doc></i>${doc_name ? html`<span data-no-tr>${doc_name}</span>` : 'View blueprint'}</button>`}</div>
    <div class="acts">${task.waits ? html`<span class="pill unpaid"><span class="pic">✓ </span>Saved — will sync</span>` : done && reviewPill(task)}${button(task)}</div></li>`
}

/**
 * The order of the checks decides: lateness comes first, then done or undated tasks get no pill,
 * and only then is today told apart from a later day.
 */
function duePill(task: Task): Markup | false {
  const late = daysOverdue(task, today())
  if (late) return html`<span class="pill overdue">overdue ${late}d</span>`
  if (task.status === 'done' || !task.due_date) return false
  if (task.due_date === today()) return html`<span class="pill unpaid">due today</span>`
  return html`<span class="pill plain">due ${fmtDate(task.due_date)}</span>`
}

/**
 * Used for done tasks only, which is why a missing `reviewed_at` can be read as awaiting review.
 */
function reviewPill({ reviewed_at }: Task): Markup {
  return reviewed_at
    ? html`<span class="pill paid" title="Reviewed and approved on ${fmtDate(reviewed_at)}"><span class="pic">✓ </span>approved</span>`
    : html`<span class="pill unpaid" title="Submitted — waiting to be reviewed.">awaiting review</span>`
}

/**
 * All three variants open the same dialog through `open`; only the wording and the label for
 * screen readers differ.
 */
function button({ title, status, origin }: Task): Markup {
  if (status === 'done') {
    return html`<button type="button" class="btn quiet" data-do="open" title="Open to review or edit what you submitted" aria-label="Open ${title}">Open</button>`
  }
  return origin === 'client'
    ? html`<button type="button" class="btn quiet" data-do="open" aria-label="Open ${title}">Open</button>`
    : html`<button type="button" class="btn quiet" data-do="open" aria-label="Complete ${title}">${pictured('📷 Complete')}</button>`
}

function _applyTaskFilter(): void {
  const wanted = $<HTMLInputElement>('tasks-filter')!.value.trim().toLowerCase()
  const openOnly = $<HTMLInputElement>('tasks-hidedone')!.checked
  // Only rows with `data-search` are touched, so the line saying that there are no tasks stays
  // visible whatever is typed.
  for (const item of $('tasks-list')!.querySelectorAll<HTMLElement>('[data-search]')) {
    // An empty field matches every row. With "sink" typed and the box ticked, a matching row is
    // still hidden if it is done.
    item.hidden = !item.dataset.search!.includes(wanted) || (openOnly && item.classList.contains('done'))
  }
}
