import { focusable, keepTabInside } from './focus'
import { changeFront } from './front'
import { draw, type Markup } from './html'

const WAY_OUT = '[data-ovclose], [data-cancel], .dlg-cancel'
const CLOSING = /^(cancel|close|annuler|fermer|×|✕|✖)$/i
let headings = 0
const mannered = new WeakSet<HTMLDialogElement>()

/**
 * Shows markup with behaviour of its own as a dialog: a paper, a signature, a photo to draw on. It is called what its
 * heading says. Escape and a press beside the panel do what its button marked `data-cancel` does, and closing gives the
 * focus back; without such a button it stays until its code closes it.
 *
 *   const dialog = showModal(html`<section class="dlg"><h2>Reading the bill…</h2></section>`)
 *   await read(photo)
 *   dialog.close()
 *
 * A `<dialog>` that lies in the page's own markup is shown in the same way and stays there.
 */
export function showModal(content: Markup | HTMLDialogElement): HTMLDialogElement {
  const dialog = content instanceof HTMLDialogElement ? content : made(content)
  if (!mannered.has(dialog)) teachManners(dialog)
  nameByHeading(dialog)
  // Crews and drivers wear gloves.
  dialog.classList.toggle('gloves', Boolean(document.querySelector('div.gloves')))
  if (!dialog.open) {
    keepPageWidth()
    dialog.showModal()
    // The browser takes the first field, and a phone's keyboard would cover what is to be read first.
    if (!dialog.querySelector('[autofocus]')) dialog.focus({ preventScroll: true })
  }
  if (!closingControl(dialog)) dialog.setAttribute('closedby', 'none')
  changeFront(dialog)
  return dialog
}

function made(content: Markup): HTMLDialogElement {
  const dialog = document.createElement('dialog')
  draw(dialog, content)
  document.body.append(dialog)
  dialog.addEventListener('close', () => dialog.remove())
  return dialog
}

function teachManners(dialog: HTMLDialogElement): void {
  mannered.add(dialog)
  dialog.classList.add('scrim')
  dialog.tabIndex = -1
  dialog.addEventListener('keydown', (event) => event.key === 'Tab' && keepTabInside(dialog, event))
  dialog.addEventListener('click', ({ target }) => (target as Element).closest(WAY_OUT) && dialog.close())
  dialog.addEventListener('cancel', (event) => {
    // File fields have an event of the same name.
    if (event.target !== dialog) return
    event.preventDefault()
    closingControl(dialog)?.click()
  })
  onPressBeside(dialog, () => dialog.getAttribute('closedby') !== 'closerequest' && closingControl(dialog)?.click())
  // Notices that came meanwhile stay on the page, also when a window opens right behind the dialog: then no event tells of its end.
  new MutationObserver(() => dialog.open || changeFront(dialog)).observe(dialog, { attributeFilter: ['open'] })
}

/** The dialog's own way out. One without any stays open: closing may lose what only its code can keep. */
function closingControl(dialog: HTMLElement): HTMLElement | undefined {
  const marked = dialog.querySelector<HTMLElement>(WAY_OUT)
  return marked ?? focusable(dialog).find((control) => CLOSING.test(control.textContent?.trim() ?? ''))
}

function nameByHeading(dialog: HTMLElement): void {
  if (dialog.hasAttribute('aria-labelledby') || dialog.hasAttribute('aria-label')) return
  const heading = dialog.querySelector('h1, h2, h3')
  if (!heading) return
  heading.id ||= `dialog-heading-${++headings}`
  dialog.setAttribute('aria-labelledby', heading.id)
}

/**
 * Text selected by dragging may end outside the panel: only a press that also began there is meant for what lies below. Nor is
 * the second half of a double click whose first half opened the dialog.
 */
function onPressBeside(dialog: HTMLElement, act: () => void): void {
  let began = false
  dialog.addEventListener('pointerdown', ({ target }) => void (began = target === dialog))
  dialog.addEventListener('click', ({ target, detail }) => void (target === dialog && began && detail < 2 && act()))
}

/** Though its scroll bar goes while a dialog lies over it. */
function keepPageWidth(): void {
  const { clientWidth, style } = document.documentElement
  if (!document.querySelector('dialog:modal')) style.scrollbarGutter = window.innerWidth > clientWidth ? 'stable' : ''
}
