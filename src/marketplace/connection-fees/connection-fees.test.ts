/*
 * Drives the fee pages in a browser and then checks in the database what was stored. Both tests
 * use one backend, started once, so what the first one publishes is still there for the second.
 * The first follows a fee schedule from the operator's form to a business that accepts and
 * withdraws. The second loses the answer to a payout and checks that just one was recorded.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { idOf, startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// If the start failed there is no backend to close, and the optional call keeps that from adding a
// second error.
afterAll(() => backend?.close())

test('fees are published behind the legal gate, and a business that agreed to others chooses anew', async () => {
  const boss = await openPage(backend, 'boss.html#view-hoc', { as: 'boss' })
  await boss.locator('#hoc-publish summary').click()
  // A fee and a reward above 0 are enough to bring up the legal gate, whether or not the fees are
  // enabled.
  await boss.fill('#hoc-tiers-json', '[{"min": 0, "max": null, "fee": 12.5, "reward": 5}]')
  // The comma is a decimal sign here: the cap has to be stored as 12.5.
  await boss.fill('#hoc-cap', '12,50')
  // A typed 0 has to stay 0 and not turn into the default of 14, while the window, emptied below,
  // has to become 90.
  await boss.fill('#hoc-cooling', '0')
  await boss.fill('#hoc-window', '')
  const publish = boss.getByRole('button', { name: 'Publish version' })
  // This first attempt is cancelled. Had it published anything, the second would not come out as
  // version 3.
  await publish.click()
  await boss.getByText('Cancel').click()
  await publish.click()
  await boss.getByText('Yes, publish').click()
  await boss.getByText('Published version 3.').waitFor()
  const [now] = await backend.sql('select * from connection_fee_schedules order by version desc limit 1')
  // Only an empty field takes its default.
  expect(now).toMatchObject({ version: 3, fee_cap: '12.5', cooling_days: 0, window_days: 90, cashout_min: '10' })
  await expectAccessible(boss)

  const owner = await openPage(backend, 'dashboard.html#view-settings', { as: 'owner' })
  await owner.locator('#pref-form fieldset:enabled').waitFor({ state: 'attached' })
  await owner.locator('#settings-nav').getByText('Homeowner work').click()
  await owner.getByRole('button', { name: 'Homeowner connections', exact: true }).click()
  await owner.getByText('The published fees have changed to v3.').waitFor()
  const old = owner.getByText('What you pay until you accept v3')
  await old.waitFor()
  await owner.getByText('Accept homeowner connections').click()
  await owner.locator('#hoc-status', { hasText: 'schedule v3' }).waitFor()
  // No waiting is needed: the panel draws its price lists before its status, so once the status
  // names v3 the older list is gone.
  expect(await old.count()).toBe(0)
  await owner.getByRole('button', { name: 'Withdraw' }).click()
  await owner.getByText('homeowners cannot send you jobs yet').waitFor()
  const agreed = await backend.sql(
    'select fee_schedule_version as version from homeowner_connection_acceptances where client_id = $1 order by accepted_at',
    [firm],
  )
  // Withdrawing keeps the record: the earlier agreement to v2 and the new one to v3 are both still
  // there.
  expect(agreed).toEqual([{ version: 2 }, { version: 3 }])
})

test('a payout whose answer got lost is not recorded twice', async () => {
  // The lost answer makes the browser report a failed load, which would otherwise be unexpected.
  const page = await openPage(backend, 'boss.html#view-hoc', { as: 'boss', expectedErrors: /Failed to load resource/ })
  const row = page.locator(`[data-id="${idOf('referrer Elise Tremayne')}"]`)
  await row.getByPlaceholder('reference').fill('CA-77')
  // This has to be in place before the dialog is confirmed, as that sends the request.
  await loseNextAnswer(page, /admin_mark_homeowner_paid/)
  await row.getByText('Mark paid').click()
  await page.getByText('Mark paid: $10 to Elise Tremayne').waitFor()
  await page.click('.dlg-ok')
  await page.getByText('The list shows whether').waitFor()
  // The list says what has become of it.
  await expect.poll(() => row.getByText('Mark paid').count()).toBe(0)
  // The cast gives a number to compare with, where numeric columns otherwise arrive as strings, as
  // fee_cap does above.
  expect(await backend.sql('select amount::float, reference from homeowner_payouts')).toEqual([
    { amount: 10, reference: 'CA-77' },
  ])
})
