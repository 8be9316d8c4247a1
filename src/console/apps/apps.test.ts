/*
 * Runs the standalone apps in a real browser, each test with a backend of its own. The tests cover
 * who is let in, what is hidden from whom, and what happens when signing in, the network and the
 * reading of data overlap or fail. Many of them hold back or fail a chosen request through
 * `page.route`, so that a moment which normally passes too quickly can be looked at.
 */
import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { backendForTest, hideMoney, PASSWORD } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

test('a bookkeeper runs the books from the books app, and what is missing is said', async () => {
  const backend = await backendForTest()
  await backend.sql(`update client_settings set currency = 'GBP' where client_id = $1`, [firm])
  // The 400 comes from the wrong password, the 500 from the failing profile request below.
  const page = await openPage(backend, 'books-app.html', { ...PHONE, expectedErrors: /status of (400|500)/ })
  const said = page.locator('#bk-auth-msg')
  const signIn = async (who: string, password = PASSWORD) => {
    await page.fill('#bk-email', `${who}@demo.test`)
    await page.fill('#bk-pass', password)
    await page.click('#bk-auth-form .btn')
  }
  await signIn('bookkeeper', 'not-this-one')
  // Any error text of at least ten characters will do; the exact wording is left open.
  await said.filter({ hasText: /.{10}/ }).and(page.locator('.err')).waitFor()

  // Somebody whose place is unknown could see a foreign business.
  await page.route('**/rest/v1/profiles*', (route) => route.fulfill({ status: 500, json: { message: 'Down' } }))
  // The password is right this time, but the profile can't be read, so the app must stay shut.
  await signIn('bookkeeper')
  await said.filter({ hasText: 'could not be loaded' }).waitFor()
  expect(await page.locator('#bk-main').isVisible()).toBe(false)
  await page.unroute('**/rest/v1/profiles*')

  // It tries again by itself.
  await page.locator('#bk-who', { hasText: 'Tom Achterberg · staff' }).waitFor({ state: 'attached' })
  await page.locator('#balance', { hasText: '£' }).waitFor()
  await page.locator('#sxe-sales', { hasText: '£' }).waitFor()
  await page.click('#bk-tabs >> text=Get paid')
  await page.locator('#view-recurring h1').waitFor()
  // The bookkeeper works in the firm's business, not in one of their own, and a scroll width of
  // 390 means that nothing sticks out sideways.
  expect(await page.evaluate(() => [window.__effTenant, document.documentElement.scrollWidth])).toEqual([firm, 390])
  // A tile leads to what is behind it, in the tab that holds it.
  await page.click('#bk-tabs >> text=Overview')
  await page.locator('#open-count').click()
  await page.locator('#bk-tabs .active', { hasText: 'Invoices' }).waitFor()
})

test('each app keeps out whom it isn’t for, and leaves out what somebody may not see', async () => {
  const backend = await backendForTest()
  const message = async (path: string, as: 'crew' | 'office') => {
    const page = await openPage(backend, path, { as })
    return page.locator('.msg.err').textContent()
  }
  // Has to come before the pages open, since what they show depends on it.
  await hideMoney(backend)
  expect(await message('trade-app.html', 'crew')).toContain('Use the crew app')
  expect(await message('books-app.html', 'office')).toContain('whoever keeps the books')
  const trade = await openPage(backend, 'trade-app.html', { as: 'office' })
  await trade.locator('#tr-main').waitFor()
  // Read once the main part is there, because an empty list of tabs would pass as well.
  expect(await trade.locator('#tr-tabs button:visible').allTextContents()).not.toContain('Payroll')
  await trade.locator('#view-team-time h1').waitFor()
  const warehouse = await openPage(backend, 'warehouse-app.html', { as: 'office' })
  await warehouse.locator('#wh-list tr', { hasText: 'PEX tee' }).waitFor()
  const dispatch = await openPage(backend, 'deliveries-office.html', { as: 'office' })
  await dispatch.locator('#del-list tr', { hasText: 'D-0031' }).waitFor()
})

test('what stands below a list comes once that has been read, also when it could not be', async () => {
  const expectedErrors = /status of 500/
  const page = await openPage(await backendForTest(), 'books-app.html', { as: 'owner', expectedErrors, ...PHONE })
  let giveUp = () => {}
  // The promise runs its function at once, so `giveUp` is the real `resolve` before any request
  // waits on `down`.
  const down = new Promise<void>((resolve) => (giveUp = resolve))
  // It may ask again while it waits, as others' work goes on.
  await page.route('**/rpc/list_received*', async (route) => {
    await down
    await route.fulfill({ status: 500, json: { message: 'Down' } })
  })
  // Set up before the click, or a quick request could be missed.
  const asked = page.waitForRequest(/rpc\/list_received/)
  await page.click('#bk-tabs >> text=Get paid')
  await asked
  const below = page.locator('#view-receipts')
  // The reading is still held back here, so what belongs below the list must not show yet.
  expect(await below.isVisible()).toBe(false)
  giveUp()
  await below.waitFor()
})

