import { today10 } from './format'
import { $ } from './page'

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

export function textIn(id: string): string {
  return $<Field>(id)?.value ?? ''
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

/** For a form that opens: the page may have been open overnight, and a day that nobody chose goes with the calendar. */
export function renewDay(field: HTMLInputElement): void {
  if (field.value === field.defaultValue) field.value = field.defaultValue = today10()
}
