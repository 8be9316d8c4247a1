/*
 * Drives the invoice form in a real page against a real test backend, and checks both what the
 * form shows and which rows end up in the database. One backend serves the whole run: invoices of
 * the firm are emptied before each test, but catalogue items, customers and jobs that a test adds
 * stay for the ones after it, so names and prices in later tests lean on earlier ones. A test
 * usually writes settings to the database and the page, fills the form or loads a stored invoice
 * into it, saves, and then reads the rows directly. Several change rows behind the open form, to
 * see what it does with data that has moved on.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { day, otherFirm, secondFirm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { loseNextAnswer, type OpenOptions } from '../../../tests/browser'
import { addInvoice, openInvoices, startInvoices } from '../../../tests/fixtures/invoices'
import type { SettingsRow } from '../../business/settings'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  // These two items carry most of the sums below. Mowing is sold at 80, costs 30 and is marked for
  // GST; Permit is sold at 40 with both taxes refused. False is a decision and null is none: an
  // item with null flags begins to be taxed once the business has a province, while Permit stays
  // untaxed.
  await backend.sql(
    `insert into items (owner, name, description, rate, cost_price, is_gst_eligible, is_pst_eligible)
     values ($1, 'Mowing', 'Front and back', 80, 30, true, false), ($1, 'Permit', null, 40, null, false, false)`,
    [otherFirm],
  )
})
// The hook runs even if startBackend threw, and then there is nothing assigned to close. The
// optional call keeps that second error from hiding the first.
afterAll(() => backend?.close())
// Tests compare the whole result of stored() and take rows by position, so each has to begin
// without invoices of this firm. Nothing else is emptied here.
beforeEach(() => backend.sql('delete from invoices where owner = $1', [otherFirm]))

type Settings = Partial<SettingsRow>

/** What the business charges and says from now on. */
const charge = ({ province, gst_number, gst_rate, default_terms, default_pay_url }: Settings) =>
  backend.sql(
    `update client_settings set province = $2, gst_number = $3, gst_rate = $4, default_terms = $5, default_pay_url = $6 where client_id = $1`,
    [otherFirm, province, gst_number, gst_rate, default_terms, default_pay_url].map((value) => value ?? null),
  )

/**
 * The settings go to two places, by way of startForm. Those that the charge helper knows are
 * written to the database, and the whole object is given to the page. Something like
 * next_invoice_no or industry_pack therefore reaches the page alone, unless a test writes it with
 * SQL.
 */
async function openForm(settings: Settings = {}, options: OpenOptions = {}): Promise<Page> {
  const page = await openInvoices(backend, options)
  await startForm(page, settings)
  return page
}

/** Opens a new invoice in a business with these settings. */
async function startForm(page: Page, settings: Settings = {}): Promise<void> {
  // Each call sets all five columns, and a setting that isn't named becomes null. A later call
  // with only a new rate thus also takes away the province, the terms and the payment link of the
  // earlier one. It comes before the click, so that the form opens on a database that agrees with
  // the page.
  await charge(settings)
  await page.evaluate(
    async ([id, known]) => {
      // The function is serialised and run in the browser, where it can't see variables of the
      // test. That is why the id and the settings are handed over as an argument. The assignment
      // replaces the settings of every business that the page knew.
      window.__clientSettings = { [id]: known }
      await load('/src/books/section-toolbars.ts')
      window.WF.initSectionToolbars!()
    },
    [otherFirm, settings] as const,
  )
  await page.click('text=+ New invoice')
}

/** What is usual in each industry, once it is known how the business says it. */
const loadUsual = (page: Page) =>
  page.evaluate(async (id) => {
    // The packs are awaited before the wording is read, so that the industries are there by the
    // time it is looked up for this business.
    await load('/src/console/packs/index.ts')
    await (await load('/src/sales/form/catalogue.ts')).readWording(id)
  }, otherFirm)

/**
 * Puts a stored invoice straight into the form, without going through the list. It is read anew at
 * each call, so whatever a test wrote with SQL before the call is in the form, and whatever it
 * writes afterwards is a change that the form doesn't know of.
 */
const edit = (page: Page, id: string) =>
  page.evaluate(async (invoice) => {
    const { wholeInvoice } = await load('/src/sales/invoices/reading.ts')
    const { showForm } = await load('/src/sales/invoices/pane.ts')
    showForm(await wholeInvoice(invoice))
  }, id)
/**
 * Answers in the order of the ids. The cast hides a missing element from the compiler only: an id
 * that isn't on the page makes the call throw instead of giving an empty text.
 */
const values = (page: Page, ...ids: string[]) =>
  page.evaluate((all) => all.map((id) => (document.getElementById(id) as HTMLInputElement).value), ids)

const message = (page: Page) => page.innerText('#ib-msg')
/**
 * Oldest first, so index 1 is the invoice that was saved second. Numeric columns arrive as text,
 * which is why sums are compared with '220.5', whereas numbers inside the JSON of line_items stay
 * numbers.
 */
const stored = () => backend.sql('select * from invoices where owner = $1 order by created_at', [otherFirm])
const save = (page: Page) => page.click('#ib-save')

/**
 * Fills the first line of the form only, and leaves its quantity alone, so the line comes to 80
 * before tax. The price is typed over whatever the catalogue would have put there. An item that
 * isn't in the catalogue needs a second press of Save.
 */
async function write(page: Page, customer = 'Ann Lee', item = 'Mowing'): Promise<void> {
  await page.fill('#ib-customer', customer)
  await page.fill('#ib-date', '2026-03-02')
  await page.fill('.ib-d', item)
  await page.fill('.ib-r', '80')
}

