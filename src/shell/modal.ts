/** Opens a dialog over a page that keeps its width, though it can't be scrolled meanwhile. */
export function openModal(dialog: HTMLDialogElement): void {
  const { scrollHeight, clientHeight, style } = document.documentElement
  style.scrollbarGutter = scrollHeight > clientHeight ? 'stable' : ''
  dialog.showModal()
}
