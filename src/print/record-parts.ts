import { fmtDate, fmtTime } from '../core/format'
import { html, type Markup } from '../core/html'

/** The head of a record: whose paper it is, what it is, and of when. */
export function recordHead(letterhead: Markup, kind: string, when?: string): Markup {
  return html`<div class="hdr">
      <div>${letterhead}<div class="muted">${kind}</div></div>
      <div class="muted r">${when !== undefined && html`${when}<br>`}Printed ${fmtDate(new Date())}</div>
    </div>`
}

/** One row a fact. Those without a value are left out. */
export function factTable(facts: (readonly [label: string, value: unknown])[]): Markup {
  return html`<table><tbody>${facts.map(([label, value]) => value && html`<tr><th>${label}</th><td>${value}</td></tr>`)}</tbody></table>`
}

interface Listed {
  /** A head that begins with "#" stands over figures. */
  heads: string[]
  rows: unknown[][]
  none: string
}

/** Records below each other, or a word that there are none. */
export function recordTable({ heads, rows, none }: Listed): Markup {
  const figure = heads.map((head) => head.startsWith('#') && html` class="r"`)
  const row = (cells: unknown[]) => html`<tr>${cells.map((cell, at) => html`<td${figure[at]}>${cell}</td>`)}</tr>`
  return html`<table>
    <thead><tr>${heads.map((head, at) => html`<th${figure[at]}>${head.replace('#', '')}</th>`)}</tr></thead>
    <tbody>${rows.length ? rows.map(row) : html`<tr><td colspan="${heads.length}" class="muted">${none}</td></tr>`}</tbody>
  </table>`
}

/** Who did something, and when. */
export function signedOff(person: string | Markup, at: string | null | undefined): Markup {
  return html`${person}${at && html` <span class="muted">on ${fmtDate(at)}, ${fmtTime(at)}</span>`}`
}

export function signatureLines(one: string, other: string): Markup {
  return html`<div class="sign"><div>${one}</div><div>${other}</div></div>`
}
