/*
 * Tests the partner features against a running backend, partly by direct calls and partly through
 * the pages in a browser. All tests share one backend, so rows written by one are still there for
 * the next; several therefore first set the rows they depend on. Mails are read back from a local
 * outbox table. Many cases repeat a request or let the data change in between, to prove that
 * nothing is paid, mailed or decided twice.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, startBackend, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

let backend: TestBackend
// The void keeps the backend from becoming the hook's return value, which vitest would call as a
// teardown if it were a function.
beforeAll(async () => void (backend = await startBackend()))
// The backend is undefined if its start failed; without the ?. a second error would cover the
// first.
afterAll(() => backend?.close())

/**
 * Returns only the data of the answer, so a refusal has to be recognised by ok being false.
 */
const mail = async (body: object, who: 'boss' | 'admin' = 'boss') =>
  (await backend.client(who).functions.invoke('partner-email', { body })).data
/**
 * Compares the recipient exactly, including upper and lower case, and returns the oldest mail
 * first.
 */
const mailsTo = (address: string) =>
  backend.sql(`select subject, body from local.outbox where recipient = $1 order by id`, [address])
/**
 * Writes the application straight into the table. The email doubles as the full name, and the id
 * comes back for the calls that follow.
 */
const apply = async (email: string, code: string | null = null) => {
  const written =
    'insert into affiliate_applications (full_name, email, invited_by_code) values ($1, $1, $2) returning id'
  return (await backend.sql(written, [email, code]))[0]!.id
}

test('whoever applied becomes a partner once, with one mail, below the partner who invited them', async () => {
  // The capital letter is deliberate: further down the mail is looked for under the lower-case
  // address.
  const application_id = await apply('Ola@new.test', 'rhysd')
  const approve = { type: 'approve', application_id }
  // Tried first as 'admin', who may not approve; the application must still be open for the boss
  // afterwards.
  expect(await mail(approve, 'admin')).toMatchObject({ ok: false })
  // Two approvals at the same moment, as from a double click, must agree on one partner code.
  const [one, other] = await Promise.all([mail(approve), mail(approve)])
  expect(one).toMatchObject({ ok: true, code: expect.stringMatching(/^[A-Z]{2}\d{6}$/) })
  expect(other.code).toBe(one.code)
  // Finding exactly one row proves that only one profile bears the code, and sponsor_id that it
  // hangs below the inviting partner.
  expect(
    await backend.sql(
      `select role, sponsor_id, status from affiliate_profiles a join private.profiles p on p.id = user_id, affiliate_applications l
       where a.code = $1 and l.id = $2`,
      [one.code, application_id],
    ),
  ).toEqual([{ role: 'affiliate', sponsor_id: idOf('affiliate'), status: 'approved' }])
  expect(await mailsTo('ola@new.test')).toHaveLength(1)

  // Suspended since, they apply once more.
  await backend.sql('update affiliate_profiles set is_active = false where code = $1', [one.code])
  // A second application from the same address, approved twice at once, must bring back the old
  // partner with the old code.
  const again = { type: 'approve', application_id: await apply('ola@new.test') }
  expect(await Promise.all([mail(again), mail(again)])).toMatchObject([{ code: one.code }, { code: one.code }])
  expect(await backend.sql('select is_active from affiliate_profiles where code = $1', [one.code])).toEqual([
    { is_active: true },
  ])
  // One mail from the first approval and one from this pair, not four.
  expect(await mailsTo('ola@new.test')).toHaveLength(2)
})

