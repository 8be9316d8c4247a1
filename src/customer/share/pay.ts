import { balanceOf } from '../../business/owed'
import { money2 } from '../../core/money'
import { $, leaveFor, say } from '../../core/page'
import type { PlainClient } from '../../core/plain-client'
import { webAddress } from '../../core/web-address'
import { link } from '../link'
import type { SharedInvoice } from './document'

interface Checkout {
  url?: string
  error?: string
  /** Paid, cancelled or deleted since this page was opened. */
  settled?: boolean
  /** Another amount is left than this page shows. */
  changed?: boolean
  /** Somebody is paying it by card. */
  underway?: boolean
  /** Cards aren't taken for it. */
  tooSmall?: boolean
}

/**
 * After a payment the invoice must not be read before the money stands on it. Answers whether it does; whatever comes of it, the
 * invoice is shown.
 */
export async function confirmPayment(client: PlainClient, token: string): Promise<boolean> {
  const session_id = link.get('session_id')
  if (link.get('paid') !== '1' || !session_id) return false
  const { data } = await client.invoke<{ ok?: boolean }>('confirm-checkout', { token, session_id })
  return data?.ok === true
}

/** Leaves for the payment page: the card provider's, else the one that the business keeps itself. */
export async function pay(
  client: PlainClient,
  token: string,
  invoice: SharedInvoice,
  showAgain: (isChanged?: boolean) => void,
): Promise<void> {
  const button = $('pay')!
  // A second press would open another payment page and close the one that the first leads to.
  if (button.ariaBusy) return
  button.ariaBusy = 'true'
  const fail = (text: string) => {
    button.ariaBusy = null
    say('pay-msg', text, 'err')
  }
  say('pay-msg', 'Redirecting to secure checkout…')
  const ownPage = webAddress(invoice.pay_url)
  const balance = money2(balanceOf(invoice))
  try {
    const { data, error, status } = await client.invoke<Checkout>('create-checkout', { token, balance })
    // Nobody answered, which says nothing about whether the business takes cards.
    if (!status) throw error
    if (data?.settled || data?.changed) return showAgain(data.changed)
    const address = data?.url || (!data?.underway && ownPage)
    if (address) return leaveFor(address)
    if (data?.underway || data?.tooSmall) {
      return fail(`This can't be paid by card right now (${data.error}). Please contact the sender.`)
    }
    const reason = data?.error || error?.message
    fail(`Online payment isn't set up yet${reason ? ` (${reason})` : ''}. Please contact the sender.`)
  } catch {
    if (ownPage) return leaveFor(ownPage)
    fail("Couldn't start checkout. Please contact the sender.")
  }
}
