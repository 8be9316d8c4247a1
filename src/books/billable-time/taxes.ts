import { isInCanada, salesTax, taxName } from '../../business/sales-tax'
import { settingsOf } from '../../business/settings'
import { html } from '../../core/html'
import { $ } from '../../core/page'
import type { Tax } from './work'

let billed: { tax_exempt?: boolean | null } | undefined

/** Both taxes are what the business charges this customer, or the one before, until somebody chooses others. */
export function startTaxes(business: string, customer = billed): void {
  billed = customer
  const settings = settingsOf(business)
  const { gst, pst, charged, doubled } = salesTax(settings, customer)
  if (!isInCanada(settings)) dropCanadian()
  startTax('bt-tax', charged ? gst : 0, (rate) => taxName(`GST (${rate}%)`, settings))
  startTax('bt-tax2', doubled ? pst : 0, (rate) => taxName(`PST (${rate}%)`, settings))
}

/** The next invoice is for nobody in particular yet. */
export function restartTaxes(business: string): void {
  for (const field of ['bt-tax', 'bt-tax2']) delete $(field)!.dataset.auto
  startTaxes(business, {})
}

function startTax(id: string, pct: number, nameOf: (rate: string) => string): void {
  const field = $<HTMLSelectElement>(id)!
  if (field.value !== (field.dataset.auto ?? field.value)) return
  const rate = String(pct)
  if (![...field.options].some(({ value }) => value === rate)) {
    field.insertAdjacentHTML('beforeend', html`<option value="${rate}" data-own>${nameOf(rate)}</option>`.text)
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