test('an app opened without signal opens once it is back, and links lead from one tab to another', async () => {
  const expectedErrors = /ERR_INTERNET_DISCONNECTED|Failed to fetch|WebSocket/
  const page = await openPage(await backendForTest(), 'trade-app.html', {
    as: 'owner',
    serviceWorkers: 'allow',
    expectedErrors,
  })
  const opened = page.getByRole('heading', { name: 'Projects' })
  await opened.waitFor()
  // A worker that isn't yet in control would not answer the reload without a network.
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
  // What the first visit loaded before the worker is kept by the second.
  await page.reload()
  await opened.waitFor()
  await page.context().setOffline(true)
  await page.reload()
  await page.getByText('The app opens as soon as it is back').waitFor()
  await page.context().setOffline(false)
  // Nobody reloads once the signal is back: the click waits until the app has opened by itself.
  await page.click('#tr-tabs >> text=Safety')
  await page.click('#view-compliance a >> text=Team → Jobs')
  await page.locator('#tr-tabs .active', { hasText: 'Jobs' }).waitFor()
  expect(await page.locator('#view-compliance').isVisible()).toBe(false)
})

test('an app is opened for whoever signs in while it still opens for somebody else', async () => {
  const page = await openPage(await backendForTest(), 'trade-app.html', { as: 'owner' })
  await page.locator('#tr-who', { hasText: 'Maren Holt' }).waitFor()
  const isTheirs = () => page.waitForFunction(() => Object.values(localStorage).join().includes('other@demo.test'))
  // Holds the owner's first profile request until the other person's session is stored, so the
  // older opening finishes after the newer sign-in has begun. With `times: 1` the later requests
  // pass freely.
  await page.route('**/rest/v1/profiles*', (route) => isTheirs().then(() => route.fallback()), { times: 1 })
  const asked = page.waitForRequest('**/rest/v1/profiles*')
  await page.reload()
  await asked
  // Filled in and sent in one step inside the page, which leaves no pause in which the first
  // opening could go on.
  await page.locator('#tr-auth-form').evaluate((form: HTMLFormElement, password) => {
    const [email, pass] = form.querySelectorAll('input')
    email!.value = 'other@demo.test'
    pass!.value = password
    form.requestSubmit()
  }, PASSWORD)
  await page.locator('#tr-who', { hasText: 'Bill Sorensen' }).waitFor()
})

test('an app whose signal comes back doesn’t open for the last person while somebody types another address', async () => {
  const expectedErrors = /status of 500/
  const page = await openPage(await backendForTest(), 'trade-app.html', { as: 'owner', expectedErrors })
  const who = page.locator('#tr-who', { hasText: 'Maren Holt' })
  await who.waitFor()
  await page.route('**/rest/v1/profiles*', (route) => route.fulfill({ status: 500, json: { message: 'Down' } }))
  await page.reload()
  await page.getByText('Your account could not be loaded').waitFor()
  // They begin while it is being opened.
  await page.unroute('**/rest/v1/profiles*')
  // Typing from within the route puts the first keystrokes exactly between the profile's request
  // and its answer.
  await page.route('**/rest/v1/profiles*', async (route) => {
    await page.fill('#tr-email', 'other@demo')
    await route.fallback()
  })
  const settings = page.waitForResponse(/client_settings/)
  await page.evaluate(() => void window.dispatchEvent(new Event('online')))
  // The settings show that the opening went on past the profile; once the network is idle, a form
  // that is still visible was kept on purpose, not just not replaced yet.
  await settings
  await page.waitForLoadState('networkidle')
  expect(await page.locator('#tr-email').isVisible()).toBe(true)
  await page.unroute('**/rest/v1/profiles*')
  // With the address emptied nobody else is signing in, so the app may open for the owner.
  await page.fill('#tr-email', '')
  await who.waitFor()
})

test('an app opens for whoever is signed in, though the browser has filled in somebody else’s address', async () => {
  const page = await openPage(await backendForTest(), 'trade-app.html', { as: 'owner' })
  const who = page.locator('#tr-who', { hasText: 'Maren Holt' })
  await who.waitFor()
  // Runs anew on the reload, ahead of the page's own scripts. Setting `value` fires no `input`
  // event, unlike `page.fill` in the test before, so the app must tell a filled-in address from a
  // typed one.
  await page.addInitScript(() =>
    document.addEventListener('DOMContentLoaded', () => {
      document.querySelector<HTMLInputElement>('#tr-email')!.value = 'other@demo.test'
    }),
  )
  await page.reload()
  await who.waitFor()
})

test('a required field that was left empty comes out from behind the bar', async () => {
  const page = await openPage(await backendForTest(), 'trade-app.html', { as: 'owner', ...PHONE })
  await page.click('#tr-tabs >> text=Tasks')
  const field = page.locator('#wt-task')
  await field.waitFor()
  const comesOut = () =>
    field.evaluate((it: HTMLInputElement) => {
      // A function, because the place is needed afresh after scrolling and again after the browser
      // has moved to the empty field. The scroll puts the field's top at the window's edge, where
      // the bar covers it; the point just inside its corner must then hit the field itself.
      const place = () => it.getBoundingClientRect()
      window.scrollBy(0, place().top)
      it.form!.requestSubmit()
      return document.elementFromPoint(place().left + 9, place().top + 1) === it
    })
  // What is read above it moves it.
  await expect.poll(comesOut).toBe(true)
})
