import { actingPerson } from '../../business/audit'
import { jobNamesOf } from '../../business/jobs/names'
import { offerCrew } from '../../business/people/choices'
import { namesOf } from '../../business/people/names'
import { nameToChoose, type Person, readPeople, whoWorks } from '../../business/people/people'
import { busy, isBusy } from '../../core/busy'
import { supa } from '../../core/client'
import { offerAnew } from '../../core/controls'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { displayName } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { hasSent } from '../../core/has-sent'
import { draw, html } from '../../core/html'
import { publish } from '../../core/namespace'
import { $, hasView, say } from '../../core/page'
import { saveNew } from '../../core/save-new'
import { chooseAction } from '../../core/sheet'
import { type View, view } from '../../core/view'
import { openFile } from '../files'
import { requestRow } from './office-rows'
import { showTasks } from './office-table'
import { _spawnTaskRecurrence, repeatDone } from './recurrence'
import { openTaskReview } from './review'
import { PRIORITIES, type Task } from './task'
import { showThumbnails } from './thumbnails'
import { openCltForm, wireTriage } from './triage'

const MOST = 1000

export interface Office {
  /** Everybody of the business, crew and office alike. */
  people: Person[]
  /** Also those of people who don't belong to the business and helped out. */
  names: Map<string, string>
  /** What the jobs of these tasks are called. */
  jobs: Map<string, string>
  /** What customers asked for over the public page. */
  requests: Task[]
  tasks: Task[]
}

declare module '../../core/namespace' {
  interface Namespace {
    initTeamTasks?: typeof initTeamTasks
  }
}

/** All tasks of a business: who was given what by whom, what became of it, and what its customers ask for. */
const office: View<Office> = view<Office>({
  id: 'team-tasks',
  unread: 'Your tasks could not be loaded.',
  read,
  draw: drawOffice,
  blank() {
    for (const list of ['clt-list', 'wt-list']) $(list)?.replaceChildren()
  },
  wire() {
    $('wt-form')!.addEventListener('submit', assign)
    // The operator has opened another client.
    $('wt-form')!.addEventListener('reset', () => (id = uuid()))
    wireTriage(office.load)
  },
  respond: {
    triage: (id, data) => openCltForm(named(id, data), office.business, data),
    review: (id): unknown => openTaskReview(id, office.load),
    drawing: (id, data) => openFile(named(id, data).doc_path!, "Couldn't open the blueprint."),
    change: (id, data) => offerMore(named(id, data)),
    edit: (id, data) => edit(named(id, data)),
    turn: (id, data) => turn(named(id, data)),
    delete: (id, data) => remove(named(id, data)),
  },
})

/** Shows the tasks of a business, or those of another in the same place. */
function initTeamTasks(business: string): Promise<void> {
  return office.open(business)
}

const named = (id: string, { tasks, requests }: Office) => [...tasks, ...requests].find((task) => task.id === id)!

async function read(business: string): Promise<Office> {
  // However much was done since, "triage", "open" and "in_progress" come before "done".
  const newest = () =>
    supa
      .from('listed_tasks')
      .select('*')
      .eq('employer', business)
      .order('status', { ascending: false })
      .order('created_at', { ascending: false })
      .limit(MOST)
  // Recurring services make a thousand tasks within weeks: no customer's request is lost behind them.
  const [people, requests, tasks] = await Promise.all([
    readPeople(business),
    newest().eq('origin', 'client'),
    newest().or('origin.is.null,origin.neq.client'),
  ])
  const failure = requests.error ?? tasks.error
  if (failure) throw new Error(failure.message)
  const [asked, given] = [requests, tasks].map(({ data }) =>
    (data as Task[]).sort((one, other) => Date.parse(other.created_at) - Date.parse(one.created_at)),
  ) as [Task[], Task[]]
  if (await repeatDone(given)) return read(business)
  const names = new Map(people.map((person) => [person.id, displayName(person)]))
  const strangers = [...asked, ...given].flatMap(({ assigned_by, done_by, reviewed_by }) => [
    assigned_by,
    done_by,
    reviewed_by,
  ])
  const others = await namesOf(strangers.filter((id) => id && !names.has(id))).catch(() => new Map<string, string>())
  return {
    people,
    names: new Map([...names, ...others]),
    jobs: await jobNamesOf([...asked, ...given].map(({ job_id }) => job_id)),
    requests: asked,
    tasks: given,
  }
}

