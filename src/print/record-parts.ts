import { fmtDate, fmtMoment } from '../core/format'
import { html, type Markup, ownWord, theirs } from '../core/html'
import type { Database } from '../core/tables'

type Tables = Database['public']['Tables']
/** A record as its caller read it. */
export type RecordOf<Name extends keyof Tables> = Tables[Name]['Row']
/** The same as far as its reader may see it. */
export type SeenOf<Name extends keyof Tables> = {
  [Column in keyof RecordOf<Name>]?: RecordOf<Name>[Column] | null
}

/** The head of a record: whose paper it is, what it is, and of when. */
export function recordHead(letterhead: Markup, kind: string, when?: string | Markup): Markup {
  return html`<div class="hdr">
      <div>${letterhead}<div class="muted">${ownWord(kind)}</div></div>
      <div class="muted r">${when !== undefined && html`${when}<br>`}Printed ${fmtDate(new Date())}</div>
    </div>`
}

/** A bare text is somebody's: the application's own words come as markup. */
const cell = (value: unknown) => (typeof value === 'string' ? theirs(value) : value)

/** One row a fact. Those without a value are left out. */
export function factTable(facts: (readonly [label: string, value: unknown])[]): Markup {
  return html`<table><tbody>${facts.map(([label, value]) => Boolean(value) && html`<tr><th>${label}</th><td>${cell(value)}</td></tr>`)}</tbody></table>`
}

interface Listed {
  /** A head that begins with "#" stands over figures. */
  heads: string[]
  rows: unknown[][]
  none: string
  /** What the last column comes to. */
  total?: string
}

/** Records below each other, or a word that there are none. */
export function recordTable({ heads, rows, none, total }: Listed): Markup {
  const figure = heads.map((head) => head.startsWith('#') && html` class="r"`)
  const row = (cells: unknown[]) =>
    html`<tr>${cells.map((value, at) => html`<td${figure[at]}>${cell(value)}</td>`)}</tr>`
  return html`<table>
    <thead><tr>${heads.map((head, at) => html`<th${figure[at]}>${head.replace('#', '')}</th>`)}</tr></thead>
    <tbody>${rows.length ? rows.map(row) : html`<tr><td colspan="${heads.length}" class="muted">${ownWord(none)}</td></tr>`}
      ${total && html`<tr class="tot"><td colspan="${heads.length - 1}">Total</td><td class="r">${total}</td></tr>`}</tbody>
  </table>`
}

/** Who did something, and when. */
export function signedOff(person: string | Markup, at: string | null | undefined): Markup {
  return html`${cell(person)}${at && html` <span class="muted">on ${fmtMoment(at)}</span>`}`
}

export function signatureLines(one: string | Markup, other: string | Markup): Markup {
  return html`<div class="sign"><div>${typeof one === 'string' ? ownWord(one) : one}</div><div>${cell(other)}</div></div>`
}

/** A text as it was written, line by line. */
export function written(text: string | null | undefined): Markup | null {
  return text ? html`<span style="white-space:pre-line" data-no-tr>${text}</span>` : null
}

/** Who did something, and on which day. */
export function byAndWhen(person: string | Markup | null | undefined, at: string | null | undefined): Markup {
  return html`${cell(person || '—')}${at && ` · ${fmtDate(at)}`}`
}

/** What a stored state is called on paper; one without a name of its own stands as people read it. */
export function stateText(state: string | null | undefined, states = new Map<string, string>()): Markup | null {
  return state ? html`<span data-meant="state">${ownWord(states.get(state) ?? readable(state))}</span>` : null
}

/** A stored word as people read it. */
export const readable = (word: string | null | undefined) => (word ?? '').replaceAll('_', ' ')
export const dated = (date: string | null | undefined) => date && fmtDate(date)

export function bullets(text: string | null | undefined): Markup | string {
  const lines = (text ?? '').split('\n').flatMap((line) => line.trim() || [])
  return lines.length ? html`<ul>${lines.map((line) => html`<li data-no-tr>${line}</li>`)}</ul>` : '—'
}

/** Pictures under a heading, or nothing where there are none. */
export function pictures(title: string, sources: (readonly [source: string | null | undefined, caption: string])[]) {
  const shown = sources.filter(([source]) => source)
  return (
    shown.length > 0 &&
    html`<h2>${title}</h2><div class="pictures">${shown.map(
      ([source, caption]) =>
        html`<figure><img src="${source}" alt="${caption || title}">${caption && html`<figcaption>${caption}</figcaption>`}</figure>`,
    )}</div>`
  )
}