test('an invoice is written by keyboard alone, and a name that is new is confirmed once', async () => {
  await backend.sql(`update client_settings set next_invoice_no = 57 where client_id = $1`, [otherFirm])
  await backend.sql(
    `insert into customers (owner, name, email, phone, address) values ($1, 'Zoe Park', 'zoe@park.test', '555', '1 Elm')`,
    [otherFirm],
  )
  const page = await openForm({ gst_number: '1', province: 'BC', next_invoice_no: 55 })
  // The page was told 55 while the database already stands at 57. The form can show only what the
  // page knows, but the stored invoice is expected to be INV-000057 and the next form to offer 58:
  // the number that counts is given out on saving.
  expect(await page.inputValue('#ib-number')).toBe('INV-000055')
  await expectAccessible(page)
  const { keyboard } = page
  // Types into whatever has the focus. The wait matters, because arrow and Enter pressed before a
  // suggestion is there would choose nothing.
  const pick = async (text: string) => {
    await keyboard.type(text)
    await page.locator('.suggestions [data-at]').first().waitFor()
    await keyboard.press('ArrowDown')
    await keyboard.press('Enter')
  }
  // No field is focused before this, so it also shows that a new form puts the cursor in the
  // customer field: the e-mail address can come only from a suggestion that was picked there.
  await pick('zoe')
  await expect.poll(() => page.inputValue('#ib-custemail')).toBe('zoe@park.test')
  await page.focus('#ib-date')
  await keyboard.type('2026-03-02')
  await page.fill('#ib-date', '2026-03-02')
  await page.focus('.ib-d')
  await pick('mow')
  expect(await page.inputValue('.ib-desc')).toBe('Front and back')
  // Two tabs lead from the item past its description to the quantity. Tabbing into a field selects
  // its content, so the 2 replaces what stood there. The line is then 2 × 80 = 160, and with 5%
  // GST 168.
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await keyboard.type('2')
  expect(await page.innerText('#ib-total')).toBe('$168.00')
  // The cost is 2 × 30 = 60, which leaves 100 of 160. That is 62.5%, shown rounded as 63%.
  expect(await page.innerText('#ib-margin')).toBe('$100.00 (63%) · cost $60.00')
  await page.focus('#ib-add')
  await keyboard.press('Enter')
  await keyboard.type('Hedge')
  for (let step = 0; step < 3; step++) await keyboard.press('Tab')
  await keyboard.type('50')
  await page.focus('#ib-save')
  await keyboard.press('Enter')
  // The first press only tells which name is new, and the empty table on the next line proves that
  // nothing was written. Mowing isn't named, since it is in the catalogue already.
  expect(await message(page)).toBe('New item — will be added to your catalog: Hedge. Tap Save again to confirm.')
  expect(await stored()).toEqual([])
  await keyboard.press('Enter')
  await page.locator('#invoices-body .id', { hasText: 'INV-000057' }).waitFor()
  const [invoice] = await stored()
  // 160 for the mowing and 50 for the hedge make 210. GST of 5% adds 10.50, so the amount is
  // 220.5. No second tax is named, although the province is BC.
  expect(invoice).toMatchObject({
    number: 'INV-000057',
    status: 'draft',
    customer_name: 'Zoe Park',
    customer_address: '1 Elm',
    customer_phone: '555',
    tax_name: 'GST (5%)',
    tax_2_name: null,
    sub_total: '210',
    amount: '220.5',
    line_items: [{ desc: 'Mowing', qty: 2, amount: 160, gst: true, pst: false }, { desc: 'Hedge' }],
  })
  // The new item and the audit entry below may be written after the list already shows the
  // invoice, so both are polled for instead of read once.
  await expect.poll(() => backend.sql(`select rate from items where name = 'Hedge'`)).toEqual([{ rate: '50' }])
  await expect
    .poll(() => backend.sql('select action, target_label from admin_audit where target_id = $1', [invoice!.id]))
    .toEqual([{ action: 'created', target_label: 'Invoice INV-000057' }])
  await page.click('text=+ New invoice')
  await expect.poll(() => page.inputValue('#ib-number')).toBe('INV-000058')
})

test('the industry’s usual lines come after the catalogue’s, and only where they take no other item’s price', async () => {
  const page = await openForm({ industry_pack: 'landscaping' })
  // The page is in another industry, as where invoices are written for several businesses.
  await loadUsual(page)
  // A catalogue item is offered with its price and tax, a usual line with its name alone. Picking
  // the latter therefore leaves the price at 0, as the trip charge shows.
  const offered = page.locator('.suggestions [role=option]')
  await page.fill('.ib-d', 'mow')
  await offered.first().waitFor()
  expect(await offered.allInnerTexts()).toEqual(['Mowing\n$80.00 · GST', 'Lawn mowing', expect.stringContaining('Add')])
  await page.fill('.ib-d', 'trip charge')
  await expect
    .poll(() => offered.allInnerTexts())
    .toEqual(['Trip charge', expect.stringContaining('Add “trip charge” to catalog')])
  await offered.first().click()
  expect([await page.inputValue('.ib-d'), await page.inputValue('.ib-r')]).toEqual(['Trip charge', '0'])
  // Typed in full and not picked. Leaving the field is enough for the line to take the price of
  // the item with that name.
  await page.fill('.ib-d', 'Mowing')
  await page.focus('.ib-q')
  await expect.poll(() => page.inputValue('.ib-r')).toBe('80')
  await page.fill('.ib-d', 'mowing')
  // A full match, whatever its capitals, leaves just that item. The usual line that contains the
  // same word is no longer offered, nor is adding the name to the catalogue.
  await expect.poll(() => offered.allInnerTexts()).toEqual(['Mowing\n$80.00 · GST'])
})

// The language comes from the setup row in the database, not from the person at the form, who is
// an administrator here. Once the line is saved with a price it is an ordinary catalogue item: the
// same name is offered again with $180.00.
test('the usual lines come in the language in which the business was set up, whoever writes its invoice, and keep their price', async () => {
  await backend.sql(`insert into business_setups (client_id, lang) values ($1, 'fr')`, [otherFirm])
  const page = await openForm({ industry_pack: 'cleaning' }, { as: 'admin' })
  await loadUsual(page)
  const offered = page.locator('.suggestions [role=option]')
  await page.fill('#ib-customer', 'Ann Lee')
  await page.fill('.ib-d', 'ménage')
  await offered.first().waitFor()
  expect(await offered.allInnerTexts()).toEqual([
    'Ménage courant',
    'Grand ménage',
    'Ménage d’emménagement / de déménagement',
    expect.stringContaining('Add'),
  ])
  await offered.nth(1).click()
  await page.fill('.ib-r', '180')
  // One press is enough. A usual line that was picked needs no confirmation, unlike a name that
  // somebody made up.
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  expect((await stored())[0]!.line_items).toMatchObject([{ desc: 'Grand ménage', rate: 180 }])
  await page.click('text=+ New invoice')
  await page.fill('.ib-d', 'grand')
  await expect.poll(() => offered.allInnerTexts()).toEqual(['Grand ménage\n$180.00', expect.stringContaining('Add')])
  // The backend is shared, so this row would otherwise make the usual lines French in later tests
  // too.
  await backend.sql('delete from business_setups where client_id = $1', [otherFirm])
})

// The item is first saved while the business has no province, so the line costs 80 without tax and
// the item keeps null for both taxes. With Ontario the same item bears 13%, which makes 90.40.
// With Quebec it bears 5% and 9.975%, that is 4.00 and 7.98, which makes 91.98.
test('an item that nobody decided the tax of is taxed as soon as the business is, with the tax of its province', async () => {
  const page = await openForm()
  await write(page, 'Ann Lee', 'Gutter')
  expect(await page.innerText('#ib-total')).toBe('$80.00')
  await save(page)
  await page.getByText('Tap Save again to confirm.').waitFor()
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  const item = () => backend.sql(`select is_gst_eligible, is_pst_eligible, tax_mode from items where name = 'Gutter'`)
  await expect.poll(item).toEqual([{ is_gst_eligible: null, is_pst_eligible: null, tax_mode: null }])
  await page.reload()
  await startInvoices(page)
  await startForm(page, { province: 'Ontario' })
  await write(page, 'Ann Lee', 'Gutter')
  expect(await page.locator('.ib-tax').allInnerTexts()).toEqual(['HST', 'HST'])
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  expect((await stored()).map(({ tax_name, amount }) => [tax_name, amount])).toEqual([
    [null, '80'],
    ['HST (13%)', '90.4'],
  ])
  await startForm(page, { province: 'Quebec' })
  await write(page, 'Ann Lee', 'Gutter')
  expect(await page.innerText('#ib-total')).toBe('$91.98')
})