function drawOffice(data: Office): void {
  const people = whoWorks(data.people).map(
    (person) => html`<option value="${person.id}">${nameToChoose(person)}</option>`,
  )
  offerAnew($<HTMLSelectElement>('wt-worker')!, html`${people}`)
  // The operator sees those of a client, whose link it is.
  const way = hasView('view-team-tasks') && ' Share your public request link to receive them.'
  const noRequests = html`<li>No client requests yet.${way}</li>`
  draw($('clt-list'), data.requests.length ? html`${data.requests.map((task) => requestRow(task, data))}` : noRequests)
  showTasks(data)
  showThumbnails($('clt-list')!)
}

let id = uuid()

async function assign(event: SubmitEvent): Promise<void> {
  event.preventDefault()
  const button = $('wt-assign')!
  const [worker, task, due] = ['worker', 'task', 'due'].map((name) => $<HTMLInputElement>(`wt-${name}`)!)
  const title = task!.value.trim()
  if (isBusy(button)) return
  if (!worker!.value || !title) return say('wt-msg', 'Pick a worker and enter a task.', 'err')
  say('wt-msg')
  const store = () =>
    saveNew('worker_tasks', {
      id,
      employer: office.business,
      worker: worker!.value,
      title,
      due_date: due!.value || null,
      assigned_by: actingPerson(),
    })
  const { error } = (await busy(button, store))!
  if (error) return say('wt-msg', `Couldn't assign the task: ${explain(error.message)}`, 'err')
  id = uuid()
  // The next one may be half written by then.
  if (task!.value.trim() === title) task!.value = due!.value = ''
  say('wt-msg', 'Assigned ✓', 'ok')
  await office.load()
}

function offerMore(task: Task): Promise<unknown> {
  return chooseAction(task.title, [
    { label: '✏️ Edit', run: () => edit(task) },
    task.status === 'done' && { label: '↩︎ Reopen', run: () => turn(task) },
    { label: '🗑️ Delete', run: () => remove(task), danger: true, apart: true },
  ])
}

async function edit(task: Task): Promise<boolean> {
  const before = {
    title: task.title,
    description: task.description,
    worker: task.worker,
    priority: task.priority || 'low',
    due_date: task.due_date,
  }
  return hasSent({
    title: '✏️ Edit task',
    okText: 'Save changes',
    fields: [
      { name: 'title', label: 'Task', value: before.title },
      { name: 'description', label: 'Description / instructions', type: 'textarea', value: before.description },
      {
        name: 'worker',
        label: 'Assigned to',
        type: 'select',
        value: before.worker,
        offer: (select) => offerCrew(select, office.business, { nameless: 'Worker' }),
      },
      { name: 'priority', label: 'Priority', type: 'select', value: before.priority, options: PRIORITIES },
      { name: 'due_date', label: 'Due date', type: 'date', value: before.due_date },
    ],
    validate: ({ title }) => !title.trim() && 'Enter a task name.',
    async save(values) {
      // What somebody else changed meanwhile in another field stays.
      const entered = Object.entries(values).map(([name, value]) => [name, value.trim() || null] as const)
      const columns: object = Object.fromEntries(
        entered.filter(([name, value]) => value !== before[name as keyof typeof before]),
      )
      if (!Object.keys(columns).length) return
      const { data, error } = await supa.from('worker_tasks').update(columns).eq('id', task.id).select('id')
      if (error) return `Couldn't save the task: ${explain(error.message)}`
      return !data.length && "Couldn't save the task: it was deleted meanwhile, or you may only look here."
    },
  })
}

/**
 * Marks it as done in the office's name, or gives it back. Unless somebody else did so meanwhile. One that repeats goes on.
 * Either way the list is read again: it may be so although the answer got lost.
 */
async function turn(task: Task): Promise<true> {
  const { id, status } = task
  // What is done once more has to be looked at once more.
  const columns =
    status === 'done'
      ? { status: 'open', done_at: null, done_by: null, reviewed_at: null, reviewed_by: null }
      : { status: 'done', done_at: new Date().toISOString(), done_by: actingPerson() }
  const changed = await hasChanged(
    supa.from('worker_tasks').update(columns).eq('id', id).eq('status', status).select('id'),
  )
  if (changed && columns.status === 'done') await _spawnTaskRecurrence(task)
  return true
}

async function remove({ id, title, origin }: Task): Promise<boolean> {
  const question = origin === 'client' ? 'Delete this request?' : 'Delete this task?'
  if (!(await openDialog({ title: question, note: title, okText: 'Delete', danger: true }))) return false
  await hasChanged(supa.from('worker_tasks').delete().eq('id', id).select('id'))
  return true
}

publish({ initTeamTasks })
