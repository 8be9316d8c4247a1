/*
 * Writes an order as an English letter and packs it into a `mailto:` address, leaving out what the
 * order or the supplier doesn't have.
 */
import { money, writeFor } from '../../core/format'
import type { Order, Supplier } from './order'
import { costOf } from './request'

/** The address that opens the device's mail program with an order to its supplier. */
export function mailTo(order: Order, supplier: Supplier): string {
  // Encoded piece by piece, since a `&` or a line break in a name or in the text would otherwise
  // cut the address short.
  const [subject, text] = writeFor('en', () => letter(order, supplier)).map(encodeURIComponent)
  return `mailto:${encodeURIComponent(supplier.email!)}?subject=${subject}&body=${text}`
}

function letter(order: Order, { name, account_number }: Supplier): [subject: string, text: string] {
  const { po_number, items, amount, expected_date } = order
  const lines = items.map((item) => {
    const cost = costOf(item)
    // 6 and `ea` give “ ×6 ea”; an item without a quantity is listed by its name, and by its cost
    // if that is known.
    const quantity = item.qty ? ` ×${[item.qty, item.unit].filter(Boolean).join(' ')}` : ''
    return `${item.name}${quantity}${cost ? ` @ ${money(cost)}` : ''}`
  })
  const body = [
    `Hi ${name},`,
    '',
    `Please supply the following against PO ${po_number}:`,
    '',
    ...lines,
    '',
    `Total: ${money(amount ?? 0)}`,
    ...(expected_date ? [`Needed by: ${expected_date}`] : []),
    ...(account_number ? [`Account #: ${account_number}`] : []),
    '',
    'Thanks.',
  ]
  return [`Purchase order ${po_number}`, body.join('\n')]
}