// What is unfinished lives in the local storage of the browser. The sum at the end shows that the
// right copy came back with its discount: 80 less 5 is 75, and 5% GST on that is 3.75, so 78.75.
test('a new invoice survives the page and the edit of another, until it is saved', async () => {
  const old = await addInvoice(backend, { number: 'OLD-1' })
  const page = await openForm()
  await write(page, 'Ann Lee', 'Mowing')
  await page.selectOption('#ib-disc-type', 'amt')
  await page.fill('#ib-disc-pct', '5')
  // Nobody waits for the copy: leaving makes it.
  await page.reload()
  // By the time that it is resumed the number that it showed is another invoice's.
  await addInvoice(backend, { number: 'INV-000001' })
  await startInvoices(page)
  await startForm(page, { next_invoice_no: 2 })
  await page.getByText('You have an unfinished invoice from 1 minute ago.').waitFor()
  await page.fill('.ib-q', '3')
  await edit(page, old)
  // While a stored invoice is edited no unfinished one is offered, so nobody can resume a new
  // invoice into the edit of an old one.
  expect(await page.isHidden('#ib-draftbar')).toBe(true)
  await page.fill('#ib-customer', 'Somebody else')
  await page.click('text=← Back to list')
  await page.click('text=+ New invoice')
  await page.click('text=Resume')
  expect(await values(page, 'ib-customer', 'ib-disc-pct', 'ib-disc-type')).toEqual(['Ann Lee', '5', 'amt'])
  // A second one doesn't cost the first.
  await page.click('text=← Back to list')
  await page.click('text=+ New invoice')
  await page.fill('#ib-customer', 'Second')
  // Resume exchanges the invoice in the form for the one on offer, and keeps the former. The first
  // press brings the older one, the second brings this one back, the third the older one again.
  // Discard then throws away the one still on offer, not the one in the form.
  await page.click('text=Resume')
  await page.click('text=Resume')
  expect(await values(page, 'ib-customer')).toEqual(['Second'])
  await page.click('text=Resume')
  await page.click('text=Discard')
  expect(await page.innerText('#ib-total')).toBe('$78.75')
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  // Saving removes the copy of what was saved, and the other was discarded. Anything left under
  // this prefix would be offered again as unfinished.
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('wf_')))).toEqual([])
})

test('a draft is resumed as it stands by then, not as it was when this tab was opened', async () => {
  const page = await openForm()
  await write(page, 'Ann Lee', 'Mowing')
  await page.reload()
  await startInvoices(page)
  await startForm(page)
  const resume = page.getByRole('button', { name: 'Resume' })
  await resume.waitFor()
  // Another tab goes on writing it.
  const inOtherTab = (lines: string[]) =>
    page.evaluate((items) => {
      // The copies are one JSON list under a key that begins with this prefix. The helper changes
      // the list as a second tab would, without the form in this page taking part.
      const key = Object.keys(localStorage).find((name) => name.startsWith('wf_ibdraft_'))!
      const [draft, ...others] = JSON.parse(localStorage[key])
      const [line] = draft.data.items
      draft.data.items = items.map((desc) => ({ ...line, desc }))
      // The copy counts as newer than the one that this page read when it offered to resume.
      draft.t++
      // An empty list of lines stands for a tab that has saved its invoice: the first copy is
      // taken out and the others stay.
      localStorage[key] = JSON.stringify(items.length ? [draft, ...others] : others)
    }, lines)
  await inOtherTab(['Mowing', 'Hedge', 'Leaves'])
  await resume.click()
  expect(
    await page.locator('.ib-d').evaluateAll((all) => all.map((field) => (field as HTMLInputElement).value)),
  ).toEqual(['Mowing', 'Hedge', 'Leaves'])
  // It goes on there, and here as well: neither takes the other's place.
  await inOtherTab(['Mowing', 'Hedge', 'Leaves', 'Snow'])
  await page.fill('#ib-subject', 'Autumn')
  // Gives the subject and the number of lines of each copy, which is enough to tell this tab's
  // invoice, with a subject and 3 lines, from the other tab's, with none and 4. The poll below
  // allows for a copy that is made a little after the typing.
  const copies = () =>
    page.evaluate(() => {
      const key = Object.keys(localStorage).find((name) => name.startsWith('wf_ibdraft_'))!
      return JSON.parse(localStorage[key]).map(({ data }: any) => [data.subject, data.items.length])
    })
  await expect.poll(copies).toEqual([
    ['Autumn', 3],
    ['', 4],
  ])

  // Once both are saved, there is nothing to resume.
  await inOtherTab([])
  await page.reload()
  await startInvoices(page)
  await startForm(page)
  await resume.waitFor()
  // The copy vanishes after the button has appeared and before it is pressed. The press must then
  // find nothing, take the offer away and leave the form empty, rather than bring back what the
  // page remembered.
  await inOtherTab([])
  await resume.click()
  await resume.waitFor({ state: 'hidden' })
  expect(await values(page, 'ib-customer')).toEqual([''])
})

test('editing keeps status, payments, files and a finished job, and reads every shape of line', async () => {
  const [job] = await backend.sql(
    `insert into jobs (employer, name, active) values ($1, 'Last summer', false) returning id`,
    [otherFirm],
  )
  // The two lines have different shapes. In the first, item is the name and desc the description;
  // in the second, desc is the name itself. The tax has a name that no province would supply, so
  // it can survive the edit only by being kept from the invoice.
  const id = await addInvoice(backend, {
    number: 'PAID-1',
    customer_name: 'Ann Lee',
    status: 'paid',
    gst_pct: 5,
    tax_name: 'Roads levy (5%)',
    amount_paid: 100,
    job_id: job!.id,
    attachments: JSON.stringify([{ name: 'old.pdf', path: 'x' }]),
    line_items: JSON.stringify([
      { item: 'Paint', desc: 'Two coats', qty: 1, rate: 60, gst: true, pst: false },
      { desc: 'Shed', qty: 2, rate: 20, tax: 0 },
    ]),
  })
  const page = await openForm({ province: 'BC' })
  // Chosen for somebody else's invoice, which was given up.
  await page.setInputFiles('#ib-files', { name: 'other.jpg', mimeType: 'image/jpeg', buffer: Buffer.alloc(9) })
  await edit(page, id)
  expect(await message(page)).toBe('Editing PAID-1 — change anything and click Update.')
  expect(
    await page.locator('.ib-d, .ib-desc').evaluateAll((all) => all.map((field) => (field as HTMLInputElement).value)),
  ).toEqual(['Paint', 'Two coats', 'Shed', ''])
  // An option in a closed list isn't visible, so the wait is for its presence. The job is no
  // longer active and has to be offered all the same, or saving would lose the link to it.
  await page.locator('#ib-job option', { hasText: 'Last summer' }).waitFor({ state: 'attached' })
  // Only the first line remains, now at 90. With the invoice's own 5% it comes to 94.50.
  await page.locator('.ib-del').last().click()
  await page.fill('.ib-r', '90')
  const attach = (name: string) =>
    page.setInputFiles('#ib-files', { name, mimeType: 'image/jpeg', buffer: Buffer.alloc(9) })
  await attach('new.jpg')
  // By a colleague.
  const others = (name: string) =>
    backend.sql(`update invoices set attachments = attachments || $2 where id = $1`, [id, JSON.stringify([{ name }])])
  // This file is added in the database while the form is open. On saving, the form's own file has
  // to be appended to the list as it is by then, which gives old, plan, new. Writing back the list
  // that the form had read would lose the plan.
  await others('plan.pdf')
  await save(page)
  await page.getByText('Invoice updated ✓').waitFor()
  // Nobody sells the hours of one job again.
  expect(await backend.sql(`select id from items where name = 'Paint'`)).toEqual([])
  expect(await stored()).toMatchObject([
    {
      number: 'PAID-1',
      status: 'paid',
      amount_paid: '100',
      amount: '94.5',
      tax_name: 'Roads levy (5%)',
      job_id: job!.id,
      attachments: [{ name: 'old.pdf' }, { name: 'plan.pdf' }, { name: 'new.jpg' }],
    },
  ])
  await edit(page, id)
  await page.getByRole('button', { name: 'Remove old.pdf' }).click()
  await attach('late.jpg')
  // The stored list is now old, plan, new and permit. Without the one that was removed in the form
  // it holds three, which is the limit, so the colleague's file stays and the one chosen here is
  // left out and named.
  await others('permit.pdf')
  await save(page)
  await page.getByText('An invoice holds 3 files. Left out: late.jpg.').waitFor()
  expect(await stored()).toMatchObject([
    { attachments: [{ name: 'plan.pdf' }, { name: 'new.jpg' }, { name: 'permit.pdf' }] },
  ])

  // An invoice that is gone by now is not said to be saved.
  await edit(page, id)
  await backend.sql('delete from invoices where id = $1', [id])
  await save(page)
  await expect.poll(() => message(page)).toMatch('Nothing was saved')
  // The corrected price is still in the form after the refusal, so the person's work isn't lost
  // with the row.
  expect(await page.inputValue('.ib-r')).toBe('90')
})

