import { html, type Markup, ownWord } from '../core/html'
import type { Database } from '../core/tables'

type Tables = Database['public']['Tables']

/** What a paper said when its customer agreed to it, and what it says now. */
interface Change {
  what: string
  was?: string | null
  now?: string | null
}

interface Answered {
  response?: string | null
  response_read?: unknown
  subject?: string | null
  customer_notes?: string | null
}

/** What the office has written anew beside an offer since the customer accepted it. */
export function changedBeside({ response, response_read, subject, customer_notes }: Answered): Markup | false {
  const read = response === 'accepted' ? (response_read as Answered | null) : null
  if (!read) return false
  return changes([
    { what: 'Subject', was: read.subject, now: subject },
    { what: 'Notes', was: read.customer_notes, now: customer_notes },
  ])
}

interface Line {
  id?: string
  description?: string | null
  qty?: number | string | null
  unit?: string | null
}

type Signed = {
  [Column in 'customer_id' | 'customer_name' | 'line_items']?: Tables['work_orders']['Row'][Column] | null
}

/** What the office has made of a work order since the customer signed it on site. What it charges for it is no change. */
export function changedSinceSigned(order: Signed & { client_read?: unknown }): Markup | false {
  const read = order.client_read as Signed | null | undefined
  if (!read) return false
  const [before, now] = [read, order].map(
    ({ line_items }) => new Map(linesOf(line_items).map((line) => [line.id, said(line)])),
  )
  const isSame = read.customer_id && order.customer_id === read.customer_id
  return changes([
    { what: 'Customer', was: read.customer_name, now: isSame ? read.customer_name : order.customer_name },
    ...[...before!].map(([id, was]) => ({ what: now!.has(id) ? 'Changed' : 'Taken out', was, now: now!.get(id) })),
    ...[...now!].flatMap(([id, added]) => (before!.has(id) ? [] : { what: 'Put in', now: added })),
  ])
}

const linesOf = (lines: unknown) => (Array.isArray(lines) ? (lines as Line[]) : [])
const said = ({ qty, unit, description }: Line) =>
  [qty, unit, description].filter((part) => part != null && part !== '').join(' ')

function changes(all: Change[]): Markup | false {
  const changed = all.filter(({ was, now }) => (was ?? '').trim() !== (now ?? '').trim())
  const text = (said: string) => html`<span data-no-tr>${said}</span>`
  // Where there are several lines of both, each begins its own.
  const to = (was: string, now: string) => (/\n/.test(was + now) ? '\n→ ' : ' → ')
  return (
    changed.length > 0 &&
    html`<div class="since"><p><b>Changed since it was agreed</b></p>
      <ul>${changed.map(({ what, was, now }) => html`<li><span>${ownWord(what)}:</span> ${was && text(was)}${was && now && to(was, now)}${now && text(now)}</li>`)}</ul></div>`
  )
}
