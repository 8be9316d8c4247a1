/*
 * Drives the request inbox in a browser against one backend that all tests here share, so what one
 * test stores is there for the next. The first follows a request from the public link to a job,
 * the others cover the choice of a customer, the further actions on a row and failed reads.
 * Several results are checked in the database as well as on the page.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf, otherFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { choose, goTo, loseNextAnswer, type OpenOptions, openPage, PHONE } from '../../../tests/browser'

let backend: TestBackend
// `void` drops the assigned value: Vitest would take a function returned by this hook for its
// teardown.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

async function openInbox(options: OpenOptions): Promise<Page> {
  const page = await openPage(backend, 'dashboard.html#view-quotes', options)
  // Waits for a row without a `.sk` element. The message of an empty list has to end the wait too,
  // as the first test starts with no requests.
  await page.locator('#qr-list tr:not(:has(.sk))').first().waitFor()
  return page
}

const linkOf = (page: Page, id: string) => page.locator(`#${id}`).inputValue()

// The expected network error comes from the answer that is lost on purpose further down.
test('a request comes in through the link, is worked and becomes a job', async () => {
  const page = await openInbox({
    as: 'other',
    permissions: ['clipboard-read', 'clipboard-write'],
    expectedErrors: /ERR_FAILED/,
  })
  expect(await page.locator('#qr-list').textContent()).toContain('No quote requests yet.')
  await page.getByRole('button', { name: 'Copy link' }).first().click()
  await page.getByText('Link copied ✓ — share it or add it to your website.').waitFor()
  const link = await page.evaluate(() => navigator.clipboard.readText())
  // Both links carry the same key and differ only in their page, so swapping the page name must
  // turn one into the other.
  expect((await linkOf(page, 'sr-link')).replace('request.html', 'quote.html')).toBe(link)

  const visitor = await openPage(backend, link, PHONE)
  // The name holds markup on purpose. It has to come back as plain text in the row, where it is
  // looked up by exactly these characters.
  await visitor.getByLabel('Your name').fill('Ida <b>Marsh</b>')
  await visitor.getByLabel('Email').fill('ida@example.com')
  await visitor.getByLabel('What do you need?').fill('Lawn mowing')
  await visitor.getByLabel('Preferred time').selectOption('Morning')
  await visitor.getByRole('button', { name: 'Send request' }).click()
  await visitor.getByText('Request sent!').waitFor()

  // Leaves the view and returns to it, as the request was sent after the list had first been read.
  await page.getByRole('link', { name: 'Overview' }).click()
  await goTo(page, 'Quote requests')
  const row = page.getByRole('row', { name: 'Ida <b>Marsh</b>' })
  const badge = page.locator('#badge-quotes')
  expect(await row.textContent()).toContain('📅 Preferred: Morning')
  expect(await badge.textContent()).toBe('1')
  // The badge counts only new requests, so moving the single one on must take it from 1 to hidden.
  await row.getByRole('combobox').selectOption('contacted')
  await expect.poll(() => row.getByRole('combobox').inputValue()).toBe('contacted')
  await badge.waitFor({ state: 'hidden' })

  await row.getByRole('button', { name: 'Open as job' }).click()
  const dialog = page.getByRole('dialog', { name: 'Open as job' })
  // Options inside a closed select don't count as visible, so these waits ask only that they
  // exist. The crew is filled in by its own loader and may come after the dialog has opened.
  await dialog.locator('option', { hasText: 'suggested' }).waitFor({ state: 'attached' })
  await dialog.locator('option', { hasText: 'Kyle Benning' }).waitFor({ state: 'attached' })
  // Compares just the first two choices: the empty one, and the suggestion directly after it.
  expect(await dialog.getByLabel('Kind of work').locator('option').allTextContents()).toMatchObject({
    0: '— Not set —',
    1: 'Landscaping › Lawn mowing  (suggested)',
  })
  expect(await dialog.getByLabel('Assign to crew').locator('option').allTextContents()).toEqual([
    '— Unassigned —',
    'Kyle Benning',
  ])
  await dialog.getByLabel('Date').fill('2030-05-04')
  await dialog.getByLabel('Assign to crew').selectOption('Kyle Benning')
  // The first attempt fails for the page, whatever became of it on the server. The second click
  // sends the same id again, and the query at the end must find exactly one job.
  await loseNextAnswer(page, '**/rpc/open_lead_as_job')
  await dialog.getByRole('button', { name: 'Create job' }).click()
  await dialog.getByText("Couldn't open the job").waitFor()
  await dialog.getByRole('button', { name: 'Create job' }).click()
  await page.getByText('Job created · Landscaping — Lawn mowing').waitFor()
  // Opening the job also moves the request on, and the list has to show that without a reload of
  // the page.
  await expect.poll(() => row.getByRole('combobox').inputValue()).toBe('quoted')
  expect(
    await backend.sql(
      'select name, customer_name, lead_worker, scheduled_date::text from private.jobs where employer = $1 and source_quote_id is not null',
      [otherFirm],
    ),
  ).toEqual([
    { name: 'Lawn mowing', customer_name: 'Ida <b>Marsh</b>', lead_worker: idOf('kyle'), scheduled_date: '2030-05-04' },
  ])
})

