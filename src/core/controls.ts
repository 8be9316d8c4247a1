import { today10 } from './format'
import { unsentIn } from './half-done'
import { draw, type Markup } from './html'
import { entered } from './number-fields'
import { $ } from './page'

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

/** A number that somebody is still typing is told as the machine writes it, too. */
export function textIn(id: string): string {
  const field = $<Field>(id)
  return field ? entered(field) : ''
}

export const UNNAMED = 'As before'

/** A choice that is no longer offered, as a finished job, stays with its document under the label given. */
export function put(id: string, text: string | null | undefined, label = UNNAMED): void {
  const field = $<Field>(id)
  if (!field) return
  const value = text ?? ''
  if (value && field instanceof HTMLSelectElement && ![...field.options].some((option) => option.value === value)) {
    field.add(new Option(label, value))
  }
  field.value = value
  // A field that searches for choices shows the one that its select holds.
  field.dispatchEvent(new Event('put'))
}

/**
 * Fills a chooser anew. What is chosen stays so. While somebody fills its form in, so does what isn't offered any more: another
 * choice would slip into what they send.
 */
export function offerAnew(select: HTMLSelectElement, options: Markup): void {
  const [chosen] = select.selectedOptions
  draw(select, options)
  if (!chosen) return
  const isOffered = [...select.options].some(({ value }) => value === chosen.value)
  if (isOffered) select.value = chosen.value
  else if (chosen.value && select.form && unsentIn(select.form).length) select.add(chosen)
}

/** For a form that opens: the page may have been open overnight, and a day that nobody chose goes with the calendar. */
export function renewDay(field: HTMLInputElement): void {
  if (field.value === field.defaultValue) field.value = field.defaultValue = today10()
}
