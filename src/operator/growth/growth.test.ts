/*
 * Checks the growth figures of the platform: which businesses count as customers, in which month
 * jobs and payments fall, what each channel brought, and how the owner excludes a business by
 * hand. Most checks write rows straight into the database, then read the figures as `boss` and
 * compare them with what they were before. One backend is shared, so what a test leaves behind is
 * there for the next; the test about bookkeepers takes a backend of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf, otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest, startBackend, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

const metrics = async () => (await backend.client('boss').rpc('admin_growth_metrics')).data as any

/** A job with so many hours on it, and what was paid for it: how many months ago, how much, and when that was recorded. */
async function addJob(hours: number, ...payments: [months: number, amount: number, recorded?: number][]) {
  // Payments may be left out, and each one given becomes an invoice of its own for this job. In
  // `recorded`, too, the number means months ago; without it no row is written to
  // `invoice_payments` here.
  const [job] = await backend.sql(`insert into private.jobs (employer, name) values ($1, 'Patio') returning id`, [
    otherFirm,
  ])
  // The entry runs from nine hours ago to one hour ago, the 8 hours that callers pass. With 0 the
  // job has no crew time at all.
  if (hours) {
    await backend.sql(
      `insert into time_entries (employer, worker, job_id, clock_in, clock_out) values ($1, $2, $3, now() - interval '9 hours', now() - interval '1 hour')`,
      [otherFirm, idOf('kyle'), job!.id],
    )
  }
  for (const [months, amount, recorded] of payments) {
    // An amount of 0 gives an unpaid invoice without a date of payment. Otherwise it is paid on
    // the first day of the month that lies `months` back.
    const [invoice] = await backend.sql(
      `insert into invoices (owner, job_id, status, amount, amount_paid, paid_on, issued_on)
       select $1, $2, case when $4 > 0 then 'paid' else 'unpaid' end, 500, $4,
         case when $4 > 0 then wf.platform_month(now()) - make_interval(months => $3) end, wf.platform_month(now()) - interval '11 months'
       returning id`,
      [otherFirm, job!.id, months, amount],
    )
    if (recorded === undefined) continue
    // Noon on the first of the month keeps the moment of recording clear of the month's edge.
    await backend.sql(
      `insert into invoice_payments (invoice_id, owner, amount, paid_on, created_at)
       select id, owner, $2, paid_on, wf.platform_month(now()) - make_interval(months => $3) + interval '12 hours' from invoices where id = $1`,
      [invoice!.id, amount, recorded],
    )
  }
}

test('a job counts once, in the month in which its first payment was recorded, when the crew was there', async () => {
  const before = await metrics()
  // Counts as a job three months ago, when its first payment came; the 200 two months later add to
  // the amount but not to the jobs.
  await addJob(8, [3, 100], [1, 200])
  // Paid three months ago but recorded two months ago: the 40 belong to the earlier month, the job
  // to the later one.
  await addJob(8, [3, 40, 2])
  // Nobody worked on this one, so its 1000 count as money while the job isn't verified.
  await addJob(0, [3, 1000])
  await addJob(8, [3, 0])
  // Its first payment lies twelve months back, so the 30 paid since don't make it a new job, and
  // the 5000 are outside the trailing year.
  await addJob(8, [12, 5000], [2, 30])
  const after = await metrics()
  // Compares month by month by position and keeps the last four, from three months ago to the
  // current one.
  const grown = (figure: string) =>
    after.months.map((month: any, at: number) => Math.round(month[figure] - before.months[at][figure])).slice(-4)
  expect(grown('jobs_verified')).toEqual([1, 1, 0, 0])
  // Three months ago came 100 + 40 + 1000 = 1140, then 30, then 200, and nothing this month.
  // Together that is the 1370 expected of the trailing year.
  expect(grown('gmv')).toEqual([1140, 30, 200, 0])
  expect(after.trailing12.gmv - before.trailing12.gmv).toBeCloseTo(1370)

  await backend
    .client('boss')
    .rpc('admin_set_growth_exclusion', { p_client: otherFirm, p_excluded: true, p_reason: 'ours' })
  const without = await metrics()
  expect(without.trailing12.gmv_all).toBe(after.trailing12.gmv_all)
  // Below even the figure from before the new jobs, because the business's earlier takings drop
  // out with them. `gmv_all` goes on counting them.
  expect(without.trailing12.gmv).toBeLessThan(before.trailing12.gmv)
  // Taken in again, since later tests share this backend and the last one expects to find an
  // Exclude button for this business.
  await backend
    .client('boss')
    .rpc('admin_set_growth_exclusion', { p_client: otherFirm, p_excluded: false, p_reason: null })
})

