/*
 * Implements `Cards` on Stripe's hosted checkout. Checkout calls name the connected account in
 * `stripeAccount`, so a session can only be found again together with the account it was opened
 * in, which is why `Begun` carries both. Amounts pass through `toUnits` on the way out and
 * `fromUnits` on the way back, and Stripe's errors become `TooSmall`, `NoAccess` or null where the
 * caller can act on them.
 */
import Stripe from 'stripe'
import type { Context } from '../context'
import { type Begun, type Cards, type Checkout, NoAccess, TooSmall } from './cards'
import { TRIAL_ACCOUNT } from './trial-cards'
import { fromUnits, toUnits } from './units'

/**
 * `STRIPE_URL` replaces host, port and protocol together; without it the library keeps its own
 * address.
 */
export function stripeClient({ settings }: Context, key: string): Stripe {
  const { STRIPE_URL } = settings.environment
  const elsewhere = STRIPE_URL ? new URL(STRIPE_URL) : null
  return new Stripe(key, {
    timeout: 20_000,
    telemetry: false,
    ...(elsewhere && {
      host: elsewhere.hostname,
      port: elsewhere.port,
      protocol: elsewhere.protocol === 'http:' ? 'http' : 'https',
    }),
  })
}

/** Card payments through Stripe, each into the business's own connected account. */
export function stripeCards(context: Context, key: string): Cards {
  const stripe = stripeClient(context, key)
  const { sessions } = stripe.checkout
  // Accounts made by `trialCards` carry this prefix. Stripe has never heard of them, so `read`
  // answers null without asking.
  const knows = (account: string) => !account.startsWith(TRIAL_ACCOUNT)
  const read = async ({ id, account }: Begun): Promise<Checkout | null> => {
    if (!knows(account)) return null
    try {
      return describe(await sessions.retrieve(id, {}, { stripeAccount: account }), account)
    } catch (error) {
      const { code, statusCode, message } = error as Stripe.errors.StripeError
      if (code === 'resource_missing') return null
      // Lost access to the account is told apart from other failures, which go on unchanged.
      throw code === 'account_invalid' || statusCode === 403 ? new NoAccess(message) : error
    }
  }
  return {
    knows,
    read,
    // The fee is left out entirely when it is zero. Stripe fills in the session's id where the
    // placeholder stands in the address, since the id doesn't exist yet when the address is made.
    async open({ account, amount, fee, currency, purpose, paidAddress, cancelAddress }) {
      const product = { currency, unit_amount: toUnits(amount, currency), product_data: { name: purpose } }
      const page = {
        mode: 'payment' as const,
        // What settles days later would leave the invoice open to a second payment.
        allowed_payment_method_types: ['card' as const],
        line_items: [{ quantity: 1, price_data: product }],
        ...(fee > 0 && { payment_intent_data: { application_fee_amount: toUnits(fee, currency) } }),
        success_url: paidAddress('{CHECKOUT_SESSION_ID}'),
        cancel_url: cancelAddress,
      }
      const { id, url } = await sessions.create(page, { stripeAccount: account }).catch((error) => {
        throw error.code === 'amount_too_small' ? new TooSmall(error.message) : error
      })
      return { id, url: url! }
    },
    async end(begun) {
      // Only an open one can be ended; what it has become instead is what counts.
      await sessions.expire(begun.id, {}, { stripeAccount: begun.account }).catch((error) => {
        // An error without a status, such as a broken connection, counts as 500 and is thrown. A
        // lower one, as for a session that is already paid, is passed over, and `read` below tells
        // the state.
        if (!(error instanceof Stripe.errors.StripeError) || (error.statusCode ?? 500) >= 500) throw error
      })
      return read(begun)
    },
    async createAccount({ name, email, country }) {
      const { id } = await stripe.accounts.create({
        type: 'standard',
        country,
        email: email ?? undefined,
        business_profile: { name: name ?? undefined },
      })
      return id
    },
    // Null means that Stripe doesn't accept the account for this key; other errors are thrown.
    async readAccount(account) {
      const known = await stripe.accounts.retrieve(account).catch((error) => {
        if (error.code === 'account_invalid') return null
        throw error
      })
      return known && { enabled: known.charges_enabled, complete: known.details_submitted }
    },
    // Stripe sends people to `again` when the link has expired or was already used, and to `back`
    // when they leave the questions.
    async questions(account, { back, again }) {
      const link = { account, return_url: back, refresh_url: again, type: 'account_onboarding' as const }
      return (await stripe.accountLinks.create(link)).url
    },
  }
}

function describe(session: Stripe.Checkout.Session, account: string): Checkout {
  const { status, payment_status, amount_total, currency } = session
  // Payment is looked at first, so a paid session is never reported as ended. One that is complete
  // but still unpaid counts as open.
  const state = payment_status === 'paid' ? 'paid' : status === 'expired' ? 'ended' : 'open'
  return { state, account, amount: fromUnits(amount_total ?? 0, currency ?? 'usd') }
}
