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
