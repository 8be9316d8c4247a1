import { keepTabInside } from './focus'
import { draw, html, type Markup } from './html'
import { pictured } from './label'
import { WF } from './namespace'
import { onPressBeside } from './overlays'
import { say } from './page'
import { dataAddress } from './picture'

type Choice = string | number | { value: string | number | null; label: string }
type Value = string | boolean

export interface Field {
  name: string
  label?: string
  /** checkbox, select, textarea, custpicker, photo, or any kind of single-line input; text unless given. */
  type?: string
  value?: unknown
  placeholder?: string
  hint?: string
  step?: string | number
  options?: Choice[]
  required?: boolean
  /** For the customer picker: whose customers it offers, and who hears of the choice. */
  owner?: string
  onSelect?: (customer: any) => void
}

export interface DialogOptions {
  title?: string
  note?: string
  fields?: Field[]
  okText?: string
  cancelText?: string
  /** Says what is wrong with the values, or nothing. */
  validate?: (values: Record<string, any>) => string | null | undefined | false
}

const open: HTMLElement[] = []

/**
 * The one dialog for every question, confirmation and small form. It resolves with the values by field name,
 * or with null when the person cancels.
 */
export function openDialog(options: DialogOptions): Promise<Record<string, any> | null> {
  const { title = '', note, fields = [], okText = 'Save', cancelText = 'Cancel', validate } = options
  const before = document.activeElement as HTMLElement | null
  const heading = `dlg-title-${open.length}`
  const scrim = document.createElement('div')
  scrim.className = 'scrim dlg-scrim'
  scrim.dataset.ovhandled = '1'
  draw(
    scrim,
    html`<section class="dlg" role="dialog" aria-modal="true" aria-labelledby="${heading}">
      <h2 id="${heading}">${pictured(title)}</h2>
      ${note ? html`<p class="note">${note}</p>` : ''}
      ${fields.map(fieldMarkup)}
      <footer><p class="msg" role="alert"></p>
      <button type="button" class="btn quiet dlg-cancel">${pictured(cancelText)}</button>
      <button type="button" class="btn dlg-ok">${pictured(okText)}</button></footer>
    </section>`,
  )
  const panel = scrim.firstElementChild as HTMLElement
  const message = panel.querySelector('.msg')
  const photos = new Map<string, Promise<string>>()
  const controlOf = (field: Field) => panel.querySelector<HTMLInputElement>(`#${CSS.escape(`dlg-${field.name}`)}`)

  return new Promise((resolve) => {
    const close = (result: Record<string, any> | null) => {
      document.removeEventListener('keydown', onKey)
      open.splice(open.indexOf(scrim), 1)
      scrim.remove()
      before?.focus?.()
      resolve(result)
    }
    const refuse = (text: string, field?: Field) => {
      say(message, text, 'err')
      const control = field && controlOf(field)
      control?.setAttribute('aria-invalid', 'true')
      control?.focus()
    }
    const confirm = async () => {
      const values: Record<string, Value> = {}
      for (const field of fields) {
        const control = controlOf(field)
        control?.removeAttribute('aria-invalid')
        values[field.name] = field.type === 'photo' ? ((await photos.get(field.name)) ?? '') : enteredIn(field, control)
      }
      const missing = fields.find(({ name, required }) => required && !String(values[name] || '').trim())
      if (missing) return refuse(`${missing.label || missing.name} is required.`, missing)
      const fault = validate?.(values)
      if (fault) return refuse(fault)
      if (scrim.isConnected) close(values)
    }
    const onKey = (event: KeyboardEvent) => {
      if (open.at(-1) !== scrim || event.defaultPrevented || event.isComposing) return
      if (event.key === 'Escape') close(null)
      else if (event.key === 'Tab') keepTabInside(panel, event)
      else if (event.key === 'Enter' && event.target instanceof HTMLInputElement && panel.contains(event.target)) {
        event.preventDefault()
        confirm()
      }
    }

    for (const field of fields) if (field.type === 'photo') wirePhoto(controlOf(field)!, field.name, photos)
    onPressBeside(scrim, () => close(null))
    panel.querySelector('.dlg-ok')!.addEventListener('click', confirm)
    panel.querySelector('.dlg-cancel')!.addEventListener('click', () => close(null))
    document.addEventListener('keydown', onKey)
    document.body.append(scrim)
    open.push(scrim)
    mountHelpers(fields, controlOf)
    const first = fields[0] && controlOf(fields[0])
    ;(first ?? panel.querySelector<HTMLElement>('.dlg-ok'))?.focus()
  })
}

function fieldMarkup(field: Field): Markup {
  const { name, type = 'text', value, placeholder, step, options = [], required } = field
  const id = `dlg-${name}`
  const hint = field.hint ? html` <small>${field.hint}</small>` : ''
  const label = html`<label for="${id}" class="${required && 'req'}">${field.label || name}${hint}</label>`
  const text = value == null ? '' : String(value)
  if (type === 'checkbox') {
    const ticked = value && value !== '0' ? html` checked` : ''
    return html`<label class="tick"><input type="checkbox" id="${id}"${ticked}> <span class="${required && 'req'}">${field.label || name}${hint}</span></label>`
  }
  if (type === 'select') {
    const choices = options.map((option) => {
      const choice = typeof option === 'object' ? option : { value: option, label: String(option) }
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
  const picker = type === 'custpicker'
  const hintInside = placeholder ?? (picker ? 'Search a client or add new…' : '')
  return html`<div class="field">${label}<input type="${picker ? 'text' : type}" id="${id}" value="${text}"
    placeholder="${hintInside}"${step == null ? '' : html` step="${step}"`}${picker ? html` autocomplete="off"` : ''}></div>`
}

function enteredIn(field: Field, control: HTMLInputElement | null): Value {
  return field.type === 'checkbox' ? Boolean(control?.checked) : (control?.value ?? '')
}

function wirePhoto(input: HTMLInputElement, name: string, photos: Map<string, Promise<string>>): void {
  input.addEventListener('change', async () => {
    const file = input.files?.[0]
    const reading = file ? readPhoto(file) : Promise.resolve('')
    photos.set(name, reading)
    const preview = input.nextElementSibling as HTMLImageElement
    const picture = await reading
    preview.hidden = !picture
    if (picture) preview.src = picture
  })
}

async function readPhoto(file: File): Promise<string> {
  try {
    const { downscalePhoto } = WF
    return downscalePhoto ? await downscalePhoto(file) : await dataAddress(file)
  } catch {
    return ''
  }
}

function mountHelpers(fields: Field[], controlOf: (field: Field) => HTMLElement | null): void {
  const { mountCustomerPicker, _attachVoice } = WF
  for (const field of fields) {
    const control = controlOf(field)
    try {
      if (control instanceof HTMLTextAreaElement) _attachVoice?.(control)
      else if (field.type === 'custpicker') {
        mountCustomerPicker?.(control as HTMLInputElement, { owner: field.owner, onSelect: field.onSelect })
      }
    } catch {
      // The field works without its helper.
    }
  }
}
