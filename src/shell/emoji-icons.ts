/** Customers' pages carry no drawings: there the device's own pictographs fill the icon placeholders. */
const EMOJI: Record<string, string> = {
  location: '📍',
  calendar: '📅',
  send: '✉️',
  phone: '📞',
  clipboard: '📋',
  print: '🖨️',
  doc: '📄',
  user: '👤',
  check: '✔️',
  clock: '🕐',
  download: '⬇️',
}

function fill(): void {
  for (const place of document.querySelectorAll<HTMLElement>('i[data-ic]:empty')) {
    const emoji = EMOJI[place.dataset.ic ?? '']
    if (emoji) place.textContent = emoji
    place.setAttribute('aria-hidden', 'true')
  }
}

fill()
new MutationObserver(fill).observe(document.body, { childList: true, subtree: true })
