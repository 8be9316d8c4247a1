/*
 * Drives the office pages for recurring invoices, billable time, payments, receipts and customers
 * in a browser, and compares what they show with what the database holds. One backend serves all
 * tests here, so rows and settings outlive the test that wrote them. That is why tests use names
 * of their own, put settings back and delete what would disturb others. SQL in the middle of a
 * test mostly plays a colleague who changes something while the page still shows the old state.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf, known } from '../../backend/seed/world'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { choose, holdNext, openPage } from '../../tests/browser'

let backend: TestBackend
// Void keeps the hook from returning the backend, as Vitest gives a meaning to what such a hook
// returns: a function would be run as its cleanup.
beforeAll(async () => void (backend = await startBackend()))
// The backend is undefined if it failed to start, and closing must not hide that error behind
// another.
afterAll(() => backend?.close())

/**
 * The part after # names the view to show. Options come last, so a test can also override who is
 * signed in.
 */
const open = (view: string, options = {}) => openPage(backend, `dashboard.html#${view}`, { as: 'owner', ...options })
/**
 * Takes the last open dialog, as a question may stand on top of another one. That is also why a
 * deletion below presses Delete twice: once in the menu of actions, once in the question that
 * follows.
 */
const press = (page: Page, name: string) => page.locator('dialog[open]').last().getByRole('button', { name }).click()
/**
 * Looks only in the view that is showing, since lists of other views stay in the document. The
 * text may be part of a longer one and is compared without regard to case.
 */
const row = (page: Page, text: string) => page.locator('.view.active tbody tr', { hasText: text })
/**
 * The Canadian English form is year-month-day, so the result can be compared as text with dates
 * that SQL returns as text.
 */
const today = () => new Date().toLocaleDateString('en-CA')
/**
 * Noon without a zone is local time and stays on the same day. A bare date would be read as
 * midnight UTC, which is still the day before in America.
 */
const dayText = (day: string) =>
  new Date(`${day}T12:00`).toLocaleDateString('en-CA', { year: 'numeric', month: 'short', day: 'numeric' })

/**
 * Keeps digits and points only: "$1,234.80" becomes 1234.8. A minus sign is lost too, so it suits
 * amounts that are not negative.
 */
const money = (text: string) => Number(text.replace(/[^\d.]/g, ''))

/** What a column of a list comes to in its file. */
async function exported(page: Page, head: string): Promise<number> {
  const button = page.locator('.view.active').getByRole('button', { name: 'Export' })
  // Waiting for the download has to begin before the click, or a quick one could be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), button.click()])
  // Each line is parsed as the inside of a JSON array. This needs cells that are quoted as JSON
  // would quote them and a file without an empty last line, since a row lacking the column would
  // make money throw.
  const [heads, ...rows] = (await readFile(await file.path(), 'utf8'))
    .split('\n')
    .map((line) => JSON.parse(`[${line}]`))
  return rows.reduce((sum, row) => sum + money(row[heads.indexOf(head)]), 0)
}

