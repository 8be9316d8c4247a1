import { chooseFile } from '../../../core/choose-file'
import { $ } from '../../../core/page'
import { currentId } from './current'

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement
type Content = string | File

/** What stood in the forms of projects when somebody left them, by the field: they may come back before they send it. */
const begun = new Map<string, Map<string, Content>>()

const fields = () => [...$('jobdocs-panel')!.querySelectorAll<Field>('form :is(input, select, textarea)')]

/** What somebody has typed or chosen in a field. */
export function contentOf(field: Field): Content {
  return (field instanceof HTMLInputElement && field.files?.[0]) || field.value.trim()
}

/** Shows another project, or none: what was begun for the last one is there again when somebody comes back to it. */
export function turnTo(job: string): void {
  const last = currentId()
  if (last === job) return
  if (last) begun.set(last, new Map(fields().map((field) => [field.id, contentOf(field)])))
  $('jobdocs-panel')!.dataset.job = job
  for (const field of fields()) fill(field, begun.get(job)?.get(field.id))
}

function fill(field: Field, content: Content = ''): void {
  if (content instanceof File) chooseFile(field as HTMLInputElement, content)
  else if (!content && field instanceof HTMLSelectElement) field.selectedIndex = 0
  else field.value = content
}

/** Empties a field of a project after it was sent, unless it says something else by now. */
export function empty(job: string, id: string, sent: Content): void {
  const field = $<Field>(id)!
  if (currentId() !== job) {
    const left = begun.get(job)
    if (left?.get(id) === sent) left.delete(id)
  } else if (contentOf(field) === sent) field.value = ''
}
