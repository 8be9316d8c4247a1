/*
 * Drives the expenses page in a browser against a test backend, and checks both what the page
 * shows and what the database holds. The tests share one backend and its rows, so some delete what
 * they added, lest a later one count it. Totals are read before an action and compared with that
 * start afterwards, which keeps the checks independent of the seeded amounts. Where timing
 * matters, a request or its answer is held back, refused or lost on the way, to bring about states
 * that a quick backend would hardly show.
 */
import { readFile } from 'node:fs/promises'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { addLooker, startBackend, type TestBackend } from '../../../tests/backend'
import { choose, holdNext, loseNextAnswer, type OpenOptions, openPage, PHONE } from '../../../tests/browser'
import type {} from './start'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

async function openExpenses(options: OpenOptions = {}): Promise<Page> {
  const page = await openPage(backend, 'dashboard.html#view-expenses', { as: 'owner', ...options })
  // Buttons with data-do come with the rows, so after this the list has been drawn and can be
  // clicked.
  await page.locator('#exp-list [data-do]').first().waitFor()
  return page
}

/**
 * Matches any row that contains the text, in any case. Once an expense has been copied, two rows
 * fit, and a click needs first() to settle on one.
 */
const rowOf = (page: Page, vendor: string) => page.locator('#exp-list tr', { hasText: vendor })
/**
 * "$1,234.50" becomes 1234.5. A dash leaves an empty text, which Number turns into 0, so a total
 * that is still missing looks like zero here.
 */
const figure = async (page: Page, id: string) =>
  Number((await page.locator(`#${id}`).textContent())!.replace(/[^\d.-]/g, ''))
const figures = async (page: Page) => [await figure(page, 'exp-total'), await figure(page, 'profit-val')] as const
/**
 * The exclamation mark only quiets the type check: without a matching row this gives undefined,
 * which the test of rejected receipts relies on.
 */
const stored = async (vendor: string) => (await backend.sql('select * from expenses where vendor = $1', [vendor]))[0]!

/** The page behind an open window draws but once a second, so that each is closed again. */
async function inNewWindow(page: Page, button: Locator, look: (opened: Page) => Promise<unknown>): Promise<void> {
  // The wait starts before the click, as a window that opens at once would otherwise be missed.
  const [opened] = await Promise.all([page.waitForEvent('popup'), button.click()])
  await look(opened)
  await opened.close()
}

