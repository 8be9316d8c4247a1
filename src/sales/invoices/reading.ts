import { supa } from '../../core/client'
import { hydrateContactEmail } from '../contact-email'
import type { WholeInvoice } from './invoice'

/** The invoice as it is now, with everything on it and its customer's address. */
export async function wholeInvoice(id: string): Promise<WholeInvoice> {
  const { data, error } = await supa.from('invoices').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (!data) throw new Error('This invoice no longer exists. Reload the page.')
  await hydrateContactEmail([data])
  return data
}
