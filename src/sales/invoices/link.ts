import { documentLink } from '../../business/share/link'
import { supa } from '../../core/client'
import { mintToken } from '../token'
import type { WholeInvoice } from './invoice'

/** Where the customer sees and pays the invoice. It throws when that link could not be made to work. */
export async function invoiceLink(invoice: Pick<WholeInvoice, 'id' | 'share_token'>): Promise<string> {
  return documentLink('invoice', await ensureInvoiceToken(invoice))
}

/** The invoice's token; the first one stays, whoever made it. */
async function ensureInvoiceToken(invoice: Pick<WholeInvoice, 'id' | 'share_token'>): Promise<string> {
  if (invoice.share_token) return invoice.share_token
  const row = () => supa.from('invoices')
  const written = await row().update({ share_token: mintToken() }).eq('id', invoice.id).is('share_token', null)
  const stored = written.error ? null : await row().select('share_token').eq('id', invoice.id).single()
  const token = stored?.data?.share_token
  if (!token) {
    throw new Error(
      "The customer's link could not be saved, so nothing was sent. Check your connection, then try again.",
    )
  }
  invoice.share_token = token
  return token
}
