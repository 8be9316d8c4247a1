import { $ } from '../core/page'

export { put, textIn } from '../core/controls'

/** Fills in what the business charges or says there by now, unless somebody has typed something else. */
export function offer(field: HTMLInputElement, text: string): void {
  if (field.value === field.dataset.offered) field.value = field.dataset.offered = text
}

/** Fills in the address of the customer picked. One that was typed stays. */
export function offerEmail(id: string, email: string | null): void {
  const field = $<HTMLInputElement>(id)!
  if (field.value.trim() && field.value !== field.dataset.cpAuto) return
  field.value = field.dataset.cpAuto = email ?? ''
}

/** Takes the address away that came with a customer: nobody else may get their mail. One that was typed stays. */
export function forgetEmail(id: string): void {
  const field = $<HTMLInputElement>(id)!
  if (field.value === field.dataset.cpAuto) field.value = ''
}
