/*
 * Sets up the catalogue of items: a list with an edit form, quick changes of price and
 * availability, and exchange by CSV. The shared catalogue manager gets the reading, the columns,
 * the form and the answers to buttons from here, and the buttons find their answers by the name in
 * `data-do`. Two ways of opening it, for a business and for the operator, are published at the
 * end.
 */
import { logAudit } from '../../business/audit'
import { settingsOf } from '../../business/settings'
import { busy } from '../../core/busy'
import { money } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { html } from '../../core/html'
import { stored } from '../../core/lists/portions'
import type { Table } from '../../core/lists/table'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { writeResilient } from '../../core/tolerant-write'
import { catalogManager, openChosen } from '../directory'
import { exportItems, importItems } from './exchange'
import { itemForm, offerChoices } from './form'
import { idOf, prefix } from './ids'
import { readMaterials } from './materials'
import { askPrice } from './price'
import { columnsIn, type Item } from './rows'

declare module '../../core/namespace' {
  interface Namespace {
    initClientItems?: typeof initClientItems
    initAdminItems?: typeof initAdminItems
  }
}

/**
 * `items` is declared further down and is itself built with `form`, so it may only be read when
 * this is called.
 */
const business = (): string => items.business
const form = itemForm(business)

const listed = stored<Item>('list_items')

const items: Table<Item> = catalogManager<'items', Item>({
  table: 'items',
  noun: 'item',
  prefix,
  async source(owner, asked) {
    const portion = await listed(owner, asked)
    // The columns look materials up without waiting, so these must be read before the rows are
    // handed over.
    await readMaterials(portion.rows.map(({ material_id }) => material_id))
    return portion
  },
  columns: columnsIn(() => settingsOf(business())),
  changed: offerChoices,
  // Theirs can be changed and read in again.
  exported: false,
  rowAs: ({ is_active }) => is_active === false && 'past',
  form: {
    ...form,
    wire() {
      // This `wire` replaces the one spread in above, so the form's own has to be called here.
      form.wire()
      offerExchange()
    },
  },
  respond: {
    async active(id, { rows }) {
      const { name, is_active } = rows.find((item) => item.id === id)!
      // Null counts as active, as in the list, so the first click on such an item deactivates it.
      const next = is_active === false
      if (await quickPatch(id, { is_active: next })) logAudit('item', next ? 'activated' : 'deactivated', id, name)
      return true
    },
    async price(id, { rows }, button) {
      const { name, rate } = rows.find((item) => item.id === id)!
      const price = await askPrice(button, Number(rate) || 0)
      // Null means that the price was left or typed unchanged: nothing is written or logged.
      if (price === null) return false
      if (await quickPatch(id, { rate: price }))
        logAudit('item', 'price changed', id, () => `${name} → ${money(price)}`)
      return true
    },
    export: () => exportItems(business()),
    import: (_id, _all, control) => takeFile(control as HTMLInputElement),
  },
})

const initClientItems = ({ id }: { id: string }) => items.open(id)
/** The same for the operator, who chooses among all businesses: `accounts` offers them as options. */
const initAdminItems = (accounts: string) => openChosen(items, 'ait-client', accounts)

/** Changes one field of an item in the list. */
async function quickPatch(id: string, patch: Partial<Item>): Promise<boolean> {
  const { error, ...written } = await writeResilient('items', patch, { id, attempts: 8 })
  if (error) throw new Error(error.message)
  // Without an id in what came back, `hasChanged` gets an empty list. Callers log to the audit
  // only when this answers true.
  return hasChanged({ data: 'id' in written && written.id ? [{ id: written.id }] : [] })
}

function offerExchange(): void {
  const buttons = html`<div class="acts end">
    <button type="button" class="mini" data-do="export" title="Download the catalog as CSV"><i data-ic=download></i><span class="pic">⬇ </span>Export CSV</button>
    <label class="mini" title="Bulk import / update from a CSV"><i data-ic=upload></i><span class="pic">⬆ </span>Import CSV<input type="file" class="sr" accept=".csv,text/csv" data-do="import"></label>
  </div>`
  // The buttons go in front of the button for adding, so the search bar must have been drawn by
  // now.
  $(idOf('list-searchbar'))!.querySelector('.cat-add')!.insertAdjacentHTML('beforebegin', buttons.text)
}

async function takeFile(input: HTMLInputElement): Promise<void> {
  const file = input.files?.[0]
  // No file is there when the choice was cancelled.
  if (!file) return
  const isWritten = await busy(input.closest('label'), () => importItems(business(), file))
  // The same file can be chosen again.
  input.value = ''
  // The list is read again only if the import reports that it wrote something.
  if (isWritten) await items.load()
}

publish({ initClientItems, initAdminItems })
