/*
 * Lists the affiliates with their tier, clients and status, and lets an admin suspend or
 * reactivate them or look up their referrals. The totals and the rows come from two separate
 * database functions, so the table's changed hook loads the totals again. Each button names its
 * entry in respond. Suspending and reactivating both end in setActive, which changes the state in
 * the database and then writes the audit log.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtCount, fmtDate } from '../../core/format'
import { html, mailAddress } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { showReferralsOf } from './inquiry'

export interface Partner {
  /** Their user id, to which messages go. */
  id: string
  affiliate_code: string
  email: string | null
  joined_at: string | null
  tier: string
  commission_pct: number
  total_referred: number
  active_clients: number
  is_active: boolean
  /** Whether news may be emailed to them. */
  takes_news: boolean
}

export const roster = stored<Partner>('admin_list_affiliate_status')

/** The states of those who aren't suspended. */
export const ACTIVE = ['active', 'active referring']

/**
 * The keys must match what admin_affiliate_counts returns, since draw takes them apart by name and
 * the cast in read checks nothing at run time.
 */
const counts = view<Record<'affiliates' | 'active' | 'suspended' | 'referred', number>>({
  id: 'ros-counts',
  ofRecord: true,
  async read() {
    const { data, error } = await supa.rpc('admin_affiliate_counts')
    // The client hands a database error back as a value. Throwing it makes the read fail, so that
    // draw isn't given missing data.
    if (error) throw new Error(error.message)
    return data as never
  },
  draw({ affiliates, active, suspended, referred }) {
    $('ros-total')!.textContent = fmtCount(affiliates)
    $('ros-active')!.textContent = fmtCount(active)
    $('ros-suspended')!.textContent = fmtCount(suspended)
    $('ros-referred')!.textContent = fmtCount(referred)
  },
})

const partners = table<Partner>({
  id: 'ros',
  ofRecord: true,
  body: 'ros-list',
  called: 'affiliates',
  source: roster,
  columns: [
    {
      head: 'Affiliate',
      text: ({ affiliate_code }) => affiliate_code,
      cell: ({ affiliate_code, email }) =>
        html`<span data-no-tr><b>${affiliate_code || '—'}</b><small>${mailAddress(email)}</small></span>`,
      as: 'ac-title long',
      sort: 'affiliate_code',
    },
    { head: 'Email', text: ({ email }) => email, cell: null },
    { head: 'Joined', text: ({ joined_at }) => fmtDate(joined_at), as: 'date ac-off', sort: 'joined_at' },
    {
      head: 'Tier',
      // A missing tier or rate falls back to the first step of the commission scale, so null for
      // both reads "Deckhand (10%)". The cell below repeats the same fallbacks and has to change
      // together with this text.
      text: ({ tier, commission_pct }) => `${tier || 'Deckhand'} (${commission_pct || 10}%)`,
      cell: ({ tier, commission_pct }) =>
        html`<span>${tier || 'Deckhand'} <span class="muted">(${commission_pct || 10}%)</span></span>`,
    },
    { head: 'Referred', text: ({ total_referred }) => String(total_referred), as: 'num', sort: 'total_referred' },
    { head: 'Active clients', text: ({ active_clients }) => String(active_clients), as: 'num', sort: 'active_clients' },
    {
      head: 'Status',
      text: ({ is_active }) => (is_active ? 'Active' : 'Suspended'),
      cell: ({ is_active }) =>
        is_active ? html`<span class="pill paid">Active</span>` : html`<span class="pill overdue">Suspended</span>`,
    },
    {
      head: 'Actions',
      // A row offers either Suspend or Reactivate, never both, depending on is_active. The data-do
      // values must stay equal to the keys in respond.
      cell: ({ is_active }) =>
        html`<div class="acts">${
          is_active
            ? html`<button type="button" class="mini danger" data-do="suspend">Suspend</button>`
            : html`<button type="button" class="mini" data-do="reactivate">Reactivate</button>`
        } <button type="button" class="mini" data-do="referrals">View referrals</button></div>`,
      as: 'num',
    },
  ],
  search: 'Search affiliates — code, name, email…',
  chips: [
    { name: 'active', label: 'Active', states: ACTIVE },
    { name: 'suspended', label: 'Suspended', states: ['suspended', 'suspended referring'] },
    { name: 'referring', label: 'Has referrals', states: ['active referring', 'suspended referring'] },
  ],
  empty: 'No affiliates yet.',
  // Suspending someone moves them from one total to another, and the totals are not worked out
  // from the rows, so they need a load of their own.
  changed: () => counts.load(),
  respond: {
    // A null answer from the dialog gives false, and setActive isn't reached. Reactivating, below,
    // goes ahead without a question.
    async suspend(id) {
      const note =
        'Their dashboard goes dark and they stop earning new commission — history and past payouts are untouched.'
      const question = { title: 'Suspend this affiliate?', note, okText: 'Continue', danger: true }
      return (await openDialog(question)) !== null && setActive(id, false)
    },
    reactivate: (id) => setActive(id, true),
    // The referrals are looked up by affiliate code, not by user id, so the row is needed to get
    // from one to the other.
    referrals: (id, { rows }) => showReferralsOf(rows.find((row) => row.id === id)!.affiliate_code),
  },
})

/**
 * Totals and table are opened side by side; neither waits for the other, and a slow count doesn't
 * hold up the list.
 */
export function startRoster(): void {
  lazyView('ros-list', () => {
    for (const part of [counts, partners]) void part.open('')
  })
}

/**
 * Resolves to true only when the database took the change. A refusal shows a toast and leaves no
 * entry in the audit log; the log itself isn't awaited, so it doesn't delay the answer.
 */
async function setActive(id: string, active: boolean): Promise<boolean> {
  const { error } = await supa.rpc('admin_set_affiliate_active', { p_affiliate_id: id, p_active: active })
  if (error) toast(`Couldn't update: ${explain(error.message)}`)
  else void logAdmin(active ? 'affiliate_reactivated' : 'affiliate_suspended', 'affiliate', id)
  return !error
}
