import { expect, test } from 'vitest'
import { backendForTest } from './backend'
import { openPage, PHONE } from './browser'

test('larger text has larger figures, and what can be done about a row stays in sight', async () => {
  const backend = await backendForTest()
  for (const options of [{}, PHONE]) {
    const page = await openPage(backend, 'dashboard.html#view-invoices', { as: 'owner', ...options })
    const late = page.locator('#inv-late')
    const actions = page.locator('#invoices-body').getByRole('button', { name: 'Actions' }).first()
    await actions.waitFor()
    const size = () => late.evaluate((figure) => Number.parseFloat(getComputedStyle(figure).fontSize))
    const usual = await size()
    await page.evaluate(() => (document.documentElement.style.fontSize = '150%'))
    expect(await size()).toBeGreaterThan(usual * 1.2)
    const { x, width } = (await actions.boundingBox())!
    const view = await page.evaluate(() => ({ wide: document.documentElement.scrollWidth, seen: innerWidth }))
    expect(x + width).toBeLessThan(view.seen)
    expect(view.wide).toBe(view.seen)
  }
})

test.each([
  ['dashboard.html#view-receipts', 'owner', '#sr-list'],
  ['worker.html#view-changes', 'lead', '#changes-list'],
  ['dashboard.html#view-billtime', 'owner', '#bt-list'],
] as const)('%s keeps to a phone with larger text, and each text to its place', async (path, as, list) => {
  const page = await openPage(await backendForTest(), path, { as, locale: 'de-DE', ...PHONE })
  await page.locator(`${list} .ac-title`).first().waitFor()
  await page.evaluate(() => (document.documentElement.style.fontSize = '150%'))
  const wide = await page.evaluate((selector) => {
    const cells = [...document.querySelectorAll(selector)]
    const lines = ({ firstChild }: Element) => {
      const text = document.createRange()
      text.selectNodeContents(firstChild!)
      return text.getClientRects().length
    }
    return {
      page: document.documentElement.scrollWidth - innerWidth,
      cells: cells.filter((cell) => cell.scrollWidth > cell.clientWidth).length,
      broken: cells.filter((cell) => /^[\d.,]+$/.test(cell.innerHTML) && lines(cell) > 1).length,
    }
  }, `${list} td`)
  expect(wide).toEqual({ page: 0, cells: 0, broken: 0 })
})
