/*
 * Tells the subscription-events function of payments, refunds, disputes and plan changes, then
 * checks commissions, the subscription's status and the referral discount. As the function looks
 * things up at an imitation of Stripe, the events carry little more than ids, and a test sets the
 * state before it tells one. One client, 'other', subscribes throughout, brought by 'newcomer'.
 * The helpers earned() and standing() read what the database made of it.
 */
import Stripe from 'stripe'
import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../tests/backend'
import { outside } from '../../tests/outside'

/**
 * Differs from the secret of the card webhook, which the same backend gets below, so that mixing
 * up the two shows as a refusal.
 */
const SECRET = 'whsec_subscriptions'
const DAY = 86_400
/**
 * Taken once, in seconds as Stripe counts, so that the periods and signatures of a run agree with
 * each other.
 */
const now = Math.floor(Date.now() / 1000)
/**
 * 79.00 and 5 percent tax of 3.95 make 82.95. Commission is reckoned from the 79.00.
 */
const PRICE = { amount_paid: 8295, subtotal: 7900, total: 8295, total_excluding_tax: 7900, currency: 'cad' }

/** As much of Stripe as subscriptions need. The lawn-care firm pays for one; the newest partner brought it. */
async function stripe() {
  // The capital letter and the trailing space are deliberate: the client has to be found by this
  // address all the same.
  const customer = { id: 'cus_1', email: 'Other@demo.test ', metadata: {} }
  const state = {
    status: 'active',
    ended_at: null as number | null,
    refunded: 0,
    disputes: [] as object[],
    discounts: [] as object[],
    customer,
    booked: 8295 as number | null,
    /** What the plan costs a month; none where it goes by use. */
    plan: null as number | null,
    price: PRICE,
  }
  const product = { id: 'prod_1', object: 'product', name: 'Pro' }
  const service = await outside(({ method, path, body }) => {
    const asked = `${method} ${path.replace(/\?.*/, '')}`
    const list = (data: object[]) => [200, { object: 'list', data, has_more: false }] as [number, object]
    const { status, ended_at, refunded, disputes } = state
    if (asked === 'POST /v1/subscriptions/sub_1') {
      // A granted coupon joins the subscription's discounts, so a test can count the grants and a
      // later lookup finds the discount running.
      const coupon = new URLSearchParams(body).get('discounts[0][coupon]')
      state.discounts.push({ id: 'di_1', source: { coupon, type: 'coupon' } })
      return [200, { id: 'sub_1' }]
    }
    if (asked === 'GET /v1/subscriptions/sub_1') {
      const items = {
        data: [{ price: { product, unit_amount: state.plan, recurring: { interval: 'month', interval_count: 1 } } }],
      }
      return [
        200,
        {
          ...{ id: 'sub_1', status, currency: 'cad', customer: state.customer, discounts: state.discounts, items },
          ...{ start_date: now - 9 * DAY, trial_end: null, ended_at },
        },
      ]
    }
    if (asked === 'GET /v1/invoices/in_1') {
      const parent = { subscription_details: { subscription: 'sub_1' } }
      // Paid nine days ago and running for 21 more, the invoice covers 30 days that include the
      // present.
      const lines = { data: [{ period: { end: now + 21 * DAY } }] }
      const status_transitions = { paid_at: now - 9 * DAY }
      return [200, { id: 'in_1', ...state.price, customer: state.customer, parent, lines, status_transitions }]
    }
    if (asked === 'GET /v1/invoice_payments')
      return list([{ id: 'inpay_1', invoice: 'in_1', payment: { type: 'payment_intent', payment_intent: 'pi_1' } }])
    if (asked === 'GET /v1/charges') {
      // Without a booked amount the charge has no balance transaction yet, so what it came to in
      // the account's currency is still unknown.
      const balance_transaction = state.booked && { amount: state.booked, currency: 'cad' }
      return list([
        { id: 'ch_1', paid: true, amount: 8295, currency: 'cad', amount_refunded: refunded, balance_transaction },
      ])
    }
    if (asked === 'GET /v1/disputes') return list(disputes)
    return [404, { error: { type: 'invalid_request_error', message: `No ${asked}` } }]
  })
  const backend = await backendForTest({
    STRIPE_URL: service.url,
    STRIPE_SECRET_KEY: 'sk_test_1',
    STRIPE_WEBHOOK_SECRET: 'whsec_cards',
    STRIPE_SUBSCRIPTIONS_SECRET: SECRET,
    REFERRAL_COUPON: 'TOLD',
  })
  // Dated before the subscription's start nine days ago, so the referral precedes the payment that
  // it earns from.
  await backend.sql(
    `insert into affiliate_referrals (affiliate_id, subject_type, subject_id, created_at) values ($1, 'client', $2, now() - interval '20 days')`,
    [idOf('newcomer'), idOf('other')],
  )
  let events = 0
  // The time of signing can be set apart from the event's own time, to send a signature that is
  // correct but old.
  const tell = async (type: string, object: object, { id = `evt_${++events}`, secret = SECRET, signed = now } = {}) => {
    const payload = JSON.stringify({ id, object: 'event', type, created: now, data: { object } })
    const headers = {
      'stripe-signature': Stripe.webhooks.generateTestHeaderString({ payload, secret, timestamp: signed }),
    }
    return (await fetch(`${backend.url}/functions/v1/subscription-events`, { method: 'POST', headers, body: payload }))
      .status
  }
  // Gives lines such as 'NIKOL L1 3.95', sorted as text, so the comparison doesn't depend on the
  // order in which they were written.
  const earned = async () =>
    (
      await backend.sql(
        `select code || ' ' || source || ' ' || amount as line from affiliate_commissions
         join affiliate_profiles on user_id = affiliate_id where subject_id = $1 order by 1`,
        [idOf('other')],
      )
    ).map(({ line }) => line)
  // Gives undefined where there is no subscription at all, which is different from one that has
  // ended.
  const standing = async () =>
    (await backend.sql('select status from subscriptions where user_id = $1', [idOf('other')]))[0]?.status
  return { state, backend, tell, earned, standing }
}