test('a monthly invoice is written once a period, though two consoles open at once, and sent early on request', async () => {
  // The second console is refused at the end of this test, which the browser logs as an error with
  // status 400.
  const page = await open('view-recurring', { expectedErrors: /status of 400.*make_invoice/ })
  await page.getByText('+ New recurring').click()
  const form = page.locator('#rec-form')
  // The markup in the name is there to show later that the mail escapes it.
  await form.getByLabel('Customer').fill('Fern & <b>Sons</b>')
  await form.getByLabel('Subject').fill('Pump watch')
  await form.getByLabel('Amount before tax').fill('100')
  await form.getByLabel('First / next run date').fill('2030-01-31')
  await expectAccessible(page, '#view-recurring')
  await form.getByRole('button', { name: 'Add recurring invoice' }).click()
  await row(page, 'Pump watch').getByText('$105.00').waitFor()
  // Read anew at each call, because next_run moves on with each period that is billed.
  const template = async () =>
    (await backend.sql(`select id, next_run::text as next from recurring_invoices where subject = 'Pump watch'`))[0]!
  // Only the first 13 characters of the number are compared: "REC-", eight digits of the date and
  // a hyphen. What follows is left out. Stray tells whether the invoice lacks a link to a
  // customer.
  const invoices = async () =>
    (
      await backend.sql(
        `select number, issued_on::text as issued, recurring_period::text as period, amount::float, status, customer_id is null as stray
         from invoices where recurring_id = $1 order by created_at, issued_on`,
        [(await template()).id],
      )
    ).map(({ number, ...invoice }) => ({ ...invoice, number: number.slice(0, 13) }))

  // Two periods have passed since somebody last looked.
  await backend.sql(
    `update recurring_invoices set next_run = (current_date - interval '40 days')::date where subject = 'Pump watch'`,
  )
  // Of a monthly invoice that was due 40 days ago, two periods are due: that day and the same day
  // a month later. The third would come after 59 days at the earliest, so it is still ahead.
  const first = (await template()).next
  // Both are opened at the same time, so that they compete for the same two periods.
  const consoles = await Promise.all([open('view-recurring'), open('view-recurring')])
  // Waits for the database and not for a page, since either console may be the one that writes.
  // Both sides are year-month-day, so comparing them as text is comparing dates.
  await expect.poll(async () => (await template()).next > today(), { timeout: 30_000 }).toBe(true)
  // One notice is enough: the console that found nothing left to write need not show any.
  await Promise.race(consoles.map((console) => console.locator('#rec-made-notice').waitFor()))
  const written = await invoices()
  // Two and not four: each period was billed by one console only.
  expect(written).toHaveLength(2)
  expect(written[0]).toEqual({
    number: `REC-${first.replaceAll('-', '')}-`,
    issued: first,
    period: first,
    amount: 105,
    status: 'unpaid',
    stray: false,
  })

  // Both consoles have to show the new date, whichever of them did the billing.
  for (const console of consoles) {
    await row(console, 'Pump watch')
      .getByText(dayText((await template()).next))
      .waitFor()
  }
  await backend.sql(
    `update customers set email = 'fern@example.com', name = 'Fern & <b>Heirs</b>' where name like 'Fern%'`,
  )
  const { next } = await template()
  // At 10% the template of 100 comes to 110, which both lists show after reloading.
  await backend.sql('update client_settings set gst_rate = 10 where client_id = $1', [firm])
  for (const console of consoles) {
    await console.reload()
    await row(console, 'Pump watch').getByText('$110.00').waitFor()
  }
  // The second console still shows the period that the first one bills, and both an older price.
  await backend.sql(`update recurring_invoices set amount = 200 where subject = 'Pump watch'`)
  // The rows still say $110.00, but the question says 200 plus 10%, so the amount is read again
  // when it is asked. Both questions are opened before either is answered; otherwise the second
  // console would already know of the new period.
  for (const console of consoles) {
    await choose(row(console, 'Pump watch'), 'Run & send')
    await console.getByText(/· \$220\.00$/).waitFor()
  }
  // The answers come one after the other: the first console bills and sends, and the second, which
  // asks for the same period, is turned down.
  for (const [at, told] of ['and emailed to fern@example.com', 'This period has been billed by now'].entries()) {
    await press(consoles[at]!, 'Continue')
    await consoles[at]!.getByText(told).waitFor()
  }
  expect(await invoices()).toHaveLength(3)
  // Sent early, the invoice is dated today but stands for the period that was next, so that this
  // period can't be billed again when its day comes.
  expect((await invoices())[2]).toMatchObject({ issued: today(), period: next, amount: 220 })
  // Later tests reckon with 5%.
  await backend.sql('update client_settings set gst_rate = 5 where client_id = $1', [firm])
  const mails = await backend.sql(`select body from local.outbox where recipient = 'fern@example.com'`)
  // One mail only: the console that was turned down has sent nothing.
  expect(mails).toHaveLength(1)
  // The greeting has the name that is on file now, not the one typed into the template, and its
  // markup is escaped.
  expect(mails[0]!.body).toContain('Hi Fern &amp; &lt;b&gt;Heirs&lt;/b&gt;,')
  const [sent] = await backend.sql('select share_token from invoices where recurring_period = $1', [next])
  expect(mails[0]!.body).toContain(sent!.share_token)
  // Renaming the customer has not led to a second one under the former name.
  expect(await backend.sql(`select id from customers where name like 'Fern%'`)).toHaveLength(1)

  // To this device it seems due: its clock runs ahead.
  await backend.sql(`update recurring_invoices set next_run = current_date where subject = 'Pump watch'`)
  // The answer stands for the time at the office, long before the date of the template. By the
  // clock of the device the invoice would be due today; the result of 0 shows that the office's
  // time decides.
  await page.route('**/rpc/office_time', (route) => route.fulfill({ json: '2025-01-01T12:00:00Z' }))
  expect(await page.evaluate((id) => window.WF.processDueRecurring!({ id }), firm)).toBe(0)

  // No day is open that it could be dated on.
  await page.unroute('**/rpc/office_time')
  // With the lock reaching two days ahead, today is closed as well. The run writes nothing, and
  // the page has to say why instead of passing over it.
  await backend.sql('update client_settings set lock_date = current_date + 2 where client_id = $1', [firm])
  expect(await page.evaluate((id) => window.WF.processDueRecurring!({ id }), firm)).toBe(0)
  await page.getByText("Couldn't create the repeating invoice “Pump watch”: The books are locked").waitFor()
  // The lock holds for the whole business and would stop later tests too.
  await backend.sql('update client_settings set lock_date = null where client_id = $1', [firm])
})

