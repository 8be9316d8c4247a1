/*
 * Drives the panel with a worker's details in a real browser against a test backend, then reads
 * the profile from the database or the page to see what was kept. Each test makes its own backend
 * and, where pay matters, sets it first, so none depends on another. A save counts as done once
 * `#wd-panel` is hidden; the database is asked only after that, as the row might still be the old
 * one before. The roles differ on purpose, since what may be changed depends on who is signed in.
 */
import { expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest, payAlways } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

test('the office keeps a person’s details and salary', async () => {
  const backend = await backendForTest()
  // Without a pay type the salary field starts out hidden, which is checked before Salary is
  // chosen.
  await backend.sql('update private.profiles set pay_type = null, salary_amount = null where id = $1', [idOf('crew')])
  const page = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'owner' })
  const panel = page.locator('#wd-panel')
  const open = async () => {
    await page.locator('#workers-list tr', { hasText: 'Sam Okafor' }).getByText('Actions').click()
    await page.getByRole('button', { name: 'Details' }).click()
    await page.getByText('Worker details — Sam Okafor').waitFor()
  }
  await open()
  await expectAccessible(page, '#wd-panel')
  expect(await page.locator('#wd-salary_amount').isVisible()).toBe(false)
  // Has to come before the amount is filled in, as this choice brings up the salary field and
  // Playwright waits for a field to be visible.
  await panel.getByLabel('Pay type').selectOption('Salary')
  await panel.getByLabel('Salary amount').fill('4000')
  await panel.getByLabel('Pay cadence').selectOption('monthly')
  await panel.getByLabel('Home address').fill(' 12 Elm Street ')
  await page
    .getByLabel('Résumé')
    .setInputFiles({ name: 'my résumé (new).txt', mimeType: 'text/plain', buffer: Buffer.from('Sam') })
  await page.click('#wd-save')
  await page.locator('#wd-panel').waitFor({ state: 'hidden' })
  const [kept] = await backend.sql('select * from private.profiles where id = $1', [idOf('crew')])
  // Shows what saving does to the input: the address loses its outer spaces, the basis of the
  // salary follows the cadence, and in the file's name each space, bracket and accented letter
  // becomes an underscore, so that "é (" turns into three.
  expect(kept).toMatchObject({
    pay_type: 'Salary',
    salary_amount: '4000',
    salary_basis: 'monthly',
    pay_cadence: 'monthly',
    address: '12 Elm Street',
    resume_path: expect.stringMatching(new RegExp(`^${firm}/resume_.*_my_r_sum___new_\\.txt$`)),
  })
  // Opened a second time to see that the panel fills itself from what was stored.
  await open()
  await page.getByText('Download résumé').waitFor()
  expect(await panel.getByLabel('Salary amount').inputValue()).toBe('4000')
})

test('who changes how often somebody is paid leaves the salary as a colleague has set it meanwhile', async () => {
  const backend = await backendForTest()
  const salary = { pay_type: 'Salary', salary_amount: 4000, salary_basis: 'monthly', pay_cadence: 'monthly' }
  await payAlways(backend, salary, idOf('crew'))
  const page = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'owner' })
  await page.locator('#workers-list tr', { hasText: 'Sam Okafor' }).getByText('Actions').click()
  await page.getByRole('button', { name: 'Details' }).click()
  const raise = { p_worker: idOf('crew'), p_salary_amount: 54_000, p_salary_basis: 'annual' }
  // The raise is stored while the owner's panel is open and still holds 4000 a month.
  expect((await backend.client('bookkeeper').rpc('employer_set_worker_pay', raise)).error).toBeNull()
  await page.locator('#wd-panel').getByLabel('Pay cadence').selectOption('biweekly')
  await page.click('#wd-save')
  await page.locator('#wd-panel').waitFor({ state: 'hidden' })
  const [kept] = await backend.sql('select * from private.profiles where id = $1', [idOf('crew')])
  // Only the cadence comes from the panel. A save that sent every field would put 4000 a month
  // back over the 54000 a year.
  expect(kept).toMatchObject({ salary_amount: '54000', salary_basis: 'annual', pay_cadence: 'biweekly' })
})

