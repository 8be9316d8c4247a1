import type Stripe from 'stripe'
import type { Context } from '../context'
import { cardsOf, NoAccess } from '../providers/cards'
import { fromUnits, toUnits } from '../providers/units'
import { recordCheckout, settleCheckout } from './confirm-checkout'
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
    case 'checkout.session.async_payment_succeeded': {
      const { id, payment_intent: payment, payment_status, amount_total, currency } = event.data.object
      try {
        await settle(context, { id, account })
      } catch (error) {
        if (!(error instanceof NoAccess)) throw error
        // The business parted from the platform after this was paid and signed, and nobody can be asked any more.
        if (payment_status === 'paid')
          await recordCheckout(context, id, { amount: fromUnits(amount_total ?? 0, currency ?? 'usd') })
        return
      }
      // Of a job's fee less may have been left by then than was taken.
      if (payment && (await isIntroduced(context, id)))
        await takeBack(context, stripe, { payment: idOf(payment), account })
      return
    }
    case 'account.updated':
      await noteAccount(context, account)
      return
    case 'account.application.deauthorized':
      // Told late, it may find the account connected again.
      if (!(await noteAccount(context, account)))
        await context.database.query('select wf.end_card_account($1)', [account])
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
      if (payment) await takeBack(context, stripe, { payment: idOf(payment), account })
    }
  }
}

const idOf = (named: string | { id: string }) => (typeof named === 'string' ? named : named.id)

async function isIntroduced({ database }: Context, checkout: string): Promise<boolean> {
  const found = await database.query('select from card_checkouts where id = $1 and introduction is not null', [
    checkout,
  ])
  return found.count > 0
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
  if (fee) await giveFeeBack(context, stripe, session, idOf(fee))
}

/** What was taken of the payment as the platform's fee and isn't due any more. Stripe knows how much has gone back already. */
async function giveFeeBack(
  { database }: Context,
  stripe: Stripe,
  { id, currency }: Stripe.Checkout.Session,
  fee: string,
): Promise<void> {
  const { rows } = await database.query<{ kept: number }>(
    'select round(connection_fee * (1 - gone_back), 2)::float as kept from card_checkouts where id = $1',
    [id],
  )
  if (!rows[0]) return
  const { amount, amount_refunded: returned } = await stripe.applicationFees.retrieve(fee)
  const due = amount - toUnits(rows[0].kept, currency ?? 'usd')
  if (due <= returned) return
  // Of two events at the same moment one gives back. Stripe refuses another amount under this key, and sends that event again.
  const once = { idempotencyKey: `${fee} ${returned}` }
  await stripe.applicationFees.createRefund(fee, { amount: due - returned }, once)
}
