/*
 * Keeps the punch items of the open project, from being added through being done to being
 * verified. The buttons on a row depend on its status and on whether it was reviewed, and each
 * handler writes just the fields of its own step. Reopening wipes both later steps, which the
 * others rely on.
 */
import { explain } from '../../../core/failure'
import { hasChanged } from '../../../core/has-changed'
import { html, type Markup } from '../../../core/html'
import { toast } from '../../../core/toast'
import { run } from '../../../shell/areas'
import { projects } from '../projects'
import { current, nameOf } from './current'
import { fields } from './open'
import { offerPeople } from './permits'
import { anew, asksToDelete, type RecordOf, readOf, step } from './records'
import { adds, section, typed } from './section'

/**
 * Both the columns that are read and the type of an item come from this list, so a column has to
 * be added here before the row or a handler can use it.
 */
const SHOWN = ['id', 'title', 'description', 'assigned_to', 'status', 'reviewed_at'] as const
type PunchItem = Pick<RecordOf<'punch_items'>, (typeof SHOWN)[number]>

/**
 * The review has to be cleared along with the rest: marking an item done does not touch
 * reviewed_at, so an old review would make it show as verified straight away.
 */
const OPEN = { status: 'open', done_at: null, done_by: null, done_photo: null, reviewed_at: null, reviewed_by: null }

/** Small things to finish before the project is handed over. */
const punchList = section<PunchItem>({
  id: 'jd-punch',
  list: 'punch-list',
  none: 'No punch items.',
  unread: 'The punch list of this project could not be loaded.',
  read: (job) => readOf('punch_items', job, SHOWN),
  row,
  respond: {
    open: anew('punch_items', (item) =>
      run('_printPunchDoc', item, projects.business, current()?.name, nameOf(item.assigned_to)),
    ),
    // The status stays done and only the review is added. The error is looked at here to give it a
    // message of its own, and a failure answers false.
    async verify(item) {
      const reviewed = { reviewed_at: new Date().toISOString(), reviewed_by: window.__auditActor || null }
      const { data, error } = await step('punch_items', item, reviewed)
      if (error) toast(`Couldn't verify: ${explain(error.message)}`)
      return !error && hasChanged({ data })
    },
    done(item) {
      const done = { status: 'done', done_at: new Date().toISOString(), done_by: window.__auditActor || null }
      return hasChanged(step('punch_items', item, done))
    },
    reopen: (item) => hasChanged(step('punch_items', item, OPEN)),
    delete: asksToDelete('punch_items', 'punch item', ({ title }) => title),
  },
  wire: () =>
    adds('punch-form', () => punchList, {
      table: 'punch_items',
      // A blank title gives null instead of a record. The assignee isn't among the fields to
      // clear, only the title is.
      entered: () =>
        typed('punch-title') ? { title: typed('punch-title'), assigned_to: typed('punch-assignee') || null } : null,
      clear: ['punch-title'],
      line: 'punch-msg',
      done: 'Added ✓',
    }),
})
fields.push(() => offerPeople('punch-assignee', '— Unassigned —'))

function row({ id, title, description, assigned_to, status, reviewed_at }: PunchItem): Markup {
  const isDone = status === 'done'
  // Any status other than done shows as open. A done item asks for a check until it has a review
  // time, then shows as verified.
  const state = !isDone
    ? html`<span class="pill">open</span>`
    : html`<span class="pill paid">done</span> ${
        reviewed_at
          ? html`<span class="pill paid"><span class="pic">✓ </span>verified</span>`
          : html`<span class="pill unpaid"><span class="pic">⚠ </span>check</span>`
      }`
  // Verify is offered only for a done item without a review, and the button after it switches
  // between the done and reopen handlers. An assignee whose name isn't found shows as Worker,
  // while a dash means nobody is assigned.
  return html`<tr data-id="${id}" class="${isDone && 'past'}">
    <td class="ac-title"><div><b data-no-tr>${title}</b>${description && html`<small data-no-tr>${description}</small>`}</div></td>
    <td class="ac-lead" data-no-tr>${assigned_to ? (nameOf(assigned_to) ?? 'Worker') : '—'}</td>
    <td>${state}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="open">Open</button>
      ${isDone && !reviewed_at && html`<button type="button" class="mini" data-do="verify"><span class="pic">✓ </span>Verify</button>`}
      <button type="button" class="mini" data-do="${isDone ? 'reopen' : 'done'}">${isDone ? 'Reopen' : 'Mark done'}</button>
      <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}
