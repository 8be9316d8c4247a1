import { logAdmin } from '../../business/audit'
import { saying } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $, setBadge } from '../../core/page'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'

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
    if (error) throw new Error(error.message)
    return data as Request[]
  },
  draw(all) {
    setBadge('badge-apromo', all.length)
    const none = html`<tr data-nohit><td colspan="4">No pending agent-promotion requests.</td></tr>`
    draw($('apromo-list'), all.length ? html`${all.map(row)}` : none)
  },
  blank: () => $('apromo-list')!.replaceChildren(),
  respond: {
    approve: (id, _all, button) => decide(id, true, button),
    async reject(id, _all, button) {
      const question = { title: 'Reject this agent-promotion request?', okText: 'Reject', danger: true }
      return (await openDialog(question)) !== null && decide(id, false, button)
    },
  },
})

/** Partners who want to keep books, too. */
export function startPromotions(): void {
  lazyView('apromo-list', () => requests.open(''))
}

function row({ id, created_at, affiliate_code, note }: Request): Markup {
  return html`<tr data-id="${id}">
    <td class="date" data-label="Requested">${fmtDate(created_at)}</td>
    <td class="ac-title" data-no-tr><b>${affiliate_code || '—'}</b></td>
    <td data-label="Note" data-no-tr>${note || '—'}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="approve">Approve</button>
      <button type="button" class="mini danger" data-do="reject">Reject</button></div></td></tr>`
}

async function decide(id: string, approve: boolean, button: HTMLElement): Promise<boolean> {
  const call = async () => supa.rpc('admin_decide_agent_promotion', { p_id: id, p_approve: approve, p_note: '' })
  const { error } = await saying(button, approve ? 'Approving…' : 'Rejecting…', call)
  if (error) toast(`Couldn't decide: ${explain(error.message)}`)
  else void logAdmin(approve ? 'agent_promotion_approved' : 'agent_promotion_rejected', 'agency_accounts', id)
  return true
}
