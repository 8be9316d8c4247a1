import { html, type Markup } from '../../core/html'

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
