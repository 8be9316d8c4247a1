import Stripe from 'stripe'
import type { Context } from '../context'
import { cardsOf } from '../providers/cards'
import { readSecrets } from '../providers/secrets'
import { stripeClient } from '../providers/stripe'
import { fromUnits, toUnits } from '../providers/units'
import { settleCheckout } from './confirm-checkout'
import type { ServerFunction } from './function'
import { noteAccount } from './stripe-connect'

/**
 * Stripe tells that something has changed. What an event says may be old by the time it comes, so it only names what to
 * ask about: events may come twice, late and in any order.
 */
export const stripeWebhook: ServerFunction = async ({ text, caller, context }) => {
  const { STRIPE_SECRET_KEY: key, STRIPE_WEBHOOK_SECRET: secret } = await readSecrets(context)
  if (!key || !secret) return new Response('The signing secret isn’t set.', { status: 503 })
  let event: Stripe.Event
  try {
    event = Stripe.webhooks.constructEvent(text, caller.headers?.['stripe-signature'] ?? '', secret)
  } catch {
    return new Response('This event isn’t signed by Stripe.', { status: 400 })
  }
  const known = await context.database.query(
    `select from webhook_events where source = 'stripe' and event = $1 and status = 'received'`,
    [event.id],
  )
  if (known.count > 0) return new Response('Known')
  try {
    await follow(context, stripeClient(context, key), event)
    await note(context, event, 'received', event.account ?? null)
    return new Response('Received')
  } catch (error) {
    const { message } = error as Error
    console.error(`Stripe’s event ${event.id} (${event.type}) couldn’t be followed: ${message}`)
    await note(context, event, 'error', message)
    // Stripe sends it again.
    return new Response('Try again later.', { status: 500 })
  }
}

async function note(context: Context, { id, type }: Stripe.Event, status: string, detail: string | null) {
  await context.database.query(
    `insert into webhook_events (source, event, type, status, detail) values ('stripe', $1, $2, $3, $4)
     on conflict (source, event) do update set status = excluded.status, detail = excluded.detail`,
    [id, type, status, detail],
  )
}

async function follow(context: Context, stripe: Stripe, event: Stripe.Event): Promise<void> {
  const { account } = event
  if (!account) return
  switch (event.type) {
    case 'checkout.session.completed':
    case 'checkout.session.async_payment_succeeded':
      return settle(context, { id: event.data.object.id, account })
    case 'account.updated':
      await noteAccount(context, account)
      return
    case 'account.application.deauthorized':
      await context.database.query(
        'update client_settings set stripe_account_id = null, stripe_charges_enabled = false where stripe_account_id = $1',
        [account],
      )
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

const NOT_TAKEN = ['won', 'prevented', 'warning_needs_response', 'warning_under_review', 'warning_closed']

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
  const charges = await stripe.charges.list({ payment_intent: payment, limit: 100 }, options)
  const disputes = await stripe.disputes.list({ payment_intent: payment, limit: 100 }, options)
  const sum = (amounts: number[]) =>
    fromUnits(
      amounts.reduce((total, amount) => total + amount, 0),
      session.currency ?? 'usd',
    )
  await context.database.query('select wf.return_card_payment($1, $2, $3)', [
    session.id,
    sum(charges.data.map(({ amount_refunded }) => amount_refunded)),
    sum(disputes.data.filter(({ status }) => !NOT_TAKEN.includes(status)).map(({ amount }) => amount)),
  ])
  const fee = charges.data.find(({ application_fee }) => application_fee)?.application_fee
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
  // Two events about the same refund give it back once.
  const once = { idempotencyKey: `${fee} ${returned} ${due}` }
  await stripe.applicationFees.createRefund(fee, { amount: due - returned }, once)
}
