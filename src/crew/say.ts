import { $ } from '../core/page'

/** Speaks in a view's or dialog's message line. */
export function say(line: string, text = '', kind: '' | 'ok' | 'err' = ''): void {
  const element = $(line)
  if (!element) return
  element.className = `msg ${kind}`
  element.textContent = text
}
