/*
 * Drives the owner's dashboard in a browser and compares what it shows with what the database
 * holds. The first test holds requests back, opens another order and then lets them go, so that
 * the outcome arrives while the wrong order is on screen. Both tests share one backend and its
 * data: the first rejects one order and bills another, but merely opens the gas line order that
 * the second one needs.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { holdNext, openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
})
// `backend` is still undefined here if starting it failed.
afterAll(() => backend?.close())

const statusOf = async (title: string) =>
  (await backend.sql('select told.status(o) as status from work_orders o where title = $1', [title]))[0]!.status

test('what is done with an order concerns that one, also once somebody has opened the next', async () => {
  const page = await openPage(backend, 'dashboard.html#view-team-workorders', { as: 'owner' })
  const review = (title: string) => page.getByRole('button', { name: `Review ${title}` }).click()
  const title = page.locator('#wo-q-title')
  // Waiting for the title makes sure that the next order is open before the held request is let
  // go.
  const goOn = async (next: string) => {
    await page.getByRole('button', { name: 'Back to list' }).click()
    await review(next)
    await title.getByText(next).waitFor()
  }

  await review('Frozen line by the loading door')
  // Set up before the clicks, since it concerns a request that is yet to come.
  const rejection = await holdNext(page, '**/rest/v1/work_orders?*')
  await page.getByRole('button', { name: 'Reject order' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await goOn('Temporary water for the masons')
  await rejection()
  await expect.poll(() => statusOf('Frozen line by the loading door')).toBe('rejected')
  // The entry must carry the id of the rejected order, not of the one open by now. Comparing the
  // whole list also shows that it was logged once.
  await expect
    .poll(() => backend.sql(`select target_id from admin_audit where action = 'reject_workorder'`))
    .toEqual([{ target_id: idOf('work order Frozen line by the loading door') }])
  expect(await title.isVisible()).toBe(true)

  for (const rate of await page.locator('#wo-q-items [name=rate]').all()) await rate.fill('50')
  await page.locator('#wo-q-all').check()
  const billing = await holdNext(page, '**/rpc/convert_workorder_to_invoice')
  await page.locator('#wo-q-convert').click()
  await goOn('Cap the old gas line')
  await billing()
  // The toast marks the end of billing. The two checks after it read the page once, without
  // retrying, and would prove nothing if they ran earlier.
  await page.locator('.toast').getByText('created for').waitFor()
  expect(await title.textContent()).toBe('Cap the old gas line')
  expect(await page.locator('#wo-q-msg').textContent()).toBe('')
  await expect
    .poll(() => backend.sql(`select target_label from admin_audit where action = 'convert_workorder'`))
    .toEqual([{ target_label: expect.stringMatching(/^Temporary water/) }])
})

test('an open work order says no more that a line is invoiced once its invoice is deleted', async () => {
  const page = await openPage(backend, 'dashboard.html#view-team-workorders', { as: 'owner', hearsNews: true })
  await page.getByRole('button', { name: 'Review Cap the old gas line' }).click()
  const billed = page.locator('#wo-q-billed')
  // The billed line has to be there first, or the count of 0 below would already hold before
  // anything was loaded.
  await billed.getByText('Cap and test').waitFor()
  await backend.sql('delete from invoices where id = $1 and owner = $2', [idOf('invoice 456'), firm])
  // Nothing is clicked after the deletion, so the row has to go through news that reaches the open
  // page.
  await expect.poll(() => billed.locator('tr').count()).toBe(0)
  expect(
    await page.locator('#wo-q-items [name=rate]').evaluateAll((all: any[]) => all.map(({ value }) => value)),
  ).toEqual(['48', '138'])
})
