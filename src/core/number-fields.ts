import { digitsIn } from './money'
import { toast } from './toast'

/**
 * A field for a number is `<input inputmode="decimal">`, or "numeric" for a whole one, with `min` and `max` where it has
 * bounds. In one of the type "number" browsers drop the comma that people type, and 12,50 becomes 1,250. `data-signed`
 * instead gives phones a keyboard with a minus.
 */
const NUMBERS = 'input:is([inputmode="decimal"], [inputmode="numeric"], [data-signed])'

/**
 * Writes what was typed the way `Number` reads it, before anybody hears that a field has changed or a button was pressed.
 * What can't be read stays as it was typed, and nobody hears of it.
 */
export function readNumberFields(): void {
  const options = { capture: true }
  document.addEventListener('change', settle, options)
  document.addEventListener('click', settleFocused, options)
  document.addEventListener('keydown', (event) => event.key === 'Enter' && settleFocused(), options)
  document.addEventListener('beforeinput', beginTyping, options)
  document.addEventListener('input', follow, options)
  document.addEventListener('submit', refuse, options)
}

/** Whether all numbers within can be saved; if not, it says why. Forms and `openDialog` ask by themselves. */
export function hasGoodNumbers(place: ParentNode): boolean {
  const fields = [...place.querySelectorAll<HTMLInputElement>(NUMBERS)]
  const wrong = fields.find((field) => !read(field) && field.checkVisibility())
  if (!wrong) return true
  wrong.focus()
  tell(wrong)
  return false
}

function settle(event: Event): void {
  const { target } = event
  if (!isNumber(target) || read(target)) return
  event.stopImmediatePropagation()
  tell(target)
}

/**
 * Phones may leave the cursor in a field when a button is pressed, and Enter is heard before the change. A form that was
 * emptied since isn't wrong any more.
 */
function settleFocused(): void {
  const { activeElement } = document
  for (const field of document.querySelectorAll<HTMLInputElement>(`${NUMBERS}:invalid`)) read(field)
  if (isNumber(activeElement)) read(activeElement)
}

function refuse(event: SubmitEvent): void {
  if (hasGoodNumbers(event.target as HTMLFormElement)) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** What a field says, numbers as the machine writes them, also while somebody is still typing. */
export function entered(field: HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement): string {
  return (isNumber(field) && digitsOf(field)) || field.value
}

function digitsOf(field: HTMLInputElement): string | null {
  const language = isTyped(field) ? document.documentElement.lang : ''
  return digitsIn(field.value, field.max ? Number(field.max) : undefined, language)
}

/**
 * What somebody has just typed, as far as the field still says it. What the page wrote itself is read as the machine writes it,
 * and so is a number of which somebody changes the end: "1.125" stays more than one.
 */
const typed = new WeakMap<HTMLInputElement, string>()
const begun = new WeakMap<HTMLInputElement, string>()
const isTyped = (field: HTMLInputElement) => typed.get(field) === field.value

function beginTyping({ target }: Event): void {
  if (isNumber(target) && !isTyped(target)) begun.set(target, /^.+[.]/.exec(target.value)?.[0] ?? '')
}

function follow({ target }: Event): void {
  if (!isNumber(target)) return
  mark(target, '')
  const start = begun.get(target)
  if (target !== document.activeElement || (start && target.value.startsWith(start))) return
  typed.set(target, target.value)
  begun.delete(target)
}

function read(field: HTMLInputElement): boolean {
  const digits = digitsOf(field)
  const fault = faultIn(field, digits)
  mark(field, fault)
  if (!fault && digits !== null && digits !== field.value) {
    field.value = digits
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  if (!fault) typed.delete(field)
  return !fault
}

function faultIn({ value, min, max, inputMode, form }: HTMLInputElement, digits: string | null): string {
  if (!value.trim()) return ''
  if (digits === null) return `“${value}” can't be read as a number. Write it like 1250.50 or 1250,50.`
  const number = Number(digits)
  if (inputMode === 'numeric' && !Number.isInteger(number)) return `Enter a whole number in place of ${digits}.`
  // The code behind such a form judges by itself what is too little or too much.
  if (form?.noValidate) return ''
  if (min && number < Number(min)) return `Enter ${min} or more in place of ${digits}.`
  if (max && number > Number(max)) return `Enter ${max} or less in place of ${digits}.`
  return ''
}

function mark(field: HTMLInputElement, fault: string): void {
  if (field.validationMessage === fault) return
  field.setCustomValidity(fault)
  if (fault) field.setAttribute('aria-invalid', 'true')
  else field.removeAttribute('aria-invalid')
}

/** Whoever leaves the field by pressing "Save" reads it once. */
function tell({ validationMessage }: HTMLInputElement): void {
  const told = [...document.querySelectorAll('.toast')].some(({ textContent }) => textContent === validationMessage)
  if (!told) toast(validationMessage)
}

const isNumber = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.matches(NUMBERS)
