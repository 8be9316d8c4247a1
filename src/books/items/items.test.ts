/*
 * Works the catalogue in a browser as its owner would and then compares the rows in the database,
 * not just what the page says. One backend serves all the tests here, so what one of them writes
 * is still there for the next. The tests cover editing and adding in the form, quick changes in
 * the list, and a CSV file on its way in and out.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { type OpenOptions, openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// Runs even if the backend failed to start, when there is nothing to close.
afterAll(() => backend?.close())

/**
 * Options given by a test come last and so can replace the owner. The wait ends when the list has
 * drawn its first control, which means rows can be looked for.
 */
async function openItems(options: OpenOptions = {}): Promise<Page> {
  const page = await openPage(backend, 'dashboard.html#view-items', { as: 'owner', ...options })
  await page.locator('#it-list [data-do]').first().waitFor()
  return page
}

/**
 * Playwright matches part of the text, so “Tank swap” is enough to find “Tank swap, 50 gal”.
 */
const rowOf = (page: Page, name: string) => page.locator('#it-list tr', { hasText: name })
const stored = async (name: string) =>
  (await backend.sql('select * from items where owner = $1 and name = $2', [firm, name]))[0]!

test('a package keeps the prices of its components, and an item its own unit', async () => {
  await backend.sql(`update items set unit = 'per visit' where name in ('Tank swap, 50 gal', 'Service call')`)
  // Read after the unit was set, so the comparison with the whole row below also shows that saving
  // the form keeps “per visit”.
  const before = await stored('Tank swap, 50 gal')
  const page = await openItems()
  const form = page.locator('#it-form')
  await rowOf(page, 'Tank swap').getByRole('button', { name: 'Edit' }).click()
  await form.getByLabel('Quantity').nth(1).fill('4')
  await form.getByRole('button', { name: 'Add component' }).click()
  await form.getByLabel('Component item name').last().pressSequentially('backwater')
  await page.locator('.suggestions [role=option]', { hasText: 'Backwater valve' }).click()
  await expectAccessible(page, '#view-items')
  await form.getByRole('button', { name: 'Update item' }).click()
  await page.getByText('Updated ✓').waitFor()
  // Only the second component got a new quantity. The first and the rest must come back exactly as
  // they were, with the added one at the end.
  const [tank, labour, ...rest] = before.bundle_items
  expect(await stored('Tank swap, 50 gal')).toEqual({
    ...before,
    item_type: 'package',
    tax_mode: 'gst_only',
    bundle_items: [
      tank,
      { ...labour, qty: 4 },
      ...rest,
      { name: 'Backwater valve', desc: 'Backwater valve', qty: 1, rate: 780, cost: 310, gst: true, pst: false },
    ],
  })

  // The form is opened first and the package changed in the database afterwards, so that saving
  // meets components other than those it was filled with. The refusal must leave the single “Tank”
  // in place.
  await rowOf(page, 'Tank swap').getByRole('button', { name: 'Edit' }).click()
  await form.getByLabel('Quantity').first().fill('2')
  const swapped = JSON.stringify([{ name: 'Tank', qty: 1, rate: 900 }])
  await backend.sql(`update items set bundle_items = $1 where name = 'Tank swap, 50 gal'`, [swapped])
  await form.getByRole('button', { name: 'Update item' }).click()
  await page.getByText('somebody else has changed what this package holds meanwhile').waitFor()
  expect((await stored('Tank swap, 50 gal')).bundle_items).toMatchObject([{ name: 'Tank' }])
  await page.getByRole('button', { name: '← Back to list' }).click()

  await rowOf(page, 'Service call').getByRole('button', { name: 'Edit' }).click()
  await form.getByLabel('Unit of measure').selectOption('—')
  await form.getByRole('button', { name: 'Update item' }).click()
  // The write ends some time after the click, so the database is asked repeatedly until the unit
  // is null.
  await expect.poll(async () => (await stored('Service call')).unit).toBeNull()

  await page.click('text=+ Add new')
  await form.getByLabel('Name', { exact: true }).fill('Sewer scope')
  await form.getByLabel('Rate ($)').fill('50')
  await form.getByLabel('Cost price ($)').fill('40')
  // The gain is 50 - 40 = 10, which is 25% of the cost and 20% of the price.
  expect(await page.innerText('#it-markup')).toBe('Markup 25% · margin 20% · profit $10.00')
  await form.getByLabel('Tax treatment').selectOption('gst')
  // A new item isn't tracked yet, so the box shows only because the business has materials in
  // stock.
  expect(await form.getByLabel('Track stock').isVisible()).toBe(true)
  await form.getByRole('button', { name: 'Add item' }).click()
  await page.getByText('Added ✓').waitFor()
  expect(await stored('Sewer scope')).toMatchObject({
    tax_mode: 'gst_only',
    is_gst_eligible: true,
    is_pst_eligible: false,
    unit: null,
  })
})

