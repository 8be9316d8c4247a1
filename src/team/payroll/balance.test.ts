/*
 * Plays through payroll in a browser against a test backend, mostly as the owner, with the
 * worker's phone beside it. The tests share one backend and build on each other, so their order
 * matters. The first assigns two warehouse hours, the second takes them out of payroll and puts
 * them back, and the third counts them in the sum after a merge.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { crewWithoutLogin, firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { payAlways, startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, openPage, PHONE } from '../../../tests/browser'

const [sam, marc] = [idOf('crew'), crewWithoutLogin.marc.id]

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // Hours and payments from the seed would enter the balances, so the amounts below hold just with
  // these tables emptied.
  for (const table of ['time_entries', 'worker_payments', 'warehouse_shifts']) await backend.sql(`delete from ${table}`)
  // Without overtime and lunch deduction an amount is simply hours times 20. Payroll takes in
  // warehouse hours from ten days back, which covers the shift of the first test.
  await backend.sql(
    `update client_settings set ot_enabled = false, auto_lunch = false, payroll_warehouse_from = current_date - 10 where client_id = $1`,
    [firm],
  )
  await payAlways(backend, { pay_rate: 20 }, sam, marc)
})
// If the backend failed to start there is nothing to close, and the first error stays the one that
// is reported.
afterAll(() => backend?.close())

test('warehouse hours are paid once somebody says whose they are, and the crew sees the same balance', async () => {
  // From 50 to 48 hours ago makes two hours, so 2 × 20 = $40.00 is owed once they are assigned.
  await backend.sql(
    `insert into warehouse_shifts (employer, staff_id, clock_in, clock_out)
     select $1, id, now() - interval '50 hours', now() - interval '48 hours' from warehouse_staff where user_id = $2`,
    [firm, sam],
  )
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', { as: 'owner' })
  await page.getByText('2.00 warehouse hours are not assigned to a payroll worker.').waitFor()
  await expectAccessible(page, '#view-team-payroll')
  const row = page.locator('#payroll-list tr', { hasText: 'Sam Okafor' })
  // As long as hours are unassigned, saving a payment is answered with a request to review them
  // first.
  await row.getByText('Actions').click()
  await page.locator('.sheet').getByText('Record payment').click()
  await page.fill('#dlg-amount', '10')
  await page.getByRole('button', { name: 'Save payment' }).click()
  await page.getByText('Review the unassigned warehouse hours above the payroll table first').waitFor()
  await page.getByRole('button', { name: 'Cancel' }).click()

  await page.locator('#wh-pay-exc').getByLabel('Team person').selectOption(sam)
  await page.getByRole('button', { name: 'Assign' }).click()
  await page.getByText('Nothing to resolve.').waitFor()
  await row.locator('td > .owed', { hasText: '$40.00' }).waitFor()
  // The phone is opened after the assignment and has to show the amount that the office sees.
  const phone = await openPage(backend, 'worker.html#view-pay', { as: 'crew', ...PHONE })
  await phone.locator('#pay-summary .tile', { hasText: 'Still owed' }).getByText('$40.00').waitFor()
})

test('warehouse hours join payroll once somebody has said so twice, and leave it again', async () => {
  // Reads the setting from the database, to tell what was stored from what the page shows.
  const standing = async () =>
    (await backend.sql('select payroll_warehouse_from as since from client_settings where client_id = $1', [firm]))[0]
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', { as: 'owner' })
  const panel = page.locator('#wh-pay-exc')
  // Several number cells of the row can hold the same amount, and Playwright refuses to wait for a
  // locator that matches more than one, hence the last.
  const owed = (amount: string) =>
    page.locator('#payroll-list tr', { hasText: 'Sam Okafor' }).locator('td.num', { hasText: amount }).last().waitFor()
  // `since` is the text of the option that decides what becomes of the hours counted so far. The
  // button's name is matched exactly, because “Switch off…” contains it.
  const leave = async (since: string) => {
    await panel.getByText('Switch off…').click()
    await page.locator('#dlg-keep').selectOption({ label: since })
    await page.getByRole('button', { name: 'Switch off', exact: true }).click()
    await panel.getByText('Warehouse hours are not in payroll yet.').waitFor()
  }
  // The $40.00 come from the shift that the test before assigned.
  await owed('$40.00')
  await leave('stay in payroll')
  await owed('$40.00')
  const phone = await openPage(backend, 'worker.html#view-pay', { as: 'crew', ...PHONE })
  await phone.locator('#pay-summary .tile', { hasText: 'Still owed' }).getByText('$40.00').waitFor()

  const offer = page.getByRole('button', { name: 'Include warehouse hours in payroll' })
  await offer.click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  // Cancelling the second question must leave the setting as the switching off left it, at null.
  expect(await standing()).toEqual({ since: null })
  await offer.click()
  await page.getByRole('button', { name: 'Include them' }).click()
  await panel.getByText('Nothing to resolve.').waitFor()
  // Set ten days back by hand, so that the shift of two days ago is surely included. The page
  // learns of it by the reload.
  await backend.sql('update client_settings set payroll_warehouse_from = current_date - 10 where client_id = $1', [
    firm,
  ])
  await page.reload()
  await leave('leave it, too')
  // With the other choice the hours already counted go as well, and nothing is owed any more.
  await owed('$0.00')
  // The next test needs these two hours in payroll again.
  await backend.sql('update client_settings set payroll_warehouse_from = current_date - 10 where client_id = $1', [
    firm,
  ])
})

test('what the office keeps of a person without a login reaches their phone, and two records become one', async () => {
  // Eight hours at 20 make $160.00 earned, of which 100 are paid below.
  await backend.sql(
    `insert into time_entries (employer, worker, clock_in, clock_out) values ($1, $2, '2026-03-02T15:00Z', '2026-03-02T23:00Z')`,
    [firm, marc],
  )
  await backend.sql('insert into worker_payments (employer, worker, amount) values ($1, $2, 100)', [firm, marc])
  await backend.sql('update private.profiles set email = null where id = $1', [marc])
  // Two records with one name that differ in their trade, for the choice of whom to merge.
  await backend.sql(
    `insert into private.profiles (id, role, employer, full_name, trade, active)
     select gen_random_uuid(), 'worker', $1, 'Kim Park', trade, false from unnest(array['Painter', 'Roofer']) trade`,
    [firm],
  )
  // The answer lost on purpose further down makes the browser log this error, which would
  // otherwise count as unexpected.
  const page = await openPage(backend, 'dashboard.html#view-team-payroll', {
    as: 'owner',
    expectedErrors: /ERR_FAILED/,
  })
  const row = page.locator('#payroll-list tr', { hasText: 'Marc Tremblay' })
  const act = async (name: string) => {
    await row.getByText('Actions').click()
    await page.locator('.sheet').getByText(name).click()
  }
  await row.getByText('login not linked').waitFor()
  await act("Connect worker's login")
  await page.getByLabel('Login email').fill('crew@demo.test')
  await page.getByRole('button', { name: 'Connect login' }).click()
  await row.getByText('login not linked').waitFor({ state: 'detached' })
  // The payment was recorded before there was a login, and the login connected now has to see it.
  expect((await backend.client('crew').rpc('my_worker_payments')).data).toMatchObject([{ amount: 100 }])

  await act('Adjustments')
  // The preset adds a deduction in percent with no amount yet. 5 percent of 160 are 8, which
  // leaves 152.
  await page.getByRole('button', { name: 'CPP' }).click()
  await page.fill('.adjustment [name="value"]', '5')
  await page.getByText('Earned to date $160.00 → net $152.00').waitFor()
  // The first attempt to save ends in a message and keeps the dialog open. The second has to go
  // through, and not take the list for somebody else's change.
  await loseNextAnswer(page, '**/rest/v1/profiles*')
  await page.getByRole('button', { name: 'Save adjustments' }).click()
  await page.getByText('the connection dropped').waitFor()
  await page.getByRole('button', { name: 'Save adjustments' }).click()
  await page.locator('.adjustments').waitFor({ state: 'detached' })
  // Saved twice, the list still holds the line once.
  const [{ pay_adjustments }] = (await backend.sql('select pay_adjustments from profiles where id = $1', [marc])) as any
  expect(pay_adjustments).toEqual([{ label: 'CPP', kind: 'pct', sign: -1, value: 5 }])

  // Ends with the press on “Merge”, as what follows differs: one direction is refused, the other
  // asks to continue.
  const merge = async (from: string, into: string) => {
    await page.getByRole('button', { name: 'Merge duplicate worker' }).click()
    await page.getByLabel('Duplicate to REMOVE').selectOption(from)
    await page.getByLabel('KEEP this worker').selectOption(into)
    await page.getByRole('button', { name: 'Merge', exact: true }).click()
  }
  await page.getByRole('button', { name: 'Merge duplicate worker' }).click()
  const namesakes = page.getByLabel('KEEP this worker').locator('option', { hasText: 'Kim Park' })
  // The separator with two spaces on each side ends the part that tells namesakes apart, while the
  // one with single spaces belongs to it. Sorted, the order of the options doesn't matter.
  const told = (await namesakes.allTextContents()).map((text) => text.split('  ·  ')[0]).sort()
  expect(told).toEqual(['Kim Park · Painter', 'Kim Park · Roofer'])
  await page.getByRole('button', { name: 'Cancel' }).click()
  // Removing the record that somebody signs in with is refused, so the merge is then done the
  // other way round.
  await merge(sam, marc)
  await page.getByText("Sam Okafor signs in with the record that goes, and couldn't use the app any more.").waitFor()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await merge(marc, sam)
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('Moved 1 payment(s) and 1 shift(s)').waitFor()
  // Eight hours of the one and two in the warehouse of the other, less what was paid.
  await page
    .locator('#payroll-list tr', { hasText: 'Sam Okafor' })
    .locator('td > .owed', { hasText: '$100.00' })
    .waitFor()
  // The removed record has to leave the table, too, or its hours would seem to be owed twice.
  await row.waitFor({ state: 'detached' })
})
