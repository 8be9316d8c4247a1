/*
 * Lists the links that a business has shared, the latest first, and opens the share dialog again
 * for one of them. Opening the view with an owner's id reads that owner's rows page by page, keeps
 * them on the window and draws them as table rows. A row carries the id of its share, by which a
 * press on its button finds the share that fills the dialog.
 */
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
import { view } from '../../core/view'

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

/** The links that a business gave its customers, and whether they were opened. */
const shares = view<Share[]>({
  id: 'view-shares',
  unread: 'Your shared documents could not be loaded.',
  read: readShares,
  draw(all) {
    window.__sharesData = all
    const body = $('shares-list')!
    draw(body, html`${all.map(shareRow)}`)
    showPortion(body)
    $('shares-empty')!.hidden = all.length > 0
  },
  respond: {
    link: (id, all) => openAgain(all.find((share) => share.id === id)!),
  },
})

const initShares = ({ id }: { id: string }) => shares.open(id)

/**
 * Shares with the same moment could change places between two requests, so that one page repeats a
 * row and another misses it. The id as a second order settles such ties.
 */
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

/**
 * A recipient with a name and an address shows both, one with only either shows that, and one with
 * neither shows a dash. The button is drawn only where there is a token, and openAgain relies on
 * that.
 */
function shareRow(share: Share): Markup {
  const { id, doc_type, doc_number, recipient_name, recipient_email, shared_at, viewed_at, view_count, share_token } =
    share
  const type = doc_type.charAt(0).toUpperCase() + doc_type.slice(1)
  return html`<tr data-id="${id}">
    <td><b>${type}</b> <span class="id">${doc_number}</span></td>
    <td data-no-tr>${recipient_name || recipient_email || '—'}${recipient_name && recipient_email && html` <small>${recipient_email}</small>`}</td>
    <td class="date">${fmtDate(shared_at)} ${fmtTime(shared_at)}</td>
    <td>${viewed_at ? html`<span class="pill paid">viewed ${view_count}×</span>` : html`<span class="pill unpaid">not viewed</span>`}</td>
    <td><div class="acts">${share_token && html`<button type="button" class="mini" data-do="link">Link</button>`}</div></td>
  </tr>`
}

/**
 * The label leaves out a missing number: an estimate reads "estimate EST-2" with one and just
 * "estimate" without.
 */
function openAgain({ doc_type, doc_id, doc_number, share_token, recipient_email, owner }: Share): void {
  showShareDialog({
    label: [doc_type.toLowerCase(), doc_number].filter(Boolean).join(' '),
    link: documentLink(doc_type, share_token!),
    token: share_token!,
    type: doc_type,
    id: doc_id,
    email: recipient_email,
    owner,
  })
}

window.__reloadShares = shares.load
publish({ initShares })
