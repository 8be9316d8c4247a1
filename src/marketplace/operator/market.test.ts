/*
 * Walks one story through the operator's page against a test backend: publish a price, record a
 * payment, close a job. The steps build on each other. The $25 published first is the fee that the
 * later connection owes, and that same connection is paid, set back to due and finally given up
 * with its job. Some steps change the database directly, to reach states that the page itself does
 * not offer.
 */
import { expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'
import { homeowner } from '../../../tests/homeowners'

test('the platform’s owner publishes a price, takes note of a payment and closes a job', async () => {
  const backend = await backendForTest()
  // The negative fee further down is meant to be refused, so an error with this text must not fail
  // the test.
  const page = await openPage(backend, 'boss.html#view-mkt', { as: 'boss', expectedErrors: /status of 400/ })
  await page.locator('#mkt-publish summary').click()
  const publish = async (bands: string) => {
    await page.getByLabel('Bands (JSON').fill(bands)
    await page.getByRole('button', { name: 'Publish version' }).click()
  }
  // This is not JSON, so the form answers by itself, before any dialog and before the database is
  // asked.
  await publish('small: 25')
  await page.getByText('Bands must be valid JSON.').waitFor()
  await page.getByLabel('Enabled (fees actually owed)').check()
  const bands = '[{"key": "large", "label": "Large", "fee": 25}]'
  await publish(bands)
  await page.getByRole('button', { name: 'Cancel' }).click()
  // One schedule exists from the start and cancelling adds none. That is why the list published
  // later is version 2.
  expect(await backend.sql('select from marketplace_fee_schedules')).toHaveLength(1)
  // A fee of -25 is not above 0, but fees are ticked as enabled, so the dialog still has to be
  // confirmed before the database can refuse.
  await publish(bands.replace('25', '-25'))
  await page.getByRole('button', { name: 'Yes, publish' }).click()
  await page.getByText('a fee of 0 or more').waitFor()
  await publish(bands)
  await page.getByRole('button', { name: 'Yes, publish' }).click()
  await page.getByText('Published version 2.').waitFor()

  await backend.client('owner').rpc('accept_marketplace_terms', { p_metadata: {} })
  const job = idOf('post Replace a 17-year-old furnace')
  const met = await homeowner(backend, 'chooses', { p_job: job, p_business: firm })
  // With many jobs the lists below stay within reach.
  await backend.sql(
    `insert into marketplace_jobs select (jsonb_populate_record(j, jsonb_build_object('id', gen_random_uuid(), 'title', 'Post ' || n, 'created_at', j.created_at - n * interval '1 day'))).*
     from marketplace_jobs j, generate_series(1, 12) n where j.id = $1`,
    [job],
  )
  // The copies were inserted behind the page's back, so it has to read its lists again.
  await page.reload()
  const jobs = page.locator('#mkt-posted-list tr')
  await jobs.nth(9).waitFor()
  expect(await jobs.count()).toBe(10)
  await page.getByRole('button', { name: 'Show more jobs' }).click()
  // Twelve copies and the job they were made from give at least thirteen rows, and `nth` counts
  // from 0.
  await jobs.nth(12).waitFor()
  const row = page.locator('#mkt-connections-list tr', { hasText: 'furnace' })
  await row.getByText('locked').waitFor()
  await expectAccessible(page, '#view-mkt')
  await row.getByPlaceholder('reference').fill('ET-77')
  await row.getByRole('button', { name: 'Mark paid' }).click()
  // The row and the dialog both have a button "Mark paid", so the search is narrowed to the dialog
  // that names the sum.
  await page.locator('.dlg', { hasText: '$25 from Bow & Elbow' }).getByRole('button', { name: 'Mark paid' }).click()
  await row.getByText('unlocked').waitFor()
  // This is the funnel's tile for fees due and paid. It changes without a reload of the page,
  // which shows that `pay` loads the funnel again.
  await page.getByText('$0 / $25').waitFor()
  // The fee is paid by now, so a second call for the same connection must be refused.
  const again = await backend
    .client('boss')
    .rpc('admin_mark_marketplace_fee_paid', { p_connection: met, p_reference: null })
  expect(again.error?.message).toContain('No fee is due')

  const posted = page.locator('#mkt-posted-list tr', { hasText: 'furnace' })
  const close = posted.getByRole('button', { name: 'Close' })
  const dialog = page.getByRole('dialog')
  await close.click()
  await dialog.getByText('can post again.', { exact: false }).waitFor()
  // Nothing is due after the payment, so the dialog must not speak of fees.
  expect(await dialog.innerText()).not.toContain('given up')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  // The fee becomes due again while the page still holds its old list. The dialog can name $25
  // only because `close` reads the job afresh.
  await backend.sql(`update marketplace_connections set fee_status = 'due' where id = $1`, [met])
  await close.click()
  await dialog.getByText('The connection fees that are still due for it, $25, are given up.').waitFor()
  await page.getByRole('button', { name: 'Close job' }).click()
  await posted.getByText('closed').waitFor()
  const { data } = (await backend.client('owner').rpc('marketplace_open_jobs')) as any
  expect(data.jobs.some(({ id }: any) => id === job)).toBe(false)
})
