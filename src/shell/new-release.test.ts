/*
 * Checks in a browser that a page left open over an update moves to the new release, and what
 * becomes of the words typed on it. `leftOpen` imitates the update by changing the answer to the
 * page's own look for a newer release; a refused backend call or the `wrenfold:unknown` event sets
 * that look off. The first test has nothing half done, the other two go through the "Move now"
 * button. All share one backend.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { type OpenOptions, openPage } from '../../tests/browser'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/** A page that stayed open over an update: its scripts have other names by now. */
async function leftOpen(path: string, options: OpenOptions) {
  const page = await openPage(backend, path, options)
  await page.waitForLoadState('networkidle')
  // Only a fetch gets the other text, which lacks the name of the page's script and so passes for
  // a new release. The reload itself is a document request and gets the real page.
  await page.route(`**/app/${path}`, (route) =>
    route.request().resourceType() === 'fetch' ? route.fulfill({ body: 'another page' }) : route.continue(),
  )
  return page
}

test('a page that asks for what an update has changed moves to the new release', async () => {
  const signedIn = { as: 'owner', expectedErrors: /status of 404/ } as const
  const current = await openPage(backend, 'dashboard.html', signedIn)
  const page = await leftOpen('dashboard.html', signedIn)
  let reloads = 0
  // Listening starts after the first load, so each navigation counted here is a reload.
  current.on('request', (request) => void (reloads += Number(request.isNavigationRequest())))
  // The wait is set up before the cause, or a quick reload could be over before anybody listens.
  const reloaded = page.waitForEvent('load')
  for (const open of [current, page]) {
    await open.evaluate(async () => void (await window.WF.supa.rpc('had_other_parameters' as any)))
  }
  await reloaded
  expect(reloads, 'of one that is up to date').toBe(0)
})

test('what was typed about a stored record is shown, and not put into the form of another one', async () => {
  const page = await leftOpen('dashboard.html', { as: 'owner' })
  await page.evaluate(() => window.__showView?.('view-customers'))
  await page.locator('#cu-list [data-do="edit"]').first().click()
  await page.locator('#cu-title', { hasText: 'Edit customer' }).waitFor()
  await page.locator('#cu-notes').fill('The key is under the pot')
  await page.evaluate(() => window.dispatchEvent(new Event('wrenfold:unknown')))
  const reloaded = page.waitForEvent('load')
  await page.getByRole('button', { name: 'Move now' }).click()
  await reloaded
  // Opens the form for a new customer, where the same notes field is about somebody else.
  await page.locator('#view-customers .cat-add:visible').click()
  await page.locator('#cu-notes').waitFor()
  const dialog = page.getByRole('dialog', { name: 'You were writing this' })
  expect(await dialog.getByLabel(/^Notes/).inputValue()).toBe('The key is under the pot')
  await dialog.getByRole('button', { name: 'Close' }).click()
  expect(await page.locator('#cu-notes').inputValue()).toBe('')
})

test('what was typed goes along to the new release', async () => {
  const page = await leftOpen('index.html', {})
  // The field exists only until the reload. Its words then have no place to return to and must
  // turn up in the dialog.
  await page.evaluate(() => {
    // A form that nobody has opened yet after the move.
    document.querySelector('form')!.insertAdjacentHTML('beforeend', '<label>Gate code <input id="gate"></label>')
  })
  await page.getByLabel('Email').fill('ann@firm.example')
  await page.getByLabel('Gate code').fill('4711, round the back')
  await page.evaluate(() => window.dispatchEvent(new Event('wrenfold:unknown')))
  await page.getByText('Wrenfold has a new release').waitFor()
  await expectAccessible(page)
  const reloaded = page.waitForEvent('load')
  await page.getByRole('button', { name: 'Move now' }).click()
  await reloaded
  // The words are put back by a module that is imported on demand, possibly after the load event,
  // so the value is polled.
  await expect.poll(() => page.getByLabel('Email').inputValue()).toBe('ann@firm.example')
  const dialog = page.getByRole('dialog', { name: 'You were writing this' })
  expect(await dialog.getByLabel('Gate code').inputValue()).toBe('4711, round the back')
  await dialog.getByRole('button', { name: 'Close' }).click()
  // Closing the dialog must not undo what was put back into the form.
  expect(await page.getByLabel('Email').inputValue()).toBe('ann@firm.example')
})
