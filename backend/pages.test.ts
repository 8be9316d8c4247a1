/*
 * Checks over HTTP how pages and answers are packed and cached, and then in a browser where a
 * wrong address leads somebody who is signed in and somebody who no longer is.
 */
import { expect, test } from 'vitest'
import { expectAccessible } from '../tests/accessibility'
import { backendForTest, PASSWORD, tokenOf } from '../tests/backend'
import { openPage } from '../tests/browser'

test('pages and answers travel in the best packing that the client takes, and unchanged pages not at all', async () => {
  const { url, context } = await backendForTest()
  const headers = { apikey: context.keys.anon, authorization: `Bearer ${tokenOf(context, 'owner')}` }
  const get = (path: string, more: Record<string, string>) => fetch(url + path, { headers: { ...headers, ...more } })
  for (const [path, cache] of [
    ['/app/dashboard.html', 'no-cache'],
    ['/rest/v1/invoices?order=number', 'no-store'],
  ] as const) {
    const plain = await get(path, { 'accept-encoding': 'identity' })
    const text = await plain.text()
    // “br;q=0” refuses Brotli, so gzip is used in spite of its low weight; zstd is offered but
    // never chosen. fetch unpacks by itself, which is why the text can be compared with the plain
    // one.
    for (const [accepted, packing] of [
      ['gzip, deflate, br, zstd', 'br'],
      ['gzip, deflate', 'gzip'],
      ['br;q=0, gzip;q=0.5', 'gzip'],
    ] as const) {
      const answer = await get(path, { 'accept-encoding': accepted })
      expect([answer.headers.get('content-encoding'), answer.headers.get('cache-control')]).toEqual([packing, cache])
      expect(await answer.text()).toBe(text)
    }
  }
  const page = await get('/app/dashboard.html', {})
  const again = await get('/app/dashboard.html', { 'if-none-match': page.headers.get('etag')! })
  expect([again.status, await again.text()]).toEqual([304, ''])
  // A browser updates its stored headers from a 304, so the policy has to come along unchanged.
  expect(again.headers.get('content-security-policy')).toBe(page.headers.get('content-security-policy'))
})

test('whoever asks for a page that isn’t there goes on to their own, or signs in with another account', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'index.html', { expectedErrors: /status of 404/ })
  await page.getByLabel('Email').fill('agent@demo.test')
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL(/agency\.html/)
  // An address without an extension gets the page for missing ones, with status 404, instead of a
  // bare line of text.
  await page.goto(`${backend.url}/invoices`)
  await page.getByText('You are signed in as agent@demo.test').waitFor()
  await expectAccessible(page)
  await page.getByRole('link', { name: 'Go to Wrenfold' }).click()
  await page.waitForURL(/agency\.html/)
  await page.goto(`${backend.url}/invoices`)
  await page.getByRole('button', { name: 'Sign in with another account' }).click()
  await page.getByLabel('Email').waitFor()
  // The button has ended the session, so the same link now leads to the sign-in form.
  await page.goto(`${backend.url}/invoices`)
  await page.getByRole('link', { name: 'Go to Wrenfold' }).click()
  await page.getByLabel('Email').waitFor()
})
