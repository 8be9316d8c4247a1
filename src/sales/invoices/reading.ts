import { supa } from '../../core/client'
import { pageAll } from '../../core/reading'
import { hydrateContactEmail } from '../contact-email'
import { type Invoice, LISTED, type WholeInvoice } from './invoice'

/** All invoices of a business, the latest first. */
export function readInvoices(owner: string): Promise<Invoice[]> {
  return pageAll<Invoice>((from, to) =>
    supa
      .from('invoices')
      .select(LISTED.join(', ') as '*')
      .eq('owner', owner)
      .order('issued_on', { ascending: false })
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )
}

/** The invoice as it is now, with everything on it and its customer's address. */
export async function wholeInvoice(id: string): Promise<WholeInvoice> {
  const { data, error } = await supa.from('invoices').select('*').eq('id', id).single()
  if (error) throw new Error(error.message)
  await hydrateContactEmail([data])
  return data
}
