/*
 * Ties the fields of the item form to the item that is stored. `fill` spreads an item over the
 * fields and `entered` gathers them into a record again, while `begin` sets up an empty form. The
 * functions below the form keep dependent parts in step: component rows with the type, the
 * warehouse fields with the tracking box, the margin line with price and cost. Whether the
 * business has stock is held in `hasStock`, which `offerChoices` sets once its reads are done.
 */
import { offerMaterials } from '../../business/materials/choices'
import { isLow } from '../../business/materials/materials'
import { taxMode, taxName } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { isHalfTaxed } from '../../business/tax-name'
import { put, textIn } from '../../core/controls'
import { money } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { RecordForm } from '../directory'
import { addComponent, enteredComponents, showComponents } from './components'
import { idOf } from './ids'
import { marginOf } from './margin'
import { keepsStock, materialOf, readMaterials } from './materials'
import type { WholeItem } from './rows'

/** The texts of an item, by the fields that hold them. */
const TEXTS = { name: 'name', sku: 'sku', category: 'category', desc: 'description' } as const

const text = (field: string) => textIn(idOf(field)).trim()
const input = (field: string) => $<HTMLInputElement>(idOf(field))!

/**
 * `business` is a function, so every handler asks for the business of that moment and not of the
 * time when the form was made.
 */
export function itemForm(business: () => string): RecordForm<'items'> {
  return {
    wire() {
      for (const field of ['rate', 'cost']) input(field).addEventListener('input', tellMargin)
      input('itemtype').addEventListener('change', () => followType(business))
      input('track').addEventListener('change', followTracking)
      input('material').addEventListener('change', tellStock)
      $(idOf('bundle-add'))!.addEventListener('click', () => addComponent(business).focus())
    },

    begin() {
      // Not awaited: the rest of the form is ready at once, and `offerChoices` calls
      // `followTracking` itself when the warehouse has answered.
      offerChoices(business())
      showComponents([], business)
      // Comes after `showComponents`, because it looks at the rows that are there to decide
      // whether an empty one is needed.
      followType(business)
      tellMargin()
    },

    fill(item) {
      for (const [field, column] of Object.entries(TEXTS)) put(idOf(field), item[column])
      for (const [field, figure] of [
        ['rate', item.rate],
        ['cost', item.cost_price],
        ['tax', item.tax_pct],
      ] as const) {
        // A missing figure leaves the field empty while 0 is shown as “0”, so an unknown cost
        // stays apart from a cost of nothing.
        put(idOf(field), figure == null ? '' : String(figure))
      }
      put(idOf('taxclass'), taxChoice(item))
      put(idOf('itemtype'), item.item_type || 'labor', item.item_type ?? '')
      // One that was typed freely once isn't among the choices.
      put(idOf('uom'), item.unit, item.unit ?? '')
      // Only an explicit false counts as inactive, so null ticks the box; tracking needs an
      // explicit true. Setting `checked` from code fires no change event, which is why the
      // followers are called below.
      input('active').checked = item.is_active !== false
      input('track').checked = item.track_inventory === true
      put(idOf('material'), item.material_id)
      showComponents(item.item_type === 'package' ? (item.bundle_items ?? []) : [], business)
      followType(business)
      followTracking()
      tellMargin()
    },

    entered() {
      // A text whose field isn't on the page is left out of the record altogether, rather than
      // handed on as null.
      const texts = Object.entries(TEXTS).filter(([field]) => $(idOf(field)))
      const choice = text('taxclass')
      // “both” gives true and true, “gst” true and false, “exempt” false twice.
      const [gst, pst] = [['both', 'gst'].includes(choice), ['both', 'pst'].includes(choice)]
      const isTracked = input('track').checked
      return {
        ...Object.fromEntries(texts.map(([field, column]) => [column, text(field) || null])),
        rate: Number(text('rate')) || 0,
        cost_price: text('cost') ? Number(text('cost')) : null,
        unit: text('uom') || null,
        item_type: text('itemtype') || null,
        tax_pct: Number(text('tax')) || 0,
        is_gst_eligible: gst,
        is_pst_eligible: pst,
        tax_mode: taxMode(gst, pst),
        bundle_items: text('itemtype') === 'package' ? enteredComponents() : null,
        is_active: input('active').checked,
        track_inventory: isTracked,
        material_id: (isTracked && text('material')) || null,
      }
    },
  }
}