test('a correction whose answer got lost is saved by the next press, with its file once', async () => {
  const id = await addInvoice(backend, {
    customer_name: 'Ann Lee',
    line_items: JSON.stringify([{ desc: 'Mowing', qty: 1, rate: 100, gst: false, pst: false, amount: 100 }]),
    sub_total: 100,
  })
  // A dropped request also shows up as an error of the page. The pattern names those that this
  // test causes on purpose.
  const page = await openForm({}, { expectedErrors: /ERR_FAILED|Failed to fetch/ })
  await edit(page, id)
  await page.fill('.ib-r', '90')
  await page.setInputFiles('#ib-files', { name: 'new.jpg', mimeType: 'image/jpeg', buffer: Buffer.alloc(9) })
  await loseNextAnswer(page, '**/rest/v1/invoices*')
  await save(page)
  await page.getByText("The invoice wasn't saved because the connection dropped.").waitFor()
  await save(page)
  await page.getByText('Invoice updated ✓').waitFor()
  // The first press may have reached the database although its answer didn't come back. The second
  // must not add the file again, hence exactly one entry. The line bears no tax, so the amount is
  // the price.
  expect(await stored()).toMatchObject([{ amount: '90', attachments: [{ name: 'new.jpg' }] }])
})

test('a new subject leaves billed hours at what they came to, and another quantity works them out again', async () => {
  // The amounts are rounded by line: 7.33 × 45.55 is 333.8815 and was billed as 333.88. The three
  // make 489.66, and with 24.48 GST 514.14, which is also what was paid.
  const hours = (qty: number, amount: number) => ({ desc: 'Labor', qty, rate: 45.55, gst: true, pst: false, amount })
  const id = await addInvoice(backend, {
    line_items: JSON.stringify([hours(7.33, 333.88), hours(1.11, 50.56), hours(2.31, 105.22)]),
    gst_pct: 5,
    gst_amount: 24.48,
    sub_total: 489.66,
    amount: 514.14,
    amount_paid: 514.14,
    status: 'paid',
  })
  const page = await openForm()
  await edit(page, id)
  expect(await page.innerText('#ib-total')).toBe('$514.14')
  await page.fill('#ib-customer', 'Ann Lee')
  await page.fill('#ib-subject', 'March')
  await save(page)
  await page.getByText('Invoice updated ✓').waitFor()
  expect((await stored())[0]).toMatchObject({ subject: 'March', sub_total: '489.66', amount: '514.14', status: 'paid' })
  await edit(page, id)
  // Now the first line is worked out anew: 8.33 × 45.55 gives 379.43. With the untouched 50.56 and
  // 105.22 that is 535.21, GST is 26.76, and the total 561.97.
  await page.locator('.ib-q').first().fill('8.33')
  expect(await page.innerText('#ib-total')).toBe('$561.97')
})

test('an exempt customer is charged no tax though their name was typed last, and whoever takes their place is', async () => {
  await backend.sql(
    `insert into customers (owner, name, tax_exempt) values ($1, 'Hill School', true), ($1, 'Mia Roy', false)`,
    [otherFirm],
  )
  const page = await openForm({ province: 'Alberta' })
  // Written without a customer first, so the form shows 84, tax included. The exempt name is typed
  // last and Save follows at once, and the stored invoice must still come to 80 with no tax named.
  await write(page, '')
  expect(await page.innerText('#ib-total')).toBe('$84.00')
  await page.fill('#ib-customer', 'Hill School')
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  const [invoice] = await stored()
  expect(invoice).toMatchObject({ amount: '80', gst_amount: '0', tax_name: null })

  // The wait is set up before the edit that causes the request. Set up afterwards, it could miss
  // an answer that had already come. The test goes on only when the page knows that the first
  // customer is exempt, so that changing the name has something to undo.
  const learned = page.waitForResponse(/customers\?select=id%2Ctax_exempt/)
  await edit(page, invoice!.id)
  await learned
  await page.fill('#ib-customer', 'Mia Roy')
  await save(page)
  await page.getByText('Invoice updated ✓').waitFor()
  expect((await stored())[0]).toMatchObject({ customer_name: 'Mia Roy', amount: '84' })
})

test('a form that was open since this morning asks for today’s taxes, and leads to today’s payment link', async () => {
  await backend.sql(`insert into customers (owner, name) values ($1, 'Pat Lee'), ($1, 'Pat Lee')`, [otherFirm])
  const page = await openForm({ gst_rate: 5, default_pay_url: 'https://pay.test/old' })
  await write(page, 'Pat Lee')
  expect(await page.innerText('#ib-total')).toBe('$84.00')
  await page.fill('#ib-notes', 'Gate code 12')
  await save(page)
  await page.getByRole('heading', { name: 'Pat Lee: which one do you mean?' }).waitFor()
  // The rate and the link change while the question about the two customers of one name is open,
  // that is, in the middle of saving. The total goes from 84.00 to 85.60, so nothing is stored
  // until Save is pressed once more. The link, which nobody typed, is simply today's.
  await charge({ gst_rate: 7, default_pay_url: 'https://pay.test/new' })
  await page.getByRole('button', { name: 'Pat Lee' }).first().click()
  await page.getByText('this invoice comes to $85.60 now. Press Save again.').waitFor()
  expect([await stored(), await page.innerText('#ib-total')]).toEqual([[], '$85.60'])
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  const kept = { customer_notes: 'Gate code 12', pay_url: 'https://pay.test/new' }
  expect(await stored()).toMatchObject([{ amount: '85.6', gst_pct: '7', ...kept }])

  // A rate that somebody typed is theirs, and one that nobody did isn't kept with what is unfinished.
  await page.click('text=+ New invoice')
  await write(page)
  await page.reload()
  await startInvoices(page)
  await startForm(page, { gst_rate: 9 })
  await page.click('text=Resume')
  // The copy was made at another rate, but that one wasn't typed, so the resumed form follows the
  // business: 80 and 9% is 87.20. The 3% below is typed, and it holds although the business
  // changes to 5%: 82.40.
  expect(await page.innerText('#ib-total')).toBe('$87.20')
  await page.fill('#ib-gst-rate', '3')
  await charge({ gst_rate: 5 })
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  expect((await stored())[1]).toMatchObject({ amount: '82.4', gst_pct: '3' })
})