test('a bookkeeper, who sets pay and keeps no addresses, can change nothing that would be refused', async () => {
  const backend = await backendForTest()
  await backend.sql('update private.profiles set pay_type = null, pay_rate = 30 where id = $1', [idOf('crew')])
  const page = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'bookkeeper' })
  const row = page.locator('#workers-list tr', { hasText: 'Sam Okafor' })
  await row.getByText('Actions').click()
  await page.getByRole('button', { name: 'Details' }).click()
  const panel = page.locator('#wd-panel')
  await panel.getByLabel('Pay type').selectOption('Salary')
  await panel.getByLabel('Salary amount').fill('4000')
  // Collects the ids of all disabled fields. The check below asks for these five among them and
  // allows more.
  const closed = await panel.locator(':disabled').evaluateAll((fields) => fields.map(({ id }) => id))
  expect(closed).toEqual(
    expect.arrayContaining(['wd-first_name', 'wd-address', 'wd-worker_notes', 'wd-is_lead', 'wd-resume']),
  )
  await page.click('#wd-save')
  await panel.waitFor({ state: 'hidden' })
  await row.getByText('$4,000.00/month').waitFor()
})

test('a first rate counts for all hours, a raise from its day on', async () => {
  const backend = await backendForTest()
  // Starts with no rate at all, so that the first save below is a first rate and not a raise.
  await payAlways(backend, { pay_type: null, pay_rate: null }, idOf('crew'))
  const page = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'owner' })
  const row = page.locator('#workers-list tr', { hasText: 'Sam Okafor' })
  // Saves a rate through the panel and gives back the current rate with the earlier ones. Without
  // `from` the day stays as the panel offers it. The current rate comes from its column as a
  // string and the earlier ones from JSON as numbers, hence '35' beside 32.5.
  const pay = async (rate: string, from?: string) => {
    await row.getByText('Actions').click()
    await page.getByRole('button', { name: 'Details' }).click()
    await page.locator('#wd-panel').getByLabel('Hourly rate').fill(rate)
    if (from) await page.getByLabel('Changes of pay hold from').fill(from)
    await page.click('#wd-save')
    await page.locator('#wd-panel').waitFor({ state: 'hidden' })
    const [kept] = await backend.sql('select pay_rate, earlier_pay from private.profiles where id = $1', [idOf('crew')])
    return [kept!.pay_rate, (kept!.earlier_pay as any[]).map(({ pay_rate, until }) => [pay_rate, until])]
  }
  // A decimal comma is accepted, and a first rate leaves no earlier one behind, so it holds for
  // hours worked before it was entered, too.
  expect(await pay('32,50')).toEqual(['32.5', []])
  // `until` is the day on which the new rate begins: 32.5 is paid up to 1 March and 35 from 2
  // March.
  expect(await pay('35', '2026-03-02')).toEqual(['35', [[32.5, '2026-03-02']]])
  const raised = [
    [32.5, '2026-03-02'],
    [35, '2026-04-01'],
  ]
  expect(await pay('40', '2026-04-01')).toEqual(['40', raised])
  // The rate stays at 40 and only its day moves. That shifts the end of the 35 from 1 April to 20
  // March and adds no third entry.
  expect(await pay('40', '2026-03-20'), 'the last raise came earlier').toEqual(['40', [raised[0], [35, '2026-03-20']]])
})

