/*
 * Follows a homeowner's introduction from the request for work to the fee the business pays and
 * the reward the homeowner gets. Fees are published as a schedule, the business agrees to it by
 * its number, and paying the invoices of an introduced job then moves the entry in the ledger. The
 * tests share one backend, so those that charge a fee first publish and agree anew, which undoes
 * what an earlier one switched off or withdrew. The payout test has a backend to itself, as it
 * counts on exact balances.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { backendForTest, idOf, startBackend, type TestBackend } from '../../tests/backend'
import { homeowner } from '../../tests/homeowners'
import { tokenOf as linkTo } from '../seed/settings'
import { firm } from '../seed/world'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

/**
 * The tier follows from the total paid for a job, not from one invoice. The second fee of 30 lies
 * above the cap of 25 below, so a job that reaches it is charged 25.
 */
const TIERS = [
  { min: 0, max: 500, fee: 10, reward: 4 },
  { min: 500, max: null, fee: 30, reward: 12 },
]
const SCHEDULE = {
  p_enabled: true,
  p_tiers: TIERS,
  p_fee_cap: 25,
  p_window_days: 90,
  p_cooling_days: 0,
  p_cashout_min: 0,
  p_terms_version: 'v2',
  p_note: 'First prices',
}
/**
 * Gives back the number of the new schedule, which agree() has to name.
 */
const publish = async (change: object = {}) =>
  (await backend.client('boss').rpc('admin_set_connection_fee_schedule', { ...SCHEDULE, ...change })).data as number
const agree = (schedule?: number) =>
  backend.client('owner').rpc('accept_homeowner_connections', { p_metadata: { schedule } as never })

/** Somebody asks the firm for work by a homeowner's link, and the office makes a job of it. */
async function introduce(name: string, { email = `${name}@new.test` } = {}) {
  // The address comes from the name unless one is given, so a new name makes a new customer.
  const p = { customer_name: name, email, service: 'Leak repair', homeowner_code: 'HM204417' }
  const request = (await backend.client().rpc('submit_quote_request', { tok: linkTo('intake'), p })).data as string
  const opened = await backend
    .client('owner')
    .rpc('open_lead_as_job', { p_source: 'quote', p_id: request, p: { name: `Job of ${name}` } })
  // The id of the request is also that of the ledger entry, which entry() looks up.
  return { request, job: (opened.data as { id: string }).id }
}

async function invoice(job: string, amount: number) {
  // Serves as number and share token alike. It is made of job and amount, so two invoices of one
  // job need different amounts.
  const token = `pay-${job}-${amount}`
  const [made] = await backend.sql(
    `insert into invoices (owner, number, amount, amount_paid, status, job_id, share_token) values ($1, $2, $3, 0, 'unpaid', $4, $2) returning id`,
    [firm, token, amount, job],
  )
  const open = async () =>
    (await backend.client().functions.invoke('create-checkout', { body: { token } })).data.url as string
  // With a url it pays a page opened earlier; without one it opens a new page first. The redirect
  // isn't followed, as the tests read the outcome from the database.
  const pay = async (url?: string) =>
    fetch(url ?? (await open()), { method: 'POST', body: new URLSearchParams({ card: 'good' }), redirect: 'manual' })
  return { id: made!.id as string, open, pay }
}

const entry = async (id: string) =>
  (
    await backend.sql(
      `select status, new_customer, consented, flags, revenue_attributed::float as paid, fee_accrued::float as fee, reward_accrued::float as reward
       from acquisition_ledger where id = $1`,
      [id],
    )
  )[0]

