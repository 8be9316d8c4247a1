/*
 * Follows one invoice from a phone in the van to the customer's payment and into the books. The
 * van page writes and mails it, a second page opens the link from local.outbox and pays, and the
 * database is then asked for status, ledger and receipt. The van's list is reloaded by hand after
 * the payment.
 */
import { expect, test } from 'vitest'
import { firm } from '../backend/seed/world'
import { backendForTest } from './backend'
import { openPage, PHONE } from './browser'

test('an invoice written in the van is mailed, paid by card on the customer’s phone, and stands in the books', async () => {
  const backend = await backendForTest()
  const van = await openPage(backend, 'dashboard.html#view-invoices', { as: 'owner', ...PHONE })
  await van.tap('text=+ New invoice')
  await van.fill('#ib-customer', 'Ana Ruiz')
  await van.getByText('＋ Add new client “Ana Ruiz”').tap()
  await van.fill('#dlg-email', 'ana@ruiz.test')
  await van.tap('text=Save client')
  // The address was typed in the client dialog, and saving that has to carry it over into the
  // invoice form.
  await expect.poll(() => van.inputValue('#ib-custemail')).toBe('ana@ruiz.test')
  await van.fill('#ib-date', '2026-03-02')
  await van.fill('#ib-subject', 'Hot water tank replaced')
  await van.fill('.ib-d', 'hot water tank, 40')
  await van.locator('.suggestions [data-at]').first().tap()
  // The bytes are no picture. That suffices here, as the test later looks only for a button with
  // the file's name.
  await van.setInputFiles('#ib-files', { name: 'tank.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('photo') })
  expect(await van.innerText('#ib-total')).toBe('$1538.25')
  await van.tap('#ib-save')
  await van.getByText('Invoice saved ✓').tap()

  const [invoice] = await backend.sql(`select * from invoices where owner = $1 order by created_at desc limit 1`, [
    firm,
  ])
  // The amount is compared as text, the form in which the query returns it.
  expect(invoice).toMatchObject({ number: 'INV-000472', status: 'draft', amount: '1538.25' })
  const row = van.locator('#invoices-body tr', { hasText: 'INV-000472' })
  const act = async (name: string) => {
    await row.getByRole('button', { name: 'Actions' }).tap()
    await van.locator('.sheet').getByRole('button', { name }).tap()
  }
  await act('View')
  await van.getByRole('button', { name: 'tank.jpg' }).waitFor()
  await van.tap('text=← Back to invoices')
  // Two dialogs follow each other with the same button class. Waiting for the text of the second
  // keeps the next tap from landing on the first.
  await act('Mark sent')
  await van.tap('.dlg-ok')
  await van.getByText('open the share link').waitFor()
  await van.tap('.dlg-ok')
  await expect.poll(() => van.inputValue('#share-email')).toBe('ana@ruiz.test')
  await van.tap('#share-send')
  await van.getByText('Email sent to ana@ruiz.test ✓').waitFor()
  await van.tap('#share-close')

  const [mail] = await backend.sql(`select body from local.outbox where recipient = $1 order by id desc limit 1`, [
    'ana@ruiz.test',
  ])
  const link = /href="([^"]+)"/.exec(mail!.body)![1]!.replaceAll('&amp;', '&')
  const phone = await openPage(backend, link, PHONE)
  await phone.tap('#pay')
  await phone.getByText('is accepted').tap()
  await phone.getByRole('button', { name: 'Pay' }).tap()
  await phone.getByText('✓ Payment received — thank you!').waitFor()
  // After a reload the page has lost its own state, so the message must now come from what the
  // backend has recorded.
  await phone.reload()
  await phone.getByText('✓ Payment received — thank you!').waitFor()

  await van.evaluate(() => window.__reloadInvoices?.())
  await row.locator('.pill.paid').waitFor()
  // Collecting the amounts in arrays shows duplicates: a payment booked twice would give two
  // entries in ledger or receipts.
  expect(
    await backend.sql(
      `select status, amount_paid, array(select amount from invoice_payments where invoice_id = i.id) as ledger,
         array(select amount from sales_receipts where source_invoice_id = i.id) as receipts from invoices i where id = $1`,
      [invoice!.id],
    ),
  ).toEqual([{ status: 'paid', amount_paid: '1538.25', ledger: ['1538.25'], receipts: ['1538.25'] }])
})
