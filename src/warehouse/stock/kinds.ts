import { html, type Markup } from '../../core/html'
import { numberIn } from '../lines'

/**
 * What may happen to stock at a place: what the office and the crew call it, what is said afterwards, and which way it goes.
 * What was counted goes either way. The database has the same in `wf.stock_kinds`.
 */
export const KINDS = {
  receive: { way: 1, label: 'Receive (+)', crew: 'Receive / put back', done: 'Received ✓' },
  issue: { way: -1, label: 'Issue to job (−)', crew: '➖ Issue / take to a job', done: 'Issued ✓' },
  return: { way: 1, label: 'Return from job (+)', done: 'Returned ✓' },
  adjust: { way: 0, label: 'Adjust to…', done: 'Adjusted ✓' },
} as const

export type Kind = keyof typeof KINDS

export function kindOptions(kinds: Kind[], chosen?: Kind): Markup {
  return html`${kinds.map((kind) => html`<option value="${kind}"${kind === chosen && html` selected`}>${KINDS[kind].label}</option>`)}`
}

/** A movement as somebody entered it. */
export interface Entry {
  kind: Kind
  quantity: number
  job: string | null
  cost: number | null
  note: string | null
}

/** What stands in the fields of a form, by their names. */
export function entryIn(form: ParentNode): Entry {
  const typed = (name: string) => form.querySelector<HTMLInputElement>(`[name=${name}]`)?.value.trim() || null
  return {
    kind: typed('kind') as Kind,
    quantity: numberIn(typed('qty') ?? '') ?? 0,
    job: typed('job'),
    cost: numberIn(typed('cost') ?? ''),
    note: typed('note'),
  }
}
