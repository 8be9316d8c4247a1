import { html, type Markup } from '../core/html'

/** The rows of a published price list. Above them those of the one that a business pays by until it accepts the new one. */
export function priceLists(published: Markup, columns: number, version: number, holds: Markup | null): Markup {
  if (!holds) return published
  const heading = (text: string) => html`<tr><td colspan="${columns}"><b>${text}</b></td></tr>`
  return html`${heading(`What you pay until you accept v${version}`)}${holds}${heading(`What v${version} asks for`)}${published}`
}
