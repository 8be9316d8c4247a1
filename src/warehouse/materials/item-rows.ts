import { money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { formLines, type Lines, typedIn } from '../lines'
import { itemIn, type OrderItem, totalOf, type Way } from './request'

interface Options {
  /** Where the goods of a line go as long as nobody has said so. */
  usual: Way
  /** Without a job there is only the shelf. */
  hasJob: () => boolean
  total: HTMLElement
  /** What helps to price a line that has no cost. */
  hint?: (item: OrderItem) => Markup | ''
}

export interface ItemRows extends Lines<OrderItem> {
  /** The rows that have a name, and what they say. */
  named(): HTMLElement[]
  read(): OrderItem[]
  /** Brings amounts and ways up to date. */
  settle(): void
}

/** The lines of an order as the office types them. */
export function itemRows(body: HTMLElement, options: Options): ItemRows {
  const itemOf = (row: HTMLElement): OrderItem => {
    const typed = typedIn(row)
    return { ...itemIn(typed), fulfilment: typed.fulfilment as Way }
  }
  const settle = () => {
    let total = 0
    for (const row of lines.rows()) {
      const way = row.querySelector('select')!
      way.querySelector<HTMLOptionElement>('[value=direct]')!.disabled = !options.hasJob()
      if (!options.hasJob()) way.value = 'stock'
      const amount = totalOf([itemOf(row)])
      row.querySelector('.ib-amt')!.textContent = money(amount)
      total += amount
    }
    options.total.textContent = money(total)
  }
  const lines = formLines<OrderItem>(body, (item) => itemRow(item, options), settle)
  const named = () => lines.rows().filter((row) => itemOf(row).name)
  return { ...lines, named, read: () => named().map(itemOf), settle }
}

function itemRow(item: OrderItem | undefined, { usual, hint }: Options): Markup {
  const { name, qty, unit, cost, unit_cost, fulfilment } = item ?? {}
  const isDirect = (fulfilment ?? usual) === 'direct'
  return html`<tr>
    <td><input name="name" placeholder="Item / material" aria-label="Item" autocomplete="off" value="${name}"></td>
    <td class="q" data-label="Qty"><input name="qty" min="0" inputmode="decimal" aria-label="Quantity" value="${qty}"></td>
    <td class="q" data-label="Unit"><input name="unit" placeholder="ea" aria-label="Unit" autocomplete="off" value="${unit}"></td>
    <td class="r" data-label="Unit cost"><input name="cost" min="0" inputmode="decimal" placeholder="0.00" aria-label="Unit cost" value="${cost ?? unit_cost}">
      ${item?.name && !(cost ?? unit_cost) && hint?.(item)}</td>
    <td class="m" data-label="Goes"><select name="fulfilment" aria-label="Goes"><option value="stock">Into stock</option><option value="direct"${isDirect && html` selected`}>Direct to job</option></select></td>
    <td class="ib-amt" data-label="Amount"></td>
    <td class="d"><button type="button" class="mini" data-remove title="Delete" aria-label="Delete"><i data-ic=close></i></button></td></tr>`
}