test('an invoice that was begun before its business had a province is taxed by that, and has no terms that were taken off', async () => {
  const page = await openForm()
  await write(page, 'Ann Lee', 'Downpipe')
  await page.click('#ib-add')
  await page.fill('.ib-d >> nth=1', 'Permit')
  await page.fill('#ib-terms', '')
  await page.fill('#ib-due', '')
  await page.reload()
  await startInvoices(page)
  await startForm(page)
  await page.click('text=Resume')
  const total = () => page.innerText('#ib-total')
  // The downpipe comes to 80 and the permit to 40. There is no tax yet, and the note about taxes
  // is shown because the business has no province.
  expect([await total(), await page.isVisible('#ib-taxnote')]).toEqual(['$120.00', true])
  await charge({ province: 'Ontario' })
  // Three presses are needed. The first tells of the new name, the second finds the new province
  // and shows another total, and the third saves. Only the downpipe is taxed: 13% of 80 is 10.40,
  // so 120 becomes 130.40. The permit has both taxes refused.
  await save(page)
  await page.getByText('Tap Save again to confirm.').waitFor()
  await save(page)
  await page.getByText('this invoice comes to $130.40 now.').waitFor()
  expect(await page.isVisible('#ib-taxnote')).toBe(false)
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  expect(await stored()).toMatchObject([{ amount: '130.4', tax_name: 'HST (13%)', terms: null, due_on: null }])
})

test('two pages change one invoice: each keeps what the other wrote, and neither the other’s amounts', async () => {
  const line = { desc: 'Mowing', qty: 1, rate: 100, gst: false, pst: false }
  const sums = { line_items: JSON.stringify([{ ...line, amount: 100, description: '' }]), sub_total: 100 }
  const id = await addInvoice(backend, { customer_name: 'Ann Lee', ...sums })
  const page = await openForm()
  await edit(page, id)
  // The other page changes the order number, the amount and the lines after this form was loaded.
  // Only the subject is touched here, so just that may be written. The amount of 150 and the empty
  // list have to survive, though the form still shows the old line.
  await backend.sql(`update invoices set order_number = 'PO-7', amount = 150, line_items = '[]' where id = $1`, [id])
  await page.fill('#ib-subject', 'Lawn')
  await save(page)
  await page.getByText('Invoice updated ✓').waitFor()
  expect(await stored()).toMatchObject([{ subject: 'Lawn', order_number: 'PO-7', amount: '150', line_items: [] }])

  await edit(page, id)
  // This time both sides change the sums. The form was loaded at 150 and finds 175, so it refuses
  // to save, leaves the row as it is and keeps the typed price of 90.
  await backend.sql('update invoices set amount = 175 where id = $1', [id])
  await page.fill('.ib-d', 'Mowing')
  await page.fill('.ib-r', '90')
  await save(page)
  await page.getByText('somebody else has changed the amounts of this invoice meanwhile').waitFor()
  expect(await stored()).toMatchObject([{ amount: '175', line_items: [] }])
  expect(await page.inputValue('.ib-r')).toBe('90')
})

test('a package brings its lines, a customer their jobs, terms and address, but never over a typed one', async () => {
  const parts = [
    { name: 'Aeration', desc: 'Whole lawn', rate: 90, gst: true, cost: 20 },
    { name: 'Seed', qty: 3, rate: 10, pst: true },
  ]
  // Both packages hold the same parts but differ in price. At 0 the parts are billed at their own
  // prices: 90 for the first, which has no quantity and counts once, and 3 × 10 for the second. At
  // 200 the package is a line of its own, and its parts follow at 0.
  await backend.sql(
    `insert into items (owner, name, item_type, rate, bundle_items)
     values ($1, 'Spring set', 'package', 0, $2), ($1, 'Fall set', 'package', 200, $2)`,
    [otherFirm, JSON.stringify(parts)],
  )
  await backend.sql(
    `with made as (insert into customers (owner, name, email, payment_terms)
       values ($1, 'Uma One', 'one@uma.test', null), ($1, 'Uma Two', 'two@uma.test', 'Net 45') returning *)
     insert into jobs (employer, name, customer_id, homeowner_code) select $1, 'Yard of ' || name, id, 'H-' || name from made`,
    [otherFirm],
  )
  const page = await openForm({ province: 'BC' })
  const pick = async (field: string, text: string) => {
    await page.fill(field, text)
    await page.locator('.suggestions [data-at]', { hasText: text }).click()
  }
  await pick('#ib-customer', 'Uma One')
  await pick('#ib-customer', 'Uma Two')
  await expect.poll(() => page.locator('#ib-job optgroup').first().innerText()).toMatch('Yard of Uma Two')
  expect(await values(page, 'ib-custemail', 'ib-terms', 'ib-due')).toEqual(['two@uma.test', 'Net 45', day(45)])
  // Whoever else is billed has neither the address nor the time.
  await page.fill('#ib-customer', 'Uma Three')
  // The address and the terms came with the customer who was picked, so they go when the name is
  // changed to one that nobody has. An address that was typed by hand, as further down, stays
  // whoever is picked.
  expect(await values(page, 'ib-custemail', 'ib-terms', 'ib-due')).toEqual(['', 'Due on receipt', day(0)])
  await pick('#ib-customer', 'Uma Two')
  await page.selectOption('#ib-job', 'Yard of Uma Two')
  await expect.poll(() => page.innerText('#ib-job-hoc')).toMatch('Homeowner-referred job (code H-Uma Two).')
  await page.fill('#ib-custemail', 'boss@uma.test')
  await pick('#ib-customer', 'Uma One')
  expect(await values(page, 'ib-custemail')).toEqual(['boss@uma.test'])

  await pick('.ib-d', 'Spring set')
  expect(await page.locator('.ib-amt').allInnerTexts()).toEqual(['$90.00', '$30.00'])
  // 5 % on the one and 7 % on the other.
  expect(await page.innerText('#ib-total')).toBe('$126.60')
  // The parts came with a package, so none of them is marked as a name that is new to the
  // catalogue.
  expect(await page.locator('.ib-d.new').count()).toBe(0)
  // One with a price of its own holds them for that.
  await page.click('#ib-add')
  await pick('.ib-d >> nth=2', 'Fall set')
  expect((await page.locator('.ib-amt').allInnerTexts()).slice(2)).toEqual(['$200.00', '$0.00', '$0.00'])
})

