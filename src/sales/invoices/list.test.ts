/*
 * Tries the invoice list in a real browser page against a backend that the tests share. A test
 * writes its invoices straight into the database, opens the page and compares rows, figures and
 * exports with what was stored. What changes in the database after that shows once the page reads
 * again, so the tests ask for a reload or act as a returning visitor.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { openInvoices, startInvoices } from '../../../tests/fixtures/invoices'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
// If the start failed there is no backend to close, and the first error stays the one that is
// told.
afterAll(() => backend?.close())
// The firm starts each test without invoices, so counts and sums can be exact.
beforeEach(() => backend.sql('delete from invoices where owner = $1', [otherFirm]))

/** `age` counts the days since the issue, `due` those until the due date. */
function invoices(count: number, fields: { number: string; status: string; age: number; due?: number; paid?: number }) {
  // Without `due` the date stays null, since a date plus null is null in SQL. A `due` of -1 means
  // yesterday.
  const { number, status, age, due = null, paid = 0 } = fields
  // Each invoice is for 10, and its number ends in its place in the series: two of "LATE-" are
  // LATE-1 and LATE-2.
  return backend.sql(
    `insert into invoices (owner, number, subject, customer_name, status, issued_on, due_on, amount, amount_paid)
     select $1, $2 || n, 'Work ' || n, 'Customer ' || n, $3, current_date - $4::int, current_date + $5::int, 10, $6
     from generate_series(1, $7) n`,
    [otherFirm, number, status, age, due, paid, count],
  )
}

/**
 * The first cell of each visible row. A message that fills the table in place of invoices is found
 * here too.
 */
const shown = (page: Page) => page.locator('#invoices-body tr:visible td:first-child').allInnerTexts()
const choose = (page: Page, name: string) =>
  page.getByRole('group', { name: 'Filter' }).getByRole('button', { name }).click()

test('filter, search and export agree on what is found, and all invoices count', async () => {
  await invoices(1, { number: 'DRAFT-', status: 'draft', age: 0 })
  await invoices(2, { number: 'LATE-', status: 'unpaid', age: 9, due: -1, paid: 4 })
  await invoices(1, { number: 'OPEN-', status: 'unpaid', age: 1 })
  await invoices(1, { number: 'PAID-', status: 'paid', age: 2, paid: 10 })
  const page = await openInvoices(backend)
  // Both late ones were issued on the same day, so the test leaves their order open.
  const late = expect.stringMatching('LATE')
  expect(await shown(page)).toEqual(['DRAFT-1', 'OPEN-1', 'PAID-1', late, late])
  // Twice 4 paid in part, and 10 paid in full.
  expect(await page.evaluate(() => (window as any).collected)).toBe(18)
  const figures = await page.evaluate(() =>
    ['inv-owed', 'inv-open', 'inv-late', 'recv-total', 'ag-current', 'ag-1'].map(
      (id) => document.getElementById(id)!.textContent,
    ),
  )
  // Late are 2 × (10 − 4) = 12; with the open 10 that makes 22 from three invoices. The draft
  // counts nowhere, and the invoice without a due date is current.
  expect(figures).toEqual(['$22.00', '3', '$12.00', '$22.00', '$10.00', '$12.00'])
  await expectAccessible(page)

  await choose(page, 'Open (3)')
  await expect.poll(() => shown(page)).toHaveLength(3)
  const search = page.getByRole('searchbox')
  // The search works within the chosen filter and ignores case. Just the late series has a second
  // customer.
  await search.fill('customer 2')
  await expect.poll(() => shown(page)).toEqual(['LATE-2'])
  // The wait starts before the click, or a quick download could be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('text=Export CSV')])
  // The header and one row: the export follows filter and search. The stored status is "unpaid";
  // "overdue" comes from the due date.
  expect((await readFile(await download.path(), 'utf8')).split('\n')).toEqual([
    '"Invoice","Customer","Description","Issued","Due","Amount","Status"',
    expect.stringMatching(/^"LATE-2","Customer 2","Work 2",.*"overdue"$/),
  ])

  await search.fill('')
  await page.evaluate(() => window.__reloadInvoices!())
  // The filter outlasts the reload: the three open ones, not all five.
  expect(await shown(page)).toHaveLength(3)
  await choose(page, 'Draft')
  await expect.poll(() => shown(page)).toEqual(['DRAFT-1'])
  await backend.sql(`delete from invoices where owner = $1 and status = 'draft'`, [otherFirm])
  await page.evaluate(() => window.__reloadInvoices!())
  expect(await shown(page)).toEqual(['No invoices in this filter.'])
})

test('of many invoices the first are read, the next as they are scrolled to, and any that is asked for', async () => {
  await invoices(220, { number: 'NEW-', status: 'paid', age: 1, paid: 10 })
  await invoices(2, { number: 'OLD-', status: 'unpaid', age: 400, due: -100 })
  const page = await openInvoices(backend)
  const rows = page.locator('#invoices-body tr')
  expect(await rows.count()).toBe(100)
  // The two old invoices are not among the hundred rows read so far, yet their 2 × 10 are in the
  // sum.
  expect(await page.textContent('#ag-4')).toBe('$20.00')
  await page.getByRole('searchbox').fill('old-2')
  await expect.poll(() => shown(page)).toEqual(['OLD-2'])
  await page.getByRole('searchbox').fill('')
  await expect.poll(() => rows.count()).toBe(100)
  await page.locator('#inv-tiles').getByText('Overdue').click()
  // Sorted here, as the two share their dates and may come in either order.
  await expect.poll(async () => (await shown(page)).sort()).toEqual(['OLD-1', 'OLD-2'])
  await choose(page, 'All')
  await expect.poll(() => rows.count()).toBe(100)
  await page.getByRole('button', { name: 'Amount' }).click()
  // Polled, it scrolls down again each time, so that further rows are read until all are there.
  const atEnd = async () => {
    await page.evaluate(() => window.scrollTo(0, document.body.scrollHeight))
    return rows.count()
  }
  await expect.poll(atEnd).toBe(222)
  // All amounts are equal, so sorting by them leaves nothing but ties. Were their order to shift
  // between two readings, some rows would come twice and others not at all, and the count alone
  // wouldn't tell.
  expect(new Set(await shown(page)).size).toBe(222)
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('text=Export CSV')])
  // The header and 222 invoices.
  expect((await readFile(await download.path(), 'utf8')).split('\n')).toHaveLength(223)

  // Who has scrolled down stays there when all is read again.
  await page.evaluate(() => window.__reloadInvoices!())
  expect(await rows.count()).toBe(222)
})

