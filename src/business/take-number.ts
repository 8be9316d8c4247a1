import { supa } from '../core/client'
import { estimateNumber, invoiceNumber, nextEstimateNumber, nextInvoiceNumber } from './document-number'
import { settingsOf } from './settings'

/**
 * Takes the number of a new invoice from the backend, which gives each out once: call it just before the insert.
 * Without an answer the invoice goes by the fallback, the number that the page expected.
 */
export function takeInvoiceNumber(
  business: string,
  fallback = nextInvoiceNumber(settingsOf(business)),
): Promise<string> {
  return take('allocate_invoice_no', business, invoiceNumber, fallback)
}

/** The same for a new estimate. */
export function takeEstimateNumber(
  business: string,
  fallback = nextEstimateNumber(settingsOf(business)),
): Promise<string> {
  return take('allocate_estimate_no', business, estimateNumber, fallback)
}

async function take(
  procedure: 'allocate_invoice_no' | 'allocate_estimate_no',
  business: string,
  numbered: typeof invoiceNumber,
  fallback: string,
): Promise<string> {
  try {
    const { data } = await supa.rpc(procedure, { p_owner: business })
    if (typeof data?.n !== 'number') return fallback
    return data.number || numbered(settingsOf(business), data.n)
  } catch {
    return fallback
  }
}
