import { taxMode } from '../../business/sales-tax'
import { grouped } from '../../core/lists/grouped'
import { amountIn } from '../../core/money'
import type { WholeItem } from './rows'

/** The columns of the catalogue's file, in their order, and what other programs call them. */
const COLUMNS = [
  ['name', 'Name', 'item', 'item name'],
  ['sku', 'SKU', 'code', 'item_code'],
  ['category', 'Category'],
  ['description', 'Description', 'desc'],
  ['item_type', 'Type', 'item_type'],
  ['unit', 'Unit', 'unit of measure', 'uom'],
  ['cost_price', 'Cost', 'cost_price', 'cost price'],
  ['rate', 'Price', 'rate', 'unit_price', 'selling price'],
  ['is_gst_eligible', 'GST', 'is_gst_eligible'],
  ['is_pst_eligible', 'PST', 'is_pst_eligible'],
  ['is_active', 'Active', 'is_active'],
] as const

type Column = (typeof COLUMNS)[number][0]
export type Fields = Partial<Pick<WholeItem, Column | 'tax_mode'>>

/** What an item has that is added from a file without these columns. */
const NEW: Fields = {
  sku: null,
  category: null,
  description: null,
  item_type: null,
  unit: null,
  cost_price: null,
  rate: 0,
  is_gst_eligible: true,
  is_pst_eligible: true,
  tax_mode: 'standard',
  is_active: true,
}

/** A line of the file that somebody has to look at. */
export interface Remark {
  line: number
  name: string
  text: string
}

/** A line of the file with a name on it. */
export interface Entry {
  line: number
  name: string
  /** Only what the file has a column for. */
  fields: Fields
  cells: Map<Column, string>
}

export interface Write {
  id: string
  isNew: boolean
  fields: Fields
  /** The lines of the file that say it: a name may come again further down. */
  lines: number[]
}

export function catalogueCells(items: WholeItem[]) {
  return [COLUMNS.map(([, head]) => head), ...items.map((item) => COLUMNS.map(([column]) => item[column]))]
}

/** Rows of cells, as spreadsheets write them. Empty lines are rows, too, so that lines can be counted. */
export function parseCsv(text: string): string[][] {
  const rows: string[][] = [[]]
  let cell = ''
  let quoted = false
  const endCell = () => {
    rows.at(-1)!.push(cell)
    cell = ''
  }
  const signs = text.replace(/\r\n?/g, '\n')
  const between = separatorIn(signs)
  for (let at = 0; at < signs.length; at++) {
    const sign = signs[at]!
    if (sign === '"' && quoted && signs[at + 1] === '"') {
      cell += '"'
      at++
    } else if (sign === '"') quoted = !quoted
    else if (quoted) cell += sign
    else if (sign === between) endCell()
    else if (sign === '\n') {
      endCell()
      rows.push([])
    } else cell += sign
  }
  if (cell || rows.at(-1)!.length > 0) endCell()
  else rows.pop()
  return rows
}

/** Where numbers have a decimal comma, spreadsheets put semicolons between the cells. The heads tell which file it is. */
export function separatorIn(text: string): string {
  const heads = text
    .replace(/"[^"]*"/g, '')
    .trimStart()
    .split(/[\r\n]/, 1)[0]!
  return heads.split(';').length > heads.split(',').length ? ';' : ','
}

/**
 * With semicolons between the cells "2,375" is more than two, as in German. Swiss files have them, too, and a decimal point, which a price with
 * one or two decimals tells: there "2.375" is no thousands.
 */
function languageOf(prices: string[], separator: string): string {
  return separator === ';' && !prices.some((price) => /\.\d\d?\D*$/.test(price)) ? 'de' : ''
}

