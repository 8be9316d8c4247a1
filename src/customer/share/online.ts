import { webAddress } from '../../core/web-address'

/** By card, or on a page that the business keeps itself. */
export function canPayOnline(invoice: { takes_cards?: boolean; pay_url?: string | null }): boolean {
  return invoice.takes_cards !== false || Boolean(webAddress(invoice.pay_url))
}