test('a raise that holds from a later day is shown with it, and is paid from then on', async () => {
  const backend = await backendForTest()
  await payAlways(backend, { pay_type: 'Hourly', pay_rate: 30 }, idOf('crew'))
  // The day is reckoned from the business's today in the database, so that it lies ahead whenever
  // the test runs. As text it can be compared with the date field.
  const [{ later }] = (await backend.sql('select (wf.today($1) + 30)::text as later', [firm])) as [{ later: string }]
  const page = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'owner' })
  const row = page.locator('#workers-list tr', { hasText: 'Sam Okafor' })
  const open = async () => {
    await row.getByText('Actions').click()
    await page.getByRole('button', { name: 'Details' }).click()
  }
  const [rate, day] = [page.locator('#wd-pay_rate'), page.locator('#wd-pay_from')]
  const save = async () => {
    await page.click('#wd-save')
    await page.locator('#wd-panel').waitFor({ state: 'hidden' })
    const [kept] = await backend.sql('select pay_rate, earlier_pay from private.profiles where id = $1', [idOf('crew')])
    return [kept!.pay_rate, (kept!.earlier_pay as any[]).map(({ pay_rate, until }) => [pay_rate, until])]
  }
  await open()
  await rate.fill('35')
  await day.fill(later)
  // The profile holds the coming rate at once, with today's 30 among the earlier ones until that
  // day. The list has to work out from both that 30 is still paid.
  expect(await save()).toEqual(['35', [[30, later]]])
  await row.getByText('$30.00/hr').waitFor()
  await open()
  expect([await rate.inputValue(), await day.inputValue()]).toEqual(['35', later])
  await rate.fill('36')
  // 35 had not begun, so it is replaced and leaves no entry of its own; the 30 keeps its end.
  expect(await save(), 'corrected before it begins').toEqual(['36', [[30, later]]])
  await open()
  await page.locator('#wd-job_title').fill('Foreman')
  // Saving something other than pay leaves the planned raise and its day untouched.
  expect(await save()).toEqual(['36', [[30, later]]])

  // A salary that is planned and taken back leaves no day for the next raise to wait for.
  await open()
  await page.selectOption('#wd-pay_type', 'Salary')
  await page.fill('#wd-salary_amount', '4000')
  await save()
  await open()
  await page.selectOption('#wd-pay_type', 'Hourly')
  // Back to what is paid today, so nothing is planned any more.
  await rate.fill('30')
  await save()
  await open()
  expect(await day.inputValue()).not.toBe(later)
  // After a month at another rate the old one comes back: that is planned, too.
  const month = `update private.profiles set earlier_pay = jsonb_build_array(
    jsonb_build_object('pay_type', 'Hourly', 'pay_rate', 30, 'until', wf.today(employer) + 10),
    jsonb_build_object('pay_type', 'Hourly', 'pay_rate', 35, 'until', $2::text)) where id = $1`
  // Gives 30 for ten more days, then 35 up to `later`, then the profile's own 30 again. Today's
  // rate equals the last one, so comparing just these two would miss the plan.
  await backend.sql(month, [idOf('crew'), later])
  // The rates were changed behind the page's back, so it has to load them again.
  await page.reload()
  await open()
  expect(await day.inputValue()).toBe(later)

  // Payroll and the worker's own page must agree with the list on the rate of today.
  await page.evaluate(() => window.__showView?.('view-team-payroll'))
  await page.locator('#payroll-list tr', { hasText: 'Sam Okafor' }).getByText('$30.00/hr').waitFor()
  const phone = await openPage(backend, 'worker.html', { as: 'crew' })
  // Waits for the badge to be in the page, whether or not it is visible.
  await phone.locator('#worker-badge', { hasText: '$30.00/hr' }).waitFor({ state: 'attached' })
})

test('whoever is terminated leaves the crew once they are archived, by those who may', async () => {
  const backend = await backendForTest()
  // The request that is aborted further down makes the browser log a network error, which would be
  // unexpected otherwise.
  const page = await openPage(backend, 'dashboard.html#view-team-workers', { as: 'office', expectedErrors: /ERR_/ })
  const row = (name: string) => page.locator('#workers-list tr', { hasText: name })
  const question = page.getByRole('dialog', { name: 'Archive Sam Okafor, too?' })
  // Returns once the panel is closed, so the question about archiving may still be open and is
  // answered by the caller.
  const become = async (name: string, status: string) => {
    await row(name).getByText('Actions').click()
    await page.getByRole('button', { name: 'Details' }).click()
    await page.selectOption('#wd-employment_status', status)
    await page.click('#wd-save')
    await page.locator('#wd-panel').waitFor({ state: 'hidden' })
  }
  await become('Sam Okafor', 'Terminated')
  // Declining leaves the worker terminated and in the list.
  await question.getByRole('button', { name: 'Not now' }).click()
  await row('Sam Okafor').getByText('terminated').waitFor()
  // Neither again, nor about the office's people, who are the owner's to archive.
  await become('Sam Okafor', 'Terminated')
  await become('Tom Achterberg', 'Terminated')
  await become('Sam Okafor', 'Active')
  // One check for the three saves before it: the status was Terminated already, the person belongs
  // to the office, or the new status is Active.
  expect(await page.getByRole('dialog').count()).toBe(0)

  await become('Sam Okafor', 'Terminated')
  // Set up after the status was saved, so that it hits the archiving. With `times: 1` only one
  // request fails and the later attempt gets through.
  await page.route('**/rest/v1/profiles?id=*', (route) => route.abort(), { times: 1 })
  await question.getByRole('button', { name: 'Archive' }).click()
  await page.getByText("Couldn't archive Sam Okafor").waitFor()
  await row('Sam Okafor').getByText('terminated').waitFor()
  // The question comes with the change to Terminated, so another status is needed in between to
  // have it asked again.
  await become('Sam Okafor', 'On Leave')
  await become('Sam Okafor', 'Terminated')
  await question.getByRole('button', { name: 'Archive' }).click()
  await row('Sam Okafor').getByText('archived').waitFor()
})
