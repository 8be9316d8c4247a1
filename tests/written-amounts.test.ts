import { expect, test } from 'vitest'
import { firm } from '../backend/seed/world'
import { backendForTest } from './backend'
import { openPage, PHONE } from './browser'

test('a business in Quebec types its amounts with a comma', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-invoices', { as: 'owner', locale: 'fr-CA' })
  await page.locator('.wf-langsel').first().selectOption('en')
  await page.click('text=+ New invoice')
  await page.fill('#ib-customer', 'Ana Ruiz')
  await page.fill('#ib-date', '2026-03-02')
  await page.fill('.ib-d', 'Robinet')
  await page.fill('.ib-q', '2,5')
  await page.fill('.ib-r', '1 250,50')
  await page.check('.ib-lpst')
  await page.fill('#ib-pst-rate', '9,975')
  // Sums follow while somebody is still typing.
  expect(await page.innerText('#ib-pst-amt')).toBe('$311.84')
  await page.fill('#ib-shipping', 'douze')
  await page.click('#ib-save')
  await page.getByText('“douze” can’t be read as a number.'.replace('’', "'")).waitFor()
  expect(await page.inputValue('#ib-shipping')).toBe('douze')
  await page.fill('#ib-shipping', '12,50 $')
  await page.click('#ib-save')
  await page.getByText('Tap Save again to confirm').waitFor()
  await page.click('#ib-save')
  await page.getByText('Invoice saved ✓').waitFor()

  const stored = `select id, number, sub_total::float, tax_2_pct::float, shipping::float, amount::float, amount_paid::float, status
    from invoices where owner = $1 order by created_at desc limit 1`
  const [invoice] = await backend.sql(stored, [firm])
  expect(invoice).toMatchObject({ sub_total: 3126.25, tax_2_pct: 9.975, shipping: 12.5 })

  const row = page.locator('#invoices-body tr', { hasText: invoice!.number })
  const act = async (name: string) => {
    await row.getByRole('button', { name: 'Actions' }).click()
    await page.locator('.sheet').getByRole('button', { name }).click()
  }
  await act('Mark sent')
  await page.click('.dlg-ok')
  await page.getByText('open the share link').waitFor()
  await page.click('.dlg-cancel:visible')
  await act('Record payment')
  await page.fill('#dlg-amount', '50,03')
  await page.press('#dlg-amount', 'Enter')
  await expect
    .poll(async () => (await backend.sql(stored, [firm]))[0])
    .toMatchObject({ status: 'unpaid', amount_paid: 50.03 })
})

test('a British business reads and is paid pounds', async () => {
  const backend = await backendForTest()
  await backend.sql(
    `update client_settings set country = 'United Kingdom', currency = null, province = null, gst_rate = 20, pst_rate = null where client_id = $1`,
    [firm],
  )
  const [invoice] = await backend.sql(
    `update invoices set share_token = 'pounds-please', amount = 1312.5, amount_paid = 0, status = 'unpaid'
     where id = (select id from invoices where owner = $1 and status = 'unpaid' limit 1) returning number`,
    [firm],
  )
  const office = await openPage(backend, 'dashboard.html#view-invoices', { as: 'owner' })
  await office.locator('#invoices-body tr', { hasText: invoice!.number }).getByText('£1,312.50').first().waitFor()
  await office.click('text=+ New invoice')
  const form = office.locator('#inv-builder')
  expect(await form.locator('.totals').innerText()).toMatch(/VAT[\s\S]*£0\.00/)
  expect(await form.innerText()).not.toMatch(/GST|PST|\$/)

  const phone = await openPage(backend, 'share.html?t=pounds-please', PHONE)
  await phone.getByText('Pay £1312.50 now').tap()
  await phone.getByRole('button', { name: 'Pay £1312.50' }).waitFor()
  await expect
    .poll(() => backend.sql('select currency, amount::float from local.checkouts'))
    .toEqual([{ currency: 'GBP', amount: 1312.5 }])
})
