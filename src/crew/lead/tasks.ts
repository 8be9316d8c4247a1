import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { mountListSearch } from '../../core/lists/search'
import { $ } from '../../core/page'
import { portions } from '../../core/reading'
import { toast } from '../../core/toast'
import { crew } from '../context'
import { drawKept, isMade, jobName, leadView, load, nameIn, showKept } from './board'
import type { Crew, Task } from './reading'
import { _openTaskDetail, reviewed } from './record'
import { completedAt, completedTasks, isUnverified, openTasks } from './task-lists'

const FIRST = 25

/** Whether the completed tasks are shown to the last. */
let all = false

/** What the crew has to do and what it has done, whoever gave it to them. */
leadView({
  id: 'view-crewdone',
  unread: "The latest about your crew's tasks could not be loaded.",
  wire() {
    for (const list of ['crewopen-list', 'crewdone-list'] as const) {
      showKept(list)
      mountListSearch({ listId: list, placeholder: 'Filter…' })
    }
    // Whoever looks for something looks through all of it.
    $('crewdone-list')!.addEventListener('searched', () => !all && showAll())
  },
  draw: drawTasks,
  respond: {
    details: (id) => _openTaskDetail(id),
    all: () => {
      showAll()
      $('crewdone-list')!.children[FIRST]?.querySelector('button')?.focus()
    },
    'verify-all': (_id, data) => verifyAll(data),
  },
})

let shown: Crew | undefined

function showAll(): void {
  all = true
  if (shown) drawCompleted(shown)
}

function drawTasks(data: Crew): void {
  shown = data
  const open = openTasks(data.tasks, (worker) => nameIn(data, worker))
  $('crewopen-count')!.textContent = open.length ? `· ${open.length}` : ''
  const none = html`<tr data-nohit><td colspan="5">No open tasks — your crew is all caught up.</td></tr>`
  drawKept('crewopen-list', open.length ? html`${open.map((task) => openRow(task, data))}` : none)
  drawCompleted(data)
  const waiting = toVerify(data).length
  const button = $('crewdone-verifyall')!
  button.hidden = !waiting
  draw(button, html`<span class="pic">✓ </span>Verify all unchecked (${waiting})`)
}

function drawCompleted(data: Crew): void {
  const tasks = completedTasks(data.tasks)
  const waiting = tasks.filter(isUnverified).length
  const standing = waiting ? ` · ${waiting} still to verify` : ' · all verified ✓'
  $('crewdone-head')!.textContent = tasks.length ? `${tasks.length} completed${standing}` : ''
  const rows = tasks.slice(0, all ? undefined : FIRST).map((task) => completedRow(task, data))
  const rest = html`<tr data-nohit><td colspan="5"><button type="button" class="btn quiet full" data-do="all">▾ Show all ${tasks.length} completed</button></td></tr>`
  const none = html`<tr data-nohit><td colspan="5">No completed work yet.</td></tr>`
  drawKept('crewdone-list', tasks.length ? html`${rows}${rows.length < tasks.length && rest}` : none)
}

function openRow({ id, worker, title, priority, due_date, origin, job_id, status }: Task, data: Crew): Markup {
  const urgent = priority === 'critical' ? 'urgent' : priority === 'high' ? 'high' : ''
  return html`<tr data-id="${id}"><td><b>${nameIn(data, worker)}</b></td>
    <td class="ac-lead"><div>${title || 'Task'}${urgent && html` <span class="pill ${urgent === 'urgent' ? 'overdue' : 'unpaid'}">${urgent}</span>`}${due_date && ` · due ${fmtDate(due_date)}`}${origin === 'client' && html` <span class="pill plain">client</span>`}</div></td>
    <td>${jobName(job_id) || '—'}</td>
    <td>${status === 'in_progress' ? 'in progress' : 'open'}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="details" aria-label="Details of ${title}">Details</button></div></td></tr>`
}

function completedRow(task: Task, data: Crew): Markup {
  const { id, worker, title, job_id, reviewed_at } = task
  const state = reviewed_at
    ? html`<span class="pill paid">verified</span>`
    : html`<span class="pill unpaid">check</span>`
  return html`<tr data-id="${id}"><td><b>${nameIn(data, worker)}</b></td>
    <td class="ac-lead"><div><span class="pic">✓ </span>${title || 'Task'} ${state}</div></td>
    <td>${jobName(job_id) || '—'}</td>
    <td class="date">${fmtDate(completedAt(task))}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="details" aria-label="Details / print: ${title}">Details / print</button></div></td></tr>`
}

/** Nobody verifies the own work. */
function toVerify({ tasks }: Crew): Task[] {
  return tasks.filter((task) => isUnverified(task) && task.worker !== crew.user.id)
}

async function verifyAll(data: Crew): Promise<void> {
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
  const writeAll = async () => {
    const answers = await Promise.all(portions(ids).map(write))
    return { data: answers.flatMap(({ data }) => data ?? []), error: answers.find(({ error }) => error)?.error ?? null }
  }
  if (!sure) return
  await isMade(writeAll(), "Couldn't verify")
  await load()
}