// Throughout this test the page holds an older state than the database. Changes that don't touch
// each other are both kept; where the period or the price is at stake, the page refuses or asks
// again.
test('a repeating invoice keeps what a colleague has changed meanwhile, and asks again before that is billed', async () => {
  // The date lies far ahead, so opening the page doesn't bill it by itself.
  await backend.sql(
    `insert into recurring_invoices (owner, subject, amount, gst_pct, frequency, next_run, line_items)
     values ($1, 'Kiln watch', 100, 5, 'monthly', '2030-01-01', '[{"desc": "Kiln watch", "qty": 1, "rate": 100, "gst": true, "pst": false, "amount": 100}]')`,
    [firm],
  )
  const page = await open('view-recurring')
  const watch = row(page, 'Kiln')
  await choose(watch, 'Edit')
  await page.getByText('Editing — change anything and click Update.').waitFor()
  // The form is open by now and was filled while the tax was still 5%. Only the subject is changed
  // in it, so saving must not bring the tax back: the row has to say $100.00 and not $105.00.
  await backend.sql(
    `update recurring_invoices set gst_pct = 0, line_items = jsonb_set(line_items, '{0,gst}', 'false') where subject = 'Kiln watch'`,
  )
  await page.fill('#rec-subject', 'Kiln care')
  await page.click('#rec-submit')
  await page.getByText('Recurring invoice updated ✓').waitFor()
  await watch.getByText('Kiln care').waitFor()
  expect(await watch.innerText()).toContain('$100.00')

  // Sets the date behind the page's back, whose row goes on showing the former one.
  const move = (day: string) =>
    backend.sql(`update recurring_invoices set next_run = $1 where subject = 'Kiln care'`, [day])
  await move('2030-02-15')
  // Pausing and resuming concern the status alone. The row then shows the colleague's date, which
  // proves that the old one wasn't written back.
  await choose(watch, 'Pause')
  await watch.getByText('Paused').waitFor()
  await watch.getByText('Feb 15, 2030').waitFor()
  await move('2030-03-20')
  await choose(watch, 'Resume')
  await watch.getByText('Mar 20, 2030').waitFor()

  // A colleague has billed this period, and deleted its invoice since, or has set another date.
  await move('2030-04-20')
  // The page asks for March 20 while the template has moved on to April 20. Nothing is billed, and
  // the row is brought up to date.
  await choose(watch, 'Run & send')
  await press(page, 'Continue')
  await page.getByText('This period has been billed by now, or has another date').waitFor()
  await watch.getByText('Apr 20, 2030').waitFor()
  await choose(watch, 'Edit')
  await page.fill('#rec-next', '2030-04-25')
  // The form was opened with April 20, so the first attempt is refused and names the date that
  // stands now. Having been told, the user may save a date of their own, even the earlier May 5.
  await move('2030-05-20')
  await page.click('#rec-submit')
  await page.getByText('the next one is May 20, 2030').waitFor()
  await page.fill('#rec-next', '2030-05-05')
  await page.click('#rec-submit')
  await watch.getByText('May 5, 2030').waitFor()

  await choose(watch, 'Run & send')
  await page.locator('dialog[open]').getByText('$100.00').waitFor()
  // The user has agreed to $100.00, so that answer doesn't hold for 130. The question comes back
  // with the new amount, and only the second Continue creates the invoice.
  await backend.sql(`update recurring_invoices set amount = 130 where subject = 'Kiln care'`)
  await press(page, 'Continue')
  await page.locator('dialog[open]').getByText('$130.00').waitFor()
  await press(page, 'Continue')
  await page.getByText(/Invoice REC-\S+ created/).waitFor()
  // One month after May 5, the period that was just billed.
  await watch.getByText('Jun 5, 2030').waitFor()
  // It is for nobody on file, as a later test counts them.
  const billed = await backend.sql(`delete from invoices where subject = 'Kiln care' returning amount::float`)
  // A single row shows that pressing Continue twice has created one invoice, at the price that was
  // agreed to last.
  expect(billed).toEqual([{ amount: 130 }])
  // It is nobody's, and would be offered to the customers of other tests.
  await backend.sql(`delete from invoices where subject = 'Kiln care'`)
})

