/*
 * Prints orders of material: one paper for the office's own records, one for the supplier who
 * delivers. Both load the letterhead, list facts about the order and share the item table, which
 * works out line amounts and the total and takes the money format from its caller. The supplier's
 * paper is written inside a function, so that its dates and amounts follow the language for
 * outside readers.
 */
import { figure, invMoney, money } from '../core/format'
import { html, type Markup, ownWord } from '../core/html'
import { letterhead } from './letterhead'
import { printDocument, printForOthers } from './record'
import {
  byAndWhen,
  dated,
  factTable,
  pictures,
  recordHead,
  recordTable,
  type SeenOf,
  signatureLines,
  stateText,
} from './record-parts'

type Order = SeenOf<'purchase_orders'>

/**
 * The price of one unit may stand under either cost or unit_cost, and numbers may arrive as text;
 * itemsOf settles both.
 */
interface Item {
  name?: string
  qty?: number | string
  unit?: string
  cost?: number | string
  unit_cost?: number | string
}

/** Prints what the crew or the office ordered for a project, who asked for it and who saw to it. */
export async function printMaterialOrder(
  order: Order,
  business: string,
  project?: string | null,
  raisedBy?: string | null,
): Promise<void> {
  const { name, header } = await letterhead(business)
  const { vendor, decided_by_name, receipt_path } = order
  // Only a picture embedded in the record can be shown. A stored path such as 'slips/7.jpg' gives
  // false, and the delivery slip is left out.
  const slip = /^data:image\//i.test(receipt_path ?? '') && receipt_path
  // Rows without a value vanish, so "Posted to job costing" reads Yes once an expense is linked
  // and is otherwise absent.
  const facts = factTable([
    ['Project', project || '—'],
    ['Vendor', html`<b data-no-tr>${vendor || '—'}</b>`],
    ['Status', stateText(order.status)],
    ['Raised by', byAndWhen(raisedBy || ownWord('field'), order.created_at)],
    ['Actioned by', decided_by_name && byAndWhen(decided_by_name, order.decided_at)],
    ['Received', dated(order.received_at)],
    ['Posted to job costing', order.expense_id && ownWord('Yes')],
  ])
  printDocument(
    `${name} — Material order`,
    html`${recordHead(header, 'Material order / Purchase order')}${facts}${itemsOf(order, invMoney)}
      ${slip && pictures('Delivery slip', [[slip, '']])}${signatureLines('Approved by', ownWord('Received by'))}`,
  )
}

/** Prints what a supplier gets to deliver by. */
export async function printPurchaseOrder(
  order: Order,
  business: string,
  project?: string | null,
  supplier?: SeenOf<'suppliers'> | null,
): Promise<void> {
  const { name, header } = await letterhead(business)
  const { po_number: number, vendor, notes } = order
  const account = supplier?.account_number && `Acct ${supplier.account_number}`
  // Missing contacts are dropped first, as each entry left brings its own line break.
  const reached = [supplier?.email, supplier?.phone, account].filter(Boolean)
  const facts = () =>
    factTable([
      ['PO number', html`<b data-no-tr>${number || '—'}</b>`],
      ['Status', stateText(order.status)],
      ['Ordered', dated(order.ordered_at)],
      ['Expected', dated(order.expected_date) || '—'],
      ['Job / project', project || '—'],
      ['Notes', notes],
    ])
  // In a title of three parts only the kind, 'PO', is reworded and translated; the number, or the
  // vendor in its place, stays as written.
  await printForOthers(
    [name, 'PO', number || vendor],
    () => html`${recordHead(header, ['Purchase order', number].filter(Boolean).join(' · '))}
      <div class="sides">
        <div><h3>Supplier</h3><b data-no-tr>${supplier?.name || vendor || '—'}</b>${reached.map((line) => html`<br>${line}`)}</div>
        <div><h3>Deliver to</h3><b data-no-tr>${name}</b></div>
      </div>${facts()}${itemsOf(order, money)}${signatureLines('Approved by', ownWord('Received by'))}`,
  )
}

function itemsOf(order: Order, written: (amount: number) => string): Markup {
  const items: Item[] = Array.isArray(order.items) ? order.items : []
  const priced = items.map(({ name, qty, unit, cost, unit_cost }) => {
    // A cost of 0 still wins over unit_cost, since ?? passes over only null and undefined. What
    // isn't a number counts as 0, so one bad entry can't turn the sum into NaN. Two at 1250 make a
    // line of 2500.
    const each = Number(cost ?? unit_cost) || 0
    const quantity = [figure(qty), unit].filter((part) => part != null && part !== '').join(' ')
    return { name, quantity, each, line: each * (Number(qty) || 0) }
  })
  // A stored amount, even 0, goes before the sum of the lines: an amount of 120 without items
  // prints "No items" above a total of 120.
  const total = order.amount ?? priced.reduce((sum, { line }) => sum + line, 0)
  // Zero becomes false, which leaves the cell blank; the total is written even when it is zero.
  const shown = (amount: number) => amount !== 0 && written(amount)
  const table = recordTable({
    heads: ['Item', '#Qty', '#Unit cost', '#Line'],
    rows: priced.map(({ name, quantity, each, line }) => [name, quantity, shown(each), shown(line)]),
    none: 'No items',
    total: written(Number(total)),
  })
  return html`<h2>Items</h2>${table}`
}
