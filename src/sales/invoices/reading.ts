import { supa } from '../../core/client'
import { hydrateContactEmail } from '../contact-email'
import type { Invoice, WholeInvoice } from './invoice'

/** All invoices of a business, the latest first. */
export async function readInvoices(owner: string): Promise<Invoice[]> {
  const { data, error } = await supa.rpc('list_invoices', { p_owner: owner })
  if (error) throw new Error(error.message)
  return data
}

/** The invoice as it is now, with everything on it and its customer's address. */
export async function wholeInvoice(id: string): Promise<WholeInvoice> {
  const { data, error } = await supa.from('invoices').select('*').eq('id', id).single()
  if (error) throw new Error(error.message)
  await hydrateContactEmail([data])
  return data
}
