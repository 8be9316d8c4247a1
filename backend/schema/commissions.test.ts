/*
 * Checks what partners earn on the payments of businesses they brought, and on those of the
 * partners below them. Each test builds the same chain of three, records referrals and payments as
 * events dated by days ago, lets the run work out the commissions, and then reads the sums. Events
 * may be recorded in any order, as their dates count and not the moment they were told. The keys
 * of the sums join a source and a payment, so 'L1 a 9' is the partner's own share in what business
 * a paid nine days ago.
 */
import { expect, test } from 'vitest'
import { backendForTest, idOf } from '../../tests/backend'
import { ago } from '../seed/world'

/** A partner, whom they recruited, and whom those did. All joined long ago. */
async function programme() {
  const backend = await backendForTest()
  const [top, middle, low] = ['top', 'middle', 'low'].map(idOf) as [string, string, string]
  const partners = [
    [top, null],
    [middle, top],
    [low, middle],
  ]
  // The order matters: a sponsor's row is there before the next partner names it.
  for (const [id, sponsor] of partners) {
    await backend.sql(`insert into private.profiles (id, role) values ($1, 'affiliate')`, [id])
    await backend.sql('insert into affiliate_profiles (user_id, code, sponsor_id) values ($1, $2, $3)', [
      id,
      id,
      sponsor,
    ])
  }
  // A year back puts the referral before any payment in these tests.
  const bring = (partner: string, business: string) =>
    backend.sql(
      `insert into affiliate_referrals (affiliate_id, subject_type, subject_id, created_at) values ($1, 'client', $2, $3)`,
      [partner, idOf(business), ago(24 * 365)],
    )
  // A period ends 30 days after its start: a payment of 9 days ago runs until 21 days from now, as
  // ago() gets a negative number of hours.
  const tell = (kind: string, id: string, business: string, days: number, amount: number) =>
    backend.sql(
      `insert into subscription_events (kind, id, subscription, client_id, amount, at, until) values ($1, $2, $3, $4, $5, $6, $7)`,
      [kind, id, business, idOf(business), amount, ago(24 * days), ago(24 * (days - 30))],
    )
  /** So many days ago, for a month. */
  const pay = (business: string, days: number, amount = 100) =>
    tell('paid', `${business} ${days}`, business, days, amount)
  // A refund carries the id of its payment, such as 'b 65', and the business is read from the part
  // before the space. The days say when the money went back, not when it was paid.
  const refund = (payment: string, days: number, amount = 100) =>
    tell('refunded', payment, payment.split(' ')[0]!, days, amount)
  const run = () => backend.sql('select wf.run_commissions()')
  const earned = async (partner: string) => {
    // One payment can have several rows, since corrections are added to what was paid out. Those
    // that cancel out are dropped, so a refunded commission is missing from the result instead of
    // being 0.
    const rows = await backend.sql(
      `select source || ' ' || payment as what, sum(amount)::float as amount from affiliate_commissions where affiliate_id = $1
       group by 1 having sum(amount) <> 0`,
      [partner],
    )
    return Object.fromEntries(rows.map(({ what, amount }) => [what, amount]))
  }
  return { backend, top, middle, low, bring, pay, refund, run, earned }
}

test('a payment earns whoever brought the business by the size of their fleet, and two above them', async () => {
  const { pay, run, earned, bring, top, middle, low } = await programme()
  for (const business of ['a', 'b', 'c']) await bring(low, business)
  await bring(middle, 'd')
  await pay('a', 9)
  await pay('b', 8)
  await pay('d', 7)
  await pay('c', 6, 79.99)
  await run()
  // The share is 10% for the first two clients and 20% from the third: 79.99 gives 15.998, rounded
  // to 16.
  expect(await earned(low)).toEqual({ 'L1 a 9': 10, 'L1 b 8': 10, 'L1 c 6': 16 })
  // Its three count for the partner above, too, who gets a bonus for the first of them.
  expect(await earned(middle)).toEqual({ 'L0 a 9': 20, 'L1 d 7': 20, 'L2 a 9': 5, 'L2 b 8': 5, 'L2 c 6': 4 })
  // The bonus of 20 comes from a direct recruit alone, so the first client of low brings top none.
  // Two levels down the share is 3%: 79.99 gives 2.4.
  expect(await earned(top)).toEqual({ 'L0 d 7': 20, 'L2 d 7': 5, 'L3 a 9': 3, 'L3 b 8': 3, 'L3 c 6': 2.4 })
})