/**
 * Draws a plain white page of 900 by 1200 in the browser, so that no picture has to be kept beside
 * the test. The part after the comma of the data URL is the base64 text, from which the buffer is
 * made.
 */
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
  const page = await openExpenses({ expectedErrors: /413/ })
  // Zero may just mean that the total isn't there yet, so the start is read only after it has
  // risen above that.
  await expect.poll(() => figure(page, 'exp-total')).toBeGreaterThan(0)
  const [spent, net] = await figures(page)
  const bill = await drawnBill(page)

  // The bill belongs to a new expense, whatever the form was busy with.
  await choose(rowOf(page, 'Meadowlark Print'), 'Edit')
  // The button opens the file dialog of the browser, which is caught as an event and answered with
  // the picture.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.locator('#view-expenses').getByRole('button', { name: 'Scan a bill / receipt' }).click(),
  ])
  await chooser.setFiles(bill)
  await page.getByRole('button', { name: 'Create expense' }).click()
  const form = page.locator('#c-exp-form')
  // Whatever vendor the scan proposed is the key by which the row and the stored expense are found
  // from here on.
  const vendor = await form.getByLabel('Vendor').inputValue()
  expect(await form.getByLabel('Category').inputValue()).toBe('Materials & Parts')
  await form.getByLabel('Job').selectOption({ label: 'Altadore infill' })
  // No customer has this name yet. Saving must create one for the same business, which is checked
  // below through customer_id.
  await form.getByLabel('Customer to re‑bill').fill('Brand New Client')
  // The photo comes along: the phone may have no copy of it.
  const files = (field: HTMLInputElement) => [...field.files!].map(({ name, size }) => [name, size])
  expect(await form.locator('#c-exp-file').evaluate(files)).toEqual([[bill.name, bill.buffer.length]])
  await expectAccessible(page, '#view-expenses')
  // What a web server in front says of it, no page can read.
  const refusal = { status: 413, contentType: 'text/html', body: '<html><h1>413 Request Entity Too Large</h1></html>' }
  // Only the first upload is refused. The second press of the button goes through to the backend,
  // with the form still filled in.
  await page.route('**/storage/v1/object/documents/**', (route) => route.fulfill(refusal), { times: 1 })
  await form.getByRole('button', { name: 'Add expense' }).click()
  await page.getByText('This is too large for the server.').waitFor()
  await form.getByRole('button', { name: 'Add expense' }).click()
  await page.getByText('Expense added ✓').waitFor()

  const { amount, id, receipt_path, customer_id } = await stored(vendor)
  // The database hands amounts over as text, hence Number here and '100' in quotes further down.
  expect(Number(amount)).toBe(146.48)
  // The spaces of "bill of today.png" arrive as underscores, behind a prefix with digits and in
  // the folder of the business.
  expect(receipt_path).toMatch(new RegExp(`^${firm}/exp_\\d+_bill_of_today\\.png$`))
  expect(await backend.sql('select name, owner from customers where id = $1', [customer_id])).toEqual([
    { name: 'Brand New Client', owner: firm },
  ])
  // The change is counted from the start, not from the step before: 146.48 more spent is 146.48
  // less profit, after(100) replaces that instead of adding to it, and after(0) is the start
  // again. closeTo allows for the rounding of floating-point sums.
  const after = (change: number) => [spent + change, net - change].map((sum) => expect.closeTo(sum, 2))
  await expect.poll(() => figures(page)).toEqual(after(146.48))
  // The panels below add up the same.
  await expect.poll(() => figure(page, 'sxe-expenses')).toBe(await figure(page, 'exp-total'))

  await page.getByRole('button', { name: '← Back to list' }).click()
  // A locator is looked up afresh at each use, so this one still finds the row after the list has
  // been drawn again.
  const row = rowOf(page, vendor)
  await inNewWindow(page, row.getByRole('button', { name: 'View' }), (receipt) =>
    receipt.waitForURL(/exp_\d+_bill_of_today\.png/),
  )
  await row.getByRole('button', { name: /^Actions/ }).click()
  await inNewWindow(page, page.locator('.sheet').getByRole('button', { name: 'Open' }), async (record) => {
    await record.getByText('Accountability').waitFor()
    expect(await record.innerText('body')).toMatch(/Job\s+Altadore infill[\s\S]+Recorded by\s+Maren Holt/)
  })

  // Its customer is deleted, and somebody else has their name: this isn't re-billed to them.
  await backend.sql('delete from customers where id = $1', [customer_id])
  // The name is the same but the id is new. Matching by name would bill the wrong person, so
  // customer_id must end up null.
  await backend.sql(`insert into customers (owner, name) values ($1, 'Brand New Client')`, [firm])
  await choose(row, 'Edit')
  await form.getByLabel('Amount').fill('100')
  await form.getByRole('button', { name: 'Update expense' }).click()
  await page.getByText('Expense updated ✓').waitFor()
  // The same id and receipt_path show that the update changed the row in place and that a blank
  // file field kept the receipt.
  expect(await stored(vendor)).toMatchObject({
    id,
    receipt_path,
    amount: '100',
    customer_id: null,
    edited_by: idOf('owner'),
  })
  await expect.poll(() => figures(page)).toEqual(after(100))

  await page.getByRole('button', { name: '← Back to list' }).click()
  await choose(row, 'Delete')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => figures(page)).toEqual(after(0))
  await row.waitFor({ state: 'detached' })
  // The row alone isn't enough: the file in storage must be gone with it.
  expect(await backend.sql('select name from storage.objects where name = $1', [receipt_path])).toEqual([])
})

