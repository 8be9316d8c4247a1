/** Opens a dialog over a page that keeps its width, though its scroll bar goes meanwhile. */
export function openModal(dialog: HTMLDialogElement): void {
  const { clientWidth, style } = document.documentElement
  style.scrollbarGutter = window.innerWidth > clientWidth ? 'stable' : ''
  dialog.showModal()
}
