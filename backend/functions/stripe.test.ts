/*
 * Runs the card-payment and account-connection functions of the backend against a small imitation
 * of Stripe's API and reads the outcome back from the database. The local stripe() gives a test
 * the imitation's state, the log of what was asked of it, a backend that points at it, and tell(),
 * which posts signed events to the webhook. A test changes the state first and tells the event
 * after, because an event largely serves to name what the webhook then looks up at Stripe. The
 * imitation has a single session that create-checkout makes, so a checkout has to be opened before
 * its payment can be told.
 */
import Stripe from 'stripe'
import { expect, test, vi } from 'vitest'
import { backendForTest, idOf, type TestBackend } from '../../tests/backend'
import { outside } from '../../tests/outside'
import { trialAccounts } from '../card-pages'
import { tokenOf as linkTo } from '../seed/settings'
import { firm, otherFirm } from '../seed/world'

/**
 * Both the backend and tell() get this value. Were they to differ, events would be refused with
 * 400 before any of their content counts.
 */
const SECRET = 'whsec_test'
/**
 * The seeded firm is tied to this account from the start, so events told without another account
 * concern its own checkouts.
 */
const ACCOUNT = 'acct_bowandelbow'
const token = linkTo('invoice 467')

/** As much of Stripe as Wrenfold asks for. */
async function stripe() {
  // The handler below reads this anew at every request, so a test can change Stripe's answers
  // between two events without building another backend.
  const state = {
    session: {} as Record<string, any>,
    refunded: 0,
    /** Of what the platform kept. */
    givenBack: 0,
    disputes: [] as { amount: number; status: string }[],
    account: { id: 'acct_new', charges_enabled: false, details_submitted: false },
    /** The accounts that the platform isn't let into: their businesses have parted from it, or its own key is wrong. */
    closed: [] as unknown[],
    down: false,
  }
  // The order of the checks matters: an outage hides everything, a closed account comes next, and
  // the single routes are reached last.
  const service = await outside(({ method, path, body, headers }) => {
    if (state.down) return [500, { error: { type: 'api_error', message: 'Down' } }]
    // The account is named in the header where a call is made on its behalf, otherwise in the
    // path: '/v1/accounts/acct_new' split at its slashes has 'acct_new' at index 3.
    if (state.closed.includes(headers['stripe-account'] ?? path.split('/')[3])) {
      return [403, { error: { type: 'invalid_request_error', code: 'account_invalid', message: 'Access revoked' } }]
    }
    // The query is cut off, so a list request matches whatever it filters by. The filter itself
    // isn't applied: the one session comes back for whichever payment is asked about.
    const asked = `${method} ${path.replace(/\?.*/, '')}`
    const list = (data: object[]) => [200, { object: 'list', data, has_more: false }] as [number, object]
    if (asked === 'POST /v1/checkout/sessions') {
      // The amount arrives in hundredths. An open balance of 0.30 is sent as 30 and refused here,
      // which is how the page comes to say that it is too small.
      const amount = Number(new URLSearchParams(body).get('line_items[0][price_data][unit_amount]'))
      if (amount < 50) return [400, { error: { type: 'invalid_request_error', code: 'amount_too_small', message: '' } }]
      const fields = {
        status: 'open',
        payment_status: 'unpaid',
        amount_total: amount,
        currency: 'cad',
        payment_intent: 'pi_1',
      }
      // Opening another checkout replaces the session by a fresh, unpaid one under the same id.
      // Set the status after opening, or it is lost.
      state.session = {
        id: 'cs_live_1',
        object: 'checkout.session',
        url: 'https://checkout.stripe.example/1',
        ...fields,
      }
      return [200, state.session]
    }
    if (asked === 'GET /v1/checkout/sessions') return list([state.session])
    if (asked === 'GET /v1/checkout/sessions/cs_live_1') return [200, state.session]
    // The charge carries the sum of its refunds so far, not the latest one, and names its fee by a
    // plain id.
    if (asked === 'GET /v1/charges')
      return list([{ id: 'ch_1', amount_refunded: state.refunded, application_fee: 'fee_1' }])
    if (asked === 'GET /v1/application_fees/fee_1')
      return [200, { id: 'fee_1', amount: 2500, amount_refunded: state.givenBack }]
    // Refunds of the fee add up and the idempotency key is not regarded, so giving back twice
    // would show as too large a sum.
    if (asked === 'POST /v1/application_fees/fee_1/refunds') {
      state.givenBack += Number(new URLSearchParams(body).get('amount'))
      return [200, { id: 'fr_1' }]
    }
    if (asked === 'GET /v1/disputes') return list(state.disputes)
    // Making the account and looking it up answer with the same object, so a change to
    // state.account is what the next lookup finds.
    if (asked === 'POST /v1/accounts' || asked === 'GET /v1/accounts/acct_new') return [200, state.account]
    if (asked === 'POST /v1/account_links') return [200, { url: 'https://connect.stripe.example/questions' }]
    // A request that has no route above fails with its method and path in the message, which tells
    // what to add when the backend starts to ask for more.
    return [404, { error: { type: 'invalid_request_error', message: `No ${asked}` } }]
  })
  const backend = await backendForTest({
    STRIPE_URL: service.url,
    STRIPE_SECRET_KEY: 'sk_test_1',
    STRIPE_WEBHOOK_SECRET: SECRET,
  })
  // Counts up so that events differ by default. A test that wants one event delivered repeatedly
  // passes the id itself.
  let events = 0
  const tell = async (
    type: string,
    object: object,
    { id = `evt_${++events}`, secret = SECRET, account = ACCOUNT } = {},
  ) => {
    // The signature covers this exact text, so the same string has to be signed and sent.
    // Serializing the object a second time for the body would risk a mismatch.
    const payload = JSON.stringify({ id, object: 'event', type, account, data: { object } })
    const headers = { 'stripe-signature': Stripe.webhooks.generateTestHeaderString({ payload, secret }) }
    return (await fetch(`${backend.url}/functions/v1/stripe-webhook`, { method: 'POST', headers, body: payload }))
      .status
  }
  return { state, service, backend, tell }
}