test('a line keeps the item that was picked and its price, whatever else has the name', async () => {
  const item = (n: number) => `00000000-0000-4000-8000-00000000000${n}`
  const part = [{ name: 'Gutter check', qty: 1, rate: 0 }]
  // Three items share a name: one at 99 that is no longer sold, one at 149 and one at 119. The
  // package has a part of that name as well, at 0. Each line therefore shows by its price which
  // item it took.
  await backend.sql(
    `insert into items (id, owner, name, rate, is_active, item_type, bundle_items) values
       ($2, $1, 'Gutter check', 99, false, null, null), ($3, $1, 'Gutter check', 149, true, null, null),
       ($4, $1, 'Gutter check', 119, true, null, null), ($5, $1, 'Roof plan', 300, true, 'package', $6)`,
    [otherFirm, ...[1, 2, 3, 4].map(item), JSON.stringify(part)],
  )
  const page = await openForm({ gst_rate: 0 })
  // Finds the suggestion by its price, as the name would match several. Moving the focus to the
  // subject then leaves the line, which is the moment when a name could be looked up again and
  // wrongly replace the item that was picked.
  const pick = async (line: number, text: string, price: string) => {
    await page.locator('.ib-d').nth(line).fill(text)
    await page.locator('.suggestions [data-at]', { hasText: price }).click()
    await page.focus('#ib-subject')
  }
  const prices = () => page.locator('.ib-r').evaluateAll((fields) => fields.map((field) => (field as any).value))
  await page.fill('#ib-customer', 'Ann Lee')
  // It has become dearer since the page was opened.
  await backend.sql('update items set rate = 129 where id = $1', [item(3)])
  await pick(0, 'Gutter check', '$129.00')
  await page.click('#ib-add')
  await pick(1, 'Roof plan', '$300.00')
  // A name that is typed means the first that is sold.
  await page.click('#ib-add')
  await page.locator('.ib-d').nth(3).fill('gutter CHECK')
  await page.focus('#ib-subject')
  // The picked item has its new price, the package and its part keep 300 and 0, and the typed name
  // got 149, neither the 99 of the item that isn't sold nor the price of the other one.
  expect(await prices()).toEqual(['129', '300', '0', '149'])
  await backend.sql('update items set rate = rate + 10 where id = any ($1)', [[item(1), item(3)]])
  await save(page)
  await page.getByText('this invoice comes to $588.00 now.').waitFor()
  // Only the line that was picked from the item which rose by 10 has changed. 139, 300, 0 and 149
  // make the 588 of the message, and with a GST rate of 0 nothing is added.
  expect(await prices()).toEqual(['139', '300', '0', '149'])
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  const [{ line_items }] = (await stored()) as [any]
  // An exact comparison, so the stored line holds no other key. The id by which the form remembers
  // the picked item is not written with it.
  expect(line_items[0]).toEqual({
    desc: 'Gutter check',
    description: '',
    qty: 1,
    rate: 139,
    gst: true,
    pst: true,
    amount: 139,
  })
})

test('a new invoice starts today, with link, notes and terms of the business', async () => {
  const id = await addInvoice(backend, {
    number: 'OLD-2',
    issued_on: '2020-01-02',
    due_on: '2020-01-09',
    salesperson: 'Zoe',
    pay_url: 'https://pay.test/ann',
    customer_notes: 'Gate code 12',
    terms: 'Net 60',
  })
  const page = await openForm({ default_terms: 'Net 15' })
  const texts = ['ib-payurl', 'ib-notes', 'ib-terms', 'ib-tc']
  const own = ['', 'Thanks for your business.', 'Net 15', '']
  const dates = ['ib-date', 'ib-due', 'ib-salesperson']
  const fresh = [day(0), day(15), '']
  // The terms of the business are Net 15, so the due date of a form that was just opened is
  // already 15 days from today.
  expect(await values(page, ...texts, ...dates)).toEqual([...own, ...fresh])
  await edit(page, id)
  expect(await page.innerText('#ib-title')).toBe('Edit invoice OLD-2')
  expect(await values(page, ...texts)).toEqual(['https://pay.test/ann', 'Gate code 12', 'Net 60', ''])
  // The customer agreed to that day.
  await page.fill('#ib-terms', 'Net 30')
  await page.focus('#ib-date')
  // On a stored invoice other terms don't move the due date. In the new form below the same act
  // does: Due on receipt brings the date back to today. Focusing another field each time lets the
  // change of the terms take effect.
  expect(await values(page, ...dates)).toEqual(['2020-01-02', '2020-01-09', 'Zoe'])
  await page.click('text=← Back to list')
  await page.click('text=+ New invoice')
  expect(await page.innerText('#ib-title')).toBe('New invoice')
  expect(await values(page, ...texts, ...dates)).toEqual([...own, ...fresh])
  await page.fill('#ib-terms', 'Due on receipt')
  await page.focus('#ib-date')
  expect(await values(page, ...dates)).toEqual([day(0), day(0), ''])
  await page.fill('#ib-notes', 'For Ann alone')
  await write(page)
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  // Saving leaves the form as a new invoice finds it. The note meant for one customer must not go
  // out with the next invoice.
  expect(await values(page, ...texts)).toEqual(own)
})

test('terms that are chosen set an emptied due date, and those of a customer outlive the business’s', async () => {
  await backend.sql(`insert into customers (owner, name, payment_terms) values ($1, 'Una Vale', 'Net 15')`, [otherFirm])
  const page = await openForm({ default_terms: 'Net 15' })
  expect(await page.isVisible('#ib-taxnote')).toBe(true)
  await page.fill('#ib-due', '')
  await page.fill('#ib-terms', 'Net 30')
  await page.focus('#ib-subject')
  expect(await values(page, 'ib-due')).toEqual([day(30)])
  // The text is the same as the business's default, but picking the customer then makes these
  // terms the customer's own. When the default changes before saving, they must stay. Comparing
  // the texts alone couldn't tell the two cases apart.
  await page.fill('#ib-terms', 'Net 15')
  await page.fill('#ib-customer', 'Una Vale')
  await page.locator('.suggestions [data-at]').first().click()
  await page.fill('.ib-d', 'Permit')
  await charge({ default_terms: 'Due on receipt' })
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  const [{ id, terms, due_on }] = (await stored()) as [any]
  // The date column arrives as a Date at local midnight. The Swedish format gives year, month and
  // day in local time, whereas an ISO string is in UTC and could name the day before.
  expect([terms, due_on.toLocaleDateString('sv')]).toEqual(['Net 15', day(15)])
  // A stored invoice keeps its rate, so nobody has to say where the business is.
  await edit(page, id)
  expect(await page.isVisible('#ib-taxnote')).toBe(false)
})

test('the first press saves, though the line that is left for it fills itself in', async () => {
  const page = await openForm()
  await page.fill('#ib-customer', 'Ann Lee')
  // The item is typed and Save pressed straight away, so the price of 80 arrives only as the click
  // takes the focus from the line. That change must neither swallow the press nor ask for a second
  // one.
  await page.fill('.ib-d', 'Mowing')
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  expect(await stored()).toMatchObject([{ sub_total: '80' }])
})

test('whoever was picked is billed though their record was deleted meanwhile', async () => {
  const [gone] = await backend.sql(`insert into customers (owner, name) values ($1, 'Ann Twice') returning id`, [
    otherFirm,
  ])
  const page = await openForm()
  await write(page, 'Ann Twice')
  // The record has to be linked to the form before it is deleted. Otherwise this would test a name
  // that was never known. Saving then makes a new record, and the invoice points to that one
  // instead of the id that is gone.
  await expect.poll(() => page.getAttribute('#ib-customer', 'data-cust-id')).toBe(gone!.id)
  await backend.sql('delete from customers where id = $1', [gone!.id])
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  const [again] = await backend.sql(`select id from customers where name = 'Ann Twice'`)
  const [invoice] = await stored()
  expect(invoice).toMatchObject({ customer_name: 'Ann Twice', customer_id: again!.id })

  // Nor does the next customer get hers, when the invoice turns to them.
  await backend.sql(`update invoices set customer_id = null, customer_email = 'ann@twice.test' where id = $1`, [
    invoice!.id,
  ])
  await backend.sql(`insert into customers (owner, name, email) values ($1, 'Ben Next', 'ben@next.test')`, [otherFirm])
  await edit(page, invoice!.id)
  await page.fill('#ib-customer', 'Ben Next')
  // The old address is emptied as soon as the name differs, and the next customer's comes when the
  // field is left. Typing the first name again brings back the address that the invoice was stored
  // with.
  await expect.poll(() => values(page, 'ib-custemail')).toEqual([''])
  await page.keyboard.press('Tab')
  await expect.poll(() => values(page, 'ib-custemail')).toEqual(['ben@next.test'])
  await page.fill('#ib-customer', 'Ann Twice')
  expect(await values(page, 'ib-custemail')).toEqual(['ann@twice.test'])
  await backend.sql('update invoices set customer_id = $1, customer_email = null where id = $2', [
    again!.id,
    invoice!.id,
  ])

  // Somebody else of that name gets no invoice of hers because a line was corrected.
  await backend.sql('delete from customers where id = $1', [again!.id])
  await backend.sql(`insert into customers (owner, name, email) values ($1, 'Ann Twice', 'other@home.test')`, [
    otherFirm,
  ])
  await edit(page, invoice!.id)
  // Entering and leaving the customer field without changing it must not look the name up. The
  // record that now has this name is another person's, and its id and address would otherwise get
  // onto the invoice when only a price was corrected.
  await page.click('#ib-customer')
  await page.fill('.ib-r', '90')
  await save(page)
  await page.getByText('Invoice updated ✓').waitFor()
  expect(await stored()).toMatchObject([{ sub_total: '90', customer_id: null, customer_email: null }])
})

