/*
 * Lists a business's sales receipts in a searchable table and offers a sheet of actions for each
 * of them. `initSalesReceipts` is published when the module loads and opens the table by a
 * business id; a press on a row's button leads to `openActions`, which starts printing, sharing,
 * the activity or `remove`. The cells, the actions and the form share the one `receipts` table:
 * its `business` decides the tax names and the audit entry, and its `load` brings the rows up to
 * date after a change.
 */
import { logAudit } from '../../business/audit'
import { takenBack } from '../../business/owed'
import { settingsOf } from '../../business/settings'
import { openShare } from '../../business/share/share'
import { taxName } from '../../business/tax-name'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { fmtDate, money } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { html, type Markup } from '../../core/html'
import { stored } from '../../core/lists/portions'
import { table } from '../../core/lists/table'
import { publish } from '../../core/namespace'
import { openSheet } from '../../core/sheet'
import type { Database } from '../../core/tables'
import { run } from '../../shell/areas'
import { tellReceived } from '../received'
import { wireForm } from './form'

export type Receipt = Database['public']['Tables']['sales_receipts']['Row']

declare module '../../core/namespace' {
  interface Namespace {
    initSalesReceipts?: typeof initSalesReceipts
  }
}

/** With what is still there of it: the payment may have been taken back. */
type Listed = Receipt & { kept: number }

/** What was paid on the spot, and the receipts of invoices that are paid. */
const receipts = table<Listed>({
  id: 'view-receipts',
  body: 'sr-list',
  called: 'sales receipts',
  source: stored('list_receipts'),
  columns: [
    { head: 'Date', text: ({ received_on }) => fmtDate(received_on), as: 'date', sort: 'received_on' },
    {
      head: 'Receipt',
      // The dash for a missing number is put in the cell alone; the plain text stays empty.
      text: ({ number }) => number,
      cell: ({ number }) => html`<b>${number || '—'}</b>`,
      as: 'id ac-lead',
      sort: 'number',
    },
    {
      head: 'Customer',
      text: ({ customer_name }) => customer_name,
      cell: customerCell,
      as: 'ac-lead',
      sort: 'customer_name',
    },
    { head: 'Method', text: ({ method }) => method, as: 'ac-off' },
    // The file adds up to what was received.
    { head: 'Amount', text: ({ kept }) => money(kept), cell: amountCell, as: 'num ac-third', sort: 'amount' },
    { head: '', cell: actionsCell, as: 'ac-third' },
  ],
  search: 'Search receipts — customer, method, amount…',
  chips: (method) => `💳 ${method}`,
  all: 'All methods',
  empty: 'No sales receipts yet.',
  // The arrow puts off reading `receipts`, which has no value yet while `table` is still being
  // called.
  wire: () => wireForm(receipts),
  respond: { actions: (id, { rows }) => openActions(rows.find((receipt) => receipt.id === id)!) },
  // The total is asked of the server for the whole business, so neither a search nor the rows
  // loaded so far alter it.
  changed: (business) => tellReceived('sr-total', business, 'receipts'),
})

const initSalesReceipts = ({ id }: { id: string }) => receipts.open(id)

/**
 * A function declaration is hoisted, so the `table` call above can already name it; an arrow in a
 * const could not be used there yet.
 */
function customerCell({ customer_name }: Receipt): Markup {
  return html`<span data-no-tr>${customer_name || '—'}</span>`
}

/**
 * Leads with the full amount, while the column's text carries what was kept: of 100 with 60 kept,
 * the cell begins with 100 and the text says 60. A tax that is null or zero counts as 0 and gets
 * no mention, so 105 with a GST of 5 and no PST names the GST only.
 */
function amountCell({ amount, kept, gst_amount, tax_2_amount }: Listed): Markup {
  const taxes = [
    Number(gst_amount) > 0.005 && `${taxName('GST', settingsOf(receipts.business))} ${money(gst_amount)}`,
    Number(tax_2_amount) > 0.005 && `${taxName('PST', settingsOf(receipts.business))} ${money(tax_2_amount)}`,
  ].filter(Boolean)
  const back = takenBack({ amount, kept })
  return html`${money(amount)}${taxes.length > 0 && html`<small>incl. ${taxes.join(' · ')}</small>`}
    ${back > 0 && html`<small class="bad">${money(back)} taken back</small>`}`
}

function actionsCell(): Markup {
  // `data-do` has to match the key `actions` under `respond`.
  return html`<div class="acts"><button type="button" class="mini" title="Open actions" data-do="actions">Actions ▾</button></div>`
}

function openActions(receipt: Receipt): void {
  const { id, number, customer_name, amount } = receipt
  // Without a number the title is just "Receipt", with no blank left at its end.
  const title = ['Receipt', number].filter(Boolean).join(' ')
  const sheet = openSheet(html`${title} · ${money(amount)}`, [
    { label: '🖨️ Print / Save PDF', run: () => run('_printSalesReceiptDoc', receipt, receipts.business) },
    { label: '🔗 Share link', run: () => openShare('receipt', id, number, customer_name) },
    { label: '🕓 Activity', run: () => run('activityTimeline', 'receipt', id, title) },
    { label: '🗑️ Delete', run: () => remove(receipt), danger: true, apart: true },
  ])
  sheet.id = '__sractsheet'
}

async function remove({ id, number, customer_name, amount }: Receipt): Promise<void> {
  const title = 'Delete this receipt permanently?'
  const note = `${[number, customer_name, money(amount)].filter(Boolean).join(' · ')}\nThis can't be undone.`
  if (!(await openDialog({ title, note, okText: 'Delete', danger: true }))) return
  // `select('id')` makes the delete answer with the rows it removed, so that a delete that met no
  // row leaves no audit entry.
  if (await hasChanged(supa.from('sales_receipts').delete().eq('id', id).select('id'))) {
    logAudit('receipt', 'deleted', id, customer_name ?? '', null, receipts.business)
  }
  // Loads also when nothing was deleted, since the row shown may be gone already.
  await receipts.load()
}

publish({ initSalesReceipts })