/** Customers and their browsers are elsewhere. */
const AFAR = { 'x-forwarded-for': '203.0.113.9' }

/**
 * Reads the invoice as the tests compare it. The ledger holds signed amounts in the order they
 * were written, so money that went back shows as a negative entry after its payment.
 */
const booked = async (backend: TestBackend) =>
  (
    await backend.sql(
      `select status, (amount - amount_paid)::float as due, array(select p.amount::float from invoice_payments p where invoice_id = i.id
         order by created_at) as ledger, amount::float as total from invoices i where id = $1`,
      [idOf('invoice 467')],
    )
  )[0]!

test('Stripe takes the exact balance into the business’s account, and its signed word alone counts, once', async () => {
  const { state, service, backend, tell } = await stripe()
  const opened = (await backend.client().functions.invoke('create-checkout', { body: { token }, headers: AFAR })).data
  expect(opened).toEqual({ ok: true, url: state.session.url })
  const { total } = await booked(backend)
  // Opening the checkout is the first thing asked of Stripe in this test, hence index 0.
  const asked = service.asked[0]!
  expect(asked.headers['stripe-account']).toBe(ACCOUNT)
  // The price is sent in hundredths as a whole number. Rounding is needed because a product such
  // as 19.99 * 100 comes out slightly below 1999.
  expect(Object.fromEntries(new URLSearchParams(asked.body))).toMatchObject({
    'line_items[0][price_data][unit_amount]': String(Math.round(total * 100)),
    'line_items[0][price_data][currency]': 'CAD',
    success_url: `${backend.url}/app/share.html?t=${token}&paid=1&session_id={CHECKOUT_SESSION_ID}`,
  })
  // The fixed id makes these deliveries repeats of one event, whereas the calls of tell() without
  // an id count as separate ones.
  const done = () => tell('checkout.session.completed', { id: 'cs_live_1', payment_status: 'paid' }, { id: 'evt_done' })
  // Whatever an event says, Stripe is asked.
  expect(await tell('checkout.session.completed', { id: 'cs_live_1', payment_status: 'paid' })).toBe(200)
  // The event said paid while the session at Stripe was still unpaid, so nothing may be booked.
  expect((await booked(backend)).ledger).toEqual([])
  Object.assign(state.session, { status: 'complete', payment_status: 'paid' })
  expect(await tell('checkout.session.completed', { id: 'cs_live_1' }, { secret: 'whsec_guessed' })).toBe(400)
  // The signature is right, but no checkout is kept under this id and account together. The event
  // is accepted and has no effect.
  expect(await tell('checkout.session.completed', { id: 'cs_live_1' }, { account: 'acct_other' })).toBe(200)
  state.down = true
  // The 500 makes Stripe deliver the event again. The failed try must not leave evt_done marked as
  // handled, or the payment would be lost.
  expect(await done()).toBe(500)
  expect((await booked(backend)).ledger).toEqual([])
  state.down = false
  // Two deliveries at the same moment are both answered with 200, and the ledger below still has
  // one entry of the full amount.
  expect(await Promise.all([done(), done()])).toEqual([200, 200])
  expect(await done()).toBe(200)
  expect(await booked(backend)).toMatchObject({ status: 'paid', due: 0, ledger: [total] })
  // Four deliveries of evt_done, one of them failed, leave a single row that ends as received.
  expect(
    await backend.sql(`select status, count(*)::int from webhook_events where event = 'evt_done' group by 1`),
  ).toEqual([{ status: 'received', count: 1 }])
})

