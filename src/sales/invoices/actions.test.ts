/*
 * Drives the invoice list in a real browser against a backend of its own, and checks each row
 * action twice: by what the page shows and by what the database then holds. One backend serves the
 * whole file, so invoices of earlier tests stay in the list, and the tests tell theirs apart by
 * number or id. A test adds its invoice, opens the page and works it through the sheet of the row
 * and the dialogs. Changes by other people are imitated by SQL that runs while a dialog or an
 * invoice is open. Lost or failing answers are imitated by routes that intercept the page's
 * requests.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { otherFirm } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { dropAnswer, loseNextAnswer } from '../../../tests/browser'
import { addInvoice, openInvoices } from '../../../tests/fixtures/invoices'

let backend: TestBackend
/**
 * Each test assigns its own page here, and the helpers below read it when they are called. A test
 * therefore has to open the invoices before it uses them.
 */
let page: Page

beforeAll(async () => {
  backend = await startBackend()
  // The reminder test counts the firm's overdue invoices, so none from the seed may remain.
  await backend.sql('delete from invoices where owner = $1', [otherFirm])
})
// If the backend failed to start, there is nothing to close, and a second error here would only
// hide the first.
afterAll(() => backend?.close())

/**
 * Numeric columns arrive as strings, as the '5' and '0' of the copy test show, so the paid amount
 * and the count are cast to compare as numbers. A deleted invoice gives undefined, which the last
 * test relies on.
 */
const stateOf = async (id: string) => {
  const [row] = await backend.sql(
    `select *, amount_paid::float as paid, (select count(*)::int from sales_receipts where source_invoice_id = i.id) as receipts
     from invoices i where id = $1`,
    [id],
  )
  return row
}
/**
 * Oldest first, so index 0 is the first message that went to this recipient. The recipient must be
 * written exactly as it was typed in the page.
 */
const outbox = async (recipient: string) =>
  (await backend.sql('select kind, subject, body from local.outbox where recipient = $1 order by id', [recipient])) as {
    kind: string
    subject: string
    body: string
  }[]

/**
 * The row is found by text that it contains, so no number may be part of another one in the list.
 * The row must hold a single button, or the click fails as ambiguous.
 */
async function act(number: string, action: string): Promise<void> {
  await page.locator('#invoices-body tr', { hasText: number }).getByRole('button').click()
  await page.locator('.sheet').getByRole('button', { name: action }).click()
}
/**
 * Dialogs can lie over one another, and the last visible one is taken for the topmost.
 */
const press = (name: string) => page.locator('.dlg:visible').last().getByRole('button', { name }).click()
/** Reads a notice and puts it away, because it lies over what comes next. */
const toast = (text: string | RegExp) => page.locator('.toast', { hasText: text }).click()

test('a payment adds to what came in while its dialog was open, and the history corrects it', async () => {
  const id = await addInvoice(backend, { number: 'PART-1' })
  page = await openInvoices(backend)
  await act('PART-1', 'Record payment')
  await page.getByText('Balance due $100.00').waitFor()
  // The dialog goes on showing $100.00 as due. The 70 typed later must add to these 30 and give
  // 100, not replace them.
  await backend.sql(`select wf.record_payment($1, 30, 'Credit card')`, [id])
  // Its connection fee went back whole.
  await backend.sql('update invoice_payments set connection_fee = 0 where invoice_id = $1', [id])
  // Both entries are refused with the dialog left open, so the same field can be filled again.
  // 1.190 could mean 1190.00 or 1.19, and the message asks which instead of choosing.
  for (const [typed, told] of [
    ['0', 'Enter an amount greater than 0.'],
    ['1.190', 'Enter 1190.00 or 1.19 in place of 1.190.'],
  ] as const) {
    await page.fill('#dlg-amount', typed)
    await press('Save payment')
    expect(await page.locator('dialog[open] .msg').innerText()).toBe(told)
  }
  await page.fill('#dlg-amount', '70')
  await press('Save payment')
  await page.locator('#invoices-body .pill.paid').waitFor()
  // 30 + 70 settles the 100. The method is that of the later payment, which the dialog offered by
  // itself, and there is one receipt although two payments came in.
  expect(await stateOf(id)).toMatchObject({ paid: 100, status: 'paid', payment_method: 'E-transfer', receipts: 1 })

  await act('PART-1', 'View')
  await page.locator('#inv-detail [data-do=receipt]').click()
  await page.locator('.sheet').getByRole('button', { name: 'Share link' }).click()
  const link = () => page.locator('#share-modal input[readonly]').first().inputValue()
  // The link may reach the field after the dialog has opened, so its value is polled.
  await expect.poll(link).toContain('?t=')
  const customer = await page.context().newPage()
  await customer.goto(await link())
  await customer.getByText('#RCPT-PART-1').waitFor()
  await customer.close()
  await page.keyboard.press('Escape')
  const payments = page.locator('#inv-detail li')
  await payments.first().waitFor()
  expect(await payments.allInnerTexts()).toEqual([
    expect.stringMatching(/Credit card\s+\$30\.00/),
    expect.stringContaining('$70.00'),
  ])
  // The payments are listed oldest first: the last is the 70, which becomes 60, and the first is
  // the 30, which is removed.
  await payments.last().getByTitle('Correct this payment').click()
  await page.fill('#dlg-amount', '60')
  await press('Save changes')
  await payments.filter({ hasText: '$60.00' }).waitFor()
  await payments.first().getByTitle('Remove this payment').click()
  await press('Delete')
  await payments.filter({ hasText: '$30.00' }).waitFor({ state: 'detached' })
  // 30 + 60 − 30 leaves 60 of 100, so an invoice that was paid goes back to unpaid.
  expect(await stateOf(id)).toMatchObject({ paid: 60, status: 'unpaid' })
  // The customer pays the rest while the invoice is open here.
  await page.locator('#inv-detail [data-do=pay]').waitFor()
  await backend.sql(`select wf.record_payment($1, 40, 'Credit card')`, [id])
  // Nobody touches the page here: coming online again must be enough for it to read the invoice
  // anew. With 60 + 40 paid, the button for a payment has to go.
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await page.locator('#inv-detail [data-do=pay]').waitFor({ state: 'detached' })
  await page.click('text=← Back to invoices')
  await page.locator('#invoices-body tr', { hasText: 'PART-1' }).locator('.pill.paid').waitFor()
})