test('two weeks of hours and a job’s materials are one invoice, and what others billed meanwhile bills nothing', async () => {
  // A purchase for no customer in particular. It is drawn ticked like other materials, and this
  // test must leave it unbilled.
  await backend.sql(
    `insert into expenses (client_id, vendor, category, amount, spent_on, billable) values ($1, 'Roofer', 'Materials', 70, current_date, true)`,
    [firm],
  )
  const page = await open('view-billtime')
  await page.locator('#bt-list [data-id]').first().waitFor()
  await expectAccessible(page, '#view-billtime')
  // Somebody else's, which also stays unticked when the lists are read again.
  await row(page, 'Roofer').getByRole('checkbox').uncheck()
  const create = page.getByRole('button', { name: 'Create invoice from selected' })
  // Without a number nothing is created; the click brings up the details instead, so that the
  // fields filled next can be reached.
  await create.click()
  await page.locator('#bt-number').fill('INV-WORK')
  // The name is typed and not picked from the list. The invoice has to be linked to the customer
  // on file all the same, as the last check of customer_id shows.
  await page.locator('#bt-customer').fill('Two Rivers Developments')
  await page.getByText('← Back to hours').click()
  expect(await page.locator('#bt-msg').innerText()).toBe('Open “Invoice details” and enter an invoice number.')

  // Counts shifts and not rows: one row on the page may add up several. Whoever is still clocked
  // in is left out.
  const unbilled = () =>
    backend.sql('select id from time_entries t where employer = $1 and not told.billed(t) and clock_out is not null', [
      firm,
    ])
  // The crew works on contracts: whoever ticks its hours asks for them on top.
  const tick = async () => {
    // A box that gets ticked no longer matches the locator, so the first match is always the next
    // one to do. The number of rounds is taken before the loop starts.
    const left = page.locator('#bt-list input:not(:checked)')
    for (let count = await left.count(); count > 0; count--) await left.first().check()
  }
  // Remembered so that it can be billed elsewhere further down, between two attempts.
  const [taken] = await unbilled()
  await tick()
  const before = await page.locator('#bt-sel-amt').innerText()
  const question = page.getByText(/Other invoices for this job: INV-/)
  const confirm = async () => {
    await question.waitFor()
    // The match must be exact, since the button on the page, "Create invoice from selected",
    // contains the same words.
    await page.getByRole('button', { name: 'Create invoice', exact: true }).click()
  }
  await create.click()
  await question.waitFor()
  // The question is already open when the rates go up by 10, or to 70 for those who had none.
  // Agreeing to it must not create an invoice, neither at the old rates nor at ones nobody has
  // seen.
  await backend.sql('update private.profiles set bill_rate = coalesce(bill_rate, 60) + 10 where employer = $1', [firm])
  await confirm()
  await page.getByText('Rates or taxes have changed meanwhile, so no invoice was created.').waitFor()
  expect(await page.locator('#bt-sel-amt').innerText()).not.toBe(before)
  // Now one of the shifts is marked as billed, as if a colleague had been quicker. The whole
  // invoice is refused, not just this shift, and none with that number may be left behind.
  await backend.sql(`insert into billed_items (owner, kind, record) values ($1, 'shift', $2)`, [firm, taken!.id])
  await create.click()
  await confirm()
  await page.getByText('have been billed, changed or deleted meanwhile').waitFor()
  expect(await backend.sql(`select id from invoices where number = 'INV-WORK'`)).toEqual([])

  // Counted after one shift was taken away, so this is what the invoice should hold.
  const hours = (await unbilled()).length
  // Held hours are drawn unticked whenever the lists are read, so they have to be ticked again.
  await tick()
  await create.click()
  await confirm()
  // A single material, though there are two: the one from Roofer has stayed unticked through all
  // the attempts.
  await page.getByText(`Invoice INV-WORK created — ${hours} time entries + 1 material billed ✓`).waitFor()
  expect(await unbilled()).toEqual([])
  // Taxed means that 5% on the subtotal gives the amount to within a cent. The hours are counted
  // by the marks that keep a shift from being billed again.
  const [invoice] = await backend.sql(
    `select i.status, jsonb_array_length(line_items) as lines, i.customer_id, abs(sub_total * 1.05 - amount) < 0.01 as taxed,
       (select count(*)::int from billed_items where kind = 'shift' and invoice_id = i.id) as hours
     from invoices i where number = 'INV-WORK'`,
  )
  expect(invoice).toMatchObject({
    status: 'draft',
    hours,
    taxed: true,
    customer_id: idOf('customer Two Rivers Developments'),
  })
  // This note depends on the hours alone, so it appears although a material is still waiting.
  await page.getByText('No unbilled hours yet').waitFor()
})

test('the invoice after one for hours is nobody’s yet, and has the taxes of the business', async () => {
  // Picking an exempt customer sets the first tax to 0, so that its return to 5 afterwards can be
  // seen.
  await backend.sql(`insert into customers (owner, name, tax_exempt) values ($1, 'Chapel', true)`, [firm])
  await backend.sql(
    `insert into expenses (client_id, vendor, category, amount, spent_on, billable) values ($1, 'Glazier', 'Materials', 40, current_date, true)`,
    [firm],
  )
  const page = await open('view-billtime')
  await row(page, 'Glazier').waitFor()
  // Sets the boxes without raising events, so the sums on the page don't follow. The invoice is
  // right nevertheless, because the ticks are read from the boxes when it is created.
  await page.$$eval('#bt-work [data-id]', (rows) => {
    for (const row of rows) row.querySelector('input')!.checked = row.textContent!.includes('Glazier')
  })
  await page.click('#bt-details-btn')
  await page.fill('#bt-number', 'INV-CHAPEL')
  await page.fill('#bt-customer', 'Chapel')
  // Choosing from the list, unlike typing alone, tells the page which customer it is and so sets
  // the taxes.
  await page.getByRole('option', { name: 'Chapel', exact: true }).click()
  // A tax chosen by hand. It differs from what the page had set, so the page would leave it alone
  // until the taxes are started afresh.
  await page.selectOption('#bt-tax2', '6')
  await page.fill('#bt-rate', '150')
  const typed = () =>
    page.$$eval('#bt-customer, #bt-tax, #bt-tax2, #bt-rate', (fields) =>
      fields.map((field) => (field as HTMLInputElement).value),
    )
  // The values come in the order of the fields on the page, not in that of the selector: customer,
  // rate and then the two taxes.
  expect(await typed()).toEqual(['Chapel', '150', '0', '6'])
  await page.getByText('← Back to hours').click()
  await page.getByRole('button', { name: 'Create invoice from selected' }).click()
  await page.getByText('Invoice INV-CHAPEL created').waitFor()
  // Even the 6 that was chosen by hand is gone: it was meant for that invoice only.
  expect(await typed()).toEqual(['', '', '5', '0'])
  // A leftover id would link the next invoice to Chapel, whatever name was typed.
  expect(await page.locator('#bt-customer').getAttribute('data-cust-id')).toBe('')
})