test('from ten own clients on, the shares in the team grow', async () => {
  const { pay, run, earned, bring, top, middle } = await programme()
  for (let n = 0; n < 10; n++) {
    await bring(top, `own${n}`)
    await pay(`own${n}`, 20 - n)
  }
  await bring(middle, 'early')
  await bring(middle, 'late')
  // Top's tenth own client pays 11 days ago. This payment comes before that and the next one after
  // it, so just 'late' earns the extra 5 under 'base'.
  await pay('early', 12)
  await pay('late', 10)
  await run()
  expect(await earned(top)).toMatchObject({ 'L1 own9 11': 40, 'L2 early 12': 5, 'L2 late 10': 5, 'base late 10': 5 })
  expect(await earned(top)).not.toHaveProperty('base early 12')
})

test('the run comes to the same twice, late and after a payout, which stands as it was', async () => {
  const { pay, refund, run, earned, bring, backend, top } = await programme()
  for (const business of ['a', 'b', 'c']) await bring(top, business)
  await pay('a', 70)
  await pay('b', 65)
  await pay('a', 40)
  await run()
  await run()
  expect(await earned(top)).toEqual({ 'L1 a 70': 10, 'L1 b 65': 10, 'L1 a 40': 10 })
  const [payout] = await backend.sql(
    `insert into affiliate_payouts (affiliate_id, amount) values ($1, 30) returning id`,
    [top],
  )
  // The three commissions of 10 are now settled. From here on the run may add rows beside them but
  // must not change them.
  await backend.sql('update affiliate_commissions set payout_id = $1 where affiliate_id = $2', [payout!.id, top])
  // One payment went back after that, and another is told two months late: with it there were three clients.
  await refund('b 65', 30)
  await pay('c', 60)
  await run()
  await run()
  // The late payment makes c the third client 60 days ago, so c earns 20 and the later payment of
  // a rises from 10 to 20. The refund came 30 days ago, so b still counted at that time. The
  // payment of a 70 days ago came before c and stays at 10.
  expect(await earned(top)).toEqual({ 'L1 a 70': 10, 'L1 c 60': 20, 'L1 a 40': 20 })
  expect(
    await backend.sql(
      `select payout_id is not null as paid, payment, amount::float from affiliate_commissions where affiliate_id = $1 order by 1, 2`,
      [top],
    ),
  ).toEqual([
    { paid: false, payment: 'a 40', amount: 10 },
    { paid: false, payment: 'b 65', amount: -10 },
    { paid: false, payment: 'c 60', amount: 20 },
    { paid: true, payment: 'a 40', amount: 10 },
    { paid: true, payment: 'a 70', amount: 10 },
    { paid: true, payment: 'b 65', amount: 10 },
  ])
})

test('a suspended partner sees nothing and earns nothing new, however late it is worked out', async () => {
  const { backend, pay, run, earned, bring, top, middle } = await programme()
  const suspend = (partner: string, isActive: boolean) =>
    backend.sql('update affiliate_profiles set is_active = $1 where user_id = $2', [isActive, partner])
  await bring(middle, 'a')
  await pay('a', 31)
  await suspend(middle, false)
  // Yesterday's payment has to fall into a suspension, and one that begins now doesn't reach back
  // that far. So the last two days are added to the recorded ranges by hand.
  await backend.sql(
    `update affiliate_profiles set suspended = suspended + tstzmultirange(tstzrange(now() - interval '2 days', now())) where user_id = $1`,
    [middle],
  )
  await pay('a', 1)
  // Active again before the run, the partner still gets nothing for yesterday: what counts is the
  // time of the payment, not of the run. The sponsor above earns on both.
  await suspend(middle, true)
  await run()
  expect(await earned(middle)).toEqual({ 'L1 a 31': 10 })
  expect(await earned(top)).toMatchObject({ 'L2 a 31': 5, 'L2 a 1': 5 })

  const partner = backend.client('affiliate')
  // Shows that the partner can read this while active, so the nulls below come from the
  // suspension.
  expect((await partner.rpc('my_affiliate_dashboard')).data).toMatchObject({ code: 'RHYSD' })
  await suspend(idOf('affiliate'), false)
  for (const read of ['my_affiliate_dashboard', 'my_affiliate_clicks', 'my_payout_info'] as const) {
    expect((await partner.rpc(read, {})).data).toBe(null)
  }
  expect((await partner.rpc('my_affiliate_referrals')).data).toEqual([])
})

