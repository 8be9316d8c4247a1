/*
 * Walks through the pages that customers open by a link with a token, in a real browser against a
 * real backend. Typically a test opens a page, then changes the record behind it or cuts off a
 * request, and checks what the customer reads next. One backend serves the whole file, so what a
 * test writes stays for those after it; they use different records or put back what they changed.
 * The last tests open no page and weigh the scripts of the built ones.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { brotliCompressSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { tokenOf as linkTo } from '../backend/seed/settings'
import { firm, known } from '../backend/seed/world'
import { expectAccessible } from './accessibility'
import { idOf, startBackend, type TestBackend } from './backend'
import { openPage, PHONE } from './browser'

let backend: TestBackend

beforeAll(async () => {
  backend = await startBackend()
})
// If the backend failed to start there is nothing to close, and the first error stays the one
// reported.
afterAll(() => backend?.close())

/**
 * Builds the link from the name of the demo record, as the seed does, so no token has to be looked
 * up.
 */
const openInvoice = (number: string) => openPage(backend, `share.html?t=${linkTo(`invoice ${number}`)}`, PHONE)
const textOf = (page: Page) => page.locator('#content').innerText()

test('a customer opens an invoice on the phone, pays it by card, and finds it paid', async () => {
  const page = await openInvoice('467')
  const pay = page.locator('#pay')
  await pay.waitFor()
  await expectAccessible(page)
  // Nothing may stick out sideways on a screen 390 pixels wide.
  expect(await page.evaluate(() => document.documentElement.scrollWidth <= innerWidth)).toBe(true)

  // Thinking better of it changes nothing. A second press would close the page that the first one opens.
  let opened = 0
  // Counts how often the page asks for a checkout, to prove that a double press asks once.
  page.on('request', (request) => void (request.url().endsWith('create-checkout') && opened++))
  await pay.dblclick()
  await page.getByText('Cancel and go back').click()
  expect(opened).toBe(1)
  await pay.waitFor()
  await pay.click()
  await page.getByText('is declined').click()
  await page.getByRole('button', { name: 'Pay' }).click()
  await page.getByText('This card was declined').waitFor()

  // The declined card leaves the checkout open, so the customer can pick another one without going
  // back to the invoice.
  await page.getByText('is accepted').click()
  await page.getByRole('button', { name: 'Pay' }).click()
  await page.getByText('✓ Payment received — thank you!').waitFor()
  expect(await page.locator('.pill').innerText()).toBe('PAID')
  expect(await pay.count()).toBe(0)
  await page.reload()
  await page.getByText('✓ Payment received — thank you!').waitFor()
  // The joins give a row for each pair of payment and receipt. Exactly one row therefore also
  // proves that neither was booked twice, despite the cancelled and the declined attempt.
  expect(
    await backend.sql(
      `select i.status, i.payment_method, p.amount = i.amount as whole, r.number = 'RCPT-' || i.number as receipt
       from invoices i join invoice_payments p on p.invoice_id = i.id join sales_receipts r on r.source_invoice_id = i.id where i.id = $1`,
      [idOf('invoice 467')],
    ),
  ).toEqual([{ status: 'paid', payment_method: 'Credit card', whole: true, receipt: true }])
})

test('a payment that takes a while to arrive is shown once it is there', async () => {
  // Opens the address to which a checkout returns, though no payment was recorded yet. The page
  // has to say that it waits, neither thanking nor asking for the money again.
  const page = await openPage(backend, `share.html?t=${linkTo('invoice 469')}&paid=1&session_id=late`, PHONE)
  await page.getByText('Your payment is being confirmed.').waitFor()
  // Replaces the page's timers, so that minutes between two looks can pass in an instant.
  await page.clock.install()
  let looks = 0
  page.on('request', (request) => void (request.url().endsWith('shared_doc_public') && looks++))
  // The page plans its next look when it has read the answer to the last one, which is at no certain time.
  const letTimePass = (until: () => boolean | Promise<boolean>) =>
    expect.poll(() => page.clock.runFor('05:00').then(until)).toBe(true)
  // Long after the first looks it still looks again.
  await letTimePass(() => looks > 8)
  // Stands for the payment's late arrival. Only the amount paid is set here, yet the page must end
  // up showing the invoice as paid.
  await backend.sql('update invoices set amount_paid = amount where id = $1', [idOf('invoice 469')])
  await letTimePass(() => page.getByText('✓ Payment received — thank you!').isVisible())
  expect(await page.locator('.pill').innerText()).toBe('PAID')
})

