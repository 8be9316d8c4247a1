import { $, say as sayIn } from '../../core/page'

export interface Fault {
  text: string
  /** Id of the field to mend it in, or of the place that holds it. */
  field: string
}

/** How the form whose ids begin with a prefix speaks to whoever fills it in. `adder` finds the button that adds a line. */
export function voiceOf(prefix: 'ib' | 'eb', adder: string) {
  const faultId = `${prefix}-fault`

  function say(text: string, kind?: 'ok' | 'warn' | 'err'): void {
    sayIn(`${prefix}-msg`, text, kind)
  }

  /** Says what is wrong beside the button and at the field where it can be mended. */
  function showFault({ text, field }: Fault): void {
    say(text, 'err')
    const place = $(field)!
    const control = place.matches('input, select')
      ? place
      : (place.querySelector<HTMLElement>('.ib-d') ?? document.querySelector<HTMLElement>(adder)!)
    const note = document.createElement('span')
    note.id = faultId
    note.className = 'err'
    note.textContent = text
    control.after(note)
    control.setAttribute('aria-invalid', 'true')
    control.setAttribute('aria-describedby', note.id)
    control.addEventListener('input', clearFault, { once: true })
    control.focus()
  }

  function clearFault(): void {
    const note = $(faultId)
    const control = note?.previousElementSibling
    control?.removeAttribute('aria-invalid')
    control?.removeAttribute('aria-describedby')
    note?.remove()
  }

  return { say, showFault, clearFault }
}
