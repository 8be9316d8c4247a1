import { $, T } from '../../core/page'

// The fields and texts of the sign-in pages, for which nobody needs the backend.

/** Sets a text of the page. With a dictionary key it follows the chosen language, else the machine translates it. */
export function write(id: string, text: string, key?: string): void {
  const element = $(id)
  if (!element) return
  if (key) element.dataset.i18n = key
  else delete element.dataset.i18n
  element.textContent = key ? T(key, text) : text
}

export function entered(id: string): string {
  return $<HTMLInputElement>(id)?.value.trim() ?? ''
}

export function credentials(): { email: string; password: string } {
  return { email: entered('email'), password: $<HTMLInputElement>('password')!.value }
}

export function show(id: string, visible: boolean): void {
  const element = $(id)
  if (element) element.hidden = !visible
}

export function on(id: string, event: string, listener: (event: Event) => void): void {
  $(id)?.addEventListener(event, listener)
}

/** The way in through Google stands on a page only where it leads somewhere. */
export function offerGoogle(offered: unknown): void {
  for (const part of document.querySelectorAll<HTMLElement>('[data-google]')) part.hidden = !offered
}

/** Links of these pages that do something here instead of leading away. */
export function onLink(id: string, action: () => void): void {
  on(id, 'click', (event) => {
    event.preventDefault()
    action()
  })
}
