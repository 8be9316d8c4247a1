import { supa } from '../../../core/client'
import { WF } from '../../../core/namespace'
import { pageAll } from '../../../core/reading'
import type { Item } from '../../pickers/items'
import type { DraftLine } from './draft'

export type KnownItem = Pick<Item, 'name' | 'rate' | 'cost_price' | 'is_gst_eligible' | 'is_pst_eligible'>

/** What the business sells, by name in small letters. Missing while it can't be told. */
let items: Map<string, KnownItem> | null = null
let asked = ''
let reading = Promise.resolve()

/** Reads the catalogue of a business. When it can't be read, no name counts as new. */
export function readCatalogue(business: string): Promise<void> {
  reading = read(business)
  return reading
}

/** Resolved once it is known what can be known: somebody may save before. */
export const catalogueRead = () => reading

async function read(business: string): Promise<void> {
  asked = business
  items = null
  if (!business) return
  try {
    const rows = await pageAll((from, to) =>
      // All columns: a database from before the taxes of items answers, too.
      supa.from('items').select('*').eq('owner', business).order('id').range(from, to),
    )
    if (asked !== business) return
    items = new Map(rows.filter((item) => item.is_active !== false).map((item) => [keyOf(item.name), item]))
  } catch {
    // Lines are typed by hand then.
  }
}

/** Whether the catalogue or the industry's usual lines have the name, so that saving adds nothing to the catalogue. */
export function isKnown(name: string): boolean {
  const key = keyOf(name)
  return !key || !items || items.has(key) || usualLines().some((line) => keyOf(line) === key)
}

export function knownItem(name: string): KnownItem | undefined {
  return items?.get(keyOf(name))
}

export function learnItem(item: KnownItem): void {
  if (item.name) items?.set(keyOf(item.name), item)
}

interface Component {
  name?: string
  desc?: string
  qty?: number
  rate?: number
  gst?: boolean
  pst?: boolean
  cost?: number
}

/** The lines that a package stands for; none for any other item. */
export function componentsOf({ item_type, bundle_items }: Item): (DraftLine & { cost: string })[] {
  if (item_type !== 'package' || !Array.isArray(bundle_items)) return []
  return bundle_items.map(({ name, desc, qty, rate, gst, pst, cost }: Component) => ({
    desc: name ?? '',
    description: desc ?? '',
    qty: String(qty ?? 1),
    rate: String(rate ?? 0),
    gst: Boolean(gst),
    pst: Boolean(pst),
    cost: String(cost ?? ''),
  }))
}

function usualLines(): string[] {
  const { _packInvoiceItems: lines } = WF
  return lines?.() ?? []
}

function keyOf(name: string | null | undefined): string {
  return String(name ?? '')
    .trim()
    .toLowerCase()
}
