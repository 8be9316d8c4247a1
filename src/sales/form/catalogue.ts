import { supa } from '../../core/client'
import { cents } from '../../core/money'
import { WF } from '../../core/namespace'
import { pageAll, portions } from '../../core/reading'
import type { Item } from '../pickers/items'
import type { DraftLine } from './line'

export type KnownItem = Pick<
  Item,
  'name' | 'description' | 'rate' | 'cost_price' | 'is_gst_eligible' | 'is_pst_eligible'
>

/** Names for which the address of a request has room. */
const AT_ONCE = 20

/** What each business sells, by name in small letters. Missing while it can't be told. */
const catalogues = new Map<string, Map<string, KnownItem>>()
const readings = new Map<string, Promise<void>>()
/** What came along with a package, or joined the catalogue on this page. It stays known when the catalogue is read again. */
const learned = new Map<string, Map<string, KnownItem>>()

/** Reads the catalogue of a business. While it can't be read, no name counts as new. */
export function readCatalogue(business: string): Promise<void> {
  const reading = read(business)
  readings.set(business, reading)
  return reading
}

/** Resolved once it is known what can be known: somebody may save before. */
export const catalogueRead = (business: string) => readings.get(business)

async function read(business: string): Promise<void> {
  if (!business) return
  try {
    const rows = await pageAll((from, to) =>
      // All columns: a database from before the taxes of items answers, too.
      supa.from('items').select('*').eq('owner', business).order('id').range(from, to),
    )
    const sold = rows.filter((item) => item.is_active !== false)
    const listed = sold.map((item): [string, KnownItem] => [keyOf(item.name), item])
    catalogues.set(business, new Map([...(learned.get(business) ?? []), ...listed]))
  } catch {
    // Lines are typed by hand then.
  }
}

/** Reads again what these cost by now: a form may have been open since this morning. */
export async function renewItems(business: string, names: string[]): Promise<void> {
  const known = new Set(names.flatMap((name) => knownItem(business, name)?.name ?? []))
  const meant = (name: string) => `name.eq."${name.replace(/["\\]/g, '\\$&')}"`
  const read = (some: string[]) =>
    supa.from('items').select('*').eq('owner', business).or(some.map(meant).join()).throwOnError()
  const answers = await Promise.all(portions([...known], AT_ONCE).map(read))
  for (const item of answers.flatMap(({ data }) => data)) catalogues.get(business)?.set(keyOf(item.name), item)
}

/** Whether the catalogue or the industry's usual lines have the name, so that saving adds nothing to the catalogue. */
export function isKnown(business: string, name: string): boolean {
  const key = keyOf(name)
  return !key || isListed(business, name) !== false || usualLines().some((line) => keyOf(line) === key)
}

/** Whether the catalogue itself has it. Undefined while nobody can tell. */
export function isListed(business: string, name: string): boolean | undefined {
  return catalogues.get(business)?.has(keyOf(name))
}

export function knownItem(business: string, name: string): KnownItem | undefined {
  return catalogues.get(business)?.get(keyOf(name))
}

export function learnItem(business: string, item: KnownItem): void {
  if (!item.name) return
  if (!learned.has(business)) learned.set(business, new Map())
  for (const known of [learned, catalogues]) known.get(business)?.set(keyOf(item.name), item)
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

type Line = DraftLine & { cost: string }

/** What a package holds; nothing for any other item. */
export function componentsOf({ item_type, bundle_items }: Item): Line[] {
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

/** The lines that a package stands for. One with a price of its own is charged at that, and what it holds is included. */
export function packageLines(item: Item, components: Line[]): Line[] {
  const price = Number(item.rate) || 0
  const sum = components.reduce((total, { qty, rate }) => total + Number(qty) * Number(rate), 0)
  if (!price || cents(sum) === cents(price)) return components
  const whole = {
    desc: item.name ?? '',
    description: item.description ?? '',
    qty: '1',
    rate: String(price),
    gst: item.is_gst_eligible ?? true,
    pst: item.is_pst_eligible ?? true,
    cost: '',
  }
  return [whole, ...components.map((component) => ({ ...component, rate: '0' }))]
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