/** What a file says of the catalogue, and which of its lines say nothing that could be taken. */
export function readEntries(
  rows: string[][],
  separator = ',',
): { entries: Entry[]; remarks: Remark[]; hasNames: boolean } {
  const heads = (rows[0] ?? []).map((head) => head.trim().toLowerCase())
  const places = COLUMNS.map(([column, ...names]) => {
    const known = names.map((name) => heads.indexOf(name.toLowerCase())).find((place) => place >= 0)
    return [column, known ?? -1] as const
  }).filter(([, place]) => place >= 0)
  const priced = places.filter(([column]) => READ[column] === amount)
  const prices = rows.slice(1).flatMap((row) => priced.map(([, place]) => row[place] ?? ''))
  const language = languageOf(prices, separator)
  const entries: Entry[] = []
  const remarks: Remark[] = []
  for (const [at, row] of rows.entries()) {
    if (at === 0 || row.every((cell) => !cell.trim())) continue
    const cells = new Map(places.map(([column, place]) => [column, unguarded(row[place] ?? '')]))
    const [line, name] = [at + 1, cells.get('name') ?? '']
    if (!name) {
      remarks.push({ line, name: '', text: 'Refused: it has no name.' })
      continue
    }
    const fields: Fields = Object.fromEntries(
      [...cells].map(([column, cell]) => [column, READ[column](cell, language)]),
    )
    for (const [column, what] of [
      ['rate', 'price'],
      ['cost_price', 'cost'],
    ] as const) {
      const cell = cells.get(column)
      if (!cell || fields[column] !== null) continue
      remarks.push({ line, name, text: `Its ${what} “${cell}” is no number and was left out.` })
      delete fields[column]
    }
    // An empty price says nothing either: what is sold for nothing has a 0.
    if (fields.rate === null) delete fields.rate
    if (cells.has('is_gst_eligible') || cells.has('is_pst_eligible')) {
      const { is_gst_eligible: gst = true, is_pst_eligible: pst = true } = fields
      Object.assign(fields, { is_gst_eligible: gst, is_pst_eligible: pst, tax_mode: taxMode(gst!, pst!) })
    }
    entries.push({ line, name, fields, cells })
  }
  return { entries, remarks, hasNames: places.some(([column]) => column === 'name') }
}

/**
 * What has to be written so that the catalogue says what the file says. Two of its `items` may have one name, and retired ones stay:
 * a line that says "Active: no" goes to the retired one and any other to the one that is sold, in the order of the export.
 */
export function planWrites(entries: Entry[], items: WholeItem[], newId: () => string): Write[] {
  const known = grouped(items, keyOf)
  const lines = grouped(entries, ({ name, fields: { is_active } }) => keyOf({ name, is_active }))
  const writes: Write[] = []
  for (const [key, same] of lines) {
    const { name, fields } = same[0]!
    const other = keyOf({ name, is_active: fields.is_active === false })
    const meant = known.get(key) ?? []
    const left = known.get(other)?.slice(lines.get(other)?.length) ?? []
    const places = 'is_active' in fields || !meant.length ? [...meant, ...left] : meant
    const own: Write[] = []
    for (const [at, entry] of same.entries()) {
      const item = places[at]
      const before = own.at(-1)
      if (before && !item) {
        Object.assign(before.fields, entry.fields)
        before.lines.push(entry.line)
      } else if (item) own.push({ id: item.id, isNew: false, fields: newsIn(entry, item), lines: [entry.line] })
      else own.push({ id: newId(), isNew: true, fields: { ...NEW, ...entry.fields }, lines: [entry.line] })
    }
    writes.push(...own)
  }
  return writes
}

const keyOf = ({ name, is_active }: { name: string; is_active?: boolean | null }) =>
  `${is_active !== false} ${name.trim().toLowerCase()}`

/** What a line says else than the export does: nobody has decided on what is empty in both. */
function newsIn({ fields, cells }: Entry, item: WholeItem): Fields {
  const isNew = (column: Column) => cells.has(column) && cells.get(column) !== unguarded(String(item[column] ?? ''))
  const isTaxed = isNew('is_gst_eligible') || isNew('is_pst_eligible')
  const isKept = (column: string) =>
    column === 'name' || (/gst|pst|tax/.test(column) ? isTaxed : isNew(column as Column))
  return Object.fromEntries(Object.entries(fields).filter(([column]) => isKept(column)))
}

const text = (cell: string) => cell || null
const yes = (cell: string) => !/^(false|no|0|n|off)$/i.test(cell)
const amount = (cell: string, language: string) => amountIn(cell, Infinity, language)

const READ: Record<Column, (cell: string, language: string) => unknown> = {
  name: text,
  sku: text,
  category: text,
  description: text,
  item_type: typeOf,
  unit: text,
  cost_price: amount,
  rate: amount,
  is_gst_eligible: yes,
  is_pst_eligible: yes,
  is_active: yes,
}

function typeOf(cell: string): string | null {
  if (!cell) return null
  if (/mat|prod/i.test(cell)) return 'material'
  if (/equip/i.test(cell)) return 'equipment'
  return /pack|bundle|kit/i.test(cell) ? 'package' : 'labor'
}

/** Exports put an apostrophe before what a spreadsheet would take for a formula. */
function unguarded(cell: string): string {
  return cell.trim().replace(/^'(?=[=@+-])/, '')
}
