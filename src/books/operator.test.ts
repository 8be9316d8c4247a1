/*
 * Drives the operator's console in a real page against a test backend that all tests here share.
 * Each test opens a view through openView, chooses a business in the Client box, and then checks
 * the page, the database or both. Rows that one test stores are still there for the next, so the
 * tests use names and an invoice number of their own.
 */
import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, otherFirm } from '../../backend/seed/world'
import { expandIncludes } from '../../build/includes'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { loseNextAnswer } from '../../tests/browser'
import { workbench } from '../../tests/workbench'
import type {} from './items/items'

let backend: TestBackend
// The void keeps the backend from becoming the hook's return value, since Vitest takes a returned
// function for a teardown.
beforeAll(async () => void (backend = await startBackend()))
// If startBackend failed, backend is still undefined; the ?. keeps this hook from adding an error
// of its own.
afterAll(() => backend?.close())

/**
 * The values are the ids of the owners. The tests choose by the names and compare stored rows with
 * the ids.
 */
const ACCOUNTS = `<option value="">Choose</option><option value="${firm}">Bow</option><option value="${otherFirm}">Sorensen</option>`

/** A view of the operator's console on a page of its own. */
async function openView(area: 'items' | 'customers', expectedErrors?: RegExp): Promise<Page> {
  const markup = `<main class="main">${expandIncludes(`<!-- include ${resolve(`src/books/${area}/operator.html`)} -->`, import.meta.filename)}</main>`
  const page = await workbench(backend, { as: 'admin', markup, expectedErrors })
  // The function runs in the browser and can't reach the constants of this module, so area and
  // ACCOUNTS are handed over as arguments.
  await page.evaluate(
    async ([name, accounts]) => {
      await load('/src/business/index.ts')
      await load('/src/sales/index.ts')
      document.getElementById(`view-${name}`)!.classList.add('active')
      await load(`/src/books/${name}/${name}.ts`)
      // The two init functions are there only after the area's module has loaded, so this has to
      // come last.
      if (name === 'items') await window.WF.initAdminItems!(accounts)
      else await window.WF.initAdminCustomers!(accounts)
    },
    [area, ACCOUNTS] as const,
  )
  return page
}

test.each([
  ['items', 'ait', 'Name', 'Deck stain'],
  ['customers', 'acu', 'Display name', 'Deckhand Ltd'],
] as const)('the operator keeps the %s of any business', async (table, prefix, label, name) => {
  const page = await openView(table)
  const form = page.locator(`#${prefix}-form`)
  const list = page.locator(`#${prefix}-list`)
  const save = form.locator('.btn')
  await list.getByText('Choose a client above.').waitFor()
  await page.click('text=+ Add new')
  // Without exact, getByLabel also finds labels that merely contain the text, in any case. "Name"
  // must match in full, while the customers' label may say more than "Display name".
  await form.getByLabel(label, { exact: table === 'items' }).fill(name)
  await save.click()
  // The first press comes before a client is chosen and must bring only this hint. The form isn't
  // filled again afterwards, so what was typed has to outlast the choice.
  await form.getByText('Choose a client first.').waitFor()
  await page.getByLabel('Client', { exact: true }).selectOption('Sorensen')
  await expectAccessible(page)
  // Waits until the choice has reached the list before saving a second time.
  await expect.poll(() => list.getByText('Choose a client above.').count()).toBe(0)
  await save.click()
  const row = list.locator('tr', { hasText: name })
  await row.waitFor()
  await expectAccessible(page)
  await row.getByRole('button', { name: 'Edit' }).click()
  await form.getByText('Editing — change fields and click Update.').waitFor()
  await form.getByLabel(label, { exact: table === 'items' }).fill(`${name} II`)
  await save.click()
  await list.getByText(`${name} II`).waitFor()
  // The list shows a name but not whose it is, so the owner is read from the table itself.
  const stored = await backend.sql(`select owner from ${table} where name = $1`, [`${name} II`])
  expect(stored).toEqual([{ owner: otherFirm }])
  await page.getByLabel('Client', { exact: true }).selectOption('Bow')
  // getByText finds parts of a text, so "Deck stain" would also match "Deck stain II" if it were
  // still listed.
  await expect.poll(() => list.getByText(name).count()).toBe(0)
  // A list that is merely empty passes the check above; a row must appear as well.
  await list.locator('[data-id]').first().waitFor()
})

