import type Stripe from 'stripe'
import type { Context } from '../context'
import { fromUnits } from '../providers/units'
import { rewardReferrers } from './refer-and-save'
import { returnedOf, stripeEvents, Unclear } from './stripe-events'

/**
 * What happens in the platform's own account: businesses subscribe there. Whatever an event is about, it ends as a row of
 * `subscription_events`, from which the partners' commissions follow.
 */
export const subscriptionEvents = stripeEvents(
  'subscriptions',
  'STRIPE_SUBSCRIPTIONS_SECRET',
  async (context, stripe, event) => {
    const account = event.account ? null : await follow(context, stripe, event)
    if (!account) return null
    await context.database.query('select wf.run_subscriptions($1)', [account])
    await rewardReferrers(context, stripe, account)
    return account
  },
)

/** Answers whose subscription it was about, if any. */
async function follow(context: Context, stripe: Stripe, event: Stripe.Event): Promise<string | null> {
  switch (event.type) {
    case 'customer.subscription.created':
    case 'customer.subscription.updated':
    case 'customer.subscription.deleted':
      return noteSubscription(context, stripe, event.data.object.id)
    case 'invoice.paid':
      return notePayment(context, stripe, event.data.object.id)
    // A payment may be booked, and converted, only after it was told.
    case 'charge.updated':
    case 'charge.refunded':
    case 'refund.updated':
    case 'refund.failed':
    case 'charge.dispute.created':
    case 'charge.dispute.closed':
    case 'charge.dispute.funds_withdrawn':
    case 'charge.dispute.funds_reinstated': {
      const intent = idOf(event.data.object.payment_intent)
      if (!intent) return null
      const payment = { type: 'payment_intent', payment_intent: intent } as const
      const [paid] = (await stripe.invoicePayments.list({ payment, limit: 1 })).data
      return paid ? notePayment(context, stripe, idOf(paid.invoice)!, { intent, at: event.created }) : null
    }
    default:
      return null
  }
}

async function noteSubscription(context: Context, stripe: Stripe, id: string): Promise<string> {
  const expand = ['customer', 'items.data.price.product', 'discounts.source.coupon']
  const subscription = await stripe.subscriptions.retrieve(id, { expand })
  const account = await subscriberOf(context, id, subscription.customer)
  const { status, start_date, trial_end, ended_at, items } = subscription
  // It begins with its first payment or trial, and whoever never came to that hasn't left either.
  if (status.startsWith('incomplete')) return account
  const product = items.data[0]?.price.product
  const plan = typeof product === 'object' && 'name' in product ? product.name : undefined
  const price = monthOf(subscription)
  await note(context, { kind: 'started', id, subscription: id, account, plan, price, at: start_date, until: trial_end })
  if (ended_at) await note(context, { kind: 'ended', id, subscription: id, account, at: ended_at })
  return account
}

const MONTHS = { day: 12 / 365.25, week: 84 / 365.25, month: 1, year: 12 }

/** What a month of the plan costs from now on, with the discounts that keep running. Some plans go by use, and have no price. */
function monthOf({ items, discounts = [], currency }: Stripe.Subscription): number | undefined {
  const prices = items.data.map(({ price: { unit_amount: amount, recurring }, quantity = 1 }) => {
    const months = recurring && MONTHS[recurring.interval as keyof typeof MONTHS] * recurring.interval_count
    return amount == null || !months ? Number.NaN : (amount * quantity) / months
  })
  const full = prices.reduce((sum, price) => sum + price, 0)
  const less = discounts.reduce((rest, discount) => {
    const coupon = typeof discount === 'string' ? null : discount.source.coupon
    if (!coupon || typeof coupon === 'string' || coupon.duration === 'once') return rest
    return Math.max(0, rest * (1 - (coupon.percent_off ?? 0) / 100) - (coupon.amount_off ?? 0))
  }, full)
  return Number.isNaN(less) ? undefined : fromUnits(Math.round(less), currency)
}

