import { inFront } from './front'
import { draw, html, type Markup } from './html'

export function $<Kind extends HTMLElement = HTMLElement>(id: string): Kind | null {
  return document.getElementById(id) as Kind | null
}

/** The count on a menu entry or tab, hidden while there is nothing to count. */
export function setBadge(id: string, count: number | null | undefined): void {
  const badge = $(id)
  if (!badge) return
  badge.textContent = String(count ?? 0)
  badge.hidden = !(Number(count) > 0)
  badge.style.display = badge.hidden ? 'none' : ''
}

/** Speaks in the message line of a view or dialog. */
export function say(
  line: string | Element | null,
  message: string | Markup = '',
  kind: '' | 'ok' | 'warn' | 'err' = '',
): void {
  const element = typeof line === 'string' ? $(line) : line
  if (!element) return
  element.className = `msg ${kind}`.trim()
  draw(element, html`${message}`)
}

/** Where notices of one kind stand, over whatever the page shows, read out as they come. Made when it is first needed. */
export function noticeBoard(id: string): HTMLElement {
  const existing = $(id)
  if (existing) return existing
  const made = document.createElement('div')
  made.id = id
  made.setAttribute('role', 'status')
  inFront().append(made)
  return made
}

/** A text of the interface in the chosen language. */
export function T(key: string, fallback: string): string {
  const { WrenfoldI18n: translation } = window as { WrenfoldI18n?: { t(key: string): string } }
  try {
    return translation ? translation.t(key) : fallback
  } catch {
    return fallback
  }
}

/** A secret that can't be guessed, for links and ids. */
export function randToken(): string {
  return [...crypto.getRandomValues(new Uint8Array(16))]
    .map((byte, place) => (place === 6 ? (byte & 0x0f) | 0x40 : place === 8 ? (byte & 0x3f) | 0x80 : byte))
    .map((byte) => byte.toString(16).padStart(2, '0'))
    .join('')
}

/** Whether the page has a view for this person. What would lead to another isn't offered. */
export function hasView(view: string): boolean {
  return document.querySelector(`#${CSS.escape(view)}:not(:empty)`) !== null
}

/** Opens another page. Whoever waits for it, such as a busy button, does so until this one has gone. */
export function leaveFor(address: string): Promise<void> {
  window.location.assign(address)
  return untilGone()
}

/** The browser is leaving for another page. It ends only when somebody comes back by the browser's button. */
export function untilGone(): Promise<void> {
  return new Promise((resolve) => {
    window.addEventListener('pageshow', ({ persisted }) => persisted && resolve())
  })
}

declare global {
  interface Window {
    /** The frame's switch. `fromHash`: the address names the view already. */
    __showView?: (view: string, fromHash?: boolean) => void
  }
}

/** Shows a view of the page. False on a page without the frame. */
export function showView(view: string): boolean {
  window.__showView?.(view)
  return Boolean(window.__showView)
}
