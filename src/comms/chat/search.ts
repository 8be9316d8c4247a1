/*
 * Searches text regardless of case and draws it with the matches marked.
 */
import { html, type Markup } from '../../core/html'

export function holds(text: string | null | undefined, query: string): boolean {
  return (text ?? '').toLowerCase().includes(query.toLowerCase())
}

/** The text with what was searched for marked in it. */
export function marked(text: string | null | undefined, query: string): Markup {
  if (!text || !query) return html`${text}`
  // Unescaped, a "(" in the query would throw and a "." would match other characters.
  const literal = query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  // The group keeps the matches, at odd places: "Hello" split by "l" gives He, l, nothing, l, o.
  const parts = text.split(new RegExp(`(${literal})`, 'gi'))
  return html`${parts.map((part, at) => (at % 2 ? html`<mark>${part}</mark>` : html`${part}`))}`
}

export const noneFound = (what: string, query: string) => html`<p class="empty">No ${what} match “${query}”.</p>`
