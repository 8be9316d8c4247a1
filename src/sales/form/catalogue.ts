import { type DocumentLine, registerItems } from '../../business/catalogue'
import { languageOf } from '../../business/messages'
import { settingsOf } from '../../business/settings'
import { supa } from '../../core/client'
import { cents } from '../../core/money'
import { WF } from '../../core/namespace'
import { pageAll, portions } from '../../core/reading'
import type { Item } from '../pickers/items'
import type { DraftLine } from './line'

export type KnownItem = Pick<
  Item,
  'id' | 'name' | 'description' | 'rate' | 'cost_price' | 'is_gst_eligible' | 'is_pst_eligible'
>

/** What each business sells, by id and by name in small letters. Missing while it can't be told. */
const catalogues = new Map<string, Map<string, KnownItem>>()
const readings = new Map<string, Promise<void>>()
/** What was picked, came along with a package or joined the catalogue on this page. It stays known when that is read again. */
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
    const byId = sold.map((item): [string, KnownItem] => [item.id, item])
    // Of several with one name the first is meant. The database answers alike (`wf.item_of`).
    const byName = sold.toReversed().map((item): [string, KnownItem] => [keyOf(item.name), item])
    catalogues.set(business, new Map([...(learned.get(business) ?? []), ...byName, ...byId]))
  } catch {
    // Lines are typed by hand then.
  }
}

/** Reads again what these cost by now: a form may have been open since this morning. */
export async function renewItems(business: string, ids: string[]): Promise<void> {
  const read = (some: string[]) => supa.from('items').select('*').eq('owner', business).in('id', some).throwOnError()
  const answers = await Promise.all(portions([...new Set(ids)]).map(read))
  for (const item of answers.flatMap(({ data }) => data)) catalogues.get(business)?.set(item.id, item)
}

/** Whether the catalogue or the industry's usual lines have the name, so that saving adds nothing to the catalogue. */
export function isKnown(business: string, name: string): boolean {
  const key = keyOf(name)
  return !key || isListed(business, name) !== false || usualLines(business).some((line) => keyOf(line) === key)
}

/** Those of the industry's usual lines that hold a text, without what the catalogue has. */
export function usualWith(business: string, text: string): string[] {
  return usualLines(business).filter((line) => keyOf(line).includes(keyOf(text)) && isListed(business, line) === false)
}

/** Whether the catalogue itself has it. Undefined while nobody can tell. */
export function isListed(business: string, name: string): boolean | undefined {
  return catalogues.get(business)?.has(keyOf(name))
}

/** The item of an id or a name. */
export function knownItem(business: string, called: string): KnownItem | undefined {
  const items = catalogues.get(business)
  const item = items?.get(keyOf(called))
  return items?.get(item?.id ?? '') ?? item
}

/** Notes an item as it is now. Its name goes on to mean what it meant before. */
export function learnItem(business: string, item: KnownItem): void {
  if (!item.name) return
  if (!learned.has(business)) learned.set(business, new Map())
  for (const known of [learned, catalogues]) {
    const items = known.get(business)
    if (item.id) items?.set(item.id, item)
    if (!items?.has(keyOf(item.name))) items?.set(keyOf(item.name), item)
  }
}

/** How each business says what is usual in its industry: in the language in which it was set up. Missing while that can't be told. */
const wordings = new Map<string, (line: string) => string>()

export async function readWording(business: string): Promise<void> {
  if (!business || wordings.has(business)) return
  const language = await languageOf('', business)
  if (language === 'en') return void wordings.set(business, (line) => line)
  const { loadPhrases, ownTranslation } = await import('../../shell/i18n/own')
  await import('../../shell/i18n/answer-phrases')
  await loadPhrases(language)
  wordings.set(business, (line) => ownTranslation(line, language) ?? line)
}

/** Adds to the catalogue what a saved document sells for the first time. */
export async function teachCatalogue(business: string, lines: DocumentLine[]): Promise<void> {
  await registerItems(business, lines)
  // What is new there has an id only now.
  if (lines.some(({ desc }) => desc && !knownItem(business, desc)?.id)) await readCatalogue(business)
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

/** `item` names the one whose price it has. */
type Line = DraftLine & { cost: string; item?: string }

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
    item: item.id,
  }
  return [whole, ...components.map((component) => ({ ...component, rate: '0' }))]
}

function usualLines(business: string): string[] {
  const { _packInvoiceItems: lines } = WF
  const wording = wordings.get(business)
  return (wording && lines?.(settingsOf(business).industry_pack)?.map(wording)) ?? []
}

function keyOf(name: string | null | undefined): string {
  return String(name ?? '')
    .trim()
    .toLowerCase()
}