test('an invoice for hours and materials tells whom else it is for, and bills what stands on it', async () => {
  // Two hours of work on a project that knows its customer by name only, without a link.
  await backend.sql(
    `with deck as (insert into private.jobs (employer, name, customer_name) values ($1, 'Deck', 'Bo Lund') returning id)
     insert into time_entries (employer, worker, job_id, clock_in, clock_out)
     select $1, $2, id, now() - interval '3 hours', now() - interval '1 hour' from deck`,
    [firm, idOf('crew')],
  )
  // The project doesn't know that he is on file by now.
  await backend.sql(`insert into customers (owner, name) select $1, unnest(array['Ann Weir', 'Bo Lund'])`, [firm])
  // These purchases carry names without links. Ann Weir and Bo Lund are on file by now, Kim Roy is
  // not, so both cases occur in one invoice.
  await backend.sql(
    `insert into expenses (client_id, vendor, customer_name, category, amount, spent_on, billable)
     select $1, vendor, customer, 'Materials', 40, current_date, true from (values ('Slater', 'Kim Roy'), ('Tiler', 'Ann Weir'), ('Joiner', 'Bo Lund')) bought (vendor, customer)`,
    [firm],
  )
  const page = await open('view-billtime')
  await row(page, 'Tiler').waitFor()
  // Clears the ticks of whatever earlier tests have left in the lists, so that just the four rows
  // below are billed.
  await page.$$eval('#bt-work [data-id]', (rows) => {
    for (const row of rows) row.querySelector('input')!.checked = false
  })
  // The project's name stands in the heading of its group, so the row of the person is the one
  // right after it.
  const deck = page.locator('#bt-list tr:has-text("Deck") + tr')
  const bought = ['Slater', 'Tiler', 'Joiner'].map((vendor) => row(page, vendor))
  for (const one of [deck, ...bought]) await one.getByRole('checkbox').check()
  await page.click('#bt-details-btn')
  await page.fill('#bt-number', 'INV-MIXED')
  await page.getByText('← Back to hours').click()
  const create = page.getByRole('button', { name: 'Create invoice from selected' })
  await create.click()
  // No customer has been entered, so all are named. Bo Lund appears once, though both the project
  // and a purchase are his.
  await page.getByText('It is for several customers: Ann Weir, Bo Lund, Kim Roy.').waitFor()
  await press(page, 'Cancel')

  await page.click('#bt-details-btn')
  // With Kim Roy as the customer, her own purchase is no longer somebody else's, and only the
  // other two names remain.
  await page.fill('#bt-customer', 'Kim Roy')
  await page.getByText('← Back to hours').click()
  // She is put on file meanwhile.
  const answer = await holdNext(page, '**/rest/v1/customers*')
  await create.click()
  // Unticked while the page waits for the held answer. The question that follows still names Ann
  // Weir, as it goes by what was ticked at the click; agreeing to it creates nothing, because the
  // ticks differ by now.
  await row(page, 'Tiler').getByRole('checkbox').uncheck()
  await answer()
  await page.getByText('Some of it is for other customers: Ann Weir, Bo Lund.').waitFor()
  await press(page, 'Create invoice')
  await page.getByText('so no invoice was created').waitFor()
  await create.click()
  await page.getByText('Some of it is for other customers: Bo Lund.').waitFor()
  await press(page, 'Create invoice')
  // The two hours on the deck are one time entry. The two materials are those from Slater and
  // Joiner.
  await page.getByText('Invoice INV-MIXED created — 1 time entry + 2 materials billed ✓').waitFor()
  // What was unticked has not been billed and is offered again.
  await row(page, 'Tiler').waitFor()
  await backend.sql(`delete from expenses where vendor = 'Tiler'`)
})

