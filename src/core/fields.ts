/*
 * Turns descriptions of form fields into markup, brings the controls to life and reads back what
 * was entered. `fieldMarkup` comes first, since `mountHelpers` and `wirePhoto` work on the
 * elements that it describes, which have to exist by then. Photos go their own way: `wirePhoto`
 * puts a promise of each into the caller's map under the field's name, while `enteredIn` reads a
 * control directly.
 */
import { UNNAMED } from './controls'
import { html, type Markup } from './html'
import { pictured } from './label'
import { WF } from './namespace'
import { entered } from './number-fields'
import { dataAddress, UNREADABLE } from './picture'
import { toast } from './toast'

type Choice = string | number | { value: string | number | null; label: string }

export interface Field {
  name: string
  label?: string
  /** checkbox, select, textarea, custpicker, photo, number, or any kind of single-line input; text unless given. */
  type?: string
  value?: unknown
  placeholder?: string
  hint?: string
  /** Bounds of a number. */
  min?: number
  max?: number
  options?: Choice[]
  /** Offers the choices of a select that are too many to hand over, once it is there. */
  offer?: (select: HTMLSelectElement) => Promise<unknown>
  required?: boolean
  /** For the customer picker: whose customers it offers, and who hears of the choice. */
  owner?: string
  /** The id of the customer whom the value names. */
  customer?: string | null
  onSelect?: (customer: any) => void
  /** When the name in it was written, if not now. */
  written?: (name: string) => string | null | undefined
}

export function fieldMarkup(field: Field): Markup {
  const { name, type = 'text', value, placeholder, options = [], required } = field
  const id = `dlg-${name}`
  const hint = field.hint ? html` <small>${field.hint}</small>` : ''
  const title = pictured(field.label || name)
  const label = html`<label for="${id}" class="${required && 'req'}">${title}${hint}</label>`
  // Only null and undefined turn into an empty text: 0 stays "0" and false becomes "false".
  const text = value == null ? '' : String(value)
  if (type === 'checkbox') {
    // The text "0" counts as unticked, just like the number 0, but the text "false" would tick the
    // box.
    const ticked = value && value !== '0' ? html` checked` : ''
    return html`<label class="tick"><input type="checkbox" id="${id}"${ticked}> <span class="${required && 'req'}">${title}${hint}</span></label>`
  }
  if (type === 'select') {
    // Until `offer` has filled the select, a single option holds the present value, so that saving
    // early doesn't lose it.
    const offered = field.offer && text ? [{ value: text, label: UNNAMED }] : options
    const choices = offered.map((option) => {
      const choice = typeof option === 'object' ? option : { value: option, label: String(option) }
      // A choice of null compares as an empty text, so it is selected when the field has no value;
      // 3 and "3" match.
      const chosen = String(choice.value ?? '') === text ? html` selected` : ''
      return html`<option value="${choice.value}"${chosen}>${choice.label}</option>`
    })
    return html`<div class="field">${label}<select id="${id}">${choices}</select></div>`
  }
  if (type === 'textarea') {
    return html`<div class="field">${label}<textarea id="${id}" rows="3" placeholder="${placeholder}">${text}</textarea></div>`
  }
  if (type === 'photo') {
    return html`<div class="field">${label}<input type="file" id="${id}" accept="image/*" capture="environment">
      <img class="dlg-photo" alt="" hidden></div>`
  }
  if (type === 'number') {
    // Compared with null so that a bound of 0 is written, too.
    const bounds = (['min', 'max'] as const).map((bound) => field[bound] != null && html` ${bound}="${field[bound]}"`)
    return html`<div class="field">${label}<input inputmode="decimal" id="${id}" value="${text}" placeholder="${placeholder}"${bounds}></div>`
  }
  const picker = type === 'custpicker'
  const hintInside = placeholder ?? (picker ? 'Search a client or add new…' : '')
  return html`<div class="field">${label}<input type="${picker ? 'text' : type}" id="${id}" value="${text}"
    placeholder="${hintInside}"${picker ? html` autocomplete="off" data-cust-id="${field.customer}"` : ''}></div>`
}

export function enteredIn(field: Field, control: HTMLInputElement | null): string | boolean {
  if (field.type === 'checkbox') return Boolean(control?.checked)
  return control ? entered(control) : ''
}

export function wirePhoto(input: HTMLInputElement, name: string, photos: Map<string, Promise<string>>): void {
  input.addEventListener('change', async () => {
    const file = input.files?.[0]
    const reading = file ? readPhoto(file) : Promise.resolve('')
    photos.set(name, reading)
    const preview = input.nextElementSibling as HTMLImageElement
    const picture = await reading
    // A later choice has replaced the promise meanwhile: if a big photo A is read more slowly than
    // a small B, A must not overwrite the preview of B.
    if (photos.get(name) !== reading) return
    preview.hidden = !picture
    if (picture) preview.src = picture
    if (!file || picture) return
    // Its name would go on saying that there is a photo.
    input.value = ''
    toast(UNREADABLE)
  })
}

async function readPhoto(file: File): Promise<string> {
  try {
    const { downscalePhoto } = WF
    // Without `await` a rejection would slip past the `catch` and reach whoever waits for the
    // photo.
    return downscalePhoto ? await downscalePhoto(file) : await dataAddress(file)
  } catch {
    return ''
  }
}

export function mountHelpers(fields: Field[], controlOf: (field: Field) => HTMLElement | null): void {
  const { mountCustomerPicker, _attachVoice } = WF
  for (const field of fields) {
    const control = controlOf(field)
    // Inside the loop, so that one failing helper doesn't keep the fields after it from theirs.
    try {
      if (control instanceof HTMLTextAreaElement) _attachVoice?.(control)
      else if (field.offer) {
        const unread = `What there is to choose for “${field.label}” could not be loaded. Close this and open it again.`
        // The loop doesn't wait for the choices, so a late rejection escapes the `try` and needs a
        // handler of its own.
        field.offer(control as HTMLSelectElement).catch(() => toast(unread))
      } else if (field.type === 'custpicker') {
        const { owner, onSelect, written } = field
        mountCustomerPicker?.(control as HTMLInputElement, { owner, onSelect, written })
      }
    } catch {
      // The field works without its helper.
    }
  }
}
