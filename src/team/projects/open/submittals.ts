/*
 * Lists the submittals of the open project, with a form that hands in another by its title.
 * `section` reads them and draws them with `row`, whose `data-do` names match the keys of
 * `respond`. Approving and rejecting go through `step`, which changes a record only while it has
 * the status that the page shows.
 */
import { hasChanged } from '../../../core/has-changed'
import { html, type Markup } from '../../../core/html'
import { run } from '../../../shell/areas'
import { projects } from '../projects'
import { current } from './current'
import { anew, type RecordOf, readOf, remove, step } from './records'
import { adds, section, typed } from './section'

type Submittal = RecordOf<'submittals'>

/**
 * Any other status is shown as plain text, without a pill.
 */
const PILLS = new Map([
  ['submitted', 'unpaid'],
  ['approved', 'paid'],
  ['rejected', 'overdue'],
])

/** Specifications and shop drawings that were handed in for approval. */
const submittals = section<Submittal>({
  id: 'jd-submittals',
  list: 'sub-list',
  none: 'No submittals yet.',
  unread: 'The submittals of this project could not be loaded.',
  // No columns are named, so whole records are read, as the type `Submittal` says.
  read: (job) => readOf('submittals', job),
  row,
  respond: {
    open: anew('submittals', (submittal) => run('_printSubmittalDoc', submittal, projects.business, current()?.name)),
    approve: (submittal) => hasChanged(step('submittals', submittal, { status: 'approved' })),
    reject: (submittal) => hasChanged(step('submittals', submittal, { status: 'rejected' })),
    delete: (submittal) => remove('submittals', submittal),
  },
  wire: () =>
    adds('sub-form', () => submittals, {
      table: 'submittals',
      // `typed` trims, so a title of spaces alone gives null and nothing is sent.
      entered: () => (typed('sub-title') ? { title: typed('sub-title'), status: 'submitted' } : null),
      clear: ['sub-title'],
    }),
})

/**
 * A decision can be turned round: an approved submittal still offers "Reject" and a rejected one
 * "Approve". One that was only submitted offers both.
 */
function row({ id, title, status }: Submittal): Markup {
  return html`<tr data-id="${id}">
    <td class="ac-title"><b data-no-tr>${title}</b></td>
    <td>${PILLS.has(status) ? html`<span class="pill ${PILLS.get(status)}">${status}</span>` : status}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="open">Open</button>
      ${status !== 'approved' && html`<button type="button" class="mini" data-do="approve">Approve</button>`}
      ${status !== 'rejected' && html`<button type="button" class="mini" data-do="reject">Reject</button>`}
      <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}