test('a payment is corrected and taken back, and a sale on the spot gets its receipt', async () => {
  // The payments are dated one per day from January 2, 2019, so the only one of Elm Court is the
  // oldest of the 400.
  await backend.sql(
    `insert into invoices (owner, number, customer_name, status, issued_on, paid_on, amount, amount_paid)
     select $1, 'OLD-' || n, case n when 1 then 'Elm Court' else 'Fir' end, 'paid', date '2019-01-01' + n, date '2019-01-01' + n, 10, 10
     from generate_series(1, 400) n`,
    [firm],
  )
  const page = await open('view-payments')
  // Waiting for a row first makes the next check mean something: an empty list that is still
  // loading would pass it as well.
  await row(page, 'INV-000465').waitFor()
  expect(await row(page, 'Elm Court').count()).toBe(0)
  await page.getByPlaceholder('Search payments').fill('elm court')
  // The text OLD-1 would also fit OLD-10 or OLD-100, but the search has left only the one of Elm
  // Court.
  await row(page, 'OLD-1').getByRole('button', { name: 'Edit' }).click()
  await page.getByLabel('Amount received').fill('4')
  await press(page, 'Save')
  await row(page, 'OLD-1').getByText('$4.00').waitFor()
  await page.getByPlaceholder('Search payments').fill('')
  const total = async () => money(await page.locator('#pay-total').innerText())
  await row(page, 'INV-000465').getByRole('button', { name: 'Edit' }).click()
  const before = await total()
  // The refusal leaves the dialog open, so the next amount goes into the same form.
  await page.getByLabel('Amount received').fill('99999')
  await press(page, 'Save')
  await page.getByText("Amount received can't exceed the invoice total").waitFor()
  // An amount of 0 takes the payment back, and the reason ends up in the record that is checked
  // below.
  await page.getByLabel('Amount received').fill('0')
  await page.getByLabel('Reason').fill('cheque bounced')
  await press(page, 'Save')
  await row(page, 'INV-000465').waitFor({ state: 'detached' })
  // Polled, as the total may follow a moment after the row has gone. It must fall by the whole
  // payment of 1,234.80.
  await expect.poll(total).toBeCloseTo(before - 1234.8, 2)
  // The comparison is with the complete list, so a reversal that was recorded twice would fail,
  // too.
  const trail = () => backend.sql(`select target_label from admin_audit where action = 'payment_reversed'`)
  await expect
    .poll(trail)
    .toEqual([{ target_label: 'Payment on INV-000465 reversed — was $1,234.80 — cheque bounced' }])

  // The old payments are still there, so the file has to agree with the total even where the list
  // doesn't show all rows at first.
  expect(await exported(page, 'Amount paid')).toBeCloseTo(await total(), 2)
  await page.evaluate(() => window.__showView!('view-receipts'))
  // The total is filled in after the view appears; a digit in it tells that the figures have come.
  await expect.poll(() => page.locator('#sr-total').innerText()).toMatch(/\d/)
  // The receipt of the bounced cheque is among them.
  expect(money(await page.locator('#sr-total').innerText())).toBeCloseTo(await exported(page, 'Amount'), 2)
  await page.getByText('+ New receipt').click()
  const form = page.locator('#sr-form')
  await form.getByLabel('Customer').fill('Gus at the counter')
  await form.getByLabel('Amount ($)').fill('105')
  // The amount is taken as including the tax: 105 / 1.05 = 100, which leaves 5 of GST.
  await form.getByLabel('Tax treatment').selectOption('GST only')
  await expectAccessible(page, '#view-receipts')
  // What the catalogue offers for it stands above the button.
  await form.getByLabel('Note').fill('Tap of our own')
  await page.getByText('Add “Tap of our own” to catalog').waitFor()
  await form.getByRole('button', { name: 'Add receipt' }).click()
  await page.getByText('Receipt added ✓').waitFor()
  await page.locator('.view.active .cat-back').click()
  const receipt = row(page, 'Gus at the counter')
  expect(await receipt.innerText()).toMatch(/Cash\s+\$105.00\s+incl. GST \$5.00/)
  await receipt.getByRole('button', { name: 'Actions' }).click()
  await press(page, 'Delete')
  await press(page, 'Delete')
  await receipt.waitFor({ state: 'detached' })

  // For an exempt customer the same 105 has no tax in it. The test doesn't touch the tax
  // treatment: entering the name has to be enough.
  await backend.sql(`insert into customers (owner, name, tax_exempt) values ($1, 'Parish', true)`, [firm])
  await page.getByText('+ New receipt').click()
  await form.getByLabel('Customer').fill('Parish')
  await form.getByLabel('Amount ($)').fill('105')
  await form.getByRole('button', { name: 'Add receipt' }).click()
  await page.getByText('Receipt added ✓').waitFor()
  expect(
    await backend.sql(
      `select sub_total::float, gst_amount::float, tax_mode from sales_receipts where customer_name = 'Parish'`,
    ),
  ).toEqual([{ sub_total: 105, gst_amount: 0, tax_mode: 'exempt' }])

  // The page stays open overnight.
  await page.locator('.view.active .cat-back').click()
  // The clock moves on by a day without reloading, so a date that was worked out when the page
  // opened would now be yesterday's.
  const tomorrow = new Date(Date.now() + 86_400_000)
  await page.clock.setFixedTime(tomorrow)
  await page.getByText('+ New receipt').click()
  expect(await form.getByLabel('Date').inputValue()).toBe(tomorrow.toLocaleDateString('en-CA'))
  // 400 paid invoices would weigh on the lists and totals of later tests.
  await backend.sql(`delete from invoices where number like 'OLD-%'`)
})

