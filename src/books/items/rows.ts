import { isLow } from '../../business/materials/materials'
import { type Place, taxName } from '../../business/sales-tax'
import { invMoney } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'
import { marginOf } from './margin'
import { type Material, materialOf } from './materials'

export type WholeItem = Database['public']['Tables']['items']['Row']
/** What the list shows of an item. Packages are read whole when somebody opens them. */
export type Item = Omit<WholeItem, 'owner' | 'unit' | 'tax_mode' | 'bundle_items'>

const TYPES: Record<string, string> = {
  labor: 'Labor',
  material: 'Material',
  equipment: 'Equipment',
  package: 'Package',
}

export function itemRow(item: Item, place: Place): Markup {
  const { id, name, sku, category, description, rate } = item
  const isActive = item.is_active !== false
  const material = stockOf(item)
  const margin = marginOf(item.cost_price, rate)
  return html`<tr data-id="${id}"${!isActive && html` class="past"`}>
    <td><b data-no-tr>${name}</b><div class="marks">${typeOf(item) && html`<span class="pill plain">${typeOf(item)}</span>`}
      ${material && html`<span class="pill ${isLow(material) ? 'overdue' : 'paid'}" title="Warehouse stock on hand">${stockText(material)}</span>`}</div></td>
    <td class="id" data-no-tr>${sku || '—'}</td>
    <td data-no-tr>${category || '—'}</td>
    <td class="ac-off" data-no-tr>${description}</td>
    <td class="num"><button type="button" class="btn-pay price" data-do="price" title="Click to edit price">${invMoney(rate)}</button>
      ${margin && html`<small class="${margin.markup < 0 ? 'loss' : 'gain'}">${costText(item)}</small>`}</td>
    <td class="id">${taxLabel(item, place)}</td>
    <td><div class="acts">
      <button type="button" class="mini ${isActive && 'on'}" data-do="active" title="Click to ${isActive ? 'deactivate' : 'activate'}">${isActive ? 'Active' : 'Inactive'}</button>
      <button type="button" class="mini" data-do="edit"><i data-ic=edit></i>Edit</button>
      <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>
    </div></td>
  </tr>`
}

/** The same as a text, a cell a line. */
export function itemText(item: Item, place: Place): string {
  const { name, sku, category, description, rate, is_active } = item
  const material = stockOf(item)
  const state = is_active === false ? 'Inactive' : 'Active'
  const stock = material && stockText(material)
  const price = [invMoney(rate), marginOf(item.cost_price, rate) && costText(item)]
  return [name, typeOf(item), stock, sku, category, description, ...price, taxLabel(item, place), state].join('\n')
}

/** How an item is taxed. Older ones have a percentage of their own in place of the two taxes. */
export function taxLabel({ is_gst_eligible: gst, is_pst_eligible: pst, tax_pct }: Partial<Item>, place: Place): string {
  if (gst == null && pst == null) return Number(tax_pct) ? `${Number(tax_pct)}%` : '—'
  const label = gst ? (pst ? 'GST + PST' : 'GST only') : pst ? 'PST only' : 'Exempt'
  return taxName(label, place)
}

const typeOf = ({ item_type }: Item) => (Object.hasOwn(TYPES, item_type ?? '') ? TYPES[item_type!] : '')
const stockOf = ({ track_inventory, material_id }: Item) => (track_inventory ? materialOf(material_id) : undefined)
const stockText = (material: Material) => `${Number(material.qty_on_hand)} in stock${isLow(material) ? ' ⚠' : ''}`

function costText({ cost_price, rate }: Item): string {
  const { markup } = marginOf(cost_price, rate)!
  return `cost ${invMoney(cost_price)} · ${markup < 0 ? '' : '+'}${markup}%`
}