test('addresses come from the customers’ records, however many there are', async () => {
  // These invoices carry no address or customer name of their own, just the id of a customer who
  // has an address.
  await backend.sql(
    `with made as (insert into customers (owner, name, email) select $1, 'Client ' || n, 'c' || n || '@example.com'
       from generate_series(1, 400) n returning id)
     insert into invoices (owner, number, status, issued_on, due_on, amount, customer_id)
     select $1, 'INV', 'unpaid', current_date - 40, current_date - 10, 5, id from made`,
    [otherFirm],
  )
  // This one has neither a customer nor an address, so it is told of apart from the 400.
  await invoices(1, { number: 'LATE-', status: 'unpaid', age: 9, due: -1 })
  const page = await openInvoices(backend)
  expect(await page.innerText('#inv-remind-all')).toMatch(/Remind all overdue \(400\)\s*1 overdue has no email on file/)
})

test('a list that can’t be read shows neither invoices nor sums, and one that was read stays with a warning', async () => {
  await invoices(1, { number: 'OPEN-', status: 'unpaid', age: 1 })
  const page = await openInvoices(backend, { expectedErrors: /status of 500/ })
  // The browser answers in place of the backend, for the rows and the sums alike.
  await page.route(/list_invoices|invoice_sums/, (route) => route.fulfill({ status: 500, json: { message: 'down' } }))
  await page.evaluate(() => window.__reloadInvoices!())
  await page.getByText('Your invoices could not be loaded. What you see here may be out of date.').waitFor()
  expect(await shown(page)).toEqual(['OPEN-1'])
  // The routes stay through a reload while the rows that were read are gone, so now the very first
  // reading fails.
  await page.reload()
  await startInvoices(page)
  await page.getByText('Your invoices could not be loaded.').waitFor()
  expect(await shown(page)).toEqual([])
  // Dashes, because $0.00 would claim that nothing is owed.
  expect([await page.textContent('#recv-total'), await page.textContent('#inv-open')]).toEqual(['—', '—'])
  // From here on requests reach the backend again, and the retry can succeed.
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('OPEN-1').waitFor()
  await page.getByText('could not be loaded').waitFor({ state: 'detached' })
})

test('an older answer never takes the place of a newer one', async () => {
  await invoices(1, { number: 'OPEN-', status: 'unpaid', age: 1 })
  const page = await openInvoices(backend)
  // Holds a function from the start, because TypeScript doesn't see that the promise sets it at
  // once.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route(
    '**/rpc/list_invoices',
    async (route) => {
      // Fetched while the invoice is still unpaid, then held back. Only the first request is
      // treated so; the reading after the payment passes.
      const old = await route.fetch()
      await released
      await route.fulfill({ response: old })
    },
    { times: 1 },
  )
  // Not awaited here: it can't end before `release` is called.
  const slow = page.evaluate(() => window.__reloadInvoices!())
  await page.locator('#invoices-body tr').getByRole('button').click()
  await page.locator('.sheet').getByRole('button', { name: 'Mark paid' }).click()
  await page.getByText('OPEN-1 · Customer 1').waitFor()
  await page.getByRole('button', { name: 'Save payment' }).click()
  await page.locator('#invoices-body .pill.paid').waitFor()
  // Let go once the paid state is on the page, so the outdated answer surely comes last.
  release()
  await slow
  expect(await page.locator('#invoices-body .pill').textContent()).toBe('paid')
  await expect.poll(() => page.textContent('#inv-open')).toBe('0')
})

test('whoever comes back to the page sees what was paid meanwhile, and without a connection what was there', async () => {
  await invoices(1, { number: 'OPEN-', status: 'unpaid', age: 1 })
  const page = await openInvoices(backend, { expectedErrors: /ERR_FAILED|Failed to fetch/ })
  // Sets the page's clock a minute ahead, then reports a change of visibility. A second call
  // starts from the shifted clock and adds another minute.
  const comeBack = () =>
    page.evaluate(() => {
      const now = Date.now()
      Date.now = () => now + 60_000
      document.dispatchEvent(new Event('visibilitychange'))
    })
  await backend.sql(`update invoices set status = 'paid', amount_paid = amount where owner = $1`, [otherFirm])
  await comeBack()
  await page.locator('#invoices-body .pill.paid').waitFor()
  await page.route('**/rpc/list_invoices', (route) => route.abort())
  // Listens before the visitor returns, so that the failure can't slip by.
  const refused = page.waitForEvent('requestfailed')
  await comeBack()
  await refused
  // Nothing on the page should change, so there is nothing to poll for. The pause gives a wrongly
  // emptied list time to show.
  await page.waitForTimeout(100)
  expect(await shown(page)).toEqual(['OPEN-1'])
})
