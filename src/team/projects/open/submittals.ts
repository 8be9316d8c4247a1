import { supa } from '../../../core/client'
import { hasChanged } from '../../../core/has-changed'
import { html, type Markup } from '../../../core/html'
import { run } from '../../../shell/areas'
import { projects } from '../projects'
import { current } from './current'
import { adds, type RecordOf, readAgain, readOf, section, typed } from './section'

type Submittal = RecordOf<'submittals'>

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
  read: (job) => readOf('submittals', job),
  row,
  respond: {
    async open({ id }) {
      const submittal = await readAgain('submittals', id)
      if (submittal) run('_printSubmittalDoc', submittal, projects.business, current()?.name)
    },
    approve: ({ id }) => decide(id, 'approved'),
    reject: ({ id }) => decide(id, 'rejected'),
    delete: ({ id }) => hasChanged(supa.from('submittals').delete().eq('id', id).select('id')),
  },
  wire: () =>
    adds('sub-form', () => submittals, {
      table: 'submittals',
      entered: () => (typed('sub-title') ? { title: typed('sub-title'), status: 'submitted' } : null),
      clear: ['sub-title'],
    }),
})

function decide(id: string, status: string): Promise<boolean> {
  return hasChanged(supa.from('submittals').update({ status }).eq('id', id).select('id'))
}

function row({ id, title, status }: Submittal): Markup {
  return html`<tr data-id="${id}">
    <td class="ac-title"><b>${title}</b></td>
    <td>${PILLS.has(status) ? html`<span class="pill ${PILLS.get(status)}">${status}</span>` : status}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="open">Open</button>
      ${status !== 'approved' && html`<button type="button" class="mini" data-do="approve">Approve</button>`}
      ${status !== 'rejected' && html`<button type="button" class="mini" data-do="reject">Reject</button>`}
      <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button></div></td>
  </tr>`
}
