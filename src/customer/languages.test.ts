/*
 * Runs the customer's pages in a browser against a test backend that both tests share. The first
 * follows one customer from an unknown language to German and checks the letters, the lookup by
 * address and the amounts on the page. Its steps build on each other: the German page has to be
 * opened before the second reminder, and the office's visit at the end must leave the stored
 * language alone. The second checks that a job's name stays untranslated.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { tokenOf as linkTo } from '../../backend/seed/settings'
import { firm } from '../../backend/seed/world'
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
  const [{ email }] = (await readersOf('467')) as [{ email: string }]
  const office = await workbench(backend, { as: 'owner' })
  // Sends a reminder from the office's page and returns the newest letter to that address, so it
  // can be called again after the language has changed.
  const remind = async () => {
    // This function runs inside the browser and can't see the test's variables, so the address is
    // handed in as an argument.
    await office.evaluate(async (to) => {
      await load('/src/shell/i18n/index.ts')
      const { notifyEmail } = await load('/src/business/messages.ts')
      const { reminderMail } = await load('/src/sales/invoices/messages.ts')
      // The tag in the name shows whether it gets escaped, and the due date lies in the past so
      // that the letter speaks of an overdue invoice.
      const invoice = {
        number: 'INV-7',
        customer_name: 'Ann <b>',
        amount: 1280,
        due_on: '2020-01-05',
        status: 'unpaid',
      }
      await notifyEmail(to, 'Payment reminder — Invoice INV-7', () => reminderMail(invoice, 'Acme'))
    }, email)
    const sent = 'select subject, body from local.outbox where recipient = $1 order by id desc limit 1'
    return (await backend.sql(sent, [email]))[0]!
  }
  // Nobody knows yet what they read, and the business was set up in French.
  await backend.sql(
    `insert into business_setups (client_id, lang) values ($1, 'fr') on conflict (client_id) do update set lang = 'fr'`,
    [firm],
  )
  expect((await remind()).body).toContain('Bonjour Ann &lt;b&gt;,')

  const page = await openPage(backend, `share.html?t=${linkTo('invoice 467')}`, { ...PHONE, locale: 'de-DE' })
  await page.getByRole('heading', { name: 'RECHNUNG' }).waitFor()
  // Polled, because the page reports its language without waiting for the answer.
  await expect.poll(async () => (await readersOf('467'))[0]!.language).toBe('de')
  const mail = await remind()
  expect(mail.subject).toBe('Zahlungserinnerung – Rechnung INV-7')
  expect(mail.body).toContain('Guten Tag Ann &lt;b&gt;,')
  // The amount of 1280 has to follow German habits, with a point for thousands and a comma before
  // the cents.
  expect(mail.body).toMatch(
    /Die Rechnung <b>INV-7<\/b> über <b>\$1\.280,00<\/b> ist überfällig \(Fälligkeit: .*2020.*\)\./,
  )

  // Their address may be written in capitals, and one that is missing is nobody's.
  await backend.sql(`insert into customers (owner, name, email, language) values ($1, 'No mail', '', 'es')`, [firm])
  const languageOf = async (p_address: string) => (await backend.client('owner').rpc('language_of', { p_address })).data
  // The empty address has to fall back to the French of the business. Matching the customer stored
  // without an address would give 'es'.
  expect([await languageOf(email.toUpperCase()), await languageOf('')]).toEqual(['de', 'fr'])

  // Whoever chooses another language reads the amounts in it, too.
  const amount = page.locator('.tot').first()
  // Two digits after a comma are the German form; English has a point there.
  expect(await amount.innerText()).toMatch(/\d,\d\d$/)
  await page.locator('.wf-langsel').first().selectOption('en')
  await expect.poll(() => amount.innerText()).toMatch(/\d\.\d\d$/)
  await page.locator('.wf-langsel').first().selectOption('de')
  await page.getByRole('heading', { name: 'RECHNUNG' }).waitFor()

  // What the office looks at says nothing about its customer.
  const preview = await openPage(backend, `share.html?t=${linkTo('invoice 467')}`, { as: 'owner', locale: 'fr-CA' })
  await preview.getByRole('heading', { name: 'FACTURE' }).waitFor()
  // That something was not sent can't be polled for, so the page gets time to finish its requests
  // first.
  await preview.waitForLoadState('networkidle')
  expect((await readersOf('467'))[0]!.language).toBe('de')
})

test('a customer reads the name of their job as the business wrote it', async () => {
  // The job has an ordinary English word for a name, which a translation of the page could take
  // for its own. The German label beside it proves that the page was translated.
  await backend.sql(
    `with job as (insert into private.jobs (employer, name) values ($1, 'Office') returning id)
     insert into private.change_orders (employer, job_id, title, amount, status, share_token)
     select $1, id, 'Skylight', 900, 'pending_client', 'skylight' from job`,
    [firm],
  )
  const page = await openPage(backend, 'co.html?t=skylight', { ...PHONE, locale: 'de-DE' })
  await page.getByText('· Projekt: Office').waitFor()
})
