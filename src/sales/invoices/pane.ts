import { $ } from '../../core/page'
import type { WholeInvoice } from './invoice'

/** The element that the invoice form is mounted on, with what the form offers the pages around it. */
export interface InvoiceForm extends HTMLElement {
  _loadInvoice?: (invoice: WholeInvoice) => void
  _resetNew?: () => void
  _newId?: string | null
  _backBar?: HTMLElement | null
}

declare global {
  interface Window {
    /** How the list's toolbar changes between the list and the form. */
    __invReveal?: { openForm?: () => void; collapseForm?: () => void } | null
  }
}

export const invoiceForm = () => $<InvoiceForm>('inv-builder')
export const listPanel = () => $('invoices-body')?.closest<HTMLElement>('.panel')

/** The view shows one of three: the list, the form or a single invoice. */
export function showList(): void {
  leavePreview()
  invoiceForm()?._resetNew?.()
  if (window.__invReveal?.collapseForm) window.__invReveal.collapseForm()
  else showOnly(listPanel())
  window.scrollTo(0, 0)
}

export function showForm(invoice: WholeInvoice): void {
  leavePreview()
  const form = invoiceForm()
  form?._loadInvoice?.(invoice)
  if (window.__invReveal?.openForm) window.__invReveal.openForm()
  else showOnly(form)
  const top = form?._backBar ?? form
  top?.scrollIntoView({ block: 'start' })
  form?.querySelector('h2')?.focus({ preventScroll: true })
}

/** The empty place for a single invoice. */
export function showPreviewPane(): HTMLElement | null {
  const pane = $('inv-detail')
  pane?.replaceChildren()
  showOnly(pane)
  window.scrollTo(0, 0)
  return pane
}

function leavePreview(): void {
  const pane = $('inv-detail')
  pane?.replaceChildren()
  if (pane) pane.hidden = true
}

function showOnly(shown: HTMLElement | null | undefined): void {
  const form = invoiceForm()
  for (const part of [listPanel(), form, $('inv-detail')]) if (part) part.hidden = part !== shown
  if (form?._backBar) form._backBar.hidden = form !== shown
}
