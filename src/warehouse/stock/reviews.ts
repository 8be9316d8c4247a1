import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { fmtDate, money } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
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
    countWaiting('movements', movements.length)
    $('wh-review-all')!.hidden = movements.length === 0
    $('wh-review-all')!.textContent = `✓ Mark all ${movements.length} reviewed`
    const none = html`<tr data-nohit><td colspan="8">Nothing waiting — every job material movement has been reviewed.</td></tr>`
    draw($('wh-review-list'), movements.length ? html`${movements.map(row)}` : none)
  },
  blank: () => $('wh-review-list')!.replaceChildren(),
  respond: {
    review: (id) => markReviewed([id]),
    'review-all': (_id, movements) => markReviewed(movements.map(({ id }) => id)),
  },
})
followStock(reviews)

async function markReviewed(p_ids: string[]): Promise<void> {
  const { error } = await supa.rpc('review_stock_movements', { p_ids, p_note: null })
  if (error) return toast(`Couldn't mark reviewed: ${explain(error.message)}`)
  await reviews.load()
  await margins.load()
}

function row({ id, created_at, job, material, kind, location, qty, unit, amount, note }: Movement): Markup {
  return html`<tr data-id="${id}"><td class="date">${fmtDate(created_at)}</td>
    <td>${job}</td>
    <td><b>${material}</b>${kind === 'return' && html` <span class="pill paid">return</span>`}</td>
    <td class="ac-off">${location || '—'}</td>
    <td class="num">${qty}${unit && ` ${unit}`}</td>
    <td class="num">${money(amount)}</td>
    <td class="ac-off">${note}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="review" aria-label="Reviewed: ${material}">Reviewed</button></div></td></tr>`
}