test('what services tell while the database doesn’t answer, they tell again', async () => {
  const { state, backend, tell } = await stripe()
  await backend.client().functions.invoke('create-checkout', { body: { token }, headers: AFAR })
  Object.assign(state.session, { status: 'complete', payment_status: 'paid' })
  const done = () => tell('checkout.session.completed', { id: 'cs_live_1' }, { id: 'evt_done' })
  // From here every query of the backend fails, so an event can neither be noted nor acted on.
  const database = vi.spyOn(backend.context.database, 'query').mockRejectedValue(new Error('No answer'))
  for (const name of ['subscription-events', 'text-reports']) {
    // An answer of 200 would end the matter for the sender, so a failure to store anything has to
    // show in the status.
    expect((await fetch(`${backend.url}/functions/v1/${name}`, { method: 'POST', body: '{}' })).status).toBe(500)
  }
  expect(await done()).toBe(500)
  // Brings back the real query. The same event id then goes through, as the failed delivery left
  // no trace that would make it a repeat.
  database.mockRestore()
  expect(await done()).toBe(200)
  expect(await booked(backend)).toMatchObject({ status: 'paid' })
})

test('who paid just before the business disconnected its cards isn’t asked again, and the office is told to look', async () => {
  const { state, backend, tell } = await stripe()
  const pay = async () =>
    (await backend.client().functions.invoke('create-checkout', { body: { token }, headers: AFAR })).data
  // The checkout has to be open before the account closes, so that a customer may be in the middle
  // of paying when access ends.
  await pay()
  state.closed = [ACCOUNT]
  // As with a wrong key of the platform, too.
  await tell('account.updated', { id: ACCOUNT })
  const tied = async () =>
    (await backend.sql('select stripe_account_id as to from client_settings where client_id = $1', [firm]))[0]!.to
  // A refusal by Stripe is not proof of a parting, since a wrong platform key looks the same from
  // here. The account stays tied until the parting itself is told.
  expect(await tied()).toBe(ACCOUNT)
  // The open session can't be looked up any more and may have been paid, so no second one is
  // offered.
  expect(await pay()).toMatchObject({ ok: false, underway: true })
  // Now both hold: Stripe refuses the account and the parting was told. That clears the account
  // from the settings.
  await tell('account.application.deauthorized', {})
  expect(await tied()).toBeNull()
  expect(await pay()).toMatchObject({ ok: false, underway: true })
  const told = await backend.sql(`select title from notifications where recipient = $1 and title like '%by card'`, [
    firm,
  ])
  // The customer tried twice, yet the office gets one notice.
  expect(told).toEqual([{ title: 'Invoice INV-000467: perhaps paid by card' }])
  const { amount_total } = state.session
  // With the account closed, the webhook falls back on the signed event itself. Status, amount and
  // currency must therefore be in the body here, unlike in the tests where Stripe can be asked.
  await tell('checkout.session.completed', { id: 'cs_live_1', payment_status: 'paid', amount_total, currency: 'cad' })
  expect(await booked(backend)).toMatchObject({ status: 'paid', due: 0 })
})