test('an invoice that was corrected or paid meanwhile is shown as it is now instead of being paid', async () => {
  const page = await openInvoice('468')
  await page.locator('#pay').waitFor()
  // Adds to what has been paid already, so exactly $19.99 is left whatever the seed holds: with
  // 100 paid, the amount becomes 119.99. The payment link is there to show that the page doesn't
  // lead to it with an outdated amount.
  const corrected = `update invoices set amount = amount_paid + 19.99, pay_url = 'https://pay.test/' where id = $1`
  await backend.sql(corrected, [idOf('invoice 468')])
  await page.locator('#pay').click()
  await page.getByText('This invoice was changed while you were reading it.').waitFor()
  await page.getByRole('button', { name: 'Pay $19.99 now' }).waitFor()
  // The second change settles the invoice while the page still offers $19.99. The press must then
  // lead to the paid state and to no payment page.
  await backend.sql(
    `update invoices set amount_paid = amount, status = 'paid', pay_url = 'https://pay.test/' where id = $1`,
    [idOf('invoice 468')],
  )
  await page.locator('#pay').click()
  await page.locator('.pill.paid').waitFor()
})

test('without the card provider the business’s own payment page serves, when it is one', async () => {
  const page = await openInvoice('466')
  // The route below reads this variable at each request, so the test changes the provider's answer
  // by assigning to it.
  let answer: object = { error: 'no cards' }
  await page.route('**/functions/v1/create-checkout', (route) => route.fulfill({ json: answer }))
  // Answers in place of a real site, so the test needs no network for the business's page.
  await page.route('https://pay.test/**', (route) => route.fulfill({ body: 'Pay here' }))
  const keepLink = (url: string) =>
    backend.sql('update invoices set pay_url = $2 where id = $1', [idOf('invoice 466'), url])
  // A link that isn't a web address doesn't count as a payment page. The customer reads the
  // message instead, and the button stays usable.
  await keepLink(`javascript:document.title='caught'`)
  await page.reload()
  await page.locator('#pay').click()
  await page.getByText("Online payment isn't set up yet (no cards). Please contact the sender.").waitFor()
  expect(await page.locator('#pay').isEnabled()).toBe(true)
  // The link changes while the page is open, without a reload. The event that follows has to make
  // the page drop its old message.
  await keepLink('https://pay.test/bow')
  // As when the browser's own button leads back to the page as it was left.
  await page.evaluate(() => dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })))
  await page.waitForFunction(() => !document.getElementById('pay-msg')?.textContent)
  // Nobody pays there what is being paid by card.
  answer = { error: 'a payment is on its way', underway: true }
  // A usable link is stored by now, but with a payment under way the page must stay and say so, or
  // the customer could pay twice.
  await page.locator('#pay').click()
  await page.getByText('(a payment is on its way)').waitFor()
  answer = { error: 'no cards' }
  await page.locator('#pay').click()
  // The same press with the plain refusal goes to the stored link, which shows that only
  // `underway` had held it back.
  await page.waitForURL('https://pay.test/bow')
})

