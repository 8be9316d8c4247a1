import { fmtDate } from '../core/format'
import { html, type Markup, theirs } from '../core/html'

/**
 * A customer's request as people read it: the day they wish for, which its first line holds as forms give it, is written out.
 * That line is ours and stands by itself, since a text is translated whole or not at all.
 */
export function asRequested(text: string): Markup {
  const [wish = ''] = /^📅 Preferred: .*/u.exec(text) ?? []
  const written = wish.replace(/\d{4}-\d\d-\d\d/, (day) => fmtDate(day))
  return html`${wish && html`<span>${written}</span>`}${theirs(text.slice(wish.length))}`
}
