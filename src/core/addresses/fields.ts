import { $ } from '../page'
import type { Suggestion } from './service'

type TextField = HTMLInputElement | HTMLTextAreaElement
type Filled = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

const LISTED = [
  'cset-address',
  'set-address',
  'cu-address',
  'cu-ship-address',
  'acu-address',
  'acu-ship-address',
  'q-address',
  'svc-addr',
  'del-addr',
  'job-addr',
  'm-job-addr',
  'wd-address',
]

/** Every field that takes an address, also those that dialogs and rows bring later. */
export const ADDRESS_FIELDS = [
  ...LISTED.map((id) => `input#${id}`),
  'input[data-address]',
  ...['id', 'name'].flatMap((attribute) => [
    `input[${attribute}*="addr" i]:not([${attribute}*="email" i], [type="checkbox"], [type="radio"], [data-no-address])`,
    `textarea[${attribute}*="addr" i]:not([${attribute}*="email" i], [data-no-address])`,
  ]),
].join()

const HOOKS = ['city', 'state', 'zip', 'lat', 'lng'] as const

/**
 * Puts a picked address into its field and the fields around it: first those that ask for a part, then those that
 * are named like the field, and only when none of them took the city the nearest ones that look right.
 */
export function fillAddress(field: TextField, picked: Suggestion): void {
  const scope: ParentNode = field.form ?? document
  for (const part of HOOKS) {
    const asking = scope.querySelector<Filled>(`[data-addr-${part}]`)
    if (asking && picked[part] != null && picked[part] !== '') asking.value = String(picked[part])
  }
  const placed = fillNamed(field, picked) || fillNearest(field, picked)
  field.value = (placed && picked.line1) || picked.formatted
  notePoint(field, picked)
  announce(field)
}

/** Keeps the point of a picked address with its field, until somebody types on. */
export function notePoint(field: TextField, { lat, lng }: { lat?: number; lng?: number }): void {
  const write = (point: typeof field.dataset) => Object.assign(field.dataset, point)
  write({ lat: String(lat ?? ''), lng: String(lng ?? '') })
  const typed = ({ isTrusted }: Event) => {
    if (!isTrusted) return
    write({ lat: '', lng: '' })
    field.removeEventListener('input', typed)
  }
  field.addEventListener('input', typed)
}

/** `cu-address` has its city in `cu-city`. */
function fillNamed(field: TextField, { city, state, zip, countryName }: Suggestion): boolean {
  const prefix = /^(.*)-addr(?:ess)?$/.exec(field.id)?.[1]
  if (prefix == null) return false
  const named = (...endings: string[]) =>
    endings.map((ending) => $(`${prefix}-${ending}`)).find(Boolean) as Filled | undefined
  fill(named('province', 'state'), state)
  fill(named('postal', 'zip'), zip)
  fill(named('country'), countryName)
  return fill(named('city'), city)
}

function fillNearest(field: TextField, { city, state, zip, countryName }: Suggestion): boolean {
  const around = field.closest('dialog, [role="dialog"], .dlg, fieldset, .panel') ?? field.form
  if (!around) return false
  const inputs = [...around.querySelectorAll('input')].filter((input) => input !== field)
  const like = (words: RegExp) => inputs.find(({ id, name }) => words.test(id) || words.test(name))
  fill(like(/province|state/i), state)
  fill(like(/postal|zip/i), zip)
  fill(like(/country/i), countryName)
  return fill(like(/city/i), city)
}

function fill(element: Filled | undefined, value: string): boolean {
  if (!element || !value) return false
  const before = element.value
  element.value = value
  // A list that lacks the value keeps its choice.
  const taken = element.value === value
  if (!taken) element.value = before
  announce(element)
  return taken
}

function announce(element: Filled): void {
  element.dispatchEvent(new Event('input', { bubbles: true }))
  element.dispatchEvent(new Event('change', { bubbles: true }))
}