const paid = { id: 'in_1' }
const refund = { payment_intent: 'pi_1' }

test('a subscription’s payment, refund and end count once, in whatever order they are told', async () => {
  const { state, tell, earned, standing } = await stripe()
  expect(await tell('invoice.paid', paid, { secret: 'whsec_cards' })).toBe(400)
  // The secret is right, but the signature is an hour old. Stripe's library allows five minutes by
  // default.
  expect(await tell('invoice.paid', paid, { signed: now - 3600 })).toBe(400)
  expect(await earned()).toEqual([])
  // Part of it goes back, which is told before the payment itself. Commission is on what remains, without the tax.
  state.refunded = 4148
  expect(await tell('charge.refunded', refund)).toBe(200)
  // Of 8295 hundredths 4147 remain, which is 39.50 without the tax. Ten percent of it is 3.95,
  // five 1.98, three 1.19 and two 0.79.
  const half = ['NIKOL L1 3.95', 'RHYSD L3 1.19', 'RHYSD base 0.79', 'TESSAB L2 1.98']
  expect(await earned()).toEqual(half)
  // The payment comes after its refund and twice under one id. The commissions stay as they are.
  expect(await tell('invoice.paid', paid, { id: 'evt_paid' })).toBe(200)
  expect(await tell('invoice.paid', paid, { id: 'evt_paid' })).toBe(200)
  expect(await tell('customer.subscription.created', { id: 'sub_1' })).toBe(200)
  expect(await earned()).toEqual(half)
  expect(await standing()).toBe('active')
  // The card's owner disputes the rest, and loses.
  state.disputes = [{ amount: 4147, status: 'needs_response' }]
  await tell('charge.dispute.created', refund)
  // Refund and dispute together, 4148 and 4147, make up the whole 8295, so nothing is left to earn
  // from.
  expect(await earned()).toEqual([])
  state.disputes = [{ amount: 4147, status: 'won' }]
  await tell('charge.dispute.closed', refund)
  // A won dispute brings back what it had taken, but the refunded half stays gone.
  expect(await earned()).toEqual(half)
  state.ended_at = now - DAY
  await tell('customer.subscription.deleted', { id: 'sub_1' })
  // The imitation still reports the status as active, so it is the end date that counts here.
  // Commission on the time already paid remains.
  expect(await standing()).toBe('canceled')
  expect(await earned()).toEqual(half)
})

