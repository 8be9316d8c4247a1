/*
 * Describes how the catalogue draws an item: its columns, their cells and the buttons in them.
 * Stock comes from the materials that were read beforehand and the margin from cost and price, and
 * either is left out where it isn't known. The place is asked for while drawing, so the names of
 * taxes follow the business that is shown.
 */
import { isLow } from '../../business/materials/materials'
import { type Place, taxName } from '../../business/tax-name'
import { figure, money } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Column } from '../../core/lists/drawing'
import type { Database } from '../../core/tables'
import { marginOf } from './margin'
import { materialOf } from './materials'

export type WholeItem = Database['public']['Tables']['items']['Row']
/** What the list shows of an item. Packages are read whole when somebody opens them. */
export type Item = Omit<WholeItem, 'owner' | 'unit' | 'tax_mode' | 'bundle_items'>

/**
 * Names for the types known here. An item of another type gets no pill beside its name.
 */
const TYPES: Record<string, string> = {
  labor: 'Labor',
  material: 'Material',
  equipment: 'Equipment',
  package: 'Package',
}

/** The columns of the catalogue, with the taxes of the place that the business is in. */
export const columnsIn = (place: () => Place): Column<Item>[] => [
  { head: 'Name', cell: nameCell, sort: 'by_name' },
  { head: 'SKU', cell: ({ sku }) => html`<span data-no-tr>${sku || '—'}</span>`, as: 'id', sort: 'sku' },
  { head: 'Category', cell: ({ category }) => html`<span data-no-tr>${category || '—'}</span>`, sort: 'category' },
  {
    head: 'Description',
    cell: ({ description }) => html`${description && html`<span data-no-tr>${description}</span>`}`,
    as: 'ac-off',
  },
  { head: 'Rate', cell: rateCell, as: 'num', sort: 'rate' },
  { head: 'Tax', text: (item) => taxLabel(item, place()), as: 'id' },
  { head: '', cell: actionsCell },
]

function nameCell(item: Item): Markup {
  // Undefined unless the item is tracked and its material has been read, and then the stock pill
  // is missing.
  const material = stockOf(item)
  return html`<b data-no-tr>${item.name}</b><div class="marks">${typeOf(item) && html`<span class="pill plain">${typeOf(item)}</span>`}
    ${material && html`<span class="pill ${isLow(material) ? 'unpaid' : 'paid'}" title="Warehouse stock on hand">${figure(material.qty_on_hand)} in stock${isLow(material) && html`<span class="pic"> ⚠</span>`}</span>`}</div>`
}

function rateCell(item: Item): Markup {
  // Null when cost or price is missing or not above zero; the cell then holds just the price
  // button.
  const margin = marginOf(item.cost_price, item.rate)
  return html`<button type="button" class="btn-pay price" data-do="price" title="Click to edit price">${money(item.rate)}</button>
    ${margin && html`<small class="${margin.markup < 0 ? 'loss' : 'gain'}">${costText(item)}</small>`}`
}

function actionsCell({ is_active }: Item): Markup {
  // The same reading as in the form: only an explicit false is inactive.
  const isActive = is_active !== false
  return html`<div class="acts">
    <button type="button" class="mini ${isActive && 'on'}" data-do="active" title="Click to ${isActive ? 'deactivate' : 'activate'}">${isActive ? 'Active' : 'Inactive'}</button>
    <button type="button" class="mini" data-do="edit"><i data-ic=edit></i>Edit</button>
    <button type="button" class="mini danger" data-do="delete" title="Delete" aria-label="Delete"><i data-ic=trash></i></button>
  </div>`
}

/** How an item is taxed. Older ones have a percentage of their own in place of the two taxes. */
function taxLabel({ is_gst_eligible: gst, is_pst_eligible: pst, tax_pct }: Partial<Item>, place: Place): string {
  // A percentage of 5 reads “5%”, while 0 or null gives a dash. One known tax is enough to go on
  // to the labels below, where the unknown one counts as not charged.
  if (gst == null && pst == null) return Number(tax_pct) ? `${Number(tax_pct)}%` : '—'
  const label = gst ? (pst ? 'GST + PST' : 'GST only') : pst ? 'PST only' : 'Exempt'
  return taxName(label, place)
}

/**
 * `hasOwn` keeps a type such as “constructor” from finding what every object inherits.
 */
const typeOf = ({ item_type }: Item) => (Object.hasOwn(TYPES, item_type ?? '') ? TYPES[item_type!] : '')
const stockOf = ({ track_inventory, material_id }: Item) => (track_inventory ? materialOf(material_id) : undefined)

function costText({ cost_price, rate }: Item): string {
  // Only `rateCell` calls this, and only after the same figures gave a margin, so it can't be null
  // here.
  const { markup } = marginOf(cost_price, rate)!
  // A negative number brings its own minus, so only the plus is added: cost 40 and price 50 read
  // “+25%”.
  return `cost ${money(cost_price)} · ${markup < 0 ? '' : '+'}${markup}%`
}
