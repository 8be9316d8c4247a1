/*
 * Checks in a browser what the business modules offer on window.WF: filling views late, hiding
 * menu entries, the theme, the audit trail, reading in pages and asking for a payment method. Each
 * test opens its own page on one shared backend and loads the business index before it uses any of
 * these. Results come back as plain values from the page, from what it shows, or straight from the
 * database.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, startBackend, type TestBackend } from '../../tests/backend'
import { workbench } from '../../tests/workbench'

let backend: TestBackend
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.close())

/**
 * The two menu entries are named in different ways, one by its link's data-view and one by its own
 * data-group. One view is active, one isn't, and the last paragraph stands in no view.
 */
const MARKUP = `<ul class="side-menu"><li id="money"><a data-view="view-money">Money</a></li><li data-group="billing"><a data-view="view-bills">Bills</a></li></ul>
  <section class="view active" id="view-home"><p id="home"></p></section><section class="view" id="view-money"><p id="list"></p></section><p id="loose"></p>`

test('what fills a view runs once, when the view is first shown', async () => {
  const page = await workbench(backend, { markup: MARKUP, expectedErrors: /lazyView view-money/ })
  const ran = await page.evaluate(async () => {
    await load('/src/business/index.ts')
    const { lazyView, _runViewLoaders } = window.WF
    const log: string[] = []
    lazyView('home', () => log.push('showing'))
    lazyView('loose', () => log.push('in no view'))
    lazyView('list', () => log.push('never'), false)
    lazyView('list', () => {
      throw new Error('one loader fails')
    })
    lazyView('list', () => log.push('first shown'))
    log.push('before')
    _runViewLoaders('view-money')
    // The second showing must add nothing: "first shown" is expected once, although the loader
    // before it threw.
    _runViewLoaders('view-money')
    // The view has been shown by now, so a loader that comes this late has to run at once instead
    // of waiting for another showing.
    lazyView('list', () => log.push('late'))
    return log
  })
  expect(ran).toEqual(['showing', 'in no view', 'before', 'first shown', 'late'])
  await page.evaluate(() => window.WF.applyHiddenModules(['view-money', 'billing']))
  expect(await page.locator('.side-menu li:visible').count()).toBe(0)
  await page.evaluate(() => window.WF.applyHiddenModules([]))
  expect(await page.locator('.side-menu li:visible').count()).toBe(2)
})

test('the theme follows the device until somebody chooses', async () => {
  const page = await workbench(backend, { colorScheme: 'dark' })
  await page.evaluate(() => load('/src/business/index.ts').then(() => undefined))
  expect(await page.textContent('#wf-theme-btn')).toContain('☀️')
  await page.click('#wf-theme-btn')
  expect(await page.evaluate(() => [localStorage['wf-theme'], document.documentElement.dataset.theme])).toEqual([
    'light',
    'light',
  ])
  await page.evaluate(() => window.WF.setTheme('device'))
  expect(await page.evaluate(() => [localStorage['wf-theme'], document.documentElement.dataset.theme])).toEqual([
    undefined,
    undefined,
  ])
})

test('a significant change leaves its line in the audit trail, and a failed read never looks complete', async () => {
  const page = await workbench(backend, { as: 'owner' })
  const [rows, failures] = await page.evaluate(async (owner) => {
    await load('/src/business/index.ts')
    window.__shareOwner = owner
    await window.WF.logAudit('invoice', 'printed', 7, 'Invoice INV-7', { pages: 1 })
    let asked = 0
    // Both ends of the range count. From 2000 to 2999 this gives min(3000, 2500) - 2000 = 500
    // rows, and a range that starts past the end gives none.
    const read = (from: number, to: number) => {
      asked++
      const data = Array.from({ length: Math.max(0, Math.min(to + 1, 2500) - from) }, () => 1)
      return Promise.resolve({ data, error: null })
    }
    // The array is filled from left to right, so asked is read after the whole read has ended; the
    // later reads can't change the 3 noted here.
    const whole = [(await window.WF.pageAll(read)).length, asked]
    const broken = (from: number) => Promise.resolve({ data: null, error: from ? { message: 'gone' } : null })
    // The first range succeeds and each later one fails, so the rows already read must not be
    // returned as if they were all.
    const partial = (from: number, to: number) => (from ? broken(from) : read(from, to))
    const endless = (from: number, to: number) =>
      Promise.resolve({ data: Array.from({ length: to + 1 - from }, () => 1), error: null })
    // Rows with photos in them: no more than 300 fit into an answer.
    const heavy = (from: number, to: number) =>
      to - from < 300 ? read(from, to) : Promise.resolve({ data: null, error: { code: '413' } })
    whole.push((await window.WF.pageAll(heavy)).length)
    // A refusal is turned into its message. Had pageAll resolved instead, its array would stand
    // here and the comparison below would fail.
    const failures = [partial, endless].map((make) => window.WF.pageAll(make).catch((error) => error.message))
    return [whole, await Promise.all(failures)]
  }, idOf('owner'))
  expect(rows).toEqual([2500, 3, 2500])
  expect(failures).toEqual(['gone', expect.stringContaining('more than 200,000')])
  expect(await backend.sql(`select * from admin_audit where target_id = '7'`)).toMatchObject([
    { action: 'printed', target_type: 'invoice', module: 'invoice', owner: idOf('owner'), detail: { pages: 1 } },
  ])
})

test('how a payment was made is asked with the customer’s usual way first', async () => {
  const page = await workbench(backend)
  await page.evaluate(() => load('/src/business/index.ts').then(() => undefined))
  // The void keeps evaluate from waiting for the dialog's answer, which can only be given after
  // this call has returned. The answer is left on window for later.
  const ask = () =>
    page.evaluate(() => void window.WF.askMethod('Barter').then((method) => Object.assign(window, { method })))
  const answer = () => page.evaluate(() => (window as any).method)
  await ask()
  expect((await page.locator('#dlg-method option').allInnerTexts()).slice(0, 2)).toEqual(['Barter', 'E-transfer'])
  expect(await page.inputValue('#dlg-method')).toBe('Barter')
  await page.selectOption('#dlg-method', 'Cash')
  await page.click('text=Save payment')
  expect(await answer()).toBe('Cash')
  await ask()
  await page.mouse.click(5, 5)
  // The window still held "Cash" from the first round, so null shows that the press beside the
  // panel has answered the second question.
  expect(await answer()).toBeNull()
  await page.locator('.dlg').waitFor({ state: 'detached' })
})
