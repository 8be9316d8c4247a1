/*
 * Lists what homeowners have earned and records the payouts made to them. A row with money
 * available gets a reference field and a button, which leads to pay. That function asks for
 * confirmation, has the server record the payout and reports the result in hoc-paid-msg. The list
 * itself is the final word on whether a payout was recorded, above all when the answer got lost.
 */
import { logAdmin } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { html, mailAddress } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { say } from '../../core/page'
import { dollars } from '../words'

interface Balance {
  id: string
  name: string | null
  email: string | null
  code: string
  introductions: number
  payout_method: string | null
  payout_email: string | null
  cooling: number
  available: number
  paid_total: number
  /** Introductions with a flag whose reward is still to be paid. */
  needs_review: number
}

/**
 * Either part may be missing: what is there stands alone without the dot, and with neither the
 * text is empty.
 */
const payoutTo = ({ payout_method, payout_email }: Balance) => [payout_method, payout_email].filter(Boolean).join(' · ')

/** What each homeowner has earned, and the record of what they were paid. */
export const balances = table<Balance>({
  id: 'hoc-balances',
  ofRecord: true,
  body: 'hoc-balances-list',
  called: 'homeowner balances',
  source: stored('admin_list_homeowner_balances'),
  begins: 10,
  columns: [
    {
      head: 'Homeowner',
      // The email stands in for a missing name here. The cell shows a dash instead, because it has
      // the email on a line of its own.
      text: ({ name, email }) => name || email,
      cell: ({ name, email, code }) =>
        html`<b data-no-tr>${name || '—'}</b><small>${mailAddress(email)}</small><small>${code}</small>`,
      as: 'ac-title long',
      sort: 'name',
    },
    {
      head: 'Introductions',
      text: ({ introductions }) => String(introductions),
      as: 'num ac-off',
      sort: 'introductions',
    },
    {
      head: 'Payout to',
      text: payoutTo,
      // The method decides whether a payout counts as set. An email without a method is still
      // drawn as "not set".
      cell: ({ payout_method, payout_email }) =>
        payout_method
          ? html`${payout_method}<small>${mailAddress(payout_email)}</small>`
          : html`<span class="muted">not set</span>`,
    },
    { head: 'Cooling', text: ({ cooling }) => dollars(cooling), as: 'num' },
    {
      head: 'Available',
      text: ({ available }) => dollars(available),
      cell: ({ available }) => html`<b>${dollars(available)}</b>`,
      as: 'num',
      sort: 'available',
    },
    { head: 'Paid to date', text: ({ paid_total }) => dollars(paid_total), as: 'num ac-off' },
    {
      head: 'Review',
      // A count of 0 becomes a dash, so only rows with something to look at carry a number.
      text: ({ needs_review }) => needs_review || '—',
      cell: ({ needs_review }) => (needs_review ? html`<span class="pill overdue">${needs_review}</span>` : html`—`),
    },
    {
      head: '',
      // A balance of zero or less gets no field and no button, so pay can't be started from such a
      // row.
      cell: ({ available, name, code }) =>
        available > 0
          ? html`<div class="acts"><input placeholder="reference (e-transfer #)" aria-label="Reference for ${name || code}" autocomplete="off">
              <button type="button" class="mini" data-do="pay">Mark paid</button></div>`
          : html``,
    },
  ],
  search: 'Search homeowners — name, email, code…',
  empty: 'No homeowners yet.',
  respond: { pay: (id, { rows }, button) => pay(rows.find((row) => row.id === id)!, button) },
})

async function pay({ id, name, code, available }: Balance, button: HTMLElement): Promise<boolean> {
  // The rows all have a field like this, so it is looked up from the button's own parent, and the
  // two must stay in the same element. It is read before the dialog opens.
  const p_reference = button.parentElement!.querySelector('input')!.value.trim()
  const isSure = await openDialog({
    title: `Mark paid: ${dollars(available)} to ${name || code}`,
    note: "Record that this homeowner's available balance has been paid out (for example by e-transfer). Send the money first; this only records it.",
    okText: 'Mark paid',
  })
  // False means that nothing was sent. After the call the result is true even on an error, since
  // the payout may have been recorded and the row would then be out of date.
  if (!isSure) return false
  say('hoc-paid-msg')
  // The amount sent is the one named in the dialog, so that what was confirmed and what is asked
  // for are the same.
  const { data: paid, error } = await supa.rpc('admin_mark_homeowner_paid', {
    p_referrer: id,
    p_method: null as never,
    p_reference: p_reference || (null as never),
    p_force: false,
    p_amount: available,
  })
  if (error) say('hoc-paid-msg', whyNotPaid(error.message), 'err')
  else {
    // The message and the log use the amount in the server's answer, not the one that was sent.
    say('hoc-paid-msg', `Recorded a payout of ${dollars(paid)}.`, 'ok')
    void logAdmin('homeowner_payout', 'homeowner', id, dollars(paid))
  }
  return true
}

/**
 * A dropped connection leaves the outcome unknown, so this case must not claim that nothing was
 * recorded. Other errors do say so.
 */
const whyNotPaid = (message: string) =>
  isConnectionLost(message)
    ? 'The connection dropped before the answer came. The list shows whether the payout is recorded.'
    : `Not recorded: ${explain(message)}`
