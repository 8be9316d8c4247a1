/*
 * Lists the purchase orders of the open project and offers the steps that move one on. `section`
 * registers the list, so its records are read whenever a project is opened, and `row` draws each
 * one. The `data-do` names in a row match the keys of `respond`, so the two have to be changed
 * together. The form adds an order through `adds`, which loads the list again afterwards.
 */
import { supa } from '../../../core/client'
import { money } from '../../../core/format'
import { hasChanged } from '../../../core/has-changed'
import { draw, html, type Markup } from '../../../core/html'
import { $ } from '../../../core/page'
import { run } from '../../../shell/areas'
import { projects } from '../projects'
import { current } from './current'
import { anew, type RecordOf, readOf, remove, step } from './records'
import { adds, section, typed } from './section'

/**
 * The type and the columns that are read both come from this list. The last three are never drawn,
 * but `isOfProject` needs them to decide on the buttons.
 */
const SHOWN = ['id', 'vendor', 'description', 'amount', 'status', 'created_by', 'po_number', 'supplier_id'] as const
type Order = Pick<RecordOf<'purchase_orders'>, (typeof SHOWN)[number]>

/** How an order that was made in the project goes on. */
const STEPS = new Map([
  ['open', { pill: 'unpaid', label: 'Mark received', next: 'received' }],
  ['received', { pill: 'sent', label: 'Close', next: 'closed' }],
  ['closed', { pill: 'paid', label: 'Reopen', next: 'open' }],
])

/** All that was ordered for the open project, whoever did. */
const orders = section<Order>({
  id: 'jd-orders',
  list: 'po-list',
  none: 'No purchase orders yet.',
  unread: 'The purchase orders of this project could not be loaded.',
  read: (job) => readOf('purchase_orders', job, SHOWN),
  row,
  respond: {
    open: anew('purchase_orders', (order) => run('_printPODoc', order, projects.business, current()?.name)),
    // The `!` holds because the button is drawn only where `isOfProject` has found the status in
    // `STEPS`. `step` matches the old status too, so an order that a colleague has moved on stays
    // as it is.
    next: (order) => hasChanged(step('purchase_orders', order, { status: STEPS.get(order.status)!.next })),
    delete: (order) => remove('purchase_orders', order),
  },
  wire() {
    adds('po-form', () => orders, {
      table: 'purchase_orders',
      entered() {
        const vendor = typed('po-vendor')
        const description = typed('po-desc') || null
        // Without a vendor nothing is sent. An amount that is empty or no number becomes 0.
        return vendor ? { vendor, description, amount: Number(typed('po-amount')) || 0, status: 'open' } : null
      },
      clear: ['po-vendor', 'po-desc', 'po-amount'],
    })
    $('po-vendor')!.addEventListener('focus', suggestVendors)
  },
})

/** Those of the warehouse and of the crew go their own way through the office's queue. */
function isOfProject(order: Pick<Order, 'status' | 'created_by' | 'po_number' | 'supplier_id'>): boolean {
  // One mark of another origin is enough to leave an order with "Open" alone, whatever its status.
  return STEPS.has(order.status) && !order.created_by && !order.po_number && !order.supplier_id
}

function row(order: Order): Markup {
  const { id, vendor, description, amount, status } = order
  // A status that `STEPS` doesn't know has no pill: it is shown as plain text, with spaces for its
  // underscores.
  const known = STEPS.get(status)
  return html`<tr data-id="${id}">
    <td class="ac-title"><b data-no-tr>${vendor}</b></td>
    <td class="ac-lead" data-no-tr>${description || '—'}</td>
    <td class="num">${money(amount)}</td>
    <td>${known ? html`<span class="pill ${known.pill}">${status}</span>` : status.replaceAll('_', ' ')}</td>
    <td><div class="acts"><button type="button" class="mini" data-do="open">Open</button>
      ${
        isOfProject(order) &&
        html`<button type="button" class="mini" data-do="next">${known!.label}</button>
          <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>`
      }</div></td>
  </tr>`
}

/** Vendors that are spelled alike add up. */
async function suggestVendors(): Promise<void> {
  const { business } = projects
  const [ordered, suppliers] = await Promise.all([
    supa.from('purchase_orders').select('name:vendor').eq('employer', business).not('vendor', 'is', null),
    supa.from('suppliers').select('name').eq('employer', business),
  ])
  // A read that failed counts as no names, so the other still gives its suggestions. Blank names
  // become an empty array, which `flatMap` drops.
  const names = [...(ordered.data ?? []), ...(suppliers.data ?? [])].flatMap(({ name }) => name?.trim() || [])
  // The names are trimmed by now, so the set joins those that differed only in outer spaces.
  // Different capitals still make two.
  draw($('jp-vendors'), html`${[...new Set(names)].sort().map((name) => html`<option value="${name}"></option>`)}`)
}