test('a payment counts once: sent again after a lost answer, or entered by two people at the same moment', async () => {
  const id = await addInvoice(backend, { number: 'ONCE-1' })
  page = await openInvoices(backend, { expectedErrors: /ERR_FAILED|status of 400/ })
  await loseNextAnswer(page, '**/rpc/record_invoice_payment')
  await act('ONCE-1', 'Record payment')
  await page.fill('#dlg-amount', '40')
  await press('Save payment')
  await page.getByText('Press Save payment again: it counts only once.').waitFor()
  await press('Save payment')
  await page.locator('dialog[open]').waitFor({ state: 'detached' })
  // Save was pressed twice for the same 40. A total of 80 would mean that the second try counted
  // as another payment.
  expect(await stateOf(id)).toMatchObject({ paid: 40 })

  // With signal again it is sent once more by itself.
  await page.route('**/rpc/record_invoice_payment', dropAnswer, { times: 1 })
  await act('ONCE-1', 'Record payment')
  await page.fill('#dlg-amount', '10')
  await press('Save payment')
  await page.locator('dialog[open]').waitFor({ state: 'detached' })
  // 40 + 10, after a single press: the route drops one answer and lets the next try through.
  expect(await stateOf(id)).toMatchObject({ paid: 50 })

  await act('ONCE-1', 'Record payment')
  await page.getByText('Balance due $50.00').waitFor()
  // The dialog was opened with $50.00 due, and this cheque settles exactly that. Saving the
  // dialog's 50 as well would bring the invoice to 150.
  await backend.sql(`select wf.record_payment($1, 50, 'Cheque')`, [id])
  await press('Save payment')
  await page.getByText('Another payment was recorded for this invoice meanwhile, and $0.00 is left to pay.').waitFor()
  // The refusal leaves the dialog open with its amount, so it has to be cancelled before the list
  // can be checked.
  expect(await page.inputValue('#dlg-amount')).toBe('50.00')
  await press('Cancel')
  await page.locator('#invoices-body tr', { hasText: 'ONCE-1' }).locator('.pill.paid').waitFor()
  expect(await stateOf(id)).toMatchObject({ paid: 100 })
})

test('payments that could not be read are not taken for none', async () => {
  await addInvoice(backend, { number: 'READ-1' })
  page = await openInvoices(backend, { expectedErrors: /status of 503/ })
  await page.route('**/rest/v1/invoice_payments*', (route) => route.fulfill({ status: 503, json: {} }))
  await act('READ-1', 'View')
  await page.getByText('The payments of this invoice could not be loaded.').waitFor()
  // The route answers every read of payments with 503 until it is taken away; without this, trying
  // again would fail too.
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('The payments of this invoice could not be loaded.').waitFor({ state: 'detached' })
})

