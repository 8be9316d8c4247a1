import type { Context } from '../context'
import { type Checkout, readCheckout } from '../providers/cards'
import type { ServerFunction } from './function'

/** Puts a card payment into the books when its customer comes back, whatever the provider has told by then. */
export const confirmCheckout: ServerFunction = async ({ body, context }) => {
  const { rows } = await context.database.query<{ id: string; account: string }>(
    `select c.id, c.account from card_checkouts c join invoices i on i.id = c.invoice_id
     where c.id = $1 and i.share_token = $2`,
    [String(body.session_id ?? ''), String(body.token ?? '')],
  )
  const begun = rows[0]
  const checkout = begun && (await readCheckout(context, begun.id))
  if (checkout?.state !== 'paid' || checkout.account !== begun?.account) return { ok: false }
  await recordCheckout(context, begun.id, checkout)
  return { ok: true }
}

export async function recordCheckout(
  { database }: Context,
  id: string,
  { amount }: Pick<Checkout, 'amount'>,
): Promise<void> {
  await database.query('select wf.record_card_payment($1, $2)', [id, amount])
}
