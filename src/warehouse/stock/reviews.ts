/*
 * Shows the stock movements that still await the office and lets them be marked as reviewed,
 * singly or all together. The view reads the movements, and drawing them also updates the waiting
 * count and the button for all. Both ways of reviewing go through one call to the database, which
 * reloads the margins when it succeeds. They differ afterwards: a single review takes its row out
 * of the data in hand, while reviewing all reads the list again. The panel also reloads whenever
 * stock moves.
 */
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fmtDate, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { heldTable } from '../../core/lists/held'
import { replaceRecord } from '../../core/lists/rows'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { margins } from './margins'
import { followStock } from './shelves'
import { countWaiting } from './waiting'

interface Movement {
  id: string
  created_at: string
  job: string
  material: string
  kind: string
  location: string | null
  qty: number
  unit: string | null
  amount: number
  note: string | null
}

const list = heldTable<Movement>({
  body: 'wh-review-list',
  called: 'movements to review',
  columns: [
    { head: 'When', text: ({ created_at }) => fmtDate(created_at), as: 'date', sort: 'created_at' },
    { head: 'Job', text: ({ job }) => job, typed: true, sort: 'job' },
    { head: 'Material', text: ({ material }) => material, cell: materialCell, as: 'ac-title', sort: 'material' },
    { head: 'Where', text: ({ location }) => location, typed: true, as: 'ac-off', sort: 'location' },
    { head: 'Qty', text: ({ qty, unit }) => [qty, unit].filter(Boolean).join(' '), as: 'num' },
    { head: 'Job cost', text: ({ amount }) => money(amount), as: 'num', sort: 'amount' },
    { head: 'Note', text: ({ note }) => note, typed: true, as: 'ac-off' },
    { head: '', cell: reviewCell },
  ],
  search: 'Search by job, material or place…',
  empty: 'Nothing waiting — every job material movement has been reviewed.',
  // Receipts and margins stand below it.
  begins: { most: 20, more: (all) => `▾ Show all ${all} movements` },
})

/** Stock that went to jobs or came back, until the office has seen it. */
export const reviews: View<Movement[]> = view<Movement[]>({
  id: 'wh-reviews',
  unread: 'The movements to review could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('list_unreviewed_movements')
    if (error) throw new Error(error.message)
    return data
  },
  draw(movements) {
    // The count is set on each draw, so it follows a single review as well as a full read.
    countWaiting('movements', movements.length)
    // With nothing waiting the button is hidden, so its "0" text is never seen.
    $('wh-review-all')!.hidden = movements.length === 0
    $('wh-review-all')!.textContent = `✓ Mark all ${movements.length} reviewed`
    list.show(movements)
  },
  blank: () => $('wh-review-list')!.replaceChildren(),
  respond: {
    // No reload here, unlike below: `renew` takes the one row out instead.
    review: (id) => markReviewed([id]),
    async 'review-all'(_id, movements) {
      // Sends the ids that were loaded, not "everything". A movement that arrived since then stays
      // unreviewed and turns up in the reload. After a failure the list is left as it stands.
      if (await markReviewed(movements.map(({ id }) => id))) await reviews.load()
    },
  },
  // Thousands may wait, and somebody goes through them one by one.
  async renew(id, movements) {
    // Null in place of a record takes it out of the array that the view holds, so the redraw needs
    // no new read.
    replaceRecord(movements, id, null)
    reviews.redraw()
  },
})
followStock(reviews)

/**
 * Answers whether it worked, which `review-all` needs before it reloads. A failure is told in a
 * toast here, so callers needn't report it. The margins load on their own, without holding up the
 * answer.
 */
async function markReviewed(p_ids: string[]): Promise<boolean> {
  const { error } = await supa.rpc('review_stock_movements', { p_ids, p_note: null })
  if (error) toast(`Couldn't mark reviewed: ${explain(error.message)}`)
  else void margins.load()
  return !error
}

function materialCell({ material, kind }: Movement): Markup {
  return html`<div><b data-no-tr>${material}</b>${kind === 'return' && html` <span class="pill paid">return</span>`}</div>`
}

/**
 * The button carries no id itself. Its label names the material, since "Reviewed" alone would
 * sound the same in each row to a screen reader.
 */
function reviewCell({ material }: Movement): Markup {
  return html`<div class="acts"><button type="button" class="mini" data-do="review" aria-label="Reviewed: ${material}">Reviewed</button></div>`
}
