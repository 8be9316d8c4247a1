/*
 * Lists which business referred which other one, and lets the operator mark a referral as
 * credited. The discount itself is given in Stripe beforehand; here it is only recorded, through a
 * database function and then the audit log. Drawing and crediting share the row's state: the
 * button works only for an active referral.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { html, type Markup, mailAddress } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { toast } from '../../core/toast'
import { lazyView } from '../../core/views'
import { waiting } from './waiting'

interface Referral {
  /** The business that came. */
  id: string
  /**
   * Names the referral, where id names the business. Crediting must send this one.
   */
  referral_id: number
  referrer_business: string | null
  referrer_email: string | null
  referred_business: string | null
  code: string | null
  created_at: string
  state: 'pending' | 'active' | 'credited'
}

/**
 * Has a key for each state of Referral, so the Status column needs no fallback. A state added
 * there needs a class here.
 */
const PILLS = { credited: 'paid', active: 'unpaid', pending: 'draft' }

const referrals = table<Referral>({
  id: 'client-refs',
  ofRecord: true,
  body: 'client-refs-list',
  called: 'client referrals',
  source: stored('admin_list_client_referrals'),
  columns: [
    {
      head: 'Referrer',
      text: ({ referrer_business }) => referrer_business,
      cell: ({ referrer_business, referrer_email }) =>
        html`<span data-no-tr><b>${referrer_business || '—'}</b><small>${mailAddress(referrer_email)}</small></span>`,
      as: 'ac-title long',
      sort: 'referrer_business',
    },
    { head: 'Referred', text: ({ referred_business }) => referred_business || '—', sort: 'referred_business' },
    { head: 'Code', text: ({ code }) => code },
    { head: 'Since', text: ({ created_at }) => fmtDate(created_at), as: 'date', sort: 'created_at' },
    {
      head: 'Status',
      text: ({ state }) => state,
      cell: ({ state }) => html`<span class="pill ${PILLS[state]}">${state}</span>`,
    },
    { head: 'Actions', cell: creditCell, as: 'num' },
  ],
  search: 'Search referrals — business, email, code…',
  empty: 'No client referrals yet.',
  changed: () => waiting.load(),
  respond: { credit: (id, { rows }) => credit(rows.find((row) => row.id === id)!) },
})

/** Businesses that sent others. */
export function startClientReferrals(): void {
  lazyView('client-refs-list', () => referrals.open(''))
}

/**
 * A credited referral shows a dash, a pending one a disabled button that tells why, and an active
 * one a button that works.
 */
function creditCell({ state }: Referral): Markup {
  if (state === 'credited') return html`—`
  const isEarly = state !== 'active'
  return html`<div class="acts"><button type="button" class="mini" data-do="credit"${isEarly && html` disabled title="Not active yet"`}>Mark credited</button></div>`
}

/**
 * False means that the operator backed out. Once confirmed the answer is true even if the database
 * refuses, in which case a toast tells why and nothing is logged.
 */
async function credit({ referral_id }: Referral): Promise<boolean> {
  const note = "Only do this after you've applied the discount in Stripe."
  if (!(await openDialog({ title: 'Mark this referral credited?', note, okText: 'Continue' }))) return false
  const { error } = await supa.rpc('admin_credit_client_referral', { p_referral_id: referral_id })
  if (error) toast(`Couldn't update: ${explain(error.message)}`)
  else void logAdmin('client_referral_credited', 'client_referral', referral_id)
  return true
}