test('every channel shows what the businesses that it brought pay', async () => {
  const channels = async () => {
    const { data } = await backend.client('boss').rpc('admin_acquisition_overview')
    return Object.fromEntries((data as any).channels.map(({ channel, revenue }: any) => [channel, revenue]))
  }
  const before = await channels()
  const [brought] = await backend.sql(
    `select client_id from acquisition_ledger where channel = 'client_referral' limit 1`,
  )
  await backend.sql(
    `insert into subscription_events (kind, id, subscription, client_id, amount, at, until)
     values ('paid', 'in_told', 'sub_told', $1, 79, now(), now() + interval '1 month')`,
    [brought!.client_id],
  )
  // The event is only a row until this run works it into the revenue, so the channel is read
  // afterwards.
  await backend.sql('select wf.run_subscriptions()')
  expect((await channels()).client_referral - before.client_referral).toBeCloseTo(79)
})

test('nobody is called gone before they could have stayed that long', async () => {
  // One business is a day old and the other 59 days: the second has passed the 30-day mark but not
  // the 60-day one.
  await backend.sql(`insert into private.profiles (role, business, created_at)
    select 'client', 'Firm ' || days, now() - make_interval(days => days) from unnest('{1, 59}'::int[]) days`)
  const { cohorts } = await metrics()
  // Null stands for "can't be known yet", which is different from a 0 that would say nobody
  // stayed.
  expect(cohorts.at(-1)).toMatchObject({ first_job: 0, active_30: null, active_60: null, active_90: null })
  const [month] = await backend.sql(`select to_char(wf.platform_month(now() - interval '59 days'), 'YYYY-MM') as name`)
  const cohort = cohorts.find((one: any) => one.signup_month === month!.name)
  expect(cohort).toMatchObject({ active_30: expect.any(Number), active_60: null })
})

test('a bookkeeping firm is a customer once it has billed somebody itself, and its partner’s from the start', async () => {
  const before = (await metrics()).basis.tenants_total
  const [ledger] = await backend.sql(
    `insert into private.profiles (role, business, is_agency) values ('client', 'Ledger & Co', true) returning id`,
  )
  expect((await metrics()).basis.tenants_total).toBe(before)
  await backend.sql(`select wf.note_acquisition('affiliate', $1, $1)`, [ledger!.id])
  const { data } = await backend.client('boss').rpc('admin_acquisition_overview')
  expect((data as any).tenants).toContainEqual(expect.objectContaining({ business: 'Ledger & Co' }))
  await backend.sql(`insert into invoices (owner, status) values ($1, 'unpaid')`, [ledger!.id])
  // It is the invoice in its own name that brings the firm into the total; the partner's overview
  // listed it earlier, without one.
  expect((await metrics()).basis.tenants_total).toBe(before + 1)
})