/** What was paid for a subscription, and what of it went back to the card. Sales tax is nobody's income. */
async function notePayment(
  context: Context,
  stripe: Stripe,
  id: string,
  returned?: { intent: string; at: number },
): Promise<string | null> {
  const invoice = await stripe.invoices.retrieve(id, { expand: ['customer'] })
  const { amount_paid, subtotal, total, total_excluding_tax, currency, lines } = invoice
  const subscription = idOf(invoice.parent?.subscription_details?.subscription)
  const at = invoice.status_transitions.paid_at
  // Credit may pay for a month, also what is left of a larger plan: then nothing came in, and the business is a paying one all the same.
  // A coupon may make it free. Trials come to nothing.
  const free = total <= 0 && subtotal > 0
  const isTrial = total === 0 && !free && !lines.data.some(({ amount }) => amount > 0)
  if (!subscription || isTrial || !at) return null
  const account = await subscriberOf(context, subscription, invoice.customer)
  const until = Math.max(...lines.data.map(({ period }) => period.end))
  if (total <= 0) {
    await note(context, { kind: 'paid', id, subscription, account, amount: 0, free, at, until })
    return account
  }
  const rate = await rateOf(stripe, returned?.intent ?? (await intentOf(stripe, id)))
  const untaxed = (units: number) =>
    Number((fromUnits((units * (total_excluding_tax ?? total)) / total, currency) * rate).toFixed(2))
  await note(context, { kind: 'paid', id, subscription, account, amount: untaxed(amount_paid), rate, at, until })
  if (returned) {
    const { refunded, disputed } = await returnedOf(stripe, returned.intent)
    const amount = untaxed(Math.min(refunded + disputed, amount_paid))
    await note(context, { kind: 'refunded', id, subscription, account, amount, at: returned.at })
  }
  return account
}

async function intentOf(stripe: Stripe, invoice: string): Promise<string | undefined> {
  const [paid] = (await stripe.invoicePayments.list({ invoice, status: 'paid', limit: 1 })).data
  return idOf(paid?.payment.payment_intent)
}

/** Partners are paid in the account's own currency: by how much Stripe multiplied a payment in another one. */
async function rateOf(stripe: Stripe, intent: string | undefined): Promise<number> {
  if (!intent) return 1
  const charges = await stripe.charges.list({
    payment_intent: intent,
    limit: 100,
    expand: ['data.balance_transaction'],
  })
  const charge = charges.data.find(({ paid }) => paid)
  const booked = charge?.balance_transaction
  if (!booked || typeof booked === 'string') return 1
  return fromUnits(booked.amount, booked.currency) / fromUnits(charge.amount, charge.currency)
}

interface Told {
  kind: 'started' | 'paid' | 'refunded' | 'ended'
  /** Of the payment, or else of the subscription. */
  id: string
  subscription: string
  account: string
  plan?: string | undefined
  /** Of a month, in the currency of the subscription. */
  price?: number | undefined
  amount?: number
  /** Of the account's own currency to that of the payment. */
  rate?: number
  /** Paid by a coupon. */
  free?: boolean
  /** In seconds, as Stripe counts. */
  at: number
  until?: number | null
}

/** Once, however often it is told. What has changed since is settled anew. */
async function note(
  context: Context,
  { kind, id, subscription, account, plan, price, amount, rate, free = false, at, until }: Told,
): Promise<void> {
  await context.database.query(
    `insert into subscription_events as known (kind, id, subscription, client_id, plan, amount, at, until, free, price, rate)
     values ($1, $2, $3, $4, $5, $6, to_timestamp($7), to_timestamp($8), $9, $10, $11)
     on conflict (kind, id) do update set plan = excluded.plan, amount = excluded.amount, at = excluded.at, until = excluded.until,
       price = excluded.price, rate = excluded.rate, settled = false
     where (known.plan, known.amount, known.until, known.price, known.rate)
       is distinct from (excluded.plan, excluded.amount, excluded.until, excluded.price, excluded.rate)`,
    [kind, id, subscription, account, plan ?? null, amount ?? null, at, until ?? null, free, price ?? null, rate ?? 1],
  )
}

/**
 * Who pays: the account that the customer's record names, or the one that has paid for the subscription before, whatever became of
 * it, or else the one with the customer's address.
 */
async function subscriberOf(
  context: Context,
  subscription: string,
  customer: Stripe.Subscription['customer'] | Stripe.Invoice['customer'],
): Promise<string> {
  const { email, metadata } = (customer ?? {}) as Partial<Stripe.Customer>
  const { rows } = await context.database.query<{ id: string | null }>(
    `select coalesce(
       (select id from private.profiles where employer is null and id::text = $1),
       (select client_id from subscription_events where subscription = $2 limit 1),
       (select id from private.profiles where employer is null and lower(trim(email)) = lower(nullif(trim($3), ''))
        order by created_at limit 1)) as id`,
    [metadata?.account ?? '', subscription, email ?? ''],
  )
  const id = rows[0]?.id
  if (!id) throw new Unclear(`Somebody subscribed as ${email}, which is no account here`)
  return id
}

function idOf(named: string | { id: string } | null | undefined): string | undefined {
  return typeof named === 'string' ? named : named?.id
}
