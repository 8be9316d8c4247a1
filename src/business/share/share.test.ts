/*
 * Drives the share dialog in a browser page against a test backend, from opening it to the mail,
 * text and status changes that follow. Each test calls `sharing` for its own backend and page,
 * presses the dialog's buttons, then reads the outbox and the document's rows to see what really
 * happened. Much of that work runs on after the click returns, so results are mostly polled for or
 * awaited as visible text. Failures are staged by intercepting requests before the button that
 * triggers them is pressed.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest, idOf } from '../../../tests/backend'
import { loseNextAnswer, PHONE } from '../../../tests/browser'
import { workbench } from '../../../tests/workbench'

const markup = readFileSync('src/business/share/dialog.html', 'utf8')
const invoice = idOf('shared invoice')

async function sharing(options: object = {}) {
  // The two trailing slashes are deliberate: the links expected further down have a single slash
  // before `app`.
  const backend = await backendForTest({ CLIENT_BASE: 'https://clients.test//' })
  await backend.sql(
    `insert into customers (id, owner, name, email) values ($2, $1, 'Dana Whitlock', 'dana@whitlock.test')`,
    [idOf('owner'), idOf('dana')],
  )
  await backend.sql(
    `insert into invoices (id, owner, number, amount, status, customer_id) values ($1, $2, 'INV-9', 10, 'unpaid', $3)`,
    [invoice, idOf('owner'), idOf('dana')],
  )
  // The options are spread last, so a test can add a locale or expected errors and could also
  // replace the user or the markup.
  const page = await workbench(backend, {
    as: 'owner',
    markup: `<button id="opener">Share</button>${markup}`,
    ...options,
  })
  await page.evaluate(async (owner) => {
    await load('/src/business/index.ts')
    window.__shareOwner = owner
    window.WF.setupShareModal()
    // The handler reads `doc` at click time, which is why the id can be set after the listener is
    // in place.
    document.getElementById('opener')!.addEventListener('click', () => {
      window.WF.openShare('invoice', (window as any).doc, 'INV-9', 'Dana Whitlock')
    })
  }, idOf('owner'))
  await page.evaluate((id) => ((window as any).doc = id), invoice)
  return { backend, page }
}

test('an invoice’s link reaches its customer by mail, and by text only with consent', async () => {
  const { backend, page } = await sharing({ ...PHONE, expectedErrors: /ERR_FAILED/ })
  await page.tap('#opener')
  // The opener passes a name but no address, so this waits until the stored one has been filled
  // in.
  await expect.poll(() => page.inputValue('#share-email')).toBe('dana@whitlock.test')
  await expectAccessible(page, '#share-modal')
  const link = await page.inputValue('#share-link')
  const [{ share_token: token }] = (await backend.sql('select share_token from invoices where id = $1', [
    invoice,
  ])) as any
  expect(link).toBe(`https://clients.test/app/share.html?t=${token}`)

  // Its answer gets lost on the way, and pressed again it doesn't come twice.
  await loseNextAnswer(page, '**/functions/v1/send-email')
  // The failed answer makes `send` throw before it logs or stamps anything. The address is already
  // noted by then, and the dialog stays usable for a second press.
  await page.tap('#share-send')
  await page.getByText('Send failed: The connection dropped.').waitFor()
  await page.tap('#share-send')
  await page.getByText('Email sent to dana@whitlock.test ✓').waitFor()
  expect(await backend.sql(`select recipient from local.outbox where kind = 'mail'`)).toHaveLength(1)
  await page.keyboard.press('Escape')
  expect(await page.isHidden('#share-modal')).toBe(true)
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('opener')
  await page.tap('#opener')
  await page.locator('#share-modal').waitFor()
  // Opening the dialog again must reuse the invoice's token, or a link that was already mailed
  // would differ from the one shown.
  expect(await page.inputValue('#share-link')).toBe(link)

  await backend.sql(
    'insert into app_settings (id, sms_enabled) values (1, true) on conflict (id) do update set sms_enabled = true',
  )
  const texted = await page.evaluate(async (address) => {
    // Consent has to be the boolean `true`; the string 'true' is skipped and sends nothing.
    const to = (sms_consent: any) => window.WF.notifySmsConsent({ phone: '403-555-0148', sms_consent }, address)
    return [await to('true'), await to(true)]
  }, link)
  expect(texted).toMatchObject([{ ok: false, skipped: 'no sms consent / no phone' }, { ok: true }])
  const sent = await backend.sql('select kind, recipient, body from local.outbox order by id')
  expect(sent).toMatchObject([
    { kind: 'mail', recipient: 'dana@whitlock.test' },
    { kind: 'text', body: link },
  ])
  expect(sent[0]!.body).toContain(`href="${link}"`)
  const shares = await backend.sql('select distinct recipient_email from document_shares where share_token = $1', [
    token,
  ])
  // Sending noted the address on the share records that existed then. The later opening left a
  // record without one, hence the null.
  expect(shares).toEqual([{ recipient_email: 'dana@whitlock.test' }, { recipient_email: null }])
  expect((await backend.sql('select sent_at from invoices where id = $1', [invoice]))[0]!.sent_at).not.toBeNull()
  const activity = 'select module, action, actor_name from admin_audit where target_id = $1'
  // The audit entry is written without being awaited by `send`, so it may arrive after the success
  // message.
  await expect
    .poll(() => backend.sql(activity, [invoice]))
    .toEqual([{ module: 'invoice', action: 'sent', actor_name: 'Maren Holt' }])
})

