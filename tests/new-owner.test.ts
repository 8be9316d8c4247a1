/*
 * Takes one phone page from sign-up through the confirmation mail and the setup questions to a
 * saved invoice, then reads the stored row to see that it agrees with the total on the page. All
 * of it is one chain in one browser session, so no step can be left out or moved: the mail is
 * there only after sign-up, and the invoice form only after setup.
 */
import { expect, test } from 'vitest'
import { backendForTest } from './backend'
import { openPage, PHONE } from './browser'

test('a new owner signs up, says what the business does, and writes a first invoice with the right taxes', async () => {
  const backend = await backendForTest()
  const email = 'ana@tapandpipe.test'
  const phone = await openPage(backend, 'index.html', { ...PHONE, expectedErrors: /400/ })
  await phone.tap('#toggle')
  await phone.fill('#business', 'Tap & Pipe')
  await phone.selectOption('#province', 'BC')
  await phone.fill('#email', email)
  await phone.fill('#password', 'copper-and-solder')
  await phone.check('#agree')
  await phone.tap('#submit-btn')
  await phone.getByText('check your email to confirm').waitFor()
  const [mail] = await backend.sql('select body from local.outbox where recipient = $1', [email])
  // The mail's body is HTML, in which the link's "&" is written "&amp;". Unless it is turned back,
  // the parameters after the first would arrive under wrong names.
  await phone.goto(/href="([^"]+verify[^"]+)"/.exec(mail!.body)![1]!.replaceAll('&amp;', '&'))
  await phone.getByRole('button', { name: 'Confirm my email' }).tap()

  await phone.getByRole('button', { name: 'Specialty Trade & Service' }).tap()
  const setup = phone.locator('#biz-setup')
  await setup.getByLabel('Your name').fill('Ana Ruiz')
  await setup.getByLabel('Phone').fill('604 555 0100')
  await phone.tap('#bs-next')
  await setup.getByLabel('Home base').fill('Surrey')
  await setup.getByLabel('Primary trade').selectOption('plumbing')
  await phone.tap('#bs-next')
  await phone.tap('#bs-skip')
  await phone.tap('#bs-no')

  await phone.getByRole('heading', { name: 'Welcome, Ana' }).waitFor()
  await phone.locator('.botnav').getByText('Invoices').tap()
  await phone.tap('text=+ New invoice')
  await phone.fill('#ib-customer', 'Dana Whitford')
  await phone.getByText('＋ Add new client “Dana Whitford”').tap()
  await phone.tap('text=Save client')
  await phone.locator('dialog[open]').waitFor({ state: 'detached' })
  await phone.fill('.ib-d', 'Kitchen tap replaced')
  await phone.fill('.ib-r', '200')
  await phone.check('.ib-lgst')
  await phone.check('.ib-lpst')
  // With both taxes ticked, 200 bears 5% (10) and 7% (14), which makes 224.
  await expect.poll(() => phone.innerText('#ib-total')).toBe('$224.00')
  // The first tap only asks for confirmation, so its message has to show before Enter saves.
  await phone.tap('#ib-save')
  await phone.getByText('Tap Save again to confirm.').waitFor()
  await phone.press('#ib-save', 'Enter')
  await phone.getByText('Invoice saved ✓').waitFor()
  const invoices = await backend.sql(
    'select number, gst_amount, tax_2_amount, amount from invoices where owner = (select id from profiles where email = $1)',
    [email],
  )
  expect(invoices).toEqual([{ number: 'INV-000001', gst_amount: '10', tax_2_amount: '14', amount: '224' }])
})
