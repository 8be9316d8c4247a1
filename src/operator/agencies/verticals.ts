/*
 * Shows the pending requests of businesses to change their industry, with their number on a badge.
 * Opening the view reads the list and draws a row for each request, with the old and the new
 * industry side by side. Approving and rejecting is left to the shared handlers from decisions,
 * which only need the procedure and the words for the log.
 */
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $, setBadge } from '../../core/page'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { plainWorkType } from '../platform/work-type'
import { decisions } from './decisions'

/**
 * The old industry is null for a business that never had one set; the new one is always there.
 */
interface Request {
  id: string
  created_at: string
  client_name: string | null
  from_pack: string | null
  to_pack: string
  requester_name: string | null
}

const requests = view<Request[]>({
  id: 'vreq-panel',
  ofRecord: true,
  unread: 'The requests could not be loaded.',
  async read() {
    const { data, error } = await supa.rpc('admin_list_vertical_requests')
    // Turns a returned error into a failed read, since draw counts on an array.
    if (error) throw new Error(error.message)
    return data as unknown as Request[]
  },
  draw(all) {
    // An empty list sets the badge to 0 as well.
    setBadge('badge-vreq', all.length)
    const none = html`<tr data-nohit><td colspan="5">No pending vertical-change requests.</td></tr>`
    draw($('vreq-list'), all.length ? html`${all.map(row)}` : none)
  },
  blank: () => $('vreq-list')!.replaceChildren(),
  respond: decisions({
    procedure: 'admin_decide_vertical_change',
    called: 'vertical-change',
    logged: 'vertical_change',
    about: 'client_settings',
  }),
})

/** Businesses that asked to be put into another industry. */
export function startVerticals(): void {
  // The badge, too, gets its number only once this view has been opened and drawn.
  lazyView('vreq-list', () => requests.open(''))
}

function row({ id, created_at, client_name, from_pack, to_pack, requester_name }: Request): Markup {
  return html`<tr data-id="${id}">
    <td class="date" data-label="Requested">${fmtDate(created_at)}</td>
    <td class="ac-title" data-no-tr><b>${client_name || 'Client'}</b></td>
    <td data-label="Change"><span>${packName(from_pack)} → <b>${packName(to_pack)}</b></span></td>
    <td data-label="By" data-no-tr>${requester_name || '—'}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="approve">Approve</button>
      <button type="button" class="mini danger" data-do="reject">Reject</button></div></td></tr>`
}

/**
 * Null to cleaning starts with "(unset)". Being a const, it must not be called while the module
 * loads; row calls it only when drawing, by which time it is set.
 */
const packName = (code: string | null) => (code ? plainWorkType(code) : '(unset)')