test('partners earn nothing on what they pay themselves, nor twice on a business that came as a firm, too', async () => {
  const { backend, pay, run, earned, bring, top, middle, low } = await programme()
  // idOf gives the same id for the same name, so this business is the partner top. 'second'
  // becomes theirs through owner_accounts.
  await bring(middle, 'top')
  await bring(middle, 'second')
  await bring(low, 'a')
  await backend.sql(`insert into private.profiles (id, role) values ($1, 'client')`, [idOf('second')])
  await backend.sql('insert into owner_accounts values ($1, $2)', [top, idOf('second')])
  await backend.sql(
    `insert into affiliate_referrals (affiliate_id, subject_type, subject_id) values ($1, 'agency', $2)`,
    [middle, idOf('a')],
  )
  await pay('top', 9)
  await pay('second', 8.5)
  await pay('a', 8)
  await run()
  // Neither a share nor the bonus for a recruit's first client comes from top's own two payments.
  // Middle, who brought them, earns on both.
  expect(await earned(top)).toEqual({ 'L3 a 8': 3 })
  expect(await earned(middle)).toEqual({ 'L0 a 8': 20, 'L1 second 8.5': 10, 'L1 top 9': 10, 'L2 a 8': 5 })
  // Both referrals of the business are listed, but the month's 10 is promised to low alone, in
  // line with what the run paid.
  const promised = await backend.sql(
    `select p.user_id, r.monthly_commission::float as monthly from affiliate_profiles p, wf.referrals_of(p.user_id) r
     where r.subject_id = $1 order by 2`,
    [idOf('a')],
  )
  expect(promised).toEqual([
    { user_id: middle, monthly: 0 },
    { user_id: low, monthly: 10 },
  ])
})

test('a month costs what the plan does, also after a larger one was billed for the days that were left', async () => {
  const { backend } = await programme()
  const price = async () => {
    const [row] = await backend.sql('select price::float from wf.subscribers where client_id = $1', [idOf('a')])
    return row!.price
  }
  const pay = (id: string, amount: number, at: string, until: string) =>
    backend.sql(
      `insert into subscription_events (kind, id, subscription, client_id, amount, at, until) values ('paid', $1, 'a', $2, $3, $4, $5)`,
      [id, idOf('a'), amount, at, until],
    )
  // Its card was charged a while after the month had begun.
  await pay('1', 49, '2026-04-04T09:00:00Z', '2026-05-01T00:00:00Z')
  expect(await price()).toBe(49)
  // Ten of the 30 days are left, so 10 stands for 30 a month: 49 + 30 = 79. Below, 20 for five
  // days stands for 120, which makes 199. The few seconds past midnight must not show in the
  // price.
  await pay('2', 10, '2026-04-21T00:00:04Z', '2026-05-01T00:00:00Z')
  expect(await price()).toBe(79)
  await pay('3', 20, '2026-04-26T00:00:02Z', '2026-05-01T00:00:00Z')
  expect(await price()).toBe(199)
  // A year is divided by its months: 2388 / 12 = 199.
  await pay('4', 2388, '2026-05-01T00:00:00Z', '2027-05-01T00:00:00Z')
  expect(await price()).toBe(199)
})

test('one payment changes what it concerns alone, and comes to the same as all worked out anew', async () => {
  const { backend, pay, run, bring, refund, top, middle, low } = await programme()
  for (let n = 0; n < 12; n++) {
    await bring([top, middle, low][n % 3]!, `b${n}`)
    await pay(`b${n}`, 40 - n)
    await pay(`b${n}`, 10 - n / 2)
  }
  await run()
  const ledger = () => backend.sql('select id, affiliate_id, payment from affiliate_commissions')
  const before = await ledger()
  // Newer than the payments before it, so it can't change a rank they were worked out with. Their
  // rows must keep their ids, which they would lose if the run deleted and rebuilt the ledger.
  await pay('b4', 1, 49)
  await run()
  const after = new Set((await ledger()).map(({ id }) => id))
  expect(before.filter(({ id }) => !after.has(id))).toEqual([])
  // Told late, it moves the ranks of whoever paid since; a refund may take the first payment of a recruit's client away.
  await pay('b5', 25)
  await refund('b1 39', 2)
  await run()
  // Works out the dues from the very beginning and lays them beside the ledger. The full join also
  // keeps what is on one side alone, and counts the other side as 0.
  const differing = await backend.sql(
    `select * from (
       select affiliate_id, source, payment, sum(amount) as due from wf.commissions_due('-infinity', array(select user_id from affiliate_profiles)) group by 1, 2, 3) d
     full join (select affiliate_id, source, payment, sum(amount) as held from affiliate_commissions group by 1, 2, 3) k using (affiliate_id, source, payment)
     where coalesce(due, 0) <> coalesce(held, 0)`,
  )
  expect(differing).toEqual([])
})
