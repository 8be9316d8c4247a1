import { supa } from '../../core/client'
import { hydrateContactEmail } from '../contact-email'
import type { Invoice, WholeInvoice } from './invoice'

/** All invoices of a business, the latest first. Whoever still owes can be written to. */
export async function readInvoices(owner: string): Promise<Invoice[]> {
  const { data, error } = await supa.rpc('list_invoices', { p_owner: owner })
  if (error) throw new Error(error.message)
  const invoices: Invoice[] = data
  await hydrateContactEmail(invoices.filter(({ status }) => status !== 'paid'))
  return invoices
}

/** The invoice as it is now, with everything on it and its customer's address. Null when it is gone. */
export async function invoiceNow(id: string): Promise<WholeInvoice | null> {
  const { data, error } = await supa.from('invoices').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (data) await hydrateContactEmail([data])
  return data
}

/** The same for what can't be done without it. */
export async function wholeInvoice(id: string): Promise<WholeInvoice> {
  const invoice = await invoiceNow(id)
  if (!invoice) throw new Error('This invoice no longer exists. Reload the page.')
  return invoice
}