test.each([
  ['affiliate', 'full_name', 'partner-email'],
  ['agency', 'firm_name', 'agency-email'],
] as const)(
  'in the %s applications an address is confirmed once its login opens, and not where a stranger wrote it',
  async (kind, name, mailer) => {
    const boss = backend.client('boss')
    const written = `insert into ${kind}_applications (${name}, email) values ($1, $2) returning id`
    // The digits in front of the names fix the order of the sorted listing and put these three
    // ahead of names that begin with a letter.
    for (const [who, email, isApproved] of [
      ['1 known', 'Bookkeeper@demo.test', true],
      ['2 a stranger', 'bookkeeper@demo.test', false],
      ['3 never signed in', `uma.${kind}@new.test`, true],
    ] as const) {
      // The first two share an address that already has a login, apart from the capital letter.
      // Only the approved one may count as confirmed, or anybody could claim an address by writing
      // it down.
      const [made] = await backend.sql(written, [who, email])
      if (isApproved) await boss.functions.invoke(mailer, { body: { type: 'approve', application_id: made!.id } })
    }
    // Sorted upwards by name and cut at three rows, so the result lines up with the three written
    // above.
    const asked = { p_owner: null as never, p_today: '2026-12-24', p_asked: { sort: name, up: true, most: 3 } }
    const { data } = await boss.rpc(`admin_list_${kind}_applications`, asked)
    expect(data.rows).toMatchObject([
      { state: 'approved', email_confirmed: true },
      { email_confirmed: false },
      { state: 'approved', email_confirmed: false },
    ])
  },
)

test('an owner of a business who becomes a partner keeps it', async () => {
  // This address belongs to somebody who already owns a business, so approval has to add to an
  // existing account.
  expect(await mail({ type: 'approve', application_id: await apply('other@demo.test') })).toMatchObject({ ok: true })
  const [known] = await backend.sql(
    'select role, code from private.profiles p join affiliate_profiles on user_id = p.id where p.id = $1',
    [idOf('other')],
  )
  // The join finds a partner profile while the role is still 'client', so the person is both.
  expect(known).toMatchObject({ role: 'client' })
  expect((await mailsTo('other@demo.test'))[0]!.body).toContain(known!.code)
  const page = await openPage(backend, 'affiliate.html', { as: 'other' })
  await page.getByText('My business →').click()
  await page.waitForURL(/dashboard.html/)
  // Waits for the menu to be in the page, not for it to be visible.
  await page.locator('.side-menu').waitFor({ state: 'attached' })
})

test('only the button behind a mailed link does what the link is for', async () => {
  const application_id = await apply('kim@new.test')
  await mail({ type: 'confirm', application_id })
  // Takes the first link to partner-link out of the mail's HTML, just as the recipient would
  // follow it.
  const link = /href="([^"]+partner-link[^"]+)"/.exec((await mailsTo('kim@new.test'))[0]!.body)![1]!
  const isConfirmed = async () =>
    (await backend.sql('select email_confirmed from affiliate_applications where id = $1', [application_id]))[0]!
      .email_confirmed
  const page = await openPage(backend, link)
  // Opening the page must change nothing, since mail programs may fetch links by themselves.
  expect(await isConfirmed()).toBe(false)
  // The text may occur more than once on the page; nth=-1 clicks the last match.
  await page.click('text=Confirm my email >> nth=-1')
  await page.getByText('Thank you').waitFor()
  expect(await isConfirmed()).toBe(true)
  // Replaces what follows the last dot of the link; a link altered in this way must be answered
  // with 400.
  expect((await fetch(link.replace(/\.[^.]+$/, '.forged'))).status).toBe(400)
})

