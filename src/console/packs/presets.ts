import { TRADES } from '../../business/constants'
import { draw, html, type Markup, safe } from '../../core/html'
import { $ } from '../../core/page'
import { term } from '../wording/term'
import { currentPack } from './active'
import { _packHazards, _packHide } from './offers'

/** What the page itself said in a form element, from before an industry had its say. */
const original = new WeakMap<Element, string>()

/** Fits the forms to the industry: the roles people are hired for, and the services that are suggested. */
export function applyPackPresets(): void {
  for (const id of ['worker-trade', 'aw-trade']) offerRoles($<HTMLSelectElement>(id))
  suggestServices($<HTMLInputElement>('svc-title'))
}

/** Fits the safety forms to the industry: the example of an incident, and what briefings are called. */
export function applySafetyPresets(): void {
  const category = $<HTMLInputElement>('inc-cat')
  if (category) {
    const example = first(category, category.placeholder)
    category.placeholder = currentPack().incidentPlaceholder ?? example
  }
  for (const kind of document.querySelectorAll<HTMLOptionElement>(':is(#si-kind, #ws-kind) option')) {
    kind.text = term(first(kind, kind.text))
  }
}

/** Takes the views that don't fit the industry out of the crew's menu. The office's menu is kept by its hidden modules. */
export function applyPackNav(): void {
  const hidden = _packHide()
  for (const link of document.querySelectorAll<HTMLElement>('.side-menu a[data-view]')) {
    const item = hidden.includes(link.dataset.view!) && link.closest('li')
    if (item) item.style.display = 'none'
  }
}

function offerRoles(picker: HTMLSelectElement | null): void {
  // In the building trades a person's trade decides pay and certificates, so the list of trades stays.
  const roles = (_packHazards() && currentPack().presets?.roles) || []
  if (!picker || (!roles.length && !original.has(picker))) return
  const before = picker.value
  const options = first(picker, picker.innerHTML)
  draw(picker, roles.length ? listed(roles) : options ? safe(options) : listed(TRADES))
  if ([...picker.options].some(({ value }) => value === before)) picker.value = before
}

function suggestServices(field: HTMLInputElement | null): void {
  if (!field) return
  const services = currentPack().presets?.services ?? []
  if (!field.hasAttribute('placeholder-orig')) field.setAttribute('placeholder-orig', field.placeholder)
  field.placeholder = services[0] ? `e.g. ${services[0]}` : field.getAttribute('placeholder-orig')!
  draw(suggestions(), listed(services))
  if (services.length) field.setAttribute('list', 'svc-title-presets')
  else field.removeAttribute('list')
}

function suggestions(): HTMLElement {
  const list = $('svc-title-presets') ?? document.createElement('datalist')
  list.id = 'svc-title-presets'
  if (!list.isConnected) document.body.append(list)
  return list
}

function first(element: Element, text: string): string {
  if (!original.has(element)) original.set(element, text)
  return original.get(element)!
}

const listed = (choices: string[]): Markup => html`${choices.map((choice) => html`<option>${choice}</option>`)}`