test('a link that opens nothing says so, and one that could not be read can be tried again', async () => {
  // Beside missing and wrong tokens there are two subtler cases: the token of an estimate is
  // genuine but opens nothing on the invoice page, and a genuine form link comes with an unknown
  // request.
  for (const [path, text] of [
    ['share.html?t=', 'This link is invalid.'],
    ['share.html?t=wrong', 'Sorry, this document could not be found. The link may have expired.'],
    [`share.html?t=${linkTo('estimate 201')}`, 'Sorry, this document could not be found. The link may have expired.'],
    ['quote.html?t=wrong', 'Sorry, this quote form could not be found. Please check the link.'],
    ['request.html?t=wrong', 'Sorry, this request form could not be found. Please check the link.'],
    [`request.html?t=${linkTo('intake')}&s=wrong`, "We couldn't find that request. Please check your link."],
  ]) {
    // No expected errors are given, so a link that opens nothing mustn't leave an error in the
    // browser's console either.
    const page = await openPage(backend, path!)
    await page.locator('.notice').waitFor()
    expect(await textOf(page)).toBe(text)
  }
  const page = await openPage(backend, 'share.html', { expectedErrors: /ERR_FAILED|Failed to load/ })
  // 0 stands for a request that never gets through, 502 for a server that answers with a failure.
  // Both must read as a passing trouble and not as a wrong link.
  for (const status of [0, 502]) {
    await page.route('**/rest/v1/**', (route) => (status ? route.fulfill({ status }) : route.abort()))
    await page.goto(`${backend.url}/app/share.html?t=${linkTo('invoice 467')}`)
    await page.getByText('There may also be no connection right now.').waitFor()
    // Taken away in each round, also after the last: the button below has to reach the backend.
    await page.unroute('**/rest/v1/**')
  }
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('INVOICE').waitFor()
})

test('somebody asks for a quote, and nothing typed is lost when it can’t be sent', async () => {
  const page = await openPage(backend, `quote.html?t=${linkTo('intake')}&hm=hm-1`, {
    ...PHONE,
    expectedErrors: /status of 400|ERR_FAILED/,
  })
  // A name of nothing but spaces must count as missing, which the first press below relies on.
  await page.getByLabel('Your name').fill('  ')
  await expectAccessible(page)
  await page.getByLabel('Email').fill('ann@home.test')
  await page.getByLabel('What do you need?').fill('Leaking water heater')
  await page.getByLabel('Preferred time').selectOption('Evening')
  const send = page.getByRole('button', { name: 'Send request' })
  await send.click()
  await page.getByText('Please fill in your name, email, and what you need.').waitFor()
  await page.getByLabel('Your name').fill('Ann')
  // Loses one request only; the next press gets through to the backend.
  await page.route('**/rpc/submit_quote_request', (route) => route.abort(), { times: 1 })
  await send.click()
  await page.getByText("Couldn't send. Please try again.").waitFor()
  // Renames the token while the form is open, so the link in the customer's hands fits no business
  // any more.
  await backend.sql(`update client_settings set intake_token = 'moved' where intake_token = $1`, [linkTo('intake')])
  await send.click()
  await page.getByText('This request form is no longer open.').waitFor()
  // Puts the token back. The press after it sends the same form again, and other tests in this
  // file need the token too.
  await backend.sql(`update client_settings set intake_token = $1 where intake_token = 'moved'`, [linkTo('intake')])
  await send.click()
  await page.getByRole('heading', { name: 'Request sent!' }).waitFor()
  expect(await textOf(page)).toContain(
    'Thanks, Ann. Bow & Elbow Plumbing and Heating has your request and will be in touch — or call (403) 555-0100.',
  )
  // Only the name was typed again after the first press, so this row proves that the other fields
  // outlived three failures. The preferred time arrives as part of the message. A single row also
  // shows that no failed attempt left a request behind.
  expect(await backend.sql(`select service, message from quote_requests where email = 'ann@home.test'`)).toEqual([
    { service: 'Leaking water heater', message: '📅 Preferred: Evening' },
  ])
})

