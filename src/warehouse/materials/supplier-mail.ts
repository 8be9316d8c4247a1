import { money } from '../../core/format'
import type { Order, Supplier } from './order'
import { costOf } from './request'

/** The address that opens the device's mail program with an order to its supplier. */
export function mailTo(order: Order, { name, email, account_number }: Supplier): string {
  const { po_number, items, amount, expected_date } = order
  const lines = items.map((item) => {
    const cost = costOf(item)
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
  const [subject, text] = [`Purchase order ${po_number}`, body.join('\n')].map(encodeURIComponent)
  return `mailto:${encodeURIComponent(email!)}?subject=${subject}&body=${text}`
}
