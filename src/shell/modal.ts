import { draw, type Markup } from '../core/html'
import { onPressBeside } from '../core/overlays'

/** A dialog that is gone once it is closed: by the button marked for it, a press beside it or Escape. */
export function showModal(name: string, content: Markup): HTMLDialogElement {
  const dialog = document.createElement('dialog')
  dialog.className = 'scrim'
  dialog.setAttribute('aria-label', name)
  draw(dialog, content)
  onPressBeside(dialog, () => dialog.close())
  dialog.addEventListener('click', ({ target }) => (target as Element).closest('[data-ovclose]') && dialog.close())
  dialog.addEventListener('close', () => dialog.remove())
  document.body.append(dialog)
  openModal(dialog)
  return dialog
}

/** Opens a dialog over a page that keeps its width, though its scroll bar goes meanwhile. */
export function openModal(dialog: HTMLDialogElement): void {
  const { clientWidth, style } = document.documentElement
  style.scrollbarGutter = window.innerWidth > clientWidth ? 'stable' : ''
  dialog.showModal()
}
