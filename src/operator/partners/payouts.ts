/*
 * Shows what each affiliate is owed and was paid, and records a payout when an admin marks one as
 * made. The rows come from a database function through the shared table, and the cell functions
 * turn each row into markup. The button that payCell draws carries the name of the entry in
 * respond, which finds the row by its id and hands it to pay. From there the row's own figures go
 * through one or two questions to the database.
 */
import { saying } from '../../core/busy'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { invMoney, money } from '../../core/format'
import { html, type Markup, mailAddress } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { toast } from '../../core/toast'
import { lazyView } from '../../core/views'
import { unactivated } from './unactivated'

interface Balance {
  id: string
  name: string | null
  code: string
  payout_method: string | null
  payout_email: string | null
  payout_note: string | null
  kyc: string | null
  unpaid: number
  paid_total: number
  lifetime: number
}

const balances = table<Balance>({
  id: 'payouts',
  ofRecord: true,
  body: 'payout-list',
  called: 'affiliate balances',
  source: stored('admin_list_affiliate_balances'),
  columns: [
    { head: 'Affiliate', text: ({ name, code }) => name || code, cell: nameCell, as: 'ac-title long', sort: 'name' },
    { head: 'Code', text: ({ code }) => code, cell: null },
    { head: 'Payout to', text: payoutTo, cell: payoutCell },
    {
      head: 'Unpaid',
      text: ({ unpaid }) => money(unpaid),
      cell: ({ unpaid }) => html`<b>${money(unpaid)}</b>`,
      as: 'num',
      sort: 'unpaid',
    },
    { head: 'Paid to date', text: ({ paid_total }) => money(paid_total), as: 'num', sort: 'paid_total' },
    { head: 'Lifetime', text: ({ lifetime }) => money(lifetime), as: 'num', sort: 'lifetime' },
    { head: 'Record payment', cell: payCell },
  ],
  search: 'Search affiliates — name, code, email…',
  empty: 'No affiliates yet.',
  respond: { pay: (id, { rows }, button) => pay(rows.find((row) => row.id === id)!, button) },
})

/** What partners are owed, and the record of what they were paid. */
export function startPayouts(): void {
  lazyView('payout-list', async () => {
    // It stands above the balances, which would move under a finger if it came later.
    await unactivated.open('')
    await balances.open('')
  })
}

/**
 * A verified partner gets no label. A rejected one is shown in the bad style and any other state
 * in the warn style, so a kyc of null reads "KYC pending".
 */
function nameCell({ name, code, kyc }: Balance): Markup {
  return html`<span><b data-no-tr>${name || code}</b><small><span data-no-tr>${code}</span>${
    kyc !== 'verified' && html` · <b class="${kyc === 'rejected' ? 'bad' : 'warn'}">KYC ${kyc || 'pending'}</b>`
  }</small></span>`
}

/**
 * The filter drops a missing detail, so no separator is left dangling: "bank_transfer" without
 * email or note gives "bank transfer". Given a string to look for, replace changes the first
 * underscore only.
 */
function payoutTo({ payout_method, payout_email, payout_note }: Balance): string {
  if (!payout_method) return '— not set'
  return [payout_method.replace('_', ' '), payout_email || payout_note].filter(Boolean).join(' · ')
}

function payoutCell(balance: Balance): Markup {
  const { payout_method, payout_email, payout_note } = balance
  if (!payout_method) return html`<span class="muted">— not set</span>`
  return html`<span>${payout_method.replace('_', ' ')}<small data-no-tr>${payout_email ? mailAddress(payout_email) : payout_note}</small></span>`
}

/**
 * A balance of zero or less gets no button, so pay can't be started from such a row. The input and
 * the button must keep the same parent, because pay looks for the reference there.
 */
function payCell({ unpaid, name, code }: Balance): Markup {
  if (unpaid <= 0) return html`<span class="muted">— nothing due</span>`
  return html`<div class="acts"><input placeholder="ref (optional)" aria-label="Reference for ${name || code}" maxlength="200" autocomplete="off">
    <button type="button" class="mini" data-do="pay">Mark paid</button></div>`
}

/** Records what stood on the page. The database refuses it when the partner is owed less by now, or was paid since. */
async function pay({ id, name, code, kyc, unpaid, paid_total }: Balance, button: HTMLElement): Promise<boolean> {
  // Read before the first question opens, so the reference is the one that stood there at the
  // click. It may be empty.
  const reference = button.parentElement!.querySelector('input')!.value.trim()
  const title = `Record a ${invMoney(unpaid)} payout to this affiliate? This clears their unpaid balance and logs the payout.`
  if (!(await openDialog({ title, note: `${name || code} · ${code}`, okText: 'Continue' }))) return false
  // Anything but "verified" brings the second question, also null and "rejected". Saying no to
  // either question ends here with nothing sent.
  const isVerified = kyc === 'verified'
  if (!isVerified) {
    const note = 'Affiliates are to be paid only once you know who they are.'
    const question = `${name || code} hasn't passed the identity check. Record the payout all the same?`
    if (!(await openDialog({ title: question, note, okText: 'Record it anyway', danger: true }))) return false
  }
  // Both figures come from the row, not from a new read. With 120 unpaid and 300 paid before, the
  // call carries 120 and 300; had someone else recorded that payout meanwhile, the total would be
  // 420 and no longer match.
  const paid = {
    p_affiliate_id: id,
    p_reference: reference,
    p_amount: unpaid,
    p_paid: paid_total,
    p_unverified: !isVerified,
  }
  const { error } = await saying(button, 'Recording…', async () => supa.rpc('admin_mark_affiliate_paid', paid))
  if (error) toast(`Couldn't record payout: ${whyNot(error.message)}`)
  // True after an error, too: when the connection drops, the payout may have been recorded. False
  // is kept for a declined question, when nothing was sent.
  return true
}

/**
 * A lost connection leaves open whether the database did the work, so this text points to the list
 * instead of giving a cause.
 */
const whyNot = (message: string) =>
  isConnectionLost(message)
    ? 'the connection dropped before the answer came. The list shows whether it is recorded.'
    : explain(message)
