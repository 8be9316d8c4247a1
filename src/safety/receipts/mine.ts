/*
 * Lets a crew member hand in receipts and see how far the latest ones have got. The view reads up
 * to fifteen of them and wires the add button. That button opens a form whose `save` stores the
 * photo first and then the expense, and a receipt that was sent makes the view load again. A new
 * receipt starts out unapproved, and the list tells pending, approved and paid back apart.
 */
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { storePhoto } from '../../core/device/photos'
import { explain } from '../../core/failure'
import { firstOf, fmtDate, money, today10 } from '../../core/format'
import { hasSent } from '../../core/has-sent'
import { draw, html, type Markup } from '../../core/html'
import { money2 } from '../../core/money'
import { WF } from '../../core/namespace'
import { $ } from '../../core/page'
import { saveNew } from '../../core/save-new'
import type { Database } from '../../core/tables'
import { toast } from '../../core/toast'
import { view } from '../../core/view'
import { answerPress } from '../press'

type Receipt = Pick<
  Database['public']['Tables']['expenses']['Row'],
  'id' | 'vendor' | 'category' | 'amount' | 'spent_on' | 'approved' | 'reimbursed_at'
>

/** What a crew member bought for work and handed in. */
const receipts = view<Receipt[]>({
  id: 'fx-receipts',
  unread: 'Your receipts could not be loaded.',
  // Matches any of the ids in `selves`, not just the current user's, and takes the newest by when
  // they were handed in, not by the day of the purchase.
  async read() {
    const { data, error } = await supa
      .from('expenses')
      .select('id, vendor, category, amount, spent_on, approved, reimbursed_at')
      .in('created_by', WF.worker!.selves)
      .order('created_at', { ascending: false })
      .limit(15)
    if (error) throw new Error(error.message)
    return data
  },
  draw(all) {
    draw($('fx-rc-list'), all.length ? html`${all.map(row)}` : html`<li><div>No receipts submitted yet.</div></li>`)
  },
  blank: () => $('fx-rc-list')?.replaceChildren(),
  // The button stands in the page's markup, and `answerPress` enables it once it has something to
  // do.
  wire: () => answerPress('fx-rc-add', add),
})

function row({ vendor, category, amount, spent_on, approved, reimbursed_at }: Receipt): Markup {
  // Being paid back is checked first, so it wins over approval. The pill's style follows
  // `approved` alone.
  const state = reimbursed_at ? 'paid back' : approved ? 'approved' : 'pending'
  return html`<li><div><b data-no-tr>${vendor || '—'}</b><small>${fmtDate(spent_on)}${category && ` · ${category}`}</small></div>
    <b class="amount">${money(amount)}</b><span class="pill ${approved ? 'paid' : 'draft'}">${state}</span></li>`
}

async function add(): Promise<void> {
  // Made once per form and outside `save`, so that however often `save` runs for this form, it
  // writes under the same id and not as a second receipt.
  const id = uuid()
  const sent = await hasSent({
    title: 'Submit a receipt',
    note: 'Goes to the office as pending — they approve it and add it to your pay.',
    fields: [
      { name: 'amount', label: 'Amount (incl. tax)', type: 'number', required: true, placeholder: '0.00' },
      { name: 'vendor', label: 'Store / vendor', required: true, placeholder: 'e.g. Chinook Pipe & Supply' },
      {
        name: 'category',
        label: 'Category',
        type: 'select',
        options: ['Supplies', 'Fuel', 'Parking', 'Tools', 'Materials', 'Other'],
      },
      { name: 'date', label: 'Date', type: 'date', value: today10() },
      { name: 'note', label: 'Note (optional)', placeholder: 'what it was for' },
      { name: 'photo', label: 'Photo of the receipt', type: 'photo' },
    ],
    okText: 'Submit',
    // Written as "not above 0" so that NaN is refused along with 0 and negative amounts: every
    // comparison with NaN is false. A valid amount gives `false`, which means no message.
    validate: ({ amount }) => !(money2(amount) > 0) && 'Enter the amount.',
    save: (entered) => send(id, entered),
  })
  if (sent) await receipts.load()
}

/**
 * Resolves to the message to show when the receipt was refused, and to `null` when it was taken.
 */
async function send(id: string, entered: Record<string, string>): Promise<string | null> {
  const { user, profile } = WF.worker!
  const note = entered.note!.trim()
  const name = profile.full_name || profile.business || 'You'
  // Kept apart from the id and the picture because it is used twice below. An empty category or
  // date falls back to Supplies and today.
  const receipt = {
    client_id: profile.employer!,
    created_by: user.id,
    approved: false,
    amount: money2(entered.amount),
    vendor: entered.vendor!.trim(),
    category: entered.category || 'Supplies',
    spent_on: entered.date || today10(),
    billable: false,
    note: firstOf(`Submitted from the field by ${name}${note && ` — ${note}`}`, 500),
  }
  // Comes before the row is written, because the row carries what this returns. Without a picture,
  // `receipt_data` is left out of the row altogether.
  const picture = await storePhoto(entered.photo, 'receipts')
  const row = { ...receipt, id, ...(picture && { receipt_data: picture }) }
  // The last argument describes the receipt without its id, and says only whether there is a
  // picture, not what is in it.
  const { error } = await saveNew('expenses', row, { ...receipt, picture: Boolean(picture) })
  if (error) return `Couldn't submit: ${explain(error.message)}`
  toast('✓ Submitted — the office will approve it.')
  return null
}
