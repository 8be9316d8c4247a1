/*
 * Prints a worker's task from assignment to review. The people on it are stored as ids, so their
 * names are fetched in one go alongside the letterhead, and the table then looks each one up. The
 * sections that record work, such as hours and steps, get a value only where something is stored.
 */
import { namesOf } from '../../business/people/names'
import { figure } from '../../core/format'
import { html, ownWord } from '../../core/html'
import { letterhead } from '../letterhead'
import { printDocument } from '../record'
import {
  byAndWhen,
  factTable,
  pictures,
  type RecordOf,
  recordHead,
  signatureLines,
  stateText,
  written,
} from '../record-parts'

/**
 * t is the printed text of a step, and d picks the ticked or the empty box; a missing d counts as
 * not done.
 */
type Step = { t: string; d?: boolean }

/** Prints what somebody was given to do, what became of it, and who looked at it. */
export async function printTask(task: RecordOf<'worker_tasks'>): Promise<void> {
  const { worker, assigned_by, done_by, reviewed_by, reviewed_at, actual_hours, budget_hours } = task
  const [names, { name, header }] = await Promise.all([
    namesOf([worker, assigned_by, done_by, reviewed_by]),
    letterhead(task.employer),
  ])
  // Gives undefined for nobody and for an id without a name, so each use can choose its own
  // fallback.
  const nameOf = (person: string | null) => names.get(person ?? '')
  // done_at is used only where completed_at is null.
  const completed = task.completed_at ?? task.done_at
  const steps: Step[] = Array.isArray(task.steps) ? task.steps : []
  // If done_by has no name, the assigned worker is named as the one who completed the task. Hours
  // need actual hours first: 6 of 8 prints as "6h / 8h budget", and without a budget just "6h".
  const facts = factTable([
    ['Task', html`<b data-no-tr>${task.title}</b>`],
    ['Assigned to', nameOf(worker) ?? '—'],
    ['Priority', stateText(task.priority || 'normal')],
    ['Category', task.category && ownWord(task.category)],
    ['Status', stateText(task.status || 'open', new Map([['done', '✅ Completed']]))],
    ['Assigned by', byAndWhen(nameOf(assigned_by), task.created_at)],
    ['Completed by', completed && byAndWhen(nameOf(done_by) ?? nameOf(worker), completed)],
    [
      'Reviewed by',
      reviewed_at
        ? byAndWhen(nameOf(reviewed_by), reviewed_at)
        : html`<span class="wait"><i data-ic=warn></i> Not yet reviewed</span>`,
    ],
    [
      'Hours',
      actual_hours != null &&
        html`${figure(actual_hours)}h${budget_hours != null && ` / ${figure(budget_hours)}h budget`}`,
    ],
    ['Work done', written(task.completion_notes)],
    ['Instructions', written(task.description)],
    ['Notes', written(task.client_notes)],
    ['Steps', steps.length > 0 && html`${steps.map(({ t, d }) => html`<div>${d ? '✅' : '⬜'} ${t}</div>`)}`],
  ])
  // The captions tell the two photos apart, as either may be missing.
  const photos = pictures('Photos', [
    [task.photo_before, 'Before'],
    [task.photo_after, 'After / proof'],
  ])
  printDocument(
    `${name} — Task record`,
    html`${recordHead(header, 'Task record')}${facts}${photos}${signatureLines('Reviewed by', name)}`,
  )
}
