import type Stripe from 'stripe'
import type { Context } from '../context'
import { cardsOf } from '../providers/cards'
import { fromUnits, toUnits } from '../providers/units'
import { settleCheckout } from './confirm-checkout'
import { noteAccount } from './stripe-connect'
import { returnedOf, stripeEvents } from './stripe-events'

/** What happens in the accounts of the businesses. */
export const stripeWebhook = stripeEvents('stripe', 'STRIPE_WEBHOOK_SECRET', async (context, stripe, event) => {
  await follow(context, stripe, event)
  return event.account ?? null
})

async function follow(context: Context, stripe: Stripe, event: Stripe.Event): Promise<void> {
  const { account } = event
  if (!account) return
  switch (event.type) {
    case 'checkout.session.completed':
    case 'checkout.session.async_payment_succeeded':
      return settle(context, { id: event.data.object.id, account })
    case 'account.updated':
    case 'account.application.deauthorized':
      await noteAccount(context, account)
      return
    case 'charge.refunded':
    case 'refund.created':
    case 'refund.updated':
    case 'refund.failed':
    case 'charge.dispute.created':
    case 'charge.dispute.updated':
    case 'charge.dispute.closed':
    case 'charge.dispute.funds_withdrawn':
    case 'charge.dispute.funds_reinstated': {
      const payment = event.data.object.payment_intent
      if (payment)
        await takeBack(context, stripe, { payment: typeof payment === 'string' ? payment : payment.id, account })
    }
  }
}

/** Payments of other applications in the same account are none of ours. */
async function settle(context: Context, begun: { id: string; account: string }): Promise<void> {
  const ours = await context.database.query('select from card_checkouts where id = $1 and account = $2', [
    begun.id,
    begun.account,
  ])
  if (ours.count > 0) await settleCheckout(context, await cardsOf(context), begun)
}

/** Notes how much of a payment has gone back to the card by now. */
async function takeBack(
  context: Context,
  stripe: Stripe,
  { payment, account }: { payment: string; account: string },
): Promise<void> {
  const options = { stripeAccount: account }
  const [session] = (await stripe.checkout.sessions.list({ payment_intent: payment, limit: 1 }, options)).data
  if (!session) return
  // The news of the payment itself may still be on its way.
  await settle(context, { id: session.id, account })
  const { refunded, disputed, charges } = await returnedOf(stripe, payment, options)
  const currency = session.currency ?? 'usd'
  await context.database.query('select wf.return_card_payment($1, $2, $3)', [
    session.id,
    fromUnits(refunded, currency),
    fromUnits(disputed, currency),
  ])
  const fee = charges.find(({ application_fee }) => application_fee)?.application_fee
  if (fee) await giveFeeBack(context, stripe, session, typeof fee === 'string' ? fee : fee.id)
}

/** As much of the platform's fee as went back of the payment. Stripe knows how much already has. */
async function giveFeeBack(
  { database }: Context,
  stripe: Stripe,
  { id, currency }: Stripe.Checkout.Session,
  fee: string,
): Promise<void> {
  const { rows } = await database.query<{ due: number }>(
    'select round(connection_fee * gone_back, 2)::float as due from card_checkouts where id = $1',
    [id],
  )
  const due = toUnits(rows[0]?.due ?? 0, currency ?? 'usd')
  const { amount_refunded: returned } = await stripe.applicationFees.retrieve(fee)
  if (due <= returned) return
  // Of two events at the same moment one gives back. Stripe refuses another amount under this key, and sends that event again.
  const once = { idempotencyKey: `${fee} ${returned}` }
  await stripe.applicationFees.createRefund(fee, { amount: due - returned }, once)
}
