/*
 * Drives boss.html in a browser against one backend that the tests share: a visitor with the wrong
 * role, an owner whose profile request fails, and an owner sent back from index.html. A test opens
 * its own page under a given role, and two of them reload it so that their listener or blocked
 * route is in place while the console starts.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBackend, type TestBackend } from '../../tests/backend'
import { openPage } from '../../tests/browser'

let backend: TestBackend
// `void` makes the hook resolve to nothing, so the test runner gets no return value to treat as a
// clean-up function.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend?.close())

test('an admin is told where to go and can sign out, and nothing of the console is asked for', async () => {
  const asked: string[] = []
  const page = await openPage(backend, 'boss.html', { as: 'admin' })
  // The first load has already happened by now, so the list holds what the reload asks for.
  page.on('request', (request) => asked.push(request.url()))
  await page.reload()
  await page.getByText('restricted to the platform owner').waitFor()
  expect(await page.locator('#loading a').allTextContents()).toEqual(['Admin console', 'Dashboard'])
  expect(asked.filter((url) => url.includes('/rpc/'))).toEqual([])
  await page.locator('#loading').getByText('Log out').click()
  await page.waitForURL(/index\.html/)
})

test('an owner whose account can’t be read isn’t taken for a stranger', async () => {
  const page = await openPage(backend, 'boss.html', { as: 'boss', expectedErrors: /ERR_FAILED|fetch/ })
  // The abort covers the reload and lasts until `unroute`, so "Try again" gets through without
  // loading the page afresh.
  await page.route('**/rest/v1/profiles*', (route) => route.abort())
  await page.reload()
  await page.getByText('Your account couldn’t be read.').waitFor()
  await page.unroute('**/rest/v1/profiles*')
  await page.getByText('Try again').click()
  await page.locator('#who-name', { hasText: 'Super admin' }).waitFor()
})

test('the owner of the platform comes back to this console', async () => {
  const page = await openPage(backend, 'boss.html', { as: 'boss' })
  await page.locator('#who-name', { hasText: 'Nora Finch · Super admin' }).waitFor()
  await page.getByText('Account settings').waitFor({ state: 'attached' })
  // They have no team to write to.
  await page.locator('#chat-nav').click()
  await page.getByText('No conversations yet.').waitFor()
  // The pattern also cuts off whatever follows boss.html in the address, such as a query or hash.
  await page.goto(page.url().replace(/boss\.html.*/, 'index.html'))
  await page.waitForURL(/boss\.html/)
})
