import Stripe from 'stripe'
import type { Context } from '../context'
import type { Begun, Cards, Checkout } from './cards'
import { TRIAL_ACCOUNT } from './trial-cards'
import { fromUnits, toUnits } from './units'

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
  const read = async ({ id, account }: Begun): Promise<Checkout | null> => {
    try {
      return describe(await sessions.retrieve(id, {}, { stripeAccount: account }), account)
    } catch (error) {
      // Begun with the stand-in, or in an account that has been disconnected.
      const { code, statusCode } = error as Stripe.errors.StripeError
      if (code === 'resource_missing' || code === 'account_invalid' || statusCode === 403) return null
      throw error
    }
  }
  return {
    knows: (account) => !account.startsWith(TRIAL_ACCOUNT),
    read,
    async open({ account, amount, fee, currency, purpose, paidAddress, cancelAddress }) {
      const product = { currency, unit_amount: toUnits(amount, currency), product_data: { name: purpose } }
      const { id, url } = await sessions.create(
        {
          mode: 'payment',
          // What settles days later would leave the invoice open to a second payment.
          allowed_payment_method_types: ['card'],
          line_items: [{ quantity: 1, price_data: product }],
          ...(fee > 0 && { payment_intent_data: { application_fee_amount: toUnits(fee, currency) } }),
          success_url: paidAddress('{CHECKOUT_SESSION_ID}'),
          cancel_url: cancelAddress,
        },
        { stripeAccount: account },
      )
      return { id, url: url! }
    },
    async end(begun) {
      // Only an open one can be ended; what it has become instead is what counts.
      await sessions.expire(begun.id, {}, { stripeAccount: begun.account }).catch((error) => {
        if (!(error instanceof Stripe.errors.StripeError) || (error.statusCode ?? 500) >= 500) throw error
      })
      return read(begun)
    },
    async createAccount({ name, email, country }) {
      const { id } = await stripe.accounts.create({
        type: 'standard',
        country: countryCode(country),
        email: email ?? undefined,
        business_profile: { name: name ?? undefined },
      })
      return id
    },
    async readAccount(account) {
      const known = await stripe.accounts.retrieve(account).catch((error) => {
        if (error.code === 'account_invalid') return null
        throw error
      })
      return known && { enabled: known.charges_enabled, complete: known.details_submitted }
    },
    async questions(account, { back, again }) {
      const link = { account, return_url: back, refresh_url: again, type: 'account_onboarding' as const }
      return (await stripe.accountLinks.create(link)).url
    },
  }
}

function describe(session: Stripe.Checkout.Session, account: string): Checkout {
  const { status, payment_status, amount_total, currency } = session
  const state = payment_status === 'paid' ? 'paid' : status === 'expired' ? 'ended' : 'open'
  return { state, account, amount: fromUnits(amount_total ?? 0, currency ?? 'usd') }
}

/** "Canada" is CA to those who count countries. */
function countryCode(name: string | null): string | undefined {
  const names = new Intl.DisplayNames('en', { type: 'region', fallback: 'none' })
  const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']
  return letters.flatMap((one) => letters.map((other) => one + other)).find((code) => names.of(code) === name)
}
