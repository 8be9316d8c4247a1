import { draw, type Markup } from '../html'

/** Notes and group heads stay: they are never filtered or counted. */
const FIXED = '[data-nohit], .grp-hd, .bt-grp'

export function recordRows(body: HTMLElement): HTMLElement[] {
  return [...body.children].filter((row): row is HTMLElement => !row.matches(FIXED))
}

/** Puts a record that was read again into its place among all, or takes it out when it is gone. */
export function replaceRecord<Row extends { id: string }>(all: Row[], id: string, now: Row | null): void {
  const at = all.findIndex((record) => record.id === id)
  if (at >= 0) all.splice(at, 1, ...(now ? [now] : []))
}

/** Draws the row of one record again in its place, where the keyboard stays. Answers false when the list has none. */
export function redrawRow(body: Element | null | undefined, id: string, row: Markup): boolean {
  const old = body?.querySelector(`:scope > [data-id="${CSS.escape(id)}"]`)
  if (!old) return false
  const made = document.createElement('template')
  draw(made, row)
  if (old.querySelector('details[open]')) made.content.querySelector('details')?.setAttribute('open', '')
  const pressed = old.querySelector<HTMLElement>(':focus')
  const same = pressed && made.content.querySelector<HTMLElement>(`[data-do="${pressed.dataset.do}"]`)
  const next = pressed && (same ?? made.content.querySelector('button') ?? made.content.querySelector('input'))
  old.replaceWith(made.content)
  next?.focus({ preventScroll: true })
  // As it was when they came to it: what they type replaces what stands there.
  if (next instanceof HTMLInputElement) next.select()
  return true
}

/** Writes the mark only where it changes: each write costs the browser a new layout. */
export function mark(row: HTMLElement, name: 'data-chiphide' | 'data-searchhide', hidden: boolean): void {
  if (row.hasAttribute(name) !== hidden) row.toggleAttribute(name, hidden)
}
