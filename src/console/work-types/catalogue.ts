import { supa } from '../../core/client'
import { draw, html } from '../../core/html'
import { twice } from '../reading'
import { type Choice, choicesOf, type KindOfWork, lineOf } from './names'

/** What a text was taken for. Somebody confirms it before it is kept. */
export interface Suggestion {
  trade_key: string | null
  service_id: string | null
  label?: string
}

let kinds: KindOfWork[] = []
let loading: Promise<KindOfWork[]> | undefined

/** The kinds of work that the business chooses from, read once a page. */
export function load(force = false): Promise<KindOfWork[]> {
  if (force || !loading) loading = read()
  return loading
}

async function read(): Promise<KindOfWork[]> {
  const { data } = await twice(() => supa.rpc('my_trade_services', { p_trade: null }))
  const rows = Array.isArray(data?.[0]) ? data[0] : data
  kinds = Array.isArray(rows) ? rows : []
  return kinds
}

/** The text for a record's kind of work, from what has been loaded. */
export function line(trade?: string | null, service?: string | null): string {
  return lineOf(kinds, isFrench(), trade, service)
}

/** The operator writes for every business, and what one has added is nothing to the others. */
export const isForOne = () => Boolean(window.__shareOwner)

export function options(_selected?: string | null, suggested?: string | null): Choice[] {
  return choicesOf(isForOne() ? kinds : kinds.filter(({ own }) => !own), isFrench(), suggested)
}

/** A suggestion is chosen only where nothing else is. */
export function fillSelect(picker?: HTMLSelectElement | null, selected?: string | null, suggested?: string | null) {
  if (!picker) return
  const chosen = selected || suggested || ''
  draw(
    picker,
    html`${options(selected, suggested).map(
      ({ value, label }) => html`<option value="${value}"${value === chosen && html` selected`}>${label}</option>`,
    )}`,
  )
}

export async function suggest(text?: string | null): Promise<Suggestion | null> {
  try {
    const { data } = await supa.rpc('suggest_classification', { p_text: text ?? '' })
    const row = firstRow(data)
    return row?.trade_key ? row : null
  } catch {
    return null
  }
}

/** Adds a kind of work that only this business offers. */
export async function addOwn(trade: string, label: string): Promise<KindOfWork> {
  const { data, error } = await supa.rpc('add_trade_service', { p_trade: trade, p_label: label })
  if (error) throw new Error(error.message)
  await load(true)
  return firstRow(data)
}

export function byId(id?: string | null): KindOfWork | undefined {
  return kinds.find((kind) => kind.id === id)
}

export function firstRow(answer: any): any {
  return Array.isArray(answer) ? answer[0] : answer
}

function isFrench(): boolean {
  return document.documentElement.lang.toLowerCase().startsWith('fr')
}
