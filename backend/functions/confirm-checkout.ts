import type { Context } from '../context'
import { type Begun, type Cards, type Checkout, cardsOf } from '../providers/cards'
import type { ServerFunction } from './function'

/** Puts a card payment into the books when its customer comes back, whatever the provider has told by then. */
export const confirmCheckout: ServerFunction = async ({ body, context }) => {
  const { rows } = await context.database.query<Begun>(
    `select c.id, c.account from card_checkouts c join invoices i on i.id = c.invoice_id
     where c.id = $1 and i.share_token = $2`,
    [String(body.session_id ?? ''), String(body.token ?? '')],
  )
  const begun = rows[0]
  return { ok: begun ? await settleCheckout(context, await cardsOf(context), begun) : false }
}

/** Asks the provider what has become of a payment, and puts it into the books if it is paid. */
export async function settleCheckout(context: Context, cards: Cards, begun: Begun): Promise<boolean> {
  const checkout = await cards.read(begun)
  if (checkout?.state !== 'paid' || checkout.account !== begun.account) return false
  await recordCheckout(context, begun.id, checkout)
  return true
}

/** Lets nobody pay there any more. What was paid counts; false while a payment is on its way. */
export async function closeCheckout(context: Context, cards: Cards, begun: Begun): Promise<boolean> {
  const checkout = await cards.end(begun)
  if (checkout?.state === 'open') return false
  if (checkout?.state === 'paid') await recordCheckout(context, begun.id, checkout)
  else await context.database.query('delete from card_checkouts where id = $1 and payment_id is null', [begun.id])
  return true
}

export async function recordCheckout(
  { database }: Context,
  id: string,
  { amount }: Pick<Checkout, 'amount'>,
): Promise<void> {
  await database.query('select wf.record_card_payment($1, $2)', [id, amount])
}