test('the office says which of the customers with that name has asked', async () => {
  // Clears the name first, so that the customer inserted next is the only known one and the
  // question has a single match, told by its city.
  await backend.sql(`delete from customers where owner = $1 and name = 'Gerald Novak'`, [firm])
  const [known] = await backend.sql(
    `insert into customers (owner, name, city) values ($1, 'Gerald Novak', 'Airdrie') returning id`,
    [firm],
  )
  const page = await openInbox({ as: 'office' })
  await page.getByRole('row', { name: 'Gerald Novak' }).getByRole('button', { name: 'Open as job' }).click()
  const dialog = page.getByRole('dialog', { name: 'Open as job' })
  const create = () => dialog.getByRole('button', { name: 'Create job' }).click()
  await create()
  // Closing the question must save nothing and leave the dialog open with its entries, so that the
  // same button can ask again.
  await page.getByRole('heading', { name: 'Gerald Novak: which one do you mean?' }).waitFor()
  await page.locator('.sheet').getByRole('button', { name: 'Close' }).click()
  await dialog.getByText('Nothing was saved yet: say which customer asked for this.').waitFor()
  await create()
  await page.getByRole('button', { name: 'Gerald Novak · Airdrie' }).click()
  await page.getByText(/^Job created/).waitFor()
  // The customer was inserted without e-mail or phone. `reached` is therefore true only if the job
  // points to that customer and the request's own contact details were added to the record.
  const asked = `select c.id, c.email = r.email and c.phone = r.phone as reached from private.jobs j
    join customers c on c.id = j.customer_id join quote_requests r on r.id = j.source_quote_id where r.id = $1`
  expect(await backend.sql(asked, [idOf('request Gerald Novak')])).toEqual([{ id: known!.id, reached: true }])
})

// Runs at phone size and in dark colours, so the accessibility check covers that look of the view.
test('a request becomes a customer, or goes', async () => {
  const page = await openInbox({ as: 'office', ...PHONE, colorScheme: 'dark' })
  await expectAccessible(page, '#view-quotes')
  const row = (name: string) => page.getByRole('row', { name })
  await choose(row('Tyler Osgood'), 'Add as customer')
  await page.getByText('Added to your customers ✓ — now in the Customers list.').waitFor()
  // Adding the customer also marks the request as contacted, and the row must show the stored
  // status.
  await expect.poll(() => row('Tyler Osgood').getByRole('combobox').inputValue()).toBe('contacted')
  const made = await backend.sql('select email, address from customers where owner = $1 and name = $2', [
    firm,
    'Tyler Osgood',
  ])
  expect(made).toEqual([{ email: 'tyler.osgood@example.com', address: '1834 Bowness Road NW' }])

  await choose(row('Brad Siemens'), 'Delete')
  await page.getByRole('dialog', { name: 'Delete this quote request?' }).getByRole('button', { name: 'Delete' }).click()
  await row('Brad Siemens').waitFor({ state: 'detached' })
})

test('links that could not be read are neither shown nor replaced', async () => {
  // Starts on another page, so that the failing routes are in place before the inbox reads
  // anything.
  const page = await openPage(backend, 'quote.html', { as: 'owner', expectedErrors: /503/ })
  const written: string[] = []
  await page.route('**/rest/v1/{client_settings,quote_requests}*', (route) => {
    // Notes each attempt to write to the two tables. A failed read of the settings must not be
    // taken for a business without a key, which would store a new one.
    if (route.request().method() !== 'GET') written.push(route.request().url())
    return route.fulfill({ status: 503, json: { message: 'Busy' } })
  })
  await page.goto(`${backend.url}/app/dashboard.html#view-quotes`)
  await page.getByText('Your request links could not be loaded. Reload to try again.').waitFor()
  await page.getByText('Your quote requests could not be loaded.').waitFor()
  // The field stays empty and nothing was sent but reads.
  expect([await linkOf(page, 'qr-link'), written]).toEqual(['', []])
})
