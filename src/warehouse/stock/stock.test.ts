import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, known } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

const VALVE = 'Gas valve, 3/4 in'

const openTab = (page: Page, name: string) => page.locator('#wh-tabs').getByRole('button', { name }).click()
const onHand = (page: Page, material: string) =>
  page.locator('#wh-list > tr', { hasText: material }).locator('td').nth(2)

/** What the database holds of a material: everywhere, and at the places by their names. */
async function held(material: string): Promise<Record<string, number>> {
  const rows = await backend.sql<{ name: string; on_hand: string }>(
    `select l.name, s.on_hand from stock_levels s join stock_locations l on l.id = s.location_id
     join private.materials m on m.id = s.material_id where m.name = $1`,
    [material],
  )
  return Object.fromEntries(rows.map(({ name, on_hand }) => [name, Number(on_hand)]))
}

test('goods are received, issued to a job, counted, moved to a van and scanned', async () => {
  const page = await openPage(backend, 'dashboard.html#view-warehouse', { as: 'office' })
  await onHand(page, VALVE).getByText('19').waitFor()
  await openTab(page, 'Record movement')
  const enter = async (action: string, quantity: string) => {
    await page.locator('#wh-action').selectOption(action)
    await page.locator('#wh-qty').fill(quantity)
    await page.locator('#wh-form').getByRole('button', { name: 'Save' }).click()
  }
  await page.locator('#wh-material').selectOption({ label: `${VALVE} (ea)` })
  await enter('return', '1')
  await page.getByText('Pick the job the material is coming back from.').waitFor()
  await enter('receive', '6')
  await page.getByText('Received ✓').waitFor()
  await page.locator('#wh-job').selectOption(known.project.id)
  await enter('issue', '4')
  await page.getByText('Issued ✓ — cost added to the job; the office reviews it under Costing.').waitFor()
  await enter('adjust', '20')
  await page.getByText('Adjusted ✓').waitFor()
  expect(await held(VALVE)).toEqual({ 'Main warehouse': 20, 'Van 1': 2, 'Van 2': 6 })

  await openTab(page, 'Transfer')
  await page.locator('#wh-move-material').selectOption({ label: `${VALVE} (ea)` })
  await page.locator('#wh-move-qty').fill('5')
  await page.locator('#wh-move-form').getByRole('button', { name: 'Transfer' }).click()
  await page.getByText('Transferred ✓').waitFor()
  await openTab(page, 'Recent movements')
  await page.locator('#wh-moves > tr').first().getByText('Main warehouse → Van 1').waitFor()

  await page.locator('#wh-loc').selectOption({ label: 'Van 1 (vehicle)' })
  await openTab(page, 'Stock on hand')
  await onHand(page, VALVE).getByText('7').waitFor()
  await openTab(page, 'Record movement')
  await page.getByRole('button', { name: 'Scan barcode' }).click()
  await page.getByLabel('Barcode / code').fill('062700010093')
  await page.getByRole('button', { name: 'Use code' }).click()
  const sheet = page.getByRole('dialog', { name: VALVE })
  await sheet.getByText('on hand: 7').waitFor()
  await sheet.getByLabel('Action').selectOption('adjust')
  await sheet.getByLabel('Qty').fill('3')
  await sheet.getByRole('button', { name: '✓ Confirm' }).click()
  await page.getByText('Recorded ✓').waitFor()
  expect(await held(VALVE)).toEqual({ 'Main warehouse': 15, 'Van 1': 3, 'Van 2': 6 })
})

test('a movement whose answer gets lost counts once when it is sent again', async () => {
  const page = await openPage(backend, 'dashboard.html#view-warehouse', {
    as: 'office',
    expectedErrors: /Failed to load/,
  })
  await openTab(page, 'Record movement')
  await page.locator('#wh-material').selectOption(idOf('material Wax ring'))
  await page.locator('#wh-qty').fill('10')
  await page.route(
    '**/rpc/stock_move',
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  const save = page.locator('#wh-form').getByRole('button', { name: 'Save' })
  await save.click()
  await page.getByText("Couldn't save: the connection dropped").waitFor()
  await save.click()
  await page.getByText('Received ✓').waitFor()
  expect((await held('Wax ring'))['Main warehouse']).toBe(36)
})
