import { isInCanada, salesTax, taxName } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { html } from '../../core/html'
import { $ } from '../../core/page'
import type { Tax } from './work'

/** The first tax is what the business charges this customer, until somebody chooses another. */
export function startTaxes(business: string, customer?: { tax_exempt?: boolean | null }): void {
  const settings = settingsOf(business)
  const { gst, charged } = salesTax(settings, customer)
  const field = $<HTMLSelectElement>('bt-tax')!
  if (!isInCanada(settings)) dropCanadian()
  if (field.value !== (field.dataset.auto ?? field.value)) return
  const rate = String(charged ? gst : 0)
  if (![...field.options].some(({ value }) => value === rate)) {
    field.insertAdjacentHTML(
      'beforeend',
      html`<option value="${rate}" data-own>${taxName(`GST (${rate}%)`, settings)}</option>`.text,
    )
  }
  field.value = field.dataset.auto = rate
}

/** Another country has taxes of its own, and mostly one. */
function dropCanadian(): void {
  for (const field of ['bt-tax', 'bt-tax2']) {
    for (const option of $(field)!.querySelectorAll('option:not([value="0"], [data-own])')) option.remove()
  }
  $('bt-tax2')!.closest<HTMLElement>('.field')!.hidden = true
}

export function taxIn(field: string): Tax {
  const { value, selectedOptions } = $<HTMLSelectElement>(field)!
  return { pct: Number(value) || 0, name: selectedOptions[0]?.text ?? '' }
}
