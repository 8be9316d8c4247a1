import { focusable, keepTabInside } from './focus'

const CLOSING = /^(cancel|close|annuler|fermer|×|✕|✖)$/i
let minded: HTMLElement[] = []

/**
 * Gives every full-screen overlay that a module adds to the page the manners of a dialog:
 * the keyboard stays inside, Escape closes it and the focus goes back to where it was.
 */
export function watchOverlays(): void {
  for (const element of document.body.children) adopt(element)
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) addedNodes.forEach(adopt)
  }).observe(document.body, { childList: true, subtree: true })
  // A button that is disabled while it works loses the focus to the page.
  document.addEventListener('keydown', (event) => {
    if (event.target !== document.body || document.querySelector('.dlg-scrim')) return
    const top = minded.findLast((overlay) => !overlay.hidden)
    if (top) onKey(top, event)
  })
}

function adopt(node: Node): void {
  // A division with neither class nor style can't be fixed to the window; asking for its place would cost a layout.
  if (!(node instanceof HTMLDivElement) || !(node.className || node.id || node.getAttribute('style'))) return
  if (node.dataset.ovhandled || !coversWindow(node)) return
  mind(node)
  const before = document.activeElement as HTMLElement | null
  node.focus({ preventScroll: true })
  if (!node.hasAttribute('role')) node.setAttribute('role', 'dialog')
  node.setAttribute('aria-modal', 'true')
  nameByHeading(node)
  whenGone(node, () => {
    minded = minded.filter((overlay) => overlay !== node)
    giveFocusBack(before)
  })
}

/** A dialog without a name of its own is called what its heading says. */
export function nameByHeading(overlay: HTMLElement): void {
  if (overlay.hasAttribute('aria-labelledby')) return
  const heading = overlay.querySelector('h1, h2, h3')?.textContent?.trim()
  overlay.setAttribute('aria-label', heading || overlay.getAttribute('aria-label') || 'Dialog')
}

/** The same for an overlay that lies in the page's markup and is shown by taking away its `hidden`. */
export function mindOverlay(overlay: HTMLElement): void {
  let before: HTMLElement | null = null
  mind(overlay)
  new MutationObserver(() => {
    if (overlay.hidden) giveFocusBack(before, overlay)
    else {
      before = document.activeElement as HTMLElement | null
      overlay.focus({ preventScroll: true })
    }
  }).observe(overlay, { attributeFilter: ['hidden'] })
}

/** Hides such an overlay when somebody cancels or presses beside its panel. */
export function hideOnCancel(overlay: HTMLElement): void {
  const hide = () => void (overlay.hidden = true)
  onPressBeside(overlay, hide)
  overlay.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('.dlg-cancel, [data-ovclose]')) hide()
  })
}

/** Text selected by dragging may end outside the panel: only a press that also began there is meant for what lies below. */
export function onPressBeside(overlay: HTMLElement, act: () => void): void {
  let began = false
  overlay.addEventListener('pointerdown', ({ target }) => void (began = target === overlay))
  overlay.addEventListener('click', ({ target }) => void (target === overlay && began && act()))
}

/** Unless whoever closed the overlay has put the focus elsewhere by now. */
function giveFocusBack(before: HTMLElement | null, overlay?: HTMLElement): void {
  const current = document.activeElement
  if (before?.isConnected && (!current || current === document.body || overlay?.contains(current))) before.focus()
}

function mind(overlay: HTMLElement): void {
  overlay.dataset.ovhandled = '1'
  if (!overlay.hasAttribute('tabindex')) overlay.tabIndex = -1
  overlay.addEventListener('keydown', (event) => onKey(overlay, event))
  minded.push(overlay)
}

function coversWindow(element: HTMLElement): boolean {
  const style = getComputedStyle(element)
  if (style.position !== 'fixed' || style.display === 'none') return false
  if (Number.parseFloat(style.top) !== 0 || Number.parseFloat(style.left) !== 0) return false
  const { width, height } = element.getBoundingClientRect()
  return width >= window.innerWidth * 0.9 && height >= window.innerHeight * 0.9
}

function onKey(overlay: HTMLElement, event: KeyboardEvent): void {
  if (event.key === 'Tab') keepTabInside(overlay, event)
  const close = event.key === 'Escape' && closingControl(overlay)
  if (!close) return
  event.preventDefault()
  event.stopPropagation()
  close.click()
}

/** The overlay's own way out. One without any stays open: closing may lose what only its code can keep. */
function closingControl(overlay: HTMLElement): HTMLElement | undefined {
  const named = overlay.querySelector<HTMLElement>('[data-ovclose], [data-cancel], .dlg-cancel')
  return named ?? focusable(overlay).find((control) => CLOSING.test(control.textContent?.trim() ?? ''))
}

function whenGone(element: HTMLElement, then: () => void): void {
  const watch = new MutationObserver(() => {
    if (element.isConnected) return
    watch.disconnect()
    then()
  })
  if (element.parentNode) watch.observe(element.parentNode, { childList: true })
}
