/*
 * Lists the introductions between homeowners and contractors, with what each has brought in and
 * what fee and reward came of it. The whole is one table definition over a stored listing, and it
 * offers no action on a row. Most columns give a plain text and, where the drawn cell differs,
 * markup as well, so a change of wording often has to be made in both.
 */
import { fmtDate } from '../../core/format'
import { html } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { dollars } from '../words'

interface Introduction {
  id: string
  attributed_at: string
  expires_at: string | null
  homeowner: string | null
  source_code: string | null
  contractor: string | null
  trade: string | null
  service: string | null
  new_customer: boolean
  consented: boolean
  became_job: boolean
  revenue_attributed: number
  fee_accrued: number
  reward_accrued: number
  state: string
  flags: string[] | null
}

/**
 * The values are pill classes. A state that isn't listed here gets the draft look in the Status
 * column.
 */
const PILLS: Record<string, string> = { earning: 'paid', capped: 'paid', attributed: 'unpaid' }
/**
 * The text is what shows when the condition does not hold, so each column can give its own wording
 * for "no".
 */
const unless = (holds: boolean, text: string) => (holds ? html`yes` : html`<span class="muted">${text}</span>`)

/** What each job that a homeowner sent has become. */
export const introductions = table<Introduction>({
  id: 'hoc-ledger',
  ofRecord: true,
  body: 'hoc-ledger-list',
  called: 'homeowner introductions',
  source: stored('admin_list_acquisition_ledger'),
  columns: [
    {
      head: 'When',
      text: ({ attributed_at }) => fmtDate(attributed_at),
      // The expiry is drawn only in the cell, with a dash when there is none.
      cell: ({ attributed_at, expires_at }) =>
        html`${fmtDate(attributed_at)}<small>expires ${expires_at ? fmtDate(expires_at) : '—'}</small>`,
      as: 'date',
      sort: 'attributed_at',
    },
    {
      head: 'Homeowner → contractor',
      // An empty name counts as missing, just as null does. With no name, the code K7 and no
      // contractor, this reads "K7 → —".
      text: ({ homeowner, source_code, contractor }) => `${homeowner || source_code || '—'} → ${contractor || '—'}`,
      cell: ({ homeowner, source_code, contractor }) =>
        html`<span data-no-tr><b>${homeowner || source_code || '—'}</b> → ${contractor || '—'}</span>`,
      as: 'ac-title',
    },
    {
      head: 'Trade · asked for',
      // The text skips a missing trade, while the cell puts a dash for it so that a service never
      // stands there alone.
      text: ({ trade, service }) => [trade, service].filter(Boolean).join(' · '),
      cell: ({ trade, service }) => html`${trade || '—'}${service && html`<small>${service}</small>`}`,
    },
    {
      head: 'New customer',
      // An introduction that brought no new customer carries no fee, and the wording says so in
      // place of a bare "no".
      text: ({ new_customer }) => (new_customer ? 'yes' : 'no — fee $0'),
      cell: ({ new_customer }) => unless(new_customer, 'no — fee $0'),
    },
    {
      head: 'Consented',
      text: ({ consented }) => (consented ? 'yes' : 'no'),
      cell: ({ consented }) => unless(consented, 'no'),
      as: 'ac-off',
    },
    { head: 'Job', text: ({ became_job }) => (became_job ? 'yes' : '—'), as: 'ac-off' },
    {
      head: 'Paid via Wrenfold',
      text: ({ revenue_attributed }) => dollars(revenue_attributed),
      as: 'num',
      sort: 'revenue_attributed',
    },
    { head: 'Fee', text: ({ fee_accrued }) => dollars(fee_accrued), as: 'num', sort: 'fee_accrued' },
    { head: 'Reward', text: ({ reward_accrued }) => dollars(reward_accrued), as: 'num ac-off' },
    {
      head: 'Status',
      // The flags are left out of this text because the Flags column at the end supplies them as
      // text. That column has null for its cell, and the flags are drawn here, beside the state.
      text: ({ state }) => state,
      cell: ({ state, flags }) =>
        html`<div><span class="pill ${PILLS[state] ?? 'draft'}">${state}</span>${flags?.map((flag) => html` <span class="pill overdue">${flag}</span>`)}</div>`,
    },
    { head: 'Flags', text: ({ flags }) => flags?.join(' '), cell: null },
  ],
  search: 'Search introductions — homeowner, business, code, flag…',
  empty: 'No homeowner introductions yet.',
})
