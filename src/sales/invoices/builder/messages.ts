import { $, say as sayIn } from '../../../core/page'

export function say(text: string, kind?: 'ok' | 'warn' | 'err'): void {
  sayIn('ib-msg', text, kind)
}

/** Says what is wrong beside the button and at the field where it can be mended. */
export function showFault({ text, field }: { text: string; field: string }): void {
  say(text, 'err')
  const place = $(field)!
  const control = place.matches('input, select') ? place : (place.querySelector<HTMLElement>('input') ?? $('ib-add')!)
  const note = document.createElement('span')
  note.id = 'ib-fault'
  note.className = 'err'
  note.textContent = text
  control.after(note)
  control.setAttribute('aria-invalid', 'true')
  control.setAttribute('aria-describedby', note.id)
  control.addEventListener('input', clearFault, { once: true })
  control.focus()
}

export function clearFault(): void {
  const note = $('ib-fault')
  const control = note?.previousElementSibling
  control?.removeAttribute('aria-invalid')
  control?.removeAttribute('aria-describedby')
  note?.remove()
}
