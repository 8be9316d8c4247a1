import { draw, html } from '../core/html'
import { drawing, type IconName } from './icons'

/** On customers' pages the icon placeholders hold pictographs; people see the line icon of the same name. */
const EMOJI: Partial<Record<IconName, string>> = {
  location: '📍',
  calendar: '📅',
  send: '✉️',
  camera: '📷',
  phone: '📞',
  clipboard: '📋',
  print: '🖨️',
  doc: '📄',
  user: '👤',
  check: '✔️',
  clock: '🕐',
  download: '⬇️',
}

/**
 * For the pages that ask for it: several share the file that this lies in, and a console would look through itself at
 * every change.
 */
export function keepPictographsDrawn(): void {
  fill()
  new MutationObserver(fill).observe(document.body, { childList: true, subtree: true })
}

function fill(): void {
  for (const place of document.querySelectorAll<HTMLElement>('i[data-ic]:empty')) {
    const name = place.dataset.ic as IconName
    if (EMOJI[name]) draw(place, html`${drawing(name)}<span class="pic">${EMOJI[name]}</span>`)
    place.setAttribute('aria-hidden', 'true')
  }
}
