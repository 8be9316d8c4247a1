import { openShare } from '../../business/share/share'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { hasChanged } from '../../core/has-changed'
import type { Invoice } from './invoice'
import { invoices } from './list'
import { called } from './naming'

/** Makes a draft an invoice that is waiting to be paid. False when nothing was changed. */
export async function markSent(invoice: Invoice): Promise<boolean> {
  const title = `Mark ${called(invoice)} as sent?`
  const note = "You can record payments once it's sent."
  if (!(await openDialog({ title, note, okText: 'Mark sent' }))) return false
  // Somebody else may have sent it by now, and the customer paid.
  const draft = supa.from('invoices').update({ status: 'unpaid' }).eq('id', invoice.id).eq('status', 'draft')
  if (!(await hasChanged(draft.select('id')))) return false
  await invoices.renew(invoice.id)
  // It is sent, whatever the answer is and whether there is one.
  void offerLink(invoice)
  return true
}

async function offerLink(invoice: Invoice): Promise<void> {
  const title = 'Sent ✓ — open the share link to send it to your customer now?'
  if (await openDialog({ title, okText: 'Open share link', cancelText: 'Not now' })) shareInvoice(invoice)
}

/** Opens the window with the customer's link; `pay` offers to take the card payment on this device. */
export function shareInvoice({ id, number, customer_name, customer_email }: Invoice, pay = false): void {
  openShare('invoice', id, number, customer_name, { email: customer_email, pay })
}