test('a receipt from the field counts once the office agrees', async () => {
  const file = await readFile('public/static/logo-192.png')
  const photo = `data:image/png;base64,${file.toString('base64')}`
  const path = `receipts/${idOf('crew')}/lunch.png`
  const fields = { client_id: firm, created_by: idOf('crew'), approved: false, spent_on: '2026-12-01', amount: 20 }
  const crew = backend.client('crew')
  const upload = await crew.storage.from('project-docs').upload(path, file, { contentType: 'image/png' })
  // Three ways a receipt can come: the picture itself as a data URL, a bucket and path in storage,
  // and none at all.
  const { error } = await crew.from('expenses').insert([
    { ...fields, vendor: 'Ferry ticket', receipt_data: photo },
    { ...fields, vendor: 'Lunch for two', receipt_data: `project-docs:${path}` },
    { ...fields, vendor: 'Taxi' },
  ])
  // Both errors are null on success. If the upload failed, its error is the one shown.
  expect(upload.error ?? error).toBeNull()
  const page = await openExpenses()
  // Read while the three receipts are pending. That approving one adds exactly its 20 shows that
  // it wasn't counted before.
  const [spent] = await figures(page)
  const ticket = rowOf(page, 'Ferry ticket')
  expect(await ticket.innerText()).toMatch(/pending approval[\s\S]+Sam Okafor/i)
  const search = page.getByPlaceholder('Search expenses')
  for (const text of ['pending approval', 'sam okafor']) {
    // Searching for "ferry" first makes the taxi row vanish. Its return then proves that the next
    // text was applied, where rows left from the earlier search would prove nothing.
    await search.fill('ferry')
    await rowOf(page, 'Taxi').waitFor({ state: 'detached' })
    await search.fill(text)
    await rowOf(page, 'Taxi').waitFor()
    expect(await rowOf(page, 'Meadowlark Print').count()).toBe(0)
  }
  await search.fill('')
  await inNewWindow(page, ticket.getByRole('button', { name: 'View' }), async (receipt) =>
    expect(await receipt.locator('img').getAttribute('src')).toBe(photo),
  )
  await ticket.getByRole('button', { name: 'Approve' }).click()
  await expect.poll(() => figure(page, 'exp-total')).toBeCloseTo(spent + 20)
  await ticket.getByRole('button', { name: 'Approve' }).waitFor({ state: 'detached' })
  await rowOf(page, 'Lunch for two')
    .getByRole('button', { name: /^Actions/ })
    .click()
  await inNewWindow(page, page.locator('.sheet').getByRole('button', { name: 'Open' }), async (record) => {
    const receipt = record.getByRole('img', { name: 'Receipt' })
    // An image has a natural width of 0 until it is loaded. Reaching the 192 pixels of the logo
    // means that the stored file was really fetched and shown.
    await expect.poll(() => receipt.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(192)
  })
  const reject = async (vendor: string) => {
    await rowOf(page, vendor).getByRole('button', { name: 'Reject' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click()
  }
  await reject('Lunch for two')
  await expect.poll(() => rowOf(page, 'Lunch for two').count()).toBe(0)
  expect(await stored('Lunch for two')).toBeUndefined()
  // A colleague has agreed to it meanwhile.
  await backend.sql(`update expenses set approved = true where vendor = 'Taxi'`)
  // The change went past the page, whose row still offers to reject. The delete asks for approved
  // = false, finds no such row and leaves the expense alone.
  await reject('Taxi')
  await page.getByText('somebody else was faster').waitFor()
  expect(await stored('Taxi')).toMatchObject({ approved: true })
})

test('whoever may only look by now is told that approving changed nothing', async () => {
  await addLooker(backend)
  const become = (role: string) =>
    backend.sql(`update agency_staff set role = $1 where email = 'looks@demo.test'`, [role])
  // This role may approve, so the page is drawn with the button. The role is lowered only after
  // that, which leaves a button on screen whose update changes nothing.
  await become('bookkeeper')
  await backend.sql(
    `insert into expenses (client_id, vendor, amount, spent_on, approved) values ($1, 'Toll road', 9, '2026-12-02', false)`,
    [firm],
  )
  // Whoever isn't of the firm has no part in its announcements.
  const page = await openPage(backend, `dashboard.html?as=${firm}#view-expenses`, {
    as: 'affiliate',
    expectedErrors: /chat_ensure_announce/,
  })
  const approve = rowOf(page, 'Toll road').getByRole('button', { name: 'Approve' })
  await approve.waitFor()
  await become('viewer')
  await approve.click()
  await page.getByText('Nothing was changed: you may only look here').waitFor()
  // The receipt is still pending, so the button has to stay.
  expect(await approve.isVisible()).toBe(true)
})

test('search reaches every expense, and what it shows can be exported', async () => {
  // 301 expenses of 3 each make 903, the least that the total may show. Only 100 rows are drawn,
  // so the total must come from more than those. Number 1 falls on January 2, 2020, as n is added
  // to the first of the month.
  await backend.sql(
    `insert into expenses (client_id, vendor, category, amount, spent_on, billable)
     select $1, 'Parking ' || n, 'Travel', 3, date '2020-01-01' + n, true from generate_series(1, 301) n`,
    [idOf('other')],
  )
  const page = await openExpenses({ as: 'other' })
  await expect.poll(() => figure(page, 'exp-total')).toBeGreaterThanOrEqual(903)
  expect(await page.locator('#exp-list tr').count()).toBe(100)
  const search = page.getByPlaceholder('Search expenses — vendor, category, amount…')
  await search.fill('parking 1')
  await page.locator('#exp-list tr', { hasText: /Parking 199\s/ }).waitFor()
  await page.getByRole('button', { name: 'Travel' }).click()
  const [all] = await Promise.all([page.waitForEvent('download'), page.click('#exp-list-searchbar >> text=Export CSV')])
  // "parking 1" fits 1, 10 to 19 and 100 to 199, which is 1 + 10 + 100 = 111 lines, and one more
  // for the headings. That is more than the 100 rows drawn at a time.
  expect((await readFile(await all.path(), 'utf8')).split('\n')).toHaveLength(1 + 111)
  // Dates are found as they are displayed. The comma after the 2 keeps out January 20 to 29.
  await search.fill('jan 2, 2020')
  await expect.poll(() => page.locator('#exp-list tr').count()).toBe(1)
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.click('#exp-list-searchbar >> text=Export CSV'),
  ])
  expect(await readFile(await file.path(), 'utf8')).toBe(
    '"Date","Vendor","Category","Amount","Receipt"\n"Jan 2, 2020","Parking 1","Travel","$3.00","—"',
  )
})

test('a half-written expense waits while another is copied, corrected or saved', async () => {
  const page = await openExpenses()
  const form = page.locator('#c-exp-form')
  const unfinished = page.getByText('You have an unfinished expense')
  // This first draft is left behind on purpose. The copy made next becomes the second one, so that
  // two are waiting.
  await page.locator('#view-expenses .cat-add').click()
  await form.getByLabel('Vendor').fill('Half Written Ltd')
  await page.getByRole('button', { name: '← Back to list' }).click()
  await choose(rowOf(page, 'Meadowlark Print').first(), 'Copy')
  await unfinished.waitFor()
  await form.getByLabel('Note').fill('Copied')
  await page.getByRole('button', { name: '← Back to list' }).click()
  await choose(rowOf(page, 'Meadowlark Print').first(), 'Edit')
  // Editing concerns a stored expense, so the offer of a draft is put away until the edit is
  // cancelled.
  expect(await unfinished.isVisible()).toBe(false)
  await page.getByRole('button', { name: 'Cancel edit' }).click()
  await page.getByText(/unfinished expense from .+, and 1 from before/).waitFor()
  // The newest draft comes first, here the copy. Once it is saved, the same button brings the
  // older one.
  await page.getByRole('button', { name: 'Resume' }).click()
  expect(await form.getByLabel('Note').inputValue()).toBe('Copied')
  await form.getByRole('button', { name: 'Add expense' }).click()
  await page.getByText('Expense added ✓').waitFor()
  await page.getByRole('button', { name: 'Resume' }).click()
  expect(await form.getByLabel('Vendor').inputValue()).toBe('Half Written Ltd')
  expect(await unfinished.isVisible()).toBe(false)
  // The copy has the vendor of a seeded expense, and a later test counts the expenses of that
  // vendor.
  await backend.sql(`delete from expenses where note = 'Copied'`)
})

test('an expense whose photo takes its time is stored as it was sent, and the next one is another', async () => {
  const page = await openExpenses()
  const form = page.locator('#c-exp-form')
  const begin = () => page.locator('#view-expenses .cat-add').click()
  const back = () => page.getByRole('button', { name: '← Back to list' }).click()
  const send = () => form.getByRole('button', { name: 'Add expense' }).click()
  // The tax differs from one expense to the next, which tells later whose fields were stored.
  const write = async (vendor: string, tax: string) => {
    await form.getByLabel('Vendor').fill(vendor)
    await form.getByLabel('Category').selectOption({ index: 1 })
    await form.getByLabel('Amount').fill('50')
    await page.fill('#c-exp-tax', tax)
  }
  await begin()
  await write('Slow Photo', '2')
  await page.setInputFiles('#c-exp-file', await drawnBill(page))
  // Holds the upload until sendPhoto is called. Meanwhile the form is opened again and filled with
  // the next expense.
  const sendPhoto = await holdNext(page, '**/storage/v1/object/**')
  await send()
  await back()
  await begin()
  await write('Next Photo', '3')
  await sendPhoto()
  // The form is in the place of the list, so the row can be waited for in the page but not as
  // visible.
  await rowOf(page, 'Slow Photo').waitFor({ state: 'attached' })
  await send()
  await page.getByText('Expense added ✓').waitFor()
  // A tax of 2 shows that the fields were taken when the button was pressed, not after the photo
  // had arrived, when the form already said 3. The photo stays with its own expense too.
  expect(await stored('Slow Photo')).toMatchObject({ tax_amount: '2', receipt_path: expect.stringContaining('bill') })
  expect(await stored('Next Photo')).toMatchObject({ tax_amount: '3', receipt_path: null })

  // Where nothing else was typed the form is emptied, or the next press would store the same again.
  await write('Slow Alone', '1')
  // This time the saving itself is held, and nothing is typed while it waits.
  const save = await holdNext(page, '**/rest/v1/expenses*')
  await send()
  await back()
  await begin()
  await save()
  await page.getByText('Expense added ✓').waitFor()
  expect(await form.getByLabel('Vendor').inputValue()).toBe('')
  await backend.sql(`delete from expenses where vendor in ('Slow Photo', 'Next Photo', 'Slow Alone')`)
})

test('a new expense is of today, though the page was opened yesterday', async () => {
  const page = await openExpenses()
  const tomorrow = new Date(Date.now() + 86_400_000)
  // The clock moves only after the page has loaded, so a date worked out on loading would be a day
  // behind.
  await page.clock.setFixedTime(tomorrow)
  await page.locator('#view-expenses .cat-add').click()
  // The Canadian format writes 2026-12-21, just as a date field gives its value.
  expect(await page.inputValue('#c-exp-date')).toBe(tomorrow.toLocaleDateString('en-CA'))
})

test('a copy asks for a category that is gone, and arrives once though its answer got lost', async () => {
  const page = await openExpenses({ ...PHONE, expectedErrors: /ERR_FAILED|409/ })
  await page.evaluate((business) => {
    // Takes the category of the seeded expense off the list. The copy then finds nothing to
    // choose, and the form must ask instead of saving.
    window.__clientSettings![business]!.expense_categories = ['Gravel', 'Other']
    window.__reloadExpCats!()
  }, firm)
  await choose(rowOf(page, 'Meadowlark Print'), 'Copy')
  const form = page.locator('#c-exp-form')
  await form.getByRole('button', { name: 'Add expense' }).click()
  await page.getByText('Add a category (what the expense is for) before saving.').waitFor()
  await form.getByLabel('Category').selectOption('Gravel')

  // The answer gets lost on the way, and what was written doesn't come twice.
  await loseNextAnswer(page, '**/rest/v1/expenses?*')
  await form.getByRole('button', { name: 'Add expense' }).click()
  await page.getByText("The expense wasn't saved because the connection dropped.").waitFor()
  await form.getByRole('button', { name: 'Add expense' }).click()
  await page.getByText('Expense added ✓').waitFor()
  const copies = await backend.sql(`select category from expenses where vendor like 'Meadowlark%' order by spent_on`)
  // The seeded expense is older than today's copy and comes first. A third entry would mean that
  // the repeated press had stored it twice.
  expect(copies.map(({ category }) => category)).toEqual(['Advertising & Marketing', 'Gravel'])
})

test('what could not be read is neither empty nor zero', async () => {
  // Another page is opened first, so that the refusals are in place before the expenses load for
  // the first time.
  const page = await openPage(backend, 'quote.html', { as: 'owner', expectedErrors: /503/ })
  await page.route(/rpc.(list|sales_and)_expenses/, (route) => route.fulfill({ status: 503, json: {} }))
  await page.goto(`${backend.url}/app/dashboard.html#view-expenses`)
  await page.getByText('Your expenses could not be loaded').waitFor()
  // The texts are compared as they stand, because figure would read a dash as 0.
  await expect.poll(() => page.locator('#exp-total, #profit-val').allTextContents()).toEqual(['—', '—'])
})
