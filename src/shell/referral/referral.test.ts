/*
 * Follows a referral code through the real app page, from the link through device memory and
 * cookie to the sign-in that hands it over. The requests that count clicks or attach codes are
 * caught in the browser and noted, so the tests decide the answers and compare what was sent.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { PASSWORD, startBackend, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'
import type {} from '.'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

async function visitor() {
  // Starts on a page without a code, because the click is sent while a page loads and the route
  // must be there first.
  const page = await openPage(backend, '/terms', { expectedErrors: /status of (400|404)/ })
  const clicks: string[] = []
  await page.route(/rpc\/log_/, async (route) => {
    const { p_code, p_path, p_source } = route.request().postDataJSON()
    clicks.push([new URL(route.request().url()).pathname.split('/').pop(), p_code, p_path, p_source].join(' '))
    await route.fulfill({ status: 204 })
  })
  const land = async (search: string) => {
    await page.goto(`${backend.url}/app/${search}`)
    await page.locator('.wf-langsel').waitFor()
  }
  return { page, clicks, land }
}

const stored = (page: Page) => page.evaluate(() => window.WFRef!.get())

test('the first link keeps a visitor for 90 days, and each code is counted once a tab', async () => {
  const { page, clicks, land } = await visitor()
  await land('?ref=abc-123')
  expect(await stored(page)).toBe('ABC123')
  const [cookie] = (await page.context().cookies()).filter(({ name }) => name === 'zb_ref')
  // The precision of -2 allows 50 seconds either way around 7,776,000.
  expect(cookie!.expires - Date.now() / 1000).toBeCloseTo(90 * 86_400, -2)
  // Cleaned, this is the same code, already logged in this tab. OTHER1 is neither stored nor
  // counted while ABC123 is held.
  await land('?ref=abc123')
  await land('?partner=OTHER1')
  expect(await stored(page)).toBe('ABC123')
  expect(clicks).toEqual(['log_referral_click ABC123 /app/ app'])

  // Without the device's memory the cookie still knows.
  await page.evaluate(() => localStorage.clear())
  expect(await stored(page)).toBe('ABC123')

  // Reading the cookie has put the code back into local storage, though without a time. With one
  // 91 days old it is past the window of 90, so the next link finds no holder and its code is
  // kept.
  await page.evaluate(() => localStorage.setItem('zb_ref_at', new Date(Date.now() - 91 * 86_400_000).toISOString()))
  await land('?aff=hm123456')
  expect(await stored(page)).toBe('HM123456')
  expect(clicks.at(-1)).toBe('log_homeowner_link_open HM123456 /app/ app')
})

test('sign-in offers the code to partner, business and homeowner in turn, and only a true answer clears it', async () => {
  const { page, land } = await visitor()
  const asked: string[] = []
  // The text 'true' is not the boolean: attachCode compares with === true, so in the first round
  // nobody takes the code and it stays.
  let last: unknown = 'true'
  await page.route(/rpc\/attach_/, async (route) => {
    const procedure = new URL(route.request().url()).pathname.split('/').pop()!
    asked.push(procedure)
    // At sign-in an error from the first procedure doesn't end the search; a code typed by hand
    // would stop here.
    if (procedure === 'attach_referral') await route.fulfill({ status: 400, json: { message: 'no' } })
    else await route.fulfill({ json: procedure === 'attach_client_referral' ? false : last })
  })
  const order = ['attach_referral', 'attach_client_referral', 'attach_homeowner_referral']
  await land('?ref=HM123456')
  await page.getByLabel('Email').fill('other@demo.test')
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL('**/dashboard.html')
  // splice also empties the list, so the second round is compared by itself.
  expect(asked.splice(0)).toEqual(order)
  last = true
  // The session is still there, so opening the app is enough to offer the kept code again.
  await page.goto(`${backend.url}/app/`)
  await page.waitForURL('**/dashboard.html')
  expect(asked).toEqual(order)
  expect(await page.evaluate(() => [localStorage.getItem('zb_ref'), document.cookie])).toEqual([null, ''])
})
