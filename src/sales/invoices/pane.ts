import { $ } from '../../core/page'
import { panesOf, type Reveal } from '../panes'
import type { WholeInvoice } from './invoice'

/** The element that the invoice form is mounted on, with what the form offers the pages around it. */
export interface InvoiceForm extends HTMLElement {
  _loadInvoice?: (invoice: WholeInvoice) => void
  _resetNew?: () => void
  _newId?: string | null
}

declare global {
  interface Window {
    __invReveal?: Reveal | null
  }
}

export const invoiceForm = () => $<InvoiceForm>('inv-builder')

export const panes = panesOf({
  list: 'invoices-body',
  form: 'inv-builder',
  single: 'inv-detail',
  first: 'ib-customer',
  reveal: () => window.__invReveal,
})

export function showForm(invoice: WholeInvoice): void {
  panes.showForm(() => invoiceForm()?._loadInvoice?.(invoice))
}
