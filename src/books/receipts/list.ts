import { logAudit } from '../../business/audit'
import { taxName } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { openShare } from '../../business/share/share'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { fmtDate, money } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { openSheet } from '../../core/sheet'
import type { Database } from '../../core/tables'
import { view } from '../../core/view'
import { run } from '../../shell/areas'
import { latestList, type Received } from '../latest'
import { wireForm } from './form'

export type Receipt = Database['public']['Tables']['sales_receipts']['Row']

declare module '../../core/namespace' {
  interface Namespace {
    initSalesReceipts?: typeof initSalesReceipts
  }
}

const list = latestList<Receipt>({
  listId: 'sr-list',
  procedure: 'list_receipts',
  columns: 6,
  methodAt: 3,
  row: receiptRow,
  text: ({ received_on, number, customer_name, method, amount }) =>
    [fmtDate(received_on), number, customer_name, method, money(amount)].join(' '),
  called: 'receipts',
  foundBy: 'a customer, method, or amount',
})

/** What was paid on the spot, and the receipts of invoices that are paid. */
const receipts = view<Received<Receipt>>({
  id: 'view-receipts',
  unread: 'Your sales receipts could not be loaded.',
  read: list.read,
  draw(received) {
    $('sr-total')!.textContent = money(received.total)
    $('sr-empty')!.hidden = received.count > 0
    list.draw(received)
  },
  blank: () => $('sr-list')?.replaceChildren(),
  wire() {
    list.wire()
    wireForm(receipts)
  },
  respond: { actions: (id) => openActions(list.named(id)) },
})

const initSalesReceipts = ({ id }: { id: string }) => receipts.open(id)

function receiptRow(receipt: Receipt, older = false): Markup {
  const { id, received_on, number, customer_name, method, amount, gst_amount, tax_2_amount } = receipt
  const taxes = [
    Number(gst_amount) > 0.005 && `${taxName('GST', settingsOf(receipts.business))} ${money(gst_amount)}`,
    Number(tax_2_amount) > 0.005 && `${taxName('PST', settingsOf(receipts.business))} ${money(tax_2_amount)}`,
  ].filter(Boolean)
  return html`<tr data-id="${id}"${older && html` data-older`}>
    <td class="date">${fmtDate(received_on)}</td>
    <td class="ac-lead"><b>${number || '—'}</b></td>
    <td class="ac-lead" data-no-tr>${customer_name || '—'}</td>
    <td class="ac-off">${method || '—'}</td>
    <td class="num ac-third" data-csv="${money(amount)}">${money(amount)}${taxes.length > 0 && html`<small>incl. ${taxes.join(' · ')}</small>`}</td>
    <td class="ac-third"><div class="acts"><button type="button" class="mini" title="Open actions" data-do="actions"><i data-ic=settings></i>Actions ▾</button></div></td>
  </tr>`
}

function openActions(receipt: Receipt): void {
  const { id, number, customer_name, amount } = receipt
  const title = ['Receipt', number].filter(Boolean).join(' ')
  const sheet = openSheet(`${title} · ${money(amount)}`, [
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
  if (await hasChanged(supa.from('sales_receipts').delete().eq('id', id).select('id'))) {
    logAudit('receipt', 'deleted', id, customer_name ?? '')
  }
  await receipts.load()
}

publish({ initSalesReceipts })
