import { taxLabels } from '../../business/locale/countries'
import { type Place, type Rates, taxName } from '../../business/sales-tax'

/** Calls both taxes in a form what the business's country does, and hides the second where there is none. */
export function nameTaxes(form: Element, place: Place, { gst, pst }: Rates): string {
  const [first, second] = [taxName('GST', place, gst), taxName('PST', place)]
  for (const name of form.querySelectorAll('.ib-tax')) name.textContent = first
  for (const name of form.querySelectorAll('.ib-tax2')) name.textContent = second
  const hasOne = taxLabels(place.country).two === null && pst === 0
  for (const part of form.querySelectorAll<HTMLElement>('[data-tax2]')) part.hidden = hasOne
  return first
}
