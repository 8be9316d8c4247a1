import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { expectAccessible } from '../../../tests/accessibility'
import { backendForTest } from '../../../tests/backend'
import { openPage, PHONE } from '../../../tests/browser'

test('a saved rate card is what the next invitation begins with', async () => {
  const backend = await backendForTest()
  const page = await openPage(backend, 'dashboard.html#view-team-rates', { as: 'owner', ...PHONE })
  await page.locator('#rates-summary td', { hasText: 'Gasfitter' }).waitFor()
  await expectAccessible(page, '#view-team-rates')
  await page.selectOption('#rates-trade', 'Roofer')
  await page.click('text=Use suggested rates')
  await page.fill('#rate-Journeyman', '33.5')
  await page.fill('#rate-Senior', '')
  await page.click('text=Save pay rates')
  await page.getByText('Pay rates saved for Roofer ✓').waitFor()
  const stored = await backend.sql(
    `select level, rate from rate_cards where employer = $1 and trade = 'Roofer' order by rate`,
    [firm],
  )
  expect(stored.map(({ level, rate }) => [level, Number(rate)])).toEqual([
    ['Senior', 0],
    ['Apprentice', 22],
    ['Journeyman', 33.5],
    ['Foreman', 46],
    ['Master', 54],
  ])
  await page.evaluate(() => window.__showView?.('view-team-workers'))
  await page.click('text=+ Invite worker')
  await page.selectOption('#worker-trade', 'Roofer')
  await page.selectOption('#worker-level', 'Journeyman')
  expect(await page.inputValue('#worker-rate')).toBe('33.5')
})
