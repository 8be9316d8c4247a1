/*
 * Shows the operator which homeowners recommend contractors and what came of it. A line of totals
 * and a searchable table are read by two separate database functions, so one can fail without the
 * other. `startHomeownerReferrals` is published under the shared namespace, and hands `lazyView`
 * the step that opens both.
 */
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { html, mailAddress, theirs } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { view } from '../../core/view'
import { lazyView } from '../../core/views'
import { counted } from '../words'

/**
 * Adds the function to the shared `Namespace` type, so that `publish` below accepts it under this
 * name.
 */
declare module '../../core/namespace' {
  interface Namespace {
    startHomeownerReferrals?: typeof startHomeownerReferrals
  }
}

/**
 * One row is one referral. The homeowner's part is there from the start, while the `linked_`
 * fields may be null and are shown only once `state` is `signed_up`.
 */
interface Referral {
  id: string
  day: string
  referrer_code: string
  referrer_name: string | null
  referrer_email: string | null
  referrer_since: string
  /** Empty where the homeowner only took a code. */
  contractor_name: string | null
  contractor_email: string | null
  note: string | null
  linked_at: string | null
  linked_business: string | null
  plan: string
  subscription_status: string | null
  opens: number
  opens_7d: number
  state: 'signed_up' | 'waiting'
}

const referrals = table<Referral>({
  id: 'homeowner-refs',
  ofRecord: true,
  body: 'homeowner-refs-list',
  called: 'homeowner referrals',
  source: stored('admin_list_homeowner_referrals'),
  columns: [
    { head: 'Date', text: ({ day }) => fmtDate(day), as: 'date', sort: 'day' },
    {
      head: 'Homeowner',
      // The email stands in for a missing name, here and in the cell, so that the row can still be
      // told apart.
      text: ({ referrer_name, referrer_email }) => referrer_name || referrer_email,
      cell: ({ referrer_name, referrer_email, referrer_code, referrer_since }) =>
        html`<b data-no-tr>${referrer_name || referrer_email}</b><small>${mailAddress(referrer_email)}</small><small><code>${referrer_code}</code> · since ${fmtDate(referrer_since)}</small>`,
      as: 'ac-title long',
      sort: 'referrer_name',
    },
    { head: 'Code', text: ({ referrer_code }) => referrer_code, cell: null },
    {
      head: 'Contractor they told',
      text: ({ contractor_name, contractor_email }) => [contractor_name, contractor_email].filter(Boolean).join(' · '),
      // Either a name or an email is enough to show a contractor. If both are missing, the
      // homeowner has only taken a code, and the cell says so.
      cell: ({ contractor_name, contractor_email }) =>
        contractor_name || contractor_email
          ? html`${theirs(contractor_name)}${contractor_email && html`<small>${mailAddress(contractor_email)}</small>`}`
          : html`<span class="muted">— (code only)</span>`,
    },
    { head: 'Note', text: ({ note }) => note, typed: true, as: 'long ac-off' },
    {
      head: 'Outcome',
      text: ({ state, linked_business }) => (state === 'signed_up' ? `Signed up: ${linked_business}` : 'Not yet'),
      // `state` alone decides which form is drawn. A business without a subscription status still
      // counts as signed up and gets a dash in its place.
      cell: ({ state, linked_at, linked_business, plan, subscription_status }) =>
        state === 'signed_up'
          ? html`<div><span class="pill paid">Signed up ${fmtDate(linked_at)}</span><small>${linked_business} · ${plan} · ${subscription_status || '—'}</small></div>`
          : html`<span class="pill draft">Not yet</span>`,
    },
    {
      head: 'Link opens',
      text: ({ opens }) => opens,
      // With 12 opens, 3 of them recent, the cell reads "12 (3 this week)". Without recent ones
      // the bracket is left out, and without any opens a muted 0 stands there.
      cell: ({ opens, opens_7d }) =>
        opens
          ? html`<span>${opens}${opens_7d > 0 && html` <span class="muted">(${opens_7d} this week)</span>`}</span>`
          : html`<span class="muted">0</span>`,
      as: 'num',
    },
  ],
  search: 'Search referrals — homeowner, code, contractor…',
  empty: 'No homeowner referrals yet.',
})

/**
 * The totals come counted from the database and are not added up from the table's rows, so a
 * search in the table does not change them.
 */
const summary = view<{ homeowners: number; named: number; signed_up: number; paying: number }>({
  id: 'homeowner-refs-summary',
  ofRecord: true,
  unread: 'The totals could not be loaded.',
  async read() {
    // The client returns an error instead of throwing it. It is thrown here so that a failed read
    // rejects, and is not taken for totals that are missing.
    const { data, error } = await supa.rpc('admin_homeowner_referral_counts')
    if (error) throw new Error(error.message)
    return data as never
  },
  // The line is set as plain text, for instance "8 homeowners · 5 contractors named · 2 signed up
  // · 1 paying".
  draw({ homeowners, named, signed_up, paying }) {
    $('homeowner-refs-summary')!.textContent =
      `${counted(homeowners, 'homeowner')} · ${counted(named, 'contractor')} named · ${signed_up} signed up · ${paying} paying`
  },
})

/** Homeowners who recommend businesses, whom they told, and who came. */
function startHomeownerReferrals(): void {
  lazyView('view-homeowner-refs', () => {
    // Neither part waits for the other, so the table can appear before the totals or after them.
    for (const part of [summary, referrals]) void part.open('')
  })
}

publish({ startHomeownerReferrals })
