/*
 * Lists what places are short of and offers a way to fill each gap: a transfer where another place
 * can give, otherwise an order from a supplier. read() joins the suggestions with units and
 * preferred suppliers, row() picks the button, and the button's data-do names the answer under
 * respond that carries it out. Rows are identified by their material.
 */
import { materials } from '../../business/materials/materials'
import { figure } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { $ } from '../../core/page'
import { toast } from '../../core/toast'
import { type View, view } from '../../core/view'
import { readSuppliers } from './goods'
import { orderAll, type Shortage, sendDraft } from './requisition'
import { followStock, readPlaces } from './shelves'
import { suggestionsFor } from './shortages'
import { prepareTransfer } from './transfer'

/** What some place is short of, and how it gets there. */
export const reorder: View<Shortage[]> = view<Shortage[]>({
  id: 'wh-reorder',
  unread: 'The reorder suggestions could not be loaded.',
  read,
  draw(shortages, element) {
    element.hidden = shortages.length === 0
    draw($('wh-short'), html`${shortages.map(row)}`)
  },
  blank(element) {
    element.hidden = false
  },
  respond: {
    transfer(id, shortages) {
      const { material, from, to, quantity } = named(id, shortages)
      // from is set here, because row() offers a transfer only for a shortage that has one.
      prepareTransfer(material, from!.id, to.id, quantity)
    },
    async order(id, shortages, button) {
      const fault = await sendDraft(reorder.business, [named(id, shortages)])
      if (fault) return toast(`Couldn't queue the order: ${fault}`)
      // Only this button changes; the suggestions are not read again. It stays disabled until its
      // row is drawn anew, which keeps a second click from queueing the same order.
      button.textContent = '✓ queued'
      button.setAttribute('disabled', '')
    },
    async bundle(): Promise<void> {
      // A supplier may have been changed or removed since the page was opened.
      await orderAll(reorder.business, await read(reorder.business))
    },
  },
})
followStock(reorder)

/**
 * Finds the first shortage of a material, so it relies on a material being suggested once. The id
 * comes from a drawn row, hence no check for a missing one.
 */
const named = (id: string, shortages: Shortage[]) => shortages.find(({ material }) => material === id)!

/**
 * Places and suppliers don't depend on each other and are read together. The materials have to
 * wait, as only the suggestions tell which are needed.
 */
async function read(business: string): Promise<Shortage[]> {
  const [places, suppliers] = await Promise.all([readPlaces('short'), readSuppliers(business)])
  const suggestions = suggestionsFor(places)
  const short = suggestions.map(({ material }) => material)
  const known = new Map(
    (await materials.byId(short, ['unit', 'preferred_supplier_id'])).map((material) => [material.id, material]),
  )
  return suggestions.map((suggestion) => {
    // A material that wasn't found gets null for both, and its row shows the quantity without a
    // unit.
    const { unit = null, preferred_supplier_id = null } = known.get(suggestion.material) ?? {}
    // Stays undefined if no supplier is preferred or the preferred one is no longer in the list.
    return { ...suggestion, unit, supplier: suppliers.find(({ id }) => id === preferred_supplier_id) }
  })
}

/**
 * A shortage of 5 with a giving place reads “Move 5 from” that place; without one it reads “Order
 * 5 from a supplier”.
 */
function row({ material, name, from, to, quantity, unit }: Shortage): Markup {
  const amount = html`<b>${figure(quantity)}${unit && ` ${unit}`}</b>`
  const [action, button, act] = from
    ? [
        html`<span class="pic">🔁 </span>Move ${amount} from <span data-no-tr>${from.name}</span>`,
        'Prep transfer →',
        'transfer',
      ]
    : [
        html`<span class="pic">🛒 </span><span data-meant="step">Order</span> ${amount} from a supplier`,
        'Queue PO →',
        'order',
      ]
  return html`<tr data-id="${material}"><td class="ac-title"><b data-no-tr>${name}</b></td>
    <td data-label="Short at" data-no-tr>${to.name}</td>
    <td class="ac-lead"><div>${action}</div></td>
    <td><div class="acts"><button type="button" class="mini" data-do="${act}">${button}</button></div></td></tr>`
}
