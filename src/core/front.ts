let opened: HTMLDialogElement[] = []

/** What lies in front of everything: the dialog opened last, else the page. The rest can't be pressed meanwhile. */
export function inFront(): HTMLElement {
  return opened.findLast(({ open }) => open) ?? document.body
}

/** Called when a dialog has opened, and again when it has closed: notices move to where they can be seen and pressed. */
export function changeFront(dialog: HTMLDialogElement): void {
  opened = opened.filter((other) => other !== dialog && other.open)
  if (dialog.open) opened.push(dialog)
  inFront().append(...document.querySelectorAll('#wf-toasts, #money-err'))
}