test('somebody reports a leak with a photo from the phone and follows it', async () => {
  const page = await openPage(backend, `request.html?t=${linkTo('intake')}`, { ...PHONE, expectedErrors: /ERR_FAILED/ })
  await page.getByLabel('Your name').fill('Bea')
  await page.getByLabel('Email').fill('bea@home.test')
  await page.getByText('Urgent').click()
  await page.getByLabel('What needs attention?').fill('The boiler leaks')
  const photo = page.getByLabel('Photo of the issue')
  await photo.setInputFiles('public/static/logo-192.png')
  await page.getByAltText('The photo that goes along').waitFor()
  // A file that is no picture is refused with a message. The photo chosen before has to survive
  // that, as the stored row shows at the end.
  await photo.setInputFiles({ name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('no picture') })
  await page.getByText("That file can't be used as a photo.").waitFor()
  await expectAccessible(page)
  // The first attempt is lost on the way; the second press must send the same text and photo.
  await page.route('**/rpc/submit_service_request', (route) => route.abort(), { times: 1 })
  const send = page.getByRole('button', { name: 'Submit request' })
  await send.click()
  await page.getByText("Couldn't send. Please try again.").waitFor()
  await send.click()
  await page.getByRole('link', { name: 'Track this request' }).click()
  await page.getByText('Service request status').waitFor()
  expect(await textOf(page)).toMatch(/The boiler leaks\s+Received/)
  // The first 15 characters are just the type of the picture. A PNG was chosen, but a JPEG is
  // stored, and "Urgent" arrives as the priority `critical`. What the customer reads as "Received"
  // is `triage` in the table.
  const [row] = await backend.sql(
    `select status, priority, left(photo_before, 15) as photo from worker_tasks where client_email = 'bea@home.test'`,
  )
  expect(row).toEqual({ status: 'triage', priority: 'critical', photo: 'data:image/jpeg' })
})

test('a customer finds their papers, projects and visits on one page, and opens each from there', async () => {
  const open = (customer: string) => openPage(backend, `account.html?t=${linkTo(`account ${customer}`)}`, PHONE)
  const lodge = await open("Riverbend Seniors' Lodge")
  await lodge.getByText('Boiler room round').first().click()
  await lodge.getByText('Topped up glycol, 1.5 bar.').waitFor()
  await expectAccessible(lodge)
  expect(await lodge.evaluate(() => document.documentElement.scrollWidth <= innerWidth)).toBe(true)
  const toEstimate = lodge.getByRole('link', { name: 'Review & approve' }).first()
  // Compares edges on the screen: if the link starts above the lower edge of the amount in its
  // row, the two may overlap. It has to begin below.
  const covered = await toEstimate.evaluate((link) => {
    const amount = link.closest('tr')!.querySelector('.num')!.getBoundingClientRect()
    return link.getBoundingClientRect().top < amount.bottom
  })
  expect(covered, 'the amount of an estimate').toBe(false)
  // The wait for the new window starts before the click; started afterwards, it could miss a
  // window that opens at once.
  const [invoice] = await Promise.all([lodge.waitForEvent('popup'), lodge.getByText('INV-000435').click()])
  await invoice.getByText('#INV-000435').waitFor()

  const builder = await open('Stonegate Custom Homes')
  await builder.getByText('See progress →').click()
  await builder.getByText('Current stage: Rough-In').waitFor()
})