test('the page says why an invoice can’t be paid by card now, and leads nowhere while somebody may be paying', async () => {
  const { state, backend } = await stripe()
  const pay = async () =>
    (await backend.client().functions.invoke('create-checkout', { body: { token }, headers: AFAR })).data
  state.down = true
  // No checkout has been begun yet, so an outage is a plain error and not a payment underway.
  expect(await pay()).toEqual({ ok: false, error: expect.stringContaining('card provider') })
  state.down = false
  expect(await pay()).toMatchObject({ ok: true })
  state.down = true
  // The same outage now hides the state of a session that exists. Somebody may be paying in it, so
  // the answer changes to underway.
  expect(await pay()).toMatchObject({ underway: true })
  state.down = false
  // An expired session can no longer be paid, which clears the way for a new one.
  state.session.status = 'expired'
  // Leaves 0.30 open, that is 30 hundredths, below the 50 that the imitation demands.
  await backend.sql('update invoices set amount_paid = amount - 0.3 where id = $1', [idOf('invoice 467')])
  expect(await pay()).toMatchObject({ tooSmall: true })
  await backend.sql(`update client_settings set stripe_account_id = 'acct_trial_1' where client_id = $1`, [firm])
  expect(await pay()).toMatchObject({ error: expect.stringContaining('doesn’t take cards') })
  // Run by hand, the job unties the trial account and switches charges off together, so the
  // settings don't claim charges without an account.
  await trialAccounts.run(backend.context)
  expect(
    await backend.sql('select stripe_account_id, stripe_charges_enabled from client_settings where client_id = $1', [
      firm,
    ]),
  ).toEqual([{ stripe_account_id: null, stripe_charges_enabled: false }])
})

test('without Stripe, strangers get neither trial cards nor a trial account', async () => {
  const backend = await backendForTest({ WRENFOLD_STAND_INS: '' })
  // Without a name in who, the call comes from somebody who isn't signed in, as a customer with a
  // link would be.
  const call = async (name: string, who: 'owner' | undefined, body: object) =>
    (await backend.client(who).functions.invoke(name, { body, headers: AFAR })).data
  expect(await call('create-checkout', undefined, { token })).toEqual({
    ok: false,
    error: expect.stringContaining('aren’t switched on'),
  })
  expect(await call('stripe-connect?action=link', 'owner', {})).toEqual({
    ok: false,
    error: expect.stringContaining('isn’t set up'),
  })
})

test('refunds and disputes are noted on the invoice, in whatever order Stripe tells of them', async () => {
  const { state, backend, tell } = await stripe()
  await backend.client().functions.invoke('create-checkout', { body: { token }, headers: AFAR })
  Object.assign(state.session, { status: 'complete', payment_status: 'paid' })
  // Read before any event, while the ledger is still empty, to compare the first booking with it
  // later.
  const { total } = await booked(backend)
  // The refund is told before the payment.
  state.refunded = 1000
  const refund = { payment_intent: 'pi_1' }
  // Handling the refund settles the payment first, which is why the full amount stands before the
  // -10 in the ledger although its own event comes last.
  expect(await tell('charge.refunded', refund)).toBe(200)
  // A second event about the same refund adds nothing, because the total returned so far is handed
  // over and not a difference.
  expect(await tell('refund.created', refund)).toBe(200)
  expect(await tell('checkout.session.completed', { id: 'cs_live_1' })).toBe(200)
  expect(await booked(backend)).toMatchObject({ status: 'unpaid', due: 10, ledger: [total, -10] })
  // 5000 hundredths are 50.00 in dispute, on top of the 10.00 refunded, so 60 is due.
  state.disputes = [{ amount: 5000, status: 'needs_response' }]
  await tell('charge.dispute.created', refund)
  expect(await booked(backend)).toMatchObject({ due: 60 })
  state.disputes[0]!.status = 'won'
  await tell('charge.dispute.closed', refund)
  // Winning is booked as a counter entry of 50. The -50 stays, and the ledger keeps the whole
  // course of events.
  expect(await booked(backend)).toMatchObject({ due: 10, ledger: [total, -10, -50, 50] })
  expect(
    await backend.sql(
      `select title from notifications where recipient = $1 and title like '%isput%' order by created_at`,
      [firm],
    ),
  ).toHaveLength(2)
})

