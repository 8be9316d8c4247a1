import Stripe from 'stripe'
import type { Context } from '../context'
import { readSecrets, type SecretName } from '../providers/secrets'
import { stripeClient } from '../providers/stripe'
import { reports, type ServerFunction } from './function'

type Follow = (context: Context, stripe: Stripe, event: Stripe.Event) => Promise<string | null>

/** An event that can't be followed before somebody has seen to it. Stripe needn't send it again, but may be told to. */
export class Unclear extends Error {}

/**
 * Stripe tells that something has changed. What an event says may be old by the time it comes, so it only names what to
 * ask about: events may come twice, late and in any order. `follow` answers what to keep beside the event.
 */
export function stripeEvents(source: string, signedWith: SecretName, follow: Follow): ServerFunction {
  return reports(async ({ text, caller, context }) => {
    const { STRIPE_SECRET_KEY: key, [signedWith]: secret } = await readSecrets(context)
    if (!key || !secret) return new Response('The signing secret isn’t set.', { status: 503 })
    let event: Stripe.Event
    try {
      event = Stripe.webhooks.constructEvent(text, caller.headers?.['stripe-signature'] ?? '', secret)
    } catch {
      return new Response('This event isn’t signed by Stripe.', { status: 400 })
    }
    const note = (status: string, detail: string | null) =>
      context.database.query(
        `insert into webhook_events (source, event, type, status, detail) values ($1, $2, $3, $4, $5)
         on conflict (source, event) do update set status = excluded.status, detail = excluded.detail`,
        [source, event.id, event.type, status, detail],
      )
    const known = await context.database.query(
      `select from webhook_events where source = $1 and event = $2 and status = 'received'`,
      [source, event.id],
    )
    if (known.count > 0) return new Response('Known')
    try {
      await note('received', await follow(context, stripeClient(context, key), event))
      return new Response('Received')
    } catch (error) {
      const { message } = error as Error
      console.error(`Stripe’s event ${event.id} (${event.type}) couldn’t be followed: ${message}`)
      await note('error', message)
      // Otherwise Stripe sends it again.
      return error instanceof Unclear ? new Response(message) : new Response('Try again later.', { status: 500 })
    }
  })
}

const NOT_TAKEN = ['won', 'prevented', 'warning_needs_response', 'warning_under_review', 'warning_closed']

/** How much of a payment has gone back to the card by now, in the smallest unit of its currency. */
export async function returnedOf(stripe: Stripe, payment: string, options: Stripe.RequestOptions = {}) {
  const charges = await stripe.charges.list({ payment_intent: payment, limit: 100 }, options)
  const disputes = await stripe.disputes.list({ payment_intent: payment, limit: 100 }, options)
  const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0)
  return {
    charges: charges.data,
    refunded: sum(charges.data.map(({ amount_refunded }) => amount_refunded)),
    disputed: sum(disputes.data.filter(({ status }) => !NOT_TAKEN.includes(status)).map(({ amount }) => amount)),
  }
}
