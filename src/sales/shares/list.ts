import { showShareDialog } from '../../business/share/dialog'
import { documentLink } from '../../business/share/link'
import { supa } from '../../core/client'
import { fmtDate, fmtTime } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { showPortion } from '../../core/lists/portion'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import type { Database } from '../../core/tables'

type Share = Database['public']['Tables']['document_shares']['Row']

declare module '../../core/namespace' {
  interface Namespace {
    initShares?: typeof initShares
  }
}

declare global {
  interface Window {
    /** The links that the list shows. */
    __sharesData?: Share[]
    __reloadShares?: () => unknown
  }
}

/** Lists the links that a business gave its customers, and whether they were opened. */
export async function initShares(user: { id: string }): Promise<void> {
  const body = $('shares-list')
  if (body && !body.dataset.wired) {
    body.dataset.wired = '1'
    body.addEventListener('click', (event) => {
      const id = (event.target as Element).closest<HTMLElement>('[data-share]')?.dataset.share
      const share = window.__sharesData?.find((listed) => listed.id === id)
      if (share) openAgain(share)
    })
  }
  window.__reloadShares = () => render(user.id)
  await render(user.id)
}

async function render(owner: string): Promise<void> {
  const shares = await readShares(owner).catch(() => null)
  const empty = $('shares-empty')
  if (shares) {
    window.__sharesData = shares
    draw($('shares-list'), html`${shares.map(shareRow)}`)
    const body = $('shares-list')
    if (body) showPortion(body)
  } else if (empty) empty.textContent = 'Your shared documents could not be loaded. Reload to try again.'
  if (empty) empty.hidden = Boolean(shares?.length)
}

function readShares(owner: string): Promise<Share[]> {
  return pageAll((from, to) =>
    supa
      .from('document_shares')
      .select('*')
      .eq('owner', owner)
      .order('shared_at', { ascending: false })
      .order('id')
      .range(from, to),
  )
}

function shareRow(share: Share): Markup {
  const { id, doc_type, doc_number, recipient_name, recipient_email, shared_at, viewed_at, view_count } = share
  const type = doc_type.charAt(0).toUpperCase() + doc_type.slice(1)
  return html`<tr>
    <td><b>${type}</b> ${doc_number}</td>
    <td>${recipient_name || recipient_email || '—'}${recipient_name && recipient_email && html` <small>${recipient_email}</small>`}</td>
    <td class="date">${fmtDate(shared_at)} ${fmtTime(shared_at)}</td>
    <td>${viewed_at ? html`<span class="pill paid">viewed ${view_count}×</span>` : html`<span class="pill unpaid">not viewed</span>`}</td>
    <td class="num"><button type="button" class="mini" data-share="${id}">Link</button></td>
  </tr>`
}

function openAgain({ doc_type, doc_number, share_token, recipient_email, owner }: Share): void {
  showShareDialog({
    label: [doc_type.toLowerCase(), doc_number].filter(Boolean).join(' '),
    link: documentLink(doc_type, share_token),
    token: share_token,
    email: recipient_email,
    owner,
  })
}

publish({ initShares })
