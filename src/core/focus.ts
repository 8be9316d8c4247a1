/**
 * Finds what Tab can reach inside an element and leads Tab round within it.
 */
const FOCUSABLE = [
  'a[href]',
  'button:not([disabled])',
  'input:not([disabled]):not([type="hidden"])',
  'select:not([disabled])',
  'textarea:not([disabled])',
  '[tabindex]:not([tabindex="-1"])',
].join()

export function focusable(within: Element): HTMLElement[] {
  return [...within.querySelectorAll<HTMLElement>(FOCUSABLE)].filter((element) => element.checkVisibility())
}

/** Keeps Tab inside a dialog: from its last control to its first and back. */
export function keepTabInside(panel: HTMLElement, event: KeyboardEvent): void {
  // The key isn't looked at here, so callers must pass on presses of Tab only.
  const controls = focusable(panel)
  const first = controls[0]
  const last = controls.at(-1)
  if (!first || !last) return
  const current = document.activeElement
  const outside = !panel.contains(current)
  const target = event.shiftKey
    ? (outside || current === first || current === panel) && last
    : (outside || current === last) && first
  // Between the first and the last control the browser moves the focus by itself.
  if (!target) return
  event.preventDefault()
  target.focus()
}