test('a sent invoice keeps its address when its subject is corrected after its customer was deleted', async () => {
  const customer = ['Ida Gone', 'ida@gone.test']
  const [gone] = await backend.sql(
    'insert into customers (owner, name, email, tax_exempt) values ($1, $2, $3, true) returning id',
    [otherFirm, ...customer],
  )
  const [customer_name, customer_email] = customer
  const id = await addInvoice(backend, {
    customer_id: gone!.id,
    customer_name,
    customer_email,
    sent_at: '2026-01-05',
    line_items: JSON.stringify([{ desc: 'Mowing', qty: 1, rate: 100, amount: 100, gst: true, pst: false }]),
  })
  const page = await openForm({ gst_number: '1', province: 'BC' })
  // Once while the form is open, and once before.
  for (const subject of ['Front lawn', 'Back lawn']) {
    // In the first round the customer is deleted after the form has read them, and in the second
    // they are gone before it opens. The amount stays 100 although the line is marked for GST: the
    // exemption went with the customer, but a new subject is no reason to work out the tax again.
    await edit(page, id)
    await expect.poll(() => values(page, 'ib-custemail')).toEqual([customer_email])
    await backend.sql('delete from customers where name = $1', [customer_name])
    await page.fill('#ib-subject', subject)
    await save(page)
    await page.getByText('Invoice updated ✓').first().waitFor()
    await expect.poll(stored).toMatchObject([{ subject, amount: '100', customer_email }])
  }
})

test('files are stored with the invoice, and those that were not are named', async () => {
  const page = await openForm({}, { expectedErrors: /status of 500/ })
  await write(page)
  const file = (name: string, size = 9) => ({ name, mimeType: 'image/jpeg', buffer: Buffer.alloc(size) })
  // The limit is 10 × 1024 × 1024 = 10,485,760 bytes. This file is one byte over, so nothing is
  // saved at all, while the first of the next choice has exactly that size and is accepted.
  await page.setInputFiles('#ib-files', [file('a.jpg'), file('big.jpg', 10_485_761)])
  await save(page)
  await expect.poll(() => message(page)).toBe('big.jpg is over 10MB.')
  expect(await stored()).toEqual([])

  // The stored name holds the position of the file in the choice. The pattern hits position 1, so
  // the second upload fails and its neighbours go through. The invoice is saved nevertheless, with
  // the two that were stored.
  await page.route('**/inv_*_1_*', (route) => route.fulfill({ status: 500, json: { message: 'full' } }))
  await page.setInputFiles('#ib-files', [
    file('new roof é.jpg', 10_485_760),
    file('lost.jpg'),
    file('c.pdf'),
    file('fourth.jpg'),
  ])
  await save(page)
  await page.getByText('lost.jpg could not be stored').waitFor()
  await page.getByText('An invoice holds 3 files. Left out: fourth.jpg.').waitFor()
  const [invoice] = await stored()
  // The name is kept as the person knows it, and only the path is simplified: the space and the
  // accented letter each become an underscore. The choice made earlier was replaced by this one,
  // so its files aren't here.
  expect(invoice!.attachments).toEqual([
    { name: 'new roof é.jpg', path: expect.stringMatching(new RegExp(`^${otherFirm}/inv_\\d+_0_new_roof__.jpg$`)) },
    { name: 'c.pdf', path: expect.stringMatching('_2_c.pdf') },
  ])
  expect(
    await backend.sql('select name from storage.objects where name = any ($1)', [
      invoice!.attachments.map(({ path }: any) => path),
    ]),
  ).toHaveLength(2)
})

test('a new name is told of before the catalogue has been read, too', async () => {
  const page = await openInvoices(backend)
  // The catalogue arrives a second late, so the double click comes before the form can know
  // whether the name is new. Neither click may count as confirmation of a message that nobody has
  // seen yet.
  await page.route('**/rest/v1/items*', async (route) => {
    await new Promise((done) => setTimeout(done, 1000))
    await route.continue()
  })
  await page.reload()
  await startInvoices(page)
  await startForm(page)
  await write(page, 'Ann Lee', 'Mowign')
  await page.dblclick('#ib-save')
  await page.getByText('Tap Save again to confirm.').waitFor()
  expect(await stored()).toEqual([])
})

test('a double click, a lost answer and an older database each leave one invoice', async () => {
  const page = await openForm({}, { expectedErrors: /ERR_FAILED|status of 400|Failed to fetch/ })
  await write(page)
  // The request is really carried out and only its answer is dropped. The invoice therefore exists
  // while the form has to say that it wasn't saved. The route outlives the reload, so the later
  // save can't rely on an answer to this call either.
  await page.route('**/rpc/make_invoice', async (route) => {
    await route.fetch()
    return route.abort()
  })
  // Plays a database without the two columns of the second tax. It refuses one column at a time,
  // each with another wording, so the form has to recognise both and try again until neither is
  // sent. A request without a body, such as a read, passes.
  await page.route('**/rest/v1/invoices*', async (route) => {
    const row = route.request().postDataJSON() ?? {}
    const column = ['tax_2_pct', 'tax_2_name'].find((name) => name in row)
    if (!column) return route.continue()
    const text = column === 'tax_2_pct' ? `Could not find the '${column}' column` : `column "${column}" does not exist`
    return route.fulfill({ status: 400, json: { message: text } })
  })
  await page.dblclick('#ib-save')
  await expect
    .poll(() => message(page))
    .toBe("The invoice wasn't saved because the connection dropped. Nothing is lost — press Save again.")
  // Whoever closes the app at that and resumes later writes no second one.
  await page.reload()
  await startInvoices(page)
  await startForm(page)
  await page.click('text=Resume')
  await page.fill('#ib-subject', 'Spring')
  await save(page)
  await page.getByText('Invoice saved ✓').waitFor()
  // One row with the later subject shows that the resumed form wrote to the invoice that the
  // unanswered request had made.
  expect(await stored()).toMatchObject([{ subject: 'Spring', customer_name: 'Ann Lee', status: 'draft' }])
})

test('while an invoice is being saved nobody begins the next one in its place', async () => {
  const old = await addInvoice(backend, { number: 'OLD-3', customer_name: 'Ann Lee', issued_on: '2026-01-05' })
  const page = await openForm()
  // Reads pass at once and writes take a second and a half. That leaves time to go back and ask
  // for a new invoice while the old one is still on its way. Emptying the form at that moment
  // would mix the two.
  await page.route('**/rest/v1/invoices*', async (route) => {
    if (route.request().method() !== 'GET') await new Promise((done) => setTimeout(done, 1500))
    await route.continue()
  })
  await edit(page, old)
  await write(page)
  await save(page)
  await page.click('text=← Back to list')
  await page.click('text=+ New invoice')
  await page.getByText('still being saved').waitFor()
  await page.getByText('Invoice updated ✓').waitFor()
  expect(await stored()).toMatchObject([{ number: 'OLD-3', issued_on: new Date(2026, 2, 2), amount: '80' }])
  await page.click('text=+ New invoice')
  expect(await page.inputValue('#ib-customer')).toBe('')
})

