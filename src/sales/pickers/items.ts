import { anywhereIn, likeLiterally, withName } from '../../business/name-match'
import { taxMode, taxName } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { isHalfTaxed } from '../../business/tax-name'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { currencySign } from '../../core/format'
import { html } from '../../core/html'
import { saveNew } from '../../core/save-new'
import { factsLine, suggest } from '../../core/suggestions'
import type { Database } from '../../core/tables'
import { attempt } from '../../shell/attempt'
import { itemFacts, TREATMENTS } from './item-facts'
import { businessOf, type Owner } from './search'

export type Item = Partial<Database['public']['Tables']['items']['Row']>

export interface ItemPickerOptions {
  owner?: Owner
  onSelect?: (item: Item) => void
  /** Hears of an item that the picker's dialog added, before `onSelect` does. */
  onCreated?: (item: Item) => void
  /** Offers to add a name that the catalogue lacks. */
  allowCreate?: boolean
  /** What the form charges for it already: the rate that the dialog proposes, so that adding the item keeps it. */
  rate?: () => string
  /** Names that come after the items, where nothing is charged yet: they have no price that would take the place of another. */
  usual?: (text: string) => string[]
}

const MOST_SHOWN = 8

/** Lets a text field find the items of the business's catalogue, or add one without leaving the form. */
export function mountItemPicker(input: HTMLInputElement | null | undefined, options: ItemPickerOptions = {}) {
  if (!input) return null
  const business = () => businessOf(options.owner)

  const choose = (item: Item) => {
    list?.close()
    input.value = item.name ?? ''
    attempt(() => options.onSelect?.(item))
  }
  const addNew = async (name = '') => {
    const item = await askForItem(business(), name, options.rate?.())
    if (!item) return
    attempt(() => options.onCreated?.(item))
    choose(item)
  }
  const list = suggest<Item>(input, {
    label: 'Items',
    pause: 130,
    searchOnEntry: true,
    async find(text) {
      const items = await findItems(business(), text)
      const names = (!options.rate?.() && options.usual?.(text)) || []
      return items && [...items, ...names.map((name) => ({ name }))]
    },
    option: (item) => html`<b data-no-tr>${item.name}</b>${factsLine(itemFacts(item, settingsOf(business())))}`,
    addLabel: (text, items) =>
      options.allowCreate && !items.some(({ id, name }) => id && name?.trim().toLowerCase() === text.toLowerCase())
        ? `＋ Add “${text}” to catalog`
        : null,
    choose,
    add: addNew,
  })
  return list && { close: list.close, addNew }
}

async function findItems(business: string, text: string): Promise<Item[] | null> {
  if (!text) return null
  if (!business) return []
  const { data, error } = await supa
    .from('items')
    .select('*')
    .eq('owner', business)
    .not('is_active', 'is', false)
    .or(anywhereIn(['name', 'description', 'sku', 'category'], text))
    .order('name')
    .limit(MOST_SHOWN)
  // Nobody is asked to add what the catalogue may have.
  return error ? null : data
}

/** Asks for a new item and saves it. A name that the catalogue already has means that item. */
async function askForItem(business: string, proposed: string, rate?: string): Promise<Item | null> {
  const id = uuid()
  let item: Item | null = null
  await openDialog({
    title: '＋ Add item to catalog',
    note: 'Saved to your master item list and added to this line — nothing else on the invoice changes.',
    okText: 'Save item',
    fields: [
      { name: 'name', label: 'Item / service name', value: proposed, required: true },
      { name: 'rate', label: `Default rate (${currencySign().trim()})`, type: 'number', value: rate },
      { name: 'category', label: 'Category (optional)' },
      { name: 'unit', label: 'Unit (optional, e.g. ea / hr)' },
      {
        name: 'tax',
        label: 'Tax treatment',
        type: 'select',
        value: 'both',
        options: Object.entries(TREATMENTS)
          .filter(([value]) => !isHalfTaxed(value, settingsOf(business)))
          .map(([value, { label }]) => ({ value, label: taxName(label, settingsOf(business)) })),
      },
    ],
    async save(entered) {
      const name = entered.name.trim()
      const named = supa.from('items').select('*').eq('owner', business).ilike('name', likeLiterally(name)).order('id')
      const { data, error: unread } = await named
      if (unread) throw new Error(unread.message)
      const sold = data.filter(({ is_active }) => is_active !== false)
      item = withName(sold, name) ?? withName(data, name)
      if (item) return
      const { gst, pst } = TREATMENTS[entered.tax as keyof typeof TREATMENTS]
      const made = {
        id,
        owner: business,
        name,
        rate: Number(entered.rate),
        category: entered.category.trim() || null,
        unit: entered.unit.trim() || null,
        tax_pct: 0,
        is_gst_eligible: gst,
        is_pst_eligible: pst,
        tax_mode: taxMode(gst, pst),
      }
      const { error, id: stored } = await saveNew('items', made)
      if (error) return `Couldn't save the item: ${explain(error.message)}`
      item = { ...made, id: stored }
    },
  })
  return item
}