// Both halves hold back the answer to a save and open the form again in the meantime. What happens
// to the form when the answer comes depends on whether its fields were changed since.
test('a form that still says what was saved is emptied, and a sale that was begun meanwhile stays', async () => {
  const page = await open('view-recurring')
  const beginAgain = async (label: string) => {
    await page.locator('.view.active .cat-back').click()
    await page.getByText(label).click()
  }
  await page.getByText('+ New recurring').click()
  await page.fill('#rec-subject', 'Slow pump')
  await page.fill('#rec-amount', '100')
  await page.fill('#rec-next', '2030-06-01')
  // Has to be set up before the click, so that the request of this save is the one held.
  const saveTemplate = await holdNext(page, '**/rest/v1/recurring_invoices*')
  await page.click('#rec-submit')
  await beginAgain('+ New recurring')
  await saveTemplate()
  await page.getByText('Recurring invoice saved ✓').waitFor()
  // Nothing was typed since the click, so the form still said what has been saved; left like that,
  // it could be saved a second time.
  expect(await page.inputValue('#rec-subject')).toBe('')

  await page.evaluate(() => window.__showView!('view-receipts'))
  await page.getByText('+ New receipt').click()
  await page.fill('#sr-customer', 'Slow Gus')
  await page.fill('#sr-amount', '10')
  const saveReceipt = await holdNext(page, '**/rest/v1/sales_receipts*')
  await page.click('#sr-submit')
  await beginAgain('+ New receipt')
  // Unlike above, the fields now hold another sale. The answer to the first must neither empty
  // them nor mix the two.
  await page.fill('#sr-customer', 'Next')
  await page.fill('#sr-amount', '20')
  await saveReceipt()
  // The list is behind the open form, so the row can only be waited for as attached, not as
  // visible.
  await row(page, 'Slow Gus').waitFor({ state: 'attached' })
  await page.click('#sr-submit')
  await page.getByText('Receipt added ✓').waitFor()
  // Both sales are there with their own amounts: neither was lost or took the place of the other.
  expect(
    await backend.sql(
      `select customer_name, amount::float from sales_receipts where customer_name in ('Slow Gus', 'Next') order by amount`,
    ),
  ).toEqual([
    { customer_name: 'Slow Gus', amount: 10 },
    { customer_name: 'Next', amount: 20 },
  ])
})

