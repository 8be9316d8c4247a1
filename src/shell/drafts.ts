import { hasView, showView } from '../core/page'
import { toast } from '../core/toast'
import { run } from './areas'

/** Shows an invoice, ready to be looked over and sent. */
export async function openInvoice(id: string): Promise<void> {
  showView('view-invoices')
  await run('previewInvoice', id)
}

/** Tells of a new draft invoice and leads to it, where the page has invoices. */
export function tellOfDraft(text: string, id: string): void {
  toast(text, hasView('view-invoices') ? { label: 'Open it', go: () => openInvoice(id) } : undefined)
}
