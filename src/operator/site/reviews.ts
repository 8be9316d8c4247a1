/*
 * Lists the reviews that visitors left and lets an operator approve, feature, reject or delete
 * them. Buttons in a row name an action, which the table's respond handlers turn into a database
 * write, after a question in the case of a deletion. Each write goes through settle, which reports
 * an error or logs the decision and then loads the list again. Apart from the list, a badge shows
 * how many reviews are pending.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { setBadge } from '../../core/page'
import { actionsButton, chooseAction } from '../../core/sheet'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { lazyView } from '../../core/views'

type Review = Database['public']['Tables']['reviews']['Row']

const reviews = table<Review>({
  id: 'view-reviews',
  ofRecord: true,
  body: 'reviews-list',
  called: 'reviews',
  source: stored('list_reviews'),
  columns: [
    { head: 'Submitted', text: ({ created_at }) => fmtDate(created_at), as: 'date' },
    { head: 'Reviewer', text: ({ name }) => name, cell: reviewerCell, as: 'ac-title' },
    { head: 'Rating', text: starsOf, as: 'date ac-off' },
    { head: 'Review', text: ({ quote }) => quote, as: 'long ac-lead' },
    { head: 'Status', text: ({ status }) => status || 'pending', cell: statusCell },
    { head: 'Actions', cell: actionsCell, as: 'num' },
  ],
  search: 'Search reviews — name, company, words…',
  empty: 'No reviews yet. Share the website’s review page with customers who are happy with Wrenfold.',
  changed: countWaiting,
  respond: {
    // The names of these handlers are those that actionsCell puts into data-do.
    approve: (id) => settle('approved', id, change(id, { status: 'approved' })),
    feature: (id) => settle('featured', id, change(id, { featured: true })),
    unfeature: (id) => settle('unfeatured', id, change(id, { featured: false })),
    // The id comes from a drawn row, so the review is expected among the rows at hand.
    actions: (id, { rows }) => offerMore(rows.find((review) => review.id === id)!),
  },
})

/** What visitors of the website think of the platform, and which of it the website shows. */
export function startReviews(): void {
  // Counted at once, since the badge is wanted even if the list is never opened.
  void countWaiting()
  lazyView('reviews-list', () => reviews.open(''))
}

async function countWaiting(): Promise<void> {
  // With head set, the server sends the count and no rows.
  const waiting = supa.from('reviews').select('id', { count: 'exact', head: true }).eq('status', 'pending')
  const { count, error } = await waiting
  // After an error the badge keeps its last number.
  if (!error) setBadge('badge-reviews', count)
}

function reviewerCell({ name, company, trade, city, email }: Review): Markup {
  // Missing facts leave no stray dot: a company and a city without a trade give "company · city".
  const facts = [company, trade, city].filter(Boolean).join(' · ')
  return html`<div data-no-tr><b>${name}</b>${facts && html`<small>${facts}</small>`}${email && html`<small>${email}</small>`}</div>`
}

/** Without a rating, or with an impossible one, it counts as the best. */
function starsOf({ rating }: Review): string {
  // A 9 gives five stars and -2 gives one; null and 0 are falsy and give five. The lower bound
  // matters, since repeat throws on a negative count.
  return '★'.repeat(Math.min(5, Math.max(1, rating || 5)))
}

function statusCell({ status, featured }: Review): Markup {
  if (status === 'approved') {
    const approved = html`<span class="pill paid"><span class="pic">✓ </span>Approved</span>`
    return featured ? html`<div>${approved}<small><span class="pic"> · </span>★ Featured</small></div>` : approved
  }
  if (status === 'rejected') return html`<span class="pill overdue">Rejected</span>`
  // Whatever is neither approved nor rejected shows as pending, an empty status included.
  return html`<span class="pill unpaid"><span class="pic">● </span>Pending</span>`
}

/**
 * Approving is offered for rejected reviews too, which brings them back. Featuring is offered for
 * approved ones alone.
 */
function actionsCell({ name, status, featured }: Review): Markup {
  const action = (name: string, label: string) =>
    html`<button type="button" class="mini" data-do="${name}">${label}</button>`
  return html`<div class="acts">
    ${status !== 'approved' && action('approve', 'Approve')}
    ${status === 'approved' && (featured ? action('unfeature', 'Unfeature') : action('feature', '★ Feature'))}
    ${actionsButton(name || 'this review')}</div>`
}

function offerMore({ id, name, status }: Review): Promise<unknown> {
  return chooseAction(name || 'Review', [
    status !== 'rejected' && {
      label: '✕ Reject',
      run: () => settle('rejected', id, change(id, { status: 'rejected' })),
    },
    { label: '🗑️ Delete', run: () => remove(id), danger: true, apart: true },
  ])
}

async function remove(id: string): Promise<void> {
  const question = { title: 'Delete this review permanently?', okText: 'Delete', danger: true }
  // A dialog that is cancelled ends it here, before the delete query is even built.
  if (!(await openDialog(question))) return
  await settle('deleted', id, supa.from('reviews').delete().eq('id', id).select('id'))
}

/**
 * The query asks for the changed ids back, because an update that matches no row is no error. It
 * isn't sent until settle awaits it.
 */
const change = (id: string, columns: Partial<Review>) => supa.from('reviews').update(columns).eq('id', id).select('id')

interface Answer {
  data: object[] | null
  error: { message: string } | null
}

async function settle(decision: string, id: string, write: PromiseLike<Answer>): Promise<void> {
  const { data, error } = await write
  if (error) return void toast(`Couldn't update the review: ${explain(error.message)}`)
  // No returned row means that nothing was changed, perhaps because the review is gone, so nothing
  // is logged. The list is loaded anew all the same and shows what is there.
  if (data?.length) void logAdmin(decision, 'review', id)
  await reviews.load()
}