test('identity documents go with the decision, whichever it is', async () => {
  const partner = backend.client('affiliate')
  // Four files, though the operator's table offers three: the original video has to vanish as
  // well.
  const files = ['id1', 'id2', 'video', 'video_original'].map((key) => `${idOf('affiliate')}/${key}_1.png`)
  const boss = backend.client('boss')
  // Sends no submission time, so these decisions aren't tied to particular documents; the last
  // call of this test covers that.
  const decide = (p_status: string, p_notes: string | null = null) =>
    boss.rpc('review_affiliate_kyc', { p_affiliate_id: idOf('affiliate'), p_status, p_notes })
  for (const [status, notes] of [
    ['rejected', 'The passport is cut off.'],
    ['verified', null],
  ] as const) {
    // Uploaded anew in each round, because the decision before has emptied the bucket.
    for (const path of files) {
      await partner.storage.from('kyc-docs').upload(path, new Blob(['x'], { type: 'image/png' }))
    }
    // Puts the check back to 'submitted', as a check that is already decided would be refused.
    await backend.sql(
      `update affiliate_profiles set kyc_status = 'submitted', kyc_submitted_at = now() where user_id = $1`,
      [idOf('affiliate')],
    )
    expect((await decide(status, notes)).error).toBeNull()
    // A select without columns still returns one empty object for each row, so an empty list means
    // no files.
    expect(await backend.sql(`select from storage.objects where bucket_id = 'kyc-docs'`)).toEqual([])
    const { data } = await partner.from('affiliate_profiles').select('kyc_status, kyc_notes').single()
    // In the second round notes is null, which shows that verifying clears the reason of the
    // earlier rejection.
    expect(data).toEqual({ kyc_status: status, kyc_notes: notes })
  }
  const { data: told } = await partner.from('notifications').select('title').eq('link', '/app/affiliate-kyc.html')
  expect(told).toEqual([{ title: "Your verification didn't pass" }, { title: 'Your identity is verified' }])
  // The partner is verified by now, so a rejection that comes late must not overturn it.
  expect((await decide('rejected', 'Too late.')).error?.message).toMatch(/decided already/)
  // Whoever decides has seen the papers that came before.
  await backend.sql(`update affiliate_profiles set kyc_status = 'submitted' where user_id = $1`, [idOf('affiliate')])
  // The start of 1970 can't be the real submission time, so it stands for a page loaded before
  // newer documents came.
  const { error } = await boss.rpc('review_affiliate_kyc', {
    p_affiliate_id: idOf('affiliate'),
    p_status: 'verified',
    p_submitted: new Date(0).toISOString(),
  })
  expect(error?.message).toMatch(/others since/)
})

test('a payout is the amount that stood on the page, and names every commission that it pays', async () => {
  const [partner, boss] = [idOf('recruit'), backend.client('boss')]
  const earn = (amount: number, payment: string) =>
    backend.sql(
      `insert into affiliate_commissions (affiliate_id, period, source, amount, payment) values ($1, '2026-01-01', 'L1', $2, $3)`,
      [partner, amount, payment],
    )
  // Starts from nothing, so the sums below depend only on the commissions written here.
  await backend.sql('delete from affiliate_commissions where affiliate_id = $1', [partner])
  // They add up to 30 - 10 + 25.5 = 45.5, with a negative amount that has to be set off.
  for (const [amount, payment] of [
    [30, 'a'],
    [-10, 'b'],
    [25.5, 'c'],
  ] as const) {
    await earn(amount, payment)
  }
  // p_amount is what the page showed as owed and p_paid what it showed as paid so far.
  // p_unverified lets a payout pass without an identity check.
  const pay = (p_amount: number, p_paid = 0, p_unverified = true) =>
    boss.rpc('admin_mark_affiliate_paid', {
      p_affiliate_id: partner,
      p_reference: 'ET-1',
      p_amount,
      p_paid,
      p_unverified,
    })
  // Commissions with a payout_id count as paid, the others as owed. The sum in affiliate_payouts
  // must match the paid part, or a payout wouldn't be covered by the commissions it names.
  const stands = async () =>
    (
      await backend.sql(
        `select sum(amount) filter (where payout_id is null)::float as owed, sum(amount) filter (where payout_id is not null)::float as paid,
           (select sum(amount)::float from affiliate_payouts where affiliate_id = $1) as recorded
         from affiliate_commissions where affiliate_id = $1`,
        [partner],
      )
    )[0]
  expect((await pay(45.5, 0, false)).error?.message).toMatch(/identity check/)
  // More than is owed must be refused, with both amounts in the message.
  expect((await pay(50)).error?.message).toMatch(/owed \$45.50 by now, not \$50.00/)
  // Earned while the page stood open
  await backend.sql(`update affiliate_commissions set amount = 40 where payment = 'a' and affiliate_id = $1`, [partner])
  // With 'a' raised to 40 the partner is owed 55.5, yet the 45.5 that was on the page is still
  // accepted.
  expect(await pay(45.5)).toMatchObject({ data: 45.5, error: null })
  // No choice among 40, -10 and 25.5 adds up to 45.5, so the payout can't just take whole
  // commissions; the remaining 10 must still be owed.
  expect(await stands()).toEqual({ owed: 10, paid: 45.5, recorded: 45.5 })
  expect(await backend.sql(`select actor_name, target_label from admin_audit where target_id = $1`, [partner])).toEqual(
    [{ actor_name: 'Nora Finch', target_label: '$45.50 ref ET-1' }],
  )
  // Another page that still shows what was owed before
  await earn(100, 'd')
  // Enough is owed, 10 + 100 = 110, but p_paid is still 0 while 45.5 has been paid. This keeps an
  // outdated page from paying the same amount again.
  expect((await pay(45.5)).error?.message).toMatch(/recorded since/)
  expect(await pay(110, 45.5)).toMatchObject({ data: 110, error: null })
  // 45.5 + 110 = 155.5. Owed is null and not 0, because in SQL a sum over no rows is null.
  expect(await stands()).toEqual({ owed: null, paid: 155.5, recorded: 155.5 })
})

