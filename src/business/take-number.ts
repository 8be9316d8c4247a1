import { supa } from '../core/client'
import { invoiceNumber, nextInvoiceNumber } from './document-number'
import { settingsOf } from './settings'

/**
 * Takes the number of a new invoice from the backend, which gives each out once: call it just before the insert.
 * Without an answer the invoice goes by the fallback, the number that the page expected.
 */
export async function takeInvoiceNumber(
  business: string,
  fallback = nextInvoiceNumber(settingsOf(business)),
): Promise<string> {
  try {
    const { data } = await supa.rpc('allocate_invoice_no', { p_owner: business })
    if (typeof data?.n !== 'number') return fallback
    return data.number || invoiceNumber(settingsOf(business), data.n)
  } catch {
    return fallback
  }
}
