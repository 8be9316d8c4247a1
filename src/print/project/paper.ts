import { fmtDate, fmtTime } from '../../core/format'
import { html, type Markup } from '../../core/html'
import type { Database } from '../../core/tables'

type Tables = Database['public']['Tables']
/** A record as its caller read it. */
export type RecordOf<Name extends keyof Tables> = Tables[Name]['Row']

/** A text as it was written, line by line. */
export function written(text: string | null | undefined): Markup | null {
  return text ? html`<span style="white-space:pre-line">${text}</span>` : null
}

/** Who did something, and when that was. */
export function byAndWhen(person: string | null | undefined, at: string | null | undefined): string {
  return `${person || '—'}${at ? ` · ${fmtDate(at)}, ${fmtTime(at)}` : ''}`
}

/** What a stored state is called on paper; one without a name of its own stands as it is stored. */
export function stateText(states: Map<string, string>, state: string | null | undefined): string {
  return states.get(state ?? '') ?? state ?? ''
}

/** A stored word as people read it. */
export const readable = (word: string | null | undefined) => (word ?? '').replace('_', ' ')

export function bullets(text: string | null | undefined): Markup | string {
  const lines = (text ?? '').split('\n').flatMap((line) => line.trim() || [])
  return lines.length ? html`<ul>${lines.map((line) => html`<li>${line}</li>`)}</ul>` : '—'
}

/** Pictures under a heading, or nothing where there are none. */
export function pictures(title: string, sources: (readonly [source: string | null | undefined, caption: string])[]) {
  const shown = sources.filter(([source]) => source)
  return (
    shown.length > 0 &&
    html`<h2>${title}</h2><div class="pictures">${shown.map(
      ([source, caption]) =>
        html`<figure><img src="${source}" alt="${caption}">${caption && html`<figcaption>${caption}</figcaption>`}</figure>`,
    )}</div>`
  )
}