test('what a payout left unpaid stays owed when commissions are worked out anew', async () => {
  const partner = idOf('affiliate')
  const owed = async () =>
    (
      await backend.sql('select unpaid::float, lifetime::float from wf.partner_earnings where partner = $1', [partner])
    )[0] as { unpaid: number; lifetime: number }
  const before = await owed()
  // Pays only part of what is owed, with an odd cent that shows any rounding.
  const { data } = await backend
    .client('boss')
    .rpc('admin_mark_affiliate_paid', { p_affiliate_id: partner, p_amount: 100.01, p_unverified: true })
  expect(data).toBe(100.01)
  // Marks every subscription event as unsettled, so the next run works through all of them again.
  await backend.sql('update subscription_events set settled = false')
  await backend.sql('select wf.run_commissions()')
  const after = await owed()
  // The lifetime sum must not grow from the second run, and unpaid must fall by just the 100.01.
  // Both are floats, hence toBeCloseTo.
  expect(after.lifetime).toBeCloseTo(before.lifetime)
  expect(after.unpaid).toBeCloseTo(before.unpaid - 100.01)
})

test('a refund that comes in while the page stands open stops the payout', async () => {
  const partner = idOf('newcomer')
  // Read before the refund, this is the amount that an open page would still show.
  const [{ unpaid }] = (await backend.sql('select unpaid::float from wf.partner_earnings where partner = $1', [
    partner,
  ])) as [{ unpaid: number }]
  // Copies an existing event as a refund of the same amount under the same id, so less is owed
  // than was read above.
  await backend.sql(
    `insert into subscription_events (kind, id, subscription, client_id, amount, at)
     select 'refunded', id, subscription, client_id, amount, now() from subscription_events where id = 'in_trees_1'`,
  )
  const pay = { p_affiliate_id: partner, p_amount: unpaid, p_paid: 0, p_unverified: true }
  const { error } = await backend.client('boss').rpc('admin_mark_affiliate_paid', pay)
  expect(error?.message).toMatch(/by now/)
  // The refusal must leave no trace: no payout may have been recorded.
  expect(await backend.sql('select from affiliate_payouts where affiliate_id = $1', [partner])).toEqual([])
})

