/*
 * Takes an owner through the card about crew shortages: put off, asked again, refused while
 * incomplete, then saved. The steps build on one another within one page, and the stored answer is
 * finally read through the account named boss.
 */
import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

test('an owner is asked about crew shortages until they answer, and the platform reads it', async () => {
  const backend = await backendForTest()
  await backend.sql('delete from contractor_labour_signals')
  const page = await openPage(backend, 'dashboard.html#view-overview', { as: 'owner' })
  const card = page.locator('#labour-signal-card')
  await card.getByText('Not now').click()
  await page.reload()
  await page.locator('#onboarding-card').waitFor({ state: 'attached' })
  // Stands for a snooze that ran out long ago: 1 is a millisecond after the epoch, so the card
  // must return.
  await page.evaluate((me) => localStorage.setItem(`zb_labour_snooze_${me}`, '1'), firm)
  await page.reload()
  await card.getByText('This week').check()
  await card.getByText('Most weeks').check()
  await card.getByText('Send').click()
  await card.getByText('Pick one answer for each of the three questions.').waitFor()
  await expectAccessible(page)
  await card.getByText('Delayed a job').check()
  // Blanks only, which are trimmed to nothing and so stored as null, as the check below expects.
  await card.getByLabel('Trade you most often need').fill('  ')
  await card.getByText('Send').click()
  await card.getByText('Thanks — that helps us build the right thing. ✓').waitFor()
  await page.reload()
  const { data } = await backend.client('boss').rpc('admin_list_labour_signals')
  expect(data).toMatchObject([
    { email: 'owner@demo.test', last_gap: 'this_week', gap_cost: 'delayed_job', trade: null },
  ])
  expect(await card.count()).toBe(0)
})
