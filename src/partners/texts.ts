import { html, type Markup } from '../core/html'

export const counted = (count: number, what: string) => `${count} ${what}${count === 1 ? '' : 's'}`

/** A share of a whole for a bar, which never runs over. */
export const filled = (part: number, whole: number) => `${Math.min(100, (100 * part) / whole)}%`

/** The one row of a table that has none. */
export const noRows = (columns: number, text: string): Markup => html`<tr><td colspan="${columns}">${text}</td></tr>`

/** What to say of a database that is older than the page and lacks what was asked of it. */
export const outdated = ({ message }: { message: string }): string | false =>
  /schema|does not exist/i.test(message) && 'Needs the latest update.'