test('a message to everybody reaches each of them once, also by mail', async () => {
  const boss = backend.client('boss')
  // With one partner suspended, a message to the active ones differs from a message to all.
  await boss.rpc('admin_set_affiliate_active', { p_affiliate_id: idOf('newcomer'), p_active: false })
  // The request that is aborted below makes the browser report ERR_FAILED, which would otherwise
  // count against the page.
  const page = await openPage(backend, 'boss.html#view-affmsg', { as: 'boss', expectedErrors: /ERR_FAILED/ })
  await page.fill('#affmsg-bcast-body', 'News <b>for</b> all\n\nSecond part')
  await page.check('#affmsg-bcast-email')
  await page.click('text=Preview recipients')
  // The \1 demands the same digit twice, so everyone who gets the post must also get the mail.
  await page.getByText(/Will post to: .*RHYSD.*Email to (\d) of \1$/).waitFor()
  expect(await page.innerText('#affmsg-bcast-msg')).not.toContain('NIKOL')
  await page.route(
    '**/rpc/admin_write_to_affiliates',
    async (route) => {
      // The server does its work, then the page is cut off from the answer. The operator can't
      // know whether the message went out and will send again.
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await page.click('#affmsg-bcast-send')
  await page.getByText('nobody gets it twice').waitFor()
  // The second try gets through but lacks a subject, so the message is posted without mail. The
  // third, with a subject, must only add the mails.
  await page.click('#affmsg-bcast-send')
  await page.getByText('Email NOT sent: no subject line.').waitFor()
  await page.fill('#affmsg-bcast-subject', 'News')
  await page.click('#affmsg-bcast-send')
  await page.getByText(/Sent to all (\d) active partners. Emailed \1./).waitFor()
  // Equal numbers of rows and of distinct partners mean that nobody got the message twice in three
  // tries, and mailed_at must be set on every row.
  const written = await backend.sql(
    `select count(*)::int as all, count(distinct affiliate_user_id)::int as partners, count(mailed_at)::int as mailed
     from affiliate_messages where body like 'News%'`,
  )
  const active = await backend.sql('select from affiliate_profiles where is_active')
  expect(written).toEqual([{ all: active.length, partners: active.length, mailed: active.length }])
  // Earlier tests mailed this address too, so only the mails with this subject count; more must be
  // empty.
  const [news, ...more] = (await mailsTo('affiliate@demo.test')).filter(({ subject }) => subject === 'News')
  expect(more).toEqual([])
  // The operator's words are text, so tags in them must arrive escaped in the mail.
  expect(news!.body).toContain('News &lt;b&gt;for&lt;/b&gt; all')

  // The same words once more are news again.
  await page.fill('#affmsg-bcast-body', 'News <b>for</b> all\n\nSecond part')
  await page.uncheck('#affmsg-bcast-email')
  await page.click('text=Preview recipients')
  await page.click('#affmsg-bcast-send')
  await page.getByText(/Sent to all \d active partners.$/).waitFor()
  // A finished message isn't taken for a retry, so the same text now stands twice for each active
  // partner.
  expect(await backend.sql(`select from affiliate_messages where body like 'News%'`)).toHaveLength(2 * active.length)

  await backend
    .client('affiliate')
    .from('affiliate_messages')
    .insert({ affiliate_user_id: idOf('affiliate'), sender: 'affiliate', body: 'Good to know!' })
  // Somebody else was written to since, who doesn't wait for an answer.
  await boss.from('affiliate_messages').insert({ affiliate_user_id: idOf('recruit'), sender: 'admin', body: 'Hello' })
  await page.reload()
  // Only the partner's message counts as waiting; the one that the operator wrote to somebody else
  // doesn't.
  await page.locator('#badge-affmsg', { hasText: '1' }).waitFor()
  // The unanswered thread must come first, although the other one was written to later.
  await page.locator('#affmsg-threads tr:first-child', { hasText: 'Good to know!' }).getByText('RHYSD').click()
  await page.fill('[aria-label=Reply]', 'You are welcome')
  await page.click('#affmsg-admin-thread >> text=Send')
  await page.locator('#affmsg-log .mine', { hasText: 'You are welcome' }).waitFor()
  // The reply settles the thread, so the badge has to vanish without a reload.
  await page.locator('#badge-affmsg').waitFor({ state: 'hidden' })
})

test('a discount is credited once, and only for a business that pays', async () => {
  // Takes back any credit, so that the test starts from an open referral whatever the data held.
  const [referral] = await backend.sql(
    'update client_referrals set credited_at = null returning id, referred_client_id',
  )
  const credit = async () =>
    (await backend.client('boss').rpc('admin_credit_client_referral', { p_referral_id: referral!.id })).error
  // Inserts the subscription or changes the existing one, so the same helper serves each step.
  const stand = (status: string) =>
    backend.sql(
      `insert into subscriptions (user_id, status) values ($1, $2) on conflict (user_id) do update set status = excluded.status`,
      [referral!.referred_client_id, status],
    )
  await stand('trialing')
  // A business on trial doesn't pay yet, so the server itself refuses, independent of the disabled
  // button.
  expect(await credit()).toBeTruthy()
  await stand('active')
  expect(await credit()).toBeNull()
  // The second credit must fail although the business still pays, or the discount could be
  // recorded twice.
  expect(await credit()).toBeTruthy()
})