// With no language set, the customer gets English even though the office works in French. The
// customer's language decides, not the page's.
test.each([
  [null, /^Invoice INV-9 from /, 'View online'],
  ['fr', /^Facture INV-9 de /, 'Voir en ligne'],
])('an office that reads French writes to a customer who reads %s', async (language, title, button) => {
  const { backend, page } = await sharing({ locale: 'fr-CA' })
  await backend.sql(`update customers set language = $1 where name = 'Dana Whitlock'`, [language])
  await page.evaluate(async () => void (await load('/src/shell/i18n/index.ts')))
  await page.click('#opener')
  // The dialog shows the label in French, while the mail is built from the untranslated label kept
  // in the dialog's dataset.
  await page.getByText('Facture INV-9').waitFor()
  await expect.poll(() => page.inputValue('#share-email')).toBe('dana@whitlock.test')
  await page.click('#share-send')
  await expect.poll(() => backend.sql('select subject from local.outbox')).toHaveLength(1)
  const [mail] = await backend.sql('select subject, body from local.outbox')
  expect(mail!.subject).toMatch(title)
  expect(mail!.body).toContain(`>${button}</a>`)

  // The same from the device's own mail program.
  await page.evaluate(() => void (window.open = (letter) => Object.assign(window, { letter }) as never))
  await page.click('#share-mailto')
  const letter = () => page.evaluate(() => new URL((window as any).letter).searchParams.get('subject'))
  // Until the letter exists, `new URL` throws; the catch turns that into an empty string so that
  // polling goes on.
  await expect.poll(() => letter().catch(() => '')).toBe(language ? 'Votre facture INV-9' : 'Your Invoice INV-9')
})

test('a customer gets the link of their own document, though the next one is shared before the mail is on its way', async () => {
  const { backend, page } = await sharing()
  const next = idOf('next invoice')
  await backend.sql(`insert into invoices (id, owner, number, amount) values ($1, $2, 'INV-10', 20)`, [
    next,
    idOf('owner'),
  ])
  await page.click('#opener')
  await expect.poll(() => page.inputValue('#share-email')).toBe('dana@whitlock.test')
  const link = await page.inputValue('#share-link')
  let goOn = () => {}
  // The executor runs at once, so `goOn` already holds the resolver when the route below is
  // installed.
  const slow = new Promise<void>((resolve) => (goOn = resolve))
  await page.route('**/rest/v1/document_shares*', async (route) => {
    // Only the PATCH that notes the recipient is held back. Requests with other methods pass, so
    // the second document can be shared while the first mail waits.
    if (route.request().method() === 'PATCH') await slow
    await route.fallback()
  })
  await page.click('#share-send')
  // Closing the dialog doesn't cancel the send, which took its label, link and address before its
  // first wait.
  await page.keyboard.press('Escape')
  await page.evaluate((id) => window.WF.openShare('invoice', id, 'INV-10'), next)
  await page.getByText('Invoice INV-10').waitFor()
  goOn()
  const sent = () => backend.sql('select subject, body from local.outbox')
  await expect.poll(sent).toHaveLength(1)
  const [mail] = await sent()
  expect(mail!.subject).toContain('Invoice INV-9 from')
  expect(mail!.body).toContain(`href="${link}"`)
  // The dialog now holds another token, so the outcome appears as a toast with the first invoice's
  // label, and the dialog's own message line stays empty.
  await page.getByText('Invoice INV-9: Email sent to dana@whitlock.test ✓').waitFor()
  expect(await page.textContent('#share-msg')).toBe('')
})

test('an invoice whose link somebody takes along is owed', async () => {
  const { backend, page } = await sharing()
  // The shared fixture starts as unpaid, so the invoice is first set back to a draft that was
  // never sent.
  const draft = () => backend.sql(`update invoices set status = 'draft', sent_at = null where id = $1`, [invoice])
  const state = async () => (await backend.sql('select status, sent_at from invoices where id = $1', [invoice]))[0]
  await draft()
  await page.click('#opener')
  await page.locator('#share-modal').waitFor()
  // Merely opening the dialog gives nothing away; the status changes once a button hands the link
  // over.
  expect(await state()).toEqual({ status: 'draft', sent_at: null })
  await page.click('#share-copy')
  await expect.poll(state).toEqual({ status: 'unpaid', sent_at: expect.any(Date) })
})

test('nothing is shared that the customer could not open', async () => {
  const { backend, page } = await sharing({ expectedErrors: /status of 500/ })
  const modal = page.locator('#share-modal')
  // Each round fails one kind of request to the invoices and lets the other through, so reading
  // and updating are tested apart.
  for (const method of ['GET', 'PATCH']) {
    await page.route('**/rest/v1/invoices*', (route) =>
      route.request().method() === method
        ? route.fulfill({ status: 500, headers: { 'access-control-allow-origin': '*' }, json: { message: 'down' } })
        : route.fallback(),
    )
    await page.click('#opener')
    await page.getByText("Can't share right now.").click()
    await page.unrouteAll()
    expect(await modal.isHidden()).toBe(true)
  }
  // Neither failed round may leave a token behind on the invoice.
  expect(await backend.sql('select from invoices where id = $1 and share_token is null', [invoice])).toHaveLength(1)

  // A receipt is found through its share record alone; an invoice has a token of its own.
  await page.route('**/rest/v1/document_shares*', (route) =>
    route.fulfill({ status: 500, headers: { 'access-control-allow-origin': '*' }, json: { message: 'down' } }),
  )
  await page.evaluate(() => window.WF.openShare('receipt', crypto.randomUUID()))
  await page.getByText("Can't share right now.").click()
  expect(await modal.isHidden()).toBe(true)
  // The share records still fail here, yet the invoice opens because its own token is enough.
  await page.click('#opener')
  await modal.waitFor()
})
