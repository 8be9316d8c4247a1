/*
 * Drives the crew page in a phone-sized browser against a backend that is started once for both
 * tests. The setup replaces all time entries and payments with one shift and two payments, so the
 * expected sums follow from these rows alone. The first test goes from the summary through a
 * confirmation to the stub and the clock view, the second cuts off the payments.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { payAlways, startBackend, type TestBackend } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  for (const table of ['time_entries', 'worker_payments']) await backend.sql(`delete from ${table}`)
  // These limits split the thirteen hours into 8 regular, 4 at time and a half and 1 at double.
  // With no automatic lunch nothing is taken off.
  await backend.sql(
    `update client_settings set ot_enabled = true, ot_daily_reg = 8, ot_daily_double = 12, auto_lunch = false where client_id = $1`,
    [firm],
  )
  await payAlways(backend, { pay_rate: 20 }, idOf('crew'))
  // Thirteen hours of one day in Calgary last year, which the clock itself doesn't read any more.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, '2025-03-03T14:00Z', '2025-03-04T03:00Z')`,
    [firm, idOf('crew')],
  )
  // The voided payment must not count as paid, though it still shows in the number of payments to
  // confirm.
  await backend.sql(
    `insert into worker_payments (employer, worker, amount, paid_on, voided) values ($1, $2, 100, '2025-03-10', false), ($1, $2, 500, '2025-03-09', true)`,
    [firm, idOf('crew')],
  )
})
afterAll(() => backend?.close())

test('a crew member sees what is owed, confirms a payment and opens its stub', async () => {
  const page = await openPage(backend, 'worker.html#view-pay', { as: 'crew', timezoneId: 'UTC', ...PHONE })
  const tile = (name: string) => page.locator('#pay-summary .tile', { hasText: name }).locator('b').innerText()
  await page.getByText('Mar 10, 2025').waitFor()
  // The hours weigh 8 + 4 × 1.5 + 1 × 2 = 16, which at 20 makes 320 earned. Less the 100 paid, 220
  // is owed.
  expect(await Promise.all(['Total paid', 'Earned to date', 'Still owed', 'Confirmed'].map(tile))).toEqual([
    '$100.00',
    '$320.00',
    '$220.00',
    '0 / 2',
  ])

  await page.getByRole('button', { name: 'Confirm received' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.locator('#pay-list .pill', { hasText: 'Confirmed' }).waitFor()
  expect(await tile('Confirmed')).toBe('1 / 2')
  // The wait for the popup starts before the click, or the event could pass unheard.
  const [stub] = await Promise.all([
    page.waitForEvent('popup'),
    page.getByRole('button', { name: 'Pay stub' }).first().click(),
  ])
  await stub.getByText('$100.00').waitFor()
  await page.locator('.botnav').getByText('Time clock').click()
  await page.locator('#wk-owed', { hasText: '$220.00' }).waitFor()
})

test('without the payments nobody is told what is owed', async () => {
  const page = await openPage(backend, 'worker.html#view-clock', {
    as: 'crew',
    expectedErrors: /Failed to load resource/,
    ...PHONE,
  })
  // The page has already loaded once with its payments, so the reload is needed to make it ask
  // again with the route cut off.
  await page.route(/crew_views/, (route) => route.abort())
  await page.reload()
  await page.locator('.botnav').getByText('Time clock').click()
  await page.locator('.botnav').getByText('My pay').click()
  await page.getByText('Your payments could not be loaded.').waitFor()
  // A dash means unknown. A sum here would pass for a real balance.
  expect(await page.textContent('#wk-owed')).toBe('—')
})