test('on the operator’s form the account decides about number, rates, texts and draft', async () => {
  await backend.sql(`insert into jobs (employer, name) values ($1, 'Back yard')`, [otherFirm])
  await backend.sql(`insert into customers (owner, name, email) values ($1, 'Ivy Oak', 'ivy@oak.test')`, [otherFirm])
  await backend.sql(`insert into items (owner, name, rate) values ($1, 'Mowing', 95)`, [secondFirm])
  const page = await openInvoices(backend, { as: 'admin' })
  await page.evaluate(
    ([own, other]) => {
      window.__clientSettings = {
        [own]: { province: 'BC', default_notes: 'Cheers', next_invoice_no: 8 },
        [other]: { invoice_prefix: '' },
      }
      const form = document.getElementById('inv-builder')!
      // A clone has the markup but not the event listeners of the form that the page had set up.
      // The builder thus starts on a form that nothing else answers for.
      const fresh = form.cloneNode(true) as HTMLElement
      form.replaceWith(fresh)
      fresh.hidden = false
      const options = `<option value="">Choose</option><option value="${own}">Sorensen</option><option value="${other}">None</option>`
      window.WF.invoiceBuilder!({ mount: 'inv-builder', isAdmin: true, clientOptionsHTML: options })
      // A second call for the same place must change nothing: there is still one line, and the
      // form still asks for an account, although this call doesn't say that it is the operator's.
      window.WF.invoiceBuilder!({ mount: 'inv-builder' })
    },
    [otherFirm, secondFirm] as const,
  )
  expect(await page.locator('#ib-items tr').count()).toBe(1)
  expect(await page.inputValue('#ib-number')).toBe('')
  await save(page)
  expect(await message(page)).toBe('Choose an account.')
  const shown = () => values(page, 'ib-number', 'ib-pst-rate', 'ib-notes', 'ib-customer')
  await page.selectOption('#ib-client', 'Sorensen')
  await page.fill('#ib-customer', 'Ivy Oak')
  await page.locator('.suggestions [data-at]').click()
  expect(await shown()).toEqual(['INV-000008', '7', 'Cheers', 'Ivy Oak'])
  await page.locator('#ib-job option', { hasText: 'Back yard' }).waitFor({ state: 'attached' })
  await page.selectOption('#ib-job', 'Back yard')
  await page.fill('#ib-salesperson', 'Zoe')
  await page.fill('.ib-d', 'Mowing')
  // Leaving the item brings its price and its cost, and the margin appears. The other account has
  // an item of the same name without a cost, so the margin has to vanish when the account changes.
  await page.focus('.ib-q')
  await page.locator('#ib-margin').waitFor()
  const picked = () => values(page, 'ib-job', 'ib-salesperson', 'ib-custemail')
  expect(await picked()).toEqual([expect.stringMatching('-'), 'Zoe', 'ivy@oak.test'])
  // What belonged to the first account goes: job, salesperson, address and the link to the
  // customer's record, though the typed name stays. The number starts at 1 without a prefix, and
  // the price is the other account's 95, which with 5% comes to 99.75.
  await page.selectOption('#ib-client', 'None')
  expect(await picked()).toEqual(['', '', ''])
  expect(await page.getAttribute('#ib-customer', 'data-cust-id')).toBe('')
  expect(await page.isVisible('#ib-margin')).toBe(false)
  expect(await shown()).toEqual(['000001', '0', 'Thanks for your business.', 'Ivy Oak'])
  expect(await page.isVisible('#ib-taxnote')).toBe(true)
  expect(await page.isVisible('#ib-draftbar')).toBe(false)
  await expect.poll(() => page.inputValue('.ib-r')).toBe('95')
  expect(await page.innerText('#ib-total')).toBe('$99.75')
  await page.selectOption('#ib-client', 'Sorensen')
  await page.getByText('You have an unfinished invoice').waitFor()
})

test('whoever bills a job by hand reads what that counts to, and which other invoices name it', async () => {
  const add = async (name: string, scheduled_date: string | null) => {
    const [job] = await backend.sql<{ id: string }>(
      `insert into private.jobs (employer, name, scheduled_date, contract_value) values ($1, $2, $3, 1000) returning id`,
      [otherFirm, name, scheduled_date],
    )
    return job!.id
  }
  // Both jobs are worth 1000, and only the first has a date. That makes it a visit, whose invoices
  // count to its price, whereas invoices written by hand for the other come on top of the
  // contract.
  const [visit, project] = [await add('Boiler', '2026-03-02'), await add('Barn', null)]
  await charge({})
  const first = { owner: otherFirm, number: 'DEP-1', job_id: visit, line_items: [{ desc: 'First half', rate: 300 }] }
  await backend.client('other').rpc('make_invoice', { p_invoice: first }).throwOnError()
  const page = await openForm()
  const told = () => page.innerText('#ib-job-billed')
  await page.locator('#ib-job option', { hasText: 'Boiler' }).waitFor({ state: 'attached' })
  await page.selectOption('#ib-job', project)
  await expect.poll(told).toMatch(/^This invoice comes on top of the contract\. .* billed by a draw/)
  await page.selectOption('#ib-job', visit)
  const price = 'This invoice counts to the price of the visit.'
  await expect.poll(told).toBe(`${price}\nOther invoices for this job: DEP-1 ($300.00).`)
  await write(page)
  // With the 300 of the earlier invoice this makes 1200 against a price of 1000. The next form for
  // the same visit must therefore say that the price is billed and that a further invoice comes on
  // top.
  await page.fill('.ib-r', '900')
  await save(page)
  await expect.poll(async () => (await stored()).map((one) => Number(one.sub_total))).toEqual([300, 900])

  const next = await openForm()
  await next.locator('#ib-job option', { hasText: 'Boiler' }).waitFor({ state: 'attached' })
  await next.selectOption('#ib-job', visit)
  await next.getByText(/^The price of this visit is billed, so this invoice comes on top/).waitFor()
})

test('whoever takes the line of a draw off the form reads that it is asked for again', async () => {
  const [project] = await backend.sql<{ id: string }>(
    `insert into private.jobs (employer, name, status, contract_value, progress) values ($1, 'Shed', 'Active', 1000, 50) returning id`,
    [otherFirm],
  )
  // The id is chosen here and handed to the call, so the test can open the invoice of the draw
  // without looking for it.
  const id = crypto.randomUUID()
  const draw = {
    p_job: project!.id,
    p_invoice: id,
    p_issued_on: '2026-03-02',
    p_customer_name: 'Ann',
    p_customer: null,
  }
  await backend
    .client('other')
    .rpc('draw_progress', draw as never)
    .throwOnError()
  const page = await openForm()
  await edit(page, id)
  const lost = page.getByText(/^The line that this invoice was made with is gone, so the next one asks for it again\./)
  // Adding a line leaves the draw's own line in place, so no warning may appear yet. Only removing
  // the first line, the one that the draw made, brings it.
  await page.click('#ib-add')
  expect(await lost.count()).toBe(0)
  await page.locator('.ib-del').first().click()
  await lost.waitFor()
})