/** Items from before the two taxes have neither, and are taxed with both once they are saved. */
function taxChoice({ is_gst_eligible: gst, is_pst_eligible: pst }: WholeItem): string {
  // With gst true and pst null this answers “gst”; with both false it answers “exempt”.
  if ((gst == null && pst == null) || (gst && pst)) return 'both'
  return gst ? 'gst' : pst ? 'pst' : 'exempt'
}

function followType(business: () => string): void {
  const isPackage = text('itemtype') === 'package'
  // Rows of components are only hidden when the type changes, so they are back if “package” is
  // chosen again. `entered` gives null for them under any other type.
  $(idOf('bundle-wrap'))!.hidden = !isPackage
  if (isPackage && !$(idOf('bundle-rows'))!.hasChildNodes()) addComponent(business)
}

/** Offers the taxes of a business and what lies in its warehouse now. What is chosen stays. */
export async function offerChoices(business: string): Promise<void> {
  for (const option of $<HTMLSelectElement>(idOf('taxclass'))!.options) {
    // The label is derived from the option's text, which stays as it is, so this can run again for
    // another business.
    option.label = taxName(option.text, settingsOf(business))
    option.hidden = isHalfTaxed(option.value, settingsOf(business))
  }
  if (!business) return
  const select = $<HTMLSelectElement>(idOf('material'))
  // Neither read can make this fail: `keepsStock` answers false when it can't read, and a failed
  // list of materials ends as a warning.
  const [isKept] = await Promise.all([
    keepsStock(business),
    offerMaterials(select, business, '— pick a material —', inStock).catch(console.warn),
  ])
  hasStock = isKept
  followTracking()
}

/**
 * A quantity of 12 gives “name (12 on hand)”; null and 0 give the bare name.
 */
function inStock({ name, qty_on_hand }: { name: string; qty_on_hand: number | null }): string {
  return Number(qty_on_hand) ? `${name} (${Number(qty_on_hand)} on hand)` : name
}

let hasStock = false

function followTracking(): void {
  const isTracked = input('track').checked
  // The box stays in sight for an item that is tracked already, even without stock, so that it can
  // be unticked.
  $(idOf('trackfield'))!.hidden = !hasStock && !isTracked
  $(idOf('matfield'))!.hidden = !isTracked
  if (!isTracked) put(idOf('material'), '')
  void tellStock()
}

async function tellStock(): Promise<void> {
  const line = $(idOf('onhand'))!
  const chosen = text('material')
  if (chosen && !materialOf(chosen)) await readMaterials([chosen])
  // Another material may have been chosen during the read. The call for that one draws the line,
  // so this one stops.
  if (chosen !== text('material')) return
  const material = materialOf(chosen)
  line.replaceChildren()
  if (!material) return
  // Null becomes 0 here, which leaves out the part about reordering or cost.
  const [level, cost] = [Number(material.reorder_level), Number(material.avg_cost)]
  line.classList.toggle('loss', isLow(material))
  draw(
    line,
    html`On hand: <b>${Number(material.qty_on_hand)}</b>${level !== 0 && ` · reorder at ${level}`}${cost > 0 && ` · avg cost ${money(cost)}`}`,
  )
}

function tellMargin(): void {
  const line = $(idOf('markup'))!
  // An empty or zero cost or price gives null, and the line stays empty. Cost 60 and price 50 give
  // markup -17%, margin -20% and a loss of 10.
  const known = marginOf(text('cost'), text('rate'))
  line.replaceChildren()
  if (!known) return
  const { markup, margin, profit } = known
  line.classList.toggle('loss', profit < 0)
  line.classList.toggle('gain', profit >= 0)
  draw(line, html`Markup <b>${markup}%</b> · margin ${margin}% · profit ${money(profit)}`)
}