test('whoever only keeps books for a firm is no contractor, nor a partner’s client, until they name a business', async () => {
  // Hides the shared backend within this test, which deletes invoices and referrals and renames a
  // business.
  const backend = await backendForTest()
  const { client_id: partner, code } = (
    await backend.sql(
      `select user_id as client_id, code from affiliate_profiles where is_active and user_id <> $1 limit 1`,
      [idOf('other')],
    )
  )[0]!
  const own = backend.client('other')
  // Each renaming also clears the referral code and makes the sign-up date now, so `attach` starts
  // from a business that nobody has referred.
  const names = (business: string | null) =>
    backend.sql(
      `with named as (update private.profiles set business = $2, created_at = now() where id = $1)
       update client_settings set business_name = $2, referred_by_code = null where client_id = $1`,
      [otherFirm, business],
    )
  const isCounted = async () =>
    ((await backend.client('boss').rpc('admin_growth_metrics')).data as any).tenants.some(
      ({ client_id }: any) => client_id === otherFirm,
    )
  const attach = async () => (await own.rpc('attach_referral', { p_code: code })).data
  const way = async () => ((await own.rpc('my_affiliate_dashboard')).data as any).own_business
  const brought = async () =>
    (await backend.sql('select name from wf.referrals_of($1) where subject_id = $2', [partner, otherFirm])).length
  await backend.sql(`delete from invoices where owner = $1`, [otherFirm])
  await backend.sql(`delete from affiliate_referrals where subject_id = $1`, [otherFirm])
  await backend.sql(`insert into affiliate_profiles (user_id, code) values ($1, 'COLL77') on conflict do nothing`, [
    otherFirm,
  ])
  await backend.sql(
    `insert into agency_staff (agency_user_id, user_id, email, role, status) values ($1, $2, 'other@demo.test', 'viewer', 'active')`,
    [idOf('agent'), otherFirm],
  )
  await names(null)
  // The calls run from left to right, one after the other; `brought` further down relies on the
  // referral that `attach` made.
  expect([await isCounted(), await attach(), await way()]).toEqual([false, false, null])
  await names('Northside Decks')
  expect([await isCounted(), await attach(), await way()]).toEqual([true, true, otherFirm])
  expect(await brought()).toBe(1)
  // Those that were credited before.
  await names(' ')
  expect(await brought()).toBe(0)
})

test('the business that the owner runs is no customer, whoever signs in there', async () => {
  const { tenants, basis } = await metrics()
  const own = tenants.find(({ client_id }: any) => client_id === firm)
  expect(own).toMatchObject({ arms_length: false, why: "the platform's own business" })
  // Neither a different name in the profile nor other capitals and stray blanks in the settings
  // may turn it into a customer; the whole `basis` has to stay as it was.
  await backend.sql(`update private.profiles set business = 'B & E' where id = $1`, [firm])
  await backend.sql(
    `update client_settings set business_name = ' bow & elbow plumbing and heating ' where client_id = $1`,
    [firm],
  )
  expect((await metrics()).basis).toEqual(basis)
})

test('a test business is left out by hand and taken in again; what the owner holds has no button', async () => {
  await backend.sql(`insert into private.profiles (id, role, business) values ($1, 'client', 'House Ltd')`, [
    idOf('house'),
  ])
  await backend.sql(`insert into owner_accounts values ($1, $2)`, [idOf('boss'), idOf('house')])
  const page = await openPage(backend, 'boss.html#view-growth', { as: 'boss' })
  await page.getByRole('button', { name: /Show all \d+ tenants/ }).click()
  const row = page.locator(`#growth-tenants [data-id="${otherFirm}"]`)
  await row.getByText('likely test').waitFor()
  const tile = page.locator('#growth-tiles .tile', { hasText: 'Arms-length tenants' }).locator('b')
  const counted = Number(await tile.textContent())
  await row.getByText('Exclude').click()
  await page.fill('#dlg-why', 'our own trial')
  await page.click('.dlg-ok')
  await row.getByText('excluded: our own trial').waitFor()
  // The number is read once, without retrying, so the wait for the row's new text has to come
  // first.
  expect(Number(await tile.textContent())).toBe(counted - 1)
  await row.getByText('Include').click()
  await row.getByText('Exclude').waitFor()
  const house = page.locator(`#growth-tenants [data-id="${idOf('house')}"]`)
  expect(await house.innerText()).toContain('held by an owner login')
  expect(await house.locator('button').count()).toBe(0)
  await page.locator('#growth-channels', { hasText: 'Homeowner connection (Stage 2)' }).waitFor()
  await expectAccessible(page)
})
