/*
 * Tests in a real browser what the shell does to a page: tables turned into cards, icons, password
 * eyes, reloads after a release, and help. One backend serves the whole file, while each test
 * opens its own page, either the office console or a workbench holding just the markup it needs.
 * On a workbench the shell comes in through frame(), after the markup. Several tests then change
 * the page and wait, because the shell has to follow later changes too.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectAccessible } from '../../tests/accessibility'
import { startBackend, type TestBackend } from '../../tests/backend'
import { PHONE } from '../../tests/browser'
import { openConsole } from '../../tests/fixtures/console'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/**
 * The module is dropped from the result because evaluate has to send back what the function
 * returns, and only the loading matters here.
 */
const frame = (page: Page) => page.evaluate(() => load('/src/shell/app-shell.ts').then(() => {}))

test('wide tables become cards on a phone, and stay so when their rows change', async () => {
  const page = await openConsole(backend, 'office', { ...PHONE, fragment: '#view-invoices' })
  const row = page.getByRole('row', { name: 'INV-1' })
  const labels = (cells: Element[]) => cells.map((cell) => `${cell.className} ${(cell as HTMLElement).dataset.label}`)
  // Each entry is the cell's class, a space and its label. The last one, a single space, has no
  // class and an empty label; a missing attribute would read " undefined".
  const expected = ['ac-title Invoice', ' Description', ' Issued', ' Due', 'num Amount', ' Status', ' ']
  expect(await row.locator('td').evaluateAll(labels)).toEqual(expected)
  await page.evaluate(() => {
    const body = document.getElementById('invoices-body')!
    // Rewriting the rows without labels and title mark imitates a redraw by the page, so whatever
    // is found afterwards must have been put there anew.
    body.innerHTML = body.innerHTML.replace(/ data-label="[^"]*"|ac-title/g, '')
  })
  await page.locator('.ac-title').first().waitFor()
  expect(await row.locator('td').evaluateAll(labels)).toEqual(expected)
  // The fourth heading is "Due". Changing only its words has to relabel the cells beneath it, as a
  // translation would.
  await page.evaluate(() => (document.querySelector('th:nth-child(4)')!.textContent = 'Échéance'))
  await row.locator('[data-label="Échéance"]').waitFor()
  // A cell across several columns belongs to no single heading, so it carries no label.
  expect(await page.locator('td[colspan]').getAttribute('data-label')).toBeNull()
  await expectAccessible(page)
})

test('what a narrow screen has no column for stands in the cell that names the row', async () => {
  const markup = `<section class="panel"><table class="ac"><thead><tr><th>When</th><th>Material</th><th class="ac-off">Job</th><th class="ac-off">Note</th></tr></thead>
    <tbody><tr><td class="date">Today</td><td>Valve</td><td class="ac-off">Dental clinic</td><td class="ac-off">—</td></tr></tbody></table></section>`
  const page = await workbench(backend, { markup, viewport: { width: 1000, height: 600 } })
  await frame(page)
  // The hidden Job joins the cell that names the row, not the date before it. The Note holds only
  // a dash and is left out.
  expect(await page.getByRole('cell', { name: 'Valve' }).getAttribute('data-more')).toBe('Job: Dental clinic')
  expect(await page.getByText('Dental clinic').isVisible()).toBe(false)
  // Another language changes words, and no rows.
  await page.getByText('Dental clinic').evaluate((cell) => ((cell.firstChild as Text).data = 'Zahnarztpraxis'))
  await page.locator('[data-more="Job: Zahnarztpraxis"]').waitFor()
})

test('a pasted link leaves the buttons of its row on the screen, and all other words whole', async () => {
  // 27 characters plus 14 times 12 make 195 without a space, far wider than a column of an 800
  // pixel screen.
  const link = `https://maps.example/place/${'aB3xQ7kLm9Zp'.repeat(14)}`
  const words = ['Refrigeration', 'Condominium', 'Journeyman', 'Bookkeeping']
  const row = (texts: string[]) =>
    `<tr>${texts.map((text) => `<td>${text}</td>`).join('')}<td><button>Actions</button></td></tr>`
  const markup = `<section class="panel"><table><thead><tr>${'<th>x</th>'.repeat(4)}<td></td></tr></thead>
    <tbody>${row([`<b>${link}</b>`, `See ${link}`, 'x', 'x'])}${row(words)}</tbody></table></section>`
  const page = await workbench(backend, { markup, viewport: { width: 800, height: 600 } })
  await frame(page)
  const { x, width } = (await page.getByRole('button').first().boundingBox())!
  // The button's right edge must lie within the 800 pixel viewport.
  expect(x + width).toBeLessThan(800)
  const lines = await page.locator('tr:last-child td:not(:last-child)').evaluateAll((cells) =>
    cells.map((cell) => {
      // A range over a cell's text yields one rectangle per line, so a count of 1 shows that the
      // word was not broken.
      const text = document.createRange()
      text.selectNodeContents(cell)
      return text.getClientRects().length
    }),
  )
  expect(lines).toEqual([1, 1, 1, 1])
})

test('narrow tables, tables to type into and those that say so stay tables', async () => {
  const table = (marks: string, heads: number, cell: string) =>
    `<table ${marks}><thead><tr>${'<th>x</th>'.repeat(heads)}</tr></thead><tbody><tr><td>${cell}</td></tr></tbody></table>`
  // In order: too few columns, marked nocard, a text field, a mere checkbox, and a table outside
  // the panel. Only the fourth may become cards. The others have no id, so each one carded by
  // mistake would add an empty string to the list.
  const markup = `<section class="panel">${table('', 4, '')}${table('class="nocard"', 5, '')}${table('', 5, '<input>')}${table('id="card"', 5, '<input type="checkbox">')}</section>${table('', 5, '')}`
  const page = await workbench(backend, { markup })
  await frame(page)
  expect(await page.locator('table.ac').evaluateAll((tables) => tables.map(({ id }) => id))).toEqual(['card'])
})