test('whoever signs a change order that the office has withdrawn since reads that it is gone', async () => {
  // Makes a change order of its own with a readable token, so the test can spoil it without
  // touching the seeded ones.
  const order = `insert into private.change_orders (employer, job_id, title, amount, status, share_token)
    select employer, id, 'Skylight', 900, 'pending_client', 'skylight' from private.jobs where id = $1`
  await backend.sql(order, [known.project.id])
  const page = await openPage(backend, 'co.html?t=skylight', PHONE)
  await page.getByLabel('Type your full name').fill('Ann')
  // Withdrawn through the owner's client, as the office would do it, while the customer already
  // has the page open.
  await backend.client('owner').from('change_orders').update({ status: 'rejected' }).eq('title', 'Skylight')
  await page.getByRole('button', { name: 'Approve & sign' }).click()
  // The first button only opens a dialog that asks again. `exact` is needed because "Approve"
  // alone would match "Approve & sign" as well.
  await page.getByRole('button', { name: 'Approve', exact: true }).click()
  await page.getByText('Sorry, this change order could not be found.').waitFor()
  // The dialog must be gone too, or it would stand in front of the message.
  await page.locator('dialog[open]').waitFor({ state: 'detached' })
})

test('nobody is thanked for signing a price that the office approved by itself', async () => {
  const order = `insert into private.change_orders (employer, job_id, title, amount, status, share_token)
    select employer, id, 'Porch', 430, 'pending_client', 'porch' from private.jobs where id = $1`
  await backend.sql(order, [known.project.id])
  const page = await openPage(backend, 'co.html?t=porch', PHONE)
  await page.getByLabel('Type your full name').fill('Ann')
  // The office changes the price from 430 to 650 and approves it at once. The status the customer
  // wanted is thus already there, but for a sum that they never saw.
  const approved = { amount: 650, status: 'approved' }
  await backend.client('owner').from('change_orders').update(approved).eq('title', 'Porch').throwOnError()
  await page.getByRole('button', { name: 'Approve & sign' }).click()
  await page.getByRole('button', { name: 'Approve', exact: true }).click()
  await page.getByText('This change order was changed while you were reading it. Please contact us.').waitFor()
  // An approved status alone mustn't bring up the thanks, since this customer's signature had no
  // part in it.
  expect(await textOf(page)).not.toContain('Thank you')
})

test('whoever answers an estimate that the office has deleted since reads that it is gone', async () => {
  const estimate = `insert into estimates (owner, number, amount, status, share_token) values ($1, 'EST-GONE', 900, 'sent', 'gone')`
  await backend.sql(estimate, [firm])
  const page = await openPage(backend, 'estimate.html?t=gone', PHONE)
  // The page has to show the estimate before it is deleted, otherwise the test would only repeat
  // the case of a link that opens nothing.
  await page.getByRole('button', { name: 'Decline' }).waitFor()
  await backend.client('owner').from('estimates').delete().eq('number', 'EST-GONE')
  await page.getByRole('button', { name: 'Decline' }).click()
  // Looked up inside the dialog, as the page behind it has a button with the same name.
  await page.getByRole('dialog').getByRole('button', { name: 'Decline' }).click()
  await page.getByText('Sorry, this estimate could not be found.').waitFor()
})

// The limits count 1,000 bytes to the KB, so `share` has to stay below 10,000. They apply to the
// built pages in `dist/app`, which must exist before this runs.
test.each([
  ['share', 10],
  ['quote', 15],
  ['request', 16],
  ['estimate', 16],
  ['co', 15],
  ['progress', 15],
  ['account', 16],
])('a customer waits for no more script on the page %s than %i KB', async (name, most) => {
  const markup = await readFile(`dist/app/${name}.html`, 'utf8')
  // Catches scripts in `src` as well as those announced in an `href`, such as preloads. What a
  // script fetches later without being named in the markup isn't counted.
  const files = [...markup.matchAll(/(?:src|href)="\/app\/(assets\/[^"]+\.js)"/g)].map(([, path]) => path!)
  // Without a match the sum would be 0 and pass under any limit, for instance after a change of
  // the asset paths.
  expect(files.length).toBeGreaterThan(0)
  const scripts = await Promise.all(files.map((path) => readFile(join('dist/app', path))))
  // Each file is compressed by itself before the sizes are added up.
  expect(scripts.reduce((sum, script) => sum + brotliCompressSync(script).length, 0)).toBeLessThan(most * 1000)
})
