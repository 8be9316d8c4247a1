/*
 * Drives the app through browser pages in situations that a sign-in has to withstand: a phone that
 * comes over the network address, an access token that has run out, and a session that was ended
 * elsewhere. Each test starts its own backend and passes through the real form with signIn. Tests
 * that provoke refused requests tell openPage to expect errors of status 400, 401 or 403.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { endSessions } from '../backend/auth/sessions'
import { networkAddresses } from '../backend/sender'
import { makeToken } from '../backend/tokens'
import { backendForTest, idOf, PASSWORD } from './backend'
import { openPage, PHONE } from './browser'

/**
 * Submits with Enter while the focus is still in the password field, and returns without waiting
 * for the navigation, so each caller waits for the URL it expects.
 */
async function signIn(page: Page, email: string): Promise<void> {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.keyboard.press('Enter')
}

/**
 * Undefined when the machine has no such address, in which case test.runIf skips the phone test
 * instead of failing it.
 */
const [near] = networkAddresses()

test.runIf(near)('a phone in the same network works over plain http, and hears what needs https', async () => {
  const backend = await backendForTest()
  // Only the host changes, port and scheme stay. origin has no trailing slash, so paths can be
  // appended to it as they are.
  const url = Object.assign(new URL(backend.url), { hostname: near }).origin
  const phone = await openPage({ ...backend, url }, 'worker-login.html', PHONE)
  await phone.getByLabel('Email').fill('crew@demo.test')
  await phone.getByRole('link', { name: 'Forgot password?' }).click()
  await phone.getByText('Check your email for a password-reset link.').waitFor()
  const [mail] = await backend.sql('select body from local.outbox order by id desc limit 1')
  // The link has to carry the host that the phone used, since a loopback address in the mail would
  // lead the phone to itself.
  expect(mail!.body).toContain(`href="${url}/auth/v1/verify`)
  await signIn(phone, 'crew@demo.test')
  await phone.waitForURL('**/app/worker.html**')
  await phone.getByText('This page came over http.').waitFor()
  await phone.getByText("You're clocked out.").first().waitFor()

  const office = await openPage({ ...backend, url }, 'index.html')
  await signIn(office, 'owner@demo.test')
  await office.waitForURL('**/app/dashboard.html**')
  await office.goto(`${url}/app/dashboard.html#view-invoices`)
  await office.getByRole('button', { name: '+ New invoice' }).click()
  await office.getByRole('heading', { name: 'New invoice' }).waitFor()
})

test('a console whose clock is behind renews its session, and one that was signed out elsewhere asks to sign in', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'index.html', { expectedErrors: /status of (400|401|403)/ })
  await signIn(page, 'owner@demo.test')
  await page.waitForURL('**/app/dashboard.html**')
  const [session] = await backend.sql('select id from auth.sessions where user_id = $1', [idOf('owner')])
  // By the clock of this device the token is good for another hour.
  const claims = { sub: idOf('owner'), role: 'authenticated', session_id: session!.id, exp: 1_000_000_000 }
  // Signed with the backend's own secret and naming a session that exists, so the expiry is all
  // that is wrong with it: 1_000_000_000 seconds after 1970 falls in 2001.
  const outdated = makeToken(claims, backend.context.secret)
  // Swaps only the access token in the stored session. The rest of the entry stays as it was, so
  // the page still has what it needs to renew.
  const outdate = () =>
    page.evaluate((access_token) => {
      const key = Object.keys(localStorage).find((name) => name.endsWith('-auth-token'))!
      localStorage.setItem(key, JSON.stringify({ ...JSON.parse(localStorage.getItem(key)!), access_token }))
    }, outdated)
  await outdate()
  await page.reload()
  await page.locator('#content').getByText('Outstanding').first().waitFor()

  // The first reload renewed the session, so the old token has to be put in again. This time the
  // session rows are gone before the page loads, and renewing cannot succeed.
  await outdate()
  await backend.sql('delete from auth.sessions')
  await page.reload()
  await page.waitForURL('**/app/index.html')
  await page.getByRole('button', { name: 'Sign in', exact: true }).waitFor()
})

test('a console that stands open hears that its session was ended from another device', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'index.html', { expectedErrors: /status of (400|401|403)/ })
  await signIn(page, 'owner@demo.test')
  await page.waitForURL('**/app/dashboard.html**')
  await page.locator('#content').getByText('Outstanding').first().waitFor()
  await page.evaluate(() => window.__showView!('view-support'))
  await page.locator('#support-list [data-id]').first().waitFor()
  await page.locator('#view-support .cat-add').click()
  await page.fill('#sup-subject', 'Payout')
  await page.fill('#sup-body', 'When does it come?')
  // The view is loaded and the form filled in before this, so that sending the message is the step
  // that runs into the ended session.
  await endSessions(backend.context, idOf('owner'), null, 'global')
  await page.locator('#sup-new-form .btn').click()
  await page.locator('#support-msg', { hasText: 'You have been logged out. Log in again in another tab' }).waitFor()
  await page.getByRole('dialog', { name: 'You have been logged out' }).getByRole('button', { name: 'Log in' }).click()
  await page.waitForURL('**/app/index.html')
})