test('a job costs one fee by what was paid for it, up to the cap, and a refund takes it back with the homeowner’s share', async () => {
  await agree(await publish())
  const { request, job } = await introduce('Ana')
  const deposit = await invoice(job, 400)
  const rest = await invoice(job, 900)
  // Two pages of the same job that are open at once don't both take the fee.
  const [first, second] = [await deposit.open(), await rest.open()]
  await deposit.pay(first)
  expect(await entry(request)).toMatchObject({ status: 'earning', paid: 400, fee: 10, reward: 4 })
  // This page was opened before the deposit was paid, yet it takes just what is missing: 1300
  // falls into the tier of 30, the cap makes it 25, and 10 has been taken, which leaves 15.
  await rest.pay(second)
  expect(await entry(request)).toMatchObject({ status: 'capped', paid: 1300, fee: 25, reward: 12 })
  await (await invoice(job, 800)).pay()
  expect(await entry(request)).toMatchObject({ paid: 2100, fee: 25 })
  expect(
    await backend.sql(
      `select connection_fee::float as fee from invoice_payments p join invoices i on i.id = invoice_id where job_id = $1 order by p.created_at`,
      [job],
    ),
  ).toEqual([{ fee: 10 }, { fee: 15 }, { fee: null }])

  // Of the invoice that carried the 15.
  const [checkout] = await backend.sql('select id from card_checkouts where invoice_id = $1', [rest.id])
  const goBack = (refunded: number, disputed: number) =>
    backend.sql('select wf.return_card_payment($1, $2, $3)', [checkout!.id, refunded, disputed])
  // The amounts are totals so far, not additions, so telling the same dispute twice changes
  // nothing. Paid falls by 900 to 1200, and the fee by the 15 taken with that payment, although
  // 1200 alone would still reach the upper tier.
  await goBack(0, 900)
  await goBack(0, 900)
  expect(await entry(request)).toMatchObject({ paid: 1200, fee: 10, reward: 4 })
  // A dispute that was won brings the money back. The fee has been given back by then.
  await goBack(0, 0)
  expect(await entry(request)).toMatchObject({ paid: 2100, fee: 10, reward: 4 })
  // The office may delete a paid invoice. The job has cost its fee all the same.
  await backend.sql('delete from invoices where id = $1', [deposit.id])
  // The next payment collects the 15 that were given back. The total still holds the 400 of the
  // deleted invoice: 400 + 900 + 800 + 30 = 2130.
  await (await invoice(job, 30)).pay()
  expect(await entry(request)).toMatchObject({ paid: 2130, fee: 25, reward: 12 })
  expect(
    await backend.sql(`select sum(amount)::float as earned from homeowner_rewards where ledger_id = $1`, [request]),
  ).toEqual([{ earned: 12 }])
})

test('a payment page that somebody opened and left lowers the fee of no other', async () => {
  await agree(await publish())
  const { request, job } = await introduce('Cleo')
  const deposit = await invoice(job, 400)
  await deposit.open()
  // 900 is charged the full 25 at once. If the open page held back its 10, this would be 15.
  await (await invoice(job, 900)).pay()
  expect(await entry(request)).toMatchObject({ fee: 25, reward: 12 })
  // The fee has been paid by the time that somebody comes back to it.
  await deposit.pay()
  expect(await entry(request)).toMatchObject({ paid: 1300, fee: 25, reward: 12 })
})

test.each<[string, { email?: string; change?: (request: string) => Promise<unknown> }, object?]>([
  [
    'a customer of before',
    { email: 'nadia.petrenko@example.com' },
    { new_customer: false, flags: ['existing_customer'] },
  ],
  [
    'an introduction of long ago',
    { change: (id) => backend.sql(`update acquisition_ledger set expires_at = now() where id = $1`, [id]) },
  ],
  [
    'a business that has withdrawn',
    { change: async () => backend.client('owner').rpc('withdraw_homeowner_connections') },
  ],
  ['fees that are switched off', { change: () => publish({ p_enabled: false }) }],
  ['a fee of $0', { change: () => publish({ p_tiers: [{ min: 0, max: null, fee: 0, reward: 0 }] }) }],
])('%s costs nothing, and is counted all the same', async (name, { email, change }, said = {}) => {
  // Each case starts from fees that are on and agreed to, whatever the one before left behind.
  await agree(await publish({ p_note: name }))
  const { request, job } = await introduce(`${name.replaceAll(' ', '')}`, { email })
  // The change comes after the introduction and before the payment. That is why consented stays
  // true even for a business that withdrew. Fees switched off or set to $0 apply at once, without
  // a new agreement.
  await change?.(request)
  await (await invoice(job, 600)).pay()
  expect(await entry(request)).toMatchObject({ consented: true, paid: 600, fee: 0, reward: 0, ...said })
})

