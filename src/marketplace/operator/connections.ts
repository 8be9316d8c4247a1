/*
 * Shows the operator the connections between homeowners and contractors, and lets a fee that is
 * due be marked as paid by hand. The rows come from `list_marketplace_connections`. The button in
 * the last column carries `data-do="pay"`, which matches the key under `respond`, and so leads to
 * `pay` with the row it stands in. Once a payment is recorded the funnel is loaded again, because
 * its tiles add up the fees due and paid.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { fmtDate } from '../../core/format'
import { html } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { say } from '../../core/page'
import { dollars } from '../words'
import { funnel } from './funnel'

interface Connection {
  id: string
  created_at: string
  title: string
  contractor: string | null
  band: string | null
  fee_amount: number
  fee_status: string
  unlocked: boolean
  outcome: string
}

/** Every business that a homeowner chose, and whether its fee has come in. */
export const connections = table<Connection>({
  id: 'mkt-connections',
  ofRecord: true,
  body: 'mkt-connections-list',
  called: 'connections',
  source: stored('list_marketplace_connections'),
  begins: 10,
  columns: [
    { head: 'When', text: ({ created_at }) => fmtDate(created_at), as: 'ac-lead date', sort: 'created_at' },
    { head: 'Job', text: ({ title }) => title, typed: true, as: 'ac-title wraps' },
    { head: 'Contractor', text: ({ contractor }) => contractor },
    { head: 'Band', text: ({ band }) => band, as: 'ac-off' },
    {
      head: 'Fee',
      text: ({ fee_amount, fee_status }) => `${dollars(fee_amount)} ${fee_status}`,
      // `due` is the one status drawn in the overdue look. The pill also names the status in
      // words, so the look is not the only sign.
      cell: ({ fee_amount, fee_status }) =>
        html`<div>${dollars(fee_amount)} <span class="pill ${fee_status === 'due' ? 'overdue' : 'paid'}">${fee_status}</span></div>`,
      sort: 'fee_amount',
    },
    {
      head: 'Contact',
      text: ({ unlocked }) => (unlocked ? 'unlocked' : 'locked'),
      cell: ({ unlocked }) => (unlocked ? html`unlocked` : html`<span class="pill overdue">locked</span>`),
      as: 'ac-off',
    },
    { head: 'Outcome', text: ({ outcome }) => outcome, as: 'ac-off' },
    {
      head: '',
      // The reference field and the button exist only while the fee is `due`. For every other
      // status the cell stays empty, so `pay` cannot be started from that row.
      cell: ({ fee_status, title }) =>
        fee_status === 'due'
          ? html`<div class="acts"><input placeholder="reference" aria-label="Reference for ${title}" autocomplete="off">
              <button type="button" class="mini" data-do="pay">Mark paid</button></div>`
          : html``,
    },
  ],
  search: 'Search connections — job, contractor, reference…',
  chips: [{ name: 'due', label: 'Fee due', states: ['due'] }],
  empty: 'No connections yet.',
  respond: { pay: (id, { rows }, button) => pay(rows.find((row) => row.id === id)!, button) },
})

/**
 * Resolves to false only when the dialog is cancelled. A refused call still resolves to true, and
 * its reason is then told in `mkt-connections-msg`.
 */
async function pay({ id, fee_amount, contractor }: Connection, button: HTMLElement): Promise<boolean> {
  // The field is found through the button's parent, so both must stay in the same `div`. It is
  // read before the dialog opens, while the row is surely still as the operator left it.
  const reference = button.parentElement!.querySelector('input')!.value.trim()
  const isSure = await openDialog({
    title: 'Mark connection fee paid',
    note: `${dollars(fee_amount)} from ${contractor}. Records an off-platform payment for this connection and unlocks the homeowner's contact for the contractor.`,
    okText: 'Mark paid',
  })
  if (!isSure) return false
  // A reference left blank goes as null, not as an empty string. The database has the last word
  // here: it refuses a connection for which no fee is due.
  const { error } = await supa.rpc('admin_mark_marketplace_fee_paid', {
    p_connection: id,
    p_reference: reference || null,
  })
  if (error) say('mkt-connections-msg', explain(error.message), 'err')
  else {
    say('mkt-connections-msg', 'Recorded.', 'ok')
    // Neither the log entry nor the reload is awaited, so the answer to the click does not wait
    // for them.
    void logAdmin('marketplace_fee_paid', 'marketplace_connection', id, reference)
    void funnel.load()
  }
  return true
}
