/*
 * Follows one commission from start to end with three browser pages: the boss, the partner and the
 * phone of the business that the partner brings. A local server answers for the card service, and
 * the test itself delivers the signed event that says an invoice was paid. The pages take turns,
 * each needing what another has just done: approval sends the partner's mail, verified identity
 * comes before the referral link, the link ties the new business to the partner, and only then can
 * its payment earn something that the boss pays out.
 */
import Stripe from 'stripe'
import { expect, test } from 'vitest'
import { backendForTest, type TestBackend } from './backend'
import { goTo, openPage, PHONE } from './browser'
import { outside } from './outside'

/**
 * The backend checks the event's signature with the same secret that signs it further down, so
 * both must use this constant.
 */
const SECRET = 'whsec_subscriptions'
const MONTH = 30 * 86_400

/** What the card service says of a business that has just paid a month of its subscription. */
function paidBy(email: string): [number, object] {
  // Times here are in whole seconds. Rounding up keeps the payment from lying before the moment of
  // asking: 1000.2 becomes 1001, not 1000.
  const paid_at = Math.ceil(Date.now() / 1000)
  const invoice = {
    ...{ id: 'in_1', amount_paid: 8295, total: 8295, total_excluding_tax: 7900, currency: 'cad' },
    customer: { id: 'cus_1', email, metadata: {} },
    parent: { subscription_details: { subscription: 'sub_1' } },
    lines: { data: [{ period: { end: paid_at + MONTH } }] },
    status_transitions: { paid_at },
  }
  return [200, invoice]
}

/** What a mail's button leads to. */
async function buttonIn({ sql }: TestBackend, recipient: string): Promise<string> {
  // Somebody may have got several mails, so the newest counts. Nothing waits here: callers must
  // first have seen on a page that the step which sends the mail is over, or there may be no row
  // and the next line throws.
  const [mail] = await sql('select body from local.outbox where recipient = $1 order by id desc limit 1', [recipient])
  return /href="([^"]+verify[^"]+)"/.exec(mail!.body)![1]!.replaceAll('&amp;', '&')
}

test('somebody becomes a partner, brings a business, earns from what it pays, and is paid that', async () => {
  const [partner, owner] = ['ola@partners.test', 'ana@tapandpipe.test']
  // Whichever invoice is asked for, the answer is the owner's; every other request gets an empty
  // list.
  const service = await outside(({ path }) =>
    path.startsWith('/v1/invoices/') ? paidBy(owner) : [200, { object: 'list', data: [], has_more: false }],
  )
  const backend = await backendForTest({
    STRIPE_URL: service.url,
    STRIPE_SECRET_KEY: 'sk_test_1',
    STRIPE_SUBSCRIPTIONS_SECRET: SECRET,
  })
  await backend.client().from('affiliate_applications').insert({ full_name: 'Ola Berg', email: partner })
  const boss = await openPage(backend, 'boss.html#view-affiliates', { as: 'boss' })
  const application = boss.locator('#aff-apps-list tr', { hasText: 'Ola Berg' })
  await application.getByText('Approve').click()
  await boss.click('.dlg-ok')
  await application.getByText('Remind KYC').waitFor()

  const page = await openPage(backend, await buttonIn(backend, partner))
  await page.getByRole('button', { name: 'Choose my password' }).click()
  await page.fill('#new-pass', 'mountains-and-fjords')
  await page.click('#reset-btn')
  await page.getByRole('link', { name: 'Accept the Partner Agreement →' }).click()
  await page.getByLabel("I've read this Partner Agreement").check()
  await page.getByRole('button', { name: 'Accept & continue' }).click()
  await page.fill('#k-name', 'Ola Berg')
  await page.fill('#k-dob', '1979-04-02')
  await page.fill('#k-country', 'Canada')
  const photo = { name: 'id.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('photo') }
  for (const field of ['#k-id1', '#k-id2']) await page.setInputFiles(field, photo)
  await page.setInputFiles('#k-video', { name: 'face.webm', mimeType: 'video/webm', buffer: Buffer.from('video') })
  await page.getByRole('button', { name: 'Submit for verification' }).click()
  await page.getByText('Your identity is under review').waitFor()

  await goTo(boss, 'KYC')
  const check = boss.locator('#kyc-list tr', { hasText: 'Ola Berg' })
  // Listening starts before the click, since a popup that opened in between would be missed.
  const [paper] = await Promise.all([boss.waitForEvent('popup'), check.getByText('Passport').click()])
  await paper.waitForURL(/kyc-docs/)
  await paper.close()
  await check.getByText('Approve').click()
  await boss.click('.dlg-ok')
  await check.getByText('Verified ✓').waitFor()

  await page.getByText('Back to dashboard').first().click()
  // The field gets its link some time after the page shows, so the test waits for it before the
  // next line reads the value.
  await expect.poll(() => page.inputValue('#reflink')).toContain('?ref=')
  const phone = await openPage(backend, await page.inputValue('#reflink'), { ...PHONE, expectedErrors: /400/ })
  await phone.tap('#toggle')
  await phone.fill('#business', 'Tap & Pipe')
  await phone.selectOption('#province', 'BC')
  await phone.fill('#email', owner)
  await phone.fill('#password', 'copper-and-solder')
  await phone.check('#agree')
  await phone.tap('#submit-btn')
  await phone.getByText('check your email to confirm').waitFor()
  await phone.goto(await buttonIn(backend, owner))
  await phone.getByRole('button', { name: 'Confirm my email' }).tap()
  await phone.getByRole('button', { name: 'Specialty Trade & Service' }).waitFor()

  // The event names the invoice by its id alone. Amount, customer and period can come only from
  // paidBy's answer.
  const payload = JSON.stringify({
    id: 'evt_1',
    object: 'event',
    type: 'invoice.paid',
    data: { object: { id: 'in_1' } },
  })
  // The signature covers this exact string, so the same payload must be sent as the body, not
  // serialized again.
  const headers = { 'stripe-signature': Stripe.webhooks.generateTestHeaderString({ payload, secret: SECRET }) }
  await fetch(`${backend.url}/functions/v1/subscription-events`, { method: 'POST', headers, body: payload })
  await page.getByRole('link', { name: 'Earnings', exact: true }).click()
  // The partner gets a tenth of the price before tax: 7900 cents give $7.90, whereas the 8295 with
  // tax would give about $8.30.
  await page.locator('#e-unpaid', { hasText: '$7.90' }).waitFor()

  await goTo(boss, 'Affiliate payouts')
  const balance = boss.locator('#payout-list tr', { hasText: 'Ola Berg' })
  await balance.getByPlaceholder('ref').fill('ET-1')
  await balance.getByText('Mark paid').click()
  await boss.getByText('Record a $7.90 payout').waitFor()
  await boss.click('.dlg-ok')
  await balance.getByText('nothing due').waitFor()
  // After the payout the same $7.90 must have moved from unpaid to paid, not be counted in both.
  await page.reload()
  await page.locator('#e-paid', { hasText: '$7.90' }).waitFor()
  await page.locator('#e-unpaid', { hasText: '$0.00' }).waitFor()
}, 180_000)
