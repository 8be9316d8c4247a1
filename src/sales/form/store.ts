import { settingsOf } from '../../business/settings'
import { changesTo, isSame, mergedList } from '../../core/changes'
import { supa } from '../../core/client'
import { whyUnsaved } from '../../core/failure'
import { WF } from '../../core/namespace'
import type { Row } from '../../core/sync/queue'
import { toast } from '../../core/toast'
import { writeResilient } from '../../core/tolerant-write'
import { textIn } from '../fields'

type Table = 'invoices' | 'estimates'

const NAMES: Record<Table, string> = { invoices: 'invoice', estimates: 'estimate' }

/** Lines and what follows from them. They are written together, or a total would belong to other lines. */
const SUMS = [
  'options',
  'line_items',
  'sub_total',
  'discount_pct',
  'discount_amount',
  'gst_pct',
  'gst_amount',
  'tax_name',
  'tax_2_pct',
  'tax_2_amount',
  'tax_2_name',
  'tax_total',
  'shipping',
  'adjustment',
  'amount',
]
/** Whoever answered or billed an estimate did so by its sums. */
const WATCHED = [...SUMS, 'chosen_option', 'working_option', 'responded_at', 'converted_invoice']

/**
 * What the form says else than the document that it was opened with: somebody may have changed the rest meanwhile. It throws
 * when they changed the sums, too, or the document is gone. `lists` says how many entries there is room for in those that keep
 * both people's.
 */
export async function changesSince(
  table: Table,
  stored: Row & { id: string },
  row: Row,
  lists: Record<string, number>,
): Promise<Row> {
  const { data, error } = await supa.from(table).select('*').eq('id', stored.id).maybeSingle()
  if (error) throw error
  const now: Row | null = data
  if (!now) throw new Error(goneFrom(table))
  const changes = changesTo<Row>(stored, row)
  for (const [column, most] of Object.entries(lists)) {
    if (!(column in changes)) continue
    const held: unknown[] = now[column] ?? []
    const hasRoom = (entry: unknown, at: number) => at < most || held.some((one) => isSame(one, entry))
    changes[column] = mergedList(held, stored[column] ?? [], row[column]).filter(hasRoom)
  }
  const hasSums = SUMS.some((column) => column in changes)
  // An answer that came meanwhile would go with the name.
  if (!hasSums && !(table === 'estimates' && 'customer_name' in changes)) return changes
  // What the form says was stored by an earlier try whose answer got lost.
  const isTheirs = (column: string) => !isSame(now[column], stored[column]) && !isSame(now[column], row[column])
  if (WATCHED.some(isTheirs)) throw new Error(MEANWHILE[table])
  return !hasSums
    ? changes
    : { ...changes, ...Object.fromEntries(SUMS.filter((column) => column in row).map((sum) => [sum, row[sum]])) }
}

const MEANWHILE: Record<Table, string> = {
  invoices:
    'Nothing was saved: somebody else has changed the amounts of this invoice meanwhile. Open it again from the list and make your change there.',
  estimates:
    'Nothing was saved: this estimate has been changed, billed or answered meanwhile. Open it again from the list and make your change there.',
}

/** Writes what a form says over a stored document. What else is known of it is none of the form's business. */
export async function changeDocument(table: Table, id: string, row: Row): Promise<string> {
  if (Object.keys(row).length === 0) return id
  const answer = await writeResilient(table, row, { id, attempts: 12 })
  if (answer.error) throw answer.error
  if (answer.id) return answer.id
  throw new Error(goneFrom(table))
}

const goneFrom = (table: Table) => `Nothing was saved: this ${NAMES[table]} has been deleted, or you may not change it.`

/** Whether a try to save it whose answer got lost has arrived. */
export async function isStored(table: Table, id: string): Promise<boolean> {
  const { data, error } = await supa.from(table).select('id').eq('id', id).maybeSingle()
  if (error) throw error
  return Boolean(data)
}

/** The next document shows the number that the backend will give it, as far as can be told. */
export async function readCounter(business: string, counter: 'next_invoice_no' | 'next_estimate_no'): Promise<void> {
  const counters = supa.from('client_settings').select('next_invoice_no, next_estimate_no')
  const { data } = await counters.eq('client_id', business).maybeSingle()
  if (data?.[counter]) settingsOf(business)[counter] = data[counter]
}

/** On a slow connection somebody may want to go on to the next document, and lose one of the two. */
export function isSaving(table: Table, saving: boolean): boolean {
  if (saving) toast(`The last ${NAMES[table]} is still being saved. One moment, then go on with the next.`)
  return saving
}

/** Why a document wasn't saved. */
export const reasonFor = (table: Table, error: Error) => whyUnsaved(NAMES[table], error, 'Save')

interface Classified {
  trade_service_id: string | null
  trade_key: string | null
}

/** The kind of work that was chosen; `before` is what the stored document says. */
export function kindOfWork(picker: string, before: Classified | null) {
  const id = textIn(picker) || null
  const { workType } = WF as { workType?: { byId(id: string): { trade_key: string } | undefined } }
  const known = id && id === before?.trade_service_id ? before.trade_key : null
  return {
    trade_service_id: id,
    trade_key: (id && workType?.byId(id)?.trade_key) || known,
    classified_by: id ? 'human' : null,
  }
}
