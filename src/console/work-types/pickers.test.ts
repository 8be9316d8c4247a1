/*
 * Drives a form in a real page against the test backend, from the first drawing to the operator's
 * view. The steps build on each other: `asked` gathers every rpc request along the way, so its
 * final length also proves that redrawing the form read nothing again.
 */
import { expect, test } from 'vitest'
import { firm } from '../../../backend/seed/world'
import { backendForTest } from '../../../tests/backend'
import { workbench } from '../../../tests/workbench'
import type {} from './index'

test('a form that is drawn later gets its kinds of work, and a suggestion only where none is chosen', async () => {
  const backend = await backendForTest()
  const page = await workbench(backend, { as: 'owner' })
  const asked: string[] = []
  page.on('request', (request) => request.url().includes('rpc/') && asked.push(request.url().split('rpc/')[1]!))
  const drawForm = (options = '<option>') =>
    page.evaluate(async (drawn) => {
      await load('/src/console/work-types/index.ts')
      document.body.innerHTML = `<select id="ib-worktype">${drawn}</select><input id="ib-subject">`
    }, options)
  const picker = page.locator('#ib-worktype')
  // An invoice is opened before they are there, with one that the business no longer offers.
  await drawForm('<option><option value="gone" selected>Thawing')
  await expect.poll(() => picker.locator('option').count()).toBeGreaterThan(10)
  expect(await picker.locator('option:checked').textContent()).toBe('Thawing')
  // The vanished kind still counts as chosen, so it has to be cleared before a suggestion can be
  // filled in.
  await picker.selectOption('')
  await page.locator('#ib-subject').pressSequentially('Kitchen sink leaks')
  await expect.poll(() => picker.locator('option:checked').textContent()).toContain('Plumbing › Leak repair')
  await page.locator('#ib-subject').fill('Furnace')
  // With a kind chosen, a new subject must ask for nothing. The wait gives a late request time to
  // show up in `asked`.
  await page.waitForTimeout(600)
  expect(asked).toEqual(['my_trade_services', 'suggest_classification'])
  expect(await page.evaluate(() => window.WF.workType!.line('plumbing'))).toBe('Plumbing')

  // Nobody's own kinds are offered to the operator, who writes for every business.
  const own = picker.locator('option', { hasText: /★|Add your own/ })
  expect(await own.count()).toBe(0)
  // Set before the form is redrawn, because `options` leaves out the businesses' own kinds unless
  // `__shareOwner` is there.
  await page.evaluate((business) => void (window.__shareOwner = business), firm)
  await drawForm()
  await expect
    .poll(() => own.allTextContents())
    .toEqual([expect.stringContaining('Radiant floor ★'), '+ Add your own…'])
  expect(asked).toHaveLength(2)
})