test('what went back reminds nobody, names a step that settles the invoice, and goes with its payment', async () => {
  const { state, backend, tell } = await stripe()
  const owner = backend.client('owner')
  const id = idOf('invoice 467')
  // Long past by the date at which the list is asked below, so the invoice would count as late if
  // returned money were treated like money never paid.
  await backend.sql(`update invoices set due_on = '2026-01-01' where id = $1`, [id])
  await backend.client().functions.invoke('create-checkout', { body: { token }, headers: AFAR })
  Object.assign(state.session, { status: 'complete', payment_status: 'paid' })
  await tell('checkout.session.completed', { id: 'cs_live_1' })
  const { total } = await booked(backend)
  state.refunded = state.session.amount_total
  await tell('charge.refunded', { payment_intent: 'pi_1' })
  const { data: listed } = await owner.rpc('list_invoices', { p_owner: firm, p_today: '2026-12-31', p_asked: {} })
  expect(listed.rows.find((row: { id: string }) => row.id === id)).toMatchObject({ state: 'unpaid', amount_paid: 0 })
  const [told] = await backend.sql(`select body from notifications where title like '%Refunded to the card' limit 1`)
  expect(told!.body).toContain(`$${total.toFixed(2)} of the invoice is open`)
  // This is the step that settles it: the adjustment takes the whole amount off, and 0 less 0 paid
  // leaves nothing due. It is undone two lines on, since the rest needs the full amount.
  await owner.from('invoices').update({ adjustment: -total, amount: 0 }).eq('id', id)
  expect(await booked(backend)).toMatchObject({ status: 'paid', due: 0 })
  await owner.from('invoices').update({ adjustment: 0, amount: total }).eq('id', id)

  const payments = await backend.sql('select id, amount::float from invoice_payments where invoice_id = $1', [id])
  // Payment and refund lie in the same table and are told apart by their sign.
  const [payment, refund] = [payments.find(({ amount }) => amount > 0)!, payments.find(({ amount }) => amount < 0)!]
  const correct = (p_amount: number) =>
    owner.rpc('correct_invoice_payment', {
      p_payment: payment.id,
      p_amount,
      p_method: 'Credit card',
      p_paid_on: '2026-02-03',
    })
  // A payment that has partly or wholly gone back keeps its amount, as the refund was measured
  // against it.
  expect((await correct(total - 1)).error?.message).toContain('went back to the card')
  expect((await owner.rpc('remove_invoice_payment', { p_payment: refund.id })).error?.message).toContain(
    'stays with its payment',
  )
  // Removing the payment takes its refund along, which the empty ledger shows. A refund left alone
  // would make more due than the invoice's total.
  expect((await owner.rpc('remove_invoice_payment', { p_payment: payment.id })).error).toBeNull()
  expect(await booked(backend)).toMatchObject({ status: 'unpaid', due: total, ledger: [] })
})

// The numbers are what another payment already bore of the fee, then the hundredths given back at
// the payment and after half was refunded. In the second case 10 of 25 is borne, so 15 is kept and
// 1000 goes back. After half, 7.50 is kept and 1750 has gone back.
test.each([
  ['goes back with it', 0, 0, 1250],
  ['no more than another payment of the job has left of it', 10, 1000, 1750],
])('the fee for a homeowner’s introduction is kept of the payment, and %s', async (_what, other, atOnce, withHalf) => {
  const { state, service, backend, tell } = await stripe()
  await backend.client().functions.invoke('create-checkout', { body: { token }, headers: AFAR })
  expect(new URLSearchParams(service.asked[0]!.body).get('payment_intent_data[application_fee_amount]')).toBe('2500')
  // Makes a second checkout for the same introduction that has borne part of the fee. With 0 the
  // condition at the end selects no row, so the first case has no other payment.
  await backend.sql(
    `insert into card_checkouts (id, account, payment_id, received, introduction, connection_fee)
     select 'cs_live_0', account, gen_random_uuid(), $1::numeric, introduction, $1 from card_checkouts where id = 'cs_live_1' and $1 > 0`,
    [other],
  )
  Object.assign(state.session, { status: 'complete', payment_status: 'paid' })
  // The payment has to be named in the event, because the webhook looks at the fee only if it is.
  const paid = { id: 'cs_live_1', payment_intent: 'pi_1' }
  await tell('checkout.session.completed', paid)
  // Sent under a new id, so it is really worked through again. It gives back nothing more because
  // Stripe reports what has been returned already.
  await tell('checkout.session.completed', paid)
  expect(state.givenBack).toBe(atOnce)
  state.refunded = state.session.amount_total / 2
  await tell('charge.refunded', { payment_intent: 'pi_1' })
  await tell('refund.updated', { payment_intent: 'pi_1' })
  expect(state.givenBack).toBe(withHalf)
  state.refunded *= 2
  await tell('charge.refunded', { payment_intent: 'pi_1' })
  // With the whole payment refunded nothing of the fee is kept, so all 2500 are back, whatever had
  // gone before.
  expect(state.givenBack).toBe(2500)
})

