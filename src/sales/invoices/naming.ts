import type { Invoice } from './invoice'

/** How a question names an invoice: "invoice INV-204 for Osei Dental". */
export function called({ number, customer_name }: Pick<Invoice, 'number' | 'customer_name'>): string {
  return [number ? `invoice ${number}` : 'the invoice without a number', customer_name && `for ${customer_name}`]
    .filter(Boolean)
    .join(' ')
}
