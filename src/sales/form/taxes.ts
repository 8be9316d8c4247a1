import { taxLabels } from '../../business/locale/countries'
import { ownTaxes, ownTaxName, type Place, type Rates, type TaxSettings, taxName } from '../../business/sales-tax'
import { draw, html } from '../../core/html'

/** Calls both taxes in a form what the business's country does, and hides the second where there is none. */
export function nameTaxes(form: Element, place: TaxSettings, { gst, pst }: Rates): string {
  const first = ownTaxName(place, gst) ?? taxName('GST', place, gst)
  const second = ownTaxName(place, pst, true) ?? taxName('PST', place)
  offerOwn(form, place)
  for (const name of form.querySelectorAll('.ib-tax')) name.textContent = first
  for (const name of form.querySelectorAll('.ib-tax2')) name.textContent = second
  const hasOne = taxLabels(place.country).two === null && pst === 0
  for (const part of form.querySelectorAll<HTMLElement>('[data-tax2]')) part.hidden = hasOne
  return first
}

/** The taxes that a business has set up itself can be chosen where the percent sign stands. */
function offerOwn(form: Element, place: Place): void {
  const own = ownTaxes(place)
  const options = html`<option value="">%</option>${own.map(({ name, pct }) => html`<option value="${pct}">${name} (${pct}%)</option>`)}`
  for (const rate of form.querySelectorAll<HTMLInputElement>(
    '#ib-gst-rate, #ib-pst-rate, .eb-gst-rate, .eb-pst-rate',
  )) {
    if (!rate.nextElementSibling && own.length) rate.nextSibling!.replaceWith(choiceFor(rate))
    const select = rate.nextElementSibling as HTMLSelectElement | null
    // A tax may have been added or removed since the form was drawn. A list that somebody has open stays as it is.
    if (!select || select.dataset.of === options.text) continue
    select.dataset.of = options.text
    draw(select, options)
  }
}

function choiceFor(rate: HTMLInputElement): HTMLSelectElement {
  const select = document.createElement('select')
  select.ariaLabel = 'Your own taxes'
  select.addEventListener('change', () => {
    rate.value = select.value
    select.value = ''
    rate.dispatchEvent(new Event('input', { bubbles: true }))
  })
  return select
}
