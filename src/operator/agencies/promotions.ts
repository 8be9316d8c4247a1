/*
 * Shows the pending requests of partners to become bookkeeping agents, with their number on a
 * badge. The list is read when its table is first wanted; the buttons of a row then lead to the
 * shared handlers from decisions, which call the procedure named here.
 */
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $, setBadge } from '../../core/page'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { decisions } from './decisions'

interface Request {
  id: string
  created_at: string
  affiliate_code: string | null
  note: string | null
}

const requests = view<Request[]>({
  id: 'apromo-panel',
  ofRecord: true,
  unread: 'The requests could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('admin_list_agent_promotions')
    // Thrown so that a failed read doesn't reach draw as null, where all.length would break.
    if (error) throw new Error(error.message)
    return data as Request[]
  },
  draw(all) {
    // Set with each drawing, so the badge follows the list, down to 0 when nothing is left.
    setBadge('badge-apromo', all.length)
    const none = html`<tr data-nohit><td colspan="4">No pending agent-promotion requests.</td></tr>`
    draw($('apromo-list'), all.length ? html`${all.map(row)}` : none)
  },
  // Without arguments, replaceChildren empties the table; the badge keeps its number.
  blank: () => $('apromo-list')!.replaceChildren(),
  respond: decisions({
    procedure: 'admin_decide_agent_promotion',
    called: 'agent-promotion',
    logged: 'agent_promotion',
    about: 'agency_accounts',
  }),
})

/** Partners who want to keep books, too. */
export function startPromotions(): void {
  lazyView('apromo-list', () => requests.open(''))
}

/**
 * The data-id names the request, and the data-do values match the approve and reject handlers that
 * decisions returns.
 */
function row({ id, created_at, affiliate_code, note }: Request): Markup {
  return html`<tr data-id="${id}">
    <td class="date" data-label="Requested">${fmtDate(created_at)}</td>
    <td class="ac-title" data-no-tr><b>${affiliate_code || '—'}</b></td>
    <td data-label="Note" data-no-tr>${note || '—'}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="approve">Approve</button>
      <button type="button" class="mini danger" data-do="reject">Reject</button></div></td></tr>`
}