test('a business connects its own account, and nobody somebody else’s', async () => {
  const { state, service, backend, tell } = await stripe()
  // Starts from a trial account, which connecting must replace by a real one.
  await backend.sql(
    `update client_settings set stripe_account_id = 'acct_trial_1', stripe_charges_enabled = false where client_id = $1`,
    [firm],
  )
  const connect = async (who: 'owner' | 'crew' | 'other' | undefined, headers = {}, body = {}) =>
    (
      await backend
        .client(who)
        .functions.invoke('stripe-connect?action=link', { body, headers: { ...AFAR, ...headers } })
    ).data
  // Nobody, a crew member, and another owner whose referer names this firm: where a request claims
  // to come from gives no right to the firm's account.
  for (const [who, headers] of [
    [undefined, {}],
    ['crew', {}],
    ['other', { referer: `${backend.url}/app/dashboard.html?as=${firm}` }],
  ] as const) {
    expect(await connect(who, headers)).toEqual({ ok: false, error: expect.any(String) })
  }
  // The refusals come before Stripe is asked, so no account is made for those callers.
  expect(service.asked).toEqual([])
  const expired = { method: 'POST', headers: { authorization: 'Bearer undefined' } }
  const refused = await fetch(`${backend.url}/functions/v1/stripe-connect?action=link`, expired)
  expect(await refused.json()).toMatchObject({ error: expect.stringContaining('Sign in') })
  // A currency zone doesn't tell the country that an account needs, so the owner is asked for it.
  await backend.sql(`update client_settings set country = 'Eurozone (EUR)' where client_id = $1`, [firm])
  expect(await connect('owner')).toMatchObject({ ok: false, ask: 'country' })
  expect(service.asked).toEqual([])
  const url = 'https://connect.stripe.example/questions'
  expect(await connect('owner', {}, { country: 'Luxembourg' })).toEqual({ ok: true, url })
  await connect('owner')
  // Connecting twice makes one account. The second call goes on with the account from the first.
  expect(service.asked.filter(({ path }) => path === '/v1/accounts')).toHaveLength(1)
  expect(new URLSearchParams(service.asked[0]!.body).get('country')).toBe('LU')
  // The account was made by the first request, and the second asked for the link that holds the
  // return address.
  const back = new URLSearchParams(service.asked[1]!.body).get('return_url')!
  const arrive = async (address: string) => (await fetch(address, { redirect: 'manual' })).headers.get('location')
  expect(await arrive(back)).toBe(`${backend.url}/app/dashboard.html?stripe=cancelled#view-settings`)
  // One letter more at the end and the address leads nowhere, so it can't be altered to suit.
  expect(await arrive(`${back}x`)).toBeNull()
  Object.assign(state.account, { charges_enabled: true, details_submitted: true })
  expect(await arrive(back)).toBe(`${backend.url}/app/dashboard.html?stripe=connected#view-settings`)
  const enabled = async () =>
    (await backend.sql('select stripe_charges_enabled as on from client_settings where client_id = $1', [firm]))[0]!.on
  expect(await enabled()).toBe(true)
  state.account.charges_enabled = false
  // The event claims that charges are enabled while Stripe, when asked, says they aren't. What
  // Stripe answers is kept.
  await tell('account.updated', { id: 'acct_new', charges_enabled: true }, { account: 'acct_new' })
  expect(await enabled()).toBe(false)

  // News of a parting that comes late finds the account connected again.
  state.account.charges_enabled = true
  const part = () => tell('account.application.deauthorized', {}, { account: 'acct_new' })
  // The array is filled from left to right, so the setting is read after the event has been
  // handled.
  expect([await part(), await enabled()]).toEqual([200, true])
  state.closed = ['acct_new']
  expect([await part(), await enabled()]).toEqual([200, false])
  const left = await backend.sql('select stripe_account_id from client_settings where client_id = $1', [firm])
  expect(left).toEqual([{ stripe_account_id: null }])
})

test('a business whose parting we never heard of connects anew, unless our own key is the wrong one', async () => {
  const { state, backend } = await stripe()
  const connect = async () => (await backend.client('owner').functions.invoke('stripe-connect?action=link')).data
  const tied = async () =>
    (await backend.sql('select stripe_account_id as to from client_settings where client_id = $1', [firm]))[0]!.to
  state.closed = [ACCOUNT]
  // The firm's account is the one that could be tried, and it is refused. That may be the
  // platform's key, so the tie is kept and the key is named.
  expect(await connect()).toMatchObject({ ok: false, error: expect.stringContaining('Stripe key') })
  expect(await tied()).toBe(ACCOUNT)
  // Another business whose account still answers shows that the key works, so the refusal must lie
  // with the first one's account.
  await backend.sql(
    `update client_settings set stripe_account_id = 'acct_new', stripe_charges_enabled = true where client_id = $1`,
    [otherFirm],
  )
  expect(await connect()).toMatchObject({ ok: true })
  expect(await tied()).toBe('acct_new')
})
