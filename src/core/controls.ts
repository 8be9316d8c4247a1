import { $ } from './page'

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

export function textIn(id: string): string {
  return $<Field>(id)?.value ?? ''
}

/** A choice that is no longer offered, as a finished job, stays with its document under the label given. */
export function put(id: string, text: string | null | undefined, label = 'As before'): void {
  const field = $<Field>(id)
  if (!field) return
  const value = text ?? ''
  if (value && field instanceof HTMLSelectElement && ![...field.options].some((option) => option.value === value)) {
    field.add(new Option(label, value))
  }
  field.value = value
}
