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
  return take('allocate_invoice_no', business, invoiceNumber).catch(() => fallback)
}

/** The same for a new estimate. */
export function takeEstimateNumber(
  business: string,
  fallback = nextEstimateNumber(settingsOf(business)),
): Promise<string> {
  return take('allocate_estimate_no', business, estimateNumber).catch(() => fallback)
}

async function take(
  procedure: 'allocate_invoice_no' | 'allocate_estimate_no',
  business: string,
  numbered: typeof invoiceNumber,
): Promise<string> {
  const { data, error } = await supa.rpc(procedure, { p_owner: business })
  if (error) throw error
  if (typeof data?.n !== 'number') throw new Error('no number could be had. Try again in a moment.')
  return data.number || numbered(settingsOf(business), data.n)
}