test('a draft is sent, and its customer reminded at the address that was asked for once', async () => {
  const id = await addInvoice(backend, {
    number: 'SEND-1',
    status: 'draft',
    due_on: '2026-01-20',
    customer_name: 'Osei',
  })
  page = await openInvoices(backend)
  await act('SEND-1', 'Mark sent')
  await page.getByRole('dialog', { name: 'Mark invoice SEND-1 for Osei as sent?' }).waitFor()
  await press('Mark sent')
  await page.getByText('open the share link to send it').waitFor()
  await press('Open share link')
  await page.locator('#share-link').waitFor()
  expect(await page.inputValue('#share-link')).toContain((await stateOf(id)).share_token)
  await page.click('#share-close')
  await act('SEND-1', 'Email reminder')
  await page.fill('#dlg-email', 'osei@example.com')
  await press('Send reminder')
  await toast('Reminder emailed to osei@example.com ✓')
  const sent = await stateOf(id)
  expect(sent).toMatchObject({
    status: 'unpaid',
    customer_email: 'osei@example.com',
    reminded_at: expect.any(Date),
  })

  const settled = await addInvoice(backend, {
    number: 'LATE-1',
    due_on: '2026-01-20',
    customer_email: 'kim@example.com',
  })
  // The second invoice went straight into the database, so the list must be read again before its
  // button can count both SEND-1 and LATE-1.
  await page.evaluate(() => window.__reloadInvoices!())
  await page.click('text=Remind all overdue (2)')
  // Paid after the dialog has already counted two. Whether an invoice is still owed has to be
  // decided when the reminders go out, so one is sent and not two.
  await backend.sql(`update invoices set amount_paid = amount where id = $1`, [settled])
  await press('Send reminders')
  await toast('✓ Sent 1 reminder.')
  const mails = await outbox('osei@example.com')
  // Osei has the single reminder and the one sent to all overdue; Kim, who has paid meanwhile, has
  // none.
  expect([mails.length, (await outbox('kim@example.com')).length]).toEqual([2, 0])
  expect(mails[0]).toMatchObject({
    subject: 'Payment reminder — Invoice SEND-1',
    body: expect.stringMatching(new RegExp(`now past due[^]*href="http[^"]*/app/share.html\\?t=${sent.share_token}"`)),
  })
})

test('an invoice is texted with a link that opens it, and without that link not at all', async () => {
  const [customer] = await backend.sql(`insert into customers (owner, name) values ($1, 'Lee') returning id`, [
    otherFirm,
  ])
  const id = await addInvoice(backend, { number: 'TEXT-1', customer_id: customer!.id })
  page = await openInvoices(backend, { expectedErrors: /status of 500/ })
  const text = async () => {
    await act('TEXT-1', 'Text invoice')
    await page.fill('#dlg-phone', '604 555 0123')
    await press('Send text')
  }
  // Fails just the writes to invoices; reads still reach the backend. The text needs the link
  // stored with the invoice, so a failed write must stop it before anything goes out.
  await page.route('**/rest/v1/invoices*', (route) =>
    route.request().method() === 'PATCH' ? route.fulfill({ status: 500, json: { message: 'down' } }) : route.fallback(),
  )
  await text()
  await toast('nothing was sent')
  expect(await outbox('604 555 0123')).toEqual([])
  await page.unrouteAll()
  await text()
  await toast('✓ Text sent to 604 555 0123.')
  const { share_token, sent_at } = await stateOf(id)
  expect(sent_at).toBeTruthy()
  // The pattern ends with the token, so nothing may follow the link in the message.
  expect((await outbox('604 555 0123'))[0]!.body).toMatch(
    new RegExp(`View & pay: http.*/app/share.html\\?t=${share_token}$`),
  )
  // The customer was added without a number. The one typed for this text is kept with the
  // customer, found through the invoice's customer_id.
  expect((await backend.sql('select phone from customers where id = $1', [customer!.id]))[0]).toEqual({
    phone: '604 555 0123',
  })
})

// Each case gives a name, the customer's phone and consent, the status the invoice ends with and
// the number of texts sent. The last has consent and a phone that isn't empty, so it gets as far
// as sending and fails there, and the invoice must not count as sent.
test.each([
  ['goes out to a customer who agreed', { phone: '6045550001', sms_consent: true }, 'unpaid', 1],
  ['needs the consent', { phone: '6045550002', sms_consent: false }, 'draft', 0],
  ['needs a number', { phone: '', sms_consent: true }, 'draft', 0],
  ['that fails leaves a draft', { phone: 'by the door', sms_consent: true }, 'draft', 0],
])('the automatic text of a new invoice %s', async (_case, { phone, sms_consent }, status, texts) => {
  const [customer] = await backend.sql(
    `insert into customers (owner, name, phone, sms_consent) values ($1, 'Ada', $2, $3) returning id`,
    [otherFirm, phone, sms_consent],
  )
  const id = await addInvoice(backend, { number: 'AUTO-1', status: 'draft', customer_id: customer!.id })
  page = await openInvoices(backend)
  // Calls the function inside the page, without the form that makes an invoice, so the result
  // depends on the customer alone.
  await page.evaluate(async (made) => (await load('/src/sales/invoices/texts.ts')).autoTextNewInvoice(made), id)
  expect((await stateOf(id)).status).toBe(status)
  expect(await outbox(phone)).toHaveLength(texts)
})

