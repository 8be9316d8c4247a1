/*
 * Drives the customers page in a browser as the owner and reads the outcome back with SQL, so that
 * both what is shown and what is stored are checked. One backend serves the tests in turn, so what
 * one test writes is still there for the next. Each test gets its page from openCustomers, then
 * works the form and the list as a user would.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, type OpenOptions, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// The backend is still unset here if it failed to start, hence the optional call.
afterAll(() => backend?.close())

/**
 * Waits for a first button inside the list, so at least one customer has to be stored before.
 * Options come last in the spread and can replace the owner's role.
 */
async function openCustomers(options: OpenOptions = {}): Promise<Page> {
  const page = await openPage(backend, 'dashboard.html#view-customers', { as: 'owner', ...options })
  await page.locator('#cu-list [data-do]').first().waitFor()
  return page
}

/**
 * Matches text anywhere in the row, so a city finds a customer as well as a name does.
 */
const rowOf = (page: Page, name: string) => page.locator('#cu-list tr', { hasText: name })
const stored = (name: string) => backend.sql('select * from customers where owner = $1 and name = $2', [firm, name])

test('a new customer is on file at once, and is written once though the answer got lost', async () => {
  const page = await openCustomers({ expectedErrors: /ERR_FAILED|409/ })
  await page.click('text=+ Add new')
  const form = page.locator('#cu-form')
  await form.getByLabel('Individual / homeowner').check()
  await form.getByLabel('Company / business').fill('Whitlock Dental')
  await form.getByLabel('First name').fill('June')
  await form.getByLabel('Last name').fill('Whitlock')
  const name = form.getByLabel('Display name')
  expect(await name.inputValue()).toBe('June Whitlock')
  await form.getByLabel('Business / company').check()
  expect(await name.inputValue()).toBe('Whitlock Dental')
  // A typed name differs from the last proposal, so changing the type afterwards must not replace
  // it.
  await name.fill('Whitlock & Daughters')
  await form.getByLabel('Individual / homeowner').check()
  expect(await name.inputValue()).toBe('Whitlock & Daughters')
  await form.getByLabel('City').first().fill('Canmore')
  await expectAccessible(page, '#view-customers')

  // The first try fails for the page only after the request was sent. The form keeps the record's
  // id after a failure, so the second try can't add a second customer.
  await loseNextAnswer(page, /customers\?select=id$/)
  await form.getByRole('button', { name: 'Add customer' }).click()
  await page.getByText("The customer wasn't saved because the connection dropped.").waitFor()
  await form.getByRole('button', { name: 'Add customer' }).click()
  await page.getByText('Added ✓').waitFor()
  // The array has to match in length too: two rows of that name would fail. The shipping city was
  // never typed and comes from the billing address.
  expect(await stored('Whitlock & Daughters')).toMatchObject([
    { customer_type: 'individual', city: 'Canmore', ship_city: 'Canmore', payment_terms: null, currency: 'CAD' },
  ])
  await rowOf(page, 'Canmore').waitFor()

  // The invoice builder finds them without a reload.
  await page.evaluate(() => window.__openCreate!('view-invoices'))
  await page.locator('#ib-customer').click()
  await page.locator('#ib-customer').pressSequentially('whitlock')
  await page.locator('.suggestions [role=option]', { hasText: 'Whitlock & Daughters' }).waitFor()
})

test('what was half written when somebody left the application is offered again, once', async () => {
  const page = await openCustomers(PHONE)
  await page.click('text=+ Add new')
  await page.fill('#cu-company', 'Halfway Bakery')
  await page.fill('#cu-phone', '403 555 0177')
  // Leaves the application with the form unsaved; the draft has to survive until the page is back.
  await page.goto(`${backend.url}/terms`)
  await page.goBack()
  await page.click('text=+ Add new')
  await page.getByRole('button', { name: 'Resume' }).tap()
  await page.getByRole('button', { name: 'Add customer' }).tap()
  await page.getByText('Added ✓').waitFor()
  expect(await stored('Halfway Bakery')).toMatchObject([{ phone: '403 555 0177' }])
  await page.click('text=+ Add new')
  // Saving clears the draft, so the next empty form has nothing to offer.
  expect(await page.getByRole('button', { name: 'Resume' }).isVisible()).toBe(false)
})

test('a correction leaves alone what somebody else changed meanwhile', async () => {
  const page = await openCustomers(PHONE)
  // Only the postal code now sets the shipping address apart from the billing one, which must be
  // enough to leave the box unticked.
  await backend.sql(
    `update customers set currency = 'CHF', ship_city = city, ship_address = address, ship_postal = 'T1L 1A1' where name = $1`,
    ['Dana Whitford'],
  )
  await page.locator('#cu-list-searchbar input').fill('whitford')
  await rowOf(page, 'Dana Whitford').getByRole('button', { name: 'Edit' }).click()
  const form = page.locator('#cu-form')
  await form.getByText('Editing — change fields and click Update.').waitFor()
  expect(await form.getByLabel('Same as billing address').isChecked()).toBe(false)
  // The form is already filled and still holds the old phone number. Sending every field would
  // write that back over this one.
  await backend.sql(`update customers set phone = '555-0199' where name = 'Dana Whitford'`)
  await form.getByLabel('Notes').fill('Dog in the yard')
  await form.getByRole('button', { name: 'Update customer' }).click()
  await page.getByText('Updated ✓').waitFor()
  expect(await stored('Dana Whitford')).toMatchObject([
    { phone: '555-0199', notes: 'Dog in the yard', currency: 'CHF', ship_postal: 'T1L 1A1' },
  ])
  // The next new customer isn't a change of this one.
  await page.click('text=+ Add new')
  // Saving an update empties the form and gives it a new id, so the next entry starts without a
  // name.
  expect(await form.getByLabel('Display name').inputValue()).toBe('')
  await page.getByRole('button', { name: '← Back to list' }).click()

  await rowOf(page, 'Dana Whitford').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => rowOf(page, 'Dana Whitford').count()).toBe(0)
  expect(await stored('Dana Whitford')).toEqual([])
  const trail = () =>
    backend.sql(
      `select action from admin_audit where module = 'customer' and target_label = 'Dana Whitford' order by created_at desc limit 2`,
    )
  // Polled because the page doesn't wait for the audit entry to be written. The newest comes
  // first.
  await expect.poll(trail).toEqual([{ action: 'deleted' }, { action: 'updated' }])
})

test('the search reaches every customer of a long list', async () => {
  await backend.sql(
    `insert into customers (owner, name, city) select $1, 'Zeta ' || n, 'R&D park' from generate_series(1, 650) n`,
    [firm],
  )
  const page = await openCustomers()
  const rows = page.locator('#cu-list [data-id]')
  // Only a portion of the list is drawn at first, so the search below has to reach beyond the rows
  // on the page.
  expect(await rows.count()).toBeLessThan(650)
  const search = page.locator('#cu-list-searchbar input')
  // Differs in case from the stored city, and holds an ampersand, which would split a query string
  // if it were sent unescaped.
  await search.fill('r&d PARK')
  await expect.poll(() => rows.last().innerText()).toContain('Zeta')
  // Waiting starts before the click, or a quick download could be missed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.click('#cu-list-searchbar >> text=Export CSV'),
  ])
  // 650 matches and one line more: the export holds the whole result, not just the rows drawn.
  expect((await readFile(await download.path(), 'utf8')).split('\n')).toHaveLength(651)
  await search.fill('zeta 649')
  await expect.poll(() => rows.count()).toBe(1)
  await search.fill('nobody at all')
  await page.getByText('No matches.').waitFor()
})
