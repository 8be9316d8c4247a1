import { uuid } from '../../../core/device/ids'
import type { WholeInvoice } from '../invoice'

/** What the page's invoice form is about. */
export const writing = {
  /** Whose invoice it is. On the operator's form the business changes. */
  business: () => '',
  /** The stored invoice that is being changed; none while a new one is written. */
  invoice: null as WholeInvoice | null,
  /** A new invoice keeps its id through every try to save it, so that one whose answer was lost isn't stored twice. */
  newId: '',
  /** The number that the page expects the invoice to get. The database gives it out; another one was typed by hand. */
  nextNumber: '',
  tried: false,
  /** Finds out whom the customer's name means, and with it which taxes they are charged. */
  recognise: async () => {},
  /** Whether its customer is charged no tax. */
  exempt: false,
  /** Whether the person has been told which names the catalogue will learn. */
  newItemsTold: false,
  /** While it is being saved the form turns to no other invoice. */
  saving: false,
}

export function begin(invoice: WholeInvoice | null): void {
  Object.assign(writing, { invoice, newId: uuid(), tried: false, newItemsTold: false, exempt: false })
}
