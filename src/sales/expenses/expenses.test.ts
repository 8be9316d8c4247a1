import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { type OpenOptions, openPage } from '../../../tests/browser'
import type {} from './start'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

async function openExpenses(options: OpenOptions = {}): Promise<Page> {
  const page = await openPage(backend, 'dashboard.html#view-expenses', { as: 'owner', ...options })
  await page.locator('#exp-list [data-do]').first().waitFor()
  return page
}

const rowOf = (page: Page, vendor: string) => page.locator('#exp-list tr', { hasText: vendor })
const figure = async (page: Page, id: string) =>
  Number((await page.locator(`#${id}`).textContent())!.replace(/[^\d.-]/g, ''))
const figures = async (page: Page) => [await figure(page, 'exp-total'), await figure(page, 'profit-val')] as const
const stored = async (vendor: string) => (await backend.sql('select * from expenses where vendor = $1', [vendor]))[0]!

async function drawnBill(page: Page) {
  const picture = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 900, height: 1200 })
    const paper = canvas.getContext('2d')!
    paper.fillStyle = 'white'
    paper.fillRect(0, 0, 900, 1200)
    return canvas.toDataURL('image/png').split(',')[1]!
  })
  return { name: 'bill of today.png', mimeType: 'image/png', buffer: Buffer.from(picture, 'base64') }
}

test('a photographed bill is saved with its receipt, counted, corrected and removed', async () => {
  const page = await openExpenses()
  const [spent, net] = await figures(page)
  const bill = await drawnBill(page)

  // The bill belongs to a new expense, whatever the form was busy with.
  await rowOf(page, 'Meadowlark Print').getByRole('button', { name: 'Edit' }).click()
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.locator('#view-expenses').getByRole('button', { name: 'Scan a bill / receipt' }).click(),
  ])
  await chooser.setFiles(bill)
  await page.getByRole('button', { name: 'Create expense' }).click()
  const form = page.locator('#c-exp-form')
  const vendor = await form.getByLabel('Vendor').inputValue()
  expect(await form.getByLabel('Category').inputValue()).toBe('Materials & Parts')
  await form.getByLabel('Job').selectOption({ label: 'Altadore infill' })
  await form.getByLabel('Customer to re‑bill').fill('Brand New Client')
  await form.getByLabel('Receipt').setInputFiles(bill)
  await expectAccessible(page, '#view-expenses')
  await form.getByRole('button', { name: 'Add expense' }).click()
  await page.getByText('Expense added ✓').waitFor()

  const { amount, id, receipt_path, customer_id } = await stored(vendor)
  expect(Number(amount)).toBe(146.48)
  expect(receipt_path).toMatch(new RegExp(`^${firm}/exp_\\d+_bill_of_today\\.png$`))
  expect(await backend.sql('select name, owner from customers where id = $1', [customer_id])).toEqual([
    { name: 'Brand New Client', owner: firm },
  ])
  const after = (change: number) => [spent + change, net - change].map((sum) => expect.closeTo(sum, 2))
  await expect.poll(() => figures(page)).toEqual(after(146.48))

  await page.getByRole('button', { name: '← Back to list' }).click()
  const row = rowOf(page, vendor)
  const [receipt] = await Promise.all([page.waitForEvent('popup'), row.getByRole('button', { name: 'View' }).click()])
  await receipt.waitForURL(/exp_\d+_bill_of_today\.png/)
  const [record] = await Promise.all([page.waitForEvent('popup'), row.getByRole('button', { name: 'Open' }).click()])
  await record.getByText('Accountability').waitFor()
  expect(await record.locator('body').innerText()).toMatch(/Job\s+Altadore infill[\s\S]+Recorded by\s+Maren Holt/)

  await row.getByRole('button', { name: 'Edit' }).click()
  await form.getByLabel('Amount').fill('100')
  await form.getByRole('button', { name: 'Update expense' }).click()
  await page.getByText('Expense updated ✓').waitFor()
  expect(await stored(vendor)).toMatchObject({ id, receipt_path, amount: '100', edited_by: idOf('owner') })
  await expect.poll(() => figures(page)).toEqual(after(100))

  await page.getByRole('button', { name: '← Back to list' }).click()
  await row.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => figures(page)).toEqual(after(0))
  expect(await row.count()).toBe(0)
  expect(await backend.sql('select name from storage.objects where name = $1', [receipt_path])).toEqual([])
})
