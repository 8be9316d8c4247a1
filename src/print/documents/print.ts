import { safe } from '../../core/html'
import { openPaper } from '../paper'
import styles from './window.css?inline'

declare global {
  interface Window {
    /** Prints the invoice or estimate around the button. */
    __printInv?: typeof printInv
  }
}

/** Prints the document exactly as it stands on the screen, but for what only the screen needs. */
function printInv(button: Element): void {
  const paper = button.closest('.inv-doc')?.cloneNode(true) as Element | undefined
  if (!paper) return
  for (const part of paper.querySelectorAll('.no-print')) part.remove()
  const opened = openPaper({ title: 'Invoice', styles, body: safe(paper.outerHTML), width: 820, height: 920 })
  setTimeout(() => {
    try {
      opened?.print()
    } catch {
      // Its reader closed it already.
    }
  }, 350)
}

/** Documents are drawn into many views; their print buttons are answered in one place. */
export function answerPrintButtons(): void {
  window.__printInv = printInv
  document.addEventListener('click', ({ target }) => {
    const button = target instanceof Element && target.closest('.inv-doc [data-print]')
    if (button) printInv(button)
  })
}
