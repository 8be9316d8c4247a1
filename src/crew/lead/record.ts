/*
 * Opens the sheet of one task or punch item, where a lead checks finished work and either verifies
 * it or sends it back. `_openTaskDetail` and `_openPunchRecord` read the row afresh, look up names
 * and describe it as a `Sheet`; `showRecord` draws that and wires the buttons. Both decisions go
 * through one guarded update, which takes effect just while the row is done and not yet reviewed,
 * followed by a reload.
 */
import { namesOf } from '../../business/people/names'
import { asRequested } from '../../business/preferred-time'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { hydratePhotos } from '../../core/device/photos'
import { openDialog } from '../../core/dialog'
import { figure, fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { rightNow } from '../../core/right-time'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { crew } from '../context'
import { _imgRef } from '../field'
import { REOPENED } from '../tasks/task'
import { isMade, jobName, load } from './board'
import type { PunchItem, Task } from './reading'

type Table = 'worker_tasks' | 'punch_items'

/** What the sheet of one finished or unfinished piece of work shows and offers. */
interface Sheet {
  title: string
  /**
   * Has to be the table that `record` came from: the update goes by this name and the record's id.
   */
  table: Table
  record: Task | PunchItem
  names: Map<string, string>
  /** Those without a value are left out. */
  facts: [label: string, value: unknown][]
  photos: [label: string, photo: string | null][]
  print: () => unknown
  /**
   * `columns` are written as they are once the lead confirms, so they have to undo everything that
   * finishing the work has set.
   */
  sendBack: { title: string; note: string; columns: Partial<Task> & Partial<PunchItem> }
}

const REVIEW = { reviewed_at: null, reviewed_by: null }

export async function _openTaskDetail(id: string): Promise<void> {
  const { data: task } = await supa.from('worker_tasks').select('*').eq('id', id).maybeSingle()
  // `maybeSingle` gives null for no row as well as for a failed read, and both end in this
  // message.
  if (!task) return toast("Couldn't load this task's details.")
  const { worker, assigned_by, done_by, reviewed_by, actual_hours: hours, budget_hours: budget } = task
  const names = await namesOf([worker, assigned_by, done_by, reviewed_by])
  const name = (id: string | null) => names.get(id ?? '') ?? '—'
  // Either column may hold the time of completion; `completed_at` wins when both do.
  const done = task.completed_at ?? task.done_at
  const steps = (task.steps as { t: string; d: boolean }[] | null) ?? []
  // A task without `done_by` is credited to its worker. The budget shows just beside actual hours:
  // with no hours worked the budget stays out as well.
  showRecord({
    title: 'Task record',
    table: 'worker_tasks',
    record: task,
    names,
    facts: [
      ['Task', html`<b data-no-tr>${task.title}</b>`],
      ['Assigned to', name(worker)],
      ['Priority', task.priority || 'normal'],
      ['Category', task.category],
      ['Status', task.status === 'done' ? 'Completed' : task.status.replace('_', ' ')],
      ['Assigned by', `${name(assigned_by)} · ${fmtDate(task.created_at)}`],
      ['Completed by', done && `${name(done_by ?? worker)} · ${fmtDate(done)}`],
      ['Due', task.due_date && fmtDate(task.due_date)],
      ['Hours', hours && `${figure(hours)}h${budget ? ` / ${figure(budget)}h budget` : ''}`],
      ['Instructions', task.description],
      ['Work done', task.completion_notes],
      ['Notes', task.client_notes && asRequested(task.client_notes)],
      ['Steps', steps.length > 0 && html`${steps.map(({ t, d }) => html`<div>${d ? '✅' : '⬜'} ${t}</div>`)}`],
    ],
    photos: [
      ['Before', task.photo_before],
      ['After / proof', task.photo_after],
    ],
    print: () => run('_printTaskDoc', task),
    sendBack: {
      title: 'Send this task back to the worker to redo?',
      note: 'It becomes an open to-do on their phone again.',
      columns: REOPENED,
    },
  })
}

export async function _openPunchRecord(id: string): Promise<void> {
  const { data: item } = await supa.from('punch_items').select('*').eq('id', id).maybeSingle()
  if (!item) return toast("Couldn't load this punch item.")
  const { done_by, reviewed_by, assigned_to } = item
  const names = await namesOf([done_by, reviewed_by, assigned_to])
  const name = (id: string | null) => names.get(id ?? '') ?? '—'
  const project = jobName(item.job_id)
  showRecord({
    title: 'Punch item',
    table: 'punch_items',
    record: item,
    names,
    facts: [
      ['Item', html`<b data-no-tr>${item.title}</b>`],
      ['Details', item.description],
      ['Project', project || '—'],
      ['Status', item.status === 'done' ? 'Done' : item.status || 'open'],
      ['Assigned to', assigned_to && name(assigned_to)],
      ['Completed by', item.done_at && `${name(done_by)} · ${fmtDate(item.done_at)}`],
    ],
    photos: [['Proof photo', item.done_photo]],
    // A missing name goes to print as an empty text, not as the dash that the sheet shows.
    print: () => run('_printPunchDoc', item, item.employer, project, names.get(assigned_to ?? '') ?? ''),
    sendBack: {
      title: 'Send this punch item back to redo?',
      note: 'Its done photo + sign-off are cleared.',
      columns: { status: 'open', done_at: null, done_by: null, done_photo: null, ...REVIEW },
    },
  })
}

function showRecord({ title, table, record, names, facts, photos, print, sendBack }: Sheet): void {
  // Verify and Send back appear just for work that is done, not reviewed, and not the lead's own
  // task.
  const waits = record.status === 'done' && !record.reviewed_at && !isOwn(record)
  const pictures = photos.filter(([, photo]) => photo)
  const dialog = showModal(html`<section class="dlg record">
    <header><h2>${title}</h2>${badge(record, names)}</header>
    <dl>${facts.map(([label, value]) => value && html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
    ${pictures.map(([label, photo]) => html`<figure><figcaption>${label}</figcaption><img ${_imgRef(photo)} alt="${label}"></figure>`)}
    <footer><button type="button" class="btn quiet" data-cancel>Close</button>
      <button type="button" class="btn quiet" data-print>${pictured('🖨️ Print')}</button>
      ${waits && html`<button type="button" class="btn quiet" data-back>Send back</button><button type="button" class="btn" data-verify><span class="pic">✓ </span>Verify — done right</button>`}</footer>
  </section>`)
  void hydratePhotos(dialog)
  // A sheet that offers no decision lacks those two buttons, and the `?.` passes over them.
  const on = (control: string, act: () => unknown) => {
    const button = dialog.querySelector<HTMLButtonElement>(`[data-${control}]`)
    button?.addEventListener('click', () => busy(button, act))
  }
  const store = async (columns: object, failed: string) => {
    // The cast just settles the types, as both tables have the columns used here; at run time the
    // name in `table` counts.
    const write = supa
      .from(table as 'worker_tasks')
      .update(columns)
      .eq('id', record.id)
      // Somebody else may have decided about it since the sheet was opened.
      .eq('status', 'done')
      .is('reviewed_at', null)
      .select('id')
    // The sheet closes just for a write that `isMade` confirms; the view behind it is read anew
    // either way.
    if (await isMade(write, failed)) dialog.close()
    await load()
  }
  on('print', print)
  // `reviewed` is called at the press, so the time is that of the decision, not of opening the
  // sheet.
  on('verify', () => store(reviewed(), "Couldn't verify"))
  on('back', async () => {
    // `columns` are for the database; the rest is the question for the dialog, with the title of
    // the piece of work put before its note.
    const { columns, ...question } = sendBack
    const note = `${record.title}\n\n${question.note}`
    if (await openDialog({ ...question, note, okText: 'Continue' })) await store(columns, "Couldn't send it back")
  })
}

/** Nobody verifies the own work. */
function isOwn(record: Task | PunchItem): boolean {
  return 'worker' in record && record.worker === crew.user.id
}

export function reviewed() {
  return { reviewed_at: rightNow().toISOString(), reviewed_by: crew.user.id }
}

function badge(record: Task | PunchItem, names: Map<string, string>): Markup | false {
  const { status, reviewed_at, reviewed_by } = record
  // Without a reviewer, or with one whose name isn't known, the badge leaves out `by` and keeps
  // the date.
  const by = names.get(reviewed_by ?? '')
  if (reviewed_at) return html`<span class="pill paid">Verified${by && ` by ${by}`} · ${fmtDate(reviewed_at)}</span>`
  return status === 'done' && html`<span class="pill unpaid">awaiting verification</span>`
}
