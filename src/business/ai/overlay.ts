import { draw, type Markup } from '../../core/html'
import { nameByHeading } from '../../core/overlays'
import { $ } from '../../core/page'

const ID = 'ai-scan-modal'

/** One overlay for what a scan shows step by step, and for the question how a payment was made. */
export function showOverlay(content: Markup): HTMLElement {
  const open = $(ID)
  const overlay = open ?? document.createElement('div')
  overlay.id = ID
  overlay.className = 'scrim'
  draw(overlay, content)
  if (open) {
    nameByHeading(open)
    open.focus({ preventScroll: true })
  } else document.body.append(overlay)
  return overlay
}

/** Taking it out of the page lets the overlay watcher give the focus back. */
export function closeOverlay(): void {
  $(ID)?.remove()
}