// In both cases no money arrives. The first invoice has its full price met by credit, the second
// comes out negative because more was left over than it cost.
test.each([
  ['credit', { amount_paid: 0 }],
  ['what was left of a larger plan', { amount_paid: 0, subtotal: -3000, total: -3150, total_excluding_tax: -3000 }],
])(
  'whose month was paid from %s is a subscriber who earns nobody anything; whose first payment never came is none',
  async (_what, price) => {
    const { state, tell, earned, standing } = await stripe()
    // An invoice of nothing, not even a price before discounts, doesn't make a subscriber by
    // itself.
    state.price = { ...PRICE, amount_paid: 0, subtotal: 0, total: 0, total_excluding_tax: 0 }
    await tell('invoice.paid', paid)
    Object.assign(state, { status: 'incomplete_expired', ended_at: now - DAY })
    await tell('customer.subscription.updated', { id: 'sub_1' })
    // There must be no row, rather than one marked as canceled, for somebody who never began.
    expect(await standing()).toBeUndefined()
    state.price = { ...PRICE, ...price }
    await tell('invoice.paid', paid)
    expect(await standing()).toBe('active')
    expect(await earned()).toEqual([])
  },
)

test('what a client brings a month follows its plan at once, whatever the change itself cost', async () => {
  const { state, backend, tell } = await stripe()
  const monthly = async () =>
    (
      await backend.sql('select monthly_commission::float as sum from wf.referrals_of($1) where subject_id = $2', [
        idOf('newcomer'),
        idOf('other'),
      ])
    )[0]!.sum
  const changeTo = async (plan: number) => {
    // The price of the plan changes on the subscription alone. No invoice is told with it.
    state.plan = plan
    await tell('customer.subscription.updated', { id: 'sub_1' })
  }
  await changeTo(7900)
  await tell('invoice.paid', paid)
  expect(await monthly()).toBe(7.9)
  await changeTo(15_800)
  // Ten percent of 158.00 at once, though the last invoice told was still for 79.00.
  expect(await monthly()).toBe(15.8)
  // The next month brings what was left to pay of the one before.
  state.price = { ...PRICE, amount_paid: 20_580, subtotal: 19_600, total: 20_580, total_excluding_tax: 19_600 }
  await tell('invoice.paid', paid)
  // The invoice is for 196.00, which would give 19.60. The figure follows the plan's 158.00
  // instead.
  expect(await monthly()).toBe(15.8)
  // A lasting discount does lower the figure: 49.00 less ten percent is 44.10, and a tenth of that
  // is 4.41.
  state.discounts.push({ id: 'di_0', source: { coupon: { id: 'TEN', duration: 'forever', percent_off: 10 } } })
  await changeTo(4900)
  expect(await monthly()).toBe(4.41)
})

