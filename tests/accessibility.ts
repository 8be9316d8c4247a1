import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'

/** No rule of the accessibility checker is broken by what the page shows now, or by one part of it. */
export async function expectAccessible(page: Page, part = 'html'): Promise<void> {
  if (!(await page.evaluate(() => 'axe' in window))) {
    // Through the debugger: the pages' own policy lets no script in that isn't theirs.
    const session = await page.context().newCDPSession(page)
    await session.send('Runtime.evaluate', { expression: axe.source })
    await session.detach()
  }
  const faults = await page.evaluate(async (selector) => {
    const { violations } = await (window as any).axe.run(selector, { resultTypes: ['violations'] })
    return violations.map(({ id, help, nodes }: any) => ({
      rule: `${id}: ${help}`,
      where: nodes.map(({ target }: any) => target.join(' ')),
    }))
  }, part)
  expect(faults, `${part} of ${page.url()}`).toEqual([])
}
