import type { Invoice } from './invoice'

type Named = Pick<Invoice, 'number' | 'customer_name'>

/** The line under a dialog's title that says which invoice it is about. */
export function lineFor({ number, customer_name }: Named): string {
  return [number, customer_name].filter(Boolean).join(' · ')
}

/** How a question names an invoice: "invoice INV-204 for Osei Dental". */
export function called({ number, customer_name }: Named): string {
  return [number ? `invoice ${number}` : 'the invoice without a number', customer_name && `for ${customer_name}`]
    .filter(Boolean)
    .join(' ')
}
