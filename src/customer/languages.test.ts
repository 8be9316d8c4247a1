import { afterAll, beforeAll, expect, test } from 'vitest'
import { tokenOf as linkTo } from '../../backend/seed/settings'
import { idOf, startBackend, type TestBackend } from '../../tests/backend'
import { openPage, PHONE } from '../../tests/browser'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

const readersOf = (invoice: string) =>
  backend.sql(
    'select c.email, c.phone, c.language from customers c join invoices i on i.customer_id = c.id where i.id = $1',
    [idOf(`invoice ${invoice}`)],
  )

test('letters and texts follow the language in which a customer reads their invoice', async () => {
  const page = await openPage(backend, `share.html?t=${linkTo('invoice 467')}`, { ...PHONE, locale: 'de-DE' })
  await page.getByRole('heading', { name: 'RECHNUNG' }).waitFor()
  await expect.poll(async () => (await readersOf('467'))[0]!.language).toBe('de')
  const [{ email }] = (await readersOf('467')) as [{ email: string }]

  const office = await workbench(backend, { as: 'owner' })
  await office.evaluate(async (to) => {
    await load('/src/shell/i18n/index.ts')
    const { notifyEmail } = await load('/src/business/messages.ts')
    const { reminderMail } = await load('/src/sales/invoices/messages.ts')
    const invoice = { number: 'INV-7', customer_name: 'Ann <b>', amount: 80, due_on: '2020-01-05', status: 'unpaid' }
    await notifyEmail(to, 'Payment reminder — Invoice INV-7', reminderMail(invoice, 'Acme'))
  }, email)
  const [mail] = await backend.sql(
    'select subject, body from local.outbox where recipient = $1 order by id desc limit 1',
    [email],
  )
  expect(mail!.subject).toBe('Zahlungserinnerung – Rechnung INV-7')
  expect(mail!.body).toContain('Guten Tag Ann &lt;b&gt;,')
  expect(mail!.body).toMatch(
    /Die Rechnung <b>INV-7<\/b> über <b>\$80\.00<\/b> ist überfällig \(Fälligkeit: .*2020.*\)\./,
  )

  // What the office looks at says nothing about its customer.
  const preview = await openPage(backend, `share.html?t=${linkTo('invoice 467')}`, { as: 'owner', locale: 'fr-CA' })
  await preview.getByRole('heading', { name: 'FACTURE' }).waitFor()
  await preview.waitForLoadState('networkidle')
  expect((await readersOf('467'))[0]!.language).toBe('de')
})