test('prices and availability are changed in the list', async () => {
  const page = await openItems()
  const row = rowOf(page, 'Basin faucet')
  await row.getByRole('button', { name: '$245.00' }).click()
  await page.getByLabel('Price', { exact: true }).fill('250')
  await page.keyboard.press('Enter')
  await row.getByRole('button', { name: '$250.00' }).waitFor()
  // Opened a second time and left with Escape, which must neither change the price nor add to the
  // audit.
  await row.getByRole('button', { name: '$250.00' }).click()
  await page.keyboard.press('Escape')
  await row.getByRole('button', { name: 'Active' }).click()
  await row.getByRole('button', { name: 'Inactive' }).waitFor()
  expect(await stored('Basin faucet')).toMatchObject({ rate: '250', is_active: false })
  // The page doesn't wait for its audit entries, hence the polling. Sorting by action puts
  // “deactivated” first, although the price was changed before.
  await expect
    .poll(() => backend.sql(`select action, target_label from admin_audit where module = 'item' order by action`))
    .toEqual([
      { action: 'deactivated', target_label: 'Basin faucet' },
      { action: 'price changed', target_label: 'Basin faucet → $250.00' },
    ])
})

test('a file of two thousand items is taken but for its bad lines, and comes back as it was', async () => {
  // The database's refusal of one line is expected to show up as a 400 in the browser.
  const page = await openItems({ expectedErrors: /400/ })
  // Four of the 2000 lines are replaced: one has no name, two match items that exist, and one
  // holds a null character. The nameless one isn't offered for import, which leaves 1999; less two
  // updates and one refusal, 1996 are added.
  const lines = Array.from({ length: 2000 }, (_, at) => `Part ${at},${at}.5,"a ""b"", c"`)
  lines[10] = ',9,no name'
  lines[20] = 'service CALL,n/a,Kept'
  lines[25] = 'Basin faucet,260,In chrome'
  lines[30] = 'Broken\u0000,9,refused by the database'
  const file = {
    name: 'items.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(`Name,Price,Description\n${lines.join('\n')}`),
  }
  await page.locator('input[data-do=import]').setInputFiles(file)
  await page.getByText('Import 1999 item(s)? Items with a matching name are updated; new names are added.').waitFor()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('Import complete ✓').waitFor()
  const report = page.getByRole('dialog')
  expect(await report.innerText()).toMatch(
    /1996 added · 2 updated · 2 failed[\s\S]*12\s+—\s+Refused: it has no name\.[\s\S]*22\s+service CALL\s+Its price “n\/a” is no number[\s\S]*32\s+Broken.*\s+Refused: /,
  )
  await expectAccessible(page, 'dialog')
  await report.getByRole('button', { name: 'Done' }).click()
  // Names match whatever their case, and the file's spelling is taken over. A price that is no
  // number leaves the old one, and columns that the file lacks keep their values.
  expect(await stored('service CALL')).toMatchObject({
    rate: '129',
    description: 'Kept',
    sku: 'CALL',
    cost_price: '46',
  })
  expect(await stored('Basin faucet')).toMatchObject({ rate: '260', description: 'In chrome' })
  expect(await stored('Part 1999')).toMatchObject({
    rate: '1999.5',
    description: 'a "b", c',
    tax_mode: 'standard',
    is_active: true,
  })

  // Waiting for the download begins before the click, or the event could pass unseen.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.click('#it-list-searchbar >> text=Export CSV'),
  ])
  expect(download.suggestedFilename()).toBe('items-catalog.csv')
  const written = await readFile(await download.path(), 'utf8')
  expect(written.split('\n')[0]).toBe('Name,SKU,Category,Description,Type,Unit,Cost,Price,GST,PST,Active')
  // Quotes inside a text are doubled again on the way out, as they were in the imported file.
  expect(written).toContain('\nPart 7,,,"a ""b"", c",,,,7.5,true,true,true\n')
})