test('a month that a coupon makes free is part of the trial, or kept by whoever has paid before', async () => {
  const { state, backend, tell, earned, standing } = await stripe()
  // The price before discounts stays at 79.00 while the total is 0, which tells a month made free
  // by a coupon from one that had no price.
  state.price = { ...PRICE, amount_paid: 0, total: 0, total_excluding_tax: 0 }
  await tell('customer.subscription.created', { id: 'sub_1' })
  // The subscription is known before any invoice for it, so nothing covers the present month yet.
  expect(await standing()).toBe('past_due')
  await tell('invoice.paid', paid)
  expect(await standing()).toBe('trialing')
  // An earlier month that was paid with money, over for two months already. It changes how the
  // free month is judged, not what it earns.
  await backend.sql(
    `insert into subscription_events (kind, id, subscription, client_id, amount, at, until)
     values ('paid', 'in_0', 'sub_1', $1, 79, now() - interval '3 months', now() - interval '2 months')`,
    [idOf('other')],
  )
  // The row was written past the function, so the status has to be worked out anew by hand.
  await backend.sql('select wf.run_subscriptions()')
  expect(await standing()).toBe('active')
  expect(await earned()).toEqual([])
})

test('a subscriber whom nobody knows is kept for somebody to look at, and can be told again', async () => {
  const { state, backend, tell, earned } = await stripe()
  state.customer.email = 'billing@elsewhere.example'
  // Sending it again wouldn't help by itself, so the answer is 200 and the event is kept as an
  // error with the address to look for.
  expect(await tell('invoice.paid', paid, { id: 'evt_lost' })).toBe(200)
  expect(await backend.sql(`select status, detail from webhook_events where event = 'evt_lost'`)).toEqual([
    { status: 'error', detail: expect.stringContaining('billing@elsewhere.example') },
  ])
  // The account named in the customer's metadata leads to the client while the address is still
  // unknown.
  Object.assign(state.customer.metadata, { account: idOf('other') })
  // The same id isn't taken for a repeat, because its first delivery ended as an error.
  expect(await tell('invoice.paid', paid, { id: 'evt_lost' })).toBe(200)
  expect(await earned()).toContain('NIKOL L1 7.90')
})

test('a payment in another currency earns by what it came to, and is taken back after its payer’s address changed', async () => {
  const { state, backend, tell, earned } = await stripe()
  state.booked = null
  await tell('invoice.paid', paid)
  state.booked = 16590
  // What the payment came to is known with this later event. 16590 is twice 8295, so 79.00 counts
  // as 158.00 and earns 15.80.
  await tell('charge.updated', refund)
  expect(await earned()).toContain('NIKOL L1 15.80')
  // The address at Stripe no longer matches the client. The refund must find its way by the
  // payment that was booked before.
  await backend.sql(`update private.profiles set email = 'gone@demo.test' where id = $1`, [idOf('other')])
  // Measured in the currency of the charge, whose amount is 8295, this is the whole payment,
  // although 16590 was booked for it.
  state.refunded = 8295
  await tell('charge.refunded', refund)
  expect(await earned()).toEqual([])
})

test('a business that told another one gets its discount once, as soon as both subscribe', async () => {
  const { state, backend, tell } = await stripe()
  const tells = (referred: string) =>
    backend.sql('insert into client_referrals (referrer_client_id, referred_client_id) values ($1, $2)', [
      idOf('other'),
      idOf(referred),
    ])
  // Whether a referral has been rewarded, in the order the referrals were entered, so the first
  // value belongs to 'trees'.
  const credited = async () =>
    (
      await backend.sql('select credited_at from client_referrals where referrer_client_id = $1 order by id', [
        idOf('other'),
      ])
    ).map(({ credited_at }) => Boolean(credited_at))
  await tells('trees')
  await tell('customer.subscription.created', { id: 'sub_1' })
  // The referral was entered before the subscription was told. The event about the subscription is
  // what sets off the discount.
  expect(state.discounts).toMatchObject([{ source: { coupon: 'TOLD' } }])
  expect(await credited()).toEqual([true])
  // Another one, while the discount still runs, waits for the owner of the platform.
  await tells('panes')
  await tell('invoice.paid', paid)
  expect(state.discounts).toHaveLength(1)
  // The second referral stays open instead of being marked as rewarded, so the discount it has
  // earned isn't lost.
  expect(await credited()).toEqual([true, false])
})
