/*
 * Opens the consoles in a browser and checks where they land and what the Today panel says. The
 * panel draws from what the page's other views hold, so the tests change those elements, either
 * before it is read or while it is open, and wait for it to follow. One backend serves all the
 * tests, and each test opens a page of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { openPage, PHONE } from '../../tests/browser'
import { openConsole } from '../../tests/fixtures/console'

let backend: TestBackend
// With `void` the hook answers nothing: Vitest would take a returned function for a teardown.
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

// An empty fragment and the first views give way to the console's own landing view, or to Today
// where it has none. Another view that is named, such as the invoices, stays.
test.each([
  ['office', '', 'view-overview'],
  ['office', '#view-today', 'view-overview'],
  ['office', '#view-invoices', 'view-invoices'],
  ['crew', '', 'view-today'],
  ['crew', '#view-clock', 'view-today'],
  ['crew', '#view-pay', 'view-pay'],
] as const)('the %s console at "%s" lands on %s', async (console, fragment, view) => {
  const page = await openConsole(backend, console, { fragment })
  expect(await page.locator('.view.active').getAttribute('id')).toBe(view)
  // The address has to follow as well, even where it named another view at first.
  expect(new URL(page.url()).hash).toBe(`#${view}`)
})

test('the office sees what is owed, in its own currency, as the invoice list changes', async () => {
  const page = await openConsole(backend, 'office', {
    before: () => {
      Object.assign(window, { __ccy: '£' })
      // Set as text, so the angle brackets are plain characters. The heading must still end right
      // after the first name.
      document.getElementById('who-name')!.textContent = 'Dana <b>Marlow</b> · Owner'
    },
  })
  // The office lands on its overview. A hidden panel redraws only after a delay, and coming to it
  // redraws it at once.
  await page.getByRole('link', { name: 'Today' }).click()
  const today = page.locator('#view-today')
  const line = (text: string) => today.locator('p', { hasText: text }).textContent()
  expect(await today.getByRole('heading', { level: 1 }).textContent()).toMatch(/^Good \w+, Dana$/)
  expect([await line('overdue'), await line('awaiting')]).toEqual([
    '£1,150.50 2 overdue invoices',
    '£20.00 1 awaiting payment',
  ])
  await expectAccessible(page)
  const remove = (rows: string) =>
    page.evaluate((selector) => {
      // Taking a row out is a change that the panel watches for, so it redraws without a reload.
      for (const pill of document.querySelectorAll(selector)) pill.closest('tr')?.remove()
    }, `#invoices-body ${rows}`)
  // Invoices in other states stay. Their pills prove that the list has loaded, which the panel
  // needs before it says that nothing is owed.
  await remove(':is(.overdue, .unpaid)')
  await today.getByText('You’re all caught up.').waitFor()
  // A list with nothing in it may just as well have failed to load.
  await remove('.pill')
  await today.getByText('You’re all caught up.').waitFor({ state: 'detached' })

  await today.getByRole('button', { name: 'New estimate' }).click()
  expect(await page.locator('.view.active').getAttribute('id')).toBe('view-estimates')
})

// Without its amount a row parses to NaN, which carries through the whole sum. The count comes
// from the rows themselves and stays at 2.
test('a figure that the list doesn’t tell is a dash and no smaller sum', async () => {
  const page = await openConsole(backend, 'office', {
    before: () => document.querySelector('#invoices-body tr')?.removeAttribute('data-amount'),
  })
  expect(await page.locator('#view-today .late').textContent()).toBe('— 2 overdue invoices')
})

test('a list that doesn’t draw every invoice still tells what all of them come to', async () => {
  const page = await openConsole(backend, 'office', {
    before: () => {
      // These sums take precedence over the rows that are drawn. The unpaid count of 0 gives no
      // line, so a single sum is expected below.
      const sums = { overdue: { count: 400, total: 20778 }, unpaid: { count: 0, total: 0 } }
      document.getElementById('invoices-body')!.dataset.owed = JSON.stringify(sums)
    },
  })
  await page.getByRole('link', { name: 'Today' }).click()
  expect(await page.locator('#view-today .sum').allTextContents()).toEqual(['$20,778.00 400 overdue invoices'])
})

test('the crew sees clock and tasks, and the card follows the clock without losing the keyboard', async () => {
  const page = await openConsole(backend, 'crew', { ...PHONE, colorScheme: 'dark' })
  const today = page.locator('#view-today')
  await expect
    .poll(() => today.getByRole('heading').allTextContents())
    .toEqual([expect.stringMatching(/, Theo$/), '⏱️ Time clock', '✅ Your tasks', 'Jump to'])
  expect(await today.locator('p', { hasText: 'open tasks' }).textContent()).toBe('2 open tasks')
  await expectAccessible(page)
  // The failure fills the status line while the clock's actions stay hidden, so the card must go
  // on offering to clock in.
  await page.evaluate(() => (document.getElementById('clock-status')!.textContent = "Couldn't clock in."))
  await today.getByText("Couldn't clock in.").waitFor()
  await today.getByRole('button', { name: 'Clock in →' }).focus()
  await page.evaluate(() => {
    document.getElementById('clock-actions')!.hidden = false
    // The panel doesn't watch `hidden`. It is this new text that makes it redraw, and by then it
    // finds the actions shown as well.
    document.getElementById('clock-status')!.textContent = 'On the clock since 7:04 a.m.'
  })
  await today.getByRole('heading', { name: 'On the clock' }).waitFor()
  // Enter goes to whatever has the focus. The redraw replaces the focused button and must focus
  // the one in the same position, which now leads to the clock.
  await page.keyboard.press('Enter')
  expect(await page.locator('.view.active').getAttribute('id')).toBe('view-clock')
})

test.each([
  [
    'admin',
    'admin.html',
    /Money to chase\$[\d,.]+ \d+ overdue invoices.*Open support tickets.*New invoice.*Jump to ?Overview/,
  ],
  ['boss', 'boss.html', /Waits for you.*Customer reviews awaiting approval/],
  ['agent', 'agency.html', /Waits for you\$[\d,.]+Overdue to your clients.*Jump to ?Portfolio/],
] as const)('%s sees what waits for them and where to go on, and no hint at the menu', async (as, path, waiting) => {
  const page = await openPage(backend, path, { as })
  await page.getByRole('link', { name: 'Today' }).click()
  // Polled, because the views tell the panel what waits only after they have read it. White space
  // is collapsed since the dot in the patterns matches no line break.
  await expect
    .poll(async () => (await page.locator('#view-today').textContent())!.replace(/\s+/g, ' '))
    .toMatch(waiting)
  await expectAccessible(page, '#view-today')
})
