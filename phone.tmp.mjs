/*
 * Plays a phone's first visit to the login page in Chromium, then opens the worker page with the
 * network cut. It prints counts of loads and navigations for a person to judge and asserts
 * nothing. Both steps share one browser context, because a service worker installed in the first
 * is what can answer offline in the second.
 */
import { chromium } from 'playwright-core'
import { findChromium } from '/work/wt/hours/scripts/tools.mjs'

const base = process.argv[2]
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true, locale: 'en-CA' }
// 1. First visit: is the page reloaded over typed text?
{
  const context = await browser.newContext(phone)
  const page = await context.newPage()
  let loads = 0
  page.on('load', () => loads++)
  await page.goto(`${base}/app/worker-login.html`)
  await page.fill('#email', 'typed@text.test')
  await page.locator('#submit-btn').focus()
  // A timeout is swallowed, so the count below is printed even when no worker takes control.
  await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 30000 }).catch(() => {})
  await page.waitForTimeout(4000)
  console.log('first visit: loads', loads, 'typed text', JSON.stringify(await page.inputValue('#email')))
  // 2. Signed out, without signal: the installed app is opened.
  await context.setOffline(true)
  let visits = 0
  page.on('framenavigated', () => visits++)
  await page.goto(`${base}/app/worker.html`).catch((e) => console.log(e.message.slice(0, 80)))
  await page.waitForTimeout(6000)
  console.log(
    'signed out without signal: navigations',
    visits,
    page.url(),
    await page
      .locator('h1')
      .first()
      .innerText()
      .catch(() => '?'),
  )
  await page.screenshot({ path: process.argv[3] }).catch(() => {})
  await context.close()
}
await browser.close()