test('a new customer begins with the country and currency of the business that the operator has chosen', async () => {
  const page = await openView('customers')
  await page.evaluate((id) => {
    window.__clientSettings![id] = { client_id: id, country: 'Ireland', currency: 'EUR' }
  }, otherFirm)
  await page.click('text=+ Add new')
  // The name is typed before the business is chosen, to show that country and currency are filled
  // in without clearing it.
  await page.fill('#acu-name', 'Deckhand Ltd')
  await page.getByLabel('Client', { exact: true }).selectOption('Sorensen')
  const entered = () => Promise.all(['name', 'country', 'currency'].map((field) => page.inputValue(`#acu-${field}`)))
  await expect.poll(entered).toEqual(['Deckhand Ltd', 'Ireland', 'EUR'])
})

test('what the operator imports and links stands in the trail of the business that it is about', async () => {
  const items = await openView('items')
  await items.getByLabel('Client', { exact: true }).selectOption('Sorensen')
  // Semicolons part the columns here, which leaves the comma in 12,50 to the number.
  const file = { name: 'items.csv', mimeType: 'text/csv', buffer: Buffer.from('Name;Rate\nEpoxy;12,50\n') }
  await items.locator('#view-items input[type=file]').setInputFiles(file)
  await items.getByRole('button', { name: 'Continue' }).click()
  await items.getByText('Import complete ✓').waitFor()

  await backend.sql(`insert into customers (owner, name) values ($1, 'Ida Marsh')`, [otherFirm])
  // The invoice names no customer_id, and its customer_name differs from "Ida Marsh" by the
  // addition in brackets, so it has to be offered as unmatched.
  await backend.sql(
    `insert into invoices (owner, number, customer_name, status, amount, share_token) values ($1, 'OLD-7', 'Ida Marsh (Elm St)', 'unpaid', 5, 'elm')`,
    [otherFirm],
  )
  // The pattern names the call whose answer gets lost further down, an error that this test brings
  // about itself.
  const customers = await openView('customers', /link_invoices/)
  await customers.evaluate(() => load('/src/books/profile/profile.ts'))
  await customers.getByLabel('Client', { exact: true }).selectOption('Sorensen')
  await customers.locator('#acu-list tr', { hasText: 'Ida Marsh' }).getByText('View').click()
  await customers.getByText('Link 1 unmatched legacy invoice(s) to Ida Marsh').click()
  await customers.getByLabel('Invoice OLD-7').check()
  // The answer to the first press is lost after all was stored.
  await loseNextAnswer(customers, '**/rpc/link_invoices')
  const link = async () => {
    await customers.getByRole('button', { name: 'Link selected' }).click()
    await customers.getByRole('button', { name: 'Continue' }).click()
  }
  await link()
  await customers.getByText('the invoices may be linked already').waitFor()
  await link()

  const trail = () =>
    backend.sql(
      `select action, owner from admin_audit where action in ('imported', 'link_customer') order by created_at`,
    )
  // The link was pressed twice but may stand here only once: toEqual compares the whole array, so
  // a second link_customer entry would fail. Both entries must name the chosen business as owner.
  await expect.poll(trail).toEqual([
    { action: 'imported', owner: otherFirm },
    { action: 'link_customer', owner: otherFirm },
  ])
  // It was theirs all along: the link that they have goes on to work.
  expect(await backend.sql(`select customer_name, share_token from invoices where number = 'OLD-7'`)).toEqual([
    { customer_name: 'Ida Marsh', share_token: 'elm' },
  ])
})

test('a customer’s profile closes when the operator turns to another business', async () => {
  const page = await openView('customers')
  const client = page.getByLabel('Client', { exact: true })
  await client.selectOption('Bow')
  await page.evaluate(() => load('/src/books/profile/profile.ts'))
  await page.fill('#acu-list-searchbar input', 'Dana')
  await page.locator('#acu-list tr', { hasText: 'Dana Whitford' }).getByText('View').click()
  await page.getByRole('heading', { name: 'Dana Whitford' }).waitFor()
  await client.selectOption('Sorensen')
  // isVisible answers at once without waiting, so the list has to be back before the heading is
  // checked.
  await page.locator('#acu-list').waitFor()
  expect(await page.getByRole('heading', { name: 'Dana Whitford' }).isVisible()).toBe(false)
})