test('a business pays what it agreed to, not what was published since, and agrees to no list that it hasn’t seen', async () => {
  const seen = await publish({ p_note: 'Seen' })
  await agree(seen)
  // Published after the agreement, so Ben's job still costs 10 and not 25. Agreeing to the older
  // list is refused from now on.
  const dear = await publish({ p_tiers: [{ min: 0, max: null, fee: 25, reward: 0 }] })
  expect((await agree(seen)).error?.message).toMatch(/Other fees were published/)
  const { request, job } = await introduce('Ben')
  await (await invoice(job, 100)).pay()
  expect(await entry(request)).toMatchObject({ fee: 10 })
  await agree(dear)
  const own = await backend.client('owner').rpc('homeowner_connections_acceptance', { p_client: firm })
  expect(own.data).toMatchObject({ fee_schedule_version: dear, terms_version: 'v2' })
  // Another firm gets an empty answer instead of an error, while a crew member may not withdraw
  // for the business at all.
  expect((await backend.client('other').rpc('homeowner_connections_acceptance', { p_client: firm })).data).toBeNull()
  expect((await backend.client('crew').rpc('withdraw_homeowner_connections')).error).not.toBeNull()
})

// In the last case the first tier has no end and the second no beginning. Comparing the two
// missing values must not pass for a match.
test.each([
  ['a gap', [{ ...TIERS[0], max: 400 }, TIERS[1]], /begins where the one before ends/],
  ['no open end', [TIERS[0]], /last tier is open-ended/],
  ['a reward above its fee', [{ min: 0, max: null, fee: 5, reward: 6 }], /reward from 0 up to that fee/],
  ['nothing to say', [5], /list of tiers/],
  [
    'no beginning',
    [
      { ...TIERS[1], min: 0 },
      { fee: 5, reward: 0 },
    ],
    /begins where the one before ends/,
  ],
])('tiers with %s are refused', async (_name, p_tiers, message) => {
  const { error } = await backend.client('boss').rpc('admin_set_connection_fee_schedule', { ...SCHEDULE, p_tiers })
  expect(error?.message).toMatch(message)
})

test('a homeowner is paid what the page showed, once', async () => {
  const own = await backendForTest()
  const boss = own.client('boss')
  // p_amount is what the page showed. It has to equal the balance, or nothing is paid.
  const pay = (p_amount: number, who = boss) =>
    who.rpc('admin_mark_homeowner_paid', {
      p_referrer: idOf('referrer Elise Tremayne'),
      p_method: null as never,
      p_reference: 'E-1',
      p_force: false,
      p_amount,
    })
  expect((await pay(10, own.client('admin'))).error?.code).toBe('42501')
  expect((await pay(25)).error?.message).toMatch('$10.00 is available now, not $25.00')
  // Two clicks at the same time: one pays the 10, the other finds nothing left and gets null.
  // Sorting makes the order of the answers irrelevant.
  expect((await Promise.all([pay(10), pay(10)])).map(({ data }) => data).sort()).toEqual([10, null])
  expect(await own.sql('select amount::float, method, reference from homeowner_payouts')).toEqual([
    { amount: 10, method: 'e-transfer', reference: 'E-1' },
  ])
  // What is taken back after it was paid out comes off the next reward.
  await own.sql(`select wf.return_card_payment(id, received, 0) from card_checkouts where connection_fee > 0`)
  const asked = { p_owner: null as never, p_today: '2026-12-24', p_asked: { search: 'HM204417' } }
  expect((await boss.rpc('admin_list_homeowner_balances', asked)).data).toMatchObject({
    rows: [{ available: -10, paid_total: 10 }],
  })
})

test('homeowners take a code once, and say whom they told', async () => {
  // The two addresses differ in case alone and are sent at once, and still share one code.
  const [code, again] = await Promise.all(
    ['Ida', 'ida'].map((name) => homeowner(backend, 'takes_code', { p_name: name, p_email: `${name}@home.test` })),
  )
  expect(code).toMatch(/^HM\d{6}$/)
  expect(again).toBe(code)
  const told = { p_code: code, p_name: 'Rossi Roofing', p_email: 'rossi@roofs.test' }
  expect([await homeowner(backend, 'names_business', told), await homeowner(backend, 'names_business', told)]).toEqual([
    null,
    null,
  ])
  const list = await backend
    .client('boss')
    .rpc('admin_list_homeowner_referrals', { p_owner: null as never, p_today: '2026-12-24', p_asked: { search: code } })
  // Naming the same business twice leaves one row, as the list has to match in length, too.
  expect(list.data).toMatchObject({ rows: [{ contractor_name: 'Rossi Roofing', state: 'waiting', opens: 0 }] })
  // A signed-in business can't call this function directly; the codes above were taken through the
  // homeowner helper.
  expect(
    (await backend.client('owner').rpc('homeowner_takes_code', { p_name: 'x', p_email: 'x@x.test' })).error,
  ).not.toBeNull()
})