// Whoever thinks better of one of the first four finds everything as it was; after the others the page draws itself again.
test('what follows an action that was declined', async () => {
  const id = await addInvoice(backend, { number: 'KEEP-1' })
  page = await openInvoices(backend)
  const following: string[] = []
  for (const action of ['remind', 'markpaid', 'unpay', 'del', 'copy', 'send', 'recpay', 'textinv', 'textremind']) {
    // Not awaited yet: the action waits for an answer to its dialog, and that comes from the press
    // of Cancel below. Awaiting it here would block for good.
    const done = page.evaluate(
      async ([key, invoice]) => {
        // Set by the callback through which an action asks the page to draw itself again.
        let followed = false
        await window.WF.invRowAction!(key!, { id: invoice! }, () => (followed = true))
        return followed
      },
      [action, id],
    )
    await press('Cancel')
    if (await done) following.push(action)
  }
  expect(following).toEqual(['copy', 'send', 'recpay', 'textinv', 'textremind'])
  expect(await stateOf(id)).toMatchObject({ status: 'unpaid', paid: 0 })
})

test('an invoice is copied, marked paid and unpaid, and deleted', async () => {
  const id = await addInvoice(backend, {
    number: 'COPY-1',
    subject: 'Panel',
    due_on: '2026-02-01',
    gst_pct: 5,
    gst_amount: 5,
    tax_name: 'GST (5%)',
    order_number: 'PO-1',
    line_items: JSON.stringify([{ desc: 'Panel', qty: 1, rate: 95 }]),
    share_token: 'secret',
    amount_paid: 20,
  })
  // The two ways in which an invoice can be one step of a larger bill: a line that bills something
  // else, or an amount already taken off. Copying either must bring the warning.
  await addInvoice(backend, {
    number: 'STEP-1',
    line_items: JSON.stringify([{ desc: 'Deposit', bills: crypto.randomUUID() }]),
  })
  await addInvoice(backend, { number: 'STEP-2', less_billed: 30, adjustment: -30 })
  page = await openInvoices(backend)
  const warning = page.getByText('The copy stands by itself: it asks for all of it')
  for (const number of ['STEP-1', 'STEP-2']) {
    await act(number, 'Copy as new draft')
    await warning.waitFor()
    await press('Cancel')
  }
  await act('COPY-1', 'Copy as new draft')
  expect(await warning.count()).toBe(0)
  await press('Copy invoice')
  await toast(/^Draft invoice .+ created ✓ — edit & send it\./)
  // The copy keeps the subject, so it is found by that and by not being the original.
  const [copy] = await backend.sql(`select * from invoices where subject = 'Panel' and id <> $1`, [id])
  expect(copy).toMatchObject({
    status: 'draft',
    gst_amount: '5',
    tax_name: 'GST (5%)',
    line_items: [{ desc: 'Panel', qty: 1, rate: 95 }],
  })
  // The original has an order number, a share token and 20 paid. None of them may pass to the
  // copy, or one link would serve two invoices and money would count twice.
  expect([copy!.order_number, copy!.share_token, copy!.amount_paid]).toEqual([null, null, '0'])
  // By the business's terms, or it would never fall overdue.
  expect(copy!.due_on).not.toBeNull()
  expect(copy!.number).not.toBe('COPY-1')

  await act('COPY-1', 'Mark paid')
  await press('Save payment')
  await page.locator('#invoices-body tr', { hasText: 'COPY-1' }).locator('.pill.paid').waitFor()
  expect(await stateOf(id)).toMatchObject({ paid: 100, payment_method: 'E-transfer', receipts: 1 })
  await act('COPY-1', 'Mark unpaid')
  await press('Mark unpaid')
  // Its due date of 2026-02-01 has passed, so the list shows it as overdue although the stored
  // status is another matter.
  await page.locator('#invoices-body tr', { hasText: 'COPY-1' }).locator('.pill.overdue').waitFor()
  // All 100 is taken back, including the 20 from before, and the method with it. The receipt that
  // was issued stays.
  expect(await stateOf(id)).toMatchObject({ paid: 0, payment_method: null, receipts: 1 })
  await act('COPY-1', 'Delete')
  await press('Delete')
  await page.locator('#invoices-body tr', { hasText: 'COPY-1' }).waitFor({ state: 'detached' })
  expect(await stateOf(id)).toBeUndefined()
  // Polled, because the entry may be written after the row has left the list. The deletion
  // declined in the test before must not appear, so exactly one entry is expected.
  const trail = () => backend.sql(`select owner, target_label from admin_audit where action = 'delete_invoice'`)
  await expect.poll(trail).toEqual([{ owner: otherFirm, target_label: 'COPY-1' }])
})