test('a customer’s profile tells everything, bills a visit once and takes in what nobody had linked', async () => {
  const job = idOf('job Kensington Row townhouses')
  await backend.sql(
    `update private.jobs set name = '50% deposit', contract_value = 120, work_done_at = now(), customer_name = 'Dana Whitford',
    customer_id = $2, began_as_visit = true where id = $1`,
    [job, known.customer.id],
  )
  // Together with the next statement this makes the visit unbilled again, whatever the seed data
  // had billed for it.
  await backend.sql('delete from billed_items where record = $1', [job])
  await backend.sql('update invoices set job_id = null where job_id = $1', [job])
  // As a pattern the job's name would find this one.
  await backend.sql(`insert into items (owner, name, rate) values ($1, '50 USD deposit', 999)`, [firm])
  // The distance should come back as a line of its own on the invoice for the visit.
  await backend.sql(
    `insert into mileage_logs (employer, worker, job_id, log_date, km) values ($1, $2, $3, current_date, 18.4)`,
    [firm, idOf('crew'), job],
  )
  // Without its link and under a shortened name, the invoice is one that the profile can merely
  // suggest as belonging to this customer.
  await backend.sql(`update invoices set customer_id = null, customer_name = 'D. Whitford' where number = 'INV-000429'`)

  // It has no name, only the link, so the profile has to find it by customer_id.
  await backend.sql(`insert into estimates (owner, number, customer_id) values ($1, 'EST-GONE', $2)`, [
    firm,
    known.customer.id,
  ])

  const page = await open('view-customers', { expectedErrors: /status of 400.*bill_job/ })
  await page.locator('#cu-list-searchbar input').fill('whitford')
  await row(page, 'Dana Whitford').getByRole('button', { name: 'View' }).click()
  const profile = page.locator('#cust-detail-panel')
  await profile.getByRole('tab', { name: 'Visits' }).click()
  await expectAccessible(page, '#cust-detail-panel')
  await profile.getByRole('button', { name: '→ Invoice' }).click()
  await profile.getByText('invoiced', { exact: true }).waitFor()
  // From a page that doesn't know of it yet.
  const again = page.evaluate(
    ([id, employer]) => window.WF.invoiceVisitJob!({ id, employer } as any).catch(({ message }) => message),
    [job, firm] as const,
  )
  // The second attempt gets as far as the question and is refused only after a yes. Its promise is
  // therefore awaited after the answer; awaiting it earlier would wait forever.
  await page.getByText(/Other invoices for this job: INV-\d+ \(/).waitFor()
  await press(page, 'Create invoice')
  expect(await again).toMatch(/^this visit is on invoice INV-\d+ already/)
  const bills = await backend.sql(
    'select number, status, gst_amount::float as gst, amount::float, line_items from invoices where job_id = $1 and status = $2 order by created_at desc limit 1',
    [job, 'draft'],
  )
  // The first line is the visit itself, the second the journey to it.
  const travel = bills[0]!.line_items[1]
  expect(travel.desc).toBe('Travel — 18.4 km')
  // The visit's 120 carries 5% tax, which is 6, and makes 126. Travel is added as it is, without
  // tax.
  expect(bills[0]).toMatchObject({ gst: 6, amount: expect.closeTo(126 + travel.amount, 2) })

  await profile.getByRole('tab', { name: 'Invoices' }).click()
  await profile.getByText('Link 1 unmatched legacy invoice(s) to Dana Whitford').click()
  // The suggestion has to be ticked by hand: a similar name alone links nothing.
  await profile.getByLabel('Invoice INV-000429').check()
  await profile.getByRole('button', { name: 'Link selected' }).click()
  await press(page, 'Continue')
  await profile.locator('.owing', { hasText: 'INV-000429' }).waitFor()

  await profile.getByRole('tab', { name: 'Estimates' }).click()
  const estimate = profile.locator('tr', { hasText: 'EST-GONE' })
  await estimate.getByRole('button', { name: 'Actions' }).click()
  await press(page, 'Delete')
  await press(page, 'Delete')
  await estimate.waitFor({ state: 'detached' })

  // Goes away and comes back, so that editing is tried from a profile that has been opened anew.
  await page.evaluate(() => window.__showView!('view-invoices'))
  await page.evaluate(() => window.__showView!('view-customers'))
  await row(page, 'Dana Whitford').getByRole('button', { name: 'View' }).click()
  await profile.getByRole('button', { name: 'Edit', exact: true }).click()
  await expect.poll(() => page.locator('#cu-name').inputValue()).toBe('Dana Whitford')
})

test('a statement has what may be a deleted namesake’s only if the office says so', async () => {
  // Two customers share one name, each with an invoice of 40. The numbering gives JEAN-1 to one
  // and JEAN-2 to the other.
  await backend.sql(
    `with both_jeans as (insert into customers (owner, name) values ($1, 'Jean Gagnon'), ($1, 'Jean Gagnon') returning id)
     insert into invoices (owner, customer_id, customer_name, number, status, amount)
     select $1, id, 'Jean Gagnon', 'JEAN-' || row_number() over (), 'unpaid', 40 from both_jeans`,
    [firm],
  )
  // Linked to nobody and written in lower case, so that only a comparison of names can find it.
  await backend.sql(
    `insert into estimates (owner, customer_name, number, status) values ($1, 'jean gagnon', 'JEAN-0', 'sent')`,
    [firm],
  )
  // The invoice outlives its customer, and from then on nothing but the name tells whose it was.
  await backend.sql(`delete from customers where id = (select customer_id from invoices where number = 'JEAN-1')`)
  const page = await open('view-customers')
  await page.locator('#cu-list-searchbar input').fill('gagnon')
  await row(page, 'Jean Gagnon').getByRole('button', { name: 'View' }).click()
  // The profile counts both invoices, 40 each, before anybody has decided whose they are.
  await page.locator('#cust-detail-panel .cards').getByText('$80.00').first().waitFor()
  const print = async (answer: string) => {
    await page.getByRole('button', { name: 'Statement', exact: true }).click()
    // The two are the invoice JEAN-1 and the estimate JEAN-0. JEAN-2 is linked to this customer
    // and in no doubt.
    await page.getByRole('heading', { name: '2 document(s) may be for somebody else who had this name.' }).waitFor()
    // The statement opens in a window of its own, which has to be awaited from before the answer
    // is given.
    const [paper] = await Promise.all([page.waitForEvent('popup'), press(page, answer)])
    return paper.locator('body').innerText()
  }
  // Picks the sum and the document numbers out of the text, so a doubtful document that slipped in
  // would show up as an extra entry.
  expect((await print('Leave them out')).match(/JEAN-\d|Outstanding\s+\S+/g)).toEqual(['Outstanding\t$40.00', 'JEAN-2'])
  // The sum rises to 80 and not further, since an estimate is nothing owed. The s flag lets the
  // pattern run across line breaks.
  expect(await print('Put them on the statement')).toMatch(/Outstanding\s+\$80.00.*JEAN-1.*JEAN-0/s)
})
