import { $ } from '../core/page'

export { put, textIn } from '../core/controls'

/** Fills in the address of the customer picked. One that was typed stays. */
export function offerEmail(id: string, email: string | null): void {
  const field = $<HTMLInputElement>(id)!
  if (email == null || (field.value.trim() && field.value !== field.dataset.cpAuto)) return
  field.value = email
  field.dataset.cpAuto = email
}

/** Takes the address of the customer picked away again, but never one that was typed. */
export function forgetEmail(id: string): void {
  const field = $<HTMLInputElement>(id)!
  if (field.value === field.dataset.cpAuto) field.value = ''
}