test('customers’ pages fill the placeholders with pictographs', async () => {
  const page = await workbench(backend, { markup: '<p><i data-ic=print></i><i data-ic=trash></i></p>' })
  await page.evaluate(() =>
    load('/src/shell/emoji-icons.ts').then(({ keepPictographsDrawn }) => keepPictographsDrawn()),
  )
  // The trash placeholder stays empty, as it has no pictograph here; the phone added next must be
  // filled without another call.
  expect(await page.locator('i').allTextContents()).toEqual(['🖨️', ''])
  await page.evaluate(() => document.querySelector('p')?.insertAdjacentHTML('beforeend', '<i data-ic=phone></i>'))
  await page.getByText('📞').waitFor()
})

test('every password can be looked at, also in a form that comes later', async () => {
  const page = await workbench(backend, { markup: '<main><h1>Sign in</h1><form id="form"></form></main>' })
  await frame(page)
  await page.evaluate(() => {
    const form = document.getElementById('form')!
    // If pressing the eye submitted the form, the form would vanish and the steps below would
    // fail.
    form.addEventListener('submit', () => form.remove())
    form.innerHTML =
      '<div class="field"><label for="word">Password</label><input id="word" type="password"><span class="hint">Six signs</span></div>'
  })
  const word = page.getByLabel('Password', { exact: true })
  await word.fill('secret')
  await page.getByRole('button', { name: 'Show password' }).click()
  expect(await word.getAttribute('type')).toBe('text')
  // Pressing the eye must leave the focus in the field, so that typing can go on.
  expect(await word.evaluate((field) => field === document.activeElement)).toBe(true)
  await expectAccessible(page)
  const eye = page.getByRole('button', { name: 'Hide password' })
  const [inField, around] = [(await eye.boundingBox())!, (await word.boundingBox())!]
  // The hint makes the surrounding block taller than the input, so the eye is measured against the
  // input itself.
  expect(inField.y).toBeGreaterThanOrEqual(around.y)
  expect(inField.y + inField.height).toBeLessThanOrEqual(around.y + around.height)
  await eye.click()
  expect(await word.getAttribute('type')).toBe('password')
})

test('a new release reloads the page once, when nothing on it is half done', async () => {
  const page = await openConsole(backend, 'office', { fragment: '#view-settings' })
  let reloads = 0
  // Attached once the console is open, so the first load is not counted. Number() turns each
  // navigation into 1 and other requests into 0.
  page.on('request', (request) => void (reloads += Number(request.isNavigationRequest())))
  const release = () => page.evaluate(() => void navigator.serviceWorker.dispatchEvent(new Event('controllerchange')))
  // The device's first worker takes over, too, and brings nothing new.
  await release()
  const name = await page.inputValue('#company')
  await page.fill('#company', 'Half a na')
  await release()
  // Leaving the field does not save it, so the typed text must still hold the reload back.
  await page.locator('#company').blur()
  await page.waitForTimeout(3500)
  expect(reloads, 'over what was typed').toBe(0)
  // The dialog opens before the field is restored, so there is no moment at which nothing holds
  // back the waiting reload.
  await page.evaluate(() => window.__cmdkOpen?.())
  await page.evaluate((stored) => {
    const field = document.querySelector<HTMLInputElement>('#company')!
    // Setting defaultValue as well makes the field count as unchanged, which leaves the dialog as
    // the only obstacle.
    field.value = field.defaultValue = stored
  }, name)
  await page.waitForTimeout(3500)
  expect(reloads, 'over a dialog').toBe(0)

  // Waiting starts before the dialog closes; otherwise the load could be over before anyone
  // listens.
  const reloaded = page.waitForEvent('load')
  await page.evaluate(() => document.querySelector('dialog')?.close())
  await reloaded
  // Makes sure the shell has run on the reloaded page before the next event is sent; that event
  // must not cause a second reload.
  await frame(page)
  await release()
  await page.waitForTimeout(3500)
  expect(reloads).toBe(1)
})

test('help answers by role and can be left by every way', async () => {
  const page = await openConsole(backend, 'office')
  await page.evaluate(() => load('/src/shell/help.ts').then(() => {}))
  const help = page.getByRole('button', { name: 'Help' })
  const sheet = page.getByRole('dialog', { name: 'Help' })
  await help.press('Enter')
  await expectAccessible(page)
  expect(await sheet.locator('summary').count()).toBe(7)
  expect(
    await page.getByRole('button', { name: 'Close' }).evaluate((element) => element === document.activeElement),
  ).toBe(true)
  await sheet.locator('summary').first().click()
  // Opening help while it is open must not stack a second sheet.
  await page.evaluate(() => window.WF.openHelp?.())
  expect(await sheet.count()).toBe(1)
  await page.keyboard.press('Escape')
  expect(await sheet.count()).toBe(0)

  // The role is changed while the page is open, so the questions must be chosen at each opening,
  // not at load.
  await page.evaluate(() => Object.assign(window, { __meRole: 'Worker' }))
  await help.click()
  expect(await sheet.locator('summary').allTextContents()).toEqual([
    "I can't see my pay",
    'I forgot to clock out',
    "It won't load, or I'm not sure it saved",
  ])
  // A press near the corner, outside the sheet, is the other way to leave it.
  await page.mouse.click(5, 5)
  expect(await sheet.count()).toBe(0)
})
